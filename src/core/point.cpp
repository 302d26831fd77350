/*
 * Float comparison, a bounded cast to int and the vector operations of a point. The angle passes
 * through the functions of plane.h, whose rounding in turn relies on toInt from here.
 */
#include "core/point.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/plane.h"

namespace nivu {

bool floatEquals(float a, float b) {
    constexpr double tolerance = 1e-5;
    const double difference = std::abs(a - b);
    const double larger = std::max(a, b);
    return difference <= (larger > 1 ? larger * tolerance : tolerance);
}

int toInt(double value) {
    using Limits = std::numeric_limits<int>;
    // NaN would pass through the clamp, and casting it to int is undefined.
    if (std::isnan(value))
        return 0;
    return static_cast<int>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

float Point::norm() const {
    return std::sqrt(px * px + py * py);
}

float Point::angle() const {
    // atan2 gives -PI for a negative x with a y of -0; normalising turns that into PI.
    return roundedAngle(normalizedAngle(std::atan2(py, px)));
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

}  // namespace nivu
