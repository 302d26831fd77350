#include "core/cache.h"

#include <cstdint>

namespace nivu {

std::mutex& cachePublishMutex(const void* address) {
    static constinit std::mutex mutexes[64];
    const auto place = reinterpret_cast<std::uintptr_t>(address);
    return mutexes[(place >> 4 ^ place >> 10) % 64];
}

}  // namespace nivu
