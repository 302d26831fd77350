#include "core/cache.h"

#include <cstdint>

namespace nivu {

std::mutex& cachePublishMutex(const void* address) {
    static auto* const mutexes = new std::mutex[64];  // never destroyed: workers may run at exit
    const auto place = reinterpret_cast<std::uintptr_t>(address);
    return mutexes[(place >> 4 ^ place >> 10) % 64];
}

}  // namespace nivu
