#include "im/text/linefinder.h"

#include <gtest/gtest.h>

#include "support/inkbuilders.h"

using kx::InkRange;

TEST(LineFinder, NamesTheFirstLineWhateverWasAskedBefore) {
    // The lines were not written one after the other, and the last has ink of the first as well.
    constexpr int count = 60;
    const auto lineOf = [](int stroke) { return stroke % 7 == 0 ? -1 : stroke / 10 % 2; };
    std::vector<kx::InkItem> strokes;
    nivu::List<InkRange> lines = std::vector<InkRange>(3);
    for (int i = 0; i < count; ++i) {
        strokes.push_back(support::straightStroke(10, 1000 * i));
        if (lineOf(i) != -1)
            lines[lineOf(i)].append(InkRange(strokes.back()));
    }
    lines[2] = lines[0];
    kx::LineFinder finder(lines);
    for (int before = 0; before < count; ++before) {
        for (int i = 0; i < count; ++i) {
            finder.lineOf(strokes[before]);
            EXPECT_EQ(finder.lineOf(strokes[i]), lineOf(i)) << i << " after " << before;
        }
    }
}
