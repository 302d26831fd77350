#pragma once

#include <cstdint>
#include <mutex>
#include <optional>

#include "core/timestamp.h"
#include "sketch/parameters/geometryparameters.h"

namespace kx {

/// What the application may change while the worker of a sketch input method runs. The worker
/// takes what it needs when it begins a decision, a recognition or an edit.
class SketchSettings {
public:
    void setParameters(geometry::GeometryParameters newParameters);
    geometry::GeometryParameters parameters() const;
    /// How often the parameters have been set.
    std::uint64_t revision() const;

    /// Between these two no ink is waited for. Ink up to `settled` stays old afterwards.
    void beginHurry();
    void endHurry(std::optional<nivu::TimeStamp> settled);
    bool isInHurry() const;
    /// Ink up to this time is old: that of `timeoutMs` ago, or of what was settled in a hurry.
    nivu::TimeStamp freezeLimit(const nivu::TimeStamp& now, int timeoutMs) const;

private:
    mutable std::mutex mutex;  ///< guards all fields; nothing is called under it
    geometry::GeometryParameters current;
    std::uint64_t changes = 0;
    int hurries = 0;
    nivu::TimeStamp settledUntil{std::int64_t{0}};
};

}  // namespace kx
