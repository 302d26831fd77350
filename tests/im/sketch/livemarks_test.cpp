// Marks and scribbles on a drawing, from pen strokes through the engine and the worker.

#include <functional>

#include "im/sketch/livesketchtest.h"

using namespace support;
using namespace support::sketch;
using kx::ConstraintData;
using kx::InkField;
using Gesture = kx::InputMethod::Gesture;

namespace {

class LiveMarks : public SharedEngineTest, public testing::WithParamInterface<Device> {};

INSTANTIATE_TEST_SUITE_P(EveryDevice, LiveMarks, testing::ValuesIn(everyDevice));

/// Drawn on with the device of the running test.
struct Tablet : LiveSketch {
    explicit Tablet(SketchPen pen = SketchPen()) : LiveSketch(pen) {
        // GetParam() has a value only while a TEST_P runs, so a Tablet cannot be made anywhere
        // else.
        device = LiveMarks::GetParam();
    }
};

/// Steady, shaky and quick hands, drawing either way round.
void withEveryHand(const std::function<void(LiveSketch&, bool backwards)>& draw) {
    // Hands 0 and 1 are steady, 2 to 5 shaky, 6 and 7 shaky and quick. The odd ones draw
    // backwards, so each kind is tried both ways round, on a fresh sketch every time.
    for (uint32_t hand = 0; hand < 8; ++hand) {
        SCOPED_TRACE(testing::Message() << "hand " << hand);
        Tablet sketch(SketchPen(hand < 2 ? 0.1f : 0.8f, hand + 1, hand < 6 ? 4 : 3));
        draw(sketch, hand % 2 == 1);
        // Checked after each drawing, also when an ASSERT has left the lambda early, since that
        // returns from the lambda alone.
        EXPECT_EQ(brokenPromises(sketch.field()), "");
    }
}

void drawLine(LiveSketch& sketch, Point from, Point to, bool backwards = false) {
    sketch.put(backwards ? sketch.pen.through({to, from}) : sketch.pen.through({from, to}));
}

// Both ways begin at a and differ only in the sense of rotation.
void drawTriangle(LiveSketch& sketch, bool backwards = false) {
    sketch.put(backwards ? sketch.pen.polygon({a, c, b}) : sketch.pen.polygon({a, b, c}));
}

/// The end of a line that is nearest.
Point endAt(const InkField& field, Point place) {
    // Stays the answer when the field has no line. Of two ends equally near, the first one found
    // wins.
    Point nearest = kx::nowhere;
    for (const kx::LineData& line : linesOf(field))
        for (const Point end : {line.p1(), line.p2()})
            if (nivu::pointDistance(end, place) < nivu::pointDistance(nearest, place))
                nearest = end;
    return nearest;
}

// Takes each point to the nearest line end before measuring, because a constraint moves the
// corners away from where they were drawn. The points given need only be nearer to their own
// corner than to another.
float degreesAt(const InkField& field, Point vertex, Point towards1, Point towards2) {
    return sketch::degreesAt(endAt(field, vertex), endAt(field, towards1), endAt(field, towards2));
}

// A square with sides of twice the radius: around({430, 370}, 5) is {425, 365, 10, 10}.
nivu::Rect around(Point center, float radius) {
    return {center.x() - radius, center.y() - radius, 2 * radius, 2 * radius};
}

TEST_P(LiveMarks, TicksMakeTwoSidesEqual) {
    withEveryHand([](LiveSketch& sketch, bool backwards) {
        drawTriangle(sketch, backwards);
        const InkField before = sketch.field();
        tickLineAt(sketch, Point::middle(a, c));
        // One tick has no partner yet, so it is noted without moving anything; the second one
        // completes the pair.
        EXPECT_EQ(requestsOf(sketch.field()), "first equal lengths");
        EXPECT_LT(largestMove(before, sketch.field()), 0.03f);
        tickLineAt(sketch, Point::middle(b, c));

        const InkField field = sketch.field();
        EXPECT_EQ(sketch.host.gestures(), "length length");
        EXPECT_EQ(requestsOf(field), "equal lengths");
        // As drawn, the sides are about 269 and 354 long. The old middles still serve to find
        // them, since lineAt takes the nearest line.
        EXPECT_NEAR(lengthOf(lineAt(field, Point::middle(a, c))),
                    lengthOf(lineAt(field, Point::middle(b, c))), 0.06f);
        EXPECT_EQ(countOf(field, ConstraintData::PointJunction), 3);
        EXPECT_EQ(figuresOf(field), "3 lines, 0 arcs, 0 dots");
    });
}

TEST_P(LiveMarks, TicksGiveTwoCirclesOneRadius) {
    withEveryHand([](LiveSketch& sketch, bool) {
        sketch.put({sketch.pen.circle({200, 200}, 80), sketch.pen.circle({600, 300}, 130)});
        // The first point lies on the circle, here its top at 200 - 80 = 120, and the second gives
        // the direction of the curve there. The other circle is ticked at its right, 600 + 130 =
        // 730, where the curve runs upright.
        sketch.put(sketch.pen.tick({200, 120}, {300, 120}));
        sketch.put(sketch.pen.tick({730, 300}, {730, 400}));
        EXPECT_EQ(sketch.host.gestures(), "length length");
        ASSERT_EQ(figuresOf(sketch.field()), "0 lines, 2 arcs, 0 dots");
        const std::vector<kx::ArcData> circles = arcsOf(sketch.field());
        EXPECT_NEAR(circles[0].maxRadius(), circles[1].maxRadius(), 0.06f);
    });
}

TEST_P(LiveMarks, ChevronsMakeParallels) {
    for (const float turn : {0.0f, 0.9f, 1.6f, 2.6f}) {
        SCOPED_TRACE(turn);
        // Turns the whole drawing about (500, 400), so that no result hangs on level lines.
        const auto at = [turn](float x, float y) {
            return Point(500, 400) + kx::fromTurnedFrame({x, y}, turn);
        };
        withEveryHand([&](LiveSketch& sketch, bool backwards) {
            drawLine(sketch, at(-150, -80), at(150, -80));
            // Rises 70 over 240, about 16 degrees askew to the first line, so the marks have
            // something to correct.
            drawLine(sketch, at(-120, 40), at(120, 110), backwards);
            // The places are the middles of both lines in the unturned frame, (0, 75) being
            // halfway between (-120, 40) and (120, 110). One chevron is small, the other large.
            for (const auto& [place, size] : {std::pair(at(0, -80), 24.0f), {at(0, 75), 70.0f}}) {
                // Looked up afresh for each chevron, so that it sits on the middle of the line as
                // it is now and not as it was drawn.
                const kx::LineData line = lineAt(sketch.field(), place);
                // The centre cancels out, which leaves a step of 150 along the turned x axis. Both
                // chevrons thus point the same way, however their lines were drawn.
                const Point along = place + at(150, 0) - at(0, 0);
                sketch.put(sketch.pen.chevron(Point::middle(line.p1(), line.p2()), along, size));
            }
            EXPECT_EQ(sketch.host.gestures(), "parallel parallel");
            EXPECT_EQ(requestsOf(sketch.field()), "parallel");
            EXPECT_EQ(figuresOf(sketch.field()), "2 lines, 0 arcs, 0 dots");
        });
    }
}

TEST_P(LiveMarks, ASmallCornerMakesARightAngle) {
    withEveryHand([](LiveSketch& sketch, bool backwards) {
        // The angle at a is then about 81 degrees, so the mark has to turn a side by some 9
        // degrees.
        const Point top(140, 150);
        sketch.put(backwards ? sketch.pen.polygon({a, top, b}) : sketch.pen.polygon({a, b, top}));
        sketch.put(sketch.pen.corner(a, b, top));
        EXPECT_EQ(sketch.host.gestures(), "perpendicular");
        EXPECT_NEAR(degreesAt(sketch.field(), a, b, top), 90, 0.5f);
        EXPECT_EQ(countOf(sketch.field(), ConstraintData::PointJunction), 3);
    });
}

TEST_P(LiveMarks, ACornerMayStopShortOfBothArmsOrRunPastThem) {
    // The arms meet at (300, 600). The first corner stops 5 short of both, at y 595 and x 305; the
    // second runs 20 past both, to y 620 and x 280.
    const std::vector<Point> corners[] = {{{330, 595}, {330, 570}, {305, 570}},
                                          {{320, 620}, {320, 580}, {280, 580}}};
    for (const std::vector<Point>& corner : corners) {
        withEveryHand([&](LiveSketch& sketch, bool) {
            sketch.put(sketch.pen.through({{600, 600}, {300, 600}, {300, 250}}));
            sketch.put(sketch.pen.through(corner));
            EXPECT_EQ(sketch.host.gestures(), "perpendicular") << corner.front();
        });
    }
}

TEST_P(LiveMarks, ArcsMakeTwoAnglesEqual) {
    withEveryHand([](LiveSketch& sketch, bool backwards) {
        drawTriangle(sketch, backwards);
        // The angles at a and b start at about 68 and 45 degrees. The two arcs have different
        // radii, 45 and 55, and still make a pair.
        sketch.put(sketch.pen.angleArc(a, b, c, 45));
        EXPECT_EQ(requestsOf(sketch.field()), "first equal angles");
        sketch.put(sketch.pen.angleArc(b, a, c, 55));
        const InkField field = sketch.field();
        EXPECT_EQ(sketch.host.gestures(), "angle angle");
        EXPECT_NEAR(degreesAt(field, a, b, c), degreesAt(field, b, a, c), 1);
        EXPECT_EQ(countOf(field, ConstraintData::PointJunction), 3);
    });
}

TEST_P(LiveMarks, ALoopJoinsWhatIsInIt) {
    const struct {
        std::function<PenInk(SketchPen&)> figures;
        const char* request;
        // Used by the rows that name no loop of their own. Those rows put what is to be joined
        // within 28 of (300, 300).
        Ellipse loop = {300, 300, 28, 28};
    } cases[] = {
        {[](SketchPen& pen) {
             return PenInk{pen.through({{100, 340}, {288, 302}}),
                           pen.through({{312, 294}, {380, 100}})};
         },
         "junction"},
        {[](SketchPen& pen) {
             // The level line has no end in the loop but passes 12 below its centre, so the other
             // line's end is put onto it.
             return PenInk{pen.through({{150, 312}, {520, 312}}),
                           pen.through({{240, 100}, {300, 288}})};
         },
         "connection"},
        {[](SketchPen& pen) {
             // Only the centres, 26 apart, lie in the loop; the circles themselves run far outside
             // it.
             return PenInk{pen.circle({287, 300}, 100), pen.circle({313, 300}, 170)};
         },
         "center"},
        {[](SketchPen& pen) {
             // The ends are 215 apart, which takes a long flat loop: they lie 110 and 105 from its
             // centre, within the half width of 135.
             return PenInk{pen.through({{40, 340}, {190, 302}}),
                           pen.through({{405, 298}, {470, 100}})};
         },
         "junction",
         {300, 300, 135, 32}},
        {[](SketchPen& pen) {
             // A tight loop: the ends lie about 17 and 15 from its centre, with a radius of 22.
             return PenInk{pen.through({{100, 340}, {284, 301}}),
                           pen.through({{314, 291}, {380, 100}})};
         },
         "junction",
         {301, 299, 22, 22}},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.request);
        withEveryHand([&](LiveSketch& sketch, bool) {
            for (const PenStroke& stroke : each.figures(sketch.pen))
                sketch.put(stroke);
            sketch.pen.wait(10000);
            // A bystander far from the loop, which must stay where it is while the others are
            // joined.
            drawLine(sketch, {700, 500}, {900, 620});
            const InkField before = sketch.field();
            sketch.put(sketch.pen.arc(each.loop, -100, -365));
            EXPECT_EQ(sketch.host.gestures(), "junction");
            // The host is told of a junction in every row; what lies in the loop decides which
            // constraint comes of it.
            EXPECT_EQ(requestsOf(sketch.field()), each.request);
            // The parts were drawn some 25 or more apart, so a real join has to move something,
            // not just note a request.
            EXPECT_GT(largestMove(before, sketch.field()), 5);
            for (const Point end : {Point(700, 500), Point(900, 620)})
                EXPECT_TRUE(endAt(sketch.field(), end).almostEquals(endAt(before, end), 0.03f));
        });
    }
}

