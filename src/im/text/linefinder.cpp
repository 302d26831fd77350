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
    for (int i = 0; i < lines.size(); ++i)
        for (const ItemRange& range : this->lines[i].ranges())
            parts.emplace_back(&range, i);
    if (!std::ranges::is_sorted(parts, {}, itemOf))
        std::ranges::stable_sort(parts, {}, itemOf);
}

int LineFinder::lineOf(const ItemRange& ink) {
    const auto isOnItem = [&](size_t part) {
        return part < parts.size() && itemOf(parts[part]) == ink.item();
    };
    if (!isOnItem(next))
        next = std::ranges::lower_bound(parts, ink.item(), {}, itemOf) - parts.begin();
    int line = -1;
    for (; isOnItem(next); ++next)
        if (line == -1 && parts[next].first->contains(ink))
            line = parts[next].second;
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
        if (distance <= nearestDistance) {
            nearest = i;
            nearestDistance = distance;
        }
    }
    return nearest;
}

}  // namespace kx
