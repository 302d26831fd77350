#pragma once

#include "templates.h"
#include "text/textinput.h"

/// Measuring a line of writing by the glyphs that its characters are like.
namespace kelantor {

/// A line is straight, but it may rise or fall.
struct LineShape {
    float skew = 0;
    float baseline = 0;  ///< at x = 0
    float xHeight = 0;

    LineMetrics at(const Box& box) const { return {baseline + skew * box.center().x, xHeight}; }
};

/// Ink of one character and the glyphs that it may be, which were found without the line.
struct Sample {
    std::span<const Match> matches;
    Box box;
    float weight = 1;
};

/// The line on which all characters together are most like glyphs, near the guides of the unit.
LineShape shapeOf(const TextUnit& unit, std::span<const Sample> characters);

}  // namespace kelantor
