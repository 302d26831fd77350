/*
 * Records point by point which parts of a path are covered, counts them, and cuts a covering
 * stroke into small boxes.
 */
#include "im/sketch/pathcoverage.h"

#include <algorithm>

namespace kx {

PathCoverage::PathCoverage(const nivu::Path& path) {
    entries.reserve(path.points().size());
    for (const nivu::Point& point : path.points())
        entries.push_back({point});
}

int PathCoverage::coveredCount() const {
    return static_cast<int>(std::ranges::count(entries, true, &Entry::covered));
}

nivu::List<nivu::Rect> PathCoverage::boundingBoxes(const nivu::Path& path) {
    nivu::List<nivu::Rect> boxes;
    const auto points = path.points().begin();
    // Neighbouring boxes share a point. Six points give 0 to 2, 2 to 4 and 4 to 5; a single point
    // gives none.
    for (int i = 0; i + 1 < path.elementCount(); i += 2) {
        const int end = std::min(i + 3, path.elementCount());
        boxes.append(nivu::Path(std::vector(points + i, points + end)).boundingRect());
    }
    return boxes;
}

}  // namespace kx
