#pragma once

// Angles and points in the plane, as the sketch solver measures them. Angles are in radians.

#include <array>
#include <cmath>
#include <limits>

#include "core/point.h"

namespace kx {

/// Stands for a distance or a coordinate that there is not.
inline constexpr float farAway = std::numeric_limits<float>::max();
/// Stands for a point that there is not.
inline constexpr nivu::Point nowhere(farAway, farAway);

inline bool isFinite(const nivu::Point& point) {
    return std::isfinite(point.x()) && std::isfinite(point.y());
}
inline float pointDistance(const nivu::Point& a, const nivu::Point& b) {
    return (a - b).norm();
}
/// The direction from one point to another, wrapped and rounded.
inline float angleOf(const nivu::Point& from, const nivu::Point& to) {
    return (to - from).angle();
}
inline float toDegrees(float angle) {
    return angle * 180 / nivu::geom::PI;
}

/// The angle brought into [0, 2 PI).
float positiveAngle(float angle);
/// Wrapped; exactly PI when it is given within the tolerance of PI or of -PI.
float wrappedTowardsPi(float angle, float tolerance);
/// Whether two angles are one direction, as they are given or brought into [0, 2 PI).
bool anglesEqual(float a, float b, float tolerance);
/// The shorter way round the circle from one direction to another; not negative.
float angleDistance(float a, float b, float tolerance);
/// The wrapped sum.
float addAngle(float angle, float delta);
/// The sweep has a sign. Of the arc's two ends the one with the lower angle belongs to it.
bool isAngleInArc(float angle, float start, float sweep);

/// A point's coordinates in the frame turned by the angle: x along that direction, y across it.
nivu::Point inTurnedFrame(const nivu::Point& point, float angle);
/// The way back from that frame.
nivu::Point fromTurnedFrame(const nivu::Point& point, float angle);

/// Where the unbounded lines a1-a2 and b1-b2 cross; `nowhere` when they are exactly parallel.
nivu::Point linesCrossing(const nivu::Point& a1, const nivu::Point& a2, const nivu::Point& b1,
                          const nivu::Point& b2);
/// The foot of the perpendicular on the unbounded line a-b; a when b is a.
nivu::Point nearestPointOfLine(const nivu::Point& point, const nivu::Point& a,
                               const nivu::Point& b);
nivu::Point nearestPointOfSegment(const nivu::Point& point, const nivu::Point& a,
                                  const nivu::Point& b);
/// First the focus that lies from the centre in the direction of the orientation.
std::array<nivu::Point, 2> ellipseFoci(const nivu::Point& center, float orientation,
                                       float maxRadius, float minRadius);

}  // namespace kx
