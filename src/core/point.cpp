#include "core/point.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace nivu {

bool floatEquals(float a, float b) {
    constexpr double tolerance = 1e-5;
    const double difference = std::abs(a - b);
    const double larger = std::max(a, b);
    return difference <= (larger > 1 ? larger * tolerance : tolerance);
}

int toInt(double value) {
    using Limits = std::numeric_limits<int>;
    if (std::isnan(value))
        return 0;
    return static_cast<int>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

float wrappedAngle(float angle) {
    if (angle > -geom::PI && angle <= geom::PI)
        return angle;
    const float wrapped = std::fmod(geom::PI + angle, geom::twoPI) - geom::PI;
    return wrapped <= -geom::PI ? wrapped + geom::twoPI : wrapped;
}

float slopeAngle(float angle) {
    const auto isSlope = [](float a) { return a > -geom::halfPI && a <= geom::halfPI; };
    if (isSlope(angle))
        return angle;
    float slope = std::fmod(angle + geom::halfPI, geom::PI) - geom::halfPI;
    if (slope <= -geom::halfPI)
        slope += geom::PI;
    return isSlope(slope) ? slope : geom::halfPI;
}

float roundedAngle(float angle) {
    constexpr float stepsPerRadian = 1e7f;
    const int steps = toInt(std::fma(angle, stepsPerRadian, 0.5f));
    return static_cast<float>(steps) / stepsPerRadian;
}

float quantizedAngle(float angle) {
    return roundedAngle(wrappedAngle(angle));
}

float Point::norm() const {
    return std::sqrt(px * px + py * py);
}

float Point::angle() const {
    return quantizedAngle(std::atan2(py, px));
}

Point Point::rotated(float angle) const {
    const float cosine = std::cos(angle);
    const float sine = std::sin(angle);
    return Point(px * cosine + py * sine, py * cosine - px * sine);
}

bool Point::almostEquals(const Point& other, float tolerance) const {
    return std::abs(px - other.px) < tolerance && std::abs(py - other.py) < tolerance;
}

std::uint64_t Point::hashCode() const {
    return HashFold().add(floatHash(px)).add(floatHash(py)).value();
}

float vertexAngle(const Point& before, const Point& vertex, const Point& after) {
    const Point u = vertex - before;
    const Point v = vertex - after;
    return roundedAngle(std::atan2(u.x() * v.y() - u.y() * v.x(), u.x() * v.x() + u.y() * v.y()));
}

}  // namespace nivu
