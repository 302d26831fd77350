// What the user asks for: it is made to hold, and it stays.

#include "drawings.h"

using namespace support::sketch;
using kx::ConstraintData;
using kx::SketchFormatter;
using nivu::pointDistance;

namespace {

// Sides of about 351, 375 and 269 with angles of about 73, 43 and 64 degrees: no right angle and
// no equality holds from the start.
const std::vector<Point> scalene = {{100, 400}, {450, 430}, {200, 150}};
// Opposite sides are about 23 and 18 degrees away from being parallel, so both pairs have to be
// turned.
const std::vector<Point> quadrilateral = {{100, 400}, {350, 420}, {320, 150}, {140, 210}};
constexpr float degree = 0.25f;

/// The drawing has done what was asked, and its first figure is still closed.
void expectMet(const Polygon& figure, const char* requests, int runs = 2) {
    // The whole text is compared, so a request that was added or lost fails as much as a wrong
    // one.
    EXPECT_EQ(requestsOf(figure.drawing.field), requests);
    EXPECT_LT(figure.widestGap(), exact);
    // The drawing is passed by value: the further runs leave the figure as it is, and the caller
    // can go on asking.
    expectSound(figure.drawing, runs);
}

/// At each corner of the triangle, with its sides running every way, beside other figures.
template <class Check>
void forEachTriangle(Check check) {
    // These lie at x = 700 and beyond, clear of the triangle, which ends at 450.
    Figures others = polygon({{700, 100}, {900, 120}, {850, 300}});
    others.push_back(circle({800, 600}, 70));
    // Three sides give 2 * 2 * 2 = 8 ways to run; 5, binary 101, turns sides 0 and 2. With three
    // corners that makes 24 checks.
    for (unsigned reversed = 0; reversed < 8; ++reversed) {
        for (size_t n = 0; n < 3; ++n) {
            SCOPED_TRACE(testing::Message() << "corner " << n << ", reversed " << reversed);
            // Built anew for each check, because the check changes it.
            Polygon triangle(scalene, reversed);
            // Polygon takes the first lines of the field for its sides, so the others have to come
            // after the triangle.
            triangle.drawing.field = withSettled(triangle.drawing.field, others);
            check(triangle, n);
            // The others alone are the measure here: a request to the triangle must leave them
            // where they were settled.
            EXPECT_LT(largestMove(withSettled({}, others), triangle.drawing.field), exact / 2);
        }
    }
}

}  // namespace

TEST(BeautifierRequests, ARightAngleInATriangle) {
    forEachTriangle([](Polygon& triangle, size_t n) {
        triangle.rightAngle(n);
        EXPECT_NEAR(triangle.degrees(n), 90, degree);
        expectMet(triangle, "right angle");
    });
}

TEST(BeautifierRequests, EqualSidesInATriangle) {
    forEachTriangle([](Polygon& triangle, size_t n) {
        // Side numbers wrap round, so for corner 2 these are sides 2 and 0.
        triangle.equalSides(n, n + 1);
        EXPECT_NEAR(triangle.length(n), triangle.length(n + 1), exact);
        expectMet(triangle, "equal lengths");
    });
}

TEST(BeautifierRequests, EqualAnglesInATriangle) {
    forEachTriangle([](Polygon& triangle, size_t n) {
        triangle.equalAngles(n, n + 1);
        EXPECT_NEAR(triangle.degrees(n), triangle.degrees(n + 1), degree);
        expectMet(triangle, "equal angles");
    });
}

TEST(BeautifierRequests, AGivenAngleInATriangle) {
    // One value lies below and one above the triangle's own angles of 43 to 73 degrees, so each
    // corner has to close once and open once.
    for (const float value : {30.0f, 110.0f}) {
        forEachTriangle([&](Polygon& triangle, size_t n) {
            triangle.setAngle(n, value);
            EXPECT_NEAR(triangle.degrees(n), value, degree);
            expectMet(triangle, "angle");
        });
    }
}

