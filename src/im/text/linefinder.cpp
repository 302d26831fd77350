/*
 * Flattens the lines into one list of ink pieces sorted by item, and finds a piece's line by
 * moving a cursor through that list. The cursor stays where the last query ended, so queries in
 * writing order take few steps and others fall back on a binary search.
 */
#include "im/text/linefinder.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace kx {

namespace {

constexpr auto itemOf = [](const auto& part) -> const InkItem& { return part.first->item(); };

}  // namespace

LineFinder::LineFinder(const nivu::List<InkRange>& lines) : lines(lines) {
    size_t count = 0;
    for (const InkRange& line : lines)
        count += line.ranges().vector().size();
    parts.reserve(count);
    bool isSorted = true;
    for (int i = 0; i < lines.size(); ++i) {
        // From the member and not the parameter, as the parts keep pointers into these ranges.
        const InkRange& line = this->lines[i];
        if (!parts.empty() && line.rangeCount() > 0 &&
            line.rangeAt(0).item() < itemOf(parts.back()))
            isSorted = false;
        for (const ItemRange& range : line.ranges())
            parts.emplace_back(&range, i);
    }
    // Stable, so that pieces of one item stay in the order of their lines and lineOf meets the
    // first line first.
    if (!isSorted)
        std::ranges::stable_sort(parts, {}, itemOf);
    next = parts.begin();
}

int LineFinder::lineOf(const ItemRange& ink) {
    moveTo(ink.item());
    int line = -1;
    // Runs past the pieces of this item even after a hit, so that the cursor rests on the next
    // item's first piece.
    for (; next != parts.end() && itemOf(*next) == ink.item(); ++next)
        if (line == -1 && next->first->contains(ink))
            line = next->second;
    return line;
}

int LineFinder::lineNearTo(const nivu::Rect& box) const {
    constexpr float farAway = std::numeric_limits<float>::infinity();
    int nearest = 0;
    float nearestDistance = farAway;
    for (int i = 0; i < lines.size(); ++i) {
        const nivu::Rect line = lines[i].boundingRect();
        const float distance =
            line.isNull() ? farAway : std::abs(line.center().y() - box.center().y());
        // A tie goes to the later line, and infinity ties with infinity: the last line wins when
        // none has a box. Without lines the answer is 0.
        if (distance <= nearestDistance) {
            nearest = i;
            nearestDistance = distance;
        }
    }
    return nearest;
}

void LineFinder::moveTo(const InkItem& item) {
    if (next != parts.end() && itemOf(*next).sharesDataWith(item))
        return;
    constexpr std::ptrdiff_t strokesOfAWord = 16;
    const auto isBefore = [&item](const Part& part) { return itemOf(part) < item; };
    const auto near = next + std::min(strokesOfAWord, parts.end() - next);
    // With the cursor at piece 10 of 100, a later item is sought one by one in pieces 10 to 25,
    // then by halves from 26; an earlier one, or the last item again, by halves in 0 to 9.
    if (next != parts.begin() && !isBefore(next[-1]))
        next = std::partition_point(parts.begin(), next, isBefore);
    else if (next = std::find_if_not(next, near, isBefore); next == near)
        next = std::partition_point(near, parts.end(), isBefore);
}

}  // namespace kx