TEST_P(LiveMarks, WhatIsNoMarkIsAShape) {
    using Stroke = std::function<PenStroke(SketchPen&)>;
    const Point vertex(100, 400), right(500, 400), up(160, 100), middle(300, 400);
    const struct {
        const char* name;
        Stroke stroke;
        // Empty for strokes that are no mark in any case. The others are marks until these
        // gestures are switched off.
        nivu::Flags<Gesture> disabled;
    } cases[] = {
        {"long tick", [&](SketchPen& pen) { return pen.tick(middle, right, 120); }, {}},
        {"chevron at the end",
         [&](SketchPen& pen) {
             return pen.chevron({480, 400}, right, 45);
         },
         {}},
        {"large arc", [&](SketchPen& pen) { return pen.angleArc(vertex, right, up, 200); }, {}},
        {"loop round one end", [&](SketchPen& pen) { return pen.loop(right, 30); }, {}},
        {"tick", [&](SketchPen& pen) { return pen.tick(middle, right, 40); }, Gesture::Length},
        {"chevron", [&](SketchPen& pen) { return pen.chevron(middle, right, 40); },
         nivu::Flags<Gesture>(Gesture::Parallel) | Gesture::Length},
        {"corner", [&](SketchPen& pen) { return pen.corner(vertex, right, up, 40); },
         nivu::Flags<Gesture>(Gesture::Perpendicular) | Gesture::Angle},
        {"loop", [&](SketchPen& pen) { return pen.loop(vertex, 25); }, Gesture::Junction},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        // A row with gestures to disable runs twice. The run with all gestures on proves that the
        // stroke is a mark, so that the other run shows the effect of the switch and not of a
        // badly drawn stroke.
        for (const bool disables : {true, false}) {
            if (!disables && each.disabled.isEmpty())
                continue;
            Tablet sketch;
            sketch.put(sketch.pen.through({right, vertex, up}));
            if (disables)
                sketch.inputMethod.disableGestures(each.disabled);
            // Set only after the first figure is in, so that the new stroke, if it is a shape,
            // stays a segment of its own.
            sketch.host.beautifies = false;
            sketch.put(each.stroke(sketch.pen));
            EXPECT_EQ(sketch.host.gestures().empty(), disables) << sketch.host.gestures();
            // The beautified figure counts as one segment and a new shape as a second; a mark adds
            // none.
            EXPECT_EQ(sketch.field().segments(kx::Candidate::Shape).size(), disables ? 2 : 1);
        }
    }
}

