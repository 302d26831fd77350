#pragma once

#include <cstdint>

#include "core/hash.h"

// Points of the plane, and the arithmetic of floats that they need.

namespace nivu {

namespace geom {
inline constexpr float quarterPI = 0.78539819f;
inline constexpr float halfPI = 1.5707964f;
inline constexpr float PI = 3.1415927f;
inline constexpr float twoPI = 6.2831855f;
}  // namespace geom

/// Tolerant comparison: relative when the larger value is above 1, absolute otherwise.
bool floatEquals(float a, float b);

/// Cut towards zero and held within int, as the phones' processors do it; 0 for NaN.
int toInt(double value);

class Point {
public:
    constexpr Point() = default;
    constexpr Point(float x, float y) : px(x), py(y) {}

    constexpr float x() const { return px; }
    constexpr float y() const { return py; }
    void setX(float x) { px = x; }
    void setY(float y) { py = y; }
    void clear() { *this = Point(); }
    constexpr bool isNull() const { return px == 0 && py == 0; }

    float norm() const;
    /// The direction of the vector in (-PI, PI].
    float angle() const;
    /// Turned clockwise where y points up, counter-clockwise on a screen.
    Point rotated(float angle) const;
    bool almostEquals(const Point& other, float tolerance = 0.01f) const;
    static constexpr Point middle(const Point& a, const Point& b) {
        return Point((a.px + b.px) * 0.5f, (a.py + b.py) * 0.5f);
    }
    std::uint64_t hashCode() const;

    Point& operator+=(const Point& other) { return *this = *this + other; }
    Point& operator-=(const Point& other) { return *this = *this - other; }
    friend constexpr Point operator+(const Point& a, const Point& b) {
        return Point(a.px + b.px, a.py + b.py);
    }
    friend constexpr Point operator-(const Point& a, const Point& b) {
        return Point(a.px - b.px, a.py - b.py);
    }
    friend constexpr bool operator==(const Point& a, const Point& b) {
        return a.px == b.px && a.py == b.py;
    }

private:
    float px = 0;
    float py = 0;
};

template <class T>
struct PointHash {
    std::uint64_t operator()(const T& point) const { return point.hashCode(); }
};

/// A captured pen point with its weight.
struct pt3 {
    float x = 0;
    float y = 0;
    float w = 0;
};

}  // namespace nivu
