/*
 * Tests items against a circle, a rectangle or a polygon. Boxes are compared first, being cheap,
 * and only what overlaps goes on to exact tests in doubles on the points or segments of an
 * outline. The tree groups boxes by eights up to a single one, and the polygon uses it to reach
 * just the edges near an item or along a ray. Points that are not finite are left out before they
 * can spoil a comparison.
 */
#include "documents/hittest.h"

namespace kelantor {

namespace {

Box boxAround(Point a, Point b) {
    return {std::min(a.x, b.x), std::min(a.y, b.y), std::max(a.x, b.x), std::max(a.y, b.y)};
}

/// 1 or -1 by the side of the line from a to b on which the point lies; 0 on it.
int sideOf(Point point, Point a, Point b) {
    // From (0, 0) to (2, 0), the point (1, 1) gives 2 * 1 - 0 * 1 = 2 and so 1, while (1, -1)
    // gives -1.
    const double cross = (double{b.x} - a.x) * (double{point.y} - a.y) -
                         (double{b.y} - a.y) * (double{point.x} - a.x);
    return (cross > 0) - (cross < 0);
}

/// In doubles, which no product of floats overflows.
double squaredDistance(Point point, Point a, Point b) {
    const double wayX = double{b.x} - a.x, wayY = double{b.y} - a.y;
    const double x = double{point.x} - a.x, y = double{point.y} - a.y;
    const double squaredLength = wayX * wayX + wayY * wayY;
    // The nearest place on the segment, from 0 at a to 1 at b. For a = (0, 0), b = (4, 0) and the
    // point (6, 3), 24 / 16 is cut to 1, and the result is 2 * 2 + 3 * 3 = 13. Without a length it
    // is the distance to a.
    const double t =
        squaredLength > 0 ? std::clamp((x * wayX + y * wayY) / squaredLength, 0.0, 1.0) : 0;
    return (x - t * wayX) * (x - t * wayX) + (y - t * wayY) * (y - t * wayY);
}

/// Each finite point begins a segment, which has no length where no such point follows.
template <class Test>
bool anySegment(const Stroke& points, Test test) {
    for (size_t i = 0; i < points.size(); ++i) {
        const bool goesOn = i + 1 < points.size() && isFinite(points[i + 1]);
        if (isFinite(points[i]) && test(points[i], points[goesOn ? i + 1 : i]))
            return true;
    }
    return false;
}

Stroke finitePointsOf(Stroke points) {
    std::erase_if(points, [](Point point) { return !isFinite(point); });
    return points;
}

std::vector<Box> edgeBoxesOf(const Stroke& corners) {
    std::vector<Box> boxes;
    // Box i belongs to the edge that starts at corner i, so holds() can turn an index from the
    // tree back into two corners.
    for (size_t i = 0; i < corners.size(); ++i)
        boxes.push_back(boxAround(corners[i], corners[(i + 1) % corners.size()]));
    return boxes;
}

}  // namespace

BoxTree::BoxTree(std::vector<Box> boxes) {
    levels.push_back(std::move(boxes));
    while (levels.back().size() > 1) {
        const std::vector<Box>& below = levels.back();
        // Rounded up, so that a last group of fewer than eight gets its box too: 20 boxes give 3,
        // and those give 1. An empty list stays a single empty level.
        std::vector<Box> around((below.size() + branches - 1) / branches);
        for (size_t i = 0; i < below.size(); ++i)
            around[i / branches].include(below[i]);
        // This may move the levels, so the reference to the one below must not be used afterwards.
        levels.push_back(std::move(around));
    }
}

Box HitCircle::bounds() const {
    if (!isFinite({circle.x, circle.y}) || !std::isfinite(circle.radius) || circle.radius < 0)
        return {};
    return {circle.x - circle.radius, circle.y - circle.radius, circle.x + circle.radius,
            circle.y + circle.radius};
}

bool HitCircle::hits(const Item& item) const {
    const Box box = bounds();
    const Point center = {circle.x, circle.y};
    if (item.type() == type::glyph && overlap(item.bounds, boxAround(center, center)))
        return true;  // a glyph fills its box
    const double squaredRadius = double{circle.radius} * circle.radius;
    return anySegment(item.outline, [&](Point a, Point b) {
        return overlap(box, boxAround(a, b)) && squaredDistance(center, a, b) <= squaredRadius;
    });
}

HitRectangle::HitRectangle(const _kxRectangle& rectangle) {
    // Width and height may be negative, as boxAround() puts the sides in order: x = 10 with width
    // -4 spans 6 to 10. A finite sum also means that both of its parts are finite.
    const Point opposite = {rectangle.x + rectangle.width, rectangle.y + rectangle.height};
    if (isFinite(opposite))
        box = boxAround({rectangle.x, rectangle.y}, opposite);
}

bool HitRectangle::hits(const Item& item) const {
    const Point corners[] = {
        {box.left, box.top}, {box.right, box.top}, {box.right, box.bottom}, {box.left, box.bottom}};
    return anySegment(item.outline, [&](Point a, Point b) {
        if (!overlap(box, boxAround(a, b)))
            return false;
        int sides = 0;
        // The sum is 4 or -4 only if all corners lie strictly on one side of the line. A corner on
        // the line adds 0 and makes it a hit, as does a segment without length, where all four add
        // 0.
        for (const Point corner : corners)
            sides += sideOf(corner, a, b);
        return std::abs(sides) < 4;  // or the segment's line passes it by
    });
}

// The edges are built from the member, since the parameter has been moved from by then. For this
// the corners must stay declared before the edges.
HitPolygon::HitPolygon(Stroke corners)
    : corners(finitePointsOf(std::move(corners))), edges(edgeBoxesOf(this->corners)) {}

bool HitPolygon::hits(const Item& item) const {
    // Where no edge comes near, all points are on one side.
    const bool isNearEdge = edges.anyOverlapping(item.bounds, [](size_t) { return true; });
    for (const Point point : item.outline) {
        if (!isFinite(point))
            continue;
        if (holds(point))
            return true;
        if (!isNearEdge)
            break;
    }
    return false;
}

bool HitPolygon::holds(Point point) const {
    int windings = 0;
    // Edges entirely to the left of the point, above it or below it can't cross this ray and are
    // not visited.
    const Box rayToTheRight = {point.x, point.y, std::numeric_limits<float>::max(), point.y};
    edges.anyOverlapping(rayToTheRight, [&](size_t edge) {
        const Point a = corners[edge], b = endOf(edge);
        // 1 for an edge that crosses the point's height towards greater y, -1 for the other way, 0
        // for none. A corner exactly at that height counts as not beyond it, so two edges that
        // meet there are not both counted for one crossing. For the point (0, 5) and the edge from
        // (5, 0) to (5, 10), direction and side are both 1, and the crossing lies to the right.
        const int direction = (b.y > point.y) - (a.y > point.y);
        if (sideOf(point, a, b) == direction)
            windings += direction;
        // Never true, so that the tree goes on to the remaining edges.
        return false;
    });
    return windings != 0;
}

}  // namespace kelantor
