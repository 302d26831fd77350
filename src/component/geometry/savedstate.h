#pragma once

// The saved state of a geometry component: the number of steps, each step's field, and the index of
// the current one. The two numbers have 32 bits.

#include <optional>

#include "component/geometry/undostack.h"
#include "utils/archive.h"

namespace geometry {

void writeState(kx::Archive& archive, const UndoStack& stack);
/// Nothing, and a line in the log, unless the archive reads a whole state.
std::optional<UndoStack> readState(kx::Archive& archive);

}  // namespace geometry
