/*
 * Checks which lines are ruled for a pattern by recording the calls of drawLine as text, and that
 * huge or endless rectangles come to an end.
 */
#include "document/page/linedrawer.h"

#include <gtest/gtest.h>

#include <cmath>

using namespace nivu;

namespace {

/// Notes "h<y>" and "v<x>", behind the red of each new colour.
struct Ruler : LineDrawer {
    Ruler(LinePattern::Type type, float width, float height, bool isMirrored = false)
        : LineDrawer(0, 0, width, height) {
        configureLineDrawer(LinePattern(type));
        leftMargin = 1;
        rightMargin = 0.5f;
        mirrored = isMirrored;
        // Cleared just before drawing, so that the record holds what drawLinePattern draws and
        // nothing from the set-up.
        lines.str("");
        last = {};
        count = 0;
        drawLinePattern();
    }

    void drawLine(const Color& color, float x1, float y1, float x2, float, float) const override {
        if (color != std::exchange(last, color))
            lines << int{color.redComponent()} << ": ";
        // The text ends after 99 lines while the count goes on, which keeps the record short for a
        // huge rectangle.
        if (++count < 100)
            lines << (x1 == x2 ? 'v' : 'h') << (x1 == x2 ? x1 : y1) << ' ';
    }

    mutable std::ostringstream lines;
    mutable Color last;
    mutable int count = 0;
};

}  // namespace

TEST(LineDrawer, RulesEachPattern) {
    // Mirroring swaps the margins: pattern 1 has 230 at 75 and 0 at 150, mirrored 0 at 75 and 230
    // at 150.
    const struct {
        int type;
        bool mirrored;
        const char* expected;
    } cases[] = {
        {0, false, ""},
        {7, false, ""},
        {1, false, "0: h0 h75 230: v75 0: v150 "},
        {1, true, "0: h0 h75 230: v150 0: v75 "},
        {2, false, "15: h37 h75 v37 v75 v112 v150 230: v75 0: v150 "},
        {3, false, "0: v150 230: v37.5 v39.5 130: h0 h75 "},
        {4, false, "15: h0 h18 h37 h56 h75 145: h75 v75 v150 230: v75 0: v150 "},
        {5, false, "255: h0 h75 v75 v150 230: v75 0: v150 "},
        {6, true, "0: h0 h75 255: v75 "},
    };
    for (const auto& c : cases)
        EXPECT_EQ(Ruler(LinePattern::Type(c.type), 160, 80, c.mirrored).lines.str(), c.expected)
            << c.type;
    EXPECT_EQ(LinePattern(LinePattern::Type(7)).values(), LinePattern(LinePattern::None).values());
}

TEST(LineDrawer, EndsOnAnEndlessRectangle) {
    for (int type = 1; type <= 6; ++type) {
        EXPECT_EQ(Ruler(LinePattern::Type(type), 100, INFINITY).count, 0);
        EXPECT_EQ(Ruler(LinePattern::Type(type), NAN, 100).count, 0);
    }
    // A finite size is drawn however large it is, but the number of lines is bounded.
    EXPECT_EQ(Ruler(LinePattern::SmallSquares, 1e30f, 1e30f).count, 200002);
}
