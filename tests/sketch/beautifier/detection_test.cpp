// What the beautifier makes of fresh ink by itself.

#include "core/log.h"
#include "drawings.h"

using namespace support::sketch;
using geometry::GeometryKeys;
using kx::ConstraintData;
using kx::LineData;
using nivu::pointDistance;

namespace {

/// Sides that miss their corners by a few units, turned about the middle of the figure.
Figures roughRectangle(float degrees, const std::array<size_t, 4>& order, unsigned reversed) {
    // Given relative to the middle of the figure. Neighbouring ends miss each other by a few
    // units: the first side ends at (153, -97) and the second begins at (149, -101).
    const Point ends[4][2] = {{{-148, -103}, {153, -97}},
                              {{149, -101}, {154, 98}},
                              {{147, 103}, {-152, 99}},
                              {{-154, 96}, {-150, -98}}};
    const auto placed = [&](Point point) {
        return Point(500, 400) + kx::fromTurnedFrame(point, degrees * nivu::geom::PI / 180);
    };
    Figures sides;
    for (const size_t n : order) {
        // Bit n of `reversed` tells whether side n is drawn from its other end; with 2, only side
        // 1 is.
        const unsigned first = reversed >> n & 1;
        sides.push_back(line(placed(ends[n][first]), placed(ends[n][1 - first])));
    }
    return sides;
}

float degreesOf(const LineData& line) {
    return kx::toDegrees(nivu::foldHalfTurn(nivu::directionAngle(line.p1(), line.p2())));
}

}  // namespace

TEST(Beautifier, FourRoughSidesBecomeARectangle) {
    for (const float degrees : {0.0f, 25.0f}) {
        std::array<size_t, 4> order = {0, 1, 2, 3};
        unsigned reversed = 0;
        // Goes through all 24 orders of drawing and ends when next_permutation is back at the
        // sorted one.
        do {
            // Because 7 and 16 have no common factor, the steps 7, 14, 5, 12 and so on reach all
            // 16 combinations of reversed sides within the 24 orders.
            reversed = (reversed + 7) % 16;
            SCOPED_TRACE(testing::Message() << degrees << " degrees, reversed " << reversed
                                            << ", order " << testing::PrintToString(order));
            const Figures sides = roughRectangle(degrees, order, reversed);
            const Drawing drawing = Drawing().draw(sides);
            EXPECT_EQ(linesOf(drawing.field).size(), 4u);
            EXPECT_EQ(countOf(drawing.field, ConstraintData::PointJunction), 4);
            EXPECT_EQ(countOf(drawing.field, ConstraintData::Perpendicularity), 4);
            // Only the upright figure has level sides, the top and the bottom one. Turned by 25
            // degrees it must keep its right angles without being levelled.
            EXPECT_EQ(countOf(drawing.field, ConstraintData::Horizontal), degrees == 0 ? 2 : 0);
            EXPECT_LT(largestMove(withFresh({}, sides), drawing.field), 15);
            expectSound(drawing);
        } while (std::next_permutation(order.begin(), order.end()));
    }
}

TEST(Beautifier, NothingMovesWithoutDetection) {
    const Figures sides = roughRectangle(0, {0, 1, 2, 3}, 0);
    Drawing drawing;
    // Turns off everything that is detected without being asked for, so the sides have to keep
    // their gaps and no constraint may be reported.
    drawing.params.disableImplicitDetection(drawing.params.implicitDetected());
    drawing.draw(sides);
    EXPECT_LT(largestMove(withFresh({}, sides), drawing.field), exact / 2);
    EXPECT_TRUE(reported(drawing.field).empty());
}

