#pragma once

#include "core/point.h"

namespace nivu {

/// An axis-aligned rectangle; y grows towards the bottom edge. Extents are taken as not negative.
class Rect {
public:
    constexpr Rect() = default;
    constexpr Rect(float x, float y, float width, float height)
        : rx(x), ry(y), rwidth(width), rheight(height) {}

    constexpr float getX() const { return rx; }
    constexpr float getY() const { return ry; }
    constexpr float getWidth() const { return rwidth; }
    constexpr float getHeight() const { return rheight; }
    constexpr float getLeft() const { return rx; }
    constexpr float getTop() const { return ry; }
    constexpr float getRight() const { return rx + rwidth; }
    constexpr float getBottom() const { return ry + rheight; }
    constexpr Point topLeft() const { return Point(getLeft(), getTop()); }
    constexpr Point topRight() const { return Point(getRight(), getTop()); }
    constexpr Point bottomLeft() const { return Point(getLeft(), getBottom()); }
    constexpr Point bottomRight() const { return Point(getRight(), getBottom()); }
    constexpr Point center() const { return Point(rx + rwidth * 0.5f, ry + rheight * 0.5f); }
    /// Without width and height, wherever it lies.
    constexpr bool isNull() const { return rwidth == 0 && rheight == 0; }

    void setX(float x) { rx = x; }
    void setY(float y) { ry = y; }
    void setWidth(float width) { rwidth = width; }
    void setHeight(float height) { rheight = height; }
    void moveLeft(float edge) { rx = edge; }
    void moveTop(float edge) { ry = edge; }
    void moveRight(float edge) { rx = edge - rwidth; }
    void moveBottom(float edge) { ry = edge - rheight; }
    void moveCenter(const Point& center);
    void translate(float dx, float dy);
    void moveTo(float x, float y) { translate(x - rx, y - ry); }
    void clear() { *this = Rect(); }

    /// A null rectangle takes no part in a union.
    Rect united(const Rect& other) const;
    /// Keeps the larger left and top edges even when the rectangles do not overlap.
    Rect intersected(const Rect& other) const;
    /// Moves the left, top, right and bottom edges.
    Rect adjusted(float dx1, float dy1, float dx2, float dy2) const;
    /// False for rectangles that only touch.
    bool intersects(const Rect& other) const;
    bool contains(const Point& point) const;
    bool contains(const Rect& other) const;
    std::uint64_t hashCode() const;

    friend constexpr bool operator==(const Rect& a, const Rect& b) {
        return a.rx == b.rx && a.ry == b.ry && a.rwidth == b.rwidth && a.rheight == b.rheight;
    }

private:
    float rx = 0;
    float ry = 0;
    float rwidth = 0;
    float rheight = 0;
};

template <class T>
struct RectHash {
    std::uint64_t operator()(const T& rect) const { return rect.hashCode(); }
};

}  // namespace nivu