TEST(BeautifierRequests, EqualLegsAndTheirAngleHoldTogether) {
    for (const bool legsFirst : {true, false}) {
        forEachTriangle([&](Polygon& triangle, size_t n) {
            // Sides n and n + 2 are the two that meet at corner n, so the given angle lies between
            // the equal legs.
            if (legsFirst)
                triangle.equalSides(n, n + 2);
            triangle.setAngle(n, 40);
            if (!legsFirst)
                triangle.equalSides(n, n + 2);
            // The angles at the base share what is left equally: (180 - 40) / 2 = 70. The report
            // reads the same whichever request came first.
            EXPECT_NEAR(triangle.degrees(n + 1), 70, degree);
            EXPECT_NEAR(triangle.degrees(n + 2), 70, degree);
            expectMet(triangle, "equal lengths, angle");
        });
    }
}

TEST(BeautifierRequests, ThreeEqualAngles) {
    forEachTriangle([](Polygon& triangle, size_t n) {
        triangle.equalAngles(n, n + 1);
        // Corner n + 1 is in both pairs, which ties all three angles together and leaves 60
        // degrees for each.
        triangle.equalAngles(n + 1, n + 2);
        EXPECT_NEAR(triangle.degrees(n), 60, degree);
        expectMet(triangle, "equal angles, equal angles");
    });
}

TEST(BeautifierRequests, ThreeEqualSides) {
    forEachTriangle([](Polygon& triangle, size_t n) {
        triangle.equalSides(n, n + 1);
        triangle.equalSides(n + 1, n + 2);
        // One angle of 60 degrees is enough to look at: with equal sides next to it, the triangle
        // is equilateral.
        EXPECT_NEAR(triangle.degrees(n), 60, degree);
        expectMet(triangle, "equal lengths, equal lengths");
    });
}

TEST(BeautifierRequests, LegsOf300And400GiveAHypotenuseOf500) {
    forEachTriangle([](Polygon& triangle, size_t n) {
        triangle.rightAngle(n);
        // Sides n and n + 2 enclose the right angle, and side n + 1 lies opposite: the root of 300
        // * 300 + 400 * 400 is 500.
        triangle.setLength(n, 300);
        triangle.setLength(n + 2, 400);
        EXPECT_NEAR(triangle.length(n + 1), 500, exact);
        expectMet(triangle, "right angle, length, length");
    });
}

TEST(BeautifierRequests, ASecondValueReplacesTheFirst) {
    forEachTriangle([](Polygon& triangle, size_t n) {
        triangle.setLength(n, 200);
        triangle.setLength(n, 320.5f);
        // Only half a unit from the value before, yet far more than the tolerance of 0.06, so a
        // value that was kept by mistake would show.
        triangle.setLength(n, 320);
        EXPECT_NEAR(triangle.length(n), 320, exact);
        expectMet(triangle, "length");
        // The length stays in force while the angle is set twice; just the second angle may be
        // left beside it.
        triangle.setAngle(n, 50);
        triangle.setAngle(n, 75);
        EXPECT_NEAR(triangle.degrees(n), 75, degree);
        expectMet(triangle, "length, angle");
    });
}

TEST(BeautifierRequests, AQuadrilateralBecomesASquareStepByStep) {
    // Four sides give 16 ways to run.
    for (unsigned reversed = 0; reversed < 16; ++reversed) {
        SCOPED_TRACE(reversed);
        Polygon figure(quadrilateral, reversed);
        // Each request is added to those before: two parallel pairs make a parallelogram, a right
        // angle makes it a rectangle, and equal neighbours make it a square.
        figure.parallelSides(0, 2);
        expectMet(figure, "parallel");
        figure.parallelSides(1, 3);
        expectMet(figure, "parallel, parallel");
        // The corner changes with the round, so each of the four gets the right angle in four of
        // the 16 rounds.
        figure.rightAngle(reversed % 4);
        expectMet(figure, "parallel, parallel, right angle");
        figure.equalSides(0, 1);
        // Movement is measured over all runs together, so a drift too small to show after two can
        // add up over 50. The first round alone runs that long.
        expectMet(figure, "parallel, parallel, right angle, equal lengths", reversed == 0 ? 50 : 2);
        // One right angle and one pair of equal sides were asked for; the other corners and sides
        // have to follow from the parallels.
        for (size_t n = 0; n < 4; ++n) {
            EXPECT_NEAR(figure.degrees(n), 90, degree);
            EXPECT_NEAR(figure.length(n), figure.length(0), exact);
        }
    }
}

