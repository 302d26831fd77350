#pragma once

#include <cstdint>

namespace nivu {

class Color {
public:
    constexpr Color() = default;
    constexpr Color(std::uint8_t red, std::uint8_t green, std::uint8_t blue, std::uint8_t alpha)
        : r(red), g(green), b(blue), a(alpha) {}
    /// From 0xRRGGBBAA.
    constexpr explicit Color(std::uint32_t packed)
        : Color(static_cast<std::uint8_t>(packed >> 24), static_cast<std::uint8_t>(packed >> 16),
                static_cast<std::uint8_t>(packed >> 8), static_cast<std::uint8_t>(packed)) {}

    constexpr std::uint32_t packed() const {
        return std::uint32_t{r} << 24 | std::uint32_t{g} << 16 | std::uint32_t{b} << 8 | a;
    }

    /// 0.0 to 1.0.
    constexpr float red() const { return r / 255.0f; }
    constexpr float green() const { return g / 255.0f; }
    constexpr float blue() const { return b / 255.0f; }
    constexpr float alpha() const { return a / 255.0f; }

    constexpr std::uint8_t redComponent() const { return r; }
    constexpr std::uint8_t greenComponent() const { return g; }
    constexpr std::uint8_t blueComponent() const { return b; }
    constexpr std::uint8_t alphaComponent() const { return a; }

    friend constexpr bool operator==(const Color& a, const Color& b) = default;

    static const Color Red, Green, Blue, Yellow, Orange, Purple, Pink, Black, White,
        TransparentBlack;

private:
    std::uint8_t r = 0;
    std::uint8_t g = 0;
    std::uint8_t b = 0;
    std::uint8_t a = 255;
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
