#include <android/log.h>

#include <cstdarg>
#include <cstdio>
#include <cstring>

int __android_log_write(int, const char* tag, const char* text) {
    const size_t length = std::strlen(text);
    const bool endsLine = length > 0 && text[length - 1] == '\n';
    return std::fprintf(stderr, "%s: %s%s", tag, text, endsLine ? "" : "\n");
}

int __android_log_print(int priority, const char* tag, const char* format, ...) {
    char text[1024];
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof(text), format, arguments);
    va_end(arguments);
    return __android_log_write(priority, tag, text);
}
