// Drawings from ink through the factories and the solve loop.

#include <random>

#include "constrainttest.h"

namespace constrainttest {
namespace {

TEST(ConstraintSolving, FourRoughStrokesBecomeASquareWhicheverWayTheyRun) {
    const Point ends[4][2] = {{{102, 101}, {301, 104}},
                              {{303, 99}, {298, 300}},
                              {{302, 303}, {99, 298}},
                              {{101, 302}, {98, 98}}};
    for (int reversed = 0; reversed < 16; ++reversed) {
        SCOPED_TRACE(reversed);
        BridgedDrawing drawing;
        std::vector<Side> sides;
        // Bit i of reversed turns stroke i round: 5, binary 0101, turns the first and the third. A
        // Side still names its ends in the order of the corners.
        for (int i = 0; i < 4; ++i)
            sides.emplace_back(drawing, ends[i][0], ends[i][1], reversed >> i & 1);
        const ConstraintList found =
            drawing.detect({Type::PointJunction, Type::Horizontal, Type::Vertical,
                            Type::Parallelism, Type::LengthEquality});
        // Four junctions, two horizontals, two verticals, two pairs of parallel opposite sides
        // and, for equal length, each of the 4 * 3 / 2 = 6 pairs of sides.
        EXPECT_EQ(found.size(), 4 + 2 + 2 + 2 + 6);
        ASSERT_TRUE(drawing.solve());

        const float size = sides[0].line->length->floatOut();
        // The size is read from the first side alone and the others have to match it, which checks
        // equal lengths and right angles at once.
        const Point along[] = {{size, 0}, {0, size}, {-size, 0}, {0, -size}};
        for (int i = 0; i < 4; ++i) {
            EXPECT_TRUE(isNear(sides[i].to->pointOut(), sides[(i + 1) % 4].from->pointOut()));
            EXPECT_TRUE(isNear(sides[i].to->pointOut() - sides[i].from->pointOut(), along[i]));
            EXPECT_TRUE(isNear(sides[i].from->pointOut(), ends[i][0], 10));
        }
    }
}

TEST(ConstraintSolving, ALineTakesAGivenLengthAboutItsMiddle) {
    for (const float direction : {0.0f, 30.0f, 90.0f, 180.0f, -100.0f}) {
        BridgedDrawing drawing;
        const BridgePtr line = drawing.lineAt({400, 300}, direction);
        drawing.ask(Constraint::create(Type::LengthValue, line, 150));
        EXPECT_TRUE(drawing.solve());
        // A line of 100 grows to 150 by 25 at each end, so from its drawn start it runs from -25
        // to 125, whatever its direction.
        EXPECT_TRUE(
            isNear(beginOf(line)->pointOut(), movedAlong({400, 300}, -25, radians(direction))));
        EXPECT_TRUE(
            isNear(endOf(line)->pointOut(), movedAlong({400, 300}, 125, radians(direction))));
    }
}

TEST(ConstraintSolving, ALineNearAnAxisTurnsOntoItAboutItsMiddle) {
    // A line drawn at -178 is 2 degrees from the axis and goes to 180, not to 0: it keeps the
    // sense in which it was drawn. The one at 6 degrees is too far off to be detected and stays.
    const struct {
        float drawn, solved;
    } cases[] = {{2, 0}, {-178, 180}, {93, 90}, {-87, -90}, {6, 6}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.drawn);
        BridgedDrawing drawing;
        const BridgePtr line = drawing.lineAt({400, 300}, c.drawn);
        const Point middle = Point::middle(beginOf(line)->pointIn(), endOf(line)->pointIn());
        drawing.detect({Type::Horizontal, Type::Vertical});
        EXPECT_TRUE(drawing.solve());
        EXPECT_TRUE(isNear(beginOf(line)->pointOut(), movedAlong(middle, -50, radians(c.solved))));
        EXPECT_TRUE(isNear(endOf(line)->pointOut(), movedAlong(middle, 50, radians(c.solved))));
    }
}

TEST(ConstraintSolving, AnArcThatEndsOnALineStaysNearItsDrawing) {
    const Point center(300, 300);
    // Angles at and just beside 90 and -90 put the joint straight above or below the center, where
    // a slope taken as y over x grows without limit and changes sign.
    for (const float meeting : {0.0f, 40.0f, 88.0f, 90.0f, 92.0f, 180.0f, -89.0f, -90.0f, -91.0f}) {
        for (const float sweep : {100.0f, -100.0f}) {
            SCOPED_TRACE(testing::Message() << meeting << " " << sweep);
            BridgedDrawing drawing;
            const BridgePtr arc = drawing.circle(center, 100, meeting, sweep);
            const Point end = beginOf(arc)->pointIn() + Point(3, 2);
            const BridgePtr line = drawing.lineAt(end, meeting + 25, 150);
            ASSERT_EQ(drawing.detect({Type::PointJunction}).size(), 1);
            EXPECT_TRUE(drawing.solve());
            EXPECT_TRUE(isNear(beginOf(arc)->pointOut(), beginOf(line)->pointOut()));
            for (const BridgePtr& bridge : drawing.bridges) {
                // A line and a circle can cross twice. The limit of 10 units for each point tells
                // the crossing near the drawing from the far one.
                for (const ItemPtr& point : bridge->pointItems)
                    EXPECT_TRUE(isNear(point->pointOut(), point->pointIn(), 10));
            }
        }
    }
}

TEST(ConstraintSolving, AnArcSnapsToMultiplesOfFortyFiveDegrees) {
    BridgedDrawing drawing;
    // The ends lie at 43 and 137 degrees, each 2 degrees from a multiple of 45. Center and radius
    // may give way a little, so the ends are checked against the solved ones.
    const BridgePtr arc = drawing.circle({300, 300}, 100, 43, 94);
    EXPECT_EQ(drawing.detect({Type::AngleAttraction}).size(), 7);
    EXPECT_TRUE(drawing.solve());
    const Point center = centerOf(arc)->pointOut();
    const float radius = arc->length->floatOut();
    EXPECT_TRUE(isNear(center, {300, 300}, 6));
    EXPECT_NEAR(radius, 100, 1);
    EXPECT_TRUE(isNear(beginOf(arc)->pointOut(), movedAlong(center, radius, radians(45))));
    EXPECT_TRUE(isNear(endOf(arc)->pointOut(), movedAlong(center, radius, radians(135))));
}

TEST(ConstraintSolving, CirclesBecomeConcentricAndEqualAndComeToADot) {
    BridgedDrawing drawing;
    const BridgePtr outer = drawing.circle({300, 300}, 100);
    const BridgePtr inner = drawing.circle({304, 302}, 40);
    const BridgePtr other = drawing.circle({600, 300}, 46);
    drawing.dot({605, 303});
    drawing.detect({Type::CenterJunction, Type::RadiusEquality});
    EXPECT_TRUE(drawing.solve());
    // The two centers meet halfway, (300, 300) and (304, 302) at (302, 301), while a dot keeps its
    // place and draws the circle to it. The radii 40 and 46 likewise meet at 43.
    EXPECT_TRUE(isNear(centerOf(outer)->pointOut(), {302, 301}));
    EXPECT_TRUE(isNear(centerOf(inner)->pointOut(), {302, 301}));
    EXPECT_TRUE(isNear(centerOf(other)->pointOut(), {605, 303}));
    EXPECT_NEAR(inner->length->floatOut(), 43, 0.01);
    EXPECT_NEAR(other->length->floatOut(), 43, 0.01);
}

TEST(ConstraintSolving, EllipsesThatNothingTouchesStayAsDrawn) {
    BridgedDrawing drawing;
    drawing.ellipse({300, 300}, 120, 60, 30);
    drawing.ellipse({700, 300}, 120, 60, -70, 20, 200);
    EXPECT_TRUE(drawing.solve());
    for (const BridgePtr& bridge : drawing.bridges) {
        for (const ItemPtr& point : bridge->pointItems)
            EXPECT_TRUE(isNear(point->pointOut(), point->pointIn(), 0.1f));
    }
}

TEST(ConstraintSolving, EqualBaseAnglesHoldWhicheverWayTheSidesRun) {
    const Point a(100, 400), b(400, 403), c(240, 150);
    // Bits 0 to 2 turn the base and the legs round, and bit 3 solves the slopes of the legs
    // beforehand. The corners are drawn with about 61.3 degrees at a and 57.1 at b, so something
    // has to move.
    for (int variant = 0; variant < 16; ++variant) {
        SCOPED_TRACE(variant);
        BridgedDrawing drawing;
        const Side base(drawing, a, b, variant & 1), right(drawing, b, c, variant & 2),
            left(drawing, c, a, variant & 4);
        if (variant & 8) {  // the base must then follow from the two legs
            held(left.line->slope);
            held(right.line->slope);
        }
        drawing.detect({Type::PointJunction});
        ASSERT_EQ(drawing
                      .ask(Constraint::createTangibleAngleEqualityConstraint(
                          base.line, left.line, base.line, right.line, angleMark(b, a, c),
                          angleMark(a, b, c), 360, true))
                      .size(),
                  1);
        EXPECT_TRUE(drawing.solve());
        EXPECT_NEAR(cornerAt(base.to, base.from, left.from), cornerAt(base.from, base.to, right.to),
                    0.1);
        for (const Side& side : {base, right, left})
            EXPECT_TRUE(isNear(side.from->pointOut(), side.from->pointIn(), 30));
    }
}

TEST(ConstraintSolving, AGivenAnglePlacesItsVertexBetweenHeldEnds) {
    const Point a(100, 400), c(400, 380);
    const struct {
        float angle;
        Point vertex;
    } cases[] = {
        {60, {230, 170}}, {90, {220, 220}}, {120, {260, 290}}, {60, {280, 620}}, {120, {220, 490}}};
    for (const auto& wanted : cases) {
        for (int reversed = 0; reversed < 4; ++reversed) {
            SCOPED_TRACE(testing::Message() << wanted.angle << " " << reversed);
            BridgedDrawing drawing;
            const Side first(drawing, a, wanted.vertex, reversed & 1),
                second(drawing, c, wanted.vertex, reversed & 2);
            drawing.detect({Type::PointJunction});
            const float angle = radians(wanted.angle);
            drawing.ask(Constraint::createTangibleAngleValueOrPerpendicularity(
                first.line, second.line, {}, angleMark(a, wanted.vertex, c), angle, 360));
            const ConstraintList implied =
                drawing.add(Constraint::createAngleValueJunctionImpliedConstraints(
                    held(first.from), held(second.from), first.to, second.to, angle));
            // A right angle takes two implied constraints fewer than any other angle in the table.
            EXPECT_EQ(implied.size(), wanted.angle == 90 ? 11 : 13);
            EXPECT_TRUE(drawing.solve());
            EXPECT_NEAR(cornerAt(first.from, first.to, second.from), wanted.angle, 0.1);
            EXPECT_TRUE(isNear(first.to->pointOut(), second.to->pointOut()));
            // The points that see a and c at the given angle lie on two arcs, one to each side of
            // the line from a to c. Each drawn vertex is more than 90 units from that line, so
            // staying within 50 shows that the right side was chosen.
            EXPECT_TRUE(isNear(first.to->pointOut(), wanted.vertex, 50));
            EXPECT_TRUE(isNear(first.from->pointOut(), a));
            EXPECT_TRUE(isNear(second.from->pointOut(), c));
        }
    }
}

TEST(ConstraintSolving, ALineIsNotBothHorizontalAndVertical) {
    BridgedDrawing drawing;
    const BridgePtr line = drawing.lineAt({300, 300}, 40);
    // Both are added directly, since detect passes over a line that is only 6 degrees off an axis.
    // The first one added wins, the other is marked NotApplied rather than left NotSolved, and
    // solve returns false.
    const Constraint level = drawing.add(Constraint::create(Type::Horizontal, line, 60)).first();
    const Constraint upright = drawing.add(Constraint::create(Type::Vertical, line, 60)).first();
    EXPECT_FALSE(drawing.solve());
    EXPECT_EQ(level->applicationState, Type::Applied);
    EXPECT_EQ(upright->applicationState, Type::NotApplied);
}

TEST(ConstraintSolving, PointsThatCannotMeetAreNoJunction) {
    // The dots are 5 units apart, near enough for a junction to be detected. The second is held at
    // (0, 0); the first is held too or bound to the line y = 5, which misses it.
    for (const bool isOnlyOnALine : {false, true}) {
        BridgedDrawing drawing;
        const ItemPtr first = centerOf(drawing.dot({0, 5}));
        held(centerOf(drawing.dot({0, 0})));
        if (isOnlyOnALine)
            first->trySetIntersection(Intersection::createLine(0, 5), "");
        else
            held(first);
        const Constraint junction = drawing.detect({Type::PointJunction}).first();
        drawing.solve();
        EXPECT_EQ(junction->applicationState, Type::NotApplied);
    }
}

/// On a coarse grid, so that much of it meets, runs parallel or has no size at all.
void scribble(BridgedDrawing& drawing, std::mt19937& random) {
    const auto below = [&random](int limit) { return static_cast<float>(random() % limit); };
    const auto point = [&] {
        // Coordinates are 0, 100, 200 or 300 plus 0, 2 or 4. Points at one grid place are thus
        // less than 6 units apart, and some coincide, which gives lines without length.
        return Point{100 * below(4) + below(3) * 2, 100 * below(4) + below(3) * 2};
    };
    for (int i = 0; i < 6; ++i) {
        const Point from = point(), to = point();
        // Radii include 0. Starts go in steps of 44 degrees, mostly just off the multiples of 45,
        // and sweeps from -273 to 273 in steps of 91, with 3 * 91 - 273 = 0 among them.
        const float radius = 50 * below(4), start = 44 * below(8), sweep = 91 * below(7) - 273;
        switch (random() % 10) {
            case 0:
                drawing.dot(from);
                break;
            case 1:
                drawing.circle(from, radius);
                break;
            case 2:
                drawing.circle(from, radius, start, sweep);
                break;
            case 3:
                drawing.ellipse(from, 100, radius, start, start, i % 2 ? 360 : sweep);
                break;
            default:
                drawing.line(from, to);
        }
    }
    drawing.detectAll();
    const BridgeList& all = drawing.bridges;
    const Path marks[] = {Path({point(), point()}), Path({point(), point()})};
    const float angle = radians(30 * below(7));
    // The questions are put to whatever was drawn, dots and circles included. Six shapes were
    // drawn, so the indices up to 5 exist, and the third arm may repeat one of the first two.
    drawing.ask(Constraint::createTangibleAngleEqualityConstraint(
        all[0], all[1], all[random() % 3], all[3], marks[0], marks[1], 360, true));
    drawing.ask(Constraint::createTangibleAngleValueOrPerpendicularity(all[4], all[5], {}, marks[0],
                                                                       angle, 360));
    drawing.add(Constraint::createAngleValueJunctionImpliedConstraints(
        beginOf(all[4]), endOf(all[5]), endOf(all[4]), nullptr, angle));
    // The length is -100, 0, 100 or 200, so lengths that no line can have are asked for too.
    drawing.ask(Constraint::create(Type::LengthValue, all[2], 100 * below(4) - 100));
    drawing.add(Constraint::createTangibleSubLengthEquality(all[3], 10));
}

int knowledgeOf(const Constraint& constraint) {
    int sum = 0;
    // An output counts 1, and a point counts its loci as well: a solved point with two loci makes
    // 3. The sum thus also shows progress that stops short of an output.
    for (const ItemPtr& item : constraint->items())
        sum += item->hasOutput() +
               (item->asPoint() ? item->asPoint()->intersectionFunctions().size() : 0);
    return sum;
}

void expectFiniteOutputsAndMarks(const BridgedDrawing& drawing) {
    for (const Constraint& constraint : drawing.constraints) {
        for (const ItemPtr& item : constraint->items()) {
            if (item->hasOutput()) {
                // A length or slope is put into a Point with y = 0, so that one check serves both
                // kinds of item.
                EXPECT_TRUE(
                    isFinite(item->asPoint() ? item->pointOut() : Point(item->floatOut(), 0)));
            }
        }
        const InkRange marks =
            constraint->buildConstraintRepresentation(drawing.constraints, nullptr);
        for (const Path& mark : marks.extractPaths())
            EXPECT_TRUE(std::isfinite(mark.length())) << constraint->name();
    }
}

TEST(ConstraintSolving, RandomDrawingsAreSolvedWithFiniteOutputsAndMarks) {
    // One generator serves all rounds, so round 40 depends on the draws of those before it and can
    // be repeated only by running from the start.
    std::mt19937 random(7);
    for (int round = 0; round < 100; ++round) {
        SCOPED_TRACE(round);
        BridgedDrawing drawing;
        scribble(drawing, random);
        drawing.solve();
        expectFiniteOutputsAndMarks(drawing);
    }
}

// Any loop ends that goes on only after a step or a fix has reported progress.
TEST(ConstraintSolving, InAnyOrderNoStepReportsProgressThatItHasNotMade) {
    std::mt19937 random(11);
    for (int round = 0; round < 100; ++round) {
        BridgedDrawing drawing;
        scribble(drawing, random);
        drawing.addInternalConstraints();
        // Twenty turns per constraint on average. Without constraints the bound is 0, so the
        // modulo below never divides by zero.
        for (int turn = 0; turn < 20 * drawing.constraints.size(); ++turn) {
            const Constraint& constraint =
                drawing.constraints[random() % drawing.constraints.size()];
            const int before = knowledgeOf(constraint);
            if (random() % 8 == 0) {
                const bool fixed = constraint->fixItemFromInput();
                // This holds in both directions: a fix that reports true must have added
                // knowledge, and one that adds some must say so. Exactly those that fail leave
                // mInputExhausted set.
                ASSERT_EQ(fixed, knowledgeOf(constraint) > before) << round << constraint->name();
                ASSERT_NE(fixed, constraint->mInputExhausted) << round << constraint->name();
            } else if (constraint->applicationState == Type::NotSolved &&
                       constraint->computeItemOut()) {
                // A step may also succeed by settling the state alone, for instance when it finds
                // that its items already agree.
                ASSERT_TRUE(knowledgeOf(constraint) > before ||
                            constraint->applicationState != Type::NotSolved)
                    << round << constraint->name();
            }
        }
        expectFiniteOutputsAndMarks(drawing);
    }
}

}  // namespace
}  // namespace constrainttest
