/*
 * Checks and copies the ink that callers pass, then measures, bounds and evenly resamples it.
 * strokeOf keeps out NaN and huge values, which the other functions would compute with as they
 * come. resampled takes its spacing from lengthOf and walks the stroke once, piece by piece.
 */
#include "strokes.h"

#include <cmath>
#include <cstring>

#include "engine.h"

namespace kelantor {

Box boxOf(std::span<const Point> points) {
    Box box;
    for (const Point point : points)
        box.include(point);
    return box;
}

float distance(Point point, Point a, Point b) {
    const float x = b.x - a.x, y = b.y - a.y;
    const float square = x * x + y * y;
    if (square == 0)
        return distance(point, a);
    // How far along from a to b the nearest place lies, kept between the ends. From (0, 0) to (10,
    // 0) the point (15, 2) gives 1.5, clamped to 1, which is b.
    const float part = std::clamp(((point.x - a.x) * x + (point.y - a.y) * y) / square, 0.F, 1.F);
    return distance(point, {a.x + part * x, a.y + part * y});
}

float lengthOf(std::span<const Point> points) {
    float length = 0;
    for (size_t i = 1; i < points.size(); ++i)
        length += distance(points[i - 1], points[i]);
    return length;
}

Stroke resampled(std::span<const Point> points, size_t count) {
    if (points.empty())
        return {};
    Stroke result;
    // A stroke 10 long with 5 points gets one every 2.5.
    const float step = lengthOf(points) / static_cast<float>(count - 1);
    float passed = 0;  // the length up to the start of piece i
    size_t i = 1;
    while (result.size() < count) {
        const float wanted = step * static_cast<float>(result.size());
        float piece = i < points.size() ? distance(points[i - 1], points[i]) : 0;
        while (i < points.size() && passed + piece < wanted) {
            passed += piece;
            ++i;
            piece = i < points.size() ? distance(points[i - 1], points[i]) : 0;
        }
        // Rounding can put the last wanted length just beyond the sum of the pieces; the end point
        // then fills up.
        if (i >= points.size()) {
            result.push_back(points.back());
            continue;
        }
        const float t = piece > 0 ? (wanted - passed) / piece : 0;
        const Point from = points[i - 1], to = points[i];
        result.push_back({std::lerp(from.x, to.x, t), std::lerp(from.y, to.y, t)});
    }
    return result;
}

Stroke strokeOf(const float* x, int32_t strideX, const float* y, int32_t strideY,
                int32_t pointCount) {
    if (pointCount < 0 || (pointCount > 0 && (!x || !y)))
        throw Failure{error::invalidArgument};
    const auto valueAt = [](const float* values, int32_t stride, int32_t index, float previous) {
        float value;
        // Strides count bytes and need not keep a float aligned, hence a copy and no dereference.
        memcpy(&value, reinterpret_cast<const char*>(values) + ptrdiff_t{stride} * index,
               sizeof value);
        return isCoordinate(value) ? value : previous;
    };
    Stroke stroke(pointCount);
    Point last = {};
    for (int32_t i = 0; i < pointCount; ++i) {
        // Each axis falls back by itself, to 0 before its first good value.
        last = {valueAt(x, strideX, i, last.x), valueAt(y, strideY, i, last.y)};
        stroke[i] = last;
    }
    return stroke;
}

}  // namespace kelantor
