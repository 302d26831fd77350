/*
 * Checks locations on an ink item: when a point counts as inside, how two locations compare, and
 * where on the page they lie.
 */
#include "ink/inklocation.h"

#include <gtest/gtest.h>

#include "ink/inkdump.h"
#include "support/inkbuilders.h"

using kx::InkItem;
using kx::InkLocation;
using support::straightStroke;

TEST(InkLocation, OnlyStrokesAndTextHaveAnInside) {
    InkItem line = straightStroke(10);
    line.setType(InkItem::Line);
    const struct {
        InkItem item;
        int point;
        bool isInside;
    } cases[] = {
        {straightStroke(3), 0, false},
        {straightStroke(3), 1, true},
        {straightStroke(3), 2, false},
        {straightStroke(2), 1, false},
        {InkItem::createStringHolder(3), 1, true},
        {line, 5, false},
        {InkItem(), 0, false},
    };
    for (const auto& c : cases) {
        InkLocation location(c.item);
        EXPECT_EQ(location.setInsideStrokeAtPoint(c.point), c.isInside) << c.item << c.point;
        EXPECT_EQ(location.isInsideStroke(), c.isInside);
        // A refused point leaves the location at point 0.
        EXPECT_EQ(location.point(), c.isInside ? c.point : 0);
    }
}

TEST(InkLocation, ComparesPointsOfOneItem) {
    const InkItem item = straightStroke(5);
    InkLocation end(item);
    end.setAtEndOfStroke();
    EXPECT_TRUE(end.isAt(item, 4));
    // The same point number on another item is another place.
    EXPECT_FALSE(end.isAt(straightStroke(5, 2000), 4));
    EXPECT_TRUE(InkLocation(item).isBefore(end));
    EXPECT_FALSE(InkLocation(straightStroke(5, 2000)).isBefore(end));
    EXPECT_NE(InkLocation(item), end);
}

TEST(InkLocation, LiesOnThePointOrInTheMiddleOfABox) {
    InkLocation end(straightStroke(5));
    end.setAtEndOfStroke();
    // Five points spaced 10 apart end at x 40.
    EXPECT_EQ(end.location(), nivu::Point(40, 0));
    // A box answers with its middle, 10 + 30 / 2 and 20 + 40 / 2, not with a corner of its path.
    EXPECT_EQ(InkLocation(InkItem::createCharBox(nivu::Rect(10, 20, 30, 40))).location(),
              nivu::Point(25, 40));
    EXPECT_EQ(InkLocation().location(), nivu::Point());
}
