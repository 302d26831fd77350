#pragma once

// How far a solve has carried the drawing from where it was. Propagation hands every small
// correction on, and where lines meet at a flat angle it grows without bound.

#include "sketch/beautifier/solverlists.h"

namespace kx {

/// Whether something has moved farther than the tolerances for fresh ink can explain.
bool hasFreshInkStrayed(const BridgeList& solved);

/// Whether something has moved farther than the longest of all that has moved was long.
bool isOutOfProportion(const BridgeList& solved);

}  // namespace kx
