/*
 * Checks how a stroke is divided among the shapes it was matched with: picking the stretch of
 * raised weights, making the stretches of neighbouring shapes meet, and matching ink to paths as a
 * whole. Each test calls one function with small tables and compares whole ranges, whose ends are
 * inclusive.
 */
#include "hwr/trvse/primitiveink.h"

#include <gtest/gtest.h>

#include "ink/inkdump.h"
#include "support/inkbuilders.h"

using kx::InkItem;
using kx::InkRange;
using kx::IntegerRange;

TEST(PrimitiveInk, TakesTheLongestStretchThatDividesTheStroke) {
    const struct {
        const char* what;
        int begin, end;  // of the points that match, of 100
        float ratio;
        IntegerRange stretch;
    } cases[] = {
        {"with the point behind it", 10, 49, 0.5f, {10, 50}},
        {"up to the end of the stroke", 60, 99, 0.5f, {60, 99}},
        {"too short for half a stroke", 10, 31, 0.5f, {}},
        {"long enough for a third", 10, 31, 0.33f, {10, 32}},
        {"almost the whole stroke", 0, 79, 0.5f, {}},
    };
    for (const auto& c : cases) {
        nivu::List<float> weights(std::vector<float>(100, 1.0f));
        // std::fill stops before its end, so the + 1 raises c.end too: {10, 49} raises 40 weights.
        std::fill(weights.begin() + c.begin, weights.begin() + c.end + 1, 1.1f);
        EXPECT_EQ(kx::setHighValueRange(weights, c.ratio), c.stretch) << c.what;
    }
}

TEST(PrimitiveInk, MakesNeighboursMeet) {
    using Stretches = nivu::List<IntegerRange>;
    // Gaps and overlaps are split in the middle: ends at 10 and 20 become 15 and 16, an overlap
    // from 15 to 25 becomes 20 and 21. The outermost ends are pulled to points 0 and 40.
    const struct {
        Stretches matched, repaired;  // on a stroke of 41 points
    } cases[] = {
        {{{0, 10}, {20, 40}}, {{0, 15}, {16, 40}}},
        {{{2, 25}, {15, 30}, {28, 35}}, {{0, 20}, {21, 29}, {30, 40}}},
        {{{20, 40}, {}, {0, 10}}, {{16, 40}, {}, {0, 15}}},
        {{{10, 20}, {20, 40}, {0, 10}}, {{}, {}, {}}},
    };
    for (const auto& c : cases) {
        Stretches stretches = c.matched;
        kx::repairShapePrimitivesInkRange(stretches, 41);
        EXPECT_EQ(stretches, c.repaired);
    }
}

TEST(PrimitiveInk, DividesOnlyWhatHasALength) {
    const nivu::Path line({nivu::Point(0, 0), nivu::Point(100, 0)});
    const InkRange still = support::stroke({{5, 5}, {5, 5}, {5, 5}});
    EXPECT_EQ(kx::matchShapePrimitivesInkRange(still, {line, line}),
              (nivu::List<InkRange>{still, still}));
}
