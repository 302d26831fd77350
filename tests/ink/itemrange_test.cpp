/*
 * Exercises selections of points on one ink item, each made of the item and a list of inclusive
 * index intervals. The helper selected builds them on a shared stroke of 20 points, while otherInk
 * supplies a foreign item, with which a selection has nothing in common. Some methods give results
 * through their arguments, like the two sides of split, or reuse lists that the caller keeps
 * between calls, as mapped and simplified do. The tests therefore also cover a range that is its
 * own output and what those lists hold after several calls.
 */
#include "ink/itemrange.h"

#include <gtest/gtest.h>

#include <limits>

#include "ink/inkdump.h"
#include "support/allocations.h"
#include "support/inkbuilders.h"

using kx::InkItem;
using kx::IntegerRange;
using kx::ItemRange;
using support::straightStroke;
using Intervals = nivu::List<IntegerRange>;

namespace {

constexpr int most = std::numeric_limits<int>::max();

// Indexes run from 0 to 19 and neighbouring points lie 10 units apart, which the rectangles
// expected further down rely on.
const InkItem ink = straightStroke(20);
const InkItem otherInk = straightStroke(20, 2000);

ItemRange selected(const Intervals& intervals) {
    return ItemRange(ink, intervals);
}

}  // namespace

TEST(ItemRange, AlgebraKeepsTheItemUnlessNothingRemains) {
    const ItemRange range = selected({{0, 9}});
    EXPECT_EQ(range.substracted(selected({{3, 5}})), selected({{0, 2}, {6, 9}}));
    // Subtracting everything is expected to give a default range, without the item, whereas the
    // intersection below that finds no common point is compared with an empty selection on the
    // same item.
    EXPECT_EQ(range.substracted(range), ItemRange());
    EXPECT_EQ(range.intersected(selected({{5, 6}, {8, 12}})), selected({{5, 6}, {8, 9}}));
    EXPECT_EQ(range.intersected(selected({{12, 14}})), selected({}));
    EXPECT_EQ(range.united(selected({{10, 12}, {15, 16}})), selected({{0, 12}, {15, 16}}));

    const ItemRange other(otherInk);
    // Indexes on different items are not comparable, so subtraction and union return the left side
    // unchanged and the intersection is a default range.
    EXPECT_EQ(range.substracted(other), range);
    EXPECT_EQ(range.intersected(other), ItemRange());
    EXPECT_EQ(range.united(other), range);
}

TEST(ItemRange, WorksOnManyIntervalsInOneSweep) {
    constexpr int count = 2000;
    const auto repeated = [](int first, int last) {
        Intervals intervals;
        // With i = 1, repeated(0, 5) holds {10, 15} and repeated(3, 7) holds {13, 17}, so the two
        // overlap in {13, 15}. The indexes run far past the 20 points of the ink, which these
        // operations do not mind.
        for (int i = 0; i < count; ++i)
            intervals.append({10 * i + first, 10 * i + last});
        return selected(intervals);
    };
    const ItemRange a = repeated(0, 5), b = repeated(3, 7);
    ItemRange inside, outside;
    const std::size_t before = support::allocatedBytes();
    a.split(b, inside, outside);
    EXPECT_EQ(inside, repeated(3, 5));
    EXPECT_EQ(outside, repeated(0, 3));
    EXPECT_EQ(a.united(b), repeated(0, 7));
    EXPECT_EQ(a.substracted(b), repeated(0, 2));
    EXPECT_EQ(selected({{-most - 1, most}}).intersected(a), a);
    // The limit is memory for 400,000 intervals over the whole sequence, expected lists included.
    // Copying a list of 2000 intervals at each of 2000 steps would take 4,000,000, so work that
    // grows with the square of the count fails here.
    EXPECT_LT(support::allocatedBytes() - before, 200 * count * sizeof(IntegerRange));
}

TEST(ItemRange, AppendsItsOwnIntervals) {
    ItemRange range = selected({{0, 3}, {2, 5}, {9, 9}});
    // Adding what is already there must change nothing, while the overlapping {0, 3} and {2, 5}
    // come out as {0, 5}.
    range.append(range.ranges());
    EXPECT_EQ(range, selected({{0, 5}, {9, 9}}));
}

