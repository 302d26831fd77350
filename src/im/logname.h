#pragma once

#include <string>

#include "core/string.h"

namespace kx {

/// How the log lines of an input method's parts begin.
inline std::string logName(const char* part, const nivu::String& name) {
    return name.isEmpty() ? std::string(part) + " :"
                          : std::string(part) + "(" + name.string() + ") :";
}

}  // namespace kx
