#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <queue>
#include <utility>

#include "core/path.h"
#include "core/plane.h"

namespace nivu {

namespace {

/// The points of an open stroke that are still in, with the inner ones queued by their cost.
class RemainingPoints {
public:
    explicit RemainingPoints(const std::vector<Point>& points)
        : points(points), links(points.size()), count(static_cast<int>(points.size())) {
        for (int i = 0; i < count; ++i)
            links[at(i)] = {i - 1, i + 1, 0};
        for (int i = 1; i < count - 1; ++i)
            updateCost(i);
    }

    int size() const { return count; }

    /// The cheapest inner point, the first of equals, with its cost; -1 when no cost is finite.
    std::pair<float, int> cheapest() {
        while (!queue.empty() && isOutdated(queue.top()))
            queue.pop();
        return queue.empty() ? std::pair(0.f, -1) : queue.top();
    }

    void remove(int index) {
        const Link removed = links[at(index)];
        links[at(index)].cost = removedCost;
        links[at(removed.before)].after = removed.after;
        links[at(removed.after)].before = removed.before;
        --count;
        updateCost(removed.before);
        updateCost(removed.after);
    }

    List<int> indexes() const {
        List<int> remaining;
        remaining.reserve(count);
        for (int i = 0; i < static_cast<int>(links.size()); i = links[at(i)].after)
            remaining.append(i);
        return remaining;
    }

private:
    static constexpr float removedCost = -1;

    struct Link {
        int before;
        int after;
        float cost;
    };

    static size_t at(int index) { return static_cast<size_t>(index); }

    bool isOutdated(const std::pair<float, int>& entry) const {
        return links[at(entry.second)].cost != entry.first;
    }

    void updateCost(int index) {
        Link& link = links[at(index)];
        if (link.before < 0 || at(link.after) == points.size())
            return;
        link.cost = Path::getOptimalPointRemovalCost(points[at(link.before)],
                                                     points[at(link.after)], points[at(index)]);
        if (std::isfinite(link.cost))
            queue.emplace(link.cost, index);
    }

    const std::vector<Point>& points;
    std::vector<Link> links;
    int count;
    /// A cost that has changed since leaves its old entry behind.
    std::priority_queue<std::pair<float, int>, std::vector<std::pair<float, int>>, std::greater<>>
        queue;
};

}  // namespace

float Path::getOptimalPointRemovalCost(Point a, Point b, Point c) {
    const float weight = std::abs(foldHalfTurn(vertexAngle(a, c, b)) / geom::halfPI) + 0.25f;
    return weight * pointDistance(c, nearestPointOfSegment(c, a, b));
}

List<int> Path::getOptimalOpenStrokePivots(float scale, int count, float threshold) const {
    if (count != -1)
        threshold = std::numeric_limits<float>::max();
    RemainingPoints remaining(points());
    while (remaining.size() > std::max(count, 2)) {
        const auto [cost, index] = remaining.cheapest();
        if (index < 0 || !(cost * (1 / scale) <= threshold))
            break;
        remaining.remove(index);
    }
    return remaining.indexes();
}

Path Path::getFastPolylineOptimal(float scale, float threshold) const {
    std::vector<Point> pivots;
    for (const int index : getOptimalOpenStrokePivots(scale, -1, threshold))
        pivots.push_back(elementAt(index));
    return Path(std::move(pivots));
}

Path Path::getCoarsePolyline(float scale, float threshold, float factor, int passes) const {
    if (passes < 1)
        return Path();
    Path polyline = *this;
    for (; passes > 0; --passes) {
        // Points fall in the order of their cost: a higher threshold only goes on from here.
        const Path source = factor > 1 ? polyline : *this;
        polyline = source.getFastPolylineOptimal(scale, threshold);
        const float before = threshold;
        threshold *= factor;
        // The same threshold would give the same polyline again.
        if (polyline.length() <= 3 || !(std::abs(threshold - before) > 0))
            break;
        // A negative factor may swing between two thresholds: only which comes last matters.
        if (threshold * factor == before)
            passes = std::min(passes, 2 + passes % 2);
    }
    return polyline;
}

}  // namespace nivu
