#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>
#include <vector>

#include "hwr/engineapi.h"

/// The geometry of ink; y grows downwards.
namespace kelantor {

using Point = _kxPoint;
using Stroke = std::vector<Point>;

/// Empty until a point or a box is taken in.
struct Box {
    float left = std::numeric_limits<float>::max();
    float top = std::numeric_limits<float>::max();
    float right = std::numeric_limits<float>::lowest();
    float bottom = std::numeric_limits<float>::lowest();

    bool isEmpty() const { return right < left; }
    float width() const { return isEmpty() ? 0 : right - left; }
    float height() const { return isEmpty() ? 0 : bottom - top; }
    float size() const { return std::max(width(), height()); }
    Point center() const { return {(left + right) / 2, (top + bottom) / 2}; }

    void include(const Box& box) {
        left = std::min(left, box.left);
        top = std::min(top, box.top);
        right = std::max(right, box.right);
        bottom = std::max(bottom, box.bottom);
    }
    void include(Point point) { include(Box{point.x, point.y, point.x, point.y}); }
};

Box boxOf(std::span<const Point> points);

inline float distance(Point a, Point b) {
    const float x = a.x - b.x, y = a.y - b.y;
    return std::sqrt(x * x + y * y);  // much quicker than std::hypot
}

/// From the point to the nearest place between a and b.
float distance(Point point, Point a, Point b);

float lengthOf(std::span<const Point> points);

/// `count` (at least 2) points, evenly spaced along the stroke; none for an empty stroke.
Stroke resampled(std::span<const Point> points, size_t count);

/// False for what is no number, or too large to be squared and summed.
inline bool isCoordinate(float value) {
    return std::abs(value) <= 1e9F;
}

/// A stroke as callers pass it. What is no coordinate takes the last good one, so that points keep
/// their indexes.
Stroke strokeOf(const float* x, int32_t strideX, const float* y, int32_t strideY,
                int32_t pointCount);

}  // namespace kelantor
