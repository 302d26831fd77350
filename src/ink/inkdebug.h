#pragma once

#include <string>

#include "core/log.h"

namespace kx {

/// A log record of the recognition layer. Takes what `nivu::Log` takes and every value with an
/// inserter for `std::ostream`; pass it by value to let other functions add to the same line.
class InkDebug : public nivu::Log {
public:
    using nivu::Log::Log;

    template <class T>
    InkDebug& operator<<(const T& item) {
        write(item);
        return *this;
    }

    /// The text so far in place of printing it; empty while other copies hold the record.
    std::string pullDebugString() { return takeText(); }
};

}  // namespace kx