TEST(BeautifierRequests, ALoopJoinsWhatIsInIt) {
    const Figure base = line({100, 300}, {400, 360});
    // Each loop lies about 13 or less from both things it joins: two ends of lines, an end and the
    // inside of a line, or the centers of two circles.
    const struct {
        Figures settled;
        Point loop;
        const char* expected;
    } cases[] = {
        {{base, line({420, 375}, {500, 100})}, {410, 368}, "junction"},
        {{base, line({205, 295}, {300, 100})}, {203, 308}, "connection"},
        {{circle({300, 300}, 100), circle({322, 310}, 170)}, {311, 305}, "center"},
    };
    for (const auto& c : cases) {
        const Drawing drawing = Drawing(c.settled).loop(c.loop, 25);
        EXPECT_EQ(requestsOf(drawing.field), c.expected);
        // The gaps are about 24 to 26 wide. A bound of 35 lets one side go the whole way but does
        // not let a figure jump elsewhere.
        EXPECT_LT(largestMove(withSettled({}, c.settled), drawing.field), 35) << c.expected;
        expectSound(drawing, 50);
    }
}

TEST(BeautifierRequests, AFirstMarkWaitsForOneRun) {
    // Stays unchanged throughout, so the marks below can take their places from it while copies of
    // its drawing are worked on.
    const Polygon figure(quadrilateral);
    const struct {
        std::function<void(Drawing&, size_t)> mark;
        std::string name;
    } cases[] = {
        {[&](Drawing& d, size_t n) { d.tick(figure.middle(n)); }, "equal lengths"},
        {[&](Drawing& d, size_t n) { d.chevron(figure.middle(2 * n)); }, "parallel"},
        {[&](Drawing& d, size_t n) {
             // In a figure of four, corner n + 3 is the one before corner n.
             d.angleMark(figure.corner(n), figure.corner(n + 1), figure.corner(n + 3));
         },
         "equal angles"},
    };
    for (const auto& c : cases) {
        Drawing drawing = figure.drawing;
        c.mark(drawing, 0);
        // A first mark is reported as waiting and moves nothing yet.
        EXPECT_EQ(requestsOf(drawing.field), "first " + c.name);
        EXPECT_LT(largestMove(figure.drawing.field, drawing.field), exact / 2);

        // A run on a copy uses up the waiting mark, so the next one, though on another side or
        // corner, is a first mark again.
        Drawing interrupted = drawing;
        EXPECT_EQ(requestsOf(interrupted.beautify().field), "");
        c.mark(interrupted, 1);
        EXPECT_EQ(requestsOf(interrupted.field), "first " + c.name);

        // The same place marked twice makes no pair, and the mark that was waiting goes as well.
        c.mark(interrupted, 1);
        EXPECT_EQ(requestsOf(interrupted.field), "") << "nothing is equal to itself";

        // The run above was made on the copy, so here the first mark still waits and this one
        // completes the pair.
        c.mark(drawing, 1);
        EXPECT_EQ(requestsOf(drawing.field), c.name);
        expectSound(drawing, 50);
    }
}

TEST(BeautifierRequests, AFirstMarkOnFreshInkWaitsNoLonger) {
    Drawing drawing;
    // The line is put in as fresh ink, not drawn through Drawing, so it has not been beautified
    // when the mark arrives.
    drawing.field = withFresh({}, {line({100, 100}, {400, 200})});
    // The short stroke crosses the line near its middle, which is at (250, 150).
    drawing.field = SketchFormatter::findApplyConstraints(
        drawing.field, {}, {kx::InkItem::createStroke(nivu::Path({{250, 140}, {255, 160}}))},
        ConstraintData::Parallelism, drawing.field.topLevelSegment().inkRange(), true);
    EXPECT_EQ(requestsOf(drawing.field), "first parallel");
    EXPECT_EQ(requestsOf(drawing.beautify().field), "");
}

