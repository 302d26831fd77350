#pragma once

// The log lines of the geometry component's driver.

#include "core/portable.h"
#include "render/renderlog.h"

namespace geometry {

inline constexpr nivu::PartLog driverLog{nivu::Log::Setup, "GeometryComponentPrivate :"};

/// `line` identifies the check in the log.
inline void driverAssertion(bool holds, int line) {
    if (!holds)
        nivu::reportAssertion("src/component/geometry/GeometryComponentPrivate", line);
}

}  // namespace geometry
