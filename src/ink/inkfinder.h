#pragma once

#include <span>

#include "ink/inkrange.h"

namespace kx {

/// Looks ink up in one range again and again. It goes on from what it found last, so that a walk
/// in the order of writing takes no search. The range must outlive it and stay unchanged.
class InkFinder {
public:
    explicit InkFinder(const InkRange& range)
        : ranges(range.ranges().vector()), next(ranges.begin()) {}
    explicit InkFinder(InkRange&&) = delete;

    /// What the range holds of the item; null when it doesn't list it.
    const ItemRange* rangeOn(const InkItem& item) {
        return next != ranges.end() && next->item().sharesDataWith(item) ? &*next++ : search(item);
    }

    // As those of `InkRange`.
    bool contains(const InkRange& ink);
    bool intersects(const InkRange& ink);

private:
    const ItemRange* search(const InkItem& item);

    const std::span<const ItemRange> ranges;
    std::span<const ItemRange>::iterator next;
};

}  // namespace kx