TEST(Beautifier, AFreshEndGoesToSettledInkWithinReach) {
    const Figures settled = {line({100, 100}, {500, 200}), circle({700, 500}, 120)};
    const Point from = {380, 560};
    // The drawn end is 10 units from the settled end in the first case and is drawn to it; at 16
    // units it stays. On a page twice as large 28 units are still within reach and 31 are not, so
    // the reach grows with the page.
    const struct {
        const char* target;
        Point drawn;
        Point expected;
        float within;
        float page = 1;
    } cases[] = {
        {"end", {508, 206}, {500, 200}, exact},
        {"midpoint", {306, 158}, {300, 150}, exact},
        {"line", {198, 133}, {200, 125}, 3},
        {"circle", {573, 500}, {580, 500}, 3},
        {"centre", {706, 493}, {700, 500}, exact},
        {"nothing", {515.5f, 204}, {515.5f, 204}, exact},
        {"end on a large page", {527, 207}, {500, 200}, exact, 2},
        {"nothing on a large page", {530, 208}, {530, 208}, exact, 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.target);
        Drawing drawing(settled);
        drawing.params.setValue(GeometryKeys::DrawingWidth, 1024 * c.page);
        drawing.params.setValue(GeometryKeys::DrawingHeight, 768 * c.page);
        const kx::InkField before = drawing.field;
        drawing.draw({line(from, c.drawn)});
        // The fresh line is the last one, and its second point is the end that was drawn near the
        // target.
        EXPECT_LT(pointDistance(linesOf(drawing.field).back().p2(), c.expected), c.within);
        // A junction or connection has to be there exactly when the end was expected to move, so
        // an end that stays may not be tied to anything either.
        EXPECT_EQ(countOf(drawing.field, ConstraintData::PointJunction) +
                          countOf(drawing.field, ConstraintData::Connection) >
                      0,
                  c.drawn != c.expected);
        // The settled circle and the settled line have to stay where they are: only the fresh line
        // gives way.
        EXPECT_NEAR(arcsOf(drawing.field).at(0).maxRadius(), 120, exact / 2);
        EXPECT_LT(pointDistance(arcsOf(drawing.field).at(0).center(), {700, 500}), exact / 2);
        EXPECT_LT(largestMove(withSettled({}, {settled[0]}), drawing.field), exact / 2);
        expectSound(drawing);
    }
}

TEST(Beautifier, FreshInkTakesAfterItsSettledNeighbour) {
    const Figure slanted = line({100, 100}, {340, 280}), ring = circle({400, 400}, 100);
    const struct {
        Figure settled, fresh;
        ConstraintData::TangibleType expected;
    } cases[] = {
        {slanted, line({100, 200}, {260, 330}), ConstraintData::Parallelism},
        {slanted, line({343, 276}, {420, 165}), ConstraintData::Perpendicularity},
        {slanted, line({400, 300}, {690, 200}), ConstraintData::LengthEquality},
        {ring, circle({406, 393}, 160), ConstraintData::CenterJunction},
        {ring, circle({650, 420}, 107), ConstraintData::RadiusEquality},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.expected);
        const Drawing drawing = Drawing({c.settled}).draw({c.fresh});
        EXPECT_EQ(countOf(drawing.field, c.expected), 1);
        EXPECT_LT(largestMove(withSettled({}, {c.settled}), drawing.field), exact / 2);
        EXPECT_LT(largestMove(withFresh({}, {c.fresh}), drawing.field), 15);
        expectSound(drawing);
    }
}

// The second arc is the first one drawn backwards: from -2 by -49 degrees leads to -51, and from
// there 49 leads back. Its centre lies 14 units from the corner of the arms, so its ends have to
// be fitted to them.
TEST(Beautifier, AnArcKeepsItsEndsOnTheLinesThatItMeets) {
    const Figures arms = {line({100, 500}, {600, 470}), line({100, 500}, {400, 100})};
    for (const Figure& drawn : {arc({110, 490}, 180, -2, -49), arc({110, 490}, 180, -51, 49)}) {
        const Drawing drawing = Drawing(arms).draw({drawn});
        ASSERT_EQ(arcsOf(drawing.field).size(), 1u);
        // Each arm is divided where the arc meets it, which makes four lines of two.
        EXPECT_EQ(linesOf(drawing.field).size(), 4u);
        EXPECT_EQ(countOf(drawing.field, ConstraintData::Connection), 2);
        EXPECT_LT(largestMove(withSettled({}, arms), drawing.field), exact / 2);
        EXPECT_LT(largestMove(withFresh({}, {drawn}), drawing.field), 25);
        expectSound(drawing);
    }
}

