// One place where a searched text was found.

%{
#include "hwr/searchresult.h"
%}

namespace kx {

/// One place where a searched text was found.
class SearchResult {
public:
    SearchResult();
    SearchResult(const SearchResult &other);

    nivu::String getLabel() const;
    void setLabel(const nivu::String &label);
    int getOccurrence() const;
    void setOccurrence(int occurrence);
    float getScore() const;
    void setScore(float score);
    kx::InkRange getInputRange() const;
    void setInputRange(kx::InkRange range);

    %equality(kx::SearchResult)
    %javaHashCode(31 * getLabel().hashCode() + getOccurrence())
};

}  // namespace kx
