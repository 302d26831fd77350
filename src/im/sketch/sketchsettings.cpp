/*
 * Keeps, under one mutex, the parameters with a count of their changes, and the number of hurries
 * under way with the time up to which ink is settled.
 */
#include "im/sketch/sketchsettings.h"

#include <algorithm>

namespace kx {

void SketchSettings::setParameters(geometry::GeometryParameters newParameters) {
    const std::lock_guard lock(mutex);
    current = std::move(newParameters);
    ++changes;
}

geometry::GeometryParameters SketchSettings::parameters() const {
    const std::lock_guard lock(mutex);
    return current;
}

std::uint64_t SketchSettings::revision() const {
    const std::lock_guard lock(mutex);
    return changes;
}

void SketchSettings::beginHurry() {
    const std::lock_guard lock(mutex);
    ++hurries;
}

void SketchSettings::endHurry(std::optional<nivu::TimeStamp> settled) {
    const nivu::TimeStamp now;
    const std::lock_guard lock(mutex);
    --hurries;
    // Moves forward but not past now: with 100 kept, 250 given and now at 200 it becomes 200.
    if (settled)
        settledUntil = std::min(std::max(settledUntil, *settled), now);
}

bool SketchSettings::isInHurry() const {
    const std::lock_guard lock(mutex);
    return hurries > 0;
}

nivu::TimeStamp SketchSettings::freezeLimit(const nivu::TimeStamp& now, int timeoutMs) const {
    const nivu::TimeStamp byAge = now.shifted(-timeoutMs);
    const std::lock_guard lock(mutex);
    // With now at 1000 and a time-out of 300, the limit is 700, or 900 if that was settled; a
    // settled time of 1200 lies ahead of the clock and is passed over.
    const bool wasClockSetBack = settledUntil > now;
    return wasClockSetBack ? byAge : std::max(byAge, settledUntil);
}

}  // namespace kx
