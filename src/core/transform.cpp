/*
 * Builds, applies, inverts and joins affine mappings made of a linear part, with scales and
 * shearings, and a translation. `translate` adds to the result of the mapping, while `scale`,
 * `shear` and `rotate` change the linear part as if their step came first, so the order of calls
 * matters. Of these three only `scale` touches the translation.
 */
#include "core/transform.h"

#include <cmath>
#include <utility>

namespace nivu {

void Transform::translate(float dx, float dy) {
    xTranslation += dx;
    yTranslation += dy;
}

// `translate(10, 0)` followed by `scale(2, 2)` leaves an x translation of 20; the other order
// leaves 10.
void Transform::scale(float kx, float ky) {
    xScale *= kx;
    yShearing *= kx;
    xTranslation *= kx;
    yScale *= ky;
    xShearing *= ky;
    yTranslation *= ky;
}

void Transform::shear(float horizontal, float vertical) {
    // Each line needs the values from before the call; `xShearing` would otherwise build on the
    // new `xScale`.
    const Transform old = *this;
    xScale += old.xShearing * vertical;
    xShearing += old.xScale * horizontal;
    yScale += old.yShearing * horizontal;
    yShearing += old.yScale * vertical;
}

// The angle is in radians; from the identity, a positive quarter turn takes (1, 0) to (0, 1).
void Transform::rotate(float angle) {
    if (floatEquals(angle, 0))
        return;
    float sine = std::sin(angle);
    float cosine = std::cos(angle);
    // Quarter turns are exact.
    if (floatEquals(angle, geom::PI) || floatEquals(angle, -geom::PI)) {
        sine = 0;
        cosine = -1;
    } else if (floatEquals(angle, geom::halfPI)) {
        sine = 1;
        cosine = 0;
    } else if (floatEquals(angle, -geom::halfPI)) {
        sine = -1;
        cosine = 0;
    }
    const Transform old = *this;
    xScale = old.xScale * cosine + old.xShearing * sine;
    xShearing = old.xShearing * cosine - old.xScale * sine;
    yShearing = old.yShearing * cosine + old.yScale * sine;
    yScale = old.yScale * cosine - old.yShearing * sine;
}

bool Transform::isIdentity() const {
    return floatEquals(xScale, 1) && floatEquals(yScale, 1) && floatEquals(xTranslation, 0) &&
           floatEquals(yTranslation, 0) && floatEquals(xShearing, 0) && floatEquals(yShearing, 0);
}

bool Transform::isInvertible() const {
    return !floatEquals(xScale * yScale - xShearing * yShearing, 0);
}

float Transform::getScaleRatio() const {
    return floatEquals(yScale, 0) ? -1 : xScale / yScale;
}

Point Transform::map(const Point& point) const {
    return Point(point.x() * xScale + point.y() * xShearing + xTranslation,
                 point.y() * yScale + point.x() * yShearing + yTranslation);
}

Path Transform::map(const Path& path) const {
    if (isIdentity())
        return path;
    std::vector<Point> mapped;
    mapped.reserve(path.points().size());
    for (const Point& point : path.points())
        mapped.push_back(map(point));
    return Path(std::move(mapped));
}

// A turned rectangle grows: a unit square at 45 degrees comes back about 1.41 wide.
Rect Transform::map(const Rect& rect) const {
    return map(Path({rect.topLeft(), rect.topRight(), rect.bottomRight(), rect.bottomLeft()}))
        .boundingRect();
}

Transform Transform::inverted() const {
    if (!isInvertible())
        return Transform();
    // Scales 2 and 4 with translation (6, 8) give `i` = 1/8, scales 0.5 and 0.25 and translation
    // (-3, -2).
    const float i = 1 / (xScale * yScale - xShearing * yShearing);
    return Transform(yScale * i, xScale * i, (xShearing * yTranslation - yScale * xTranslation) * i,
                     (yShearing * xTranslation - xScale * yTranslation) * i, -xShearing * i,
                     -yShearing * i);
}

Transform Transform::applied(const Transform& other) const {
    // The other transform must carry the old translation along: 3 to the right, then doubled, is
    // 6.
    const Point translation = other.map(Point(xTranslation, yTranslation));
    return Transform(xScale * other.xScale + yShearing * other.xShearing,
                     other.yShearing * xShearing + other.yScale * yScale, translation.x(),
                     translation.y(), other.xScale * xShearing + other.xShearing * yScale,
                     xScale * other.yShearing + yShearing * other.yScale);
}

}  // namespace nivu
