#include "ink/itemrange.h"

#include <algorithm>
#include <utility>

namespace kx {

namespace {

/// The points of an inside stretch that the rest gives up: where the rest goes on, it keeps the
/// boundary point of the cut.
IntegerRange cutFrom(const nivu::List<IntegerRange>& rest, const IntegerRange& inside) {
    const auto goesOnBefore = [&inside](const IntegerRange& range) {
        return range.contains(inside.begin()) && range.begin() < inside.begin();
    };
    const auto goesOnAfter = [&inside](const IntegerRange& range) {
        return range.contains(inside.end()) && range.end() > inside.end();
    };
    const int keptBefore = std::any_of(rest.begin(), rest.end(), goesOnBefore);
    const int keptAfter = std::any_of(rest.begin(), rest.end(), goesOnAfter);
    if (std::int64_t{inside.end()} - inside.begin() < keptBefore + keptAfter)
        return IntegerRange();
    return IntegerRange(inside.begin() + keptBefore, inside.end() - keptAfter);
}

/// Lists of source items, each followed by the item made from it, are sorted by source, so that a
/// walk over thousands of strokes finds them fast. Gives the pair where the source begins.
int findPair(const nivu::List<InkItem>& pairs, const InkItem& source) {
    int low = 0;
    int high = pairs.size() / 2;
    while (low < high) {
        const int middle = low + (high - low) / 2;
        if (pairs.at(2 * middle) < source)
            low = middle + 1;
        else
            high = middle;
    }
    return low;
}

bool isPairOf(const nivu::List<InkItem>& pairs, int pair, const InkItem& source) {
    return pair < pairs.size() / 2 && pairs.at(2 * pair) == source;
}

void insertPair(nivu::List<InkItem>& pairs, int pair, const InkItem& source, const InkItem& made) {
    pairs.insert(2 * pair, source);
    pairs.insert(2 * pair + 1, made);
}

}  // namespace

ItemRange::ItemRange(const InkItem& item) : ItemRange(item, item.allPoints()) {}

ItemRange::ItemRange(const InkItem& item, const IntegerRange& range)
    : inkItem(item), isWhole(!range.isEmpty() && range == item.allPoints()) {
    if (!isWhole)
        intervals.append(range);
}

ItemRange::ItemRange(const InkItem& item, const nivu::List<IntegerRange>& ranges) : inkItem(item) {
    setRanges(ranges);
}

int ItemRange::length() const {
    if (isWhole)
        return inkItem.length();
    std::uint32_t sum = 0;  // wraps when the intervals are nonsense
    for (const IntegerRange& range : ranges())
        sum += static_cast<std::uint32_t>(range.length());
    return static_cast<int>(sum);
}

void ItemRange::setRangeAt(int index, const IntegerRange& range) {
    if (index < 0 || index >= rangeCount())
        return;
    nivu::List<IntegerRange> changed = ranges();
    changed[index] = range;
    setRanges(std::move(changed));
}

void ItemRange::append(const IntegerRange& range) {
    setRanges(range.unitedTo(ranges()));
}

void ItemRange::append(const nivu::List<IntegerRange>& ranges) {
    nivu::List<IntegerRange> united = this->ranges();
    for (const IntegerRange& range : ranges)
        united = range.unitedTo(united);
    setRanges(std::move(united));
}

ItemRange ItemRange::substracted(const ItemRange& other) const {
    if (inkItem != other.inkItem)
        return *this;
    if (isWhole && other.isWhole)
        return ItemRange();
    nivu::List<IntegerRange> rest = ranges();
    for (const IntegerRange& range : other.ranges())
        rest = range.substractedFrom(rest);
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
    if (isWhole && other.isWhole)
        return *this;
    ItemRange shared(inkItem, nivu::List<IntegerRange>());
    for (const IntegerRange& range : other.ranges())
        shared.append(range.intersectedWith(ranges()));
    return shared;
}

void ItemRange::split(const ItemRange& by, ItemRange& inside, ItemRange& outside) const {
    if (inkItem != by.inkItem) {
        outside = *this;
        inside = ItemRange();
        return;
    }
    if (isWhole && by.isWhole) {
        inside = *this;
        outside = ItemRange();
        return;
    }
    const ItemRange within = intersected(by);
    nivu::List<IntegerRange> rest = ranges();
    for (const IntegerRange& range : within.ranges())
        rest = cutFrom(rest, range).substractedFrom(rest);
    ItemRange without;
    if (!rest.isEmpty()) {
        without.setItem(inkItem);
        without.append(rest);
    }
    inside = within;
    outside = without;
}

ItemRange ItemRange::isolatedForwardLigatureRemoved() const {
    if (isWhole || isEmpty() || is(InkItem::StringHolder))
        return *this;
    const IntegerRange& last = intervals.last();
    if (last.begin() != last.end() || last.end() == inkItem.length() - 1)
        return *this;
    return rangeCount() == 1 ? ItemRange() : ItemRange(inkItem, intervals.mid(0, rangeCount() - 1));
}

bool ItemRange::contains(const ItemRange& other) const {
    return isWhole && other.isWhole ? inkItem == other.inkItem : intersected(other) == other;
}

bool ItemRange::contains(const InkLocation& location) const {
    const auto covers = [&location](const IntegerRange& range) {
        return range.contains(location.point());
    };
    return std::ranges::any_of(ranges(), covers) && inkItem == location.item();
}

bool ItemRange::intersects(const ItemRange& other) const {
    return isWhole && other.isWhole ? inkItem == other.inkItem : !intersected(other).isEmpty();
}

ItemRange ItemRange::timeShifted(long long milliseconds) const {
    return timeStamp(inkItem.timeStamp().shifted(milliseconds));
}

ItemRange ItemRange::timeStamp(const nivu::TimeStamp& timeStamp) const {
    ItemRange stamped = *this;
    stamped.inkItem.setTimeStamp(timeStamp);
    return stamped;
}

ItemRange ItemRange::mapped(const nivu::Transform& transform, nivu::List<InkItem>& cache) const {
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
        const IntegerRange range = known.isEmpty() ? IntegerRange() : known;
        const auto holdsRange = [&](int pair) {
            const int offset = offsets.at(pair);
            return offset <= range.begin() &&
                   range.end() - offset < items.at(2 * pair + 1).length();
        };
        int pair = findPair(items, inkItem);
        while (isPairOf(items, pair, inkItem) && !holdsRange(pair))
            ++pair;
        if (!isPairOf(items, pair, inkItem)) {
            insertPair(items, pair, inkItem, inkItem.simplified(range));
            offsets.insert(pair, range.begin());
        }
        const int offset = offsets.at(pair);
        ItemRange part(items.at(2 * pair + 1), nivu::List<IntegerRange>());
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
        if (!path.isEmpty())
            paths.append(path);
    }
    return paths;
}

nivu::Rect ItemRange::boundingRect() const {
    if (isWhole || contains(ItemRange(inkItem)))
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

void ItemRange::setRanges(nivu::List<IntegerRange> ranges) {
    isWhole = ranges.size() == 1 && !inkItem.isEmpty() && ranges.first() == inkItem.allPoints();
    intervals = isWhole ? nivu::List<IntegerRange>() : std::move(ranges);
}

}  // namespace kx
