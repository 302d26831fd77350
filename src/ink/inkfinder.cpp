/*
 * Tells whether one range lists, contains or overlaps ink, using a cursor, `next`, that all
 * lookups share and move. A hit leaves it just behind the range found; a failed `search` leaves it
 * at the first range not below the item. The ranges must stand in item order, since `search`
 * bisects them.
 */
#include "ink/inkfinder.h"

#include <algorithm>
#include <tuple>

namespace kx {

bool InkFinder::contains(const InkRange& ink) {
    const auto areCopies = [](const ItemRange& a, const ItemRange& b) {
        return a.sharesDataWith(b);
    };
    for (auto piece = ink.ranges().begin(), end = ink.ranges().end();; ++piece) {
        // Skips the stretch where both sides share data, without comparing items.
        std::tie(piece, next) = std::mismatch(piece, end, next, ranges.end(), areCopies);
        if (piece == end)
            return true;
        if (piece->isEmpty())
            continue;
        const ItemRange* const same = rangeOn(piece->item());
        if (!same || (*same != *piece && !same->contains(*piece)))
            return false;
    }
}

bool InkFinder::intersects(const InkRange& ink) {
    for (const ItemRange& range : ink.ranges()) {
        const ItemRange* const same = rangeOn(range.item());
        if (same && same->intersects(range))
            return true;
    }
    return false;
}

const ItemRange* InkFinder::search(const InkItem& item) {
    constexpr std::ptrdiff_t strokesOfAWord = 8;
    const auto placeIn = [&item](auto begin, auto end) {
        return std::partition_point(
            begin, end, [&item](const ItemRange& range) { return range.item() < item; });
    };
    if (next != ranges.end() && next->item() < item) {
        // Mostly it is the next word's, a few strokes on.
        const auto near = next + std::min(strokesOfAWord, ranges.end() - next);
        // With `next` at 3 of 20 ranges, `near` is 11: if range 10 is below the item, 11 to 19 are
        // searched, else 4 to 10.
        next = near[-1].item() < item ? placeIn(near, ranges.end()) : placeIn(next + 1, near);
    } else if (next != ranges.begin() && item <= next[-1].item()) {
        const bool isSameAgain = next[-1].item() == item;
        next = isSameAgain ? next - 1 : placeIn(ranges.begin(), next);
    }
    return next != ranges.end() && next->item() == item ? &*next++ : nullptr;
}

}  // namespace kx
