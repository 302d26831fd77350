#pragma once

#include <cstdint>

namespace kx {

/// What the ink model shares with the sketch solver, process-wide.
struct SketchState {
    static std::int32_t globalID;  ///< id of the next constraint
    static float Scale;            ///< length unit of the sketch, also of gesture tolerances
};

}  // namespace kx
