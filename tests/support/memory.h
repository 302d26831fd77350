#pragma once

#include <algorithm>
#include <string>

namespace support {

/// What is stored through a callback and loaded through another; both take it as their user data.
struct Memory {
    std::string bytes;
    size_t position = 0;
    size_t step = 7;  ///< the most that one call reads: short reads are no end

    static size_t read(void* buffer, size_t size, void* user) {
        auto& memory = *static_cast<Memory*>(user);
        const size_t count = memory.bytes.copy(static_cast<char*>(buffer),
                                               std::min(size, memory.step), memory.position);
        memory.position += count;
        return count;
    }
    static size_t write(const void* data, size_t size, void* user) {
        static_cast<Memory*>(user)->bytes.append(static_cast<const char*>(data), size);
        return size;
    }
};

}  // namespace support
