#pragma once

#include <atomic>
#include <cstdint>

namespace kx {

/// What the ink model shares with the sketch solver, process-wide and on any thread.
struct SketchState {
    static std::atomic<std::int32_t> globalID;  ///< id of the next constraint
    static std::atomic<float> Scale;  ///< length unit of the sketch, also of gesture tolerances
};

}  // namespace kx
