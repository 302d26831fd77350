/*
 * Holds a selection of an ink item's points and does set arithmetic on it. A selection is either
 * whole, with a null list, or a shared list of intervals; `setRanges` decides between the two
 * whenever a list is stored. The operations read the list through `ranges()`, work out a new one
 * with the helpers at the top and build a new item range from it. `intersection` and `difference`
 * walk both lists once, so both must be in normal form first. `mapped` and `simplified` also write
 * to lists that the caller keeps from one call to the next.
 */
#include "ink/itemrange.h"

#include <algorithm>
#include <climits>
#include <utility>

namespace kx {

namespace {

using Intervals = nivu::List<IntegerRange>;

/// Whether the intervals are sorted, not empty and apart. All lists are, but some from outside:
/// those are worked on one interval after the other, the others in one sweep.
bool isNormal(const Intervals& list) {
    // Both ends belong to an interval, so neighbours such as [0,4] and [5,9] count as one stretch.
    // The sum is made in 64 bits because an end of INT_MAX would overflow an int.
    const auto runsInto = [](const IntegerRange& range, const IntegerRange& next) {
        return next.begin() <= std::int64_t{range.end()} + 1;
    };
    return std::ranges::none_of(list, &IntegerRange::isEmpty) &&
           std::ranges::adjacent_find(list, runsInto) == list.end();
}

/// The same points in normal form.
Intervals normalForm(Intervals list) {
    if (isNormal(list))
        return list;
    // Sorted by begin, an interval can meet no fused one but the last.
    std::ranges::sort(list, {}, &IntegerRange::begin);
    Intervals fused;
    for (const IntegerRange& range : list) {
        if (range.isEmpty())
            continue;
        // [0,4], [5,9], [20,30] fuse to [0,9], [20,30]. An interval that lies inside the last one
        // changes nothing.
        if (fused.isEmpty() || range.begin() > std::int64_t{fused.last().end()} + 1)
            fused.append(range);
        else if (range.end() > fused.last().end())
            fused.last() = IntegerRange(fused.last().begin(), range.end());
    }
    return fused;
}

/// Of two lists in normal form.
Intervals intersection(const Intervals& a, const Intervals& b) {
    Intervals shared;
    // Whichever interval ends first can meet nothing further on in the other list, so that side
    // moves on. [0,9] with [2,3], [7,12] gives [2,3], then [7,9].
    for (int i = 0, j = 0; i < a.size() && j < b.size(); a[i].end() < b[j].end() ? ++i : ++j) {
        if (a[i].intersects(b[j]))
            shared.append(a[i].intersected(b[j]));
    }
    return shared;
}

/// Of two lists in normal form.
Intervals difference(const Intervals& list, const Intervals& taken) {
    Intervals gaps;
    // The first point not yet passed, in 64 bits so that it can stand one behind INT_MAX.
    std::int64_t next = INT_MIN;
    for (const IntegerRange& range : taken) {
        // Collects the complement: [3,5] taken leaves [INT_MIN,2] and [6,INT_MAX], which cuts a
        // list of [0,9] to [0,2], [6,9].
        if (next < range.begin())
            gaps.append(IntegerRange(static_cast<int>(next), range.begin() - 1));
        next = std::int64_t{range.end()} + 1;
    }
    // Fails when the last taken interval reaches INT_MAX, where no gap follows.
    if (next <= INT_MAX)
        gaps.append(IntegerRange(static_cast<int>(next), INT_MAX));
    return intersection(list, gaps);
}

/// With one more point at both ends of each interval.
Intervals widened(Intervals list) {
    // The clamp comes before the step, so an end at INT_MIN or INT_MAX stays where it is.
    for (IntegerRange& range : list)
        range = IntegerRange(std::max(range.begin(), INT_MIN + 1) - 1,
                             std::min(range.end(), INT_MAX - 1) + 1);
    // Widening can make neighbours overlap: [0,2], [4,6] become [-1,3], [3,7] and must be fused to
    // [-1,7] before the next sweep.
    return normalForm(std::move(list));
}

/// The points of an inside stretch that the rest gives up: where the rest goes on, it keeps the
/// boundary point of the cut.
IntegerRange cutFrom(const Intervals& rest, const IntegerRange& inside) {
    const auto goesOnBefore = [&inside](const IntegerRange& range) {
        return range.contains(inside.begin()) && range.begin() < inside.begin();
    };
    const auto goesOnAfter = [&inside](const IntegerRange& range) {
        return range.contains(inside.end()) && range.end() > inside.end();
    };
    // Each is 0 or 1, the number of points kept at that end.
    const int keptBefore = std::any_of(rest.begin(), rest.end(), goesOnBefore);
    const int keptAfter = std::any_of(rest.begin(), rest.end(), goesOnAfter);
    // Too short to lose a point: with a rest of [0,9], [5,6] would have to keep both its points,
    // while [5,7] still gives up point 6.
    if (std::int64_t{inside.end()} - inside.begin() < keptBefore + keptAfter)
        return IntegerRange();
    return IntegerRange(inside.begin() + keptBefore, inside.end() - keptAfter);
}

/// What a split leaves outside.
Intervals restBeside(Intervals list, const Intervals& inside) {
    // For [0,9] with [3,6] inside, the difference [0,2], [7,9] widens to [-1,3], [6,10]; cut back
    // to the list, that is [0,3], [6,9].
    if (isNormal(list))
        return intersection(list, widened(difference(list, inside)));
    // Each cut sees the list as the cuts before it left it.
    for (const IntegerRange& range : inside)
        list = cutFrom(list, range).substractedFrom(list);
    return list;
}

/// Lists of source items, each followed by the item made from it, are sorted by source, so that a
/// walk over thousands of strokes finds them fast. Gives the pair where the source begins.
int findPair(const nivu::List<InkItem>& pairs, const InkItem& source) {
    // Counts in pairs: the source of pair n is at 2n, the item made from it at 2n + 1.
    int low = 0;
    int high = pairs.size() / 2;
    while (low < high) {
        const int middle = low + (high - low) / 2;
        // Moves right only past smaller sources, so among equal sources the first pair is found.
        // The result is the number of pairs when all sources are smaller.
        if (pairs.at(2 * middle) < source)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

// `findPair` gives a place even when the source is absent, so both the bound and the source must
// be checked.
bool isPairOf(const nivu::List<InkItem>& pairs, int pair, const InkItem& source) {
    return pair < pairs.size() / 2 && pairs.at(2 * pair) == source;
}

// `pair` must be a place that keeps the sources sorted, or later searches miss.
void insertPair(nivu::List<InkItem>& pairs, int pair, const InkItem& source, const InkItem& made) {
    pairs.insert(2 * pair, source);
    pairs.insert(2 * pair + 1, made);
}

}  // namespace

ItemRange::ItemRange(const InkItem& item) : ItemRange(item, item.allPoints()) {}

ItemRange::ItemRange(const InkItem& item, const IntegerRange& range)
    : inkItem(item), intervals(nullptr) {
    // An empty interval is stored as a list even if it equals the points of an empty item, so such
    // an item is not whole.
    if (range.isEmpty() || range != item.allPoints())
        setRanges({range});
}

ItemRange::ItemRange(const InkItem& item, const Intervals& ranges) : inkItem(item) {
    setRanges(ranges);
}

int ItemRange::length() const {
    if (isWhole())
        return inkItem.length();
    std::uint32_t sum = 0;  // wraps when the intervals are nonsense
    // Points in two overlapping intervals count twice.
    for (const IntegerRange& range : ranges())
        sum += static_cast<std::uint32_t>(range.length());
    return static_cast<int>(sum);
}

void ItemRange::setRangeAt(int index, const IntegerRange& range) {
    if (index < 0 || index >= rangeCount())
        return;
    // Works on a copy, since other item ranges may share the list.
    Intervals changed = ranges();
    changed[index] = range;
    setRanges(std::move(changed));
}

void ItemRange::append(const IntegerRange& range) {
    setRanges(range.unitedTo(ranges()));
}

void ItemRange::append(const Intervals& ranges) {
    Intervals united = this->ranges();
    if (isNormal(united)) {
        // The added intervals may come in any order and overlap, as `normalForm` sorts and fuses
        // afterwards.
        united.extend(ranges);
        united = normalForm(std::move(united));
    } else {
        for (const IntegerRange& range : ranges)
            united = range.unitedTo(united);
    }
    setRanges(std::move(united));
}

ItemRange ItemRange::substracted(const ItemRange& other) const {
    // Different items share no points, so nothing is taken away.
    if (inkItem != other.inkItem)
        return *this;
    if (isWhole() && other.isWhole())
        return ItemRange();
    Intervals rest = ranges();
    if (isNormal(rest)) {
        rest = difference(rest, normalForm(other.ranges()));
    } else {
        for (const IntegerRange& range : other.ranges())
            rest = range.substractedFrom(rest);
    }
    return rest.isEmpty() ? ItemRange() : ItemRange(inkItem, rest);
}

ItemRange ItemRange::united(const ItemRange& other) const {
    ItemRange union_ = *this;
    if (inkItem == other.inkItem)
        union_.append(other.ranges());
    return union_;
}

ItemRange ItemRange::intersected(const ItemRange& other) const {
    if (inkItem != other.inkItem)
        return ItemRange();
    if (isWhole() && other.isWhole())
        return *this;
    return ItemRange(inkItem, intersection(normalForm(ranges()), normalForm(other.ranges())));
}

void ItemRange::split(const ItemRange& by, ItemRange& inside, ItemRange& outside) const {
    // `outside` is written first, so that `inside` may be this very object.
    if (inkItem != by.inkItem) {
        outside = *this;
        inside = ItemRange();
        return;
    }
    if (isWhole() && by.isWhole()) {
        inside = *this;
        outside = ItemRange();
        return;
    }
    // Both results are built aside and assigned last, so either argument may be this object or
    // `by`.
    const ItemRange within = intersected(by);
    const Intervals rest = restBeside(ranges(), within.ranges());
    ItemRange without;
    if (!rest.isEmpty()) {
        // Appending to an empty list brings the rest into normal form, and a rest of all points
        // becomes whole.
        without.setItem(inkItem);
        without.append(rest);
    }
    inside = within;
    outside = without;
}

ItemRange ItemRange::isolatedForwardLigatureRemoved() const {
    // Also guards the next step: a whole range has no list and an empty list has no last interval.
    if (isWhole() || isEmpty() || is(InkItem::StringHolder))
        return *this;
    const IntegerRange& last = intervals->last();
    // With 10 points, [0,4], [7,7] loses its last interval, while [0,4], [9,9] stays.
    if (last.begin() != last.end() || last.end() == inkItem.length() - 1)
        return *this;
    return rangeCount() == 1 ? ItemRange()
                             : ItemRange(inkItem, intervals->mid(0, rangeCount() - 1));
}

bool ItemRange::contains(const ItemRange& other) const {
    return isWhole() && other.isWhole() ? inkItem == other.inkItem : intersected(other) == other;
}

bool ItemRange::contains(const InkLocation& location) const {
    const auto covers = [&location](const IntegerRange& range) {
        return range.contains(location.point());
    };
    // The item is compared only once an interval covers the point.
    return std::ranges::any_of(ranges(), covers) && inkItem == location.item();
}

bool ItemRange::intersects(const ItemRange& other) const {
    return isWhole() && other.isWhole() ? inkItem == other.inkItem : !intersected(other).isEmpty();
}

ItemRange ItemRange::timeShifted(long long milliseconds) const {
    return timeStamp(inkItem.timeStamp().shifted(milliseconds));
}

ItemRange ItemRange::timeStamp(const nivu::TimeStamp& timeStamp) const {
    // The copy shares the interval list; just its item gets the new time.
    ItemRange stamped = *this;
    stamped.inkItem.setTimeStamp(timeStamp);
    return stamped;
}

ItemRange ItemRange::mapped(const nivu::Transform& transform, nivu::List<InkItem>& cache) const {
    // The transform is not part of the key, so one cache must serve one transform.
    const int pair = findPair(cache, inkItem);
    if (!isPairOf(cache, pair, inkItem))
        insertPair(cache, pair, inkItem, inkItem.mapped(transform));
    return ItemRange(cache.at(2 * pair + 1), ranges());
}

nivu::List<ItemRange> ItemRange::simplified(nivu::List<InkItem>& items,
                                            nivu::List<int>& offsets) const {
    if (offsets.size() != items.size() / 2) {  // from outside, and of no use
        items.clear();
        offsets.clear();
    }
    nivu::List<ItemRange> parts;
    for (const IntegerRange& interval : ranges()) {
        const IntegerRange known = interval.intersected(inkItem.allPoints());
        // Gives all empty stretches the same form.
        const IntegerRange range = known.isEmpty() ? IntegerRange() : known;
        // An item that begins at 10 and has 20 points holds [12,25], as 25 - 10 is below 20.
        const auto holdsRange = [&](int pair) {
            const int offset = offsets.at(pair);
            return offset <= range.begin() &&
                   range.end() - offset < items.at(2 * pair + 1).length();
        };
        int pair = findPair(items, inkItem);
        // One source can have several pairs, one for each stretch made so far; they stand side by
        // side.
        while (isPairOf(items, pair, inkItem) && !holdsRange(pair))
            ++pair;
        if (!isPairOf(items, pair, inkItem)) {
            // The place is behind all pairs of this source, which keeps the order. The offset goes
            // in at the same index, so both lists stay in step.
            insertPair(items, pair, inkItem, inkItem.simplified(range));
            offsets.insert(pair, range.begin());
        }
        const int offset = offsets.at(pair);
        ItemRange part(items.at(2 * pair + 1), Intervals());
        // Counted from the new item's first point: [12,25] with offset 10 becomes [2,15].
        part.append(IntegerRange(range.begin() - offset, range.end() - offset));
        parts.append(part);
    }
    return parts;
}

nivu::List<nivu::Path> ItemRange::extractPaths() const {
    nivu::List<nivu::Path> paths;
    if (is(InkItem::StringHolder))
        return paths;
    for (const IntegerRange& range : ranges()) {
        const nivu::Path path = inkItem.pathOf(range);
        // Drops empty paths, so there can be fewer paths than intervals.
        if (!path.isEmpty())
            paths.append(path);
    }
    return paths;
}

nivu::Rect ItemRange::boundingRect() const {
    // Intervals that reach beyond the item, such as [0,20] on 10 points, are not stored as whole
    // but still cover it.
    if (isWhole() || contains(ItemRange(inkItem)))
        return inkItem.boundingRect();
    nivu::Rect rect;
    for (const nivu::Path& path : extractPaths())
        rect = rect.united(InkItem::boundingRect(path));
    return rect;
}

std::uint64_t ItemRange::hashCode() const {
    nivu::HashFold hash;
    hash.add(inkItem.hashCode());
    for (const IntegerRange& range : ranges())
        hash.add(range.hashCode());
    return hash.value();
}

// Keeps one form for a full selection, on which `operator==` relies: with 10 points, [0,9] alone
// becomes null. A new list is made each time, so copies that share the old one don't change.
void ItemRange::setRanges(Intervals ranges) {
    if (ranges.size() == 1 && !inkItem.isEmpty() && ranges.first() == inkItem.allPoints())
        intervals = nullptr;
    else
        intervals = std::make_shared<Intervals>(std::move(ranges));
}

}  // namespace kx
