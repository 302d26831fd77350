/*
 * Checks how the points, lengths and slopes of a bridge take on values. Each item starts from a
 * drawn input, collects loci, bounds or proposed values, and has an output once these settle it. A
 * proposal that contradicts what is already held returns false and must change nothing, which some
 * tests verify by comparing printed() before and after. Points choose among possible crossings by
 * half planes, by the bounds of their line and by nearness to a reference or to the drawing. The
 * later tests cover backup and restore, sorting, matching, lookup through constraints and the
 * exact trace texts.
 */
#include <gtest/gtest.h>

#include "sketch/constraints/constraint.h"
#include "support/collectedlog.h"
#include "support/sketch/figures.h"

namespace kx {
namespace {

using namespace support::figures;
using nivu::Point;
using nivu::geom::halfPI;
using nivu::geom::PI;
using Locus = Intersection;

class SketchItems : public testing::Test {
protected:
    // Has no bridge, so no length or slope can limit it; it is governed by its loci, half planes
    // and reference alone.
    static ItemPtr freePoint(const Point& drawn) {
        return std::make_shared<SketchPoint>(nullptr, SketchPoint::Internal, drawn, 0);
    }

    /// All that shows of an item.
    template <class T>
    static std::string printed(const T& value) {
        // The log has to exist before the value is streamed, since it collects what is written
        // during its life. The resulting text doubles as a snapshot of an item's state.
        const support::CollectedLog log(nivu::Log::Constraints);
        InkDebug(nivu::Log::Constraints) << value;
        return log.text();
    }

