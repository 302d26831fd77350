/*
 * Checks InkRange, a list of items with the points selected on each. Appending and the set
 * operations rely on the items standing in order and occurring once, which is why the tests also
 * feed in lists that break this. Measures such as bounds, barycenter, times and limits follow from
 * the selected points, except the sampling step, which looks at whole items. Copies act as
 * separate values, and the last test reads copies of one range from two threads.
 */
#include "ink/inkrange.h"

#include <gtest/gtest.h>

#include <thread>

#include "ink/field/inktag.h"
#include "ink/inkdump.h"
#include "support/inkbuilders.h"

using kx::InkItem;
using kx::InkLocation;
using kx::InkRange;
using kx::ItemRange;
using nivu::Path;
using nivu::Point;
using nivu::Rect;
using nivu::TimeStamp;
using support::straightStroke;
using support::stroke;
using ItemRanges = nivu::List<ItemRange>;

namespace {

// These three share their points and differ in time alone, which fixes their order as a, b, c.
// Each has points 0 to 9, 10 apart along y 0.
const InkItem a = straightStroke(10, 1000);
const InkItem b = straightStroke(10, 2000);
const InkItem c = straightStroke(10, 3000);

// Both ends are included, so part(c, 0, 4) and part(c, 5, 9) together make the whole item.
ItemRange part(const InkItem& item, int begin, int end) {
    return ItemRange(item, kx::IntegerRange(begin, end));
}

/// What the removal of lone points leaves in a range, before or behind its ink.
ItemRange emptied(long long time) {
    return ItemRange(straightStroke(5, time), nivu::List<kx::IntegerRange>());
}

}  // namespace

TEST(InkRange, AppendSortsByItemAndMergesSelectionsOfOne) {
    InkRange range;
    EXPECT_EQ(range.append(part(c, 0, 4)), 0);
    EXPECT_EQ(range.append(ItemRange(a)), 0);
    EXPECT_EQ(range.append(ItemRange(b)), 1);
    // The second half of c joins the entry already there, so its index comes back and the list
    // does not grow.
    EXPECT_EQ(range.append(part(c, 5, 9)), 2);
    EXPECT_EQ(range.ranges(), (ItemRanges{a, b, c}));
    EXPECT_EQ(range.computeInsertIndex(b, 0), 1);
    EXPECT_EQ(range.computeInsertIndex(straightStroke(5, 2500), 1), 2);
    EXPECT_EQ(range.computeInsertIndex(a, -1), 0);
    // The second argument is where the search begins, clipped to the list: 99 becomes 3, and a is
    // not looked for further ahead although it stands at 0.
    EXPECT_EQ(range.computeInsertIndex(a, 99), 3);
}

TEST(InkRange, UnionInterleavesAndMerges) {
    const InkRange odd(ItemRanges{a, part(c, 0, 4)});
    const InkRange even(ItemRanges{b, part(c, 5, 9), straightStroke(5, 4000)});
    const InkRange all(ItemRanges{a, b, c, straightStroke(5, 4000)});
    EXPECT_EQ(odd.united(even), all);
    EXPECT_EQ(even.united(odd), all);
    // With nothing to add, the range comes back sharing its data.
    EXPECT_TRUE(odd.united(InkRange()).sharesDataWith(odd));
    EXPECT_EQ(InkRange::unionOf({even, odd, a}), all);
    EXPECT_EQ(InkRange::unionOf({}), InkRange());
}

TEST(InkRange, AppendsItself) {
    const InkRange range(ItemRanges{a, part(b, 0, 4)});
    InkRange doubled = range;
    // The argument is the very range being changed, so growing the list must not spoil what is
    // still being read from it.
    EXPECT_EQ(doubled.append(doubled), range);
    doubled.append(doubled.rangeAt(1));
    EXPECT_EQ(doubled, range);
}

