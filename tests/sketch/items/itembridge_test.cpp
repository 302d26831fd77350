/*
 * Draws lines, arcs, ellipses and raw strokes, turns them into item bridges, moves or cuts or
 * merges the solved items, and writes the result back as ink to compare with what was expected.
 * Figures mostly enter through bridgeOf or joined, and leave through written, which solves,
 * corrects the extremities and then updates the primitives, in that order. The ink is then
 * compared as a short text made by summary, so one string shows order, extent, arrow heads and
 * labels together. Exhaustive loops and random rounds cover the combinations that the tables of
 * cases leave out.
 */
#include "sketch/items/itembridge.h"

#include <gtest/gtest.h>

#include "ink/tree/segment.h"
#include "sketch/constraints/constraint.h"
#include "sketch/constraints/junctionconstraintimpl.h"
#include "sketch/parameters/geometryuserparams.h"
#include "support/allocations.h"
#include "support/collectedlog.h"
#include "support/sketch/figures.h"

namespace kx {
namespace {

using namespace support::figures;
using geometry::GeometryUserParams;
using nivu::Point;
using nivu::geom::PI;
using nivu::geom::twoPI;
using Record = nivu::SharedPtr<nivu::Data>;
using Ink = nivu::List<InkItem>;

// Probe points are chosen relative to this centre: (400, 330) lies 30 from it and (430, 260) lies
// 50 from it, as a 3-4-5 triangle.
constexpr Point center(400, 300);

// The listener is handed to items by pointer, so it lives in the fixture, which outlasts the items
// and bridges local to a test body.
class SketchBridges : public testing::Test {
protected:
    // Takes the item by value, so the caller's copy keeps its own user params. The width matters
    // to joining: collinear pieces of widths 3 and 5 stay apart, while equal widths become one
    // line.
    InkItem onPage(InkItem item, long pageId, float width = 3) {
        nivu::ParameterizedBrush brush;
        brush.setWidth(width);
        item.setUserParams(std::make_shared<GeometryUserParams>(brush, pageId), &listener);
        return item;
    }

