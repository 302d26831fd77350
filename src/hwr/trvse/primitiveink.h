#pragma once

#include "ink/inkrange.h"

/// Which ink of a shape belongs to which of its lines and arcs: the engine only tells the ink of
/// the whole shape.

namespace kx {

/// The ink of each primitive. Their ideal paths come in drawing order, sampled at a third of the
/// ink's own step. Where the ink can't be divided without a loss, each gets all of it.
nivu::List<InkRange> buildPrimitiveInkRanges(const InkRange& shape,
                                             const nivu::List<nivu::Path>& primitives);

// The steps

/// What of the strokes runs along each primitive. May leave out ink or give it twice.
nivu::List<InkRange> matchShapePrimitivesInkRange(const InkRange& shape,
                                                  const nivu::List<nivu::Path>& primitives);

/// The longest run of points with a weight above 1. Nothing when it is short for one of
/// 1 / `ratio` primitives on a stroke, or covers almost all of it and so divides nothing.
ItemRange setHighValueRange(const InkItem& stroke, float ratio, const nivu::List<float>& weights);

/// Where neighbouring primitives overlap or leave a gap, they meet half-way.
nivu::List<InkRange> repairShapePrimitivesInkRange(nivu::List<InkRange> primitives);

}  // namespace kx
