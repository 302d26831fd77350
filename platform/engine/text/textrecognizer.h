#pragma once

#include "recognizer.h"
#include "resource.h"
#include "text/textinput.h"

/// Reading text, for the text recogniser's own object and for the indexer.
namespace kelantor {

struct TextSegment;

struct TextCandidate {
    std::string label;
    float recognitionScore = 0;
    float resemblanceScore = 0;
    std::vector<TextSegment> segments = {};  ///< words of a text, characters of a word
};

struct TextSegment {
    std::vector<_kxRangeElement> range;
    std::vector<TextCandidate> candidates;  ///< the best first
    int32_t selected = 0;
};

struct TextResult {
    std::vector<TextCandidate> texts;
    std::vector<_kxTextLine> lines;
};

struct TextSettings {
    uint32_t characterListSize = 2;
    uint32_t wordListSize = 2;
    uint32_t textListSize = 1;
};

/// `knowledge` is what the alphabet, lexicons and subsets are attached to. Fails with
/// missingAlphabetKnowledge without an alphabet; an empty input gives an empty result.
TextResult recognizeText(const TextInput& input, const AttachmentTarget& knowledge,
                         const TextSettings& settings, Progress& progress);

}  // namespace kelantor
