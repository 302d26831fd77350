/*
 * Measures a selection and extracts its paths. The bounding rectangle and the barycenter are kept
 * in the shared data until the list changes, and the real-ink functions leave out guide boxes and
 * string holders.
 */
#include "ink/inkrange.h"

namespace kx {

namespace {

bool isReal(const ItemRange& range) {
    return !range.is(InkItem::GuideBox) && !range.is(InkItem::StringHolder);
}

bool isAllReal(const InkRange& range) {
    return !range.has(InkItem::GuideBox) && !range.has(InkItem::StringHolder);
}

}  // namespace

nivu::Rect InkRange::boundingRect() const {
    return data->boundingRectCache.get([this] {
        nivu::Rect rect;
        for (const ItemRange& range : ranges())
            rect = rect.united(range.boundingRect());
        return rect;
    });
}

nivu::Point InkRange::barycenter() const {
    // Computed from the selected stretches only, not from the whole items.
    return data->barycenterCache.get([this] { return InkItem::barycenter(extractPaths()); });
}

void InkRange::computeBarycenter() const {
    // Called for its side effect, filling the cache.
    barycenter();
}

nivu::List<nivu::Path> InkRange::extractPaths() const {
    nivu::List<nivu::Path> paths;
    for (const ItemRange& range : ranges())
        paths.extend(range.extractPaths());
    return paths;
}

nivu::List<nivu::Path> InkRange::extractPathsInside(const nivu::Rect& rect) const {
    nivu::List<nivu::Path> pieces;
    for (const nivu::Path& path : extractPaths())
        pieces.extend(path.clipped(rect));
    return pieces;
}

nivu::List<nivu::Path> InkRange::extractFullPathsInside(const nivu::Rect& rect) const {
    nivu::List<nivu::Path> touching;
    for (const nivu::Path& path : extractPaths()) {
        // Tests the path but adds it uncut, unlike extractPathsInside.
        if (path.intersects(rect))
            touching.append(path);
    }
    return touching;
}

float InkRange::samplingStep() const {
    float total = 0;
    // Starting at one keeps the division defined for a range without items, which gives 0. Strokes
    // of 11 and 5 points with a total length of 30 give 30 / (1 + 10 + 4) = 2.
    int count = 1;  // one more than there are gaps
    for (const ItemRange& range : ranges()) {
        const nivu::Path path = range.item().path();
        total += path.length();
        count += path.elementCount() < 2 ? 1 : path.elementCount() - 1;
    }
    return total / static_cast<float>(count);
}

InkRange InkRange::getRealInkRange(const InkRange& range) {
    if (isAllReal(range))
        return range;  // with what is measured of it
    InkRange real;
    for (const ItemRange& itemRange : range.ranges()) {
        if (isReal(itemRange))
            real.append(itemRange);
    }
    // If no real ink remains, the range comes back unchanged, so a selection of guide boxes alone
    // still has a bounding rectangle.
    return real.isEmpty() ? range : real;
}

nivu::Rect InkRange::getRealInkRangeBoundingRect(const InkRange& range) {
    return isAllReal(range) ? range.boundingRect() : getRealInkRange(range).boundingRect();
}

}  // namespace kx