TEST(InkRange, AlgebraGoesItemByItem) {
    const InkRange range(ItemRanges{a, part(b, 0, 9)});
    const InkRange other(ItemRanges{part(b, 3, 5), c});
    EXPECT_EQ(range.united(other), InkRange(ItemRanges{a, b, c}));
    EXPECT_EQ(range.intersected(other), InkRange(part(b, 3, 5)));
    // The points taken out leave no trace at the borders: without 3 to 5, what remains of b is 0
    // to 2 and 6 to 9.
    EXPECT_EQ(range.substracted(other), InkRange(ItemRanges{a, ItemRange(b, {{0, 2}, {6, 9}})}));
    EXPECT_TRUE(range.substracted(range).ranges().isEmpty());
    EXPECT_EQ(range.filtered(InkItem::Stroke), range);
    EXPECT_EQ(range.filtered(InkItem::Arc), InkRange());
}

// An archive or an application may list items out of order, or twice.
TEST(InkRange, AnUntidyListDoublesNoInk) {
    const InkItem d = straightStroke(10, 4000);
    const InkRange all(ItemRanges{a, b, c, d});
    for (const ItemRanges& untidy : {ItemRanges{d, a, d}, ItemRanges{d, a}, ItemRanges{b, b}}) {
        const InkRange rest = all.substracted(InkRange(untidy));
        const InkRange shared = all.intersected(InkRange(untidy));
        // The lengths add up only if no point lands in both parts or in neither, even when d is
        // listed twice around a.
        EXPECT_EQ(rest.length() + shared.length(), all.length());
        EXPECT_EQ(rest.united(shared), all);
    }
}

TEST(InkRange, SplitGivesEachItemToItsSide) {
    InkRange range(ItemRanges{a, b, c});
    InkRange inside;
    // The range serves as input and as the output for the outside. Unlike subtraction, a split
    // keeps the border points on both sides, so 3 and 5 belong to the inside and the outside and
    // the cut strokes still meet.
    range.split(InkRange(ItemRanges{part(b, 3, 5), c}), inside, range);
    EXPECT_EQ(inside, InkRange(ItemRanges{part(b, 3, 5), c}));
    EXPECT_EQ(range, InkRange(ItemRanges{a, ItemRange(b, {{0, 3}, {5, 9}})}));

    const InkRange before = range;
    // With nothing in common the old content of inside must be cleared, while the range stays as
    // it was.
    range.split(InkRange(c), inside, range);
    EXPECT_TRUE(inside.isEmpty());
    EXPECT_EQ(range, before);
}

TEST(InkRange, ContainsAndIntersectsByPoints) {
    const InkRange range(ItemRanges{part(a, 0, 5), c});
    const struct {
        InkRange other;
        bool isContained, intersects;
    } cases[] = {
        {InkRange(), true, false},
        {part(a, 2, 4), true, true},
        {part(a, 5, 9), false, true},
        {part(a, 6, 9), false, false},
        {b, false, false},
        {ItemRanges{part(a, 0, 1), b, c}, false, true},
        {straightStroke(5, 4000), false, false},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(range.contains(each.other), each.isContained) << each.other;
        EXPECT_EQ(range.intersects(each.other), each.intersects) << each.other;
        EXPECT_EQ(each.other.intersects(range), each.intersects) << each.other;
    }
    InkLocation location(a);
    EXPECT_TRUE(range.contains(location));
    location.setInsideStrokeAtPoint(6);
    EXPECT_FALSE(range.contains(location));
    EXPECT_FALSE(range.contains(InkLocation(b)));
}

TEST(InkRange, EmptiedItemRangesHoldNoInk) {
    const InkRange ink(ItemRanges{part(a, 3, 5), part(b, 2, 6)});
    // The emptied entries stand at both ends on purpose: a begin or end taken simply from the
    // first or last entry would give their times, 500 and 9000.
    const InkRange range(ItemRanges{emptied(500), part(a, 3, 5), part(b, 2, 6), emptied(9000)});
    EXPECT_EQ(range.begin(), ink.begin());
    EXPECT_EQ(range.end(), ink.end());
    EXPECT_EQ(range.timeStamp(), ink.timeStamp());
    EXPECT_EQ(range.duration(), ink.duration());
    EXPECT_EQ(range.barycenter(), ink.barycenter());
    EXPECT_TRUE(ink.contains(range));
    EXPECT_FALSE(InkRange(emptied(500)).intersects(range));
    // Emptiness is judged by points, not by the number of entries.
    EXPECT_TRUE(InkRange(ItemRanges{emptied(500), emptied(9000)}).isEmpty());
}

