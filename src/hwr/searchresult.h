#pragma once

#include "core/string.h"
#include "ink/inkrange.h"

namespace kx {

/// One place where a searched text was found.
class SearchResult {
public:
    nivu::String getLabel() const { return label; }
    int getOccurrence() const { return occurrence; }
    float getScore() const { return score; }
    InkRange getInputRange() const { return inputRange; }
    void setLabel(const nivu::String& label) { this->label = label; }
    void setOccurrence(int occurrence) { this->occurrence = occurrence; }
    void setScore(float score) { this->score = score; }
    void setInputRange(const InkRange& range) { inputRange = range; }

    friend bool operator==(const SearchResult& a, const SearchResult& b) = default;

private:
    nivu::String label;  ///< as recognised
    int occurrence = 0;  ///< running number within the search, from 1
    float score = 0;
    InkRange inputRange;
};

}  // namespace kx
