#pragma once

#include "text/textinput.h"

/// Finding the lines of writing in a unit.
namespace kelantor {

/// Component indexes of a unit, in the order of sending.
using LineComponents = std::vector<size_t>;

/// Each component is in one line; lines come from top to bottom. A component without a place is in
/// the line of the one sent before it, and a string "\n" ends its line for strings.
std::vector<LineComponents> linesOf(const TextUnit& unit);

bool isLineBreak(const TextComponent& component);

/// How high letters are, from the boxes of strokes and characters that are dots and bars too. Empty
/// boxes don't count.
float letterHeight(std::span<const Box> boxes);

/// Whole components of a unit, in rising order: one element for each run of neighbours.
std::vector<_kxRangeElement> rangeOf(const TextUnit& unit, size_t unitIndex,
                                     std::span<const size_t> components);
/// Items of one component, both included.
_kxRangeElement rangeOf(size_t unitIndex, size_t component, size_t firstItem, size_t lastItem);

}  // namespace kelantor