TEST(ItemRange, SplitLeavesTheCutPointsOutsideToo) {
    // Both sides keep the point where the stroke is cut, so that no piece of line between two
    // points is lost: taking {3, 5} from {0, 9} leaves {0, 3} and {5, 9}. Taking {3, 4} leaves {0,
    // 3} and {4, 9}, which touch and fuse into {0, 9} again.
    const struct {
        Intervals by, inside, outside;
    } cases[] = {
        {{{3, 5}}, {{3, 5}}, {{0, 3}, {5, 9}}},
        {{{0, 4}}, {{0, 4}}, {{4, 9}}},
        {{{5, 12}}, {{5, 9}}, {{0, 5}}},
        {{{3, 4}}, {{3, 4}}, {{0, 9}}},
        {{{0, 9}}, {{0, 9}}, {}},
        {{{12, 14}}, {}, {{0, 9}}},
    };
    for (const auto& c : cases) {
        ItemRange inside;
        ItemRange outside;
        selected({{0, 9}}).split(selected(c.by), inside, outside);
        EXPECT_EQ(inside, selected(c.inside));
        EXPECT_EQ(outside, c.outside.isEmpty() ? ItemRange() : selected(c.outside));
    }
    ItemRange range = selected({{0, 9}});
    ItemRange inside;
    // The range is its own output here, so split must have read what it needs before it writes the
    // outside part.
    range.split(ItemRange(otherInk), inside, range);
    EXPECT_EQ(inside, ItemRange());
    EXPECT_EQ(range, selected({{0, 9}}));

    const ItemRange unfused = selected({{0, 4}, {5, 9}});
    // The border between two stored intervals is no cut: {5, 9} is taken whole and nothing of it
    // stays outside. On a single {0, 9} the same split would leave {0, 5}.
    unfused.split(selected({{5, 9}}), inside, range);
    EXPECT_EQ(range, selected({{0, 4}}));
    EXPECT_EQ(unfused.substracted(selected({{2, 3}})), selected({{0, 1}, {4, 9}}));
}

TEST(ItemRange, DropsALonePointThatIsNotTheLastOfTheInk) {
    const InkItem text = InkItem::createStringHolder(20);
    // Only a closing interval of one point is dropped, and not when it is 19, the last index of
    // the ink. A lone point at the front stays, as does one on a string holder.
    const std::pair<ItemRange, ItemRange> cases[] = {
        {selected({{0, 7}, {12, 12}}), selected({{0, 7}})},
        {selected({{0, 7}, {19, 19}}), selected({{0, 7}, {19, 19}})},
        {selected({{0, 0}, {12, 13}}), selected({{0, 0}, {12, 13}})},
        {selected({{12, 12}}), ItemRange()},
        {ItemRange(text, {12, 12}), ItemRange(text, {12, 12})},
        {ItemRange(), ItemRange()},
    };
    for (const auto& [range, rest] : cases)
        EXPECT_EQ(range.isolatedForwardLigatureRemoved(), rest) << range;
}

TEST(ItemRange, ContainsWhatHoldsNoOtherPoint) {
    const ItemRange range = selected({{0, 9}});
    EXPECT_TRUE(range.contains(selected({{2, 4}, {6, 9}})));
    EXPECT_TRUE(range.contains(selected({})));
    EXPECT_TRUE(range.contains(ItemRange()));
    EXPECT_FALSE(range.contains(selected({{8, 12}})));
    EXPECT_FALSE(range.contains(ItemRange(otherInk, {2, 4})));

    kx::InkLocation location(ink);
    EXPECT_TRUE(range.contains(location));
    // Point 10 is the first one past the range {0, 9}.
    location.setInsideStrokeAtPoint(10);
    EXPECT_FALSE(range.contains(location));
    EXPECT_FALSE(range.contains(kx::InkLocation(otherInk)));
}

TEST(ItemRange, EachItemIsMappedOncePerWalk) {
    const nivu::Transform twice(2, 2, 0, 0);
    nivu::List<InkItem> cache;
    ItemRange(otherInk).mapped(twice, cache);
    const ItemRange first = selected({{0, 4}}).mapped(twice, cache);
    const ItemRange second = selected({{5, 9}}).mapped(twice, cache);
    // Three calls on two items leave four entries, so the second call for ink added none and took
    // the mapped item from the cache.
    EXPECT_EQ(cache.size(), 4);
    EXPECT_TRUE(first.item().sharesDataWith(second.item()));
    EXPECT_EQ(second, ItemRange(ink.mapped(twice), {5, 9}));
    EXPECT_EQ(ItemRange(otherInk).mapped(twice, cache).item(), otherInk.mapped(twice));
}

