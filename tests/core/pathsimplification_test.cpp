/*
 * Checks how a path is thinned out to the points that matter, called pivots here. The tests go
 * from the cost of removing one point, through the choice of pivots by count or threshold, to the
 * polylines built from that choice. pivotsBySearch is a slow reference that recomputes the costs
 * for each removal, and the path's own method must return the same indices, even where costs are
 * equal. wave supplies a fixed zigzag for the tests of limits and odd arguments.
 */
#include <gtest/gtest.h>

#include <climits>
#include <cmath>
#include <limits>
#include <numeric>
#include <random>

#include "core/path.h"

using namespace nivu;
using Points = std::vector<Point>;

namespace {

// Serves as the start value when looking for the least cost, and as a threshold that leaves the
// decision to the count.
constexpr float largest = std::numeric_limits<float>::max();

/// The same choice by looking through all points for each removal.
std::vector<int> pivotsBySearch(const Path& path, size_t count, float threshold) {
    // Starts with the index of each point and removes one per round, so the remaining indices stay
    // in rising order. The count must be at least 2, as the ends are not up for removal.
    std::vector<int> pivots(static_cast<size_t>(path.elementCount()));
    std::iota(pivots.begin(), pivots.end(), 0);
    while (pivots.size() > count) {
        size_t cheapest = 0;
        float least = largest;
        // Runs over the inner pivots only. Costs are taken between the neighbours that are still
        // left, so each removal changes the cost of the points beside it.
        for (size_t i = 1; i + 1 < pivots.size(); ++i) {
            const float cost = Path::getOptimalPointRemovalCost(path.elementAt(pivots[i - 1]),
                                                                path.elementAt(pivots[i + 1]),
                                                                path.elementAt(pivots[i]));
            // The strict comparison lets the first of several equally cheap points go, and never
            // picks a cost that is NaN.
            if (cost < least) {
                least = cost;
                cheapest = i;
            }
        }
        // A cost equal to the threshold is still removed, so a threshold of 0 drops points lying
        // on the chord.
        if (least > threshold)
            break;
        pivots.erase(pivots.begin() + static_cast<std::ptrdiff_t>(cheapest));
    }
    return pivots;
}

// The heights repeat 0, 1, 4, 2, 2, 4, 1.
Path wave(int count) {
    Path path;
    for (int i = 0; i < count; ++i)
        path.lineTo(static_cast<float>(i), static_cast<float>(i * i % 7));
    return path;
}

}  // namespace

TEST(PathSimplification, CostWeighsDistanceByAngle) {
    // The cost is the distance from c to the segment from a to b, times a factor for the angle at
    // c. In these cases the factor is 0.25 at 0 degrees, 0.75 at 45 and 1.25 at 90: the spike is 5
    // away and costs 5 · 0.25 = 1.25.
    const struct {
        const char* name;
        Point a, b, c;
        float expected;
    } cases[] = {
        {"on the chord", {0, 0}, {10, 0}, {4, 0}, 0},
        {"right angle", {0, 0}, {2, 0}, {1, 1}, 1.25f},
        {"right angle, other way", {2, 0}, {0, 0}, {1, 1}, 1.25f},
        {"spike", {0, 0}, {0, 0}, {3, 4}, 1.25f},
        {"beyond the end", {0, 0}, {1, 0}, {5, 0}, 1},
        {"before the start", {0, 0}, {1, 0}, {-4, 0}, 1},
        {"45 degrees", {0, 0}, {4, 0}, {4, 4}, 0.75f * 4},
    };
    for (const auto& c : cases)
        EXPECT_NEAR(Path::getOptimalPointRemovalCost(c.a, c.b, c.c), c.expected, 1e-5) << c.name;
}