TEST(Beautifier, OnlyAFreshLineIsLevelled) {
    // Rises 10.5 over 300, which is 2 degrees.
    const Figure slightlyOff = line({100, 100}, {400, 110.5f});
    EXPECT_NEAR(degreesOf(linesOf(Drawing().draw({slightlyOff}).field).at(0)), 0, 0.01);
    // The dot is far away and only sets off another run, in which the line is already settled and
    // must keep its 2 degrees.
    const Drawing drawing = Drawing({slightlyOff}).draw({dot({700, 700})});
    EXPECT_NEAR(degreesOf(linesOf(drawing.field).at(0)), 2, 0.01);
    expectSound(drawing);
}

TEST(Beautifier, WhatLinesUpBecomesOnePrimitive) {
    Drawing circles = Drawing({circle({300, 300}, 100)}).draw({circle({304, 297}, 104)});
    ASSERT_EQ(arcsOf(circles.field).size(), 1u);
    // The settled circle decides: the fresh one of radius 104 is absorbed and the radius stays
    // 100.
    EXPECT_NEAR(arcsOf(circles.field)[0].maxRadius(), 100, exact);
    expectSound(circles);

    // All twenty copies come in a single drawing step, so they have to be merged with each other
    // and not with settled ink.
    const Drawing retraced = Drawing().draw(Figures(20, line({100, 100}, {400, 200})));
    EXPECT_EQ(linesOf(retraced.field).size(), 1u);
    expectSound(retraced);

    // The second arc runs from 178 to 359 degrees, so it overlaps the first at one end and leaves
    // a gap of one degree at the other. The result still has to be closed.
    Drawing halves = Drawing({arc({300, 300}, 100, 0, 180)}).draw({arc({303, 302}, 101, 178, 181)});
    ASSERT_EQ(arcsOf(halves.field).size(), 1u);
    EXPECT_TRUE(arcsOf(halves.field)[0].isClosed());
    expectSound(halves);
}

TEST(Beautifier, WhatHasCollapsedIsWrittenAsWhatItIs) {
    const Drawing drawing = Drawing().draw(
        {ellipse({300, 200}, 80, 0, 30), line({600, 100}, {600, 100}), circle({700, 500}, 0)});
    ASSERT_EQ(primitivesOf(drawing.field).size(), 1);
    // An ellipse with a half-axis of 0 is a line as long as its other axis, 2 * 80. The line and
    // the circle without any extent leave nothing behind.
    EXPECT_NEAR(lengthOf(linesOf(drawing.field).at(0)), 160, exact);
    expectSound(drawing);
}

TEST(Beautifier, ALineWithBothEndsNearAnotherIsNotFlungAway) {
    const Figure base = line({100, 300}, {500, 300});
    // Each drawing has a line with both ends within 13 units of the base. Drawing both ends to the
    // base could turn the line or stretch it far along the base, so all ends have to stay close to
    // its height.
    const Drawing drawings[] = {
        Drawing().draw(polygon({{100, 300}, {500, 300}, {220, 288}})),
        Drawing({base}).draw({line({150, 299}, {240, 287})}),
        Drawing({base}).draw({line({240, 310}, {150, 290})}),
    };
    for (const Drawing& drawing : drawings) {
        for (const LineData& part : linesOf(drawing.field)) {
            EXPECT_NEAR(part.p1().y(), 300, 15);
            EXPECT_NEAR(part.p2().y(), 300, 15);
        }
        expectSound(drawing);
    }
}

