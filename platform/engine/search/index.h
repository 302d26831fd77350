#pragma once

#include "text/textrecognizer.h"

/// What an indexer makes of ink, for searching without it.
namespace kelantor {

struct IndexedWord {
    struct Reading {
        std::string label;
        float score;
    };

    std::vector<_kxRangeElement> range;
    std::vector<Reading> readings = {};  ///< the best first
};

/// The words of a text in the order of reading. Stored as records:
///
///     W                                    begins a word
///     I <unit> <component> <item> <unit> <component> <item>
///                                          a piece of its ink, from here to there
///     C <label> <score>                    a reading of it
class Index : public Object {
public:
    explicit Index(const TextResult& text);
    /// From the records of a stored index.
    explicit Index(std::string_view records);

    const std::vector<IndexedWord>& words() const { return allWords; }

    std::string stored() const override;

private:
    std::vector<IndexedWord> allWords;
};

}  // namespace kelantor
