#include "core/hash.h"

#include <cmath>

namespace nivu {

std::uint64_t bytesHash(const void* bytes, std::size_t count) {
    constexpr std::uint64_t offsetBasis = 0xCBF29CE484222325u;
    constexpr std::uint64_t prime = 0x100000001B3u;
    std::uint64_t hash = offsetBasis;
    for (std::size_t i = 0; i < count; ++i)
        hash = (hash ^ static_cast<const unsigned char*>(bytes)[i]) * prime;
    return hash;
}

std::uint64_t floatHash(float value) {
    if (std::isnan(value))
        return 1;  // ink counts these as equal, whatever their bits
    return value == 0 ? 0 : bytesHash(&value, sizeof(value));
}

}  // namespace nivu