TEST(Beautifier, SettledLinesThatCrossNearAnEndStayApart) {
    const Point corner(704.343f, 481.563f), top(727.267f, 418.734f), right(881.96f, 510.773f);
    Drawing drawing({line(corner, right), line(top, right), line(top, {718.425f, 559.407f}),
                     line(corner, {969.397f, 246.923f}),
                     line({736.078f, 469.928f}, {688.913f, 497.474f})});
    // No ink is added: the settled lines alone are beautified again.
    drawing.beautify();
    float length = 0;
    for (const Whole& whole : wholesOf(drawing.field))
        length += pointDistance(whole.from, whole.to);
    // The lengths as given are about 180.0, 180.0, 141.0, 354.0 and 54.6. An unchanged sum means
    // that no line was shortened, stretched or merged with another. The sum goes over whole lines,
    // since crossings may divide them into parts.
    EXPECT_NEAR(length, 909.57f, exact);
}

TEST(Beautifier, AShortLineAtACornerFlingsNoArmOfAMarkedAngle) {
    const Point corner(400, 400);
    const struct {
        Point right, up;
        Figure third, first, second;
        float degrees = 90;
    } cases[] = {
        {{567, 418},
         {390, 247},
         line({568, 419}, {114, 590}),
         line({391, 408}, {397, 391}),
         line({575, 416}, {544, 425})},
        {{509, 416},
         {400, 123},
         line({511, 414}, {862, 526}),
         line({394, 393}, {407, 408}),
         line({518, 425}, {503, 422})},
        {{568, 414},
         {408, 283},
         line({566, 416}, {203, 486}),
         line({396, 391}, {399, 397}),
         line({397, 394}, {439, 419})},
        {{690, 411},
         {397, 299},
         line({687, 410}, {418, 502}),
         line({391, 410}, {417, 451}),
         line({684, 411}, {682, 411}),
         80},
    };
    // The order matters: both arms and the third line are drawn, then the angle is marked, and
    // only then come the two short lines. The marked angle has to be kept while the last line is
    // fitted in.
    for (const auto& each : cases) {
        Drawing drawing = Drawing().draw({line(corner, each.right)}).draw({line(corner, each.up)});
        drawing.draw({each.third});
        if (each.degrees == 90)
            drawing.rightAngle(corner, each.right, each.up);
        else
            drawing.setAngle(corner, each.right, each.up, each.degrees);
        drawing.draw({each.first});
        // Taken after the first short line, so only what the second one moves is measured.
        const kx::InkField before = drawing.field;
        drawing.draw({each.second});
        EXPECT_LT(largestMove(before, drawing.field), 15) << each.right;
    }
}

TEST(Beautifier, AnArrowKeepsItsHead) {
    const Point tip(330, 180), from(100, 380);
    // A barb starts 2.2 units from the tip and runs back along the shaft, turned from it by the
    // given angle.
    const auto barb = [&](float degrees, float length) {
        const float angle = nivu::directionAngle(tip, from) + degrees * nivu::geom::PI / 180;
        return line(tip + Point(1, 2), tip + kx::fromTurnedFrame({length, 0}, angle));
    };
    // At 15 degrees and a length of 30 the free end of a barb is only 30 * sin(15) = 7.8 units
    // from the shaft, near enough to be drawn to it. The barb must not be absorbed by the shaft.
    for (const float degrees : {15.0f, 20.0f, 30.0f}) {
        for (const float length : {30.0f, 45.0f}) {
            Drawing drawing = Drawing().draw({line(from, tip)});
            drawing.draw({barb(-degrees, length), barb(degrees, length)});
            EXPECT_EQ(linesOf(drawing.field).size(), 3u) << degrees << " degrees, " << length;
            // Three lines meet at the tip, which makes three pairs.
            EXPECT_EQ(countOf(drawing.field, ConstraintData::PointJunction), 3);
            expectSound(drawing);
        }
    }
}

