/*
 * Checks that an InkFinder gives the same answers whatever stroke it was asked about just before,
 * by trying each pair of earlier and later question.
 */
#include "ink/inkfinder.h"

#include <gtest/gtest.h>

#include "support/inkbuilders.h"

using kx::InkItem;
using kx::InkRange;
using kx::ItemRange;

TEST(InkFinder, AnswersTheSameWhateverWasAskedBefore) {
    // Every third stroke is missing, and of the others every second is there by half.
    constexpr int count = 30;
    std::vector<InkItem> strokes;
    InkRange range;
    for (int i = 0; i < count; ++i) {
        strokes.push_back(support::straightStroke(10, 1000 * i));
        // Remainder 1 puts in all ten points, remainder 2 only points 0 to 4, which is enough to
        // intersect but not to be contained.
        if (i % 3 != 0)
            range.append(ItemRange(strokes.back(), kx::IntegerRange(0, i % 3 == 1 ? 9 : 4)));
    }
    kx::InkFinder finder(range);
    for (int before = 0; before < count; ++before) {
        for (int i = 0; i < count; ++i) {
            // Built anew from the same points and time, it must be found by value, not by shared
            // data.
            const InkItem equal = support::straightStroke(10, 1000 * i);
            for (const InkItem& stroke : {strokes[i], equal}) {
                finder.rangeOn(strokes[before]);
                EXPECT_EQ(finder.contains(stroke), i % 3 == 1) << i << " after " << before;
                finder.rangeOn(strokes[before]);
                EXPECT_EQ(finder.intersects(stroke), i % 3 != 0) << i << " after " << before;
            }
        }
    }
}
