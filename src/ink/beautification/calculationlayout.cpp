/*
 * Computes the box that a mathematical expression takes up when it is typeset, by walking its tree
 * and combining the boxes of the parts. One record travels through the recursion: it holds the
 * scale, pen and baseline for the next node, the box of the last one, and the index of the next
 * glyph rectangle. Every terminal uses up one rectangle, so parts have to be measured in the order
 * of the list, or the index set by hand. A node reads its own placement on entry and leaves the
 * pen where its successor starts. Y grows downwards.
 */
#include "ink/beautification/calculationlayout.h"

#include <algorithm>

#include "ink/beautification/calculationrules.h"
#include "ink/beautification/quprautil.h"

namespace kx {

namespace calculation {

// The scale is the size of one unit, and the translation is the pen position on the baseline.
void place(CalculationData& data, float unit, float pen, float baseline) {
    data.transform = nivu::Transform(unit, unit, pen, baseline);
}

// Goes back to an earlier place without giving back the rectangles that were used since then.
void restoreButIndex(CalculationData& data, const CalculationPlacement& saved) {
    const int index = data.rectIndex;
    static_cast<CalculationPlacement&>(data) = saved;
    data.rectIndex = index;
}

nivu::Rect emptyBox(const CalculationData& data) {
    return nivu::Rect(data.transform.getXTranslation(), data.transform.getYTranslation(), 0, 0);
}

// Measures one part at the current placement and leaves the pen behind it. A part that is missing,
// or that produces no box, counts as an empty box at the pen, so callers can combine the result
// without a check.
nivu::Rect measure(CalculationData& data, const Parts& parts, int index) {
    const nivu::Rect empty = emptyBox(data);
    data.bounds = empty;
    if (index < parts.size())
        boundCalculationFunc(0, parts[index], &data);
    if (data.bounds.isNull())
        data.bounds = empty;
    return data.bounds;
}

// Measures a part at another size or place and then returns to the current one. Callers that need
// only the size pass 0 for pen and baseline.
nivu::Rect measureAt(CalculationData& data, const Parts& parts, int index, float unit, float pen,
                     float baseline) {
    const CalculationPlacement saved = data;
    place(data, unit, pen, baseline);
    const nivu::Rect bounds = measure(data, parts, index);
    restoreButIndex(data, saved);
    return bounds;
}

nivu::String labelOf(const Parts& parts, int index) {
    return index < parts.size() ? parts[index].selectedCandidate().label() : nivu::String();
}

// With a unit of 30, an ordinary base gets 42 and its limit 15. "lim" gets 30 and 20, with more
// space behind it, and a bar below makes both 30.
LimitUnits underscriptUnits(const Parts& parts, const Level& level) {
    const bool isBar = labelOf(parts, 1) == "-";
    const bool isLimit = labelOf(parts, 0) == "lim";
    LimitUnits units{1.4f * level.unit, 0.5f * level.unit, 0, false};
    if (isBar || isLimit)
        units = {level.unit, isBar ? level.unit : level.unit / 1.5f, 0, false};
    if (isLimit)
        units.closingSpace = 3 * level.space;
    return units;
}

// Accents such as a bar or an arrow leave the base at its normal size and are later stretched to
// its width; other signs go above a base enlarged 1.4 times.
LimitUnits overscriptUnits(const Parts& parts, const Level& level) {
    const nivu::String over = labelOf(parts, 1);
    if (over == "∧")
        return {level.unit, 0.5f * level.unit, 0, true};
    if (over == "-" || over == nivu::Char::vectorSign || over == "←")
        return {level.unit, level.unit / 1.5f, 0, true};
    return {1.4f * level.unit, 0.5f * level.unit, 0, false};
}

// The gap is negative before a root, so the script moves in over the sign.
float presuperscriptGap(const Parts& parts, const Level& level) {
    if (labelOf(parts, 0) == "C")
        return 0.25f * level.space;
    const bool isRoot = !parts.isEmpty() && parts[0].selectedCandidate().type() == Candidate::Sqrt;
    return isRoot ? -level.space : level.space;
}

}  // namespace calculation

using namespace calculation;

namespace {

bool isOperator(const nivu::String& label) {
    const nivu::Char character = label.firstChar();
    // The first test guards the second, which is asked only about characters that have
    // information.
    return QUPRAUtil::hasInformationsFor(character) &&
           QUPRAUtil::getStaticInformationsFor(character).category == QUPRAUtil::Operator;
}

// Turns the next glyph rectangle into a box at the pen. Without a rectangle, the box is empty and
// the pen stays, but the index still moves on.
void boundTerminal(CalculationData& data, const nivu::String& label, const Level& at) {
    const bool hasRect = data.rectIndex >= 0 && data.rectIndex < data.rects.size();
    const int length = label.length();
    nivu::Rect box = emptyBox(data);
    float next = at.pen;
    if (hasRect) {
        nivu::Rect glyph = data.rects[data.rectIndex];
        // The rectangle's own horizontal offset is dropped, so the glyph starts exactly at the
        // pen; its height relative to the baseline is kept.
        glyph.moveLeft(0);
        box = data.transform.map(glyph);
        const bool isShifted = length == 1 && isOperator(label);
        // The character before has left one space and this adds another, which matches the two
        // spaces left behind an operator. With a space of 2, an operator after "x" stands 4 away
        // from it and the next character starts 4 further on.
        if (isShifted)
            box.translate(at.space, 0);
        // An unforced root sign gets half its width and grows upwards by one space, while its
        // bottom stays in place.
        if (label == nivu::Char::squareRoot && data.forcedWidth == 0 && data.forcedHeight == 0)
            box = nivu::Rect(box.getX(), box.getY() - at.space, 0.5f * box.getWidth(),
                             box.getHeight() + at.space);
        // 0 means not forced. The pen is set after these changes, so it clears a stretched glyph.
        if (data.forcedWidth != 0)
            box.setWidth(data.forcedWidth);
        if (data.forcedHeight != 0)
            box.setHeight(data.forcedHeight);
        if (data.forcedTop != 0)
            box.moveTo(box.getX(), data.forcedTop);
        next = box.getRight() + (isShifted ? 2 : length == 1 ? 1 : 3) * at.space;
    }
    // Forced values hold for a single terminal. If they were kept, the next glyph would be
    // stretched as well.
    data.forcedTop = data.forcedWidth = data.forcedHeight = 0;
    place(data, at.unit, next, at.baseline);
    data.bounds = box;
    ++data.rectIndex;
}

/// Ends a node: what it covers, and where the next one starts.
void close(CalculationData& data, const Level& at, const nivu::Rect& bounds, float space) {
    place(data, at.unit, bounds.getRight() + space, at.baseline);
    data.bounds = bounds;
}

// Needs no closing step: each part starts where the one before left the pen, and the last one
// leaves it for the successor.
void boundRow(CalculationData& data, const Parts& parts) {
    nivu::Rect all;
    for (int i = 0; i < parts.size(); ++i)
        all = all.united(measure(data, parts, i));
    data.bounds = all;
}

void boundSuperscript(CalculationData& data, const Parts& parts, const Level& at) {
    const nivu::Rect base = measure(data, parts, 0);
    // A quarter of a unit below the top of the base: with a unit of 40 and a top at 100, the
    // script ends at 110.
    const float bottom = base.getY() + 0.25f * at.unit;
    place(data, 0.5f * at.unit, base.getRight() + 0.5f * at.space, bottom);
    nivu::Rect script = measure(data, parts, 1);
    // The script was measured with its baseline there; moving the box puts its lower edge there
    // instead, even if a glyph hangs below its baseline.
    script.moveBottom(bottom);
    place(data, at.unit, script.getRight() + at.space, at.baseline);
    data.bounds = base.united(script);
}

void boundSubscript(CalculationData& data, const Parts& parts, const Level& at) {
    const nivu::Rect base = measure(data, parts, 0);
    // The script's baseline lies half a unit under the base: with a unit of 40 and a bottom at 100
    // it is at 120, and the script's own unit is 20.
    place(data, 0.5f * at.unit, base.getRight() + 0.5f * at.space,
          base.getBottom() + 0.5f * at.unit);
    const nivu::Rect script = measure(data, parts, 1);
    place(data, at.unit, script.getRight() + at.space, at.baseline);
    data.bounds = base.united(script);
}

// Widens the box of the sign to hold its limits but keeps the sign's top and height. The limits
// are measured on baseline 0 because only their horizontal extent is used.
void boundIntegral(CalculationData& data, const Parts& parts, const Level& at) {
    place(data, 1.4f * at.unit, at.pen, at.baseline);
    const nivu::Rect sign = measure(data, parts, 0);
    const nivu::Rect lower =
        measureAt(data, parts, 1, 0.5f * at.unit, sign.getRight() - sign.getWidth() / 3, 0);
    const nivu::Rect upper = measureAt(data, parts, 2, 0.5f * at.unit, sign.getRight(), 0);
    // The lower limit starts a third of the sign's width inside it, and that part must not count
    // twice. For a sign at 0..30, a lower limit at 20..45 and an upper one at 30..40, 15 is added
    // to the width of 30, plus half a space.
    const float left = std::max(std::min(lower.getX(), upper.getX()), sign.getRight());
    const float right = std::max(lower.getRight(), upper.getRight());
    nivu::Rect bounds = sign;
    bounds.setWidth(sign.getWidth() + (right - left) + 0.5f * at.space);
    close(data, at, bounds, 2 * at.space);
}

void boundSubSuperscript(CalculationData& data, const Parts& parts, const Level& at) {
    // Integrals carry their limits differently and are handled apart, before anything has been
    // measured.
    if (QUPRAUtil::isIntegral(labelOf(parts, 0)))
        return boundIntegral(data, parts, at);
    const nivu::Rect base = measure(data, parts, 0);
    const float pen = base.getRight() + 0.5f * at.space;
    place(data, 0.5f * at.unit, pen, base.getBottom() + 0.5f * at.unit);
    const nivu::Rect lower = measure(data, parts, 1);
    // Returns to the same pen, so that both scripts start one above the other. The lower one is
    // measured first because its rectangle comes first.
    place(data, 0.5f * at.unit, pen, base.getY() + 0.25f * at.unit);
    const nivu::Rect scripts = measure(data, parts, 2).united(lower);
    place(data, at.unit, scripts.getRight() + at.space, at.baseline);
    data.bounds = base.united(scripts);
}

void boundUnderscript(CalculationData& data, const Parts& parts, const Level& at) {
    const LimitUnits units = underscriptUnits(parts, at);
    place(data, units.base, at.pen + 2 * at.space, at.baseline);
    const nivu::Rect base = measure(data, parts, 0);
    const nivu::Rect under = measureAt(data, parts, 1, units.limit, 0, 0);
    // A gap of an eighth of the base's height separates the two: a base 40 high over a limit 10
    // high gives 55.
    const nivu::Rect bounds(base.getX(), base.getY(), std::max(base.getWidth(), under.getWidth()),
                            base.getHeight() + under.getHeight() + base.getHeight() / 8);
    close(data, at, bounds, 3 * at.space + units.closingSpace);
}

void boundOverscript(CalculationData& data, const Parts& parts, const Level& at) {
    const LimitUnits units = overscriptUnits(parts, at);
    place(data, units.base, at.pen + 2 * at.space, at.baseline);
    const nivu::Rect base = measure(data, parts, 0);
    const CalculationPlacement saved = data;
    if (units.isAccent)
        data.forcedWidth = base.getWidth();
    const nivu::Rect over = measureAt(data, parts, 1, units.limit, 0, 0);
    // Goes back to the placement from before the width was forced and keeps only the count of
    // rectangles used.
    restoreButIndex(data, saved);
    const float gap = base.getHeight() / 8;
    const nivu::Rect bounds(base.getX(), base.getY() - over.getHeight() - gap,
                            std::max(base.getWidth(), over.getWidth()),
                            over.getHeight() + base.getHeight() + gap);
    close(data, at, bounds, 3 * at.space);
}

void boundUnderOverscript(CalculationData& data, const Parts& parts, const Level& at) {
    place(data, 1.4f * at.unit, at.pen + 2 * at.space, at.baseline);
    const nivu::Rect base = measure(data, parts, 0);
    const nivu::Rect under = measureAt(data, parts, 1, 0.5f * at.unit, 0, 0);
    const nivu::Rect over = measureAt(data, parts, 2, 0.5f * at.unit, 0, 0);
    const float gap = base.getHeight() / 8;
    // With a base 40 high, an upper limit of 12 and a lower one of 10, the gap is 5, so the box
    // starts 17 above the base and is 72 high.
    const nivu::Rect bounds(base.getX(), base.getY() - over.getHeight() - gap,
                            std::max({under.getWidth(), base.getWidth(), over.getWidth()}),
                            over.getHeight() + base.getHeight() + under.getHeight() + 2 * gap);
    close(data, at, bounds, 3 * at.space);
}

// The base comes first in the rectangle list although the script stands to its left. The two are
// therefore measured at the same pen, and their widths and the gap are added up.
void boundPresuperscript(CalculationData& data, const Parts& parts, const Level& at) {
    const nivu::Rect base = measure(data, parts, 0);
    // Measured once and then moved: measuring it again where it belongs would double the work at
    // every level of nested scripts.
    nivu::Rect script = measureAt(data, parts, 1, 0.5f * at.unit, at.pen, at.baseline);
    script.moveBottom(base.getY() + 0.5f * at.unit);
    const float top = std::min(script.getY(), base.getY());
    const nivu::Rect bounds(at.pen, top,
                            script.getWidth() + base.getWidth() + presuperscriptGap(parts, at),
                            base.getBottom() - top);
    close(data, at, bounds, at.space);
}

/// A bar as wide as asked, from the placement saved and with the rectangle of that index; leaves
/// the record alone.
nivu::Rect boundBar(CalculationData& data, const Parts& parts, int index, const Level& at,
                    const CalculationPlacement& saved, int rectIndex, float width) {
    const CalculationPlacement now = data;
    static_cast<CalculationPlacement&>(data) = saved;
    data.rectIndex = rectIndex;
    data.forcedWidth = width;
    // A bar that counts as an operator is shifted right by one space in `boundTerminal`; starting
    // one space early brings it back to the pen.
    place(data, at.unit, at.pen - at.space, at.baseline);
    const nivu::Rect bar = measure(data, parts, index);
    static_cast<CalculationPlacement&>(data) = now;
    return bar;
}

// The bar lies between numerator and denominator in the list, but its width depends on both, so it
// is measured last. If the numerator uses rectangles 5 and 6, the bar has 7 and the denominator
// starts at 8.
void boundFraction(CalculationData& data, const Parts& parts, const Level& at) {
    const CalculationPlacement saved = data;
    const nivu::Rect numerator = measure(data, parts, 0);
    const int barIndex = data.rectIndex;
    // The denominator starts at the same pen as the numerator, not behind it.
    restoreButIndex(data, saved);
    ++data.rectIndex;
    const nivu::Rect denominator = measure(data, parts, 2);
    const float width = denominator.united(numerator).getWidth() + 4 * at.space;
    const nivu::Rect bar = boundBar(data, parts, 1, at, saved, barIndex, width);
    // A third of a unit is left free on each side of the bar: with a unit of 30, parts 20 and 25
    // high and a bar of 2, the height is 67.
    const nivu::Rect bounds(
        at.pen, bar.getY() - numerator.getHeight() - at.unit / 3, width,
        numerator.getHeight() + denominator.getHeight() + 2 * at.unit / 3 + bar.getHeight());
    close(data, at, bounds, at.space);
}

void boundBarUnderscript(CalculationData& data, const Parts& parts, const Level& at) {
    const CalculationPlacement saved = data;
    // Skips the rectangle of the bar, which is first in the list but can be measured only once the
    // width below it is known.
    ++data.rectIndex;
    const nivu::Rect lower = measure(data, parts, 1);
    const float width = lower.getWidth() + 4 * at.space;
    const nivu::Rect bar = boundBar(data, parts, 0, at, saved, saved.rectIndex, width);
    const nivu::Rect bounds(at.pen, at.baseline - at.unit - bar.getHeight(), width,
                            lower.getHeight() + at.unit / 3 + bar.getHeight());
    close(data, at, bounds, at.space);
}

// The upper part precedes the bar in the list, so both can be measured in order without touching
// the index.
void boundBarOverscript(CalculationData& data, const Parts& parts, const Level& at) {
    const nivu::Rect upper = measure(data, parts, 0);
    const float width = upper.getWidth() + 4 * at.space;
    data.transform.translate(-at.space, 0);
    data.forcedWidth = width;
    // Only the top and height of this box are used; the left edge of the result comes from the
    // node's own pen.
    const nivu::Rect bar = measure(data, parts, 1);
    const nivu::Rect bounds(at.pen, bar.getY() - upper.getHeight() - at.unit / 3, width,
                            upper.getHeight() + at.unit / 3 + bar.getHeight());
    close(data, at, bounds, at.space);
}

void boundSqrt(CalculationData& data, const Parts& parts, const Level& at) {
    const nivu::Rect sign = measure(data, parts, 0);
    const nivu::Rect radicand = measure(data, parts, 1);
    // Leaves three spaces above the radicand and two below: with a space of 2, a radicand 20 high
    // gives a box 30 high.
    const nivu::Rect bounds(at.pen, radicand.getY() - 3 * at.space,
                            radicand.getRight() - sign.getX() + 4 * at.space,
                            radicand.getHeight() + 5 * at.space);
    close(data, at, bounds, at.space);
}

void boundFence(CalculationData& data, const Parts& parts, const Level& at) {
    const nivu::Rect opening = measure(data, parts, 0);
    const nivu::Rect content = measure(data, parts, 1);
    const nivu::Rect fences = opening.united(measure(data, parts, 2));
    // The fences give the width and the content gives the height, so tall brackets do not enlarge
    // the box.
    const nivu::Rect bounds(fences.getX(), content.getY() - at.space, fences.getWidth() + at.space,
                            content.getHeight() + 2 * at.space);
    // No space is added here, since the width above already includes one.
    close(data, at, bounds, 0);
}

}  // namespace

// Returns the segment unchanged; the result is in the record behind `context`, as the box in
// `bounds` and the pen for the next node.
Segment boundCalculationFunc(int, const Segment& segment, void* context) {
    auto& data = *static_cast<CalculationData*>(context);
    // Taken before any part is measured, because measuring moves the pen in the record.
    const Level at(data);
    const Candidate node = segment.selectedCandidate();
    const Parts& parts = node.segments();
    switch (node.type()) {
        case Candidate::Terminal:
            boundTerminal(data, node.label(), at);
            break;
        case Candidate::HorizontalPair:
            boundRow(data, parts);
            break;
        case Candidate::Superscript:
            boundSuperscript(data, parts, at);
            break;
        case Candidate::Subscript:
            boundSubscript(data, parts, at);
            break;
        case Candidate::SubSuperscript:
            boundSubSuperscript(data, parts, at);
            break;
        case Candidate::Underscript:
            boundUnderscript(data, parts, at);
            break;
        case Candidate::Overscript:
            boundOverscript(data, parts, at);
            break;
        case Candidate::UnderOverscript:
            boundUnderOverscript(data, parts, at);
            break;
        case Candidate::Presuperscript:
            boundPresuperscript(data, parts, at);
            break;
        case Candidate::Fraction:
            boundFraction(data, parts, at);
            break;
        case Candidate::BarUnderscript:
            boundBarUnderscript(data, parts, at);
            break;
        case Candidate::BarOverscript:
            boundBarOverscript(data, parts, at);
            break;
        case Candidate::Sqrt:
            boundSqrt(data, parts, at);
            break;
        case Candidate::Fence:
            boundFence(data, parts, at);
            break;
        default:
            // Other node types leave the box as `measure` set it, empty and at the pen.
            break;
    }
    return segment;
}

}  // namespace kx