    geometry::GeometryUserParamsListener listener;

private:
    Precision pinned;
};

// Needs an item that has user params. The cast is to a reference, so params of another type throw
// std::bad_cast instead of giving a wrong id. A piece without a page object of its own reports -1.
long pageIdOf(const InkItem& item) {
    return dynamic_cast<GeometryUserParams&>(*item.userParams()).getItemID();
}

LineData arrow(const Point& from, const Point& to, const char* label = "") {
    LineData data = line(from, to, label);
    data.setP2ArrowHead(true);
    return data;
}

/// Sorts and joins primitives that are to make one bridge.
BridgePtr joined(const Ink& items) {
    // An info keeps the position of its item in the given list as its index. Sorting shuffles the
    // infos, and that index is the way back to the right ink item.
    nivu::List<ItemBridge::PrimitiveInfo> infos;
    for (const InkItem& item : items)
        infos.append(ItemBridge::createPrimitiveInfo(item, infos.size()));
    infos = infos.sort(ItemBridge::primitiveInfoMergingOrder);
    // The bridge grows from the first primitive in merging order, which need not be items[0]. The
    // list must hold at least one item, since infos[0] is read without a check.
    const BridgePtr bridge = bridgeOf(items[infos[0].index], infos[0].index);
    for (int i = 1; i < infos.size(); ++i) {
        const InkItem& item = items[infos[i].index];
        // Two answers must agree here: canMerge compares neighbouring infos, while addPrimitive
        // tests the item against the bridge built so far. These are EXPECTs because an ASSERT
        // cannot be used in a function that returns a value.
        EXPECT_TRUE(ItemBridge::canMerge(infos[i - 1], infos[i])) << i;
        EXPECT_TRUE(bridge->addPrimitive(item, item.typeParams(), infos[i].index)) << i;
    }
    return bridge;
}

// Points that a test has placed beforehand keep their positions; solveRest deals with what is
// left. The given constraints can hold a cut open that would otherwise vanish, as a junction does
// at the end of a branch line.
Ink written(const BridgePtr& bridge, const ConstraintList& constraints = {}) {
    solveRest(bridge);
    bridge->correctExtremities();
    bridge->updatePrimitives(constraints);
    return bridge->inkItems;
}

/// Lines by their x, "0<-50:a" with an arrow head and a label; arcs in degrees, "90+45:a".
std::string summary(const Ink& ink) {
    std::string text;
    // Rounding to whole numbers hides small solver noise, so a cut at 99.99 reads as 100. Finer
    // demands need a check of their own.
    const auto number = [](float value) { return std::to_string(std::lround(value)); };
    for (const InkItem& item : ink) {
        text += text.empty() ? "" : " ";
        if (item.is(InkItem::Line)) {
            const LineData& data = recordOf<LineData>(item);
            // The head at p1 contributes "<-" and the head at p2 ">", so a line with both reads
            // "0<->100". Negative ends keep their sign, so -20 to -10 reads "-20--10".
            text += number(data.p1().x()) + (data.p1HasArrowHead() ? "<-" : "-") +
                    (data.p2HasArrowHead() ? ">" : "") + number(data.p2().x());
        } else {
            const ArcData& data = recordOf<ArcData>(item);
            // A negative sweep brings its own minus sign, so a sign is added for the others only:
            // start 60 with sweep -30 gives "60-30".
            text += number(data.startAngle() / degree) + (data.sweepAngle() < 0 ? "" : "+") +
                    number(data.sweepAngle() / degree);
        }
        const nivu::String& label = recordOf<nivu::PrimitiveData>(item).label;
        text += label.isEmpty() ? "" : ":" + label.string();
    }
    return text;
}

// At the default radius of 100, one degree is about 1.75 units along the arc.
ArcData arc(float startDegrees, float sweepDegrees, const char* label = "", float radius = 100) {
    return circle(center, radius, startDegrees * degree, sweepDegrees * degree, label);
}

// Both bridges are solved first, because unsolved ones give no merged bridge. With these
// tolerances radii of 100 and 105 still unite and 90 and 105 do not, and a gap of 3 degrees
// between two arcs is bridged.
BridgePtr merged(const BridgePtr& a, const BridgePtr& b) {
    return ItemBridge::createMergedItemBridge(solved(a), solved(b), 10, 5 * degree);
}

/// How far the points of a path lie from another polyline, at the most.
float strayOf(const nivu::Path& path, const nivu::Path& from) {
    // Measures one way only: a path that covers just half of the other still strays by 0. Callers
    // who want two outlines to agree must ask in both directions. The other polyline needs at
    // least one element.
    float stray = 0;
    for (const Point& point : path.points()) {
        float least = pointDistance(point, from.elementAt(0));
        for (int i = 1; i < from.elementCount(); ++i)
            least = std::min(
                least, pointDistance(point, nearestPointOfSegment(point, from.elementAt(i - 1),
                                                                  from.elementAt(i))));
        stray = std::max(stray, least);
    }
    return stray;
}

// The figures mix both senses of rotation, full turns, slight curves, equal radii and a second
// radius larger than the first, so that a mistake in normalising angles or axes shows up as a
// moved outline.
TEST_F(SketchBridges, EveryFigureComesBackAsItWasRoundAfterRound) {
    DotData dot;
    dot.setPosition({7, 9});
    const Record figures[] = {dot.shared(),
                              line({900, 700}, {100, 50}).shared(),
                              arrow({10, 20}, {300, 20}).shared(),
                              circle(center, 120).shared(),
                              circle(center, 120, 1, -twoPI).shared(),
                              circle(center, 290, 2.5f, 5).shared(),
                              circle(center, 120, -2.5f, -2).shared(),
                              circle({500, 1300}, 1000, -1.6f, 0.08f).shared(),
                              ellipse(center, 120, 120, 1, 0.5f, 2).shared(),
                              ellipse(center, 200, 80, 2.5f).shared(),
                              ellipse(center, 200, 80, -0.4f, 0.01f, PI).shared(),
                              ellipse(center, 200, 80, 3, 2, -4).shared(),
                              ellipse(center, 80, 200, 0.3f, 1, 2).shared()};
    for (const Record& figure : figures) {
        // The stroke variant has the same path but no record of its own, so the given record must
        // supply the figure. Its start is 100 earlier than its end, which is the duration expected
        // below.
        for (const bool asStroke : {false, true}) {
            SCOPED_TRACE(testing::Message() << &figure - figures << " as a stroke: " << asStroke);
            const InkItem drawn = itemOf(dynamic_cast<nivu::PrimitiveData&>(*figure));
            // The label is on the given record alone.
            Record given = dynamic_cast<nivu::PrimitiveData&>(*figure).shared();
            dynamic_cast<nivu::PrimitiveData&>(*given).label = "a";
            InkItem item = drawn;
            if (asStroke)
                item = InkItem::createStroke(drawn.path(), drawn.timeStamp().shifted(-100),
                                             drawn.timeStamp());
            // The written item and the selected candidate's record feed the next round, so errors
            // add up. The limits below therefore hold for the drift of 20 rounds together, not for
            // a single one.
            for (int round = 0; round < 20; ++round) {
                const BridgePtr bridge = ItemBridge::createItemBridge(item, given, 1);
                ASSERT_EQ(written(bridge).size(), 1);
                item = bridge->inkItems[0];
                ASSERT_EQ(bridge->segmentAt(0).inkRange(), InkRange(item));
                given = bridge->segmentAt(0).selectedCandidate().typeParams();
            }
            EXPECT_EQ(item.type(), drawn.type());
            EXPECT_EQ(recordOf<nivu::PrimitiveData>(item).label, "a");
            EXPECT_EQ(item.timeStamp(), drawn.timeStamp());
            EXPECT_EQ(item.duration(), 100u);
            const bool isClosed = drawn.is(InkItem::Arc) && recordOf<ArcData>(drawn).isClosed();
            // Closed outlines may be sampled from another start.
            const float allowed = isClosed ? 0.3f : 0.03f;
            // Asking both ways catches an outline that became shorter as well as one that grew.
            // The end point is compared separately for open figures, since a reversed path would
            // pass both distance checks.
            EXPECT_LT(strayOf(item.path(), drawn.path()), allowed);
            EXPECT_LT(strayOf(drawn.path(), item.path()), allowed);
            EXPECT_TRUE(isClosed ||
                        isSamePoint(item.path().lastElement(), drawn.path().lastElement()));
        }
    }
}

TEST_F(SketchBridges, EachKindHasItsItemsAndItsDistances) {
    const struct {
        BridgePtr bridge;
        const char* items;
        float length;
        Point probe;
        float distance;
    } cases[] = {
        {bridgeOf(line({0, 0}, {6, 8})), "p01b p01e s01 l01 ", 10, {9, 12}, 5},
        {bridgeOf(arc(0, 360)), "p01c l01 ", 100, {400, 330}, 70},
        {bridgeOf(arc(0, -90)), "p01b p01e p01c l01 ", 100, {430, 260}, 50},
        {bridgeOf(arc(0, 270)), "p01b p01e p01c l01 ", 100, {430, 260}, farAway},
        {bridgeOf(ellipse(center, 50, 30, 0)), "p01f p01f s01 l01 ", 100, {460, 300}, 10},
        {bridgeOf(ellipse(center, 50, 30, 0, -1, 2)),
         "p01b p01e p01f p01f s01 l01 ",
         100,
         {460, 300},
         10},
    };
    // The numbers can be checked by hand. From (0, 0) to (6, 8) is 10, and (9, 12) is 15 from the
    // origin, so 5 beyond the end. For circular arcs the length is the radius, 100, and for
    // ellipses twice the larger one, 2 * 50. The probe (430, 260) lies at about -53 degrees, which
    // a sweep of 0 to -90 covers and one of 0 to 270 leaves out, hence farAway.
    for (const auto& c : cases) {
        std::string items;
        for (const ItemPtr& item : c.bridge->items())
            items += item->drawId(false).string() + " ";
        EXPECT_EQ(items, c.items);
        EXPECT_EQ(c.bridge->length->floatIn(), c.length) << c.items;
        EXPECT_FLOAT_EQ(c.bridge->distanceToInputBridge(c.probe), c.distance) << c.items;
        // The output distance is asked of a solved bridge, and where isArc() holds it is farAway
        // even though the same probe has a finite input distance.
        EXPECT_FLOAT_EQ(solved(c.bridge)->distanceToOutputBridge(c.probe),
                        c.bridge->isArc() ? farAway : c.distance)
            << c.items;
    }
}

TEST_F(SketchBridges, CollinearPiecesComeBackAsTheListenerAndTheJunctionsDecide) {
    // The pieces are given out of order, the last one first, so the results also depend on the
    // sorting in joined. Only the width of the middle piece varies.
    const auto pieces = [&](float middleWidth) {
        return joined({onPage(itemOf(line({200, 100}, {300, 150}), 3000), 3),
                       onPage(itemOf(line({0, 0}, {100, 50}, "a"), 1000), 1),
                       onPage(itemOf(line({100, 50}, {200, 100}), 2000), 2, middleWidth)});
    };
    const Ink apart = written(pieces(5));
    ASSERT_EQ(summary(apart), "0-100:a 100-200 200-300");
    for (int i = 0; i < 3; ++i) {
        EXPECT_EQ(pageIdOf(apart[i]), i + 1);
        EXPECT_EQ(apart[i].timeStamp().milliseconds(), 1000 * (i + 1));
    }
    // With equal widths the three pieces become one item. It takes its label from the piece at 0,
    // but its page id from the piece that runs from 200 to 300.
    const Ink one = written(pieces(3));
    EXPECT_EQ(summary(one), "0-300:a");
    EXPECT_EQ(pageIdOf(one[0]), 3);

    const BridgePtr held = pieces(3), branch = bridgeOf(line({200, 100}, {200, 300}));
    // The bridge was begun with the piece at index 1, yet its draw index is 0, the lowest of the
    // pieces it holds.
    EXPECT_EQ(held->drawIndex, 0);
    // The junction holds the cut at (200, 100) alone, so the pieces on either side of 100 still
    // unite and the result is two lines instead of three.
    const ConstraintList junctions = {Constraint::make<JunctionConstraintImpl>(
        branch->pointItems[0], held->point(Point(200, 100), false), 1.0f, 5.0f,
        ConstraintData::Connection)};
    EXPECT_EQ(summary(written(held, junctions)), "0-200:a 200-300");
}

TEST_F(SketchBridges, ALineIsCutAtItsInternalPointsAndKeepsOneArrowHead) {
    const struct {
        std::vector<float> cuts;
        const char* expected;
    } cases[] = {{{70, 30}, "0-30:a 30-70:a 70->100:a"},
                 {{99.99f}, "0->100:a"},
                 {{0.01f, 50, 50.01f, 100}, "0-50:a 50->100:a"},
                 {{120}, "0-100:a 100->120:a"},
                 {{-20, -10}, "-20--10:a -10-0:a 0->100:a"}};
    for (const auto& c : cases) {
        const BridgePtr bridge = bridgeOf(onPage(itemOf(arrow({0, 5}, {100, 5}, "a")), 7));
        // The points are added where the line was drawn, and then moved along it. The cuts thus
        // follow the solved places, which may come in any order or lie beyond an end: a point at
        // 120 makes the line reach to 120, and the arrow head moves there with it.
        for (const float x : c.cuts)
            place(addInternalPoint(bridge, {50, 5}), {x, 5});
        const Ink ink = written(bridge);
        EXPECT_EQ(summary(ink), c.expected);
        // When a point lies beyond the drawn end, the End item must move out to it, or constraints
        // on the end would refer to a place inside the ink.
        EXPECT_EQ(bridge->point(SketchPoint::End, 0)->pointOut(), ink.last().path().lastElement());
        EXPECT_EQ(bridge->inkRange.rangeCount(), ink.size());
        // The first piece inherits the page object; the others are new and have the id -1.
        for (int i = 0; i < ink.size(); ++i)
            EXPECT_EQ(pageIdOf(ink[i]), i == 0 ? 7 : -1);
    }
}

TEST_F(SketchBridges, JoinedPiecesKeepArrowHeadsWhereTheyWereDrawn) {
    LineData backwards = line({0, 0}, {50, 0});
    backwards.setP1ArrowHead(true);
    const auto with = [&](const LineData& first, const LineData& second) {
        return summary(written(joined({onPage(itemOf(first), 1), onPage(itemOf(second), 2)})));
    };
    // Heads at the two outer ends fit on one line. In the next case the head sits at 50, between
    // the pieces, where a single line could not show it, so the pieces stay apart.
    EXPECT_EQ(with(backwards, arrow({50, 0}, {100, 0})), "0<->100");
    EXPECT_EQ(with(arrow({0, 0}, {50, 0}), line({50, 0}, {100, 0})), "0->50 50-100");
}

TEST_F(SketchBridges, ACircleCutThreeTimesIsACircleAgain) {
    const auto cut = [](const BridgePtr& bridge) {
        // The cuts are 120, 110 and 130 degrees apart, which adds up to 360. The first arc written
        // starts at -20, as it contains direction 0, where the circle was drawn from.
        for (const float angle : {100.0f, -20.0f, -150.0f})
            addInternalPoint(bridge, polar(center, 100, angle * degree));
        return written(bridge);
    };
    const Ink arcs = cut(bridgeOf(arc(0, 360, "c")));
    EXPECT_EQ(summary(arcs), "-20+120:c 100+110:c -150+130:c");
    const BridgePtr again = joined(arcs);
    EXPECT_TRUE(again->isCircle());
    // A closed circle keeps its centre as its one point: the ends at which the arcs met are gone.
    EXPECT_EQ(again->pointItems.size(), 1);
    EXPECT_EQ(summary(written(again)), "0+360:c");

    const Ink labelled = {itemOf(arc(-20, 120, "a")), itemOf(arc(100, 110)),
                          itemOf(arc(-150, 130, "b"))};
    // While the cuts stand, each arc gets back the label of the part it came from. Without them
    // one circle is left, and of the labels "a" and "b" it keeps "a".
    EXPECT_EQ(summary(cut(joined(labelled))), "-20+120:a 100+110 -150+130:b");
    EXPECT_EQ(summary(written(joined(labelled))), "0+360:a");
    // A sweep of 355 degrees counts as a full circle: the pieces have sweeps of 40, 110, 130 and
    // 80, which is 360, so the gap of 5 degrees is closed. The extra cut stays at 60, where the
    // drawing began.
    EXPECT_EQ(summary(cut(bridgeOf(arc(60, 355)))), "60+40 100+110 -150+130 -20+80");
}

TEST_F(SketchBridges, OnlyOpenCircularArcsOfOneSenseContinueEachOther) {
    const struct {
        const char* name;
        ArcData first, second;
        bool joins, closes;
    } cases[] = {
        {"onwards", arc(0, 60), arc(60, 30), true, false},
        {"backwards", arc(60, -60), arc(0, -30), true, false},
        {"turning back", arc(0, 60), arc(60, -30), false, false},
        {"elliptic", ellipse(center, 100, 50, 0, 0, 1), ellipse(center, 100, 50, 0, 1, 1), false,
         false},
        {"after a circle", arc(0, 360), arc(0, 30), false, true},
        {"an ellipse after an arc", arc(-30, 30), ellipse(center, 100, 50, 0), false, false},
        {"ends that meet", circle(center, 3, 0, PI), circle(center, 3, PI, PI - 0.008f), true,
         true},
        {"sweeps that close", circle(center, 100, 0, PI), circle(center, 100, PI, PI - 0.003f),
         true, true},
        {"specks", circle(center, 1, 0, 0.01f), circle(center, 1, 0.01f, 0.01f), true, false},
    };
    // Arcs may close in two ways. At radius 3 a gap of 0.008 radians is 0.024 units, so the ends
    // meet; at radius 100 a gap of 0.003 radians is 0.3 units, but the sweeps nearly fill the
    // turn. The specks have ends just 0.02 apart and must stay open, because they have turned by
    // no more than 0.02 radians.
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const InkItem first = itemOf(c.first), second = itemOf(c.second);
        EXPECT_EQ(ItemBridge::canMerge(ItemBridge::createPrimitiveInfo(first, 0),
                                       ItemBridge::createPrimitiveInfo(second, 1)),
                  c.joins);
        const BridgePtr bridge = bridgeOf(first);
        EXPECT_EQ(bridge->addPrimitive(second, second.typeParams(), 2), c.joins);
        // A refused primitive must leave the bridge as it was, with its single ink item.
        EXPECT_EQ(bridge->inkItems.size(), c.joins ? 2 : 1);
        EXPECT_EQ(bridge->isCircle(), c.closes);
        // A circle has no extremities, so closing must remove both; an open arc keeps two.
        EXPECT_EQ(bridge->points(SketchPoint::Extremities).size(), c.closes ? 0 : 2);
    }
}

TEST_F(SketchBridges, AMuchShorterLineMayContinueAtAWiderAngle) {
    // The first line ends at the origin along the x axis and the second leaves it at the given
    // multiple of the slope precision, so turn is the angle between them in units of that
    // precision.
    const auto continues = [](float length, float turn, float lengthBefore = 100) {
        const auto info = [](const Point& from, const Point& to) {
            return ItemBridge::createPrimitiveInfo(itemOf(line(from, to)), 0);
        };
        return ItemBridge::canMerge(info({-lengthBefore, 0}, {}),
                                    info({}, polar({}, length, turn * Item::SlopePrecision)));
    };
    // The allowed angle depends on how the lengths compare: 20 after 100 is accepted up to about 1
    // precision, 50 after 1000 up to about 2. The pairs of values stand closely on both sides of
    // each limit.
    EXPECT_TRUE(continues(20, 0.9f));
    EXPECT_FALSE(continues(20, 1.1f));
    EXPECT_TRUE(continues(50, 1.9f, 1000));
    EXPECT_FALSE(continues(50, 2.1f, 1000));
    // Tiny pieces with the cut between them a little beside their line.
    for (const float lengthBefore : {2.0f, 100.0f}) {
        EXPECT_TRUE(continues(0.5f, 15, lengthBefore));
        EXPECT_FALSE(continues(0.5f, 30, lengthBefore));
    }
}

TEST_F(SketchBridges, AnArcReachesAnInternalPointBeyondItsEnds) {
    const struct {
        float start, sweep, inner;
        const char* expected;
        float gapAt;
    } cases[] = {{10, 80, 110, "10+80 90+20", 200},
                 {10, 80, -15, "-15+25 10+80", 200},
                 {-170, -80, -160, "-160-10 -170-80", 0},
                 {-170, -80, 100, "-170-80 110-10", 0},
                 {10, 80, 90, "10+80", 200}};
    // An arc from 10 by 80 ends at 90, so a point at 110 adds a piece of 20, and one at -15 adds
    // 25 in front. An arc from -170 by -80 ends at -250, which is 110, so a point at 100 adds -10.
    // A point on the end itself adds nothing.
    for (const auto& c : cases) {
        const BridgePtr bridge = bridgeOf(arc(c.start, c.sweep));
        addInternalPoint(bridge, polar(center, 100, c.inner * degree));
        EXPECT_EQ(summary(written(bridge)), c.expected);
        // gapAt is a direction that neither the arc nor its extension covers. The middle of the
        // drawn sweep is probed afterwards, to show that the arc was not replaced by its
        // complement.
        EXPECT_EQ(bridge->distanceToInputBridge(polar(center, 100, c.gapAt * degree)), farAway);
        EXPECT_LT(
            bridge->distanceToInputBridge(polar(center, 100, (c.start + c.sweep / 2) * degree)),
            0.01f);
        // Whether an end stayed or moved out to the inner point, it must count as the extremity of
        // exactly one piece.
        for (const ItemPtr& point : bridge->points(SketchPoint::Extremities))
            EXPECT_EQ(point->asPoint()->extremityCount, 1);
    }
}

TEST_F(SketchBridges, AnArcWhoseEndsWereJoinedIsACircle) {
    for (const float sweep : {350.0f, -350.0f}) {
        const BridgePtr bridge = bridgeOf(arc(30, sweep));
        // The end is put a hair past the start in the sense of the sweep: 350 * 1e-7 radians is
        // about 0.002 degrees. Taken literally that would be an arc of almost nothing, so the
        // drawn sweep has to decide that a full turn is meant, and in which sense.
        place(bridge->point(SketchPoint::End, 0), polar(center, 100, 30 * degree + sweep * 1e-7f));
        EXPECT_EQ(summary(written(bridge)), sweep > 0 ? "30+360" : "30-360");
    }
}

TEST_F(SketchBridges, AnEllipticArcFollowsItsSolvedItems) {
    const struct {
        ArcData drawn, target;
    } cases[] = {
        {ellipse(center, 200, 80, 0, 0.01f, 2), ellipse(center, 200, 80, 0, -0.01f, 2)},
        {ellipse(center, 200, 80, 1, 1, 3.13f), ellipse(center, 200, 80, 1, 1, 3.18f)},
        {ellipse(center, 200, 80, 0, 0.3f, -PI), ellipse({50, 60}, 150, 90, 2.2f, 0.3f, -PI)}};
    // The first case moves the start across angle 0, the second takes the sweep from just below to
    // just above PI, and the third changes centre, radii and orientation at once.
    for (const auto& c : cases) {
        const BridgePtr bridge = bridgeOf(c.drawn), target = bridgeOf(c.target);
        // The four points are the start, the end and the two foci. They do not fix the size of the
        // ellipse by themselves, so the length is set as well.
        for (int i = 0; i < 4; ++i)
            place(bridge->pointItems[i], target->pointItems[i]->pointIn());
        bridge->length->trySetFloat(target->length->floatIn(), "");
        const ArcData result = recordOf<ArcData>(written(bridge)[0]);
        EXPECT_NEAR(result.minRadius(), c.target.minRadius(), 0.01);
        EXPECT_NEAR(result.orientation(), c.target.orientation(), 1e-4);
        EXPECT_NEAR(result.startAngle(), c.target.startAngle(), 1e-4);
        EXPECT_NEAR(result.sweepAngle(), c.target.sweepAngle(), 1e-4);
    }
}

TEST_F(SketchBridges, AnEllipticArcIsNotTurnedInsideOut) {
    const ArcData half = ellipse(center, 200, 80, 0, 0.3f, 2);
    const ArcData nearlyClosed = ellipse(center, 200, 80, 0, 0.3f, twoPI - 0.1f);
    const struct {
        ArcData drawn, target;
        std::array<int, 4> places;
        float sweep;
    } cases[] = {
        {half, half, {0, 1, 3, 2}, 2},  // its foci have changed places
        {nearlyClosed, ellipse(center, 200, 80, 0, 0.3f, 0.05f), {0, 1, 2, 3}, twoPI - 0.05f}};
    for (const auto& c : cases) {
        const BridgePtr bridge = bridgeOf(c.drawn), target = bridgeOf(c.target);
        // places[i] names the target point to which point i is moved. {0, 1, 3, 2} swaps the foci,
        // which describes the same ellipse, so the orientation must stay 0 instead of turning by
        // PI.
        for (int i = 0; i < 4; ++i)
            place(bridge->pointItems[i], target->pointItems[c.places[i]]->pointIn());
        solveRest(bridge);
        const ArcData result = recordOf<ArcData>(written(bridge)[0]);
        EXPECT_NEAR(result.orientation(), 0, 1e-4);
        EXPECT_NEAR(result.startAngle(), 0.3, 1e-4);
        EXPECT_NEAR(result.sweepAngle(), c.sweep, 1e-4);
    }
}

TEST_F(SketchBridges, DirectionsOnACircleRunOnAcrossTheHalfTurn) {
    const BridgePtr ring = bridgeOf(circle(center, 100));
    for (const float direction : {2.0f, -3.0f, 2.5f})
        EXPECT_TRUE(addInternalPoint(ring, polar(center, 100, direction))->asPoint()->isOn(ring));
    EXPECT_FALSE(ring->pointItems.first()->asPoint()->isOn(ring)) << "its centre";

    const struct {
        int arcCase;
        std::array<float, 3> expected;
    } cases[] = {{2, {3, -2, 3.5f}}, {3, {3, twoPI - 2, 3.5f}}, {4, {3, -2, 3.5f - twoPI}}};
    // The positions are 1 larger than the directions 2, -3 and 2.5, which gives 3, -2 and 3.5.
    // Case 2 leaves them so, though 3.5 is beyond PI; case 3 lifts -2 by a full turn to about
    // 4.28; case 4 lowers 3.5 by one to about -2.78.
    for (const auto& c : cases) {
        const auto places =
            ItemBridge::createArcPointInfos(solved(ring)->pointItems, center, c.arcCase, 1, 1);
        // There are four points on the ring, but its centre gets no position. The others have the
        // indices 1 to 3, hence the subtraction below.
        ASSERT_EQ(places.size(), 3);
        for (const ItemBridge::PointInfo& place : places)
            EXPECT_NEAR(place.position, c.expected.at(place.index - 1), 1e-4) << c.arcCase;
    }
}

TEST_F(SketchBridges, LinesMergeIntoTheirUnionWhicheverWayTheyRun) {
    Dice dice;
    for (int round = 0; round < 2000; ++round) {
        // Every fourth round is within 0.004 radians of an axis: round 4 gives PI / 2 and round 8
        // gives PI. There one coordinate hardly changes, which would upset code that orders points
        // by the wrong one.
        const Point origin = dice.onPage();
        const float direction =
            round % 4 ? dice.between(-PI, PI) : PI * round / 8 + dice.between(-0.004f, 0.004f);
        float low[2], high[2];
        BridgePtr lines[2];
        const bool firstIsOlder = dice.toss();
        for (int i = 0; i < 2; ++i) {
            // Ends lie on multiples of 40 along the line, so two lines overlap, touch exactly or
            // are at least 40 apart. The expected answer is therefore never a matter of tolerance.
            low[i] = 40 * std::floor(dice.between(0, 5));
            high[i] = low[i] + 40 * std::floor(dice.between(1, 5));
            const Point a = polar(origin, low[i], direction), b = polar(origin, high[i], direction);
            lines[i] = bridgeOf(dice.toss() ? line(a, b) : line(b, a),
                                (i == 0) == firstIsOlder ? 1000 : 2000);
        }
        const BridgePtr result = merged(lines[0], lines[1]);
        // Touching is enough: 0 to 80 and 80 to 120 unite, 0 to 40 and 80 to 120 do not.
        ASSERT_EQ(result != nullptr, std::max(low[0], low[1]) <= std::min(high[0], high[1]))
            << round;
        if (!result)
            continue;
        const float from = std::min(low[0], low[1]), to = std::max(high[0], high[1]);
        ASSERT_TRUE(result->point(polar(origin, from, direction), true)) << round;
        ASSERT_TRUE(result->point(polar(origin, to, direction), true)) << round;
        float total = 0;
        // The result may be written in several pieces, so their lengths are added up; a gap or an
        // overlap between pieces would change the sum.
        for (const InkItem& item : written(result))
            total += item.path().length();
        ASSERT_NEAR(total, to - from, 0.03) << round;
        // Merging must leave its sources intact: both keep their two points, and these still
        // belong to them and not to the result.
        for (const BridgePtr& source : lines) {
            ASSERT_EQ(source->pointItems.size(), 2);
            ASSERT_EQ(source->pointItems[0]->itemBridge(), source);
        }
    }
    EXPECT_FALSE(merged(bridgeOf(line({0, 0}, {50, 0})), bridgeOf(line({0, 0.1f}, {50, 0.1f}))));
    EXPECT_FALSE(merged(bridgeOf(line({0, 0}, {50, 0})), bridgeOf(arc(0, 90))));
    EXPECT_FALSE(
        ItemBridge::createMergedItemBridge(bridgeOf(arc(0, 90)), bridgeOf(arc(0, 90)), 1, 1))
        << "unsolved";
}

TEST_F(SketchBridges, MergedLinesKeepLabelsAndArrowHeads) {
    const auto at = [](float x) { return Point(x, 9); };
    const struct {
        Ink older, newer;
        const char* expected;
    } cases[] = {
        {{itemOf(line(at(0), at(10), "a"))},
         {itemOf(line(at(30), at(20), "c"), 2000), itemOf(arrow(at(20), at(10), "b"), 2000)},
         "0-10:a 10<-20:b 20-30:c"},
        {{itemOf(arrow(at(0), at(100), "a"))}, {itemOf(line(at(100), at(0)), 2000)}, "0->100:a"},
        {{itemOf(arrow(at(0), at(100)))},
         {itemOf(line(at(60), at(150)), 2000)},
         "0-60 60->100 100-150"},
        {{itemOf(arrow(at(0), at(100), "a"))},
         {itemOf(line(at(20), at(50), "b"), 2000)},
         "0-20:a 20-50:b 50->100:a"},
    };
    // Both orders of the arguments must give the same ink, because the time stamps decide which
    // line lies on top. The newer label wins where the newer line has one; arrow heads of either
    // line remain. In the first case the newer lines run towards 0, so the head at 10 becomes the
    // "<-" of a piece written from 10 to 20.
    for (const auto& c : cases) {
        EXPECT_EQ(summary(written(merged(joined(c.older), joined(c.newer)))), c.expected);
        EXPECT_EQ(summary(written(merged(joined(c.newer), joined(c.older)))), c.expected);
    }

    // The older line shows on both sides of the newer, and only one piece may be its page object.
    const Ink ink = written(merged(bridgeOf(onPage(itemOf(line(at(0), at(100))), 1)),
                                   bridgeOf(onPage(itemOf(line(at(20), at(50)), 2000), 2, 9))));
    ASSERT_EQ(ink.size(), 3);
    EXPECT_EQ((std::vector{pageIdOf(ink[0]), pageIdOf(ink[1]), pageIdOf(ink[2])}),
              (std::vector<long>{1, 2, -1}));
}

TEST_F(SketchBridges, AMergedLineIsNotCutWhereOnlyTheCoveredEndLay) {
    const struct {
        std::vector<float> cutsOfNewer;
        const char* expected;
    } cases[] = {{{100}, "0-150"},
                 {{99.98f, 120}, "0-120 120-150"},
                 {{100, 100}, "0-100 100-150"}};  // a third line ends there too
    // The older line ends at 100 and the newer covers that end. One internal point there stands
    // for that end and disappears with it, also when it is slightly off at 99.98. The second point
    // at 100 and the one at 120 have a reason of their own and still cut.
    for (const auto& c : cases) {
        const BridgePtr older = bridgeOf(onPage(itemOf(line({0, 9}, {100, 9})), 1));
        const BridgePtr newer = bridgeOf(onPage(itemOf(line({150, 9}, {60, 9}), 2000), 2));
        addInternalPoint(older, {60, 9});
        for (const float x : c.cutsOfNewer)
            addInternalPoint(newer, {x, 9});
        EXPECT_EQ(summary(written(merged(older, newer))), c.expected);
    }
}

TEST_F(SketchBridges, AnArcThatIsDrawnOverKeepsItsLabel) {
    const struct {
        ArcData older, newer;
        const char* expected;
    } cases[] = {{arc(10, 80, "a"), arc(0, 120), "0+120:a"},
                 {arc(10, 80, "a"), arc(0, 120, "b"), "0+120:b"},
                 {arc(10, 80, "a"), arc(0, 360), "0+360:a"},
                 {arc(0, 360, "a"), arc(0, 360), "0+360:a"}};
    // A newer arc without a label does not erase the older one's, but a newer label replaces it.
    // As with lines, the order of the arguments must not matter.
    for (const auto& c : cases) {
        EXPECT_EQ(summary(written(merged(bridgeOf(c.older), bridgeOf(c.newer, 2000)))), c.expected);
        EXPECT_EQ(summary(written(merged(bridgeOf(c.newer, 2000), bridgeOf(c.older)))), c.expected);
    }
}

TEST_F(SketchBridges, ArcsMergeIntoTheirUnionWhicheverWayTheyRun) {
    constexpr int steps = 12;  // of 30 degrees
    // Tells whether a step lies in an arc, across the wrap at 12. The added 24 keeps the left side
    // of % from being negative: for start 10, sweep 4 and step 1 it is 15 % 12 = 3, which is below
    // 4.
    const auto covers = [](int start, int sweep, int step) {
        return (step - start + 2 * steps) % steps < sweep;
    };
    for (int sweepA = 1; sweepA < steps; ++sweepA)
        for (int sweepB = 1; sweepB < steps; ++sweepB)
            for (int startB = 0; startB < steps; ++startB) {
                // The start of A is ahead of that of B by (sweepA + 5 * sweepB) % 12, whatever
                // startB is: sweeps of 3 and 2 give 1. The innermost loop thus turns one pair
                // round the circle, while the remainders by 5 and 7 vary the senses of drawing.
                const int turn = sweepA + 5 * sweepB + startB, startA = turn % steps;
                const auto drawn = [](int start, int sweep, bool backwards) {
                    // A backwards arc starts at the far end but covers the same steps: start 1 and
                    // sweep 2 give 90 by -60, which is still 30 to 90.
                    return bridgeOf(backwards ? arc(30.0f * (start + sweep), -30.0f * sweep)
                                              : arc(30.0f * start, 30.0f * sweep));
                };
                SCOPED_TRACE(testing::Message()
                             << startA << '+' << sweepA << ' ' << startB << '+' << sweepB);
                const BridgePtr result = merged(drawn(startA, sweepA, turn % 5 < 2),
                                                drawn(startB, sweepB, turn % 7 < 3));
                // One step is added to the sweep so that arcs which just touch count as well: 0
                // with sweep 2 ends where an arc from 2 starts, and covers(0, 3, 2) holds.
                ASSERT_EQ(result != nullptr,
                          covers(startA, sweepA + 1, startB) || covers(startB, sweepB + 1, startA));
                if (!result)
                    continue;
                const ArcData whole = recordOf<ArcData>(written(result)[0]);
                // The middles of the steps are probed, 15 degrees from the nearest possible end,
                // so rounding at the ends cannot change the answer.
                for (int step = 0; step < steps; ++step)
                    ASSERT_EQ(isAngleInArc((30 * step + 15) * degree, whole.startAngle(),
                                           whole.sweepAngle()),
                              covers(startA, sweepA, step) || covers(startB, sweepB, step));
                ASSERT_EQ(result->isCircle(), whole.isClosed());
            }

    EXPECT_EQ(summary(written(merged(bridgeOf(arc(0, 60)), bridgeOf(arc(63, 27, "b"))))), "0+90:b");
    const BridgePtr round = bridgeOf(arc(0, 360, "", 105));
    // The arc adds nothing to the circle, so the very same bridge comes back instead of a new one.
    // Their radii differ by 5; the 15 in the next line is too much.
    EXPECT_EQ(merged(bridgeOf(arc(0, 60)), round), round);
    EXPECT_FALSE(merged(bridgeOf(arc(0, 60, "", 90)), round));
}

TEST_F(SketchBridges, BridgesStandInTheOrderOfTheirDrawing) {
    const BridgePtr late = bridgeOf(itemOf(arc(0, 9), 2000), 1);
    const BridgePtr second = bridgeOf(itemOf(arc(0, 9)), 3), first = bridgeOf(itemOf(arc(0, 9)), 2);
    // Time comes first and the draw index settles ties: late has the lowest index, 1, but the
    // later time, so it goes last, and indices 2 and 3 order the other two.
    EXPECT_EQ((BridgeList{late, second, first}.sort(ItemBridge::wasDrawnBefore)),
              (BridgeList{first, second, late}));
}

TEST_F(SketchBridges, InkThatCannotBeSolvedIsKept) {
    const auto stroke = [](std::vector<Point> points) {
        return InkItem::createStroke(nivu::Path(std::move(points)));
    };
    const InkItem sound = stroke({{0, 0}, {10, 0}});
    // Either the path or the record is unusable here. The points at -3e38 and 3e38 are finite by
    // themselves, but their distance of 6e38 exceeds the largest float, so a check of the
    // coordinates alone would not find it.
    const struct {
        const char* name;
        InkItem item;
        Record record;
    } cases[] = {
        {"no path", stroke({}), line({}, {}).shared()},
        {"no number", stroke({{0, 0}, {NAN, 0}}), line({}, {}).shared()},
        {"beyond the floats", stroke({{-3e38f, 0}, {3e38f, 0}}), line({}, {}).shared()},
        {"no radius", sound, circle(center, NAN).shared()},
        {"a negative radius", sound, circle(center, -5).shared()},
        {"no sweep", sound, circle(center, 5, 0, INFINITY).shared()},
        {"too large to sample", sound, circle(center, 1e30f).shared()},
        {"no record", sound, nullptr},
        {"a wrong record", sound, ShapeData().shared()},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        const support::CollectedLog log;
        const BridgePtr bridge = ItemBridge::createItemBridge(c.item, c.record, 1);
        EXPECT_FALSE(merged(bridge, bridgeOf(line({0, 0}, {10, 0}))));
        // Whatever is wrong with the input, one item must come back and remain a stroke, since the
        // ink is the user's drawing and cannot be recreated.
        ASSERT_EQ(written(bridge).size(), 1);
        EXPECT_TRUE(bridge->inkItems[0].is(InkItem::Stroke));
        EXPECT_FALSE(std::isnan(bridge->distanceToInputBridge({1, 1})));
        EXPECT_EQ(bridge->segmentAt(0).inkRange(), InkRange(c.item));
        // The log message and an empty item list go together: a bridge without items must have
        // been reported, and one that has items must not be.
        EXPECT_EQ(log.text().find("invalid item bridge") != std::string::npos,
                  bridge->items().isEmpty());
    }

    for (const BridgePtr& bridge : {bridgeOf(line({0, 0}, {10, 0})), bridgeOf(arc(0, 90)),
                                    bridgeOf(ellipse(center, 9, 5, 0, 0, 1))}) {
        const Record drawn = bridge->inkItems[0].typeParams();
        // This update comes before solving, and the next line removes the end point after it.
        // Neither may touch the ink: the last check compares record pointers, so even an equal
        // copy would fail.
        bridge->updatePrimitives({});
        solved(bridge)->removePoint(bridge->point(SketchPoint::End, 0));
        EXPECT_FALSE(merged(bridge, bridge));
        EXPECT_EQ(written(bridge)[0].typeParams(), drawn);
    }
}

TEST_F(SketchBridges, NoMixOfPointsMergesAndOddNumbersLosesTheInk) {
    const support::CollectedLog silent;
    Dice dice;
    // Mostly on a coarse grid, so that much coincides or nearly does.
    const auto number = [&] {
        const float odd[] = {NAN, 1e30f, 0.02f, -0.029f, 0.031f};
        const int pick = static_cast<int>(dice.between(0, 25));
        // A multiple of 40 from -120 to 120, with one of the odd values added in about one draw of
        // five. This gives exact coincidences, near misses such as 40.02 and 40.031, and now and
        // then NaN or a huge number.
        return 40 * std::floor(dice.between(-3, 4)) + (pick < 5 ? odd[pick] : 0);
    };
    for (int round = 0; round < 1500; ++round) {
        const bool straight = dice.toss();
        const auto someBridge = [&] {
            const auto item = [&] {
                // With just a few possible times, primitives often share one, so ties in the
                // drawing order are covered too.
                const int time = static_cast<int>(dice.between(1000, 1003));
                return onPage(straight ? itemOf(arrow({number(), 0}, {number(), 0}, "a"), time)
                                       : itemOf(arc(number(), 2 * number(), "a"), time),
                              1, dice.toss() ? 1 : 2);
            };
            const BridgePtr bridge = bridgeOf(item());
            while (dice.toss()) {
                const InkItem further = item();
                bridge->addPrimitive(further, further.typeParams(), 2);
            }
            while (dice.toss()) {
                const Point at =
                    straight ? Point(number(), 0) : polar(center, 100, number() * degree);
                // The extremity count is set to 0 or 2 without regard to the neighbours, and
                // correctExtremities runs for some bridges only, so merging also meets counts that
                // do not fit the geometry.
                addInternalPoint(bridge, at)->asPoint()->extremityCount = dice.toss() ? 0 : 2;
            }
            if (dice.toss())
                solved(bridge)->correctExtremities();
            return bridge;
        };
        BridgePtr bridge = someBridge();
        for (int i = 0; i < 3; ++i) {
            // A refused merge gives null, and the rounds go on with the bridge as it was.
            if (const BridgePtr united = merged(bridge, someBridge()))
                bridge = united;
        }
        const Ink drawn = bridge->inkItems;
        const Ink ink = written(bridge);
        ASSERT_FALSE(ink.isEmpty()) << round;
        // The same record means that the ink was left as drawn, which is the right outcome for
        // unusable numbers. Such ink may contain NaN, so the checks below apply to rewritten ink
        // only.
        if (ink[0].typeParams() == drawn[0].typeParams())
            continue;
        for (const InkItem& item : ink) {
            const nivu::Path path = item.path();
            ASSERT_TRUE(std::ranges::all_of(path.points(), nivu::isFinite)) << round;
            ASSERT_EQ(recordOf<nivu::PrimitiveData>(item).label, "a") << round;
        }
        // Writing a second time starts from the already updated primitives and must not lose them
        // either.
        ASSERT_FALSE(written(bridge).isEmpty()) << round;
    }
}

TEST_F(SketchBridges, FiguresWithoutExtentAreWrittenAsTheyAre) {
    EXPECT_EQ(summary(written(bridgeOf(line({5, 5}, {5, 5})))), "5-5");
    for (const ArcData& flat :
         {arc(0, 360, "", 0), arc(0, -90, "", 0), arc(0, 0), ellipse(center, 50, 0, 1)}) {
        const Ink ink = written(bridgeOf(flat));
        ASSERT_EQ(ink.size(), 1);
        // No point of these figures is more than 100 from the centre, so 101 leaves room for
        // rounding. A barycentre with NaN fails too, as comparisons with NaN are false.
        EXPECT_LT(pointDistance(ink[0].barycenter(), center), 101);
    }
}

TEST_F(SketchBridges, AnItemWithoutItsRecordGoesByTheGivenOne) {
    const InkItem drawn = itemOf(arc(10, 80, "a"));
    InkItem bare = drawn;
    // The path stays, so the item still has its ink, but by itself it can no longer be classed as
    // a line or an arc. The record passed to createItemBridge fills the gap, label included.
    bare.setTypeParams(nullptr);
    EXPECT_EQ(ItemBridge::createPrimitiveInfo(bare, 0).type, ItemBridge::PrimitiveInfo::Other);
    EXPECT_EQ(summary(written(ItemBridge::createItemBridge(bare, drawn.typeParams(), 0))),
              "10+80:a");
}

TEST_F(SketchBridges, TheLastHandleFreesABridgeAndItsItems) {
    BridgePtr bridge = merged(joined({itemOf(line({0, 0}, {5, 0})), itemOf(line({5, 0}, {9, 0}))}),
                              bridgeOf(line({9, 0}, {20, 0})));
    // One item is held strongly and another weakly. When the bridge goes, the weak one must
    // expire, which it would not do if the bridge and its items owned each other in a cycle.
    const ItemPtr held = bridge->length;
    const nivu::WeakPtr<Item> point = bridge->pointItems[1];
    EXPECT_EQ(held->shortDrawId(), "01");
    bridge.reset();
    EXPECT_TRUE(point.expired());
    // The held item outlives its bridge, so it must notice that the owner is gone instead of
    // reaching for it. Its value of 20, the span from 0 to 20, remains usable.
    EXPECT_EQ(held->shortDrawId(), "??");
    EXPECT_TRUE(held->matches(Length(nullptr, 20)));
}

TEST_F(SketchBridges, TheSolversQuestionsAllocateNothing) {
    const support::CollectedLog silent;
    const BridgePtr bridge = solved(bridgeOf(arc(0, 90)));
    // Long enough that copying the characters into a std::string would need the heap, so a reason
    // passed on by value would show in the count.
    const nivu::String reason = "a reason that is longer than a short string";
    const std::size_t before = support::allocatedBytes();
    // The answers go into a plain bool, and the expectations follow after the count, so that
    // nothing of the test framework runs in between. As && stops at the first false, a true result
    // also proves that every question was asked.
    const bool allHold =
        bridge->isArc() && bridge->hasOutput() && bridge->point(SketchPoint::End, 0) &&
        bridge->length->trySetFloat(100, reason) && !bridge->pointItems[0]->trySetFromInput(reason);
    EXPECT_EQ(support::allocatedBytes(), before);
    EXPECT_TRUE(allHold);
}

}  // namespace
}  // namespace kx
