/*
 * Replaces the global new and delete with malloc and free and adds each requested size to one
 * atomic counter. Freeing does not lower it, so use is measured as the difference of two readings.
 */
#include "support/allocations.h"

#include <atomic>
#include <cstdlib>
#include <new>

namespace {
std::atomic<std::size_t> allocated{0};
}

std::size_t support::allocatedBytes() {
    return allocated;
}

// Every form whose blocks may end in the `operator delete` below.

void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    allocated += size;
    // malloc(0) may return null, which would look like a failure.
    return std::malloc(size ? size : 1);
}

void* operator new(std::size_t size) {
    if (void* block = operator new(size, std::nothrow))
        return block;
    throw std::bad_alloc();
}

void operator delete(void* block) noexcept {
    std::free(block);
}

void operator delete(void* block, std::size_t) noexcept {
    std::free(block);
}
