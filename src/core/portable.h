#pragma once

#include <cstdarg>
#include <cstdint>
#include <string>

// What the platform supplies: its log and its clocks.

/// Writes one entry to the platform log, whatever its length, and returns that length.
int jf_printf(const char* format, ...) __attribute__((format(printf, 1, 2)));
int jf_vprintf(const char* format, va_list arguments);

/// The wall clock in seconds.
double jf_time_get_wall_time();

namespace nivu {

/// The processor time that the calling thread has used.
std::int64_t threadCpuMicroseconds();

/// The whole formatted text; empty when the format cannot be met.
std::string vformat(const char* format, va_list arguments);

/// Says that something is inconsistent inside; execution goes on. `source` and `line` identify
/// the check in the log: they are literals, and stay as they are when code moves.
void reportAssertion(const char* source, int line);
/// Likewise for an operation that was misused, with the reason.
void reportBug(const char* reason, const char* source, int line);

}  // namespace nivu
