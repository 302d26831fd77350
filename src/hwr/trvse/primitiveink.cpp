/*
 * Divides the ink of a shape among the primitives that describe it. For each stroke, every point
 * gets a weight for its nearness to each primitive; the longest run of high weights becomes that
 * primitive's stretch, and the stretches are then widened until they cover the stroke without
 * gaps. When a primitive ends up without ink, or ink without a primitive, all primitives get the
 * whole shape.
 */
#include "hwr/trvse/primitiveink.h"

#include <algorithm>
#include <numeric>

namespace kx {
namespace {

/// How much of the primitive is near each point of the stroke.
nivu::List<float> weightsAlong(const nivu::Path& primitive, const nivu::Path& stroke,
                               float tolerance) {
    // Keeps the division below from meeting a distance of 0 where points coincide.
    constexpr float smallestDistance = 0.001f;
    constexpr int mostMeasured = 1000;
    // Neighbours share a weight on a very long stroke: its cost shall not grow with the square.
    const int stride = 1 + stroke.elementCount() / mostMeasured;
    // With 2500 points the stride is 3: points 0, 3, 6 are measured, and 1 and 2 repeat the weight
    // of 0. Point 0 is always measured, so there is a last weight to repeat.
    nivu::List<float> weights;
    weights.reserve(stroke.elementCount());
    for (int i = 0; i < stroke.elementCount(); ++i) {
        if (i % stride != 0) {
            weights.append(weights.last());
            continue;
        }
        float weight = 0;
        for (const nivu::Point& near : primitive.points()) {
            const float distance =
                std::max(3 * (stroke.elementAt(i) - near).norm(), smallestDistance);
            // A primitive's point adds at most 1. With a tolerance of 3, a point 1 away counts
            // fully and one 2 away adds 3 / 6 = 0.5, so a weight above 1 takes more than one point
            // nearby.
            weight += std::min(tolerance / distance, 1.0f);
        }
        weights.append(weight);
    }
    return weights;
}

float sumOf(const nivu::List<float>& weights) {
    return std::accumulate(weights.begin(), weights.end(), 0.0f);
}

// Weights 2, 2, 0.5, 3, 3, 3 give 3 to 5. Of equally long runs the first wins, and without a
// weight above 1 the result is empty.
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

bool coversAlmostAll(const IntegerRange& run, int pointCount) {
    constexpr float almostAll = 0.8f;
    const auto length = static_cast<float>(run.length()), all = static_cast<float>(pointCount);
    // The first test helps short strokes, where one missing point weighs much: 3 of 4 is only 0.75
    // but passes, while 7 of 10 fails both tests.
    return length >= all - 1 || length / all >= almostAll;
}

/// The stretch of a stroke that each primitive has, empty for those that don't run along it.
nivu::List<IntegerRange> stretchesOf(const nivu::Path& stroke,
                                     const nivu::List<nivu::Path>& primitives, float tolerance,
                                     float ratio) {
    std::vector<nivu::List<float>> weights;
    for (const nivu::Path& primitive : primitives)
        weights.push_back(weightsAlong(primitive, stroke, tolerance));
    nivu::List<IntegerRange> stretches(std::vector<IntegerRange>(weights.size()));
    const int pointCount = stroke.elementCount();
    // The primitive with the greatest sum takes the whole stroke if its run covers nearly all of
    // it; the others then stay empty. There has to be at least one primitive.
    const auto closest = std::ranges::max_element(weights, {}, sumOf);
    if (coversAlmostAll(longestRun(*closest), pointCount)) {
        stretches[static_cast<int>(closest - weights.begin())] = IntegerRange(0, pointCount - 1);
        return stretches;
    }
    std::ranges::transform(weights, stretches.begin(), [ratio](const nivu::List<float>& weights) {
        return setHighValueRange(weights, ratio);
    });
    repairShapePrimitivesInkRange(stretches, pointCount);
    return stretches;
}

}  // namespace

nivu::List<InkRange> matchShapePrimitivesInkRange(const InkRange& shape,
                                                  const nivu::List<nivu::Path>& primitives) {
    const float tolerance = shape.samplingStep() / 3;
    // Strokes per primitive: a rectangle of four sides drawn in one stroke gives 0.25.
    // `setHighValueRange` lowers its demand on the length by this.
    const float ratio =
        static_cast<float>(shape.rangeCount()) / static_cast<float>(primitives.size());
    nivu::List<InkRange> inks(std::vector<InkRange>(static_cast<size_t>(primitives.size())));
    for (const ItemRange& range : shape.ranges()) {
        const nivu::List<IntegerRange> stretches =
            stretchesOf(range.item().path(), primitives, tolerance, ratio);
        for (int i = 0; i < stretches.size(); ++i) {
            // The stretches count along the whole item, of which the shape may own only a part.
            const ItemRange ink = range.intersected(ItemRange(range.item(), stretches[i]));
            if (!ink.isEmpty())
                inks[i].append(ink);
        }
    }
    if (std::ranges::any_of(inks, &InkRange::isEmpty) || !InkRange::unionOf(inks).contains(shape))
        std::ranges::fill(inks, shape);
    return inks;
}

IntegerRange setHighValueRange(const nivu::List<float>& weights, float ratio) {
    constexpr float smallestShare = 0.45f;
    const IntegerRange run = longestRun(weights);
    const int pointCount = weights.size();
    // With a ratio of 0.25 and 100 points, a run needs at least 0.45 * 0.25 * 100 = 11.25 points,
    // so 12.
    const float shortest = smallestShare * ratio * static_cast<float>(pointCount);
    if (run.isEmpty() || shortest > static_cast<float>(run.length()) ||
        coversAlmostAll(run, pointCount))
        return IntegerRange();
    // Takes in one point after the run, but none beyond the stroke: of 100 points, 10 to 29
    // becomes 10 to 30, and 90 to 99 stays.
    return IntegerRange(run.begin(), std::min(run.end() + 1, pointCount - 1));
}

void repairShapePrimitivesInkRange(nivu::List<IntegerRange>& stretches, int pointCount) {
    std::vector<IntegerRange*> inOrder;
    for (IntegerRange& stretch : stretches) {
        if (!stretch.isEmpty())
            inOrder.push_back(&stretch);
    }
    if (inOrder.empty())
        return;
    const auto beginOf = [](const IntegerRange* stretch) { return stretch->begin(); };
    // The stroke may run against the order of the primitives; comparing the first and last stretch
    // tells.
    if (beginOf(inOrder.back()) < beginOf(inOrder.front()))
        std::ranges::reverse(inOrder);
    // Stretches in neither order are all cleared. This stroke's ink then goes to no primitive,
    // which makes `matchShapePrimitivesInkRange` give the whole shape to each.
    if (!std::ranges::is_sorted(inOrder, {}, beginOf)) {
        // The stroke of a closed shape began in the middle of a side.
        std::ranges::fill(stretches, IntegerRange());
        return;
    }
    int begin = 0;
    for (size_t i = 0; i < inOrder.size(); ++i) {
        const bool isLast = i + 1 == inOrder.size();
        // Neighbours meet halfway, whether they overlap or leave a gap: 2 to 40 and 45 to 97 of
        // 100 points become 0 to 42 and 43 to 99.
        const int end = isLast ? pointCount - 1 : (inOrder[i]->end() + inOrder[i + 1]->begin()) / 2;
        *inOrder[i] = IntegerRange(begin, end);
        begin = end + 1;
    }
}

}  // namespace kx
