// Single steps of the kinds of constraint, on items that are set up by hand.

#include <optional>

#include "constrainttest.h"
#include "sketch/constraints/angleconstraintimpl.h"
#include "sketch/constraints/angleratioconstraintimpl.h"
#include "sketch/constraints/boundedvalueconstraintimpl.h"
#include "sketch/constraints/junctionconstraintimpl.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"
#include "sketch/constraints/lengthsumconstraintimpl.h"
#include "sketch/constraints/projectionconstraintimpl.h"
#include "sketch/constraints/slopeconstraintimpl.h"
#include "support/allocations.h"
#include "support/collectedlog.h"

namespace constrainttest {
namespace {

using nivu::geom::halfPI;
using nivu::geom::PI;
constexpr auto none = Type::NoTangibleType;

ItemPtr point(float x, float y) {
    return std::make_shared<SketchPoint>(nullptr, SketchPoint::Internal, Point(x, y), 0);
}

ItemPtr pointOn(const Intersection& locus) {
    const ItemPtr item = point(0, 0);
    item->trySetIntersection(locus, "");
    return item;
}

ItemPtr length(float drawn) {
    return std::make_shared<Length>(nullptr, drawn);
}

ItemPtr slope(float drawn) {
    return std::make_shared<Slope>(nullptr, drawn);
}

const nivu::List<Intersection>& lociOf(const ItemPtr& item) {
    return item->asPoint()->intersectionFunctions();
}

TEST(JunctionStep, APointOnALineReceivesFirstAndOneLocusAtATime) {
    for (const bool isFirstOnLine : {true, false}) {
        BridgedDrawing drawing;
        const ItemPtr first = beginOf(isFirstOnLine ? drawing.line({0, 0}, {90, 0})
                                                    : drawing.circle({-50, 0}, 50, 0, 90));
        const ItemPtr second = beginOf(drawing.line({2, 2}, {2, 90}));
        first->trySetIntersection(Intersection::createLine(0, 1), "");
        second->trySetIntersection(Intersection::createLine({3, 0}, {3, 1}), "");
        JunctionConstraintImpl junction(first, second, 1, 10, Type::PointJunction);

        // Each step hands one locus across and returns the point that got it. With two lines the
        // first argument goes first; if it begins an arc instead, the line's point goes before it.
        // One step solves only one point, at (3, 1), so the state changes after the second.
        EXPECT_EQ(junction.computeItemOut(), isFirstOnLine ? first : second);
        EXPECT_EQ(junction.applicationState, Type::NotSolved);
        EXPECT_EQ(junction.computeItemOut(), isFirstOnLine ? second : first);
        EXPECT_EQ(junction.applicationState, Type::Applied);
        EXPECT_TRUE(isNear(first->pointOut(), {3, 1}));
    }
}

TEST(JunctionStep, ASolvedPointAndAHalfPlaneChooseTheCrossing) {
    const Intersection circle = Intersection::createCircle(0, 0, 50);
    const Intersection axis = Intersection::createLine(0, 0);
    for (const bool isSolved : {true, false}) {
        // The circle and the axis cross at (50, 0) and (-50, 0). The receiver is drawn exactly on
        // the first, so the source has to overrule that drawing, by its solved place or by a half
        // plane that faces PI.
        const ItemPtr source = point(-50, 0);
        const ItemPtr receiver = point(50, 0);
        if (isSolved) {
            source->trySetIntersection(axis, "");
            held(source);
        } else {
            source->trySetIntersection(axis, HalfPlane(PI, 0), "");
        }
        receiver->trySetIntersection(circle, "");
        JunctionConstraintImpl(source, receiver, 1, 10, Type::PointJunction).computeItemOut();
        EXPECT_TRUE(isNear(receiver->pointOut(), {-50, 0}));
    }
}

TEST(JunctionStep, ItsAnglePointLiesOnTheBisectorOfTwoLines) {
    BridgedDrawing drawing;
    const BridgePtr first = drawing.lineAt({300, 300}, 170, 80);
    const auto anglePoint = [&](const ItemPtr& other) {
        return JunctionConstraintImpl(beginOf(first), other, 1, 10, Type::PointJunction)
            .acuteAnglePoint();
    };
    // The arms at 170 and -170 degrees are 20 apart across the half turn, so the bisector is 180;
    // the point lies half the shorter line away, 40 for lengths 80 and 100. The next line ends at
    // the joint, so its arm points to 10 degrees and the bisector is 90. With an arc the result is
    // a default Point.
    EXPECT_TRUE(isNear(anglePoint(beginOf(drawing.lineAt({300, 300}, -170))), {260, 300}));
    EXPECT_TRUE(
        isNear(anglePoint(endOf(drawing.line(movedAlong({300, 300}, 60, radians(10)), {300, 300}))),
               {300, 330}));
    EXPECT_EQ(anglePoint(beginOf(drawing.circle({250, 300}, 50, 0, 90))), Point());
}

TEST(LengthStep, MeasuresTwoPointsOrPutsOneOnACircle) {
    // The result is an index into items(), in which the point a is number 0 and the length number
    // 2, although the constructor takes the length first; -1 means nothing is returned. A known
    // 5.01 still agrees with the measured 5. A point put on a circle is not solved, yet its
    // constraint is Applied.
    const struct {
        ItemPtr a, b, length;
        int result;
        Type::ApplicationState state;
    } cases[] = {{held(point(0, 0)), held(point(3, 4)), length(9), 2, Type::Applied},
                 {held(point(0, 0)), held(point(3, 4)), held(length(5.01f)), 2, Type::Applied},
                 {held(point(0, 0)), held(point(3, 4)), held(length(6)), -1, Type::NotApplied},
                 {point(0, 0), held(point(3, 4)), held(length(5)), 0, Type::Applied},
                 {point(0, 0), held(point(3, 4)), length(5), -1, Type::NotSolved},
                 {point(0, 0), point(3, 4), held(length(5)), -1, Type::NotSolved}};
    for (const auto& c : cases) {
        LengthConstraintImpl constraint(c.length, c.a, c.b, 1, 0, none);
        EXPECT_EQ(constraint.computeItemOut(),
                  c.result < 0 ? nullptr : constraint.items()[c.result]);
        EXPECT_EQ(constraint.applicationState, c.state);
    }
    EXPECT_FLOAT_EQ(cases[0].length->floatOut(), 5);
    EXPECT_TRUE(lociOf(cases[3].a).first() == Intersection::createCircle(3, 4, 5));
}

TEST(LengthStep, TheDrawingGivesTheLengthBeforeAPointOfEqualWeight) {
    const ItemPtr item = length(5);
    LengthConstraintImpl constraint(item, point(0, 0), point(3, 4), 1, 0, none);
    // The drawn 5 becomes the output of the length while both points are still unsolved.
    EXPECT_TRUE(constraint.fixItemFromInput());
    EXPECT_TRUE(item->hasOutput());
    EXPECT_FLOAT_EQ(item->weight(), 1);
}

TEST(LengthRatioStep, TheSecondLengthIsTheRatioTimesTheFirst) {
    // A first length of 10 and a ratio of 2 give 20, and a known 20 gives 10 back; a known 21
    // contradicts this. A known length of 0.01 and ratios of 0 and -1 are refused, so no tiny,
    // infinite or negative length comes out.
    const struct {
        ItemPtr first, second;
        float ratio;
        Type::ApplicationState state;
    } cases[] = {{held(length(10)), length(7), 2, Type::Applied},
                 {length(7), held(length(20)), 2, Type::Applied},
                 {held(length(10)), held(length(21)), 2, Type::NotApplied},
                 {held(length(0.01f)), length(7), 2, Type::NotApplied},
                 {length(7), held(length(20)), 0, Type::NotApplied},
                 {held(length(10)), length(7), -1, Type::NotApplied},
                 {length(10), length(20), 2, Type::NotSolved}};
    for (const auto& c : cases) {
        LengthRatioConstraintImpl constraint(c.first, c.second, c.ratio, 1, 0, none);
        EXPECT_EQ(constraint.computeItemOut() != nullptr, c.state == Type::Applied);
        EXPECT_EQ(constraint.applicationState, c.state);
        if (c.state == Type::Applied) {
            EXPECT_EQ(Point(c.first->floatOut(), c.second->floatOut()), Point(10, 20));
        }
    }
    const ItemPtr first = length(10);
    // With neither solved, both drawings count: the second asks for 22 / 2 = 11, and the mean of
    // 10 and 11 is 10.5.
    LengthRatioConstraintImpl(first, length(22), 2, 1, 0, none).fixItemFromInput();
    EXPECT_FLOAT_EQ(first->floatOut(), 10.5f);
}

TEST(LengthSumStep, AnyThreeItemsTellTheFourth) {
    // The sum is the distance of the third point from the first plus that from the second, here 5
    // + 5. An unknown third point lies on an ellipse with the others as foci: center (3, 0), half
    // axes 5 and 4, since 25 - 9 = 16. For another unknown point the known 5 is taken off: 12
    // leaves a circle of radius 7, and 4 leaves nothing.
    const auto step = [](int unknown, float sum) {
        const ItemList items = {point(0, 0), point(6, 0), point(3, 4), length(sum)};
        for (int i = 0; i < 4; ++i) {
            if (i != unknown)
                held(items[i]);
        }
        return LengthSumConstraintImpl(items[3], items[0], items[1], items[2], 1, 0)
            .computeItemOut();
    };
    EXPECT_FLOAT_EQ(step(3, 7)->floatOut(), 10);
    EXPECT_TRUE(lociOf(step(2, 10)).first() == Intersection::createEllipse(3, 0, 4, 5, PI));
    EXPECT_TRUE(lociOf(step(1, 12)).first() == Intersection::createCircle(3, 4, 7));
    EXPECT_TRUE(lociOf(step(0, 12)).first() == Intersection::createCircle(3, 4, 7));
    EXPECT_FALSE(step(1, 4));
    EXPECT_FALSE(step(-1, 12));
}

TEST(ProjectionStep, CarriesTheOnlyLocusToTheOtherEnd) {
    const auto vertical = [](float x) { return Intersection::createLine({x, 0}, {x, 1}); };
    // From a to b it is 10 units along slope 0. A locus moves by that offset toward b, from x = 2
    // to 12, and by its opposite toward a, from x = 2 to -8. If both points have a locus, or one
    // is solved, nothing is carried.
    const auto carried = [](const ItemPtr& a, const ItemPtr& b) {
        return ProjectionConstraintImpl(held(length(10)), held(slope(0)), a, b, 1, 1)
            .computeItemOut();
    };
    EXPECT_TRUE(lociOf(carried(pointOn(vertical(2)), point(0, 0))).first() == vertical(12));
    EXPECT_TRUE(lociOf(carried(point(0, 0), pointOn(vertical(2)))).first() == vertical(-8));
    EXPECT_FALSE(carried(pointOn(vertical(2)), pointOn(vertical(12))));
    EXPECT_FALSE(carried(held(point(0, 0)), point(0, 0)));
}

TEST(ProjectionStep, FitsALineBetweenTwoParallels) {
    // A gap of 3 and a length of 5 give asin(3 / 5) = 0.6435 or PI minus that, and the drawn slope
    // chooses; a length of 2 cannot span the gap. A known slope of 0.5 gives the length 3 /
    // sin(0.5) = 6.2575, while -0.5 would make it negative. At 0.005 it would be about 600, which
    // is left open, not refused.
    const struct {
        Intersection a, b;
        ItemPtr length, slope;
        std::optional<float> result;
        // A row that names no state expects NotSolved, even with a result: a length or slope alone
        // does not place the two points.
        Type::ApplicationState state = Type::NotSolved;
    } cases[] = {{Intersection::createLine(0, 0), Intersection::createLine(0, 3), held(length(5)),
                  slope(1), 0.6435f},
                 {Intersection::createLine(0, 0), Intersection::createLine(0, -3), held(length(5)),
                  slope(-2), -2.4981f},
                 {Intersection::createLine(0, 0), Intersection::createLine(0, 3), held(length(3)),
                  slope(1), halfPI},
                 {Intersection::createLine(0, 0),
                  Intersection::createLine(0, 3),
                  held(length(2)),
                  slope(1),
                  {},
                  Type::NotApplied},
                 // Drawn from right to left, and solved on the other side of the half turn.
                 {Intersection::createLine(0, 0), Intersection::createLine(0, -2),
                  held(length(100)), slope(3.13f), 0.02f - PI},
                 {Intersection::createLine(0, 0), Intersection::createLine(0, 3), length(1),
                  held(slope(0.5f)), 6.2575f},
                 {Intersection::createLine(0, 0),
                  Intersection::createLine(0, 3),
                  length(1),
                  held(slope(-0.5f)),
                  {},
                  Type::NotApplied},
                 // Along the lines, from either side of the vertical.
                 {Intersection::createLine(0, 0),
                  Intersection::createLine(0, 3),
                  length(1),
                  held(slope(0.005f)),
                  {}},
                 {Intersection::createLine(halfPI, 0),
                  Intersection::createLine(halfPI, 3),
                  length(1),
                  held(slope(halfPI + 0.007f)),
                  {}},
                 // One degree apart is not parallel: the gap depends on where it is taken.
                 {Intersection::createLine(0, 0),
                  Intersection::createLineThrough({700, 100}, radians(1)),
                  length(100),
                  held(slope(halfPI)),
                  {}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        ProjectionConstraintImpl projection(c.length, c.slope, pointOn(c.a), pointOn(c.b), 1, 1);
        const ItemPtr set = projection.computeItemOut();
        ASSERT_EQ(set != nullptr, c.result.has_value());
        EXPECT_NEAR(set ? set->floatOut() : 0, c.result.value_or(0), 1e-3);
        EXPECT_EQ(projection.applicationState, c.state);
    }
}

TEST(ProjectionStep, IsAppliedOnlyWhenLengthAndSlopeBothHold) {
    // From (0, 0) to (3, 4) it is 5 units at atan2(4, 3). All items are solved, so the step
    // returns nothing and tells its finding through the state; a match in length or slope alone is
    // not enough.
    const struct {
        float length, slope;
        Type::ApplicationState state;
    } cases[] = {{5, std::atan2(4.0f, 3.0f), Type::Applied},
                 {6, std::atan2(4.0f, 3.0f), Type::NotApplied},
                 {5, 0, Type::NotApplied}};
    for (const auto& c : cases) {
        ProjectionConstraintImpl projection(held(length(c.length)), held(slope(c.slope)),
                                            held(point(0, 0)), held(point(3, 4)), 1, 1);
        EXPECT_FALSE(projection.computeItemOut());
        EXPECT_EQ(projection.applicationState, c.state);
    }
}

TEST(SlopeStep, PutsTheOtherPointOnTheRayFromASolvedOne) {
    // The ray has one end. From (5, 2) along slope 0, a point drawn at (40, 9) drops to (40, 2),
    // but one at (-40, 9) lies behind the start and lands on (5, 2). If the known point is the
    // second, the ray runs backward and (-40, 2) is allowed. In the last row x drifts by only 0.3
    // over 100 units.
    const struct {
        Point known;
        float slope;
        bool isKnownFirst;
        Point drawn, solved;
    } cases[] = {{{5, 2}, 0, true, {40, 9}, {40, 2}},
                 {{5, 2}, 0, true, {-40, 9}, {5, 2}},
                 {{5, 2}, 0, false, {-40, 9}, {-40, 2}},
                 // Nearly vertical, and far from the origin.
                 {{100, 700}, 0.003f - halfPI, true, {100, 600}, {100, 600}}};
    for (const auto& c : cases) {
        const ItemPtr known = held(point(c.known.x(), c.known.y()));
        const ItemPtr other = point(c.drawn.x(), c.drawn.y());
        SlopeConstraintImpl constraint(held(slope(c.slope)), c.isKnownFirst ? known : other,
                                       c.isKnownFirst ? other : known, 1, 0, none);
        EXPECT_EQ(constraint.computeItemOut(), other);
        EXPECT_TRUE(isNear(held(other)->pointOut(), c.solved));
    }
}

TEST(SlopeStep, APointOnALineBoundsTheSlopeToWhereTheOtherIsSeenFromIt) {
    const Intersection axis = Intersection::createLine(0, 0);
    for (const bool isReversed : {false, true}) {
        for (const bool isRay : {false, true}) {
            const ItemPtr onAxis = point(0, 0), solved = held(point(40, 40)), item = slope(1);
            isRay ? onAxis->trySetIntersection(axis, HalfPlane(0, 0), "")
                  : onAxis->trySetIntersection(axis, "");
            SlopeConstraintImpl constraint(item, isReversed ? solved : onAxis,
                                           isReversed ? onAxis : solved, 1, 0, none);
            // Bounds narrow the slope without giving it an output, so nothing is returned and the
            // state stays NotSolved.
            EXPECT_FALSE(constraint.computeItemOut());
            EXPECT_EQ(constraint.applicationState, Type::NotSolved);
            // From far left on the axis (40, 40) is seen at nearly 0 degrees, from far right at
            // nearly 180. On the ray from (0, 0) to larger x the least is 45, so 44 fits only
            // without the half plane. Exchanging the points adds 180 to each direction.
            const auto fits = [&](float degrees) {
                return item->fitsInBounds(radians(degrees + 180 * isReversed));
            };
            EXPECT_TRUE(fits(46) && fits(179));
            EXPECT_FALSE(fits(-1) || fits(-90) || fits(181));
            EXPECT_EQ(fits(44), !isRay);
        }
    }
}

TEST(SlopeStep, TwoPointsOnOneLineGiveItsSlopeInTheDrawnSense) {
    // Both points lie on y = 4, so the slope is 0 or a half turn; the drawn -3 is 0.14 from the
    // half turn. The step leaves this alone while skipAlignedFix is set. Two solved points in one
    // place have no direction, which makes the second constraint NotApplied.
    const ItemPtr item = slope(-3);
    SlopeConstraintImpl constraint(item, pointOn(Intersection::createLine(0, 4)), held(point(9, 4)),
                                   1, 0, none);
    constraint.skipAlignedFix = true;
    EXPECT_FALSE(constraint.computeItemOut());
    constraint.skipAlignedFix = false;
    EXPECT_EQ(constraint.computeItemOut(), item);
    EXPECT_FLOAT_EQ(item->floatOut(), PI);

    SlopeConstraintImpl ofNothing(slope(0), held(point(1, 1)), held(point(1, 1)), 1, 0, none);
    EXPECT_FALSE(ofNothing.computeItemOut());
    EXPECT_EQ(ofNothing.applicationState, Type::NotApplied);
}

TEST(BoundedValueStep, TheKnownItemBoundsTheOther) {
    // First minus second has to stay from -0.2 to 0.3. If the first is 1, the second may be 0.7 to
    // 1.2, which takes 0.75 but not 1.25; if the second is 1, the first may be 0.8 to 1.3 and the
    // answers swap. Lengths 1 and 2 differ by -1 and break the rule.
    for (const bool isFirstKnown : {true, false}) {
        const ItemPtr known = held(length(1)), other = length(1);
        BoundedValueConstraintImpl bounds(isFirstKnown ? known : other,
                                          isFirstKnown ? other : known, -0.2f, 0.3f);
        EXPECT_FALSE(bounds.computeItemOut());
        EXPECT_EQ(bounds.applicationState, Type::Applied);
        EXPECT_EQ(other->fitsInBounds(0.75f), isFirstKnown);
        EXPECT_EQ(other->fitsInBounds(1.25f), !isFirstKnown);
    }
    BoundedValueConstraintImpl broken(held(length(1)), held(length(2)), -0.2f, 0.3f);
    broken.computeItemOut();
    EXPECT_EQ(broken.applicationState, Type::NotApplied);
}

TEST(AngleStep, TheDrawingTurnsBothArmsByAsMuchAlsoAroundAHalfTurn) {
    // First minus second has to equal the value, and each arm takes half the error: 96 - 2 is 4
    // too much for 90, so they go to 94 and 4. An orientation of -1 turns its arm by a half turn:
    // -112 reads as 68, and 68 - 4 = 64 becomes 66 - 6 = 60. From 178 to -179 it is 3 degrees, so
    // both meet at 179.5.
    const struct {
        float first, second;
        std::array<int, 2> orientations;
        float value, solvedFirst, solvedSecond;
    } cases[] = {{96, 2, {0, 0}, 90, 94, 4},
                 {178, -179, {0, 0}, 0, 179.5f, 179.5f},
                 {-112, 4, {-1, 0}, 60, -114, 6},
                 {68, -176, {0, -1}, 60, 66, -174}};
    for (const auto& c : cases) {
        const ItemPtr first = slope(radians(c.first)), second = slope(radians(c.second));
        AngleConstraintImpl angle(first, second, c.orientations.data(), radians(c.value), 1, 5,
                                  none);
        // The fix gives an output to the first arm only; the step then derives the second from it,
        // so the order of the two calls matters.
        EXPECT_TRUE(angle.fixItemFromInput());
        ASSERT_EQ(angle.computeItemOut(), second);
        EXPECT_NEAR(toDegrees(first->floatOut()), c.solvedFirst, 0.01);
        EXPECT_NEAR(toDegrees(second->floatOut()), c.solvedSecond, 0.01);
    }
}

TEST(AngleRatioStep, FindsAnArmFromAsFewOthersAsSharedLinesAllow) {
    // The letters tell which of the lines each arm lies on; capitals are solved as drawn.
    const struct {
        // A letter picks a line by its place in drawn, so a repeated letter puts the same item on
        // two arms. The rule is arm 0 - arm 1 = ratio * (arm 2 - arm 3), up to full turns, with a
        // half turn added to an arm whose orientation is -1.
        const char* arms;
        std::array<int, 4> orientations;
        float ratio;
        std::array<float, 4> drawn;
        // For AbbC with ratio 2, 90 - b = 2 * (b - 0) gives 30. For aBaC, a - 20 = 2 * (a - 40)
        // gives 60, but with ratio 1 the unknown drops out and nothing is found. Where halving
        // leaves two answers half a turn apart, such as 1 and -179, the one nearer to the drawing
        // is taken.
        std::optional<float> result;
    } cases[] = {
        {"ABcD", {0, 0, -1, 0}, 1, {50, 10, -30, 100}, -40},
        {"ABCd", {0, 0, 0, 0}, 2, {50, 10, 100, 70}, 80},
        {"aBCD", {0, 0, 0, 0}, 2, {45, 10, 100, 80}, 50},
        {"AbCD", {0, 0, 0, 0}, 1, {50, 25, 100, 80}, 30},
        {"AbCd", {0, 0, 0, 0}, 1, {50, 10, 100, 60}, {}},
        // A bisector, also through the half turn, and a line that cuts off a third.
        {"AbbC", {0, 0, 0, 0}, 1, {20, -15, -60}, -20},
        {"AbbC", {0, 0, 0, 0}, 1, {-150, 175, 130}, 170},
        {"AbbC", {0, 0, 0, 0}, 2, {90, 25, 0}, 30},
        // Nested angles.
        {"aBaC", {0, 0, 0, 0}, 2, {55, 20, 40}, 60},
        {"aBaC", {0, 0, -1, 0}, 1, {55, 20, 40}, {}},
        {"aBaC", {0, 0, -1, 0}, 2, {55, 20, -140}, 60},
        // The base of a triangle, drawn from right to left and solved beyond the half turn.
        {"AbbC", {0, -1, 0, 0}, 1, {61, 179.5f, 121}, -179},
        // Neighbours at a crossing.
        {"Abba", {0, 0, -1, 0}, 1, {91, 179}, -179}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        BridgedDrawing drawing;
        // Rows with fewer than four directions are filled up with 0 by the array, which only adds
        // lines that no letter names.
        for (const float direction : c.drawn)
            drawing.lineAt({300, 300}, direction);
        ItemList arms;
        for (const char letter : std::string(c.arms)) {
            const ItemPtr item = drawing.bridges[std::tolower(letter) - 'a']->slope;
            arms.append(std::isupper(letter) ? held(item) : item);
        }
        AngleRatioConstraintImpl constraint(arms[0], arms[1], arms[2], arms[3],
                                            c.orientations.data(), c.ratio, 1, 5,
                                            Type::AngleEquality);
        const ItemPtr set = constraint.computeItemOut();
        ASSERT_EQ(set != nullptr, c.result.has_value());
        EXPECT_NEAR(set ? toDegrees(set->floatOut()) : 0, c.result.value_or(0), 0.01);
        EXPECT_EQ(constraint.applicationState, set ? Type::Applied : Type::NotSolved);
    }
}

TEST(ConstraintStep, AMissingItemIsReportedAndChangesNothing) {
    const int orientations[4] = {};
    const ItemPtr a = held(point(0, 0)), b = held(point(3, 4)), value = held(slope(1));
    // The place is searched for as text in the log, number included where a row gives one, so the
    // two have to change together. The slope row has no null item but a slope where a point
    // belongs.
    const struct {
        Constraint constraint;
        const char* place;
    } cases[] = {
        {Constraint::make<LengthConstraintImpl>(nullptr, a, b, 1, 0, none),
         "lengthconstraintimpl(41)"},
        {Constraint::make<LengthRatioConstraintImpl>(length(1), nullptr, 1, 1, 0,
                                                     Type::LengthEquality),
         "lengthratioconstraintimpl(214)"},
        {Constraint::make<LengthSumConstraintImpl>(nullptr, a, b, a, 1, 0),
         "lengthsumconstraintimpl(41)"},
        {Constraint::make<ProjectionConstraintImpl>(length(1), value, a, nullptr, 1, 0),
         "projectionconstraintimpl(48)"},
        {Constraint::make<SlopeConstraintImpl>(value, value, b, 1, 0, Type::AngleAttraction),
         "slopeconstraintimpl(78)"},
        {Constraint::make<AngleConstraintImpl>(value, nullptr, 0, 1, 0, Type::Parallelism),
         "angleconstraintimpl("},
        {Constraint::make<AngleRatioConstraintImpl>(value, value, value, nullptr, orientations, 1,
                                                    1, 0, Type::AngleEquality),
         "angleratioconstraintimpl(220)"},
        {Constraint::make<JunctionConstraintImpl>(nullptr, a, 1, 0, Type::Connection),
         "junctionconstraintimpl(42)"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.place);
        const CollectedLog log;
        EXPECT_FALSE(c.constraint->computeItemOut());
        EXPECT_FALSE(c.constraint->fixItemFromInput());
        EXPECT_TRUE(c.constraint->buildConstraintRepresentation({}, nullptr).isEmpty());
        // A missing item says nothing against the constraint, so it is reported but the state does
        // not become NotApplied.
        EXPECT_EQ(c.constraint->applicationState, Type::NotSolved);
        EXPECT_NE(log.text().find("bug detected: invalid item"), std::string::npos);
        EXPECT_NE(log.text().find(c.place), std::string::npos);
    }
}

TEST(ConstraintStep, OneThatHasNothingToDoAllocatesNothing) {
    BridgedDrawing drawing;
    drawing.line({0, 0}, {100, 2});
    drawing.line({101, 0}, {101, 98});
    drawing.ellipse({300, 300}, 100, 50, 0, 0, 90);
    drawing.detect({Type::PointJunction, Type::Horizontal, Type::LengthEquality});
    drawing.addInternalConstraints();
    // Both ends of the junction get the same locus, so neither has one to pass to the other. No
    // item here is solved, which leaves the other constraints idle too.
    for (const ItemPtr& end : {endOf(drawing.bridges[0]), beginOf(drawing.bridges[1])})
        end->trySetIntersection(Intersection::createLine(0, 1), "");
    // Everything that may allocate, the loci included, is set up before this reading. Only the
    // steps run between the two readings; a check inside the loop could add bytes of its own.
    const std::size_t before = allocatedBytes();
    for (const Constraint& constraint : drawing.constraints)
        constraint->computeItemOut();
    EXPECT_EQ(allocatedBytes(), before);
}

}  // namespace
}  // namespace constrainttest
