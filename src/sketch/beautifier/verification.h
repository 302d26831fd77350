#pragma once

#include "sketch/beautifier/solverlists.h"

namespace kx {

/// Measures on the solved points what the user would see of each complete constraint, since
/// "applied" only says that an item took what it was handed. One that does not hold becomes not
/// applied; an undecided one that holds, applied. So does a request that the solver, which is more
/// exacting, has refused: what one run has reported, the next must not forget.
void verifyConstraints(const ConstraintList& constraints);

/// Whether both angles of an equality have the same arms.
bool comparesAngleWithItself(const Constraint& equality);

}  // namespace kx