TEST(InkRange, BeginsAndEndsAtItsFirstAndLastPoint) {
    InkItem slow = straightStroke(10, 1000);
    slow.setDuration(90);
    // Ten points over 90 ending at 1000 put point 3 at 940 and point 8 at 990. The range takes its
    // time from its last point, 990, and its duration is the 50 between them, gaps included.
    const InkRange range(ItemRange(slow, {{3, 4}, {6, 8}}));
    EXPECT_TRUE(range.begin().isInsideStroke());
    EXPECT_EQ(range.begin().point(), 3);
    EXPECT_TRUE(range.end().isInsideStroke());
    EXPECT_EQ(range.end().point(), 8);
    EXPECT_EQ(range.timeStamp(), TimeStamp(990));
    EXPECT_EQ(range.duration(), 50);
    // Each of the two intervals has two ends, and those at the gap count as well.
    EXPECT_EQ(range.limits().size(), 4);

    const InkRange whole(slow);
    EXPECT_EQ(whole.limits(), (nivu::List<InkLocation>{whole.begin(), whole.end()}));
    EXPECT_TRUE(whole.begin().isAtBeginningOfItem());
    EXPECT_TRUE(whole.end().isAtEndOfItem());
    EXPECT_EQ(whole.end().point(), 9);
}

TEST(InkRange, WithoutInkGivesTheEmptyAnswers) {
    const InkRange none;
    EXPECT_TRUE(none.isEmpty());
    // "Is" asks whether all items are strokes, which holds when there are none, while "has" needs
    // at least one.
    EXPECT_TRUE(none.is(InkItem::Stroke));
    EXPECT_FALSE(none.has(InkItem::Stroke));
    EXPECT_EQ(none.length(), 0);
    EXPECT_EQ(none.duration(), 0);
    EXPECT_EQ(none.begin(), InkLocation());
    EXPECT_TRUE(none.end().isAtEndOfItem());
    // The end of nothing lies at the last point of an item of length 0, hence -1.
    EXPECT_EQ(none.end().point(), -1);
    EXPECT_EQ(none.boundingRect(), Rect());
    EXPECT_EQ(none.barycenter(), Point());
    EXPECT_EQ(none.samplingStep(), 0);
    EXPECT_TRUE(none.limits().isEmpty());
}

TEST(InkRange, DerivedItemsAreSortedAgainAndMerged) {
    const InkRange range(ItemRanges{part(a, 0, 2), part(b, 5, 9)});
    // Given the same time, a and b become equal items, so their selections have to be merged into
    // one entry.
    EXPECT_EQ(range.timeStamp(TimeStamp(1000)), InkRange(ItemRange(a, {{0, 2}, {5, 9}})));
    EXPECT_EQ(range.timeShifted(1000).rangeAt(0), part(b, 0, 2));

    nivu::List<InkItem> items;
    nivu::List<int> offsets;
    const InkRange simplified = range.simplified(items, offsets);
    EXPECT_EQ(simplified.length(), range.length());
    // The selected points become a stroke of their own, numbered from 0 and selected whole.
    EXPECT_EQ(simplified.rangeAt(1), ItemRange(b.simplified({5, 9})));
}

