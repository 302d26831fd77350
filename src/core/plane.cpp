/*
 * Angle and projection arithmetic on float points. Both nearest-point searches rest on one
 * fraction along the way from a to b, which the segment search also limits to the two ends. The
 * angle functions fold by a full or a half turn into a range that is open below, so its two ends
 * don't both occur.
 */
#include "core/plane.h"

namespace nivu {

namespace {

/// Where the foot of the perpendicular lies on the way from a (0) to b (1).
float footFraction(const Point& point, const Point& a, const Point& b) {
    const Point way = b - a;
    const Point reach = point - a;
    const float squaredLength = way.x() * way.x() + way.y() * way.y();
    // Coinciding a and b would divide by zero; fraction 0 makes a the nearest point.
    return squaredLength == 0 ? 0 : (reach.x() * way.x() + reach.y() * way.y()) / squaredLength;
}

Point pointAtFraction(const Point& a, const Point& b, float fraction) {
    const Point way = b - a;
    return a + Point(way.x() * fraction, way.y() * fraction);
}

}  // namespace

float normalizedAngle(float angle) {
    if (angle > -geom::PI && angle <= geom::PI)
        return angle;
    // fmod keeps the sign of its dividend, so angles below -PI need one more turn: -4 gives -0.86
    // - PI = -4, which the next line makes 2.28.
    const float wrapped = std::fmod(geom::PI + angle, geom::twoPI) - geom::PI;
    return wrapped <= -geom::PI ? wrapped + geom::twoPI : wrapped;
}

float foldHalfTurn(float angle) {
    const auto isSlope = [](float a) { return a > -geom::halfPI && a <= geom::halfPI; };
    if (isSlope(angle))
        return angle;
    float slope = std::fmod(angle + geom::halfPI, geom::PI) - geom::halfPI;
    if (slope <= -geom::halfPI)
        slope += geom::PI;
    // Float rounding can leave the slope just outside the range; it then counts as halfPI.
    return isSlope(slope) ? slope : geom::halfPI;
}

float roundedAngle(float angle) {
    constexpr float stepsPerRadian = 1e7f;
    const int steps = toInt(std::fma(angle, stepsPerRadian, 0.5f));
    return static_cast<float>(steps) / stepsPerRadian;
}

float vertexAngle(const Point& before, const Point& vertex, const Point& after) {
    const Point u = vertex - before;
    const Point v = vertex - after;
    return roundedAngle(std::atan2(u.x() * v.y() - u.y() * v.x(), u.x() * v.x() + u.y() * v.y()));
}

Point nearestPointOfLine(const Point& point, const Point& a, const Point& b) {
    return pointAtFraction(a, b, footFraction(point, a, b));
}

Point nearestPointOfSegment(const Point& point, const Point& a, const Point& b) {
    const float fraction = footFraction(point, a, b);
    if (fraction < 0)
        return a;
    return fraction > 1 ? b : pointAtFraction(a, b, fraction);
}

}  // namespace nivu
