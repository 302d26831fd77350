#pragma once

#include <string>

#include "core/string.h"

namespace nivu {

/// How the log lines of a part begin that may have a name of its own.
inline std::string logName(const char* part, const String& name) {
    return name.isEmpty() ? std::string(part) + " :"
                          : std::string(part) + "(" + name.string() + ") :";
}

}  // namespace nivu