TEST_P(LiveMarks, AFigureOnOthersIsNoMarkAndNoScribble) {
    using Figures = std::vector<std::vector<Point>>;
    // The first point is repeated at the end to close the figure.
    const Figures square = {{{300, 200}, {600, 200}, {600, 500}, {300, 500}, {300, 200}}};
    const Figures triangles = {{{240, 380}, {460, 400}, {330, 190}, {240, 380}},
                               {{650, 380}, {900, 400}, {700, 190}, {650, 380}}};
    const Figures small = {{{300, 300}, {345, 305}, {320, 260}, {300, 300}}, triangles[1]};
    const Figures level = {{{300, 500}, {700, 500}}};
    const Figures wires = {{{100, 300}, {264, 301}}, {{336, 299}, {500, 300}}};
    const Figures bonds = {{{322, 300}, {480, 300}},
                           {{300, 323}, {300, 450}},
                           {{266, 300}, {120, 300}},
                           {{300, 266}, {300, 150}}};
    // A pen held in place with a tremble: i % 3 - 1 runs through -1, 0 and 1, so the points of 60
    // more dots are added at offsets of -1.5, 0 and 1.5.
    const auto heldDot = [](SketchPen& pen, Point place) {
        PenStroke dot = pen.dot(place);
        for (int i = 0; i < 60; ++i)
            for (const PenPoint& point : pen.dot(place + Point((i % 3 - 1) * 1.5f, 0)))
                dot.push_back(point);
        return dot;
    };
    const struct {
        const char* name;
        Figures figures;
        std::function<PenStroke(SketchPen&)> stroke;
    } cases[] = {
        {"inscribed", square,
         [](SketchPen& pen) {
             // The square has half sides of 150 about the same centre, so the circle oversteps
             // each side by 2.
             return pen.circle({450, 350}, 152);
         }},
        {"round one of two", triangles,
         [](SketchPen& pen) {
             // Encloses the first triangle, whose farthest corner is about 146 from the centre,
             // and leaves the second one outside.
             return pen.circle({345, 310}, 150);
         }},
        {"round a small one", small,
         [](SketchPen& pen) {
             // All three corners lie inside, at most about 31 from the centre, and yet the circle
             // must not be taken for a joining loop.
             return pen.circle({322, 285}, 42);
         }},
        {"a lamp between wires", wires,
         [](SketchPen& pen) {
             // Each wire ends about 36 from the centre, just inside the circle. In the loops that
             // join, the ends lie much further in.
             return pen.circle({300, 300}, 38);
         }},
        {"an atom on its bonds", bonds,
         [](SketchPen& pen) {
             // Two bonds reach 7 and 8 into the circle, and two stop 4 short of it.
             return pen.circle({300, 300}, 30);
         }},
        {"a check box in a table", square,
         [](SketchPen& pen) {
             // Sits near the square's corner as a right angle mark would, but is closed.
             return pen.polygon({{315, 215}, {341, 214}, {340, 240}, {314, 241}});
         }},
        {"over an arm of compasses", level,
         [](SketchPen& pen) {
             // Centred on the line's left end, it crosses the line at x 540. There is no second
             // arm, so no angle to mark.
             return pen.arc({300, 500, 240, 240}, -28, 56);
         }},
        {"a dot on a line", level,
         [&](SketchPen& pen) {
             return heldDot(pen, {450, 500});
         }},
        {"a dot inside", square,
         [&](SketchPen& pen) {
             return heldDot(pen, {430, 370});
         }},
        {"a dot that is filled in", square,
         [](SketchPen& pen) {
             return pen.scribble(around({430, 370}, 5));
         }},
        {"a coil along a line", level,
         [](SketchPen& pen) {
             // Six turns of radius 30 that move on by 45 each, so that neighbours overlap and the
             // coil crosses the line again and again, as a scribble might.
             std::vector<Point> way;
             for (float turns = 0; turns <= 6; turns += 0.1f) {
                 const float angle = turns * nivu::geom::twoPI;
                 way.push_back(Point(350 + 45 * turns, 500) + kx::fromTurnedFrame({30, 0}, angle));
             }
             return pen.through(way);
         }},
        {"a steep graph on its axis", level,
         [](SketchPen& pen) {
             std::vector<Point> way;
             // About three waves, 130 high, between x 305 and 695, which is nearly the whole
             // length of the line.
             for (float x = 0; x <= 390; x += 3)
                 way.emplace_back(305 + x, 500 - 130 * std::sin(x / 20));
             return pen.through(way);
         }},
        {"a spring that hangs from a line", level,
         [](SketchPen& pen) {
             // Begins 3 below the line and zigzags down to y 663: the to and fro of a scribble,
             // but away from the line.
             std::vector<Point> way = {{500, 503}};
             for (int i = 1; i < 9; ++i)
                 way.emplace_back(i % 2 == 0 ? 485 : 515, 503 + 20 * i);
             return pen.through(way);
         }},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(each.name);
        Tablet sketch;
        for (const std::vector<Point>& figure : each.figures)
            sketch.put(sketch.pen.through(figure));
        sketch.host.beautifies = false;
        sketch.put(each.stroke(sketch.pen));
        EXPECT_EQ(sketch.host.gestures(), "");
        // Figures beautified before count as one segment together: four bonds and the circle make
        // 2, not 5.
        EXPECT_EQ(sketch.field().segments(kx::Candidate::Shape).size(), 2);
    }
}

