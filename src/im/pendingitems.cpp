/*
 * Finds which pending items of one field are missing from the next, and offers small filters for
 * item lists. pendingItemsLackingIn() first takes out the items that are there unchanged, then
 * matches the remaining strokes by time stamp, duration and length, so that a stroke that was only
 * moved does not count as missing.
 */
#include "im/pendingitems.h"

#include <set>
#include <tuple>

namespace kx {

namespace {

/// What stays of a stroke that is moved.
using Writing = std::tuple<nivu::TimeStamp, std::uint32_t, int>;

Writing writingOf(const InkItem& stroke) {
    return {stroke.timeStamp(), stroke.duration(), stroke.length()};
}

}  // namespace

nivu::List<InkItem> flowMarkers(const nivu::List<InkItem>& items) {
    nivu::List<InkItem> markers;
    for (const InkItem& item : items)
        if (item.is(InkItem::FlowMarker))
            markers.append(item);
    return markers;
}

int countWithoutFlowMarkers(const nivu::List<InkItem>& items) {
    return items.size() - flowMarkers(items).size();
}

nivu::List<InkItem> itemsWithout(const nivu::List<InkItem>& items,
                                 const nivu::List<InkItem>& others) {
    if (others.isEmpty())
        return items;
    // Duplicates are counted: a, a, b without a leaves a, b, since each match is used up once.
    std::multiset<InkItem> excluded(others.begin(), others.end());
    nivu::List<InkItem> left;
    for (const InkItem& item : items) {
        const auto found = excluded.find(item);
        if (found == excluded.end())
            left.append(item);
        else
            excluded.erase(found);
    }
    return left;
}

nivu::List<InkItem> pendingItemsLackingIn(const InkField& next, const InkField& before) {
    const nivu::List<InkItem> pending = before.pendingStrokes();
    if (pending.isEmpty())
        return pending;
    // An item with another time stamp cannot match in either step, so only these are compared.
    std::set<nivu::TimeStamp> times;
    for (const InkItem& item : pending)
        times.insert(item.timeStamp());
    const auto itemsOfTheirTime = [&times](const InkField& field) {
        nivu::List<InkItem> items;
        for (const InkItem& item : field.items())
            if (times.contains(item.timeStamp()))
                items.append(item);
        return items;
    };
    const nivu::List<InkItem> there = itemsOfTheirTime(next);
    const nivu::List<InkItem> notThere = itemsWithout(pending, there);
    if (notThere.isEmpty())
        return notThere;

    // Strokes that the earlier field already had are left out, so that old ink cannot pass for a
    // moved stroke.
    std::multiset<Writing> moved;
    for (const InkItem& item : itemsWithout(there, itemsOfTheirTime(before)))
        if (item.is(InkItem::Stroke))
            moved.insert(writingOf(item));
    nivu::List<InkItem> lacking;
    for (const InkItem& item : notThere) {
        // Each moved stroke accounts for one item: two alike missing and one moved leave one
        // lacking. Items other than strokes are not matched this way.
        const auto same = item.is(InkItem::Stroke) ? moved.find(writingOf(item)) : moved.end();
        if (same == moved.end())
            lacking.append(item);
        else
            moved.erase(same);
    }
    return lacking;
}

}  // namespace kx
