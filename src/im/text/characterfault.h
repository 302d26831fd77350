#pragma once

#include "ink/tree/segment.h"

namespace kx {

/// What keeps an input method from taking a character: it may hold one guide box, and either
/// strokes or one character box. Null when nothing does.
const char* characterFault(const Segment& character);

}  // namespace kx
