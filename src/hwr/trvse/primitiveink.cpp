#include "hwr/trvse/primitiveink.h"

#include <algorithm>
#include <numeric>

namespace kx {
namespace {

/// How much of the primitive is near each point of the stroke.
nivu::List<float> weightsAlong(const nivu::Path& primitive, const nivu::Path& stroke,
                               float tolerance) {
    constexpr float smallestDistance = 0.001f;
    nivu::List<float> weights;
    weights.reserve(stroke.elementCount());
    for (const nivu::Point& point : stroke.points()) {
        float weight = 0;
        for (const nivu::Point& near : primitive.points()) {
            const float distance = std::max(3 * (point - near).norm(), smallestDistance);
            weight += std::min(tolerance / distance, 1.0f);
        }
        weights.append(weight);
    }
    return weights;
}

IntegerRange longestRun(const nivu::List<float>& weights) {
    IntegerRange longest;
    int begin = 0;
    for (int i = 0; i < weights.size(); ++i) {
        if (!(weights[i] > 1))
            begin = i + 1;
        else if (i + 1 - begin > longest.length())
            longest = IntegerRange(begin, i);
    }
    return longest;
}

bool isAlmostAll(const IntegerRange& run, int pointCount) {
    constexpr float almostAll = 0.8f;
    const int length = run.length();
    return length >= pointCount - 1 ||
           static_cast<float>(length) / static_cast<float>(pointCount) >= almostAll;
}

float sumOf(const nivu::List<float>& weights) {
    return std::accumulate(weights.begin(), weights.end(), 0.0f);
}

}  // namespace

nivu::List<InkRange> buildPrimitiveInkRanges(const InkRange& shape,
                                             const nivu::List<nivu::Path>& primitives) {
    nivu::List<InkRange> parts =
        repairShapePrimitivesInkRange(matchShapePrimitivesInkRange(shape, primitives));
    for (InkRange& part : parts)
        part = part.intersected(shape);
    if (std::ranges::any_of(parts, &InkRange::isEmpty) || !InkRange::unionOf(parts).contains(shape))
        std::ranges::fill(parts, shape);
    return parts;
}

nivu::List<InkRange> matchShapePrimitivesInkRange(const InkRange& shape,
                                                  const nivu::List<nivu::Path>& primitives) {
    const float tolerance = shape.samplingStep() / 3;
    const float ratio =
        static_cast<float>(shape.rangeCount()) / static_cast<float>(primitives.size());
    std::vector<InkRange> parts(static_cast<size_t>(primitives.size()));
    for (const ItemRange& range : shape.ranges()) {
        const InkItem& stroke = range.item();
        std::vector<nivu::List<float>> weights;
        for (const nivu::Path& primitive : primitives)
            weights.push_back(weightsAlong(primitive, stroke.path(), tolerance));
        const auto closest = std::ranges::max_element(weights, {}, sumOf);
        if (closest != weights.end() && isAlmostAll(longestRun(*closest), stroke.length())) {
            parts[static_cast<size_t>(closest - weights.begin())].append(range);
            continue;
        }
        for (size_t i = 0; i < parts.size(); ++i) {
            const ItemRange run = setHighValueRange(stroke, ratio, weights[i]);
            if (!run.isEmpty())
                parts[i].append(run);
        }
    }
    return parts;
}

ItemRange setHighValueRange(const InkItem& stroke, float ratio, const nivu::List<float>& weights) {
    constexpr float smallestShare = 0.45f;
    const IntegerRange run = longestRun(weights);
    const int pointCount = weights.size();
    const float shortest = smallestShare * ratio * static_cast<float>(pointCount);
    if (run.isEmpty() || shortest > static_cast<float>(run.length()) ||
        isAlmostAll(run, pointCount))
        return ItemRange();
    // With the first point behind the run: the line between the two belongs to it.
    return ItemRange(stroke, IntegerRange(run.begin(), std::min(run.end() + 1, pointCount - 1)));
}

nivu::List<InkRange> repairShapePrimitivesInkRange(nivu::List<InkRange> primitives) {
    for (int i = 1; i < primitives.size(); ++i) {
        InkRange& previous = primitives[i - 1];
        InkRange& current = primitives[i];
        if (previous.rangeCount() != 1 || current.rangeCount() != 1)
            continue;
        const InkItem before = previous.rangeAt(0).item(), after = current.rangeAt(0).item();
        const IntegerRange a = previous.rangeAt(0).rangeAt(0), b = current.rangeAt(0).rangeAt(0);
        const int end = i == primitives.size() - 1 ? after.length() - 1 : b.end();
        if (before == after) {
            // A closed shape may end on the side on which its stroke began.
            if (a.end() == b.begin() - 1 || b.begin() < a.begin())
                continue;
            const int middle = (a.end() + b.begin()) / 2;
            previous = ItemRange(before, IntegerRange(i == 1 ? 0 : a.begin(), middle));
            current = ItemRange(after, IntegerRange(middle + 1, end));
        } else if (a.end() != before.length() - 1) {
            previous = ItemRange(before, IntegerRange(a.begin(), before.length() - 1));
            current = ItemRange(after, IntegerRange(0, end));
        }
    }
    return primitives;
}

}  // namespace kx
