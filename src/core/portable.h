#pragma once

#include <cstdarg>
#include <string>

/// Writes one entry to the platform log, whatever its length, and returns that length.
int jf_printf(const char* format, ...) __attribute__((format(printf, 1, 2)));
int jf_vprintf(const char* format, va_list arguments);

/// The wall clock in seconds.
double jf_time_get_wall_time();

namespace nivu {

/// The whole formatted text; empty when the format cannot be met.
std::string vformat(const char* format, va_list arguments);

/// Says that something is inconsistent inside; execution goes on.
void reportAssertion(const char* source, int line);

}  // namespace nivu
