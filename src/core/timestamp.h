#pragma once

#include <compare>
#include <cstdint>

namespace nivu {

/// A point in time, in milliseconds.
class TimeStamp {
public:
    /// The wall clock counts from the Unix epoch, the thread clock the processor time used.
    enum Type : int { WallClock = 0, ThreadCpuTime = 1 };

    /// Reads the clock now.
    explicit TimeStamp(Type clock = WallClock);
    constexpr explicit TimeStamp(std::int64_t milliseconds) : count(milliseconds) {}

    constexpr std::int64_t milliseconds() const { return count; }
    constexpr std::int64_t millisecondsTo(const TimeStamp& other) const {
        return wrapped(bits(other.count) - bits(count));
    }
    std::int64_t elapsed(Type clock = WallClock) const { return millisecondsTo(TimeStamp(clock)); }
    constexpr TimeStamp shifted(std::int64_t delta) const {
        return TimeStamp(wrapped(bits(count) + bits(delta)));
    }
    constexpr std::uint64_t hashCode() const { return bits(count) + 527; }

    friend constexpr std::int64_t operator-(const TimeStamp& a, const TimeStamp& b) {
        return b.millisecondsTo(a);
    }
    friend constexpr auto operator<=>(const TimeStamp& a, const TimeStamp& b) = default;

private:
    // Stamps from files may hold anything: sums wrap around.
    static constexpr std::uint64_t bits(std::int64_t value) {
        return static_cast<std::uint64_t>(value);
    }
    static constexpr std::int64_t wrapped(std::uint64_t value) {
        return static_cast<std::int64_t>(value);
    }

    std::int64_t count;
};

template <class T>
struct TimeStampHash {
    std::uint64_t operator()(const T& stamp) const { return stamp.hashCode(); }
};

}  // namespace nivu