TEST_P(LiveMarks, AScribbleErasesOnePrimitive) {
    const struct {
        nivu::Rect scribbled;
        const char* left;
    } cases[] = {
        {{120, 90, 160, 70}, "2 lines, 1 arcs, 1 dots"},   // a slanted line
        {{610, 380, 130, 40}, "2 lines, 1 arcs, 1 dots"},  // a level one
        {{130, 330, 140, 140}, "3 lines, 0 arcs, 1 dots"},
        {around({800, 150}, 20), "3 lines, 1 arcs, 0 dots"},
    };
    for (const auto& each : cases) {
        SCOPED_TRACE(testing::Message() << each.scribbled);
        Tablet sketch;
        SketchPen& pen = sketch.pen;
        // Three lines, one circle and one dot, so each row expects one primitive less. The
        // circle's scribble stays 10 inside its box on every side.
        sketch.put({pen.through({{100, 80}, {300, 170}}), pen.circle({200, 400}, 80),
                    pen.through({{600, 400}, {750, 400}}), pen.through({{500, 600}, {900, 690}}),
                    pen.dot({800, 150})});
        const InkField before = sketch.field();
        sketch.put(pen.scribble(each.scribbled));
        EXPECT_EQ(sketch.host.gestures(), "erase");
        EXPECT_EQ(figuresOf(sketch.field()), each.left);
        EXPECT_LT(largestMove(sketch.field(), before), 0.03f);
    }
}

