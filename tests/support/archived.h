#pragma once

// From values to the bytes of an archive, and back.

#include <string>

#include "utils/archive.h"

namespace support {

std::string bytesOf(auto&& archive) {
    return {reinterpret_cast<const char*>(archive.getBytes()),
            static_cast<size_t>(archive.getByteCount())};
}

inline kx::Archive archiveOver(const std::string& bytes,
                               unsigned int version = kx::Archive::currentVersion) {
    return {reinterpret_cast<const unsigned char*>(bytes.data()), static_cast<int>(bytes.size()),
            version};
}

/// The bytes of an archive of just this value.
template <class T>
std::string archived(T value, unsigned int version = kx::Archive::currentVersion) {
    kx::Archive archive(version);
    archive.transfer(value);
    return bytesOf(archive);
}

}  // namespace support
