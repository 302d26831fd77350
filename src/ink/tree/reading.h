#pragma once

// What a segment reads as: a short form for a question to its selected candidate.

#include "ink/tree/segment.h"

namespace kx {

inline nivu::String labelOf(const Segment& segment) {
    return segment.selectedCandidate().label();
}

}  // namespace kx