TEST_P(LiveMarks, ALineMayComeAtOnceWhereAnotherWasErased) {
    Tablet sketch;
    drawLine(sketch, {100, 300}, {200, 300});
    drawLine(sketch, {400, 100}, {400, 400});
    // Both strokes are drawn before either is handed over, the scribble first. The new line runs
    // over the place of the erased one, 2 lower and 5 longer at each end.
    const PenStroke gone = sketch.pen.scribble({95, 280, 110, 40}),
                    next = sketch.pen.through({{95, 302}, {205, 302}});
    sketch.put(gone);
    ASSERT_EQ(figuresOf(sketch.field()), "1 lines, 0 arcs, 0 dots");
    sketch.put(next);
    EXPECT_EQ(figuresOf(sketch.field()), "2 lines, 0 arcs, 0 dots");
}

TEST_P(LiveMarks, AScribbleErasesOnePieceOfACutLineAndAtLastAll) {
    Tablet sketch;
    drawLine(sketch, {100, 300}, {600, 300});
    drawLine(sketch, {300, 300}, {380, 100});
    // The second line starts on the first and cuts it at x 300, which gives pieces of 200 and 300
    // beside the second line.
    ASSERT_EQ(linesOf(sketch.field()).size(), 3u);
    // Covers x 360 to 580 and so the right piece alone; the left one has to keep its length of
    // 200.
    sketch.put(sketch.pen.scribble({360, 285, 220, 33}));
    ASSERT_EQ(linesOf(sketch.field()).size(), 2u);
    EXPECT_NEAR(lengthOf(lineAt(sketch.field(), {200, 300})), 200, 2);

    // Spans both lines that are left, and one stroke takes them together.
    sketch.put(sketch.pen.scribble({90, 90, 310, 230}));
    EXPECT_EQ(sketch.host.gestures(), "erase erase");
    EXPECT_TRUE(sketch.field().isEmpty());
    // A field that was emptied by erasing has to take new figures like a fresh one.
    drawTriangle(sketch);
    EXPECT_EQ(figuresOf(sketch.field()), "3 lines, 0 arcs, 0 dots");
}