TEST(Beautifier, CorrectionsThatAddUpDoNotSpoilAFigure) {
    // Some sides count as vertical, and each as parallel to the next but one.
    Figures zigzag;
    // Seven steps, from 200 to 680, make 14 sides and so 13 corners. The second side of each step
    // is only 25 off the vertical over a height of 330; setting all seven upright could add up to
    // 175 units, where 15 are allowed.
    for (float x = 200; x < 760; x += 80) {
        zigzag.push_back(line({x, 240}, {x + 55, 570}));
        zigzag.push_back(line({x + 55, 570}, {x + 80, 240}));
    }
    const struct {
        Figures sides;
        int corners;
    } cases[] = {
        {zigzag, 13},
        // With all its angles alike, the last corner is where two nearly parallel sides meet.
        {polygon(
             {{325, 520}, {289, 338}, {433, 205}, {612, 225}, {705, 363}, {641, 547}, {469, 604}}),
         7},
    };
    for (const auto& c : cases) {
        const Drawing drawing = Drawing().draw(c.sides);
        EXPECT_EQ(linesOf(drawing.field).size(), c.sides.size());
        EXPECT_EQ(countOf(drawing.field, ConstraintData::PointJunction), c.corners);
        // Measured over the whole figure, so small corrections that pile up towards its end are
        // noticed.
        EXPECT_LT(largestMove(withFresh({}, c.sides), drawing.field), 15);
        expectSound(drawing);
    }
}

TEST(Beautifier, FreshFiguresAreNotFlungForTheSakeOfTheirNeighbours) {
    const Figures cube = {
        line({483, 341}, {666, 339}), line({666, 339}, {665, 510}), line({665, 510}, {480, 510}),
        line({480, 510}, {483, 341}), line({483, 341}, {535, 288}), line({535, 288}, {718, 287}),
        line({718, 287}, {719, 460}), line({719, 460}, {665, 510}), line({666, 339}, {718, 287})};
    const struct {
        std::vector<Figures> settled;
        Figures fresh;
    } cases[] = {
        {{polygon({{100, 300}, {350, 300}, {200, 120}})}, cube},
        {{{line({150, 400}, {850, 400})},
          {line({500, 80}, {500, 720})},
          {line({340, 340}, {800, 390})}},
         {line({590, 220}, {390, 580})}},
    };
    for (const auto& c : cases) {
        // Each group is drawn in a step of its own, so the later ones meet ink that is already
        // settled.
        Drawing drawing;
        for (const Figures& figures : c.settled)
            drawing.draw(figures);
        const kx::InkField before = drawing.field;
        drawing.draw(c.fresh);
        EXPECT_LT(largestMove(withFresh({}, c.fresh), drawing.field), 20);
        // However many relations the fresh ink finds, the settled ink may not move for them.
        EXPECT_LT(largestMove(before, drawing.field), exact / 2);
        expectSound(drawing);
    }
}

TEST(Beautifier, AClosingSideReachesBothItsCorners) {
    // Two sides of a triangle whose third corner is still open, between (400, 500) and (400.2,
    // 260).
    const Drawing open =
        Drawing().draw({line({400, 500}, {630, 500}), line({630, 500}, {400.2f, 260})});
    // The closing side misses each corner by less than 4 units. It is drawn in both directions,
    // each time onto a copy of the same open figure, so neither end may be favoured.
    for (const Figure& side : {line({398, 263}, {403, 502}), line({403, 502}, {398, 263})}) {
        const Drawing drawing = Drawing(open).draw({side});
        EXPECT_EQ(linesOf(drawing.field).size(), 3u);
        EXPECT_EQ(countOf(drawing.field, ConstraintData::PointJunction), 3);
        expectSound(drawing);
    }
}

