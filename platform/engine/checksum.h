#pragma once

// The checksum by which a damaged file or stored object is known.

#include <array>
#include <cstdint>
#include <string_view>

namespace kelantor {

inline uint32_t crc32Of(std::string_view data) {
    static constexpr auto ofByte = [] {
        std::array<uint32_t, 256> table = {};
        for (uint32_t byte = 0; byte < table.size(); ++byte) {
            table[byte] = byte;
            for (int bit = 0; bit < 8; ++bit)
                table[byte] = table[byte] >> 1 ^ (table[byte] & 1 ? 0xEDB88320 : 0);
        }
        return table;
    }();
    uint32_t crc = 0xFFFFFFFF;
    for (const unsigned char byte : data)
        crc = crc >> 8 ^ ofByte[(crc ^ byte) & 0xFF];
    return ~crc;
}

}  // namespace kelantor
