#pragma once

#include <optional>

#include "strokes.h"
#include "text/textrecognizer.h"

/// Characters as they were read, before they become words.
namespace kelantor {

struct Letter {
    TextSegment segment;
    Box box = {};
    bool isKnown = false;  ///< it was sent as a character or a string
    /// Not 0: with its neighbours of the same number it is a word of its own.
    size_t circle = 0;
    std::optional<_kxTextLine> line = {};  ///< of strokes

    const TextCandidate& selected() const { return segment.candidates[segment.selected]; }
    bool isBlank() const;
    bool isLineBreak() const { return isBlank() && selected().label.front() == '\n'; }
};

/// `score` becomes both scores.
TextCandidate candidateOf(std::string label, float score);

/// A blank that nobody sent: it has no range.
Letter blankOf(const char* label);

/// Puts letters in the order in which they are read; they come from left to right.
void putInReadingOrder(std::vector<Letter>& letters, bool rightToLeft);

}  // namespace kelantor
