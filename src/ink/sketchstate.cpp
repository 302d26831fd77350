/*
 * Defines two process-wide atomics, ready before any dynamic initialiser runs.
 */
#include "ink/sketchstate.h"

namespace kx {

constinit std::atomic<std::int32_t> SketchState::globalID{0};
constinit std::atomic<float> SketchState::Scale{1};

}  // namespace kx
