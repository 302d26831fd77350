/*
 * Rectangle arithmetic on a corner and an extent, with the right and bottom edges computed on
 * demand. Overlap is tested by building the common rectangle and looking for an area in it,
 * containment by comparing points with the edges, which belong to the rectangle.
 */
#include "core/rect.h"

#include <algorithm>

namespace nivu {

void Rect::moveCenter(const Point& center) {
    rx = center.x() - rwidth * 0.5f;
    ry = center.y() - rheight * 0.5f;
}

void Rect::translate(float dx, float dy) {
    rx += dx;
    ry += dy;
}

Rect Rect::united(const Rect& other) const {
    if (isNull())
        return other;
    if (other.isNull())
        return *this;
    const float left = std::min(rx, other.rx);
    const float top = std::min(ry, other.ry);
    return Rect(left, top, std::max(getRight(), other.getRight()) - left,
                std::max(getBottom(), other.getBottom()) - top);
}

Rect Rect::intersected(const Rect& other) const {
    const float left = std::max(rx, other.rx);
    const float top = std::max(ry, other.ry);
    // Rectangles that lie apart get an extent of 0 instead of a negative one: 0..2 and 5..6 give
    // left 5 and width max(2 - 5, 0) = 0.
    return Rect(left, top, std::max(std::min(getRight(), other.getRight()) - left, 0.f),
                std::max(std::min(getBottom(), other.getBottom()) - top, 0.f));
}

Rect Rect::adjusted(float dx1, float dy1, float dx2, float dy2) const {
    // The extent makes up for the shift of the near edge, so that dx2 alone moves the right one:
    // 0..10 with 1 and -1 becomes 1..9, width 8.
    return Rect(rx + dx1, ry + dy1, rwidth + dx2 - dx1, rheight + dy2 - dy1);
}

bool Rect::intersects(const Rect& other) const {
    const Rect common = intersected(other);
    return common.rwidth > 0 && common.rheight > 0;
}

bool Rect::contains(const Point& point) const {
    return rx <= point.x() && point.x() <= getRight() && ry <= point.y() &&
           point.y() <= getBottom();
}

bool Rect::contains(const Rect& other) const {
    return contains(other.topLeft()) && contains(other.topRight()) &&
           contains(other.bottomRight()) && contains(other.bottomLeft());
}

std::uint64_t Rect::hashCode() const {
    return HashFold()
        .add(floatHash(rx))
        .add(floatHash(ry))
        .add(floatHash(rwidth))
        .add(floatHash(rheight))
        .value();
}

}  // namespace nivu
