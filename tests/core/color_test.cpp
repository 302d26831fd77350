/*
 * Checks that a color packs its components from red in the highest byte to alpha in the lowest,
 * and reads them as shares of 255.
 */
#include "core/color.h"

#include "gtest/gtest.h"

using nivu::Color;

TEST(Color, PacksRedHighestAndAlphaLowest) {
    const Color color(0x11223344u);
    EXPECT_EQ(color, Color(0x11, 0x22, 0x33, 0x44));
    EXPECT_EQ(color.alphaComponent(), 0x44);
    EXPECT_EQ(color.packed(), 0x11223344u);
    // The default is opaque black.
    EXPECT_EQ(Color().packed(), 255u);
    EXPECT_EQ(Color::TransparentBlack.packed(), 0u);
    EXPECT_EQ(Color::Orange.packed(), 0xFFA500FFu);
}

TEST(Color, ComponentsAreSharesOfOne) {
    EXPECT_EQ(Color::White.alpha(), 1.0f);
    // 51 / 255 is 0.2.
    EXPECT_EQ(Color(51, 0, 0, 255).red(), 0.2f);
}
