/*
 * Does the interval arithmetic behind point selections. The list operations expect intervals
 * sorted by their begin and return new lists, and subtraction is built on union.
 */
#include "ink/integerrange.h"

#include "core/hash.h"

namespace kx {

namespace {

bool overlapsOrTouches(const IntegerRange& range, const IntegerRange& next) {
    // Widened so that an end at the largest int does not overflow. [0,3] and [4,6] touch, as 4 <=
    // 3 + 1.
    return next.begin() <= std::int64_t{range.end()} + 1;
}

}  // namespace

int IntegerRange::length() const {
    return static_cast<int>(std::int64_t{last} - first + 1);
}

bool IntegerRange::contains(const IntegerRange& other) const {
    return !isEmpty() && first <= other.first && other.last <= last;
}

bool IntegerRange::intersects(const IntegerRange& other) const {
    return !isEmpty() && !other.isEmpty() && first <= other.last && other.first <= last;
}

nivu::List<IntegerRange> IntegerRange::unitedTo(const nivu::List<IntegerRange>& list) const {
    if (isEmpty())
        return list;
    const auto isBehind = [this](const IntegerRange& range) { return range.first > first; };
    const auto behind = std::find_if(list.begin(), list.end(), isBehind);

    nivu::List<IntegerRange> united;
    united.reserve(list.size() + 1);
    // Intervals that begin no later than this one are copied; fusing starts with this one. Adding
    // [3,6] to [0,2] [6,8] [12,14] gives [0,8] [12,14].
    std::for_each(list.begin(), behind, [&](const IntegerRange& range) { united.append(range); });
    const auto addFused = [&united](const IntegerRange& range) {
        if (united.isEmpty() || !overlapsOrTouches(united.last(), range))
            united.append(range);
        else
            united.last().last = std::max(united.last().last, range.last);
    };
    addFused(*this);
    std::for_each(behind, list.end(), addFused);
    return united;
}

nivu::List<IntegerRange> IntegerRange::substractedFrom(const nivu::List<IntegerRange>& list) const {
    if (isEmpty() || list.isEmpty())
        return list;
    // Uniting first leaves one block that holds this whole interval, so the search below finds it.
    // For [0,4] [8,9] minus [3,8] the block is [0,9], and [0,2] [9,9] remain.
    nivu::List<IntegerRange> rest = unitedTo(list);
    const auto reachesOver = [this](const IntegerRange& range) { return range.last >= last; };
    const auto block = std::find_if(rest.begin(), rest.end(), reachesOver);
    const int position = static_cast<int>(block - rest.begin());
    const IntegerRange fused = *block;  // holds all of this interval
    rest.remove(position);
    // The tail goes in before the head: both use the same position, so the head ends up in front.
    if (last < fused.last)
        rest.insert(position, IntegerRange(last + 1, fused.last));
    if (fused.first < first)
        rest.insert(position, IntegerRange(fused.first, first - 1));
    return rest;
}

nivu::List<IntegerRange> IntegerRange::intersectedWith(const nivu::List<IntegerRange>& list) const {
    nivu::List<IntegerRange> covered;
    for (const IntegerRange& range : list) {
        if (!intersects(range))
            continue;
        const IntegerRange part = intersected(range);
        // [2,6] against [0,3] [4,9] yields the parts [2,3] and [4,6], which touch and fuse to
        // [2,6].
        if (covered.isEmpty() || !overlapsOrTouches(covered.last(), part))
            covered.append(part);
        else
            covered = part.unitedTo(covered);
    }
    return covered;
}

std::uint64_t IntegerRange::hashCode() const {
    return nivu::HashFold()
        .add(static_cast<std::uint64_t>(first))
        .add(static_cast<std::uint64_t>(last))
        .value();
}

}  // namespace kx
