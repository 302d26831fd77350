#pragma once

#include <array>

#include "text/lineshape.h"
#include "text/textknowledge.h"
#include "text/textrecognizer.h"

/// Finding which strokes are one character.
namespace kelantor {

/// A stroke to read, or a character that is known.
struct Piece {
    size_t component;
    Box box;
    std::vector<_kxRangeElement> range = {};
    std::vector<TextCandidate> known = {};
    size_t circle = 0;  ///< see Letter
};

struct Group {
    size_t first, count;
};

/// Pieces side by side, with the glyphs that each of them may be alone or with its neighbours.
class Stretch {
public:
    /// `pieces` come from left to right.
    Stretch(const TextUnit& unit, std::vector<Piece> pieces, const TextKnowledge& knowledge,
            float letterHeight, Steps& steps);

    const Piece& operator[](size_t index) const { return pieces[index]; }

    /// The groups that are most like glyphs, all together. Without a line, their size and height
    /// don't count.
    std::vector<Group> characters(const LineShape* line) const;

    /// For a known character the glyphs with its label.
    const std::vector<Match>& matchesOf(Group group) const {
        return matches[group.first][group.count - 1];
    }
    Box boxOf(Group group) const;

private:
    bool mayBeOne(Group group) const;
    bool areOneLetter(const SampledStroke& left, const SampledStroke& right) const;
    float scoreOf(Group group, const LineShape* line) const;

    const std::vector<Piece> pieces;
    const float letterHeight;
    std::vector<std::array<std::vector<Match>, mostGlyphStrokes>> matches;  ///< by first piece
    std::vector<float> costOfCut;                                           ///< before each piece
};

}  // namespace kelantor
