/*
 * Keeps selections of ink as lists of item ranges sorted by item, and computes unions,
 * intersections, differences and derived copies of them. Single insertions find their place by
 * binary search, while bulk unions gather all pieces, sort them if need be and fuse neighbours on
 * the same item. The set operations look up the items of one list in the other through an
 * InkFinder and build new lists. Copies share their data, so code that changes a list in place has
 * to get it from changingRanges(), which detaches it and drops the cached measurements.
 */
#include "ink/inkrange.h"

#include <algorithm>
#include <utility>

#include "ink/inkfinder.h"

namespace kx {

namespace {

/// The position, from `hint` on, of the item or of the first that it precedes.
int placeOf(const InkItem& item, const nivu::List<ItemRange>& ranges, int hint = 0) {
    // The clamp lets callers pass a stale or negative hint; a hint past the end gives the end
    // itself.
    const auto first = ranges.begin() + std::clamp(hint, 0, ranges.size());
    if (first == ranges.end() || item <= first->item())
        return static_cast<int>(first - ranges.begin());
    if (item > ranges.last().item())  // new ink is later than all other
        return ranges.size();
    // Needs the list sorted by item. The item lies after the first and not after the last here, so
    // the search ends on an existing element.
    const auto place = std::ranges::lower_bound(first, ranges.end(), item, {}, &ItemRange::item);
    return static_cast<int>(place - ranges.begin());
}

/// A stable sort that reads each item's time once: the items of a page lie all over the memory.
nivu::List<ItemRange> sortedByItem(nivu::List<ItemRange> ranges) {
    using Entry = std::pair<nivu::TimeStamp, ItemRange*>;
    std::vector<Entry> order;
    // The entries point into the parameter's own list, which must not grow or shrink until the
    // last one is moved out.
    order.reserve(ranges.vector().size());
    for (ItemRange& range : ranges)
        order.emplace_back(range.item().timeStamp(), &range);
    // Items with equal times fall back to the item order. Pieces of the same item compare equal
    // and keep the order they came in.
    std::ranges::stable_sort(order, [](const Entry& a, const Entry& b) {
        return a.first != b.first ? a.first < b.first : a.second->item() < b.second->item();
    });
    nivu::List<ItemRange> sorted;
    sorted.reserve(ranges.size());
    for (const Entry& entry : order)
        sorted.append(std::move(*entry.second));
    return sorted;
}

/// Makes one of neighbours on the same item, from the position on.
void fuseSameItems(nivu::List<ItemRange>& ranges, int position) {
    // Compacts in place, with `last` as the end of the finished part. Items A A B B C become A B
    // C: the second A and B are merged into their predecessors, B moves to 1 and C to 2, and the
    // two leftover slots are removed.
    int last = position;
    for (int next = position + 1; next < ranges.size(); ++next) {
        if (ranges.at(next).item() == ranges.at(last).item())
            ranges[last].append(ranges.at(next).ranges());
        else if (++last != next)
            ranges[last] = std::move(ranges[next]);
    }
    while (ranges.size() > last + 1)
        ranges.remove(ranges.size() - 1);
}

/// Calls `visit` with the two ranges on each item that both list, in order. Walks along the
/// shorter. Never goes back in `a`, even when `b` came from outside with its items out of order or
/// twice: what is made of `a` would hold them twice.
template <class Visit>
void forSharedItems(const InkRange& a, const InkRange& b, Visit visit) {
    const bool alongA = a.rangeCount() <= b.rangeCount();
    InkFinder longer(alongA ? b : a);
    // Points at the first element of `a` not yet handed out; a match before it is skipped. This
    // comparison works because both branches yield pointers into the list of `a`.
    const ItemRange* unvisited = a.ranges().vector().data();
    for (const ItemRange& range : (alongA ? a : b).ranges()) {
        const ItemRange* const same = longer.rangeOn(range.item());
        const ItemRange* const ofA = alongA ? &range : same;
        if (!same || ofA < unvisited)
            continue;
        visit(*ofA, alongA ? *same : range);
        unvisited = ofA + 1;
    }
}

/// Whether the part is a copy of a stretch of the range's list, and all of it has ink.
bool isStretchOf(const InkRange& range, const InkRange& part) {
    const int begin = part.rangeCount() == 0 ? 0 : placeOf(part.rangeAt(0).item(), range.ranges());
    // The count is tested first because std::equal gets no end for the second list: with five
    // items, a part of three that begins at 3 would be read past the end. A part without items
    // passes.
    return part.rangeCount() <= range.rangeCount() - begin &&
           std::equal(part.ranges().begin(), part.ranges().end(), range.ranges().begin() + begin,
                      [](const ItemRange& a, const ItemRange& b) {
                          // Ranges without ink are refused because intersected() returns the part
                          // as it is, while its normal path drops them.
                          return a.sharesDataWith(b) && !a.isEmpty();
                      });
}

std::uint32_t bitOf(InkItem::Type type) {
    // Shifting a 32-bit value by 32 or more is undefined, so types from 31 on share the top bit.
    return 1u << std::min(static_cast<unsigned int>(type), 31u);
}

template <class Derive>
InkRange derived(const InkRange& range, Derive derive) {
    InkRange result;
    // Goes through append, so the result is in item order even if the derived items sort
    // differently, and ranges that land on the same item are merged.
    for (const ItemRange& itemRange : range.ranges())
        result.append(derive(itemRange));
    return result;
}

InkLocation startLocation(const ItemRange& range, const IntegerRange& interval) {
    InkLocation location(range.item());
    // For an interval that starts at point 0 the setter refuses, and the location keeps its
    // default, the beginning of the item.
    location.setInsideStrokeAtPoint(interval.begin());
    return location;
}

InkLocation endLocation(const ItemRange& range, const IntegerRange& interval) {
    InkLocation location(range.item());
    // In a stroke of five points, an interval ending at 3 gives a location inside the stroke; one
    // ending at 4 is refused by the setter and becomes the end of the item.
    if (!location.setInsideStrokeAtPoint(interval.end()))
        location.setAtEndOfStroke();
    return location;
}

bool hasInk(const ItemRange& range) {
    return !range.isEmpty();
}

/// The first item range with ink, null without any.
const ItemRange* firstWithInk(const nivu::List<ItemRange>& ranges) {
    const auto found = std::ranges::find_if(ranges, hasInk);
    return found == ranges.end() ? nullptr : &*found;
}

const ItemRange* lastWithInk(const nivu::List<ItemRange>& ranges) {
    const auto& all = ranges.vector();
    const auto found = std::find_if(all.rbegin(), all.rend(), hasInk);
    return found == all.rend() ? nullptr : &*found;
}

}  // namespace

InkRange::InkRange(const ItemRange& range)
    : InkRange(nivu::List<ItemRange>(std::vector(1, range))) {}

InkRange::InkRange(const InkItem& item) : InkRange(ItemRange(item)) {}

InkRange::InkRange(nivu::List<ItemRange> ranges)
    : CopyOnWriteData(std::make_shared<InkRangeData>(InkRangeData{std::move(ranges), {}, {}, {}})) {
}

bool InkRange::isEmpty() const {
    // A range can list items and still be empty, when none of its item ranges has a point
    // selected.
    return !firstWithInk(ranges());
}

bool InkRange::is(InkItem::Type type) const {
    return (types() & ~bitOf(type)) == 0;
}

bool InkRange::has(InkItem::Type type) const {
    return (types() & bitOf(type)) != 0;
}

int InkRange::length() const {
    std::uint32_t sum = 0;  // wraps when the intervals are nonsense
    // Unsigned addition is defined on overflow, and a negative length still counts correctly: 5
    // and -1 give 4.
    for (const ItemRange& range : ranges())
        sum += static_cast<std::uint32_t>(range.length());
    return static_cast<int>(sum);
}

int InkRange::computeInsertIndex(const ItemRange& range, int hint) const {
    return placeOf(range.item(), ranges(), hint);
}

// An item already listed gets the new intervals merged into its entry; otherwise the range is
// inserted where the sort order wants it. The copy is taken before the list is detached or
// shifted, since either could change what `range` refers to.
int InkRange::append(const ItemRange& range, int hint) {
    ItemRange added = range;  // may be one of this range's own
    nivu::List<ItemRange>& own = changingRanges();
    const int place = placeOf(added.item(), own, hint);
    if (place < own.size() && own.at(place).item() == added.item())
        own[place].append(added.ranges());
    else
        own.insert(place, std::move(added));
    return place;
}

InkRange& InkRange::append(const InkRange& other) {
    if (other.ranges().isEmpty())
        return *this;
    if (ranges().isEmpty())
        return *this = other;
    const InkRange added = other;  // may be this range itself
    nivu::List<ItemRange>& own = changingRanges();
    const int ownCount = own.size();
    const int place = placeOf(added.rangeAt(0).item(), own);
    // With items 1 2 7 8 and added 4 5, the place is 2, and 7 lies behind 5, so nothing
    // interleaves or coincides. The list grows to six, 7 8 move to the end and 4 5 fill the gap.
    if (place < ownCount && !(own.at(place).item() <= added.ranges().last().item())) {
        // All of it fits into one gap, as a word does that was written in between.
        own.extend(added.ranges());
        std::move_backward(own.begin() + place, own.begin() + ownCount, own.end());
        std::ranges::copy(added.ranges(), own.begin() + place);
        return *this;
    }
    own.extend(added.ranges());
    // Both halves are sorted, and everything before `place` precedes the first added item, so
    // merging and fusing can start there. The merge is stable: on a shared item the own range
    // comes first and takes in the added one.
    std::ranges::inplace_merge(own.begin() + place, own.begin() + ownCount, own.end(), {},
                               &ItemRange::item);
    fuseSameItems(own, place);
    return *this;
}

void InkRange::setRanges(const nivu::List<ItemRange>& ranges) {
    *this = InkRange(ranges);
}

void InkRange::replaceRangeAt(int index, const ItemRange& range) {
    if (index < 0 || index >= rangeCount())
        return;
    ItemRange replacement = range;  // may be one of this range's own
    changingRanges()[index] = std::move(replacement);
}

InkRange InkRange::united(const InkRange& other) const {
    return InkRange(*this).append(other);
}

InkRange InkRange::unionOf(const nivu::List<InkRange>& parts) {
    // A single part is returned as it is and keeps its cached measurements.
    if (parts.size() == 1)
        return parts.first();
    int count = 0;
    for (const InkRange& part : parts)
        count += part.rangeCount();
    nivu::List<ItemRange> all;
    all.reserve(count);
    for (const InkRange& part : parts)
        for (const ItemRange& range : part.ranges())
            all.append(range);
    return fromPieces(std::move(all));
}

InkRange InkRange::fromPieces(nivu::List<ItemRange> pieces) {
    if (pieces.isEmpty())
        return InkRange();
    const auto isOutOfOrder = [](const ItemRange& a, const ItemRange& b) {
        return b.item() <= a.item();
    };
    // The test also catches equal neighbours, so a strictly ascending list passes untouched. Items
    // 3 1 3 are sorted to 1 3 3 and fused to 1 3; for 1 3 3 the sort is skipped and only the
    // fusing runs.
    if (std::ranges::adjacent_find(pieces, isOutOfOrder) != pieces.end()) {
        if (!std::ranges::is_sorted(pieces, {}, &ItemRange::item))
            pieces = sortedByItem(std::move(pieces));
        fuseSameItems(pieces, 0);
    }
    return InkRange(std::move(pieces));
}

InkRange InkRange::intersected(const InkRange& other) const {
    // Both shortcuts hand back an existing range, which saves building a list and keeps its cached
    // measurements.
    if (other.contains(*this))
        return *this;
    if (isStretchOf(*this, other))
        return other;
    nivu::List<ItemRange> shared;
    shared.reserve(std::min(rangeCount(), other.rangeCount()));
    forSharedItems(*this, other, [&shared](const ItemRange& own, const ItemRange& same) {
        // Equal ranges need no interval work, but they can both be empty, so the test below
        // applies to them too.
        ItemRange part = own == same ? own : own.intersected(same);
        if (!part.isEmpty())
            shared.append(std::move(part));
    });
    return InkRange(std::move(shared));
}

InkRange InkRange::substracted(const InkRange& other) const {
    if (other.ranges().isEmpty())
        return *this;
    nivu::List<ItemRange> rest;
    rest.reserve(rangeCount());
    // `next` is the first own range not dealt with yet. For items A B C minus B, keepUpTo copies
    // A, `next` moves behind B, what is left of B is added, and the last call copies C. This
    // relies on forSharedItems visiting the own ranges in ascending order.
    const ItemRange* next = ranges().vector().data();
    const ItemRange* const end = next + rangeCount();
    const auto keepUpTo = [&](const ItemRange* stop) {
        for (; next < stop; ++next)
            if (!next->isEmpty())
                rest.append(*next);
    };
    forSharedItems(*this, other, [&](const ItemRange& own, const ItemRange& same) {
        keepUpTo(&own);
        next = &own + 1;
        ItemRange part = own.substracted(same);
        if (!part.isEmpty())
            rest.append(std::move(part));
    });
    keepUpTo(end);
    return InkRange(std::move(rest));
}

void InkRange::split(const InkRange& by, InkRange& inside, InkRange& outside) const {
    nivu::List<ItemRange> within;
    nivu::List<ItemRange> without;
    within.reserve(std::min(rangeCount(), by.rangeCount()));
    without.reserve(rangeCount() - by.rangeCount());
    InkFinder cuts(by);
    for (const ItemRange& range : ranges()) {
        const ItemRange* const cut = cuts.rangeOn(range.item());
        if (!cut) {
            // An item that `by` does not list goes to the outside as it is, even without ink.
            without.append(range);
            continue;
        }
        ItemRange in;
        ItemRange out;
        range.split(*cut, in, out);
        if (!out.isEmpty())
            without.append(std::move(out));
        if (!in.isEmpty())
            within.append(std::move(in));
    }
    // The results are assigned only after the walk, so the loop reads the old list even when one
    // of them is this range.
    inside = fromPieces(std::move(within));
    outside = fromPieces(std::move(without));
}

bool InkRange::contains(const InkRange& other) const {
    return sharesDataWith(other) || InkFinder(*this).contains(other);
}

bool InkRange::contains(const InkLocation& location) const {
    const ItemRange* const range = InkFinder(*this).rangeOn(location.item());
    return range && range->contains(location);
}

bool InkRange::intersects(const InkRange& other) const {
    // Intersecting is symmetric, so the finder can be set on the longer list and be asked for the
    // shorter.
    return rangeCount() < other.rangeCount() ? InkFinder(other).intersects(*this)
                                             : InkFinder(*this).intersects(other);
}

InkRange InkRange::filtered(InkItem::Type type) const {
    InkRange result;
    // The cached type bits spare the walk when nothing can match. Each range is still tested
    // below, as high types share a bit.
    if (!has(type))
        return result;
    for (const ItemRange& range : ranges()) {
        if (range.is(type))
            result.append(range);
    }
    return result;
}

InkRange InkRange::isolatedForwardLigatureRemoved() const {
    // Returns the range itself, caches included, when every item is selected whole; this also
    // covers a range without items.
    if (std::ranges::all_of(ranges(), &ItemRange::isWhole))
        return *this;
    return derived(*this,
                   [](const ItemRange& range) { return range.isolatedForwardLigatureRemoved(); });
}

InkLocation InkRange::begin() const {
    const ItemRange* const first = firstWithInk(ranges());
    return first ? startLocation(*first, first->ranges().first()) : InkLocation();
}

InkLocation InkRange::end() const {
    const ItemRange* const last = lastWithInk(ranges());
    // An empty range still gets a location marked as the end of a default item, whereas begin()
    // gives one at the beginning.
    return last ? endLocation(*last, last->ranges().last())
                : endLocation(ItemRange(), IntegerRange());
}

nivu::TimeStamp InkRange::timeStamp() const {
    const ItemRange* const last = lastWithInk(ranges());
    return last ? last->item().timeStampAt(last->ranges().last().end()) : nivu::TimeStamp();
}

int InkRange::duration() const {
    const ItemRange* const first = firstWithInk(ranges());
    // Must come before the subtraction, which needs a first point.
    if (!first)
        return 0;
    return static_cast<int>(timeStamp() -
                            first->item().timeStampAt(first->ranges().first().begin()));
}

InkRange InkRange::mapped(const nivu::Transform& transform, nivu::List<InkItem>& cache) const {
    return derived(*this, [&](const ItemRange& range) { return range.mapped(transform, cache); });
}

InkRange InkRange::simplified(nivu::List<InkItem>& items, nivu::List<int>& offsets) const {
    InkRange result;
    for (const ItemRange& range : ranges()) {
        // One item range can yield several parts; append sorts them in and merges those on the
        // same item.
        for (const ItemRange& part : range.simplified(items, offsets))
            result.append(part);
    }
    return result;
}

InkRange InkRange::timeShifted(long long milliseconds) const {
    return derived(*this, [=](const ItemRange& range) { return range.timeShifted(milliseconds); });
}

InkRange InkRange::timeStamp(const nivu::TimeStamp& timeStamp) const {
    return derived(*this, [&](const ItemRange& range) { return range.timeStamp(timeStamp); });
}

nivu::List<InkLocation> InkRange::limits() const {
    nivu::List<InkLocation> locations;
    for (const ItemRange& range : ranges()) {
        for (const IntegerRange& interval : range.ranges()) {
            // Locations come in pairs, start then end, so the list is twice as long as the number
            // of intervals.
            locations.append(startLocation(range, interval));
            locations.append(endLocation(range, interval));
        }
    }
    return locations;
}

std::uint64_t InkRange::hashCode() const {
    nivu::HashFold hash;
    hash.add(static_cast<std::uint64_t>(rangeCount()));
    for (const ItemRange& range : ranges())
        hash.add(range.hashCode());
    return hash.value();
}

std::uint32_t InkRange::types() const {
    // Counts listed items even when none of their points is selected, so is() and has() do too.
    return data->typesCache.get([this] {
        std::uint32_t bits = 0;
        for (const ItemRange& range : ranges())
            bits |= bitOf(range.item().type());
        return bits;
    });
}

// Every change in place has to start here. Measure nothing before the change is complete, or the
// caches would be filled from a half-changed list and keep that value.
nivu::List<ItemRange>& InkRange::changingRanges() {
    detach();
    data->barycenterCache.clear();
    data->boundingRectCache.clear();
    data->typesCache.clear();
    return data->ranges;
}

bool operator==(const InkRange& a, const InkRange& b) {
    return a.sharesDataWith(b) || a.ranges() == b.ranges();
}

}  // namespace kx