TEST(Beautifier, AnEllipseIsMetAtItsOutlineNotAtWhatNobodySees) {
    const Figure base = ellipse({500, 550}, 150, 60);
    // The sides begin 1.4 units from the ends of the long axis at x = 350 and 650. The foci lie
    // 137.5 from the centre, at 362.5 and 637.5, and so are close as well, but the sides must not
    // be drawn to them.
    const Figures sides = {line({351, 549}, {500, 280}), line({649, 551}, {502, 281})};
    const Drawing cone = Drawing({base}).draw(sides);
    EXPECT_LT(largestMove(withFresh({}, sides), cone.field), 15);
    EXPECT_EQ(countOf(cone.field, ConstraintData::PointJunction), 1);
    EXPECT_EQ(wholesOf(cone.field).size(), 3u);
    expectSound(cone);

    // This line starts near the centre of the ellipse and has to stay there, unlike the sides
    // above.
    const Figure height = line({503, 551}, {501, 280});
    EXPECT_LT(largestMove(withFresh({}, {height}), Drawing({base}).draw({height}).field), 15);

    // The flat ellipse nearly touches the circle at both ends. It has to remain an ellipse, so no
    // line may appear.
    const Figures sphere = {circle({500, 400}, 200), ellipse({503, 398}, 199, 30)};
    const Drawing globe = Drawing().draw(sphere);
    EXPECT_LT(largestMove(withFresh({}, sphere), globe.field), 15);
    EXPECT_TRUE(linesOf(globe.field).empty());

    // Here nothing but the focus can be meant.
    const Drawing toFocus =
        Drawing({ellipse({500, 400}, 250, 150)}).draw({line({705, 396}, {800, 700})});
    // The focus lies sqrt(250 * 250 - 150 * 150) = 200 to the right of the centre, at (700, 400),
    // and the dot stands for it in the comparison.
    EXPECT_LT(largestMove(withSettled({}, {dot({700, 400})}), toFocus.field), exact);
}

TEST(Beautifier, ALineRetracedManyTimesAtOnceIsOneLine) {
    const Drawing drawing = Drawing().draw(Figures(50, line({100, 100}, {400, 250})));
    ASSERT_EQ(linesOf(drawing.field).size(), 1u);
    expectSound(drawing);
}

TEST(Beautifier, ACircleAcrossHatchingCostsNoMoreThanItsCrossings) {
    Figures hatching;
    for (float x = 240; x < 770; x += 32)
        hatching.push_back(line({x, 20}, {x, 750}));
    const Drawing drawing = Drawing(hatching).draw({circle({512, 380}, 300)});
    // Lines from x = 240 to 752 in steps of 32 are 17, and the circle reaches from 212 to 812, so
    // it crosses each of them twice: 34 crossings.
    const int crossings = 2 * static_cast<int>(hatching.size());
    EXPECT_EQ(countOf(drawing.field, ConstraintData::Connection), crossings);
    // The limit is proportional to the crossings, here 30 * 34 = 1020, so constraints between all
    // pairs of the many parts would exceed it.
    EXPECT_LT(drawing.field.segments(kx::Candidate::Constraint).size(), 30 * crossings);
    expectSound(drawing);
}

TEST(Beautifier, ARoughGridBecomesRegular) {
    Figures lines;
    for (int i = 0; i < 4; ++i) {
        // The slips are 0, 5, 3 and 1, so the lines lean by different amounts, at most 10 units
        // over their length of 380, or 1.5 degrees.
        const float place = 150 + 90 * static_cast<float>(i), slip = static_cast<float>(i * 5 % 7);
        lines.push_back(line({100, place + slip}, {480, place - slip}));
        lines.push_back(line({place - slip, 100}, {place + slip, 480}));
    }
    const Drawing drawing = Drawing().draw(lines);
    // Each of the 8 lines is crossed by 4 others and so divided into 5 parts; the 4 by 4 crossings
    // give the 16 below.
    EXPECT_EQ(linesOf(drawing.field).size(), 8u * 5);
    EXPECT_EQ(countOf(drawing.field, ConstraintData::Connection), 16);
    EXPECT_EQ(countOf(drawing.field, ConstraintData::Perpendicularity), 16);
    expectSound(drawing, 50);
}
