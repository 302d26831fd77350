/*
 * Checks the set arithmetic of inclusive integer ranges against lists of such ranges. A bit mask
 * serves as the model: rangesOf turns it into the matching list, and bitwise operators on masks
 * predict what union, subtraction and intersection must return. The later tests cover what small
 * masks cannot show, namely touching intervals kept apart, the limits of int and empty ranges.
 */
#include "ink/integerrange.h"

#include <gtest/gtest.h>

#include <limits>

using kx::IntegerRange;
using Ranges = nivu::List<IntegerRange>;

namespace kx {

void PrintTo(const IntegerRange& range, std::ostream* stream) {
    *stream << '[' << range.begin() << ',' << range.end() << ']';
}

}  // namespace kx

namespace {

constexpr int least = std::numeric_limits<int>::min();
constexpr int most = std::numeric_limits<int>::max();

/// The normal form of a set of small indexes, one bit each.
Ranges rangesOf(unsigned int bits) {
    Ranges ranges;
    // Binary 1011 gives {0, 1}, {3, 3}: bit 1 extends the interval begun by bit 0, and bit 3
    // follows a gap.
    for (int i = 0; bits >> i; ++i) {
        if (!(bits >> i & 1))
            continue;
        const bool goesOn = i > 0 && bits >> (i - 1) & 1;
        if (goesOn)
            ranges.last() = IntegerRange(ranges.last().begin(), i);
        else
            ranges.append(IntegerRange(i, i));
    }
    return ranges;
}

}  // namespace

TEST(IntegerRange, ListOperationsAreThoseOfSets) {
    constexpr int size = 7;
    for (int begin = 0; begin < size; ++begin) {
        for (int end = begin - 1; end < size; ++end) {
            const IntegerRange range(begin, end);
            // Begin 2 and end 4 give 32 - 4 = 28, which is bits 2, 3 and 4; an end of begin - 1
            // gives 0, the empty set.
            const unsigned int own = (1u << (end + 1)) - (1u << begin);
            for (unsigned int bits = 0; bits < 1u << size; ++bits) {
                const Ranges list = rangesOf(bits);
                ASSERT_EQ(range.unitedTo(list), rangesOf(bits | own));
                ASSERT_EQ(range.substractedFrom(list), rangesOf(bits & ~own));
                ASSERT_EQ(range.intersectedWith(list), rangesOf(bits & own));
            }
        }
    }
}

TEST(IntegerRange, TouchingIntervalsOfAListFuse) {
    const Ranges touching = {{0, 3}, {4, 5}, {7, 20}};
    // The cut gives {2, 3}, {4, 5}, {7, 8}, and the first two fuse because 3 and 4 are neighbours.
    EXPECT_EQ(IntegerRange(2, 8).intersectedWith(touching), (Ranges{{2, 5}, {7, 8}}));
    EXPECT_EQ(IntegerRange(4, 4).substractedFrom(touching), (Ranges{{0, 3}, {5, 5}, {7, 20}}));
    EXPECT_EQ(IntegerRange().substractedFrom(touching), touching);
}

TEST(IntegerRange, TakesTheEndsOfTheIntRange) {
    const Ranges all = {{least, most}};
    // The neighbours -1 and 0 must fuse, yet looking for a neighbour beyond most or least would
    // overflow.
    EXPECT_EQ(IntegerRange(0, most).unitedTo({{least, -1}}), all);
    EXPECT_EQ(IntegerRange(most, most).substractedFrom(all), (Ranges{{least, most - 1}}));
    EXPECT_EQ(IntegerRange(least, most).substractedFrom(all), Ranges());
    EXPECT_EQ(IntegerRange(-1, most).intersectedWith(all), (Ranges{{-1, most}}));
}

TEST(IntegerRange, EmptyIntervalsHoldNothing) {
    EXPECT_EQ(IntegerRange().length(), 0);
    // The length is end - begin + 1, here 3 - 5 + 1, so an empty range need not have length 0.
    EXPECT_EQ(IntegerRange(5, 3).length(), -1);
    EXPECT_FALSE(IntegerRange(5, 3).intersects(IntegerRange(0, 9)));
    EXPECT_FALSE(IntegerRange().contains(IntegerRange()));
    EXPECT_TRUE(IntegerRange(0, 9).contains(IntegerRange(5, 3)));
}
