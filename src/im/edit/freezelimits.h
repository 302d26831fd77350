#pragma once

#include "core/timestamp.h"

namespace kx {

/// Between which times ink must have been written to stay active; other ink is frozen by its age.
struct FreezeLimits {
    FreezeLimits(const nivu::TimeStamp& now, int freezeTimeoutMs)
        : old(now.shifted(-std::int64_t{freezeTimeoutMs})),
          future(now.shifted(2 * std::int64_t{freezeTimeoutMs})) {}

    bool isFrozen(const nivu::TimeStamp& written) const {
        return written <= old || isAhead(written);
    }
    /// Ink from a clock that ran ahead is not waited for.
    bool isAhead(const nivu::TimeStamp& written) const { return written > future; }

    nivu::TimeStamp old;
    nivu::TimeStamp future;
};

}  // namespace kx
