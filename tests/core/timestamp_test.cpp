/*
 * Checks readings, thread CPU time and arithmetic of TimeStamp against the system clock and fixed
 * values.
 */
#include "core/timestamp.h"

#include <gtest/gtest.h>

#include <chrono>
#include <limits>
#include <thread>

using namespace nivu;

TEST(TimeStamp, ReadsTheWallClock) {
    const auto now = [] {
        using namespace std::chrono;
        return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    };
    const auto before = now();
    const auto read = TimeStamp().milliseconds();
    EXPECT_LE(before, read);
    EXPECT_LE(read, now());
}

TEST(TimeStamp, ThreadClockCountsTheThreadsOwnWork) {
    const TimeStamp start(TimeStamp::ThreadCpuTime);
    // It spins because sleeping would not advance a CPU clock; the new thread must then still read
    // under 20.
    while (start.elapsed(TimeStamp::ThreadCpuTime) < 20) {
    }
    std::thread([] { EXPECT_LT(TimeStamp(TimeStamp::ThreadCpuTime).milliseconds(), 20); }).join();
}

TEST(TimeStamp, CountsBothWaysEvenAtTheEndsOfTime) {
    const TimeStamp stamp(1000);
    EXPECT_EQ(stamp.millisecondsTo(stamp.shifted(-300)), -300);
    EXPECT_EQ(stamp.shifted(5) - stamp, 5);
    EXPECT_LT(stamp.shifted(-1), stamp);
    EXPECT_EQ(TimeStamp(0).hashCode(), 527u);

    const TimeStamp last(std::numeric_limits<std::int64_t>::max());
    // The shift has to wrap past the maximum and the difference wrap back to -1; clamping would
    // give 0.
    EXPECT_EQ(last.shifted(1).millisecondsTo(last), -1);
}
