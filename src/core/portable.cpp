#include "core/portable.h"

#include <android/log.h>
#include <sys/time.h>

#include <cstdio>
#include <vector>

namespace {

constexpr int debugPriority = 3;

}  // namespace

int jf_printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int length = jf_vprintf(format, arguments);
    va_end(arguments);
    return length;
}

int jf_vprintf(const char* format, va_list arguments) {
    char shortText[1024];
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(shortText, sizeof(shortText), format, arguments);
    if (length < static_cast<int>(sizeof(shortText))) {
        if (length >= 0)
            __android_log_write(debugPriority, "NIVU", shortText);
    } else {
        std::vector<char> text(static_cast<size_t>(length) + 1);
        std::vsnprintf(text.data(), text.size(), format, again);
        __android_log_write(debugPriority, "NIVU", text.data());
    }
    va_end(again);
    return length;
}

double jf_time_get_wall_time() {
    timeval now;
    gettimeofday(&now, nullptr);
    return static_cast<double>(now.tv_sec) + static_cast<double>(now.tv_usec) * 1e-6;
}

namespace nivu {

void reportAssertion(const char* source, int line) {
    jf_printf("\n%s(%d): assertion detected\n", source, line);
}

}  // namespace nivu
