/*
 * Checks the arithmetic of Rect, which is given by its corner, width and height. The tables cover
 * union and intersection, above all for rectangles without area; the other tests cover
 * containment, moving and the hash.
 */
#include "core/rect.h"

#include <gtest/gtest.h>

#include "core/log.h"

using namespace nivu;

TEST(Rect, UnionLeavesOutNullRectangles) {
    // Only a rectangle with neither width nor height is left out, and of two such the second is
    // returned. {5, 5, 0, 3} has a height and takes part: the union reaches from (1,1) to (5,8),
    // so it is 4 by 7.
    const struct {
        Rect a, b, expected;
    } cases[] = {
        {{5, 5, 0, 0}, {1, 1, 2, 2}, {1, 1, 2, 2}},
        {{1, 1, 2, 2}, {5, 5, 0, 0}, {1, 1, 2, 2}},
        {{5, 5, 0, 0}, {7, 8, 0, 0}, {7, 8, 0, 0}},
        {{5, 5, 0, 3}, {1, 1, 2, 2}, {1, 1, 4, 7}},
        {{0, 0, 10, 10}, {-5, 4, 7, 2}, {-5, 0, 15, 10}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.a.united(c.b), c.expected) << c.a << " " << c.b;
}

TEST(Rect, IntersectionNeedsACommonArea) {
    // Rectangles that only touch do not intersect. The result then keeps the larger left and top,
    // with a size cut off at 0: for x = 20 the width would be 10 - 20, so it becomes 0.
    const struct {
        Rect other, expected;
        bool intersects;
    } cases[] = {
        {{5, -5, 10, 10}, {5, 0, 5, 5}, true},     {{2, 3, 4, 5}, {2, 3, 4, 5}, true},
        {{10, 0, 5, 5}, {10, 0, 0, 5}, false},     {{20, 0, 10, 10}, {20, 0, 0, 10}, false},
        {{20, 20, 10, 10}, {20, 20, 0, 0}, false},
    };
    const Rect rect(0, 0, 10, 10);
    for (const auto& c : cases) {
        EXPECT_EQ(rect.intersected(c.other), c.expected) << c.other;
        EXPECT_EQ(rect.intersects(c.other), c.intersects) << c.other;
        EXPECT_EQ(c.other.intersects(rect), c.intersects) << c.other;
    }
}

TEST(Rect, ContainsItsEdges) {
    const Rect rect(1, 2, 10, 20);
    // The right and bottom edges, x = 11 and y = 22, belong to the rectangle as well.
    for (const Point& inside : {Point(1, 2), Point(11, 22), Point(1, 10), Point(5, 22)})
        EXPECT_TRUE(rect.contains(inside)) << inside;
    for (const Point& outside : {Point(0.9f, 5), Point(11.1f, 5), Point(5, 1.9f), Point(5, 22.1f)})
        EXPECT_FALSE(rect.contains(outside)) << outside;
    EXPECT_TRUE(rect.contains(rect));
    EXPECT_FALSE(rect.contains(Rect(2, 3, 10, 2)));
    EXPECT_FALSE(rect.contains(Rect(0, 3, 2, 2)));
}

TEST(Rect, MovesAsAWhole) {
    const Rect start(1, 2, 10, 20);
    // Each move works on a fresh copy, so the cases do not build on each other.
    const auto moved = [&start](auto move) {
        Rect rect = start;
        move(rect);
        return rect;
    };
    // The argument is the new place of the right edge: x becomes 5 - 10 = -5 and the size stays.
    EXPECT_EQ(moved([](Rect& r) { r.moveRight(5); }), Rect(-5, 2, 10, 20));
    EXPECT_EQ(moved([](Rect& r) { r.moveBottom(5); }), Rect(1, -15, 10, 20));
    EXPECT_EQ(moved([](Rect& r) { r.moveCenter(Point(0, 0)); }), Rect(-5, -10, 10, 20));
    EXPECT_EQ(moved([](Rect& r) { r.moveTo(7, 8); }), Rect(7, 8, 10, 20));
    // Each edge moves by its own amount, so the width becomes 10 + 3 - 1 = 12 and the height 20 +
    // 5 - 2 = 23.
    EXPECT_EQ(start.adjusted(1, 2, 3, 5), Rect(2, 4, 12, 23));
}

TEST(Rect, HashFoldsAllFields) {
    EXPECT_EQ(Rect().hashCode(), 15699857u);
    EXPECT_EQ(Rect(1, 2, 3, 4).hashCode(), 0xeafe4037d2caee4eu);
}
