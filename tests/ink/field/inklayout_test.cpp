/*
 * Checks the guideline arithmetic of a layout, what clearing the guidelines leaves behind, and the
 * writing direction read from a locale name.
 */
#include "ink/field/inklayout.h"

#include <gtest/gtest.h>

#include <limits>

using kx::InkLayout;

TEST(InkLayout, SnapsToTheNearestGuidelineTheLaterOnATie) {
    constexpr int most = std::numeric_limits<int>::max();
    const struct {
        float pos, gap;
        int count;
        float y, nearest;
    } cases[] = {
        {100, 50, 3, 125, 150}, {100, 50, 3, 124, 100},    {100, 50, 3, 300, 200},
        {100, 50, 3, 0, 100},   {100, -50, 3, 75, 50},     {100, 0, 1, 7, 100},
        {100, 0, 5, 100, 100},  {100, 50, most, 260, 250}, {100, 50, -1, 260, 100},
        {100, 50, 0, 7, 7},
    };
    // With lines at 100, 150 and 200, 125 is a tie and goes to 150, while 300 stops at the last
    // line. A gap of 0 must not divide by zero, a huge count must not overflow, a count of -1 acts
    // like one line, and 0 lines return y itself.
    for (const auto& c : cases) {
        InkLayout layout;
        layout.setGuidelines(c.pos, c.gap, c.count);
        EXPECT_EQ(layout.getNearestGuideline(c.y), c.nearest) << c.count << " lines, " << c.y;
        layout.setModifiers(InkLayout::NoSnap);
        EXPECT_EQ(layout.getNearestGuideline(c.y), c.y);
    }
}

TEST(InkLayout, ClearingTheGuidelinesKeepsDirectionAndModifiers) {
    InkLayout layout;
    layout.setDefaultDirection(InkLayout::RtoL);
    layout.setModifiers(InkLayout::Calc);
    const InkLayout cleared = layout;
    layout.setGuidelines(100);
    layout.setMidlineShift(1);
    layout.setAscenderShift(2);
    layout.setDescenderShift(3);
    layout.clearGuidelines();
    // Equality with the earlier copy proves that the three shifts are reset together with the
    // guidelines.
    EXPECT_EQ(layout, cleared);
}

TEST(InkLayout, KnowsTheLanguagesWrittenFromTheRight) {
    for (const char* locale : {"ar_EG", "fa", "he_IL", "ur"})
        EXPECT_EQ(InkLayout::getDirectionFromLocale(locale), InkLayout::RtoL) << locale;
    // Case matters, so "AR" is not Arabic, and names too short for a language code fall back to
    // left to right.
    for (const char* locale : {"en_US", "AR", "a", ""})
        EXPECT_EQ(InkLayout::getDirectionFromLocale(locale), InkLayout::LtoR) << locale;
}
