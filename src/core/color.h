/*
 * Holds a colour as four 8-bit channels and converts it to and from one 0xRRGGBBAA word or to
 * fractions of one. Everything is constexpr, so the named colours are compile-time constants.
 */
#pragma once

#include <cstdint>

namespace nivu {

/// One channel of a colour.
using byte = std::uint8_t;

class Color {
public:
    // Opaque black, unlike TransparentBlack, whose alpha is 0.
    constexpr Color() = default;
    constexpr Color(byte red, byte green, byte blue, byte alpha)
        : r(red), g(green), b(blue), a(alpha) {}
    /// From 0xRRGGBBAA.
    constexpr explicit Color(std::uint32_t packed)
        : Color(static_cast<byte>(packed >> 24), static_cast<byte>(packed >> 16),
                static_cast<byte>(packed >> 8), static_cast<byte>(packed)) {}

    constexpr std::uint32_t packed() const {
        // Each channel is widened before its shift, since a byte would be promoted to a signed
        // int, too narrow for 255 << 24. Orange gives 0xFFA500FF.
        return std::uint32_t{r} << 24 | std::uint32_t{g} << 16 | std::uint32_t{b} << 8 | a;
    }

    /// 0.0 to 1.0.
    constexpr float red() const { return r / 255.0f; }
    constexpr float green() const { return g / 255.0f; }
    constexpr float blue() const { return b / 255.0f; }
    constexpr float alpha() const { return a / 255.0f; }

    constexpr byte redComponent() const { return r; }
    constexpr byte greenComponent() const { return g; }
    constexpr byte blueComponent() const { return b; }
    constexpr byte alphaComponent() const { return a; }

    friend constexpr bool operator==(const Color& a, const Color& b) = default;

    // Only declared here, because Color is still incomplete inside its own body; the definitions
    // follow the class.
    static const Color Red, Green, Blue, Yellow, Orange, Purple, Pink, Black, White,
        TransparentBlack;

private:
    // The defaulted comparison covers all four channels, alpha included.
    byte r = 0;
    byte g = 0;
    byte b = 0;
    byte a = 255;
};

inline constexpr Color Color::Red{255, 0, 0, 255};
inline constexpr Color Color::Green{0, 255, 0, 255};
inline constexpr Color Color::Blue{0, 0, 255, 255};
inline constexpr Color Color::Yellow{255, 255, 0, 255};
inline constexpr Color Color::Orange{255, 165, 0, 255};
inline constexpr Color Color::Purple{160, 32, 240, 255};
inline constexpr Color Color::Pink{255, 192, 203, 255};
inline constexpr Color Color::Black{0, 0, 0, 255};
inline constexpr Color Color::White{255, 255, 255, 255};
inline constexpr Color Color::TransparentBlack{0, 0, 0, 0};

}  // namespace nivu
