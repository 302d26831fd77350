#pragma once

namespace kx {

class Segment;

/// A rewrite of one segment. `position` is the segment's place among the sub-segments of its
/// candidate; the context belongs to whoever starts the walk and reaches every call unchanged.
using BeautifyFunc = Segment (*)(int position, const Segment& segment, void* context);

// Called by a callback, with itself, to reach the segments below. The result's ink is the union
// of the new sub-segments' ink: a leaf comes back without ink, so a callback stops there.

/// Keeps only the selected candidate, rewritten.
Segment recurseOnSelectedBranch(const Segment& segment, BeautifyFunc callback, void* context);
/// Keeps every candidate, rewritten.
Segment recurseOnTree(const Segment& segment, BeautifyFunc callback, void* context);

}  // namespace kx
