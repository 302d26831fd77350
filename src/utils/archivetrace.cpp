#include "utils/archivetrace.h"

#include <string>

namespace kx {

InkDebug traceRecord(int dashes, const char* event, const char* name) {
    InkDebug line(nivu::Log::Archives);
    if (dashes > 0)
        line << std::string(static_cast<std::size_t>(dashes), '-');
    line << event << name << "(de)serialization";
    return line;
}

void TracedRecord::trace(const char* event) const {
    if (isArchiveTraced())
        traceRecord(dashes, event, name);
}

}  // namespace kx
