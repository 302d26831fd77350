#pragma once

// What the smoothers share: they hold a stroke as points with widths.

#include <cmath>
#include <vector>

#include "core/point.h"
#include "document/storable/pipelineelement.h"

namespace nivu {

/// Adds the point, unless it repeats the last one.
inline void appendIfMoved(std::vector<pt3>& points, const pt3& point) {
    constexpr float duplicateTolerance = 1e-6f;
    if (points.empty() || std::abs(point.x - points.back().x) > duplicateTolerance ||
        std::abs(point.y - points.back().y) > duplicateTolerance)
        points.push_back(point);
}

/// Gives the points to the element as they are, without a `send`.
inline void passOn(const std::vector<pt3>& points, IPipelineElement& element) {
    if (points.empty())
        return;
    element.moveTo(points[0].x, points[0].y, points[0].w);
    for (std::size_t i = 1; i < points.size(); ++i)
        element.lineTo(points[i].x, points[i].y, points[i].w);
}

/// Finite wherever both are.
inline float halfway(float a, float b) {
    return a / 2 + b / 2;
}

}  // namespace nivu