    // Radius 50 and height 30 give a half chord of sqrt(2500 - 900) = 40, so expected positions
    // are whole numbers.
    const Locus ring = Locus::createCircle(0, 0, 50);
    const Locus level = Locus::createLine(0, 30);  // crosses the ring at x = 40 and x = -40

private:
    Precision pinned;
};

// The variable arguments let a coordinate pair pass without its own parentheses. The item
// expression is evaluated more than once, so it must give an equivalent item each time.
// hasOutput() is asked first because reading a missing output is itself reported to the log.
#define EXPECT_AT(item, ...)                                                                \
    EXPECT_TRUE((item)->hasOutput() && isSamePoint((item)->pointOut(), Point(__VA_ARGS__))) \
        << printed(item)

// One locus leaves the point open. With the second there are two candidates, and the one nearer to
// the drawn x = -5 wins. A third locus, the upright line x = 40, overrules that choice, since only
// (40, 30) lies on all three. Each accepted locus adds one to the weight.
TEST_F(SketchItems, APointLandsOnTheCrossingThatSidesAndReferenceAllow) {
    const ItemPtr nearest = freePoint({-5, 0});
    EXPECT_TRUE(nearest->trySetIntersection(ring, ""));
    EXPECT_FALSE(nearest->hasOutput());
    EXPECT_TRUE(nearest->trySetIntersection(level, ""));
    EXPECT_AT(nearest, -40, 30);
    EXPECT_TRUE(nearest->trySetIntersection(Locus::createLine(halfPI, -40), ""));
    EXPECT_AT(nearest, 40, 30);
    EXPECT_EQ(nearest->weight(), 3);

    const ItemPtr sided = freePoint({-5, 0});
    // The half plane x >= 0 arrives with the first locus and must still hold when the second one
    // produces the crossings.
    sided->trySetIntersection(level, HalfPlane(0, 0), "");
    sided->trySetIntersection(ring, "");
    EXPECT_AT(sided, 40, 30);

    const ItemPtr referred = freePoint({-5, 0});
    // The reference replaces the drawn position in the choice: x = 9 is nearer to 40 than to -40.
    referred->asPoint()->trySetIntersection(ring, Point(9, 0), "");
    referred->trySetIntersection(level, "");
    EXPECT_AT(referred, 40, 30);
}

TEST_F(SketchItems, TheEndOfALineKeepsTheLinesBounds) {
    const auto endOn = [&](const Locus& second, const auto& bound) {
        const BridgePtr bridge = bridgeOf(line({-30, 30}, {-45, 30}));
        // The begin needs an output at (-30, 30) first, because lengths and slopes of the
        // candidates for the end are measured from it.
        bridge->point(SketchPoint::Begin, 0)->setOutFromIn();
        bound(*bridge);
        const ItemPtr end = bridge->point(SketchPoint::End, 0);
        end->trySetIntersection(level, "");
        return end->trySetIntersection(second, "") ? std::round(end->pointOut().x()) : farAway;
    };
    // The candidates lie 10 to the left and 70 to the right of the begin. Bounds of 20 to 100
    // exclude the nearer one, and a slope within one radian of zero excludes leftward. Bounds of
    // 20 to 60 exclude both, so the locus is refused and farAway comes back.
    EXPECT_EQ(endOn(ring, [](ItemBridge&) {}), -40);
    EXPECT_EQ(endOn(ring, [](ItemBridge& b) { b.length->setBounds(20, 100); }), 40);
    EXPECT_EQ(endOn(ring, [](ItemBridge& b) { b.slope->setBounds(-1, 1); }), 40);
    EXPECT_EQ(endOn(ring, [](ItemBridge& b) { b.length->setBounds(20, 60); }), farAway);
    // This upright line is x = -30, so the end would fall on the begin.
    EXPECT_EQ(endOn(Locus::createLine(halfPI, 30), [](ItemBridge&) {}), farAway)
        << "no length left";
}

TEST_F(SketchItems, ARefusalLeavesAPointAsItWas) {
    const ItemPtr item = freePoint({-5, 0});
    SketchPoint& point = *item->asPoint();
    EXPECT_FALSE(point.trySetIntersection(Locus::createCircle(0, 0, NAN), ""));
    EXPECT_FALSE(point.trySetIntersection(Locus::createLine({0, 0}, {NAN, 1}), ""));
    EXPECT_FALSE(point.trySetIntersection(Locus::createLineThrough({0, 0}, INFINITY), ""));
    ASSERT_TRUE(point.trySetIntersection(level, HalfPlane(0, -45), ""));
    const std::string before = printed(item);

    // The refusals have different causes: y = 31 never meets y = 30, both crossings with the ring
    // at x = 40 and -40 lie outside x >= 45, x <= -60 contradicts the x >= -45 already held, and
    // NAN is no side.
    EXPECT_FALSE(point.trySetIntersection(Locus::createLine(0, 31), Point(99, 0), ""));
    EXPECT_FALSE(point.trySetIntersection(ring, HalfPlane(0, 45), Point(99, 0), ""));
    EXPECT_FALSE(point.trySetIntersection(level, HalfPlane(PI, 60), ""));
    EXPECT_FALSE(point.trySetIntersection(level, HalfPlane(0, NAN), ""));
    // A line this close counts as the one already held. It is accepted but adds nothing, neither
    // weight nor its reference.
    EXPECT_TRUE(point.trySetIntersection(Locus::createLine(0, 30.01f), Point(99, 0), ""));
    EXPECT_EQ(printed(item), before);
    // A leftover reference at x = 99 would now pull the point to 40, whether or not it shows in
    // the printed text.
    point.trySetIntersection(ring, "");
    EXPECT_AT(item, -40, 30) << "a reference stayed";
}

TEST_F(SketchItems, APointFixesItselfFromTheDrawingOneLocusACall) {
    // Supplies one locus, with or without a side, and lets the drawing decide the rest. On a line
    // the drawn point is projected, then pushed to the border if it lies outside: 7 becomes 20 for
    // x >= 20. On the ring, (-6, 8) is 10 from the centre and is stretched five times.
    const auto fixed = [](const Point& drawn, const auto&... given) {
        const ItemPtr point = freePoint(drawn);
        point->trySetIntersection(given..., "");
        point->trySetFromInput("");
        return point;
    };
    EXPECT_AT(fixed({7, 3}, level), 7, 30);
    EXPECT_AT(fixed({7, 3}, level, HalfPlane(0, 20)), 20, 30);
    EXPECT_AT(fixed({-6, 8}, ring), -30, 40);
    // At x = 900 a tilt of 0.003 amounts to 2.7 in height. Levelling the line without recomputing
    // its offset from the given point would move the result by that much.
    EXPECT_AT(fixed({900, 700}, Locus::createLineThrough({900, 700}, 0.003f)), 900, 700);

    const ItemPtr free = freePoint({7, 3});
    // Without any locus each call fixes one coordinate, here x = 7 first, so there is no output
    // yet and a second call is needed. A third has nothing left to fix and returns false.
    EXPECT_TRUE(free->trySetFromInput(""));
    EXPECT_FALSE(free->hasOutput());
    float x = 0, y = 0;
    EXPECT_FALSE(free->asPoint()->hasRotatedCoord(0, x, y));
    // In axes turned by -halfPI the known x = 7 reads as y = 7, while the other coordinate is
    // still open and is returned as farAway.
    EXPECT_TRUE(free->asPoint()->hasRotatedCoord(-halfPI, x, y));
    EXPECT_EQ(Point(x, y), Point(farAway, 7));
    EXPECT_TRUE(free->trySetFromInput(""));
    EXPECT_AT(free, 7, 3);
    EXPECT_FALSE(free->trySetFromInput(""));
    EXPECT_TRUE(free->asPoint()->hasRotatedCoord(halfPI, x, y));
    EXPECT_EQ(Point(x, y), Point(3, -7));
}

// The last argument counts matching sides from zero. The slanted side at 1 radian is passed over,
// so index 1 gives the third side added and index 2 finds none.
TEST_F(SketchItems, OnlySidesSquareToALineBoundIt) {
    SketchPoint point(nullptr, SketchPoint::Internal, {}, 0);
    for (const HalfPlane& side : {HalfPlane(0, -9), HalfPlane(1, 0), HalfPlane(PI, -9)})
        point.trySetIntersection(level, side, "");
    HalfPlane found;
    EXPECT_TRUE(point.hasHalfPlaneForIntersection(level, found, 1));
    EXPECT_TRUE(found == HalfPlane(PI, -9));
    EXPECT_FALSE(point.hasHalfPlaneForIntersection(level, found, 2));
    EXPECT_FALSE(point.hasHalfPlaneForIntersection(ring, found, 0));
}

TEST_F(SketchItems, RestoringUndoesATrial) {
    const BridgePtr bridge = bridgeOf(line({0, 0}, {10, 0}));
    const ItemPtr inner = addInternalPoint(bridge, {5, 0});
    inner->trySetIntersection(Locus::createLine(0, 0), "");
    const std::string before = printed(bridge);
    // Restoring before this backup must leave the items as they are, since the snapshot above was
    // taken earlier and is compared at the end.
    for (const ItemPtr& item : bridge->items()) {
        item->restore();
        item->backup();
    }
    // The trial touches everything that has to come back: it asks the inner point to lie at (12,
    // 0), beyond the drawn end at x = 10, bounds and sets the length, weights the slope and
    // rewrites inputs from outputs.
    inner->trySetIntersection(Locus::createLine(halfPI, -12), HalfPlane(0, 0), "");
    bridge->length->setBounds(1, 20);
    bridge->length->trySetFloat(12, "");
    bridge->slope->addTemporaryWeight(1);
    solveRest(bridge);
    bridge->correctExtremities();
    bridge->setInFromOut();
    // Proves that the trial really changed the inner point's role; otherwise restoring would have
    // nothing to undo.
    ASSERT_EQ(inner->asPoint()->position(), SketchPoint::End);

    for (const ItemPtr& item : bridge->items())
        item->restore();
    EXPECT_EQ(printed(bridge), before);
    // The trial's upper bound of 20 must be gone as well.
    EXPECT_TRUE(bridge->length->fitsInBounds(30));
    EXPECT_EQ(bridge->slope->weight(), 0);
}

TEST_F(SketchItems, ALengthIsSetOnceAndWithinItsBounds) {
    Length length(nullptr, 10);
    for (const float senseless : {-1.0f, NAN, INFINITY})
        EXPECT_FALSE(length.trySetFloat(senseless, "")) << senseless;
    // An empty range is refused and leaves the length unbounded.
    EXPECT_FALSE(length.setBounds(5, 5));
    EXPECT_FALSE(length.setBounds(NAN, 5));
    EXPECT_FALSE(length.bounded);
    EXPECT_TRUE(length.setBounds(5, 50));
    // Accepted bounds are intersected, giving 10 to 50. The ends themselves are excluded, so both
    // the input of 10 and the value 50 are refused below.
    EXPECT_TRUE(length.setBounds(10, 100));
    EXPECT_FALSE(length.setBounds(60, 70));
    EXPECT_FALSE(length.trySetFromInput(""));
    EXPECT_FALSE(length.trySetFloat(50, ""));
    EXPECT_TRUE(length.trySetFloat(30, ""));
    // Proposing nearly the same value again succeeds without replacing the first: 30.02 agrees
    // with 30, 30.04 does not.
    EXPECT_TRUE(length.trySetFloat(30.02f, ""));
    EXPECT_FALSE(length.trySetFloat(30.04f, ""));
    // The range overlaps 10 to 50 but would exclude the value already set. That 20 still fits
    // shows the old bounds were kept.
    EXPECT_FALSE(length.setBounds(40, 80));
    EXPECT_TRUE(length.fitsInBounds(20));
    EXPECT_EQ(length.floatOut(), 30);

    Length given(nullptr, 10);
    given.singleValued = true;
    // A single-valued item accepts nothing but its input, within the precision.
    EXPECT_FALSE(given.trySetFloat(10.5f, ""));
    EXPECT_TRUE(given.trySetFloat(10.01f, ""));
    EXPECT_FALSE(given.trySetFromInput(""));
}

TEST_F(SketchItems, ASlopeIsADirection) {
    Slope slope(nullptr, 1.5f * PI);
    EXPECT_NEAR(slope.floatIn(), -halfPI, 1e-6);
    EXPECT_FALSE(slope.trySetFloat(NAN, ""));
    // Both signs of the half turn are one direction and are stored as PI. Unlike the angle of a
    // line locus, a slope distinguishes opposite directions, so 0 is refused.
    EXPECT_TRUE(slope.trySetFloat(-PI, ""));
    EXPECT_TRUE(slope.trySetFloat(-PI + 0.001f, ""));
    EXPECT_FALSE(slope.trySetFloat(0, ""));
    EXPECT_FALSE(slope.setBounds(-1, 1));
    EXPECT_EQ(slope.floatOut(), PI);
}

// A range runs upwards from its first angle to its second, so 170 to -170 is the 20 degrees around
// the half turn. It shares nothing with -160 to 160, which runs through zero. When narrowing
// fails, the first range stays.
TEST_F(SketchItems, TheBoundsOfASlopeNarrowAlsoThroughTheHalfTurn) {
    const struct {
        float first[2], second[2];
        bool taken;
        float left[2];
    } cases[] = {{{-30, 30}, {10, 60}, true, {10, 30}},
                 {{10, 30}, {40, 50}, false, {10, 30}},
                 {{170, -170}, {175, -100}, true, {175, -170}},
                 {{170, -170}, {-175, -100}, true, {-175, -170}},
                 {{-175, -100}, {170, -170}, true, {-175, -170}},
                 {{170, -170}, {-160, 160}, false, {170, -170}},
                 {{-30, 30}, {10, 10}, false, {-30, 30}}};
    for (const auto& c : cases) {
        SCOPED_TRACE(&c - cases);
        Slope slope(nullptr, 0);
        slope.setBounds(c.first[0] * degree, c.first[1] * degree);
        EXPECT_EQ(slope.setBounds(c.second[0] * degree, c.second[1] * degree), c.taken);
        // Probes one degree to each side of both ends: a step up from the lower end or down from
        // the upper end has to fit, the others not.
        for (const float step : {-1.0f, 1.0f}) {
            EXPECT_EQ(slope.fitsInBounds((c.left[0] + step) * degree), step > 0);
            EXPECT_EQ(slope.fitsInBounds((c.left[1] + step) * degree), step < 0);
        }
    }
}

TEST_F(SketchItems, SingleValuedItemsGoFirstThenUnsolvedThenHeavyOnes) {
    ItemList items;
    for (int i = 0; i < 4; ++i)
        items.append(std::make_shared<Length>(nullptr, 1.0f));
    // Items 0 and 3 are solved, but 3 is single-valued and leads regardless. Items 1 and 2 are
    // unsolved, so the temporary weight decides between them.
    items[0]->setOutFromIn();
    items[2]->addTemporaryWeight(Item::PriorityWeight);
    items[3]->setOutFromIn();
    items[3]->singleValued = true;
    EXPECT_EQ(items.sort(Item::hasPriority), (ItemList{items[3], items[2], items[1], items[0]}));
    // Resetting removes only the temporary weight; what addWeight() gave remains and now decides.
    items[1]->addWeight(Item::JunctionWeight);
    items[1]->resetTemporaryWeight();
    items[2]->resetTemporaryWeight();
    EXPECT_TRUE(Item::hasPriority(items[1], items[2]));
}

// Equal values are not enough. The twin has the same drawing on another bridge, the slope and a
// length of 0 agree in number but not in kind, and an internal point on the begin is still not the
// begin.
TEST_F(SketchItems, ItemsMatchByKindBridgeAndDrawing) {
    const BridgePtr bridge = bridgeOf(line({0, 0}, {12, 0})),
                    twin = bridgeOf(line({0, 0}, {12, 0}));
    EXPECT_TRUE(bridge->length->matches(Length(bridge, 12.01f)));
    EXPECT_FALSE(bridge->length->matches(Length(bridge, 6)));
    EXPECT_FALSE(bridge->length->matches(twin->length));
    EXPECT_FALSE(bridge->slope->matches(Length(bridge, 0)));
    EXPECT_TRUE(bridge->pointItems[0]->matches(SketchPoint(bridge, SketchPoint::Begin, {0, 0}, 0)));
    EXPECT_FALSE(bridge->pointItems[0]->matches(addInternalPoint(bridge, {0, 0})));
}

TEST_F(SketchItems, LengthsAndTheirPointsAreFoundThroughConstraints) {
    const BridgePtr bridge = bridgeOf(line({0, 0}, {12, 0}));
    const ItemPtr inner = addInternalPoint(bridge, {5, 0});
    const ItemPtr begin = bridge->pointItems[0], end = bridge->pointItems[1];
    const ConstraintList constraints = Constraint::createInternalBridgeConstraints(bridge);
    ItemPtr first, second, length;
    EXPECT_TRUE(Length::findPointsForLength(constraints, bridge->length, first, second));
    EXPECT_EQ((ItemList{first, second}), (ItemList{begin, end}));
    // The points may be given in either order. The inner point adds further constraints to the
    // list, yet the whole length must be found from the two ends.
    EXPECT_TRUE(Length::findLengthForPoints(constraints, end, begin, length));
    EXPECT_EQ(length, bridge->length);
    EXPECT_FALSE(Length::findLengthForPoints(constraints, end, freePoint({}), length));
    EXPECT_FALSE(Length::findPointsForLength(constraints, bridge->slope, first, second));
}

TEST_F(SketchItems, TracesTellWhatBecameOfEachProposal) {
    // The bridge number 3 and the point's index, counted from zero, form the name p03i1. A label
    // takes the place of the number, as in sHo.
    const BridgePtr bridge = bridgeOf(itemOf(line({0, 0}, {35, 0})), 3);
    addInternalPoint(bridge, {1, 0});
    const ItemPtr point = addInternalPoint(bridge, {2, 0});
    point->id = bridge->slope->id = 42;
    EXPECT_EQ(Length(bridge, 1).drawId(false), "l03s");
    bridge->slope->label = "Ho";

    // Started after the setup, so that the items' creation leaves no entries.
    const support::CollectedLog log(nivu::Log::Constraints);
    point->trySetIntersection(level, HalfPlane(0, 0), "why");
    bridge->slope->setBounds(0, halfPI);
    bridge->slope->trySetFloat(PI, "why");
    // The whole text is compared, including padding and trailing blanks. Angles are traced in
    // degrees: the refused PI appears as 180.0 against bounds of 0 to 90.
    EXPECT_EQ(log.text(),
              "Point item   p03i1 (#0042) Line  inter  (s=0.00 o=30.0) set from why \n"
              "Point item   p03i1 (#0042) intrn  in=(2.0, 0.0) out=none inters=line 1 halfPlanes "
              "has changed \n"
              "Slope item   sHo   (#0042) in=0.0 out=none bounded: min= 0.0 max= 90.0 \n"
              "Slope item   sHo   (#0042) set value REJECTED from why \n"
              "Slope item   sHo   (#0042) in=0.0 out=none bounded: 180.0 do not fit in bounds \n");
}

// Each wrong request returns a neutral value (0, nowhere or false) instead of stopping the
// program, and adds one entry to the log, hence three in the end.
TEST_F(SketchItems, AskingForWhatAnItemLacksIsReported) {
    const support::CollectedLog log;
    const ItemPtr point = freePoint({1, 2});
    EXPECT_EQ(point->floatIn(), 0);
    EXPECT_EQ(log.text(), "\nbug detected: no float input at src/im/sketch/item(104)\n");
    EXPECT_EQ(point->pointOut(), nowhere);
    EXPECT_FALSE(Length(nullptr, 1).trySetIntersection(ring, ""));
    EXPECT_EQ(log.entries().size(), 3u);
}

}  // namespace
}  // namespace kx
