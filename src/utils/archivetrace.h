#pragma once

#include "core/log.h"
#include "ink/inkdebug.h"

namespace kx {

/// Begins the log line before ("Started") or after ("Finished") a record of an archive. The dashes
/// show how deep such a record usually lies.
InkDebug traceRecord(int dashes, const char* event, const char* name);

inline bool isArchiveTraced() {
    return nivu::Log::isActive(nivu::Log::Archives);
}

/// Logs both lines of a record, at its own beginning and end.
class TracedRecord {
public:
    TracedRecord(int dashes, const char* name) : dashes(dashes), name(name) { trace("Started"); }
    ~TracedRecord() { trace("Finished"); }
    TracedRecord(const TracedRecord&) = delete;
    TracedRecord& operator=(const TracedRecord&) = delete;

private:
    void trace(const char* event) const;

    const int dashes;
    const char* const name;
};

}  // namespace kx
