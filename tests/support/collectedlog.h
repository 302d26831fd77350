#pragma once

// Lets a test read what was written to the log.

#include <string>
#include <vector>

#include "core/log.h"

namespace support {

struct LogEntry {
    int priority;
    std::string tag;
    std::string text;

    friend bool operator==(const LogEntry&, const LogEntry&) = default;
    friend std::ostream& operator<<(std::ostream& stream, const LogEntry& entry) {
        return stream << entry.priority << ' ' << entry.tag << ": " << entry.text;
    }
};

/// Takes what any thread writes to the platform log while it lives, with just the given types in
/// the log's filter. One at a time.
class CollectedLog {
public:
    explicit CollectedLog(nivu::Flags<nivu::Log::Type> filter = 0);
    ~CollectedLog();
    CollectedLog(const CollectedLog&) = delete;
    CollectedLog& operator=(const CollectedLog&) = delete;

    std::vector<LogEntry> entries() const;
    /// All texts in one; each record ends with a line feed.
    std::string text() const;

private:
    nivu::Flags<nivu::Log::Type> filterBefore;
};

}  // namespace support
