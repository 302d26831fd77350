#pragma once

#include <cmath>

#include "ink/tree/segment.h"

// Small measures of ink that the features and the oracles share.

namespace kx {

/// 0 where there is nothing to divide by.
inline float ratio(float part, float whole) {
    const float value = part / whole;
    return std::isfinite(value) ? value : 0;
}

inline Segment segmentOf(const nivu::List<InkItem>& strokes) {
    Segment segment;
    for (const InkItem& stroke : strokes)
        segment.append(ItemRange(stroke));
    return segment;
}

inline nivu::Rect inkBox(const Segment& segment) {
    return segment.inkRange().boundingRect();
}

/// Without guide boxes and typed text, unless there is nothing else.
inline nivu::Rect realInkBox(const Segment& segment) {
    return InkRange::getRealInkRangeBoundingRect(segment.inkRange());
}

/// Empty for a segment without ink.
inline nivu::Path firstPath(const Segment& segment) {
    const nivu::List<nivu::Path> paths = segment.inkRange().extractPaths();
    return paths.isEmpty() ? nivu::Path() : paths.first();
}

}  // namespace kx
