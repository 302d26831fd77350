/*
 * Reads the system's wall clock or the calling thread's processor time and cuts it to whole
 * milliseconds.
 */
#include "core/timestamp.h"

#include <sys/time.h>
#include <time.h>

namespace nivu {

namespace {

std::int64_t wallClock() {
    timeval now{};
    gettimeofday(&now, nullptr);
    // Widened first, so a 32-bit `time_t` cannot overflow.
    return std::int64_t{now.tv_sec} * 1000 + now.tv_usec / 1000;
}

std::int64_t threadClock() {
    timespec used{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &used);
    return std::int64_t{used.tv_sec} * 1000 + used.tv_nsec / 1000000;
}

}  // namespace

TimeStamp::TimeStamp(Type clock) : count(clock == WallClock ? wallClock() : threadClock()) {}

}  // namespace nivu
