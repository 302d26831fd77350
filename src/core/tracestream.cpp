/*
 * Gathers stream output in a buffer and hands it to `writeString` when that is full, on a flush,
 * and when a `trace_streambuf` is destroyed.
 */
#include "core/tracestream.h"

#include <algorithm>

#include "core/portable.h"

namespace nivu {

buffer_streambuf::buffer_streambuf(int size) : buffer(static_cast<size_t>(std::max(size, 0))) {
    setp(buffer.data(), buffer.data() + buffer.size());
}

int buffer_streambuf::sync() {
    if (pptr() == pbase())
        return 0;
    const std::string chunk(pbase(), pptr());
    setp(buffer.data(), buffer.data() + buffer.size());
    writeString(chunk);
    return 0;
}

buffer_streambuf::int_type buffer_streambuf::overflow(int_type character) {
    sync();
    if (traits_type::eq_int_type(character, traits_type::eof()))
        return 0;
    const char byte = traits_type::to_char_type(character);
    // Without a buffer `sputc` would find no room and call `overflow` again without end.
    if (buffer.empty())
        writeString(std::string(1, byte));
    else
        sputc(byte);
    return 0;
}

trace_streambuf::trace_streambuf() : buffer_streambuf(1024) {}

trace_streambuf::~trace_streambuf() {
    // In the base destructor `writeString` would no longer reach this class.
    sync();
}

void trace_streambuf::writeString(const std::string& chunk) {
    jf_printf("%s", chunk.c_str());
}

}  // namespace nivu