TEST_P(LiveMarks, AnErasedLineTakesItsOwnConstraintsAndNoOthers) {
    Tablet sketch;
    drawLine(sketch, {100, 100}, {800, 700});
    drawLine(sketch, {830, 100}, {980, 190});
    // These two, and their marks, lie in the middle band of the long line's box.
    drawLine(sketch, {120, 480}, {240, 540});
    drawLine(sketch, {140, 640}, {330, 600});
    tickLineAt(sketch, {180, 510});
    tickLineAt(sketch, {235, 620});
    // The middles of the long line and of the one at the upper right, which become the parallel
    // pair.
    for (const Point place : {Point(450, 400), Point(905, 145)}) {
        const kx::LineData line = lineAt(sketch.field(), place);
        sketch.put(sketch.pen.chevron(Point::middle(line.p1(), line.p2()), line.p2()));
    }
    ASSERT_EQ(requestsOf(sketch.field()), "parallel, equal lengths");
    const InkField before = sketch.field();

    // Covers the upper part of the long line, down to y 430. The short lines were drawn from y 480
    // on and the other partner from x 830 on, so they lie outside.
    sketch.put(sketch.pen.scribble({100, 100, 690, 330}));
    EXPECT_EQ(figuresOf(sketch.field()), "3 lines, 0 arcs, 0 dots");
    // The parallel needs both its lines and goes with the erased one; the equal lengths belong to
    // the two short lines and stay.
    EXPECT_EQ(requestsOf(sketch.field()), "equal lengths");
    // Here, where a primitive has gone, the field that has fewer of them is the first argument, as
    // in the test of single scribbles above.
    EXPECT_LT(largestMove(sketch.field(), before), 0.03f);
}

