#pragma once

// Angles and distances in the plane, measured alike by paths, gestures and sketches. Angles are
// in radians.

#include <cmath>

#include "core/point.h"

namespace nivu {

/// An angle brought into (-PI, PI].
float normalizedAngle(float angle);
/// An angle brought into (-halfPI, halfPI]: the slope of a line that may run either way.
float foldHalfTurn(float angle);
/// To a step of 1e-7; half a step is added before the cut towards zero, for negative angles too.
float roundedAngle(float angle);

/// The direction of the segment from one point to another, normalised and rounded.
inline float directionAngle(const Point& from, const Point& to) {
    return (to - from).angle();
}
/// The rounded angle at a vertex between the directions from its neighbours: PI or -PI where the
/// line goes straight on, near 0 where it turns back.
float vertexAngle(const Point& before, const Point& vertex, const Point& after);

inline bool isFinite(const Point& point) {
    return std::isfinite(point.x()) && std::isfinite(point.y());
}
inline float pointDistance(const Point& a, const Point& b) {
    return (a - b).norm();
}
/// The foot of the perpendicular on the unbounded line a-b; a when b is a.
Point nearestPointOfLine(const Point& point, const Point& a, const Point& b);
Point nearestPointOfSegment(const Point& point, const Point& a, const Point& b);

}  // namespace nivu
