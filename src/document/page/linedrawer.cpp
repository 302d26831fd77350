/*
 * Draws the ruling of a page: families of evenly spaced lines, and its margins. `drawLinePattern`
 * picks a method by pattern, which sets `color` and calls helpers that all end in `drawAcross`.
 * `color` is shared state that the helpers read, and the margin helpers overwrite it, so it must
 * be set after them and right before the lines it is for.
 */
#include "document/page/linedrawer.h"

#include <algorithm>
#include <cmath>

#include "core/point.h"

namespace nivu {

namespace {

constexpr float configuredSpacing = 75;
constexpr float doubleMarginGap = 2;
// Bounds the loop when a tiny spacing gives an enormous count.
constexpr std::int64_t maxLinesPerFamily = 100000;

/// Draws the lines with the indexes from `first` to `last`, both cut towards zero.
template <class Draw>
void drawFamily(float first, float last, Draw draw) {
    // A spacing of zero makes the counts infinite or NaN, which cannot be converted to an integer.
    if (!std::isfinite(first) || !std::isfinite(last))
        return;
    const std::int64_t begin = toInt(first);
    const std::int64_t end = std::min(toInt(last) + std::int64_t{1}, begin + maxLinesPerFamily);
    for (std::int64_t index = begin; index < end; ++index)
        draw(static_cast<float>(index));
}

}  // namespace

void LineDrawer::configureLineDrawer(LinePattern newPattern) {
    pattern = newPattern;
    // A spacing or mirroring set before this call is lost.
    spacing = configuredSpacing;
    mirrored = false;
    drawSimpleHorizontalLines();
}

void LineDrawer::drawLinePattern() const {
    switch (pattern.type()) {
        case LinePattern::None:
            return;
        case LinePattern::SimpleHorizontalLines:
            return drawSimpleHorizontalLines();
        case LinePattern::SmallSquares:
            return drawSmallSquares();
        case LinePattern::AmericanCollegeNotebookLines:
            return drawAmericanCollegeNotebookLines();
        case LinePattern::FrenchSchoolNotebookLines:
            return drawFrenchSchoolNotebookLines();
        case LinePattern::BigSquares:
            return drawBigSquares();
        case LinePattern::Todo:
            return drawTodoPattern();
    }
}

void LineDrawer::drawSimpleHorizontalLines() const {
    color = Grey;
    drawHorizontalLines(true, spacing);
    drawMargins();
}

void LineDrawer::drawSmallSquares() const {
    color = FSN_HOR_SMALL_LINES_COLOR;
    drawHorizontalLines(false, spacing / 2);
    drawVerticalLines(false, spacing / 2);
    drawMargins();
}

void LineDrawer::drawAmericanCollegeNotebookLines() const {
    // Comes first because it sets `color` to grey. The double line stands at half the margin: with
    // a `leftMargin` of 1 and a spacing of 75, unmirrored, at x + 37.5 and x + 39.5.
    drawTrailingMargin();
    color = ACN_MARGIN_COLOR;
    const float leading = getMarginPositionWithFrame(false, true);
    drawVerticalLine(leading);
    drawVerticalLine(leading + doubleMarginGap);
    color = ACN_HOR_LINES_COLOR;
    drawHorizontalLines(true, spacing);
}

void LineDrawer::drawFrenchSchoolNotebookLines() const {
    color = FSN_HOR_SMALL_LINES_COLOR;
    drawHorizontalLines(true, spacing / 4);
    color = FSN_HOR_BIG_LINES_COLOR;
    // Drawn after the fine lines, since each fourth of those lies at the same height and is to be
    // covered.
    drawHorizontalLines(false, spacing);
    color = FSN_VERT_BIG_LINES_COLOR;
    drawVerticalLines(false, spacing);
    drawMargins();
}

void LineDrawer::drawBigSquares() const {
    color = StrongerWhite;
    drawHorizontalLines(true, spacing);
    drawVerticalLines(false, spacing);
    drawMargins();
}

void LineDrawer::drawTodoPattern() const {
    color = Grey;
    const auto box = static_cast<float>(0.4 * spacing);
    const float indent = 0.5f * spacing + 2 * box;
    const float from = mirrored ? 0 : x + indent;
    const float to = mirrored ? width - indent : width;
    // Index 0 is the line below the top margin. With height 1000, spacing 75 and margins of 2 and
    // 1 the quotient is 10.33, so 11 lines run from y + 150 to y + 900.
    drawFamily(0, (height - spacing * topMargin - spacing * bottomMargin) / spacing,
               [&](float index) {
                   const float atY = y + index * spacing + spacing * topMargin;
                   drawAcross(from, atY, to, atY);
               });
    color = LiteWhite;
    // Not through `drawTrailingMargin`, which would turn the colour grey.
    if (hasTrailingMargin())
        drawVerticalLine(getMarginPositionWithFrame(mirrored, false));
}

// Mirroring swaps the sides. The right one is counted back from the first multiple of half the
// spacing beyond the width: for 1000 and 75 that is 27 * 37.5 = 1012.5, and a `rightMargin` of 2
// gives 862.5. `frame` halves the margin.
float LineDrawer::getMarginPositionWithFrame(bool rightSide, bool frame) const {
    const float divisor = frame ? 2 : 1;
    if (rightSide == mirrored)
        return x + leftMargin * spacing / divisor;
    const float half = spacing / 2;
    return half * (std::trunc(width / half) + 1) - rightMargin * spacing / divisor;
}

void LineDrawer::drawHorizontalLine(float atY) const {
    drawAcross(x, atY, x + width, atY);
}

void LineDrawer::drawVerticalLine(float atX) const {
    drawAcross(atX, y, atX, y + height);
}

void LineDrawer::drawHorizontalLines(bool skipMargins, float step) const {
    const float count = std::trunc(height / step);
    drawFamily(skipMargins ? std::floor(topMargin) : 1,
               skipMargins ? std::ceil(count - topMargin) : count,
               [&](float index) { drawHorizontalLine(std::floor(y + index * step)); });
}

void LineDrawer::drawVerticalLines(bool, float step) const {
    // Starting at 1 keeps x itself free.
    drawFamily(1, width / step,
               [&](float index) { drawVerticalLine(std::floor(x + index * step)); });
}

void LineDrawer::drawMargins() const {
    color = FSN_MARGIN_COLOR;
    if ((mirrored ? rightMargin : leftMargin) > 0)
        drawVerticalLine(getMarginPositionWithFrame(false, false));
    drawTrailingMargin();
}

void LineDrawer::drawTrailingMargin() const {
    color = Grey;
    if (hasTrailingMargin())
        drawVerticalLine(getMarginPositionWithFrame(true, false));
}

void LineDrawer::drawAcross(float x1, float y1, float x2, float y2) const {
    // Width and height are tested too, though not passed on, so a page of infinite size gets no
    // lines.
    const auto values = {x1, y1, x2, y2, width, height};
    if (std::all_of(values.begin(), values.end(), [](float value) { return std::isfinite(value); }))
        drawLine(color, x1, y1, x2, y2, lineWidth);
}

}  // namespace nivu