TEST_P(LiveMarks, AScribbleOverOneMarkErasesThatConstraintAlone) {
    Tablet sketch;
    const Point top(120, 100);
    sketch.put(sketch.pen.polygon({a, b, top}));
    sketch.put(sketch.pen.corner(a, b, top));
    tickLineAt(sketch, Point::middle(a, b));
    tickLineAt(sketch, Point::middle(a, top));
    const InkField before = sketch.field();
    ASSERT_EQ(requestsOf(before), "right angle, equal lengths");

    // Looked up again because the constraints have moved the side, and the scribble has to hit the
    // tick at its present middle.
    const kx::LineData base = lineAt(before, Point::middle(a, b));
    // Only 40 wide on a side of more than 300, so it covers the tick but not enough of the line to
    // erase it.
    sketch.put(sketch.pen.scribble(around(Point::middle(base.p1(), base.p2()), 20)));
    EXPECT_EQ(requestsOf(sketch.field()), "right angle");
    EXPECT_EQ(figuresOf(sketch.field()), "3 lines, 0 arcs, 0 dots");
    // Dropping the constraint does not undo it: the sides stay where it had put them.
    EXPECT_LT(largestMove(before, sketch.field()), 0.03f);
}

TEST_P(LiveMarks, AScribbleThatErasesNothingIsDroppedOnAFigureAndDrawnBesideAll) {
    Tablet sketch;
    drawLine(sketch, {100, 300}, {600, 300});
    // Covers 60 of a line of 500, too little to erase it.
    sketch.put(sketch.pen.scribble(around({200, 302}, 30)));
    sketch.inputMethod.disableGestures(Gesture::Erase);
    // This one covers the whole line, so it is only the disabled gesture that saves it.
    sketch.put(sketch.pen.scribble({100, 270, 500, 64}));
    EXPECT_EQ(figuresOf(sketch.field()), "1 lines, 0 arcs, 0 dots");
    // Starts 100 below the line and touches nothing, so it is kept as a drawing. More than 4 lines
    // means at least 4 of its own beside the first.
    sketch.put(sketch.pen.scribble({300, 400, 200, 300}));
    EXPECT_GT(linesOf(sketch.field()).size(), 4u);
    EXPECT_EQ(sketch.host.gestures(), "");
}

TEST_P(LiveMarks, NoStrokeIsLostBehindAMarkOrAScribble) {
    const struct {
        std::function<PenStroke(SketchPen&)> first;
        const char* gestures;
        // The triangle's 3 lines and the one drawn behind make 4; the scribble over 230 of the
        // side's 350 takes one away, the one over 50 takes none.
        size_t lines;
    } cases[] = {
        {[](SketchPen& pen) { return pen.tick(Point::middle(a, b), b); }, "length", 4},
        {[](SketchPen& pen) {
             return pen.scribble({160, 385, 230, 33});
         },
         "erase", 3},
        {[](SketchPen& pen) {
             return pen.scribble({160, 385, 50, 33});
         },
         "", 4},
    };
    for (const auto& each : cases) {
        Tablet sketch;
        drawTriangle(sketch);
        // Both strokes come in one call, so the second is already waiting while the first is
        // judged.
        sketch.put({each.first(sketch.pen), sketch.pen.through({{600, 100}, {800, 250}})});
        EXPECT_EQ(sketch.host.gestures(), each.gestures);
        EXPECT_EQ(linesOf(sketch.field()).size(), each.lines) << each.gestures;
        // The line spans 200 by 150, hence a length of 250, and (700, 175) is its middle.
        EXPECT_NEAR(lengthOf(lineAt(sketch.field(), {700, 175})), 250, 15) << each.gestures;
    }
}

