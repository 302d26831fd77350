#pragma once

#include <vector>

#include "core/path.h"

namespace kx {

/// Which points of a path another stroke covers; none at first.
class PathCoverage {
public:
    explicit PathCoverage(const nivu::Path& path);

    /// Covers the points that pass the test. Those outside the bounds are not put to it.
    template <class Test>
    void cover(const nivu::Rect& bounds, Test isCovered) {
        for (Entry& entry : entries)
            entry.covered |= bounds.contains(entry.point) && isCovered(entry.point);
    }
    int coveredCount() const;

    /// What a stroke covers: the boxes of its points 0 to 2, 2 to 4 and so on.
    static nivu::List<nivu::Rect> boundingBoxes(const nivu::Path& path);

private:
    struct Entry {
        nivu::Point point;
        bool covered = false;
    };

    std::vector<Entry> entries;
};

}  // namespace kx
