#pragma once

// What constraints and their factories measure alike. Angles are in radians.

#include <cmath>

#include "sketch/items/intersection.h"
#include "sketch/items/item.h"

namespace kx {

/// How far the bounds of a slope stay away from a direction that it must not reach.
inline constexpr float boundsMargin = nivu::geom::PI * 0.00055555557f;

/// 1 for no deviation, a half for one of the tolerance, and never negative.
float detectionScore(float deviation, float tolerance);
inline bool isDetected(float score) {
    return score > 0.5f;
}

/// False for none.
bool isLine(const BridgePtr& bridge);
/// The point's locus when it has just one and that is a line; else null.
const Intersection* onlyLineOf(const SketchPoint& point);

inline bool isRightAngle(float angle) {
    return std::abs(angle - nivu::geom::halfPI) < Item::SlopePrecision;
}
inline float halfTurns(int count) {
    return static_cast<float>(count) * nivu::geom::PI;
}
/// The direction of a slope that is turned by so many half turns, wrapped.
inline float turnedBy(float slope, int orientation) {
    return nivu::normalizedAngle(slope + halfTurns(orientation));
}
/// Which of two directions is nearer to the drawn one, round the circle; the second on a tie.
float nearerDirection(float drawn, float first, float second);
nivu::Point movedAlong(const nivu::Point& point, float distance, float direction);
/// As flat as can be when the foci are farther apart than the axis is long.
Intersection ellipseOfFoci(const nivu::Point& first, const nivu::Point& second, float majorAxis);

/// Where a path meets the line a-b: the foot on that line of the point that is nearest to the
/// segment. (0, 0) for an empty path.
nivu::Point inter(const nivu::Path& path, nivu::Point a, nivu::Point b);
/// The point of the bridge's drawn path that is nearest to one of the given; (0, 0) for none.
nivu::Point minDistance(const BridgePtr& bridge, const nivu::Path& path);
nivu::Point minDistance(const BridgePtr& bridge, const nivu::Point& point);

}  // namespace kx
