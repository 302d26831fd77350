/*
 * Checks how lines, circles and ellipses are stored, crossed in pairs or as a list, averaged,
 * moved and cut by half planes, together with some angle and line helpers. Loci come from the
 * create functions and go through intersected() or computeIntersections(); the points found are
 * then measured back against their loci with distanceTo() or compared in order by expectPoints().
 * Random rounds cover ordinary positions, while tables of named cases cover contact, misses,
 * coincidence and NAN. The fixture holds one precision during each test, and some inputs lie just
 * to either side of it.
 */
#include "sketch/items/intersection.h"

#include <gtest/gtest.h>

#include "support/collectedlog.h"
#include "support/sketch/figures.h"

namespace kx {
namespace {

using namespace support::figures;
using nivu::Point;
using nivu::geom::halfPI;
using nivu::geom::PI;
using Locus = Intersection;

// Besides being held by the fixture, this is the tolerance of many checks below, so a change
// shifts both. The half-plane test depends on its size: against a border at 10 it expects 9.98 to
// pass and 9.96 to fail.
constexpr float precision = 0.03f;

class SketchLoci : public testing::Test {
    Precision pinned{precision};
};

// Exact for a line, which holds the points with y cos(angle) - x sin(angle) = offset. For a curve
// it is a first-order estimate, good near the outline: 51 from the centre of a circle of radius 50
// gives 0.0404 / 0.0408 = 0.99 instead of 1. At the centre itself the gradient vanishes and the
// result is infinite, which fails any upper limit.
double distanceTo(const Locus& locus, const Point& p) {
    if (locus.type == Locus::Line)
        return std::abs(p.y() * std::cos(double{locus.angle}) -
                        p.x() * std::sin(double{locus.angle}) - locus.offset);
    // The value of the implicit form over the length of its gradient.
    const Point q = (p - locus.center()).rotated(locus.axisAngle);
    // Scaling by the radii maps the ellipse to the unit circle; dividing by them once more below
    // gives half the gradient.
    const double x = q.x() / double{locus.axisRadius}, y = q.y() / double{locus.crossRadius};
    return std::abs(x * x + y * y - 1) /
           (2 * std::hypot(x / locus.axisRadius, y / locus.crossRadius));
}

// Order matters, as points are compared index by index. A wrong count returns from this helper
// before the loop could read past the shorter list, but the calling test goes on.
void expectPoints(const Locus::Points& found, const std::vector<Point>& expected, float within) {
    ASSERT_EQ(found.size(), static_cast<int>(expected.size()));
    for (int i = 0; i < found.size(); ++i)
        EXPECT_LT(pointDistance(found[i], expected[i]), within) << "point " << i;
}

TEST_F(SketchLoci, LinesAreStoredWithTheirDirectionFolded) {
    // Half the slope precision, so an angle this far from a quarter turn must snap to it. Just
    // above -halfPI it snaps to +halfPI, the one form kept for upright lines, and the offset
    // changes sign.
    constexpr float hair = Item::SlopePrecision / 2;
    const struct {
        float angle, stored, offset;
    } cases[] = {{0.3f, 0.3f, 5}, {halfPI + hair, halfPI, 5}, {-halfPI + hair, halfPI, -5},
                 {PI, 0, -5},     {0.75f * PI, -PI / 4, -5},  {2 * PI + 0.3f, 0.3f, 5}};
    // Each half turn taken off the angle negates the offset, because sine and cosine both change
    // sign: 0.75 PI becomes -PI / 4 with -5, while 2 PI + 0.3 takes two half turns and keeps 5.
    for (const auto& c : cases) {
        const Locus line = Locus::createLine(c.angle, 5);
        EXPECT_NEAR(line.angle, c.stored, 1e-6) << c.angle;
        EXPECT_EQ(line.offset, c.offset) << c.angle;
    }
    // The tilt is 0.3 / 100 = 0.003 radians, so the line snaps to upright. Its offset must then
    // follow from the snapped angle and the first point, -100, which is why it is compared
    // exactly.
    const Locus steep = Locus::createLine(Point(100, 700), Point(100.3f, 600));
    EXPECT_EQ(steep.angle, halfPI);
    EXPECT_EQ(steep.offset, -100);
}

TEST_F(SketchLoci, CrossingsLieOnBothLociAnywhereOnAPage) {
    Dice dice;
    for (int round = 0; round < 3000; ++round) {
        const Point at = dice.onPage();
        const float direction = dice.between(-PI, PI);
        const Locus line = Locus::createLineThrough(at, direction);
        const auto curveAround = [&](bool isCircle) {
            const float radius = dice.between(5, 600), other = dice.between(5, 600);
            // The centre is at most 0.9 of the smaller radius away from the shared point, so that
            // point lies inside the curve and any line through it has to cross the outline twice.
            const Point c = polar(at, std::min(radius, other) * 0.9f, dice.between(-PI, PI));
            return isCircle
                       ? Locus::createCircle(c.x(), c.y(), radius)
                       : Locus::createEllipse(c.x(), c.y(), radius, other, dice.between(-4, 4));
        };
        const Locus circle = curveAround(true), oval = curveAround(false);
        const Locus second = curveAround(true);
        for (const auto& [a, b] : {std::pair(line, circle), {oval, line}, {circle, second}}) {
            const Locus::Points crossings = a.intersected(b);
            // Two circles may lie one inside the other although both surround the point, so the
            // count is demanded just where the types differ.
            ASSERT_TRUE(crossings.size() == 2 || a.type == b.type);
            for (const Point& crossing : crossings)
                ASSERT_LT(std::max(distanceTo(a, crossing), distanceTo(b, crossing)), precision);
        }
        // Three lines through one point must give that point once. The outer two differ by twice
        // the turn, at most 3.0 radians, which keeps them 0.14 short of parallel.
        const float turn = dice.between(0.02f, 1.5f);
        expectPoints(
            Locus::computeIntersections({line, Locus::createLineThrough(at, direction + turn),
                                         Locus::createLineThrough(at, direction - turn)}),
            {at}, precision);
    }
}

TEST_F(SketchLoci, PairsThatTouchMissOrCoincide) {
    const Locus circle = Locus::createCircle(100, 100, 50);
    const Locus oval = Locus::createEllipse(100, 100, 20, 80, 0);
    const auto level = [](float y) { return Locus::createLine(0, y); };
    const struct {
        const char* name;
        Locus a, b;
        std::vector<Point> expected;
    } cases[] = {
        {"one line twice", level(5), level(5), {}},
        {"a diameter", circle, level(100), {{150, 100}, {50, 100}}},
        {"a line that misses", level(170), circle, {{100, 170}}},
        {"nearly touching",
         level(49.99999f),
         Locus::createCircle(0, 0, 50),
         {{.03f, 50}, {-.03f, 50}, {0, 50}}},
        {"the axis of an ellipse", level(100), oval, {{180, 100}, {20, 100}}},
        {"a tangent of an ellipse", level(120), oval, {}},
        {"crossing circles", circle, Locus::createCircle(160, 100, 50), {{130, 140}, {130, 60}}},
        {"large touching circles",
         Locus::createCircle(10, 20, 700),
         Locus::createCircle(790, 1060, 600),
         {{430, 580}}},
        {"concentric circles", circle, Locus::createCircle(100, 100, 60), {}},
        {"circles apart", circle, Locus::createCircle(300, 100, 60), {}},
        {"one ellipse twice", oval, oval, {}},
        {"no locus", Locus(), circle, {}},
        {"no number", level(NAN), circle, {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        expectPoints(c.a.intersected(c.b), c.expected, precision);
    }
    // These lines cross pairwise in three different places, and a crossing that one of the loci
    // does not share must not be returned.
    EXPECT_TRUE(
        Locus::computeIntersections({level(0), Locus::createLine(1, 0), Locus::createLine(-1, 9)})
            .isEmpty());
}

// The tolerance is 1 here instead of the precision, so crossings with an ellipse need only come
// near both outlines. The circle's radius of 300 lies between the radii 200 and 480 about the same
// centre, which makes four crossings certain.
TEST_F(SketchLoci, EllipsesCrossCurvesNearTheirOutlines) {
    const Locus oval = Locus::createEllipse(500, 400, 200, 480, 0.2f);
    for (const Locus& other :
         {Locus::createEllipse(520, 390, 150, 380, 1.4f), Locus::createCircle(500, 400, 300)}) {
        const Locus::Points crossings = oval.intersected(other);
        EXPECT_EQ(crossings.size(), 4);
        for (const Point& crossing : crossings)
            EXPECT_LT(std::max(distanceTo(oval, crossing), distanceTo(other, crossing)), 1);
    }
    // As many samples as a path takes: this ends only if far segments are passed over.
    EXPECT_EQ(Locus::createEllipse(0, 0, 4e4f, 9e4f, 0)
                  .intersected(Locus::createEllipse(0, 0, 4e4f, 9e4f, 1))
                  .size(),
              4);
}

// All circles touch y = 0 at the origin and the line runs a hair above it. Nine loci form 36
// pairs, yet the result has to stay at the three points of one nearly touching pair.
TEST_F(SketchLoci, APointThatManyPairsConfirmIsKeptOnce) {
    nivu::List<Locus> loci = {Locus::createLine(0, 1e-7f)};
    for (int radius = 1; radius <= 8; ++radius)
        loci.append(Locus::createCircle(0, static_cast<float>(radius), static_cast<float>(radius)));
    expectPoints(Locus::computeIntersections(loci), {{0, 0}, {0, 0}, {0, 0}}, precision);
}

TEST_F(SketchLoci, MeansMovesAndNearestPoints) {
    const Point at(300, 400);
    // Averaging the plain numbers 88 and -88 would give a level line. As a line, -88 degrees is
    // the same as 92, so the mean is upright.
    const Locus mean = Locus::createMeanIntersection(Locus::createLineThrough(at, 88 * degree),
                                                     Locus::createLineThrough(at, -88 * degree));
    EXPECT_EQ(mean.angle, halfPI);
    EXPECT_LT(distanceTo(mean, at), 0.5);
    const Locus circle = Locus::createCircle(10, 20, 30);
    EXPECT_TRUE(Locus::createMeanIntersection(circle, Locus::createCircle(30, 40, 50)) ==
                Locus::createCircle(20, 30, 40));
    // Different kinds have no mean, and the first one is returned.
    EXPECT_TRUE(Locus::createMeanIntersection(circle, mean) == circle);
    EXPECT_TRUE(Locus::createCircle(0, 0, 0.3f) == Locus::createCircle(0, 0, 1));

    EXPECT_TRUE(circle.translated(5, halfPI) == Locus::createCircle(10, 25, 30));
    // Only the part of a move across the line counts: 10 sin(30 degrees) = 5, so y = 7 becomes y =
    // 12.
    EXPECT_TRUE(Locus::createLine(0, 7).translated(10, 30 * degree) == Locus::createLine(0, 12));
    // From the centre all points of a circle are equally near; the expected answer is the one at
    // angle 0, (40, 20).
    expectPoints({circle.findClosestPoint({10, 100}), circle.findClosestPoint({10, 20}),
                  Locus::createLine({0, 0}, {9, 9}).findClosestPoint({10, 0})},
                 {{10, 50}, {40, 20}, {5, 5}}, 1e-4f);
}

TEST_F(SketchLoci, HalfPlanesShareNothingOnlyBackToBack) {
    for (float angle = -3; angle < 3.2f; angle += 0.25f) {
        const HalfPlane side(angle, 10);
        EXPECT_FALSE(side.haveCommonPointsWith(HalfPlane(angle + PI, 10))) << angle;
        EXPECT_TRUE(side.haveCommonPointsWith(HalfPlane(angle + PI, -20))) << angle;
        EXPECT_TRUE(side.haveCommonPointsWith(HalfPlane(angle + 3.1f, 10))) << angle;
        EXPECT_TRUE(side.haveCommonPointsWith(HalfPlane(angle, 500))) << angle;
        EXPECT_LT(distanceTo(side.createIntersection(), polar({}, 10, angle)), 1e-3) << angle;
    }
    // The second side means y <= 5. The point 9.98 misses the first border by 0.02 and is kept,
    // 9.96 misses it by 0.04 and is dropped.
    expectPoints(HalfPlane::filterPoints({{9.98f, 0}, {9.96f, 0}, {20, 6}, {20, 5}},
                                         {HalfPlane(0, 10), HalfPlane(-halfPI, -5)}),
                 {{9.98f, 0}, {20, 5}}, 1e-6f);
}

TEST_F(SketchLoci, AnglesAreComparedRoundTheCircle) {
    EXPECT_NEAR(angleDistance(3, -3, 0.01f), 2 * PI - 6, 1e-5);
    EXPECT_NEAR(angleDistance(0.2f, -0.1f, 0.01f), 0.3f, 1e-5);
    EXPECT_TRUE(anglesEqual(PI - 0.001f, -PI + 0.001f, 0.01f));
    EXPECT_NEAR(addAngle(3, 1), 4 - 2 * PI, 1e-5);
    // The arc starts at 3 and its last argument is a signed sweep. Sweeping 0.5 passes the half
    // turn up to 3.5, and -3 is the same direction as 3.28; sweeping back covers 2.5 to 3.
    EXPECT_TRUE(isAngleInArc(-3, 3, 0.5f));
    EXPECT_FALSE(isAngleInArc(-3, 3, -0.5f));
    // The lines extend past the points given, so (10, 10) counts; parallel lines give nowhere.
    EXPECT_EQ(linesCrossing({0, 0}, {1, 1}, {10, 0}, {10, 1}), Point(10, 10));
    EXPECT_EQ(linesCrossing({0, 0}, {1, 1}, {1, 0}, {2, 1}), nowhere);
    EXPECT_EQ(nivu::nearestPointOfSegment({14, 3}, {0, 0}, {8, 0}), Point(8, 0));
    EXPECT_EQ(nivu::nearestPointOfLine({14, 3}, {0, 0}, {8, 0}), Point(14, 0));
}

TEST_F(SketchLoci, CrossingTheWrongKindIsReported) {
    const support::CollectedLog log;
    Locus::computeCirclesIntersections(Locus::createCircle(0, 0, 5), Locus::createLine(0, 1));
    // The text includes the place of the assertion in the source, so moving that statement changes
    // the expected string.
    EXPECT_EQ(log.text(), "\nsrc/im/sketch/intersection(446): assertion detected\n");
}

}  // namespace
}  // namespace kx
