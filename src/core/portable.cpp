/*
 * Formats log entries and reads the system clocks. Log messages, the two reports included, run
 * through jf_vprintf, which has vformat build the whole text before a single write to the Android
 * log.
 */
#include "core/portable.h"

#include <time.h>

#include <android/log.h>
#include <sys/time.h>

#include <algorithm>
#include <cstdio>

int jf_printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int length = jf_vprintf(format, arguments);
    va_end(arguments);
    return length;
}

int jf_vprintf(const char* format, va_list arguments) {
    const std::string text = nivu::vformat(format, arguments);
    constexpr int debugPriority = 3;
    // The text goes out as it is, so a percent sign that came from an argument is not formatted
    // again.
    __android_log_write(debugPriority, "NIVU", text.c_str());
    return static_cast<int>(text.size());
}

double jf_time_get_wall_time() {
    timeval now;
    gettimeofday(&now, nullptr);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_usec) * 1e-6;
}

namespace nivu {

std::int64_t threadCpuMicroseconds() {
    timespec time = {};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
    return std::int64_t(time.tv_sec) * 1000000 + time.tv_nsec / 1000;
}

std::string vformat(const char* format, va_list arguments) {
    va_list measured;
    // Measuring uses up a va_list, so it works on a copy and leaves the arguments for the second
    // pass.
    va_copy(measured, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, measured);
    va_end(measured);
    std::string text(static_cast<std::size_t>(std::max(length, 0)), '\0');
    // The extra byte is the terminator, which falls on the string's own.
    if (length > 0)
        std::vsnprintf(text.data(), text.size() + 1, format, arguments);
    return text;
}

void reportAssertion(const char* source, int line) {
    jf_printf("\n%s(%d): assertion detected\n", source, line);
}

void reportBug(const char* reason, const char* source, int line) {
    jf_printf("\nbug detected: %s at %s(%d)\n", reason, source, line);
}

}  // namespace nivu
