#pragma once

#include <cstddef>

namespace support {

/// Bytes that all threads have asked of `new` so far. What copies too much shows in it, the same
/// on every machine.
std::size_t allocatedBytes();

}  // namespace support
