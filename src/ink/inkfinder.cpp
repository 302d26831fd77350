#include "ink/inkfinder.h"

#include <algorithm>

namespace kx {

bool InkFinder::contains(const InkRange& ink) {
    for (const ItemRange& range : ink.ranges()) {
        if (range.isEmpty())
            continue;
        const ItemRange* const same = rangeOn(range.item());
        if (!same ||
            !((same->isWhole() && range.isWhole()) || *same == range || same->contains(range)))
            return false;
    }
    return true;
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
    const auto placeIn = [&item](auto begin, auto end) {
        return std::ranges::lower_bound(begin, end, item, {}, &ItemRange::item);
    };
    if (next != ranges.end() && next->item() < item) {
        const bool isNew = ranges.back().item() < item;
        next = isNew ? ranges.end() : placeIn(next + 1, ranges.end());
    } else if (next != ranges.begin() && item <= next[-1].item()) {
        const bool isSameAgain = next[-1].item() == item;
        next = isSameAgain ? next - 1 : placeIn(ranges.begin(), next);
    }
    return next != ranges.end() && next->item() == item ? &*next++ : nullptr;
}

}  // namespace kx