TEST(BeautifierRequests, MarksOnACutLineMeanItsParts) {
    // The second line begins at (200, 325), on the first, and cuts it into parts of about 103 and
    // 309.
    const Drawing cut = Drawing({line({100, 300}, {500, 400}), line({200, 325}, {260, 100})});
    // Each tick lies on another part of the same line, so the two parts are to be equal, and the
    // end of the second line has to remain connected.
    Drawing equal = Drawing(cut).beautify().tick({150, 312.5f}).tick({400, 375});
    std::vector<kx::LineData> lines = linesOf(equal.field);
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_NEAR(lengthOf(lines[0]), lengthOf(lines[1]), exact);
    EXPECT_EQ(requestsOf(equal.field), "equal lengths");
    EXPECT_EQ(countOf(equal.field, ConstraintData::Connection), 1);
    expectSound(equal, 50);

    Drawing given = Drawing(cut).beautify().tick({150, 312.5f});
    // The lone tick picks the part that gets the value; afterwards the length is reported in place
    // of the waiting mark.
    given.field = SketchFormatter::setLengthValueConstraint(given.field, 150);
    lines = linesOf(given.beautify().field);
    ASSERT_EQ(lines.size(), 3u);
    EXPECT_NEAR(lengthOf(lines[0]), 150, exact);
    EXPECT_EQ(requestsOf(given.field), "length");
    expectSound(given, 50);
}