TEST(PathSimplification, PivotsAreThoseOfAFullSearch) {
    std::mt19937 random(3);
    for (int round = 0; round < 60; ++round) {
        // Whole coordinates bring many equal costs.
        std::uniform_int_distribution<int> step(-2, 2);
        Path path({{0, 0}});
        for (int i = 0; i < 60; ++i) {
            const Point& last = path.lastElement();
            // Both steps can be 0, so the walk also holds equal points in a row.
            path.lineTo(last +
                        Point(static_cast<float>(step(random)), static_cast<float>(step(random))));
        }
        // A count of -1 leaves the decision to the threshold.
        for (const float threshold : {0.f, 0.5f, 2.f, 10.f})
            EXPECT_EQ(path.getOptimalOpenStrokePivots(1, -1, threshold).vector(),
                      pivotsBySearch(path, 2, threshold));
        // Once a count is given the threshold has no say: 0 here matches a search without any
        // limit.
        for (const int count : {2, 3, 20})
            EXPECT_EQ(path.getOptimalOpenStrokePivots(1, count, 0).vector(),
                      pivotsBySearch(path, static_cast<size_t>(count), largest));
    }
}

TEST(PathSimplification, KeepsTheEnds) {
    const Path line({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {4, 0}});
    EXPECT_EQ(line.getFastPolylineOptimal(1, 0.01f).points(), Points({{0, 0}, {4, 0}}));
    // Except for -1, a count below 2 still keeps both ends. A negative threshold removes nothing.
    // With threshold 2, the middle point of wave(3) stays at scale 0.1 and goes at scale 10, so a
    // larger scale lets more points go.
    const struct {
        int points, count;
        float scale, threshold;
        List<int> expected;
    } cases[] = {
        {10, 0, 1, 0, {0, 9}},        {10, 1, 1, 0, {0, 9}},       {10, -5, 1, 0, {0, 9}},
        {4, -1, 1, -2, {0, 1, 2, 3}}, {2, -1, 1, 100, {0, 1}},     {1, -1, 1, 100, {0}},
        {0, -1, 1, 100, {}},          {3, -1, 0.1f, 2, {0, 1, 2}}, {3, -1, 10, 2, {0, 2}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(wave(c.points).getOptimalOpenStrokePivots(c.scale, c.count, c.threshold).vector(),
                  c.expected.vector())
            << c.points << " points, count " << c.count << ", threshold " << c.threshold;
}

TEST(PathSimplification, SurvivesSenselessNumbers) {
    const Path broken({{0, 0}, {1, 1}, {NAN, 2}, {3, 1e30f}, {4, 0}, {5, 0}, {6, 0}, {7, 0}});
    // Costs next to the NaN are undefined, but the ends must stay whatever is chosen between them.
    const List<int> pivots = broken.getOptimalOpenStrokePivots(1, 2, 0);
    EXPECT_EQ(pivots.first(), 0);
    EXPECT_EQ(pivots.last(), 7);
    // A scale of 0 or NaN allows no removal, not even to reach the count.
    EXPECT_EQ(wave(9).getOptimalOpenStrokePivots(0, 2, 0).size(), 9);
    EXPECT_EQ(wave(9).getFastPolylineOptimal(NAN, 4).elementCount(), 9);
    EXPECT_EQ(wave(9).getCoarsePolyline(1, 1e-3f, NAN, INT_MAX).elementCount(), 9);
}

TEST(PathSimplification, CoarseRaisesTheThreshold) {
    const Path path = wave(30);
    EXPECT_TRUE(path.getCoarsePolyline(1, 1, 2, 0).isEmpty());
    EXPECT_EQ(path.getCoarsePolyline(1, 1, 2, 1), path.getFastPolylineOptimal(1, 1));
    // The last argument limits the rounds, and each round after the first multiplies the
    // threshold: 1, 2, 4 for three rounds.
    EXPECT_EQ(path.getCoarsePolyline(1, 1, 2, 3), path.getFastPolylineOptimal(1, 4));
    EXPECT_EQ(path.getCoarsePolyline(1, 1, 2, INT_MAX).elementCount(), 2);
    // A factor of -1 switches the threshold between 4 and -4. INT_MAX is odd, so the last round
    // has 4; one round less ends with -4, which removes nothing.
    EXPECT_EQ(path.getCoarsePolyline(1, 4, -1, INT_MAX), path.getFastPolylineOptimal(1, 4));
    EXPECT_EQ(path.getCoarsePolyline(1, 4, -1, INT_MAX - 1), path);

    const Path tiny({{0, 0}, {1, 1}, {2, 0}});
    // Three points are returned as they are, although the second round's threshold of 50 lies far
    // above the middle point's cost of 1.25.
    EXPECT_EQ(tiny.getCoarsePolyline(1, 0.5f, 100, 5), tiny);
}
