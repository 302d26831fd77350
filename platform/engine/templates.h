#pragma once

#include <array>
#include <optional>
#include <string>

#include "strokes.h"

/// Recognising a symbol: its strokes are laid over each glyph of an alphabet.
namespace kelantor {

class Alphabet;
class SubsetKnowledge;

constexpr size_t mostGlyphStrokes = 4;

/// A stroke as it is compared. Make it once for each stroke and match groups of them.
struct SampledStroke {
    explicit SampledStroke(std::span<const Point> stroke);

    std::array<Point, 16> points;  ///< evenly spaced
    Box box;
};

/// Whether they meet or nearly do.
bool areTouching(const SampledStroke& a, const SampledStroke& b);
/// False for strokes that can't touch, as their boxes tell.
bool mayTouch(const Box& a, const Box& b);

struct Glyph {
    std::string label;
    std::vector<Stroke> strokes;  ///< x-height 1, baseline 0, y grows downwards
    bool isGesture = false;

    std::vector<SampledStroke> normalized = {};  ///< the box centred at 0, its longer side 1
    Box box = {};
};

/// Where a line of writing lies at the group's place.
struct LineMetrics {
    float baseline;
    float xHeight;
};

struct Match {
    const Glyph* glyph;
    float score;  ///< 0 to 1: alike
};

struct MatchOptions {
    /// When known, glyphs that differ only in size or height are told apart by it.
    std::optional<LineMetrics> line = {};
    /// Labels that one of them does not allow are left out.
    std::span<const SubsetKnowledge* const> subsets = {};
    /// Looks among the gestures, else among all other glyphs.
    bool gestures = false;
    size_t limit = 5;
};

/// The best glyph of each label with as many strokes as the group, the most alike first. Equal ones
/// stand as in the alphabet.
std::vector<Match> matchGlyphs(const Alphabet& alphabet, std::span<const SampledStroke> group,
                               const MatchOptions& options = {});

/// The score of a match that was found without the line, for ink with this box on the line.
float scoreInLine(const Match& match, const Box& box, const LineMetrics& line);

/// The strokes with the box of all centred at 0 and its longer side 1.
std::vector<SampledStroke> normalized(std::span<const SampledStroke> group);

}  // namespace kelantor