TEST(BeautifierRequests, TheyOutliveLaterStrokesAndGoWithTheirPrimitive) {
    const Figures slanted = {line({100, 100}, {400, 200}), line({100, 300}, {420, 360})};
    const Drawing parallels = Drawing(slanted).chevron({250, 150}).chevron({260, 330});
    const Drawing measured = Drawing(parallels).setLength({250, 150}, 300);
    const kx::LineData first = linesOf(measured.field).at(0);
    // Gives a place by its distance along the first line and its offset to the side. That line is
    // 300 long, so 297 is just before its end and 303 just beyond.
    const auto along = [&](float distance, float aside) {
        return first.p1() +
               kx::fromTurnedFrame({distance, aside}, nivu::directionAngle(first.p1(), first.p2()));
    };
    const Drawing circles = Drawing({circle({300, 300}, 100), circle({700, 300}, 140)})
                                .tick({300, 200})
                                .tick({700, 160});
    // Read back from the drawing, because circles of 100 and 140 cannot both have kept their
    // radius.
    const float radius = arcsOf(circles.field).at(0).maxRadius();
    // Retracing or crossing a line keeps what was asked of it. Extending it to about 480
    // contradicts the length of 300, so that request goes while the parallels stay.
    const struct {
        const char* what;
        const Drawing& before;
        Figure stroke;
        const char* kept;
    } cases[] = {
        {"across", measured, line({210, 50}, {150, 450}), "parallel, length"},
        {"retraced", measured, line(along(2, 3), along(297, -2)), "parallel, length"},
        {"retraced backwards", measured, line(along(297, -2), along(2, 3)), "parallel, length"},
        {"retraced in part", measured, line(along(2, 3), along(180, -2)), "parallel, length"},
        {"extended", measured, line(along(303, 2), along(480, -3)), "parallel"},
        {"diameter", circles, line({302 - radius, 303}, {297 + radius, 298}), "equal radii"},
        {"redrawn", circles, circle({304, 297}, radius + 4), "equal radii"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const Drawing drawing = Drawing(c.before).draw({c.stroke});
        EXPECT_EQ(requestsOf(drawing.field), c.kept);
        expectSound(drawing, 50);
    }
    // Erasing a line takes along its own length and the relation it was half of. Without the
    // second line, the first still has its length.
    EXPECT_EQ(requestsOf(Drawing(measured).erase(along(100, 0)).field), "");
    EXPECT_EQ(requestsOf(Drawing(measured).erase({260, 330}).field), "length");
    EXPECT_EQ(requestsOf(Drawing(circles).erase({700, 160}).field), "");
}

TEST(BeautifierRequests, TwoConnectionsOnALineStayApartAfterAStrokeTouchedBoth) {
    Drawing joined(
        {line({100, 300}, {700, 360}), line({205, 285}, {230, 100}), line({560, 322}, {520, 100})});
    // Each loop lies between the start of a short line and the long line, about 12 from either.
    joined.loop({204, 298}, 25).loop({560, 334}, 25);
    // The long line is now in three parts, the first three of the list; parts 0 and 1 end at the
    // two connections.
    const std::vector<kx::LineData> parts = linesOf(joined.field);
    const Point slip = {2, 2};

    // One stroke along all three parts, off by 2 at its ends, passes over both connections.
    const Drawing retraced =
        Drawing(joined).draw({line(parts.at(0).p1() + slip, parts.at(2).p2() - slip)});
    EXPECT_EQ(requestsOf(retraced.field), "connection, connection");
    expectSound(retraced);

    // Two strokes start beside the connections and meet at (400, 600). What is then reported must
    // hold, whatever it is.
    const Drawing bridged = Drawing(joined).draw(
        {line(parts[0].p2() + slip, {400, 600}), line({400, 600}, parts[1].p2() + slip)});
    expectSound(bridged);
}

TEST(BeautifierRequests, AnglesStayAlsoWithAwkwardArms) {
    Drawing shortArm({line({100, 100}, {400, 100}), line({100, 100}, {124, 118})});
    // The short arm is just 30 long, and the angle has to open from about 37 degrees to 50.
    shortArm.setAngle({100, 100}, {400, 100}, {124, 118}, 50);
    EXPECT_EQ(requestsOf(shortArm.field), "angle");
    expectSound(shortArm, 50);

    // The mark, made to fit, meets the short arm just between two of its samples.
    Polygon cut(
        {{419.891f, 545.533f}, {715.283f, 271.748f}, {715.283f, 230.754f}, {419.891f, 230.754f}});
    // Asks for the value the angle already has, so the request must be noted although hardly
    // anything has to move.
    cut.setAngle(1, cut.degrees(1));
    expectMet(cut, "angle");

    // A side that is all but vertical becomes so, which leaves the angles nearly equal only.
    Polygon steep(
        {{590.054f, 455.77f}, {588.995f, 160.576f}, {442.398f, 219.328f}, {332.185f, 449.122f}}, 7);
    // Side 0 leans by about 0.2 degrees, within the tolerance of 0.25 for an angle. The 7 turns
    // all sides but the last.
    steep.equalAngles(0, 1);
    expectMet(steep, "equal angles");

    Drawing crossing({line({100, 300}, {500, 340}), line({260, 120}, {340, 520})});
    crossing.angleMark({300, 320}, {500, 340}, {340, 520});
    // Both angles lie on one side of a straight line and add up to 180 degrees. Made equal they
    // are 90 each, hence the perpendicularity counted below.
    crossing.angleMark({300, 320}, {100, 300}, {340, 520});
    EXPECT_EQ(requestsOf(crossing.field), "equal angles");
    EXPECT_EQ(countOf(crossing.field, ConstraintData::Perpendicularity), 1);
    expectSound(crossing, 50);

    Drawing fan(
        {line({100, 400}, {500, 380}), line({100, 400}, {450, 250}), line({100, 400}, {200, 100})});
    // The middle line is an arm of both angles, which start at about 20 and 48 degrees.
    fan.angleMark({100, 400}, {500, 380}, {450, 250}).angleMark({100, 400}, {450, 250}, {200, 100});
    EXPECT_EQ(requestsOf(fan.field), "equal angles");
    expectSound(fan, 50);
}

TEST(BeautifierRequests, ALineStaysStraightWhenItLeavesACrossing) {
    Drawing drawing;
    drawing.draw(polygon({{496, 207}, {166, 667}, {876, 479}}));
    drawing.draw(polygon({{141, 616}, {708.5f, 616}, {708.5f, 417}, {141, 417}}));
    // The corner is where a side of the triangle crosses the right side of the rectangle. The
    // angle there is about 75 degrees and has to shrink to 49.
    drawing.setAngle({708.5f, 523.3f}, {166, 667}, {708.5f, 616}, 49);
    EXPECT_EQ(requestsOf(drawing.field), "angle");
    expectSound(drawing);
}

TEST(BeautifierRequests, AFigureWithParallelSidesKeepsThemWhenOneGetsALength) {
    const std::vector<Point> figures[] = {
        {{100, 500}, {400, 500}, {400, 700}, {100, 700}},
        {{300, 200}, {559.8f, 350}, {459.8f, 523.2f}, {200, 373.2f}},
        {{100, 500}, {400, 500}, {470, 680}, {170, 680}},
    };
    for (const std::vector<Point>& corners : figures) {
        for (size_t n = 0; n < 4; ++n) {
            Polygon figure(corners);
            // The parallels were found, not asked for, so the report names just the length. The
            // opposite side must follow all the same, while the other two need only stay equal to
            // each other.
            figure.setLength(n, 360);
            SCOPED_TRACE(testing::Message() << "figure " << &corners - figures << ", side " << n);
            EXPECT_NEAR(figure.length(n), 360, exact);
            EXPECT_NEAR(figure.length(n + 2), 360, exact);
            EXPECT_NEAR(figure.length(n + 1), figure.length(n + 3), exact);
            expectMet(figure, "length");
        }
    }
}

TEST(BeautifierRequests, EqualSidesDoNotDrawALongRectangleIntoASpike) {
    for (size_t n = 0; n < 4; ++n) {
        Polygon rectangle({{100, 300}, {887, 300}, {887, 452}, {100, 452}});
        rectangle.equalSides(n, n + 1);
        expectMet(rectangle, "equal lengths");
        // The long sides start at 787, so equality has to come without stretching a side beyond
        // that by more than a little.
        EXPECT_LT(rectangle.length(n), 800) << n;
    }
}

TEST(BeautifierRequests, WhatIsNotMetLeavesTheDrawingAlone) {
    Polygon kite({{120, 236}, {697, 132}, {748, 618}, {-52, 542}});
    const kx::InkField drawn = kite.drawing.field;
    kite.equalAngles(2, 0);
    // The request is dropped altogether: not even a first mark is left waiting, and nothing has
    // moved.
    expectMet(kite, "");
    EXPECT_LT(largestMove(drawn, kite.drawing.field), exact / 2);
}

TEST(BeautifierRequests, WithoutAngleEqualityEachMarkIsAFirstOne) {
    Polygon triangle(scalene);
    triangle.drawing.params.disableExplicitDetection(geometry::GeometryKeys::AngleEquality);
    // This sets two marks. With the detection off the second finds no partner and is reported as a
    // first one.
    triangle.equalAngles(0, 1);
    EXPECT_EQ(requestsOf(triangle.drawing.field), "first equal angles");
}

TEST(BeautifierRequests, APartBetweenTwoConnectionsSlidesAlongItsLine) {
    const Figure base = line({100, 300}, {600, 400});
    Drawing drawing({base, line({200, 320}, {230, 100}), line({400, 360}, {480, 120})});
    // The middle part runs from (200, 320) to (400, 360), about 204 long, and is to become 150.
    drawing.beautify().setLength({300, 340}, 150);
    const std::vector<kx::LineData> lines = linesOf(drawing.field);
    ASSERT_EQ(lines.size(), 5u);
    EXPECT_NEAR(lengthOf(lines[1]), 150, exact);
    // The long line as a whole stays in place, so the part can shrink only by moving the
    // connections along it.
    EXPECT_LT(largestMove(withSettled({}, {base}), drawing.field), exact / 2);
    EXPECT_EQ(countOf(drawing.field, ConstraintData::Connection), 2);
    expectSound(drawing);
}

TEST(BeautifierRequests, WhatCannotBeMetIsNotReported) {
    // Two right angles leave nothing for the third corner, and a leg, side n, cannot be as long as
    // the hypotenuse, side n + 1.
    const std::function<void(Polygon&, size_t)> impossible[] = {
        [](Polygon& triangle, size_t n) { triangle.rightAngle(n + 1); },
        [](Polygon& triangle, size_t n) { triangle.equalSides(n, n + 1); },
    };
    for (const auto& request : impossible) {
        forEachTriangle([&](Polygon& triangle, size_t n) {
            triangle.rightAngle(n);
            request(triangle, n);
            // Either request may be the one that is given up; what counts is that those still
            // reported hold.
            expectSound(triangle.drawing);
        });
    }
    // None of these values is an angle between two sides, so no request may be left.
    for (const float noAngle : {0.0f, -30.0f, 400.0f}) {
        Polygon triangle(scalene);
        triangle.setAngle(0, noAngle);
        expectMet(triangle, "");
    }
    Polygon kite({{100, 400}, {350, 400}, {300, 150}, {150, 250}});
    kite.equalAngles(3, 1);
    expectSound(kite.drawing);
}