TEST(ItemRange, SimplifiedItemsHoldJustThePointsInUse) {
    nivu::List<InkItem> items;
    nivu::List<int> offsets;
    const auto simplified = [&](const Intervals& intervals) {
        return selected(intervals).simplified(items, offsets);
    };
    const InkItem first = ink.simplified({0, 4});
    EXPECT_EQ(simplified({{0, 4}, {10, 12}}),
              (nivu::List<ItemRange>{ItemRange(first), ItemRange(ink.simplified({10, 12}))}));
    EXPECT_EQ(offsets, (nivu::List<int>{0, 10}));
    // The points 1 to 3 lie within the stored item for {0, 4}, so it is used again and the list
    // does not grow. {4, 5} reaches beyond it and needs an item of its own, which adds two
    // entries.
    EXPECT_EQ(simplified({{1, 3}}), nivu::List<ItemRange>{ItemRange(first, {1, 3})});
    EXPECT_EQ(items.size(), 4);
    EXPECT_EQ(simplified({{4, 5}}), nivu::List<ItemRange>{ItemRange(ink.simplified({4, 5}))});
    EXPECT_EQ(items.size(), 6);
    // Indexes count from the start of the stored item, which is 10 here: 11 - 10 = 1 and 12 - 10 =
    // 2.
    EXPECT_EQ(simplified({{11, 12}}).first().rangeAt(0), IntegerRange(1, 2));

    // Stored items are found through their offsets, so without these {1, 3} gets a new item
    // instead of the one for {0, 4}.
    offsets.clear();
    EXPECT_EQ(simplified({{1, 3}}).first(), ItemRange(ink.simplified({1, 3})));
}

TEST(ItemRange, IntervalsFromOutsideMayReachPastTheInk) {
    const struct {
        IntegerRange range;
        float left, width;
    } cases[] = {{{-1, 1}, 0, 10}, {{18, most}, 180, 10}, {{-1, most}, 0, 190}};
    // The intervals are cut to the ink when it is read: {18, most} covers points 18 and 19, which
    // gives left 180 and width 10.
    for (const auto& c : cases) {
        const ItemRange range(ink, c.range);
        EXPECT_EQ(range.boundingRect(), nivu::Rect(c.left, 0, c.width, 0.0001f)) << range;
        EXPECT_EQ(range.extractPaths().first().length(), c.width);
        nivu::List<InkItem> items;
        nivu::List<int> offsets;
        // A stroke has one point more than it has steps of 10 units, so a width of 190 means 20
        // points.
        EXPECT_EQ(range.simplified(items, offsets).first().length() - 1, c.width / 10);
        ItemRange inside;
        ItemRange outside;
        range.split(ItemRange(ink, {most, most}), inside, outside);
        EXPECT_FALSE(outside.isEmpty());
    }
    const ItemRange past(ink, {30, 40});
    EXPECT_TRUE(past.extractPaths().isEmpty());
    EXPECT_TRUE(past.boundingRect().isNull());
    nivu::List<InkItem> items;
    nivu::List<int> offsets;
    // The ends are the wrong way round, so this is empty, but subtracting them as int would
    // overflow.
    EXPECT_TRUE(ItemRange(ink, {most, -most}).simplified(items, offsets).first().isEmpty());
    EXPECT_TRUE(ItemRange(InkItem()).extractPaths().isEmpty());
}

TEST(ItemRange, ShiftedInTimeIsOnAnotherItem) {
    const ItemRange shifted = selected({{0, 4}}).timeShifted(-500);
    // The ink starts at 1000, and 1000 - 500 = 500. Setting the time back to 1000 gives a range
    // equal to the one before the shift.
    EXPECT_EQ(shifted.item().timeStamp(), nivu::TimeStamp(500));
    EXPECT_EQ(shifted.ranges(), (Intervals{{0, 4}}));
    EXPECT_EQ(shifted.timeStamp(nivu::TimeStamp(1000)), selected({{0, 4}}));
}

TEST(ItemRange, IsWholeHoweverItCameToBeAndKeepsItsPointsOnAnotherItem) {
    kx::InkItem item = support::straightStroke(10);
    kx::ItemRange grown(item, kx::IntegerRange(0, 4));
    grown.append(kx::IntegerRange(5, 9));
    EXPECT_EQ(grown, kx::ItemRange(item));
    EXPECT_EQ(grown.rangeAt(0), kx::IntegerRange(0, 9));

    item.setPath(support::straightStroke(20).path());
    // Covering the whole of the old item is not carried over: the new path has 20 points, but the
    // range keeps {0, 9} and does not grow to {0, 19}.
    grown.setItem(item);
    EXPECT_EQ(grown.rangeAt(0), kx::IntegerRange(0, 9));
    EXPECT_EQ(kx::ItemRange(item).rangeAt(0), kx::IntegerRange(0, 19));
}