TEST(InkRange, EveryChangeIsMeasuredAnew) {
    InkRange range(stroke({{0, 0}, {2, 0}, {4, 3}}));
    // Measuring before each change makes sure that a remembered result would be caught if it were
    // not dropped.
    EXPECT_EQ(range.boundingRect(), Rect(0, 0, 4, 3));
    EXPECT_EQ(range.barycenter(), Point(2, 1));
    const InkRange before = range;
    range.append(ItemRange(stroke({{10, 5}}, 2000)));
    // The lone point at x 10 has the least width of 0.0001, which moves the right edge.
    EXPECT_EQ(range.boundingRect().getRight(), 10.0001f);
    EXPECT_EQ(range.barycenter(), Point(4, 2));
    range.replaceRangeAt(0, stroke({{6, 7}}));
    // Index 2 lies just behind the last entry, and the empty item range brings no points. The mean
    // is thus taken over (6, 7) and (10, 5) alone.
    range.replaceRangeAt(2, ItemRange());
    EXPECT_EQ(range.barycenter(), Point(8, 6));
    EXPECT_TRUE(range.is(InkItem::Stroke));
    range.append(ItemRange(InkItem::createStringHolder(1)));
    EXPECT_FALSE(range.is(InkItem::Stroke));
    range.setRanges({});
    EXPECT_EQ(range.boundingRect(), Rect());
    EXPECT_EQ(before.barycenter(), Point(2, 1));
}

TEST(InkRange, GivesPathsInsideOrThroughARectangle) {
    const InkRange range(ItemRanges{ItemRange(a, {{0, 4}, {6, 9}}), stroke({{0, 50}}, 2000)});
    const Rect rect(15, -5, 10, 10);
    EXPECT_EQ(range.extractPaths().size(), 3);
    // The rectangle spans x 15 to 25. This call returns the whole interval that passes through it,
    // while the next one cuts out point 2 at x 20, which is inside, up to point 3 at x 30, the
    // first one past the edge.
    EXPECT_EQ(range.extractFullPathsInside(rect), nivu::List<Path>{a.pathOf({0, 4})});
    EXPECT_EQ(range.extractPathsInside(rect), nivu::List<Path>{a.pathOf({2, 3})});
}

TEST(InkRange, SamplingStepIsTheMeanSpacingOfWholeItems) {
    // The length of 100 is divided by the 11 points, not the 10 gaps, and by all of them although
    // three are selected. In the second case the lone point adds no length but is counted, which
    // makes 40 / 6.
    EXPECT_FLOAT_EQ(InkRange(part(straightStroke(11), 0, 2)).samplingStep(), 100 / 11.0f);
    EXPECT_FLOAT_EQ(InkRange(ItemRanges{straightStroke(5), stroke({{0, 0}}, 2000)}).samplingStep(),
                    40 / 6.0f);
}

TEST(InkRange, RealInkLeavesOutGuidesAndText) {
    const InkItem guide = InkItem::createGuideBox(Rect(0, 0, 500, 500), TimeStamp(1));
    const InkItem text = InkItem::createStringHolder(3, TimeStamp(2));
    const InkItem box = InkItem::createCharBox(Rect(0, 0, 1, 1), TimeStamp(3));
    // Character boxes count as real ink; guide boxes and text holders do not.
    const InkRange real(ItemRanges{box, a});
    EXPECT_EQ(InkRange::getRealInkRange(ItemRanges{guide, text, box, a}), real);
    EXPECT_EQ(InkRange::getRealInkRangeBoundingRect(ItemRanges{guide, a}), a.boundingRect());
    const InkRange onlyGuides(ItemRanges{guide, text});
    // If nothing real would be left, the range comes back unchanged rather than empty.
    EXPECT_EQ(InkRange::getRealInkRange(onlyGuides), onlyGuides);
}

TEST(InkRangeThreads, ReadersOfOneRangeSeeTheWholeBounds) {
    for (int round = 0; round < 50; ++round) {
        // A new range in each round keeps its bounds unmeasured until both threads ask for them.
        const InkRange shared(stroke({{1, 2}, {11, 22}}));
        const auto read = [range = shared] {
            EXPECT_EQ(range.boundingRect(), Rect(1, 2, 10, 20));
            EXPECT_EQ(range.barycenter(), Point(6, 12));
            EXPECT_TRUE(range.has(InkItem::Stroke));
        };
        std::thread other(read);
        read();
        other.join();
    }
}
