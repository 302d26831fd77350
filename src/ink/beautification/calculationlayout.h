#pragma once

#include "ink/tree/segment.h"

namespace kx {

/// Where the next node of a calculation goes, and what was measured last. Coordinates grow to the
/// right and downwards.
struct CalculationPlacement {
    nivu::Transform transform;  ///< unit size as scale, pen and baseline as translation
    nivu::Rect bounds;          ///< of the node measured last
    // Taken by the next terminal only; 0 means not forced.
    float forcedTop = 0;
    float forcedWidth = 0;
    float forcedHeight = 0;
    int rectIndex = 0;  ///< rectangle of the next terminal
};

/// Context of the two callbacks below.
struct CalculationData : CalculationPlacement {
    /// One glyph rectangle per terminal in tree order, in units, from the origin on the baseline.
    nivu::List<nivu::Rect> rects;
};

/// Measures a node; returns the segment unchanged.
Segment boundCalculationFunc(int position, const Segment& segment, void* context);
/// Lays a node out in character boxes.
Segment fontifyCalculationFunc(int position, const Segment& segment, void* context);

}  // namespace kx
