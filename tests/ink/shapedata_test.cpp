/*
 * Checks how shapes recognised by an engine are named and turned into paths of points. Line and
 * arc data are filled through setters, and toPath samples them with a given step length, adding
 * arrow heads at the ends where asked. The tests compare the points in path order, since a head is
 * part of the same list as the curve. Step lengths that cannot divide a curve, radii of zero and
 * unknown labels each have a defined result.
 */
#include "ink/shapedata.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "core/log.h"

using kx::ArcData;
using kx::LineData;
using kx::ShapeData;
using nivu::Path;
using nivu::Point;

namespace {

// No number of samples can be worked out from these, so toPath falls back to its coarsest path.
constexpr float noSteps[] = {0, -1, std::numeric_limits<float>::infinity(),
                             std::numeric_limits<float>::quiet_NaN()};

ArcData quarterOfAnEllipse() {
    ArcData arc;
    arc.setCenter(100, 50);
    arc.setMaxRadius(20);
    arc.setMinRadius(10);
    arc.setOrientation(nivu::geom::halfPI);  // its long axis points down the page
    arc.setSweepAngle(nivu::geom::halfPI);
    return arc;
}

}  // namespace

TEST(ShapeData, UnderstandsTheEngineAndNamesItselfDifferently) {
    // The two vocabularies differ: "mix" is understood and reads back as "mixed", yet "mixed"
    // itself is not understood. Case matters, and a null label counts as unknown.
    const struct {
        const char* engineLabel;
        ShapeData::Shapes shape;
        const char* label;
    } cases[] = {
        {"square", ShapeData::Square, "square"},
        {"arc of circle", ShapeData::ArcOfCircle, "arcOfCircle"},
        {"curved double arrow", ShapeData::CurvedDoubleArrow, "curvedDoubleArrow"},
        {"mix", ShapeData::Mixed, "mixed"},
        {"mixed", ShapeData::NoShape, "noShape"},
        {"Line", ShapeData::NoShape, "noShape"},
        {"", ShapeData::NoShape, "noShape"},
        {nullptr, ShapeData::NoShape, "noShape"},
    };
    for (const auto& c : cases) {
        // Starting from Dot shows that an unknown label resets the shape instead of leaving the
        // old one.
        ShapeData data(ShapeData::Dot);
        data.setShapeFromLabel(c.engineLabel);
        EXPECT_EQ(data.getShape(), c.shape);
        EXPECT_EQ(data.getShapeLabel(), c.label);
    }
    for (int unknown : {-1, 29, 1 << 30})
        EXPECT_EQ(ShapeData(static_cast<ShapeData::Shapes>(unknown)).getShapeLabel(), "noShape");
}

TEST(LineData, IsSampledFromEndToEnd) {
    LineData line;
    line.setP2(24, 0);
    // A length of 24 is 2.4 steps of 10, which become two equal ones of 12, so the last point
    // falls exactly on the end. A step longer than the line still gives both ends.
    EXPECT_EQ(line.toPath(10).points(), (std::vector<Point>{{0, 0}, {12, 0}, {24, 0}}));
    EXPECT_EQ(line.toPath(100).points(), (std::vector<Point>{{0, 0}, {24, 0}}));
    for (float step : noSteps)
        EXPECT_EQ(line.toPath(step).points(), (std::vector<Point>{{0, 0}, {24, 0}})) << step;
}

TEST(LineData, ArrowHeadsStandAtTheirTips) {
    LineData line;
    line.setP2(100, 0);
    line.setP1ArrowHead(true);
    line.setP2ArrowHead(true);
    const std::vector<Point> points = line.toPath(200).points();
    // Points 0 to 3 go from the tip at p1 round its barbs and back, and 4 to 7 do the same at p2;
    // the line itself runs from 3 to 4.
    ASSERT_EQ(points.size(), 8u);
    EXPECT_EQ(points[0], line.p1());
    // The barb is 10 long and 30 degrees off the line: 10 cos 30 = 8.66 and 10 sin 30 = 5.
    EXPECT_TRUE(points[1].almostEquals(Point(8.66f, 5)));
    EXPECT_EQ(points[3], line.p1());
    EXPECT_EQ(points[4], line.p2());
    EXPECT_TRUE(points[5].almostEquals(Point(91.34f, -5)));
    EXPECT_EQ(points[7], line.p2());
}

