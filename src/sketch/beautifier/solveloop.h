#pragma once

#include "sketch/beautifier/solverlists.h"

namespace kx {

/// Solves the complete constraints by propagation.
///
/// They are asked, the most important first, to hand one value on; when none can, one value is
/// read from the drawing. When that is at an end too, the bridges that are not wholly solved go
/// back to what was drawn. Afterwards every item of every bridge has an output.
void solveConstraints(const ConstraintList& constraints, const BridgeList& bridges);

/// Makes all undecided; what is not explicit counts as new while it has something to solve.
void resetConstraintsForSolving(const ConstraintList& constraints);

}  // namespace kx
