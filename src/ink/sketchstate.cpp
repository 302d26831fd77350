#include "ink/sketchstate.h"

namespace kx {

std::int32_t SketchState::globalID = 0;
float SketchState::Scale = 1;

}  // namespace kx
