#include "support/collectedlog.h"

#include <android/log.h>
#include <dlfcn.h>

#include <mutex>
#include <utility>

namespace support {

namespace {

std::mutex entriesMutex;
std::vector<LogEntry> collected;
bool collecting = false;

}  // namespace

CollectedLog::CollectedLog(nivu::Flags<nivu::Log::Type> filter)
    : filterBefore(nivu::Log::getFilter()) {
    nivu::Log::disable(~filter);
    nivu::Log::enable(filter);
    std::lock_guard<std::mutex> lock(entriesMutex);
    collected.clear();
    collecting = true;
}

CollectedLog::~CollectedLog() {
    nivu::Log::disable(~filterBefore);
    nivu::Log::enable(filterBefore);
    std::lock_guard<std::mutex> lock(entriesMutex);
    collecting = false;
}

std::vector<LogEntry> CollectedLog::entries() const {
    std::lock_guard<std::mutex> lock(entriesMutex);
    return collected;
}

std::string CollectedLog::text() const {
    std::string joined;
    for (const LogEntry& entry : entries())
        joined += entry.text;
    return joined;
}

}  // namespace support

/// Stands before the platform's own in every program that uses a CollectedLog: the linker takes
/// this file from the library for the class and finds the function with it.
int __android_log_write(int priority, const char* tag, const char* text) {
    {
        std::lock_guard<std::mutex> lock(support::entriesMutex);
        if (support::collecting) {
            support::collected.push_back({priority, tag, text});
            return 1;
        }
    }
    static const auto platformWrite =
        reinterpret_cast<decltype(&__android_log_write)>(dlsym(RTLD_NEXT, "__android_log_write"));
    return platformWrite(priority, tag, text);
}
