/*
 * Checks the number helpers and Point through tables of input and expected result: comparison with
 * a tolerance, conversion to int, angles, rotation and hashes. The cases sit at the limits where
 * results switch, such as half turns, signed zeros, NaN and the ends of the int range.
 */
#include "core/point.h"

#include <gtest/gtest.h>

#include <climits>
#include <cmath>

#include "core/log.h"
#include "core/plane.h"

using namespace nivu;
using geom::halfPI;
using geom::PI;

TEST(FloatEquals, IsRelativeOnlyAboveOne) {
    // At 1000 the tolerance is 1e-5 · 1000 = 0.01, so 0.009 passes and 0.02 does not. Up to 1 it
    // stays 1e-5, and also for negative values, as the case of -1000 shows.
    const struct {
        float a, b;
        bool expected;
    } cases[] = {
        {1000, 1000.009f, true}, {1000, 1000.02f, false}, {-1000, -1000.009f, false},
        {0.5f, 0.500009f, true}, {0.5f, 0.50002f, false}, {NAN, NAN, false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(floatEquals(c.a, c.b), c.expected) << c.a << " " << c.b;
        // Swapping the arguments must not change the answer.
        EXPECT_EQ(floatEquals(c.b, c.a), c.expected) << c.b << " " << c.a;
    }
}

TEST(ToInt, CutsTowardsZeroAndHoldsTheRange) {
    // A plain cast of NaN or of a value beyond the int range is undefined in C++, so these need
    // cases of their own.
    const struct {
        double value;
        int expected;
    } cases[] = {{2.9, 2}, {-2.9, -2},          {3e9, INT_MAX},      {-3e9, INT_MIN},
                 {NAN, 0}, {INFINITY, INT_MAX}, {-INFINITY, INT_MIN}};
    for (const auto& c : cases)
        EXPECT_EQ(toInt(c.value), c.expected) << c.value;
}

TEST(Point, AngleIsRoundedAndNeverMinusPI) {
    // Angles are rounded to steps of 1e-7 by adding a half and cutting: 2.6 becomes 3.1 and then
    // 3, but -2.6 becomes -2.1 and then -2. With y as -0 the arc tangent gives -PI, which has to
    // come out as PI.
    const struct {
        Point vector;
        float expected;
    } cases[] = {
        {{0, 0}, 0},      {{-1, 0}, PI},         {{-1, -0.f}, PI},
        {{0, 1}, halfPI}, {{1, 2.6e-7f}, 3e-7f}, {{1, -2.6e-7f}, -2e-7f},  // cut towards zero
        {{NAN, 1}, 0},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.vector.angle(), c.expected) << c.vector;
}

TEST(Point, AnglesFoldIntoTheirTurn) {
    // Whole turns bring an angle above -PI and up to PI, half turns above -PI/2 and up to PI/2. So
    // 4 becomes 4 - 2 PI = -2.28 or 4 - PI = 0.86.
    const struct {
        float angle, wrapped, slope;
    } cases[] = {
        {1, 1, 1},
        {PI, PI, 0},
        {-PI, PI, 0},
        {halfPI, halfPI, halfPI},
        {-halfPI, -halfPI, halfPI},
        {4, 4 - 2 * PI, 4 - PI},
        {-4, 2 * PI - 4, PI - 4},
        {-20, 6 * PI - 20, 6 * PI - 20},
    };
    for (const auto& c : cases) {
        EXPECT_NEAR(normalizedAngle(c.angle), c.wrapped, 2e-6) << c.angle;
        EXPECT_NEAR(foldHalfTurn(c.angle), c.slope, 2e-6) << c.angle;
    }
}

TEST(Point, RotatesCounterClockwiseOnScreen) {
    // With y growing downwards, a quarter turn counter-clockwise takes (x, y) to (y, -x).
    const Point turned = Point(1, 2).rotated(halfPI);
    EXPECT_TRUE(turned.almostEquals(Point(2, -1), 1e-6f)) << turned;
}

TEST(Point, AlmostEqualsIsStrict) {
    // The difference must be below the tolerance, so with 0 a point does not even match itself.
    EXPECT_FALSE(Point(1, 1).almostEquals(Point(1, 1), 0));
    EXPECT_FALSE(Point(1, 1).almostEquals(Point(1, 1.5f), 0.5f));
    EXPECT_TRUE(Point(1, 1).almostEquals(Point(1.009f, 0.991f)));
}

TEST(Point, HashIsOfTheFloatsBytes) {
    // The sign bit of -0 goes into the hash like any other bit. The fixed numbers here notice any
    // change of the hash.
    EXPECT_EQ(Point(0, -0.f).hashCode(), 16337u);
    EXPECT_EQ(Point(1.5f, -2).hashCode(), 0x55a55ef376972caeu);
    EXPECT_EQ(PointHash<Point>()(Point(1.5f, -2)), 0x55a55ef376972caeu);
}
