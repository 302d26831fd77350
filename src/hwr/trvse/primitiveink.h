#pragma once

#include "ink/inkrange.h"

/// Which ink of a shape belongs to which of its lines and arcs: the engine only tells the ink of
/// the whole shape.

namespace kx {

/// The ink of each primitive. Their ideal paths come in drawing order, with points at a third of
/// the ink's own spacing. Where the ink can't be divided, each gets all of it.
nivu::List<InkRange> matchShapePrimitivesInkRange(const InkRange& shape,
                                                  const nivu::List<nivu::Path>& primitives);

// Its steps

/// The stretch of a stroke that runs along a primitive: the longest with weights above 1, and the
/// point behind it. Empty when it is short for a stroke with 1 / `ratio` primitives, or covers
/// almost the whole stroke and so divides nothing.
IntegerRange setHighValueRange(const nivu::List<float>& weights, float ratio);

/// Makes the stretches that primitives have of one stroke meet half-way and cover all of it. They
/// come in the stroke's order or against it; without any order all become empty. Empty ones stay
/// so.
void repairShapePrimitivesInkRange(nivu::List<IntegerRange>& stretches, int pointCount);

}  // namespace kx
