#pragma once

// What a segment reads as: short forms for questions to its selected candidate.

#include "ink/tree/segment.h"

namespace kx {

inline nivu::String labelOf(const Segment& segment) {
    return segment.selectedCandidate().label();
}

inline bool isLineBreak(const Segment& word) {
    return word.selectedCandidate().isLineBreak();
}

}  // namespace kx
