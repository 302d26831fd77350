/*
 * Compares, adds and measures angles across the jumps at 0 and PI, and turns, crosses and places
 * points in the plane. The angle functions wrap their input before they rely on it, so directions
 * a whole turn apart meet. A crossing that does not exist comes back as a point value, so callers
 * have to compare with it.
 */
#include "sketch/items/planegeometry.h"

#include <algorithm>

#include "core/transform.h"
#include "ink/sketchstate.h"

namespace kx {

using nivu::normalizedAngle;
using nivu::Point;
using nivu::geom::twoPI;

float positiveAngle(float angle) {
    const float wrapped = normalizedAngle(angle);
    return wrapped < 0 ? wrapped + twoPI : wrapped;
}

// Directions on either side of the jump, such as 3.1415 and -3.1415, both become PI and can then
// be compared by subtraction.
float wrappedTowardsPi(float angle, float tolerance) {
    return std::abs(std::abs(angle) - nivu::geom::PI) < tolerance ? nivu::geom::PI
                                                                  : normalizedAngle(angle);
}

bool anglesEqual(float a, float b, float tolerance) {
    return std::abs(a - b) < tolerance || std::abs(positiveAngle(a) - positiveAngle(b)) < tolerance;
}

float angleDistance(float a, float b, float tolerance) {
    const float plain = std::abs(a - b);
    const float folded = std::abs(positiveAngle(a) - positiveAngle(b));
    // If wrapping changed the gap, `folded` already is the other way round: 3 and -3 give 6 and
    // 0.283. If not, the rest of the turn is: 1 and 2 give 1 and 5.283.
    const float other = std::abs(plain - folded) < tolerance ? std::abs(twoPI - plain) : folded;
    return std::min(plain, other);
}

float addAngle(float angle, float delta) {
    // In float a tiny negative angle plus a turn can round to twoPI itself; a second pass wraps
    // that to zero.
    if (positiveAngle(delta) >= twoPI)
        delta = std::copysign(positiveAngle(positiveAngle(delta)), delta);
    return normalizedAngle(positiveAngle(angle) + delta);
}

bool isAngleInArc(float angle, float start, float sweep) {
    if (std::abs(sweep) >= twoPI)
        return true;
    const float low = normalizedAngle(sweep > 0 ? start : start + sweep);
    const float wrapped = normalizedAngle(angle);
    // An angle below the lower end is lifted by a turn: start 3, sweep 1 and angle -3 compare
    // 3.283 with 4, so it is inside.
    return (low > wrapped ? wrapped + twoPI : wrapped) < low + std::abs(sweep);
}

Point inTurnedFrame(const Point& point, float angle) {
    return fromTurnedFrame(point, -angle);
}

Point fromTurnedFrame(const Point& point, float angle) {
    nivu::Transform turn;
    turn.rotate(angle);
    return turn.map(point);
}

Point linesCrossing(const Point& a1, const Point& a2, const Point& b1, const Point& b2) {
    const double ax = double{a1.x()} - a2.x(), ay = double{a1.y()} - a2.y();
    const double bx = double{b1.x()} - b2.x(), by = double{b1.y()} - b2.y();
    const double determinant = ax * by - ay * bx;
    if (determinant == 0)
        return nowhere;
    const double a = double{a1.x()} * a2.y() - double{a1.y()} * a2.x();
    const double b = double{b1.x()} * b2.y() - double{b1.y()} * b2.x();
    return Point(static_cast<float>((a * bx - ax * b) / determinant),
                 static_cast<float>((a * by - ay * b) / determinant));
}

std::array<Point, 2> ellipseFoci(const Point& center, float orientation, float maxRadius,
                                 float minRadius) {
    // Needs maxRadius not below minRadius, or the root is NaN. Radii 5 and 3 give sqrt(2 * 8) = 4.
    const float reach = std::sqrt((maxRadius - minRadius) * (maxRadius + minRadius));
    const Point way(reach * std::cos(orientation), reach * std::sin(orientation));
    return {center + way, center - way};
}

float polylineTolerance() {
    return 0.8f * SketchState::Scale;
}

nivu::Path fastPolyline(const nivu::Path& path) {
    return path.getFastPolylineOptimal(polylineTolerance(), 4);
}

}  // namespace kx
