#pragma once

// What only the sketch solver measures in the plane: angles within a tolerance, arcs, turned
// frames, foci. Angles are in radians.

#include <array>
#include <cmath>
#include <limits>

#include "core/path.h"
#include "core/plane.h"

namespace kx {

/// Stands for a distance or a coordinate that there is not.
inline constexpr float farAway = std::numeric_limits<float>::max();
/// Stands for a point that there is not.
inline constexpr nivu::Point nowhere(farAway, farAway);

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
/// First the focus that lies from the centre in the direction of the orientation.
std::array<nivu::Point, 2> ellipseFoci(const nivu::Point& center, float orientation,
                                       float maxRadius, float minRadius);

/// How far a stroke may stray from its polyline, by the size of the page.
float polylineTolerance();
/// Without the small turns of a hand, and the points that repeat where it rests.
nivu::Path fastPolyline(const nivu::Path& path);

}  // namespace kx
