#pragma once

#include "core/color.h"
#include "document/page/linepattern.h"

namespace nivu {

/// Turns a line pattern into the lines that rule a rectangle, for an application that draws them.
///
///   1. Derive from it and supply `drawLine`; set margins and mirroring if they are wanted.
///   2. Give it a pattern with `configureLineDrawer`, then call `drawLinePattern`.
///
/// A family has at most 100,000 lines; a rectangle that is not finite has none.
class LineDrawer {
public:
    static constexpr Color FSN_MARGIN_COLOR{230, 25, 75, 255};
    static constexpr Color FSN_VERT_BIG_LINES_COLOR{145, 75, 155, 155};
    static constexpr Color FSN_HOR_BIG_LINES_COLOR{145, 75, 155, 155};
    static constexpr Color FSN_HOR_SMALL_LINES_COLOR{15, 180, 205, 155};
    static constexpr Color ACN_BACKGROUND_COLOR{255, 230, 0, 255};
    static constexpr Color ACN_MARGIN_COLOR{230, 100, 100, 155};
    static constexpr Color ACN_HOR_LINES_COLOR{130, 130, 130, 240};
    static constexpr Color Grey{0, 0, 0, 155};
    static constexpr Color LiteWhite{255, 255, 255, 75};
    static constexpr Color StrongerWhite{255, 255, 255, 15};

    LineDrawer(float x, float y, float width, float height)
        : x(x), y(y), width(width), height(height) {}
    virtual ~LineDrawer() = default;

    virtual void drawLine(const Color& color, float x1, float y1, float x2, float y2,
                          float lineWidth) const = 0;

    /// Also resets spacing and mirroring, and draws simple horizontal lines whatever the pattern.
    void configureLineDrawer(LinePattern newPattern);
    void drawLinePattern() const;

    void drawSimpleHorizontalLines() const;
    void drawSmallSquares() const;
    void drawAmericanCollegeNotebookLines() const;
    void drawFrenchSchoolNotebookLines() const;
    void drawBigSquares() const;
    void drawTodoPattern() const;

    /// The x of a margin line; with a frame the margin is half as wide.
    float getMarginPositionWithFrame(bool rightSide, bool frame) const;
    void drawHorizontalLine(float atY) const;
    void drawVerticalLine(float atX) const;
    void drawHorizontalLines(bool skipMargins, float step) const;
    /// Vertical lines skip nothing.
    void drawVerticalLines(bool skipMargins, float step) const;
    void drawMargins() const;

protected:
    mutable Color color = Grey;  ///< of the lines that are drawn next
    float lineWidth = 0.5f;
    LinePattern pattern{LinePattern::SmallSquares};
    float spacing = 1;
    bool mirrored = false;
    float leftMargin = 0, rightMargin = 0, topMargin = 0, bottomMargin = 0;  ///< in spacings
    float x, y, width, height;

private:
    void drawAcross(float x1, float y1, float x2, float y2) const;
    void drawTrailingMargin() const;
    bool hasTrailingMargin() const { return (mirrored ? leftMargin : rightMargin) > 0; }
};

}  // namespace nivu
