#pragma once

#include <cstdint>

#include "core/log.h"

namespace nivu {

/// Makes the calling thread one of the library's workers while its event loop runs: attached to
/// the Java VM, if there is one, and known to work for its owner. At the end the log is told how
/// much processor time the loop took.
class WorkerScope {
public:
    WorkerScope(const void* owner, Log::Type timeLog);
    ~WorkerScope();
    WorkerScope(const WorkerScope&) = delete;
    WorkerScope& operator=(const WorkerScope&) = delete;

    /// Whether the calling thread is a worker of that owner, which then must not wait for it.
    static bool worksFor(const void* owner);

private:
    const Log::Type timeLog;
    const std::int64_t startMicroseconds;
    const bool attached;
};

}  // namespace nivu
