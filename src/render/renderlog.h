#pragma once

#include <string>

#include "core/log.h"
#include "hwr/documentengine.h"

namespace nivu {

/// Writes the log lines of one part, which all begin alike: `constexpr PartLog log{type, "Pen :"}`.
struct PartLog {
    Log::Type type;
    const char* prefix;

    template <class... Item>
    void operator()(const Item&... items) const {
        Log record(type);
        ((record << prefix) << ... << items);
    }

    /// Ends the line with the engine's last error.
    template <class... Item>
    void failure(const Item&... items) const {
        (*this)(items..., " (", EngineFactory::instance()->errorString(), ")");
    }
};

}  // namespace nivu
