// What the factories find in a drawing, and what they rebuild from a record.

#include <limits>

#include "constrainttest.h"
#include "ink/tree/segment.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"
#include "support/collectedlog.h"

namespace constrainttest {
namespace {

using nivu::geom::PI;

// Joins the names with single spaces, so that one string checks the kinds, their number and their
// order. An empty list gives an empty string.
std::string namesOf(const ConstraintList& constraints) {
    std::string names;
    for (const Constraint& constraint : constraints)
        names += (names.empty() ? "" : " ") + std::string(constraint->name());
    return names;
}

// Wraps a record the way a stored constraint arrives: as the parameters of a candidate of the
// constraint type, which is selected once it has been appended.
Segment segmentWith(const nivu::SharedPtr<nivu::Data>& record) {
    Candidate candidate;
    candidate.setType(Candidate::Constraint);
    candidate.setTypeParams(record);
    Segment segment;
    segment.append(candidate);
    segment.selectLastCandidate();
    return segment;
}

TEST(ConstraintFactories, ADeviationScoresAgainstTheToleranceAndMustStayBelowIt) {
    BridgedDrawing d;
    const BridgePtr line = d.line({0, 0}, {100, 0}), circle = d.circle({300, 300}, 40);
    // The score is 1 - deviation / (2 * tolerance), so ends 3 apart with tolerance 10 give 0.85,
    // and lengths of 100 and 108 give 0.6. A score of 0 marks a row that must find nothing: the
    // deviation reaches the tolerance, as with 10 against 10, the tolerance is negative, a bridge
    // is paired with itself, or the figures do not suit the type. Two full circles, for instance,
    // have a center junction but no point junction.
    const struct {
        Type::TangibleType type;
        BridgePtr first, second;
        float tolerance, score;
    } cases[] = {{Type::PointJunction, line, d.line({103, 0}, {200, 50}), 10, 0.85f},
                 {Type::PointJunction, line, d.line({110, 0}, {200, 50}), 10, 0},
                 {Type::PointJunction, line, line, 10, 0},
                 {Type::PointJunction, circle, d.circle({302, 300}, 80), 10, 0},
                 {Type::CenterJunction, circle, d.circle({302, 300}, 80), 10, 0.9f},
                 {Type::PointJunction, circle, d.dot({302, 300}), 10, 0.9f},
                 {Type::CenterJunction, circle, d.line({302, 300}, {320, 300}), 10, 0},
                 {Type::Connection, line, d.dot({50, 4}), 10, 0.8f},
                 {Type::Connection, line, line, 10, 0},
                 {Type::Parallelism, line, d.lineAt({0, 50}, -177), 5, 0.7f},
                 {Type::Parallelism, line, d.lineAt({0, 50}, 6), 5, 0},
                 {Type::Parallelism, line, d.ellipse({0, 0}, 90, 40, 0), 5, 0},
                 {Type::Perpendicularity, line, d.lineAt({0, 50}, 92), 5, 0.8f},
                 {Type::Perpendicularity, line, d.lineAt({0, 50}, -89), 5, 0.9f},
                 {Type::LengthEquality, line, d.lineAt({0, 50}, 0, 108), 10, 0.6f},
                 {Type::LengthEquality, line, d.lineAt({0, 50}, 0, 110), 10, 0},
                 {Type::LengthEquality, line, d.lineAt({0, 50}, 0, 108), -10, 0},
                 {Type::LengthEquality, line, d.circle({0, 0}, 100), 10, 0},
                 {Type::RadiusEquality, circle, d.circle({0, 0}, 43), 5, 0.7f},
                 {Type::RadiusEquality, circle, d.circle({0, 0}, 43, 0, 90), 5, 0},
                 {Type::Horizontal, line, line, 5, 0}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        const ConstraintList found =
            Constraint::create(c.type, c.first, c.second, c.tolerance, nullptr);
        // An assertion, so that a row with the wrong number of finds stops before the loop
        // compares scores.
        ASSERT_EQ(found.size(), c.score > 0 ? 1 : 0);
        for (const Constraint& constraint : found) {
            EXPECT_NEAR(constraint->score, c.score, 1e-3);
            EXPECT_EQ(constraint->tangibleType, c.type);
            EXPECT_EQ(constraint->tolerance, c.tolerance);
            EXPECT_EQ(constraint->category, Type::Implicit);
        }
    }
}

TEST(ConstraintFactories, AnEndNearABodyIsConnectedToANewPointOnIt) {
    BridgedDrawing d;
    // The foot is the point of the body closest to the end. For the arc, the end lies (33, 44)
    // from the center, a distance of 55; scaled to the radius of 50 this is (30, 40), which gives
    // (330, 340). The ellipse is turned by 90 degrees, so its short half axis of 50 points
    // sideways.
    const struct {
        BridgePtr body;
        Point end, away, foot;
    } cases[] = {{d.line({0, 0}, {100, 0}), {40, 4}, {40, 90}, {40, 0}},
                 {d.circle({300, 300}, 50), {300, 246}, {300, 100}, {300, 250}},
                 {d.circle({300, 300}, 50, 0, 90), {333, 344}, {400, 500}, {330, 340}},
                 {d.ellipse({300, 300}, 100, 50, 90), {246, 300}, {100, 300}, {250, 300}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // Drawn towards the body, so that the end of the line, and not its beginning, is the one
        // to be connected.
        const BridgePtr line = d.line(c.away, c.end);
        const ConstraintList found =
            Constraint::create(Type::Connection, c.body, line, 10, nullptr);
        ASSERT_EQ(namesOf(found), "Connection");
        // The body had no inner point before, so index 0 is the one the factory has just made.
        const ItemPtr foot = c.body->point(SketchPoint::Internal, 0);
        EXPECT_EQ(found[0]->items(), ItemList({endOf(line), foot}));
        EXPECT_TRUE(isNear(foot->pointIn(), c.foot));
    }
}

TEST(ConstraintFactories, BodiesThatCrossAreConnectedAtEachCrossing) {
    BridgedDrawing d;
    // The line runs along y = 300. The circle's center is 30 below it, so the crossings lie
    // sqrt(50 * 50 - 30 * 30) = 40 to either side of x = 300. The arc leaves out the stretch with
    // (260, 300). A line that stops short, one that merely ends on the other and a dot on the line
    // are no crossings.
    const struct {
        BridgePtr body;
        std::vector<Point> crossings;
    } cases[] = {{d.line({250, 200}, {350, 400}), {{300, 300}}},
                 {d.line({300, 200}, {300, 280}), {}},
                 {d.line({300, 200}, {300, 300}), {}},
                 {d.circle({300, 330}, 50), {{340, 300}, {260, 300}}},
                 {d.circle({300, 330}, 50, -90, 180), {{340, 300}}},
                 {d.ellipse({300, 300}, 100, 50, 0), {{400, 300}, {200, 300}}},
                 {d.dot({300, 300}), {}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // A new line for each row, so that its inner points count from 0 again and crossing i uses
        // point i on both bridges.
        const BridgePtr line = d.line({100, 300}, {500, 300});
        const ConstraintList found =
            Constraint::createTangibleCrossingConnection(line, c.body, 10, nullptr);
        ASSERT_EQ(found.size(), static_cast<int>(c.crossings.size()));
        for (int i = 0; i < found.size(); ++i) {
            EXPECT_EQ(found[i]->items(), ItemList({line->point(SketchPoint::Internal, i),
                                                   c.body->point(SketchPoint::Internal, i)}));
            EXPECT_TRUE(isNear(found[i]->items()[1]->pointIn(), c.crossings[i]));
        }
    }
}

TEST(ConstraintFactories, AnAreaKeepsOutWhatWasNotDrawnInIt) {
    BridgedDrawing d;
    const BridgePtr line = d.line({100, 300}, {500, 300});
    // Hands the area over by address; the other tests pass null there and search without a limit.
    const auto count = [&](Type::TangibleType type, const BridgePtr& other, nivu::Rect area) {
        return Constraint::create(type, line, other, 10, &area).size();
    };
    const BridgePtr next = d.line({504, 300}, {600, 200});
    // This area spans x from 490 to 510 and holds both ends, at 500 and 504. The narrower one
    // below stops at 502 and loses the second end, and with it the junction.
    EXPECT_EQ(count(Type::PointJunction, next, {490, 290, 20, 20}), 1);
    EXPECT_EQ(count(Type::PointJunction, next, {490, 290, 12, 20}), 0);
    // The end at y = 304 decides, not its foot at 300: an area from 302 to 322 finds the
    // connection, and one from 282 to 302, which holds just the foot, does not.
    EXPECT_EQ(count(Type::Connection, d.line({200, 304}, {200, 400}), {190, 302, 20, 20}), 1);
    EXPECT_EQ(count(Type::Connection, d.line({200, 304}, {200, 400}), {190, 282, 20, 20}), 0);
    // Of the crossings at x = 340 and x = 260 the area, which begins at 300, keeps the first.
    EXPECT_EQ(count(Type::Connection, d.circle({300, 330}, 50), {300, 200, 200, 200}), 1);
}

TEST(ConstraintFactories, EachKindOfPrimitiveIsHeldTogether) {
    BridgedDrawing d;
    const BridgePtr withoutEnd = d.line({0, 0}, {100, 0});
    // A line that has lost an end is still a bridge with items, but there is nothing left to tie
    // together.
    withoutEnd->removePoint(endOf(withoutEnd));
    const struct {
        BridgePtr bridge;
        const char* ties;
    } cases[] = {{d.dot({0, 0}), ""},
                 {d.line({0, 0}, {100, 0}), "Projection Slope Length"},
                 {d.circle({0, 0}, 50), ""},
                 {d.circle({0, 0}, 50, 0, 90), "Length Length"},
                 {d.ellipse({0, 0}, 50, 20, 0), "Slope"},
                 {d.ellipse({0, 0}, 50, 20, 0, 0, 90), "LengthSum LengthSum"},
                 {withoutEnd, ""}};
    for (const auto& c : cases) {
        const ConstraintList all = Constraint::createInternalBridgeConstraints(c.bridge);
        // The list holds the ties first and then one existence constraint for each item of the
        // bridge, so the ties are what remains after subtracting the items.
        const int tieCount = all.size() - c.bridge->items().size();
        EXPECT_EQ(namesOf(all.mid(0, tieCount)), c.ties);
        ItemList existing;
        for (const Constraint& existence : all.mid(tieCount))
            existing.extend(existence->items());
        // Also checks the order: the existence constraints follow the items of the bridge one by
        // one.
        EXPECT_EQ(existing, c.bridge->items());
    }
}

TEST(ConstraintFactories, NothingIsFoundOnWhatIsNoFigure) {
    BridgedDrawing d;
    const BridgePtr line = d.line({0, 0}, {100, 0});
    // Collects what the factories log about the odd input, so that it does not clutter the test's
    // own output.
    const CollectedLog silenced;
    const Path mark({{10, -10}, {10, 10}});
    // A null bridge, and a line with an end that is not a number.
    for (const BridgePtr& odd :
         {BridgePtr(), d.line({0, 0}, {std::numeric_limits<float>::quiet_NaN(), 0})}) {
        // Goes one past the last named kind, so that a number without a meaning is tried as well.
        // The tolerance of 360 rules out that a find is missing just because of its deviation.
        for (int type = 0; type <= Type::NoTangibleType + 1; ++type) {
            EXPECT_TRUE(
                Constraint::create(Type::TangibleType(type), odd, line, 360, nullptr).isEmpty());
            EXPECT_TRUE(Constraint::create(Type::TangibleType(type), odd, 360).isEmpty());
        }
        EXPECT_TRUE(Constraint::createInternalBridgeConstraints(odd).isEmpty());
        EXPECT_TRUE(Constraint::createTangibleSubLengthEquality(odd, 10).isEmpty());
        EXPECT_TRUE(
            Constraint::createTangibleAngleValueOrPerpendicularity(line, odd, {}, mark, PI / 2, 360)
                .isEmpty());
        // This factory returns a single constraint and not a list, so an empty handle is the
        // answer to bad input.
        EXPECT_FALSE(Constraint::createAngleRatioConstraint(line, odd, line, odd, mark, mark, 1,
                                                            360, Type::AngleEquality, true));
    }
}

TEST(ConstraintFactories, APointNearTheMiddleHalvesALine) {
    BridgedDrawing d;
    const BridgePtr line = d.line({0, 0}, {100, 0});
    d.dot({52, 1});
    d.dot({60, 1});
    // Without the connections the line would have no inner points to be halved at.
    d.detect({Type::Connection});
    const ConstraintList found = Constraint::createTangibleSubLengthEquality(line, 10);
    ASSERT_EQ(namesOf(found), "Length Length LengthEqual.");
    // The begin and end of the first part, then those of the second; both parts share the point at
    // 52.
    const Point ends[] = {{0, 0}, {52, 0}, {52, 0}, {100, 0}};
    for (int i = 0; i < 4; ++i)
        EXPECT_TRUE(isNear(found[2]->referencePoints[i], ends[i]));
    EXPECT_TRUE(found[2].implementation<LengthRatioConstraintImpl>()->hasSubLength());
    // A length value is implemented by the same class but compares the whole line with a
    // reference, so no part of a line is involved.
    EXPECT_FALSE(Constraint::create(Type::LengthValue, line, 75)[0]
                     .implementation<LengthRatioConstraintImpl>()
                     ->hasSubLength());

    // The two lengths and their equality are solved on their own, and they suffice to move the
    // point from 52 to the middle at 50.
    d.constraints = found;
    EXPECT_TRUE(d.solve());
    EXPECT_TRUE(isNear(line->point(SketchPoint::Internal, 0)->pointOut(), {50, 0}));
}

TEST(ConstraintFactories, AnArcIsAttractedOnlyNearMultiplesOfFortyFiveDegrees) {
    BridgedDrawing d;
    // The second and third rows differ only in their last angle: with 98 the arc gets three
    // constraints, with 101 none. Full circles and arcs of ellipses are not attracted.
    const struct {
        BridgePtr bridge;
        const char* found;
    } cases[] = {{d.circle({0, 0}, 100, 46, 70), "SlopeDiff Slope"},
                 {d.circle({0, 0}, 100, 20, 98), "SlopeDiff Slope Slope"},
                 {d.circle({0, 0}, 100, 20, 101), ""},
                 {d.circle({0, 0}, 100, -90, 20), ""},
                 {d.circle({0, 0}, 100), ""},
                 {d.ellipse({0, 0}, 100, 50, 0, 0, 90), ""}};
    for (const auto& c : cases)
        EXPECT_EQ(namesOf(Constraint::create(Type::AngleAttraction, c.bridge, 5)), c.found);
}

TEST(ConstraintFactories, AMarkTellsWhichOfTheAnglesBetweenTwoLinesIsMeant) {
    BridgedDrawing d;
    // Passes through the origin, so it forms angles of 60 and 120 degrees with a level line there,
    // each of them twice.
    const BridgePtr slanted =
        d.line(movedAlong({}, -150, radians(60)), movedAlong({}, 150, radians(60)));
    // Two points at a distance of 70 from the origin; the directions they lie in tell which angle
    // is meant.
    const auto markAt = [](float from, float to) {
        return Path({movedAlong({}, 70, radians(from)), movedAlong({}, 70, radians(to))});
    };
    // The direction in which the level line was drawn must not matter, as the fourth row shows
    // with its reversed line: the mark from 5 to 55 degrees still means 60.
    const struct {
        BridgePtr line;
        Path mark;
        float angle;
    } cases[] = {
        {d.line({-150, 0}, {150, 0}), markAt(5, 55), 60},
        {d.line({-150, 0}, {150, 0}), markAt(65, 175), 120},
        {d.line({-150, 0}, {150, 0}), markAt(-175, -125), 60},
        {d.line({150, 0}, {10, 0}), markAt(5, 55), 60},
        {d.line({50, 0}, {150, 0}), markAt(0, 60), 60}};  // the vertex lies behind its begin
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        // Asks for one degree more than was drawn. With a tolerance of 5 this costs 1 / (2 * 5),
        // hence the score of 0.9.
        const ConstraintList found = Constraint::createTangibleAngleValueOrPerpendicularity(
            c.line, slanted, {}, c.mark, radians(c.angle + 1), 5);
        ASSERT_EQ(namesOf(found), "AngleValue");
        EXPECT_NEAR(found[0]->score, 0.9, 1e-3);
    }

    // Only a right angle needs no mark that reaches both lines.
    const auto withShortMark = [&](float angle) {
        // The mark ends at 20 degrees, well short of the slanted line at 60. The tolerance of 360
        // ensures that the mark, and not the size of the angle, decides.
        return namesOf(Constraint::createTangibleAngleValueOrPerpendicularity(
            cases[0].line, slanted, {}, markAt(0, 20), angle, 360));
    };
    EXPECT_EQ(withShortMark(1), "");
    EXPECT_EQ(withShortMark(PI / 2), "Perpendic.");
}

TEST(ConstraintFactories, EqualAnglesThatShareAnArmHaveTwiceTheTolerance) {
    const struct {
        float first, second;
        bool isShared, keepTolerance;
        // A score of 0 stands for no find. A difference of 6 fails at tolerance 5, but a shared
        // arm raises the tolerance to 10 and gives 1 - 6 / 20 = 0.7, unless the caller insists on
        // the tolerance as given.
        float score;
    } cases[] = {{30, 33, false, false, 0.7f},
                 {30, 36, false, false, 0},
                 {30, 36, true, false, 0.7f},
                 {30, 36, true, true, 0}};
    for (const auto& c : cases) {
        BridgedDrawing d;
        const Point vertex(300, 300);
        const BridgePtr arm0 = d.lineAt(vertex, 0), arm1 = d.lineAt(vertex, c.first);
        // Both choices lie in the same direction, so the rows differ in whether the bridge itself
        // is shared and not in what is drawn.
        const BridgePtr arm2 = c.isShared ? arm1 : d.lineAt(vertex, c.first);
        const BridgePtr arm3 = d.lineAt(vertex, c.first + c.second);
        const ConstraintList found = Constraint::createTangibleAngleEqualityConstraint(
            arm0, arm1, arm2, arm3, Path({movedAlong(vertex, 40, radians(15))}),
            Path({movedAlong(vertex, 40, radians(45))}), 5, c.keepTolerance);
        EXPECT_NEAR(found.isEmpty() ? 0 : found[0]->score, c.score, 1e-3);
    }
}

TEST(ConstraintFactories, OneMarkGivesOneAngleAndItsVertexButNoStraightOne) {
    BridgedDrawing d;
    const BridgePtr level = d.lineAt({300, 300}, 0), slanted = d.lineAt({300, 300}, 40);
    const Path mark({{340, 310}});
    const auto angleTo = [&](const BridgePtr& other) {
        // The same pair and the same mark are given twice, which asks for one angle and not for
        // the equality of two.
        return Constraint::createTangibleAngleEqualityConstraint(level, other, level, other, mark,
                                                                 mark, 360, true);
    };
    const Constraint angle = angleTo(slanted).first();
    EXPECT_EQ(angle->items(),
              ItemList({slanted->slope, level->slope, slanted->slope, level->slope}));
    EXPECT_TRUE(isNear(angle->anchorPoint, {300, 300}));
    // The other line points about 0.06 degrees short of straight back, so there is no proper angle
    // to mark, even at a tolerance of 360.
    EXPECT_TRUE(angleTo(d.line({300, 300}, {200, 300.1f})).isEmpty());
}

TEST(ConstraintFactories, AnAngleIsConstructedOnlyWhereItsCircleExists) {
    BridgedDrawing d;
    const BridgePtr first = d.line({0, 0}, {50, 80}), second = d.line({50, 80}, {100, 0});
    // The far ends are 100 apart, and points that see them under an angle a lie on a circle of
    // radius 50 / sin(a). That is about 58 at 60 degrees, over 28000 at 0.1, and there is none at
    // 180. The later rows fail for other reasons: no far end, one that coincides with the first
    // end at the origin, and the center of a dot, although it lies where the good end does.
    const struct {
        ItemPtr farEnd;
        float angle;
        int count;
    } cases[] = {{endOf(second), 60, 13},
                 {endOf(second), 90.1f, 11},
                 {endOf(second), 180, 0},
                 {endOf(second), 0.1f, 0},
                 {endOf(second), std::numeric_limits<float>::quiet_NaN(), 0},
                 {nullptr, 60, 0},
                 {beginOf(d.line({0, 0}, {51, 80})), 60, 0},
                 {centerOf(d.dot({100, 0})), 60, 0}};
    for (const auto& c : cases) {
        // Opened anew for each row, so that the entries counted below belong to this call alone.
        const CollectedLog log(nivu::Log::Constraints);
        const ConstraintList made = Constraint::createAngleValueJunctionImpliedConstraints(
            beginOf(first), c.farEnd, endOf(first), nullptr, radians(c.angle));
        EXPECT_EQ(made.size(), c.count);
        // The heading is logged even if nothing is made, and each constraint adds one entry.
        ASSERT_EQ(static_cast<int>(log.entries().size()), 1 + c.count);
        EXPECT_EQ(log.entries()[0].text, "=====> Creating angle value implied solving: \n");
        for (const Constraint& constraint : made) {
            // Lengths and slopes describe the helping figure itself, while the remaining
            // constraints carry the angle; the categories keep the two groups apart.
            const bool isStructural =
                constraint->atomicType == Type::Length || constraint->atomicType == Type::Slope;
            EXPECT_EQ(constraint->category, isStructural ? Type::Structural : Type::Implied);
        }
    }
}

/// Something of every kind that is rebuilt from its record alone.
void drawAllKinds(BridgedDrawing& d) {
    // The table of the next test refers to these bridges by index, so their order must not change.
    d.line({100, 100}, {200, 102});
    d.line({202, 100}, {201, 203});
    d.line({150, 104}, {151, 400});
    d.circle({500, 300}, 50);
    d.circle({503, 300}, 55);
}

TEST(StoredConstraints, ComeBackOnNewBridgesWithTheirFlagsPointsAndPath) {
    BridgedDrawing before, after;
    drawAllKinds(before);
    drawAllKinds(after);
    // Equal indices mean a constraint on a single bridge, which is made by the shorter form of
    // create().
    const struct {
        Type::TangibleType type;
        int first, second;
    } cases[] = {{Type::PointJunction, 0, 1},    {Type::Connection, 0, 2},
                 {Type::CenterJunction, 3, 4},   {Type::Horizontal, 0, 0},
                 {Type::Vertical, 1, 1},         {Type::Parallelism, 1, 2},
                 {Type::Perpendicularity, 0, 1}, {Type::LengthEquality, 0, 1},
                 {Type::LengthValue, 2, 2},      {Type::RadiusEquality, 3, 4}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.type);
        const BridgePtr first = before.bridges[c.first];
        const Constraint old =
            (c.first == c.second
                 ? Constraint::create(c.type, first, 8)
                 : Constraint::create(c.type, first, before.bridges[c.second], 8, nullptr))
                .first();
        // Odd and even type numbers take turns, so that both an explicit and an implied origin are
        // stored.
        const bool isExplicit = c.type % 2;
        old->setCategory(isExplicit ? Type::Explicit : Type::Implied);
        old->isNew = true;
        old->applicationState = Type::Applied;
        old->gesturePoint = {1, 2};
        old->anchorPoint = {3, 4};
        // Everything up to here must be set before the record is taken, since the flags, points
        // and path are expected to come back from it.
        old.setGesturePath(Path({{5, 6}, {7, 8}}));

        // Taken from the second drawing, so a constraint that still refers to the old bridges
        // fails the last check of the loop.
        const BridgeList bridges = {after.bridges[c.first], after.bridges[c.second]};
        const ConstraintList rebuilt = Constraint::create(segmentWith(old.sharedParams()), bridges);
        ASSERT_EQ(namesOf(rebuilt), old->name());
        const Constraint& made = rebuilt[0];
        // Explicit constraints stay explicit, but an implied one comes back as implicit.
        EXPECT_EQ(made->category, isExplicit ? Type::Explicit : Type::Implicit);
        const auto kept = [](const Constraint& x) {
            return std::tie(x->tangibleType, x->isNew, x->partial, x->applicationState, x->value,
                            x->gesturePoint, x->anchorPoint, x->gesturePath);
        };
        EXPECT_TRUE(kept(made) == kept(old));
        const BridgePtr bridge = made->items()[0]->itemBridge();
        // One of the two is enough, because a factory may list the items in either order.
        EXPECT_TRUE(bridge == bridges[0] || bridge == bridges[1]);
    }
}

TEST(StoredConstraints, DoNotComeBackWithoutWhatTheyTied) {
    BridgedDrawing d;
    const BridgePtr line = d.line({0, 0}, {100, 0});
    const auto rebuilt = [](Type::TangibleType type, bool isPartial, const BridgeList& bridges) {
        // The atomic type is the same for all calls, so the outcome depends on the tangible type,
        // the partial flag and the bridges.
        ConstraintData record(Type::Angle, type);
        record.tolerance = 10;
        record.partial = isPartial;
        return Constraint::create(segmentWith(record.shared()), bridges);
    };
    // Relations between two bridges, rebuilt with one. Only a record marked as partial may come
    // back in this way, and it keeps its mark.
    for (const auto type : {Type::Parallelism, Type::LengthEquality}) {
        EXPECT_TRUE(rebuilt(type, true, {line}).first()->partial);
        EXPECT_TRUE(rebuilt(type, false, {line}).isEmpty());
    }
    for (const auto type :
         {Type::PointJunction, Type::AngleValue, Type::NoTangibleType, Type::TangibleType(99)})
        EXPECT_TRUE(rebuilt(type, false, {line}).isEmpty());
    EXPECT_TRUE(rebuilt(Type::Horizontal, false, {}).isEmpty());
    // A segment without any candidate, and below it one whose candidate carries the record of a
    // line instead of a constraint.
    EXPECT_TRUE(Constraint::create(Segment(), {line}).isEmpty());
    EXPECT_TRUE(Constraint::create(segmentWith(LineData().shared()), {line}).isEmpty());
}

}  // namespace
}  // namespace constrainttest
