/*
 * Wraps a 32-bit word as a set of flags, so that enumerators, raw words and other sets can be
 * mixed through implicit conversions.
 */
#pragma once

#include <cstdint>

namespace nivu {

/// A set of the bits of one enumeration.
template <class E>
class Flags {
public:
    constexpr Flags() = default;
    constexpr Flags(E flag) : bits(static_cast<std::uint32_t>(flag)) {}
    constexpr Flags(std::uint32_t word) : bits(word) {}
    // Enumerators of an unscoped enumeration joined with | can yield a plain int, which enters
    // here.
    constexpr Flags(int word) : bits(static_cast<std::uint32_t>(word)) {}

    constexpr std::uint32_t word() const { return bits; }
    constexpr bool isEmpty() const { return bits == 0; }
    /// True when at least one of the given bits is set.
    constexpr bool has(Flags flags) const { return (bits & flags.bits) != 0; }

    constexpr Flags& add(Flags flags) {
        bits |= flags.bits;
        return *this;
    }
    // Bits that aren't set are ignored.
    constexpr Flags& remove(Flags flags) {
        bits &= ~flags.bits;
        return *this;
    }

    friend constexpr Flags operator|(Flags a, Flags b) { return Flags(a.bits | b.bits); }
    friend constexpr Flags operator&(Flags a, Flags b) { return Flags(a.bits & b.bits); }
    // Also sets bits that no enumerator names, so use it as a mask with &.
    constexpr Flags operator~() const { return Flags(~bits); }
    friend constexpr bool operator==(Flags a, Flags b) { return a.bits == b.bits; }

private:
    std::uint32_t bits = 0;
};

}  // namespace nivu