TEST_P(LiveMarks, AScribbleBehindOneThatErasedNothingIsNoShape) {
    Tablet sketch;
    drawTriangle(sketch);
    SketchPen& pen = sketch.pen;
    // The first two cover 50 each of the side from a to b and erase nothing; the third covers 230
    // and erases it. Neither of the first two may be left behind as a shape.
    sketch.put({pen.scribble({160, 385, 50, 33}), pen.scribble({220, 385, 50, 33}),
                pen.scribble({160, 385, 230, 33})});
    EXPECT_EQ(sketch.host.gestures(), "erase");
    EXPECT_EQ(figuresOf(sketch.field()), "2 lines, 0 arcs, 0 dots");
}

TEST_P(LiveMarks, StrokesHandedOverAtOnceAreJudgedOneByOne) {
    Tablet sketch;
    SketchPen& pen = sketch.pen;
    drawTriangle(sketch);
    // The second tick completes the pair only if the first has been carried out by then.
    sketch.put({pen.tick(Point::middle(a, c), c), pen.tick(Point::middle(b, c), c)});
    EXPECT_EQ(requestsOf(sketch.field()), "equal lengths");

    sketch.put(pen.circle({750, 400}, 160));
    PenInk hatching;
    // Four level strokes 40 apart, all inside the circle. Taken together they might pass for a
    // scribble; one by one they are lines, 3 + 4 = 7 with the triangle.
    for (const float y : {340.0f, 380.0f, 420.0f, 460.0f})
        hatching.push_back(pen.through({{650, y}, {850, y}}));
    sketch.put(hatching);
    EXPECT_EQ(sketch.host.gestures(), "length length");
    EXPECT_EQ(figuresOf(sketch.field()), "7 lines, 1 arcs, 0 dots");
}

TEST_P(LiveMarks, AShapeDrawnWhileAGestureIsCarriedOutIsKept) {
    struct HastyHost : SketchHost {
        void lengthGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) override {
            // Hands the strokes over from within the callback, before the base class carries the
            // gesture out, so that they arrive in the middle of it.
            inputMethod->addStrokes(late);
            SketchHost::lengthGesture(inputMethod, range);
        }
        nivu::List<kx::InkItem> late;
    } host;
    Tablet sketch;
    drawTriangle(sketch);
    const PenStroke tick = sketch.pen.tick(Point::middle(a, b), b);
    host.late = strokes({sketch.pen.circle({700, 300}, 90)});
    // Replaces the sketch's own host once the triangle is in, so the gestures are read from this
    // one. It is declared before the sketch and so outlives the input method that points to it.
    sketch.inputMethod.setListener(&host);
    sketch.put(tick);
    EXPECT_EQ(host.gestures(), "length");
    EXPECT_EQ(figuresOf(sketch.field()), "3 lines, 1 arcs, 0 dots");
}

TEST_P(LiveMarks, AShapeThatIsNotYetBeautifiedOutlivesAGesture) {
    for (const bool erases : {false, true}) {
        Tablet sketch;
        drawLine(sketch, {600, 500}, {900, 500});
        // From here on shapes are left as they are, so the triangle is not yet beautified when the
        // gesture on the line arrives.
        sketch.host.beautifies = false;
        drawTriangle(sketch);
        sketch.put(erases ? sketch.pen.scribble({620, 485, 260, 33})
                          : sketch.pen.tick({750, 500}, {900, 500}));
        // figuresOf would add "and strokes" if raw ink were left, so the text also says that the
        // triangle's strokes have become lines by now.
        EXPECT_EQ(figuresOf(sketch.field()),
                  erases ? "3 lines, 0 arcs, 0 dots" : "4 lines, 0 arcs, 0 dots");
        EXPECT_NEAR(lengthOf(lineAt(sketch.field(), Point::middle(a, b))), 350, 5);
    }
}

}  // namespace