TEST(LineData, CopyHasTheItemInformationToo) {
    LineData line;
    line.setP2(3, 4);
    line.label = "AB";
    line.valid = true;
    const auto copy = std::dynamic_pointer_cast<LineData>(line.shared());
    ASSERT_TRUE(copy);
    // Changing the original afterwards shows that the copy has its own end point.
    line.setP2(0, 0);
    EXPECT_EQ(copy->p2(), Point(3, 4));
    EXPECT_EQ(copy->label, "AB");
    EXPECT_TRUE(copy->valid);
    EXPECT_FALSE(copy->displayValue);
}

TEST(ArcData, RunsAlongItsOwnAxes) {
    const Path path = quarterOfAnEllipse().toPath(1000);
    // The step is longer than the arc, yet it is still drawn with eight chords, and so it is for
    // the unusable steps.
    EXPECT_EQ(path.elementCount(), 9);
    // The long radius of 20 points down, so the arc starts at 50 + 20 = 70. A quarter turn later
    // it is on the short axis, at 100 - 10 = 90.
    EXPECT_TRUE(path.elementAt(0).almostEquals(Point(100, 70)));
    EXPECT_TRUE(path.lastElement().almostEquals(Point(90, 50)));
    for (float step : noSteps)
        EXPECT_EQ(quarterOfAnEllipse().toPath(step), path) << step;
}

TEST(ArcData, ArrowHeadsPointAlongTheArc) {
    ArcData arc = quarterOfAnEllipse();
    arc.setFirstArrowHead(true);
    arc.setLastArrowHead(true);
    const std::vector<Point> points = arc.toPath(1000).points();
    const Point first = points.front();
    const Point last = points.back();
    EXPECT_TRUE(first.almostEquals(Point(100, 70)));
    EXPECT_TRUE(last.almostEquals(Point(90, 50)));
    // The middle of the barbs lies behind the tip, in the arc.
    const auto behind = [](const Point& barb1, const Point& barb2, const Point& tip) {
        return Point::middle(barb1, barb2) - tip;
    };
    const Point atFirst = behind(points[1], points[2], first);
    const Point atLast = behind(points[points.size() - 3], points[points.size() - 2], last);
    // The arc leaves its first point towards smaller x and reaches its last one from larger y, so
    // the barbs must lie on those sides, less than 45 degrees off.
    EXPECT_LT(atFirst.x(), 0);
    EXPECT_LT(std::abs(atFirst.y()), -atFirst.x());
    EXPECT_GT(atLast.y(), 0);
    EXPECT_LT(std::abs(atLast.x()), atLast.y());
}

TEST(ArcData, KnowsCirclesAndFullTurns) {
    ArcData arc;
    // A nearly full turn counts as closed in either direction: 0.99 of it is about 6.22, while 6.2
    // is not enough.
    for (float sweep : {0.99f * nivu::geom::twoPI, -nivu::geom::twoPI}) {
        arc.setSweepAngle(sweep);
        EXPECT_TRUE(arc.isClosed()) << sweep;
    }
    arc.setSweepAngle(6.2f);
    EXPECT_FALSE(arc.isClosed());
    arc.setMaxRadius(10);
    arc.setMinRadius(10.005f);
    EXPECT_TRUE(arc.isCircle());
    arc.setMinRadius(10.02f);
    EXPECT_FALSE(arc.isCircle());
}

TEST(ArcData, WithoutRadiusIsAPoint) {
    // A default arc has no extent, so its samples would coincide; one point is returned instead.
    EXPECT_EQ(ArcData().toPath(10).points(), std::vector<Point>{Point()});
}
