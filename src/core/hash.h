#pragma once

#include <cstddef>
#include <cstdint>

// What the hash codes of all values are made of.

namespace nivu {

/// 64-bit FNV-1a over the bytes.
std::uint64_t bytesHash(const void* bytes, std::size_t count);

/// 0 for +0 and -0, else the FNV-1a of the float's four bytes.
std::uint64_t floatHash(float value);

/// Folds the hashes of a value's fields, in order, into one.
class HashFold {
public:
    HashFold& add(std::uint64_t fieldHash) {
        folded = folded * 31 + fieldHash;
        return *this;
    }
    std::uint64_t value() const { return folded; }

private:
    std::uint64_t folded = 17;
};

}  // namespace nivu
