// Judging the sides of an equation where results are rounded.
#pragma once

#include "solver/node.h"

namespace kx::solver {

/// Whether the node is a number as a person writes a result: digits and a sign, perhaps times a
/// power of ten.
bool isWrittenResult(const Node& node);

/// Whether a written result is right for the exact value: it is what would be shown, or as near, or
/// it has more digits and is the value rounded or cut at its own last one. So 0.126 is never 1÷8.
bool isRoundingOf(const Value& exact, const Node& written);

/// Whether two values differ by less than half a unit of the last digit that would be shown.
bool looksTheSame(const Value& a, const Value& b);

}  // namespace kx::solver
