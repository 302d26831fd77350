/*
 * Turns the tree of a calculation into character boxes by walking it recursively.
 * fontifyCalculationFunc wraps a node in a Layout, result() picks the rule for the node's type,
 * and the rule sends its parts back through fontifyCalculationFunc. They share one CalculationData
 * record, which carries pen, baseline, unit size and the index of the next glyph rectangle from
 * part to part. A rule that needs a size in advance measures first, puts the record back and then
 * lays out, so that both passes read the same rectangles. Parts have to be laid out in tree order,
 * as the rectangles are used up in that order.
 */
#include <algorithm>
#include <cfloat>

#include "ink/beautification/calculationrules.h"
#include "ink/beautification/quprautil.h"

namespace kx {

using namespace calculation;

namespace {

/// 0 means not forced, so a sign that shall reach up to exactly 0 goes next to it.
float forcedValue(float value) {
    // FLT_MIN is the smallest positive normal float, so it no longer counts as 0 but shifts the
    // sign by nothing visible.
    return value == 0 ? FLT_MIN : value;
}

/// A node being laid out: its parts go into a new alternative, their ink into the result.
class Layout {
public:
    // Reads unit, pen and baseline into at before a part moves the record, so a rule can return to
    // the node's start at any time.
    Layout(CalculationData& data, const Segment& node)
        : data(data), node(node), selected(node.selectedCandidate()), at(data) {}

    // To be called once per Layout, as laidOut and ink pile up and are not cleared.
    Segment result();

private:
    void terminal();
    void row();
    void superscript();
    void subscript();
    void subSuperscript();
    void integral();
    void presuperscript();
    void underscript();
    void overscript();
    void underOverscript();
    void fraction();
    void barUnderscript();
    void barOverscript();
    void squareRoot();
    void fence();

    /// Lays a part out where the record stands, and returns its ink's box.
    nivu::Rect layOut(int index);
    nivu::Rect layOutAt(int index, float unit, float pen, float baseline) {
        place(data, unit, pen, baseline);
        return layOut(index);
    }
    /// The whole node, measured where it begins.
    nivu::Rect measureNode() {
        // This moves the record on too, so squareRoot and fence put it back before they lay out.
        boundCalculationFunc(0, node, &data);
        return data.bounds;
    }
    // Assigns the base part alone: rects stays as it is, while rectangle index, bounds and forced
    // sizes go back with the pen.
    void restore(const CalculationPlacement& saved) {
        static_cast<CalculationPlacement&>(data) = saved;
    }
    void restore(const CalculationPlacement& saved, int rectIndex) {
        restore(saved);
        data.rectIndex = rectIndex;
    }
    /// The next node starts there, on this node's baseline.
    void close(float pen) { place(data, at.unit, pen, at.baseline); }

    // Shared with the nodes above and below; where a rule leaves it is where the next node starts.
    CalculationData& data;
    const Segment& node;
    const Candidate selected;
    // Initialised from selected, so it must stay declared after it.
    const Parts& parts = selected.segments();
    const Level at;
    // Filled in the order of the layOut calls, which becomes the order of the parts in the rebuilt
    // alternative.
    nivu::List<Segment> laidOut;
    InkRange ink;
};

// The empty box is taken before the part moves the record. It stands in for a missing part or one
// without ink, so that callers can go on computing with its edges.
nivu::Rect Layout::layOut(int index) {
    const nivu::Rect empty = emptyBox(data);
    if (index >= parts.size())
        return empty;
    const Segment part = parts[index].beautified(0, fontifyCalculationFunc, &data);
    laidOut.append(part);
    const InkRange partInk = part.inkRange();
    ink.append(partInk);
    return partInk.isEmpty() ? empty : partInk.boundingRect();
}

// Needs no measuring, since a part starts where the one before left the pen.
void Layout::row() {
    for (int i = 0; i < parts.size(); ++i)
        layOut(i);
}

// The script's bottom lands a quarter unit below the base's top. With unit 40, base top 60 and a
// script reaching 2 below its baseline, that baseline is 60 + 10 - 2 = 68 and the bottom 70.
void Layout::superscript() {
    const CalculationPlacement saved = data;
    measure(data, parts, 0);
    const float depth =
        measureAt(data, parts, 1, 0.5f * at.unit, at.pen, at.baseline).getBottom() - at.baseline;
    // Back to the pen and the first rectangle of the base, which measuring has used up.
    restore(saved);
    const nivu::Rect base = layOut(0);
    const nivu::Rect script = layOutAt(1, 0.5f * at.unit, base.getRight() + 0.5f * at.space,
                                       base.getY() + 0.25f * at.unit - depth);
    close(script.getRight() + at.space);
}

// The script's baseline is half a unit below the base's bottom, whatever the script's own height:
// with unit 40 and bottom 100 it is 120.
void Layout::subscript() {
    const nivu::Rect base = layOut(0);
    const nivu::Rect script = layOutAt(1, 0.5f * at.unit, base.getRight() + 0.5f * at.space,
                                       base.getBottom() + 0.5f * at.unit);
    close(script.getRight() + at.space);
}

// Part 1 is the lower script and part 2 the upper one. Both start at the same pen, and the wider
// one decides where the next node goes.
void Layout::subSuperscript() {
    if (QUPRAUtil::isIntegral(labelOf(parts, 0)))
        return integral();
    const nivu::Rect base = layOut(0);
    const float pen = base.getRight() + 0.5f * at.space;
    const nivu::Rect lower = layOutAt(1, 0.5f * at.unit, pen, base.getBottom() + 0.5f * at.unit);
    const nivu::Rect upper = layOutAt(2, 0.5f * at.unit, pen, base.getY() + 0.25f * at.unit);
    close(upper.united(lower).getRight() + at.space);
}

/// The limits hug the sign: the lower one's bottom and the upper one's top are the sign's.
void Layout::integral() {
    const nivu::Rect sign = layOutAt(0, 1.4f * at.unit, at.pen, at.baseline);
    // The lower limit starts a third of the sign's width further left than the upper one.
    const float inset = sign.getWidth() / 3;
    const CalculationPlacement saved = data;
    // Measured on baseline 0, the bottom is the depth below the baseline and the negated top the
    // height above it. A depth of 3 under a sign ending at 90 gives baseline 87.
    const float depth = measureAt(data, parts, 1, 0.5f * at.unit, sign.getRight(), 0).getBottom();
    const float height =
        -measureAt(data, parts, 2, 0.5f * at.unit, sign.getRight() - inset, 0).getY();
    restore(saved);
    const float pen = sign.getRight() + 0.5f * at.space;
    const nivu::Rect lower = layOutAt(1, 0.5f * at.unit, pen - inset, sign.getBottom() - depth);
    // The index must stay, because the upper limit's rectangles follow those of the lower one.
    restoreButIndex(data, saved);
    const nivu::Rect upper = layOutAt(2, 0.5f * at.unit, pen, sign.getY() + height);
    close(std::max(lower.getRight(), upper.getRight()) + 2 * at.space);
}

// The script stands in front but is the second part, so it is measured first for its width and
// laid out last. With pen 100, script width 12 and a gap of 4 the base starts at 116. The script's
// bottom lands half a unit below the base's top.
void Layout::presuperscript() {
    const CalculationPlacement saved = data;
    measure(data, parts, 0);
    const nivu::Rect script = measureAt(data, parts, 1, 0.5f * at.unit, at.pen, at.baseline);
    restore(saved);
    const nivu::Rect base = layOutAt(
        0, at.unit, at.pen + script.getWidth() + presuperscriptGap(parts, at), at.baseline);
    layOutAt(1, 0.5f * at.unit, at.pen,
             base.getY() + 0.5f * at.unit - (script.getBottom() - at.baseline));
    close(base.getRight() + at.space);
}

// Both parts are centred on each other. A limit of 50 under a base of 30 shifts the base by 10, so
// that the limit does not stick out to the left of the room kept for the node.
void Layout::underscript() {
    const LimitUnits units = underscriptUnits(parts, at);
    const float pen = at.pen + 2 * at.space;
    const CalculationPlacement saved = data;
    place(data, units.base, pen, at.baseline);
    const float baseWidth = measure(data, parts, 0).getWidth();
    const nivu::Rect under = measureAt(data, parts, 1, units.limit, 0, 0);
    restore(saved);
    const float shift = std::max((under.getWidth() - baseWidth) / 2, 0.0f);
    const nivu::Rect base = layOutAt(0, units.base, pen + shift, at.baseline);
    // The limit was measured on baseline 0, so subtracting its top puts its upper edge an eighth
    // of the base's height below the base.
    const nivu::Rect limit =
        layOutAt(1, units.limit, base.getX() + (base.getWidth() - under.getWidth()) / 2,
                 base.getBottom() - under.getY() + base.getHeight() / 8);
    close(std::max(base.getRight(), limit.getRight()) + 3 * at.space + units.closingSpace);
}

void Layout::overscript() {
    const LimitUnits units = overscriptUnits(parts, at);
    const CalculationPlacement saved = data;
    place(data, units.base, 0, 0);
    const float baseWidth = measure(data, parts, 0).getWidth();
    // Set after the base is measured, because the next terminal takes it and that must be the
    // accent.
    if (units.isAccent)
        data.forcedWidth = baseWidth;
    const nivu::Rect over = measureAt(data, parts, 1, units.limit, 0, 0);
    restore(saved);
    const float shift = std::max((over.getWidth() - baseWidth) / 2, 0.0f);
    const nivu::Rect base = layOutAt(0, units.base, at.pen + 2 * at.space + shift, at.baseline);
    const CalculationPlacement afterBase = data;
    if (units.isAccent)
        data.forcedWidth = base.getWidth();
    const nivu::Rect limit =
        layOutAt(1, units.limit, base.getX() + (base.getWidth() - over.getWidth()) / 2,
                 base.getY() - over.getBottom() - base.getHeight() / 8);
    restoreButIndex(data, afterBase);
    // The narrower part is centred on the wider one, so the smaller left edge and the larger width
    // belong together: a base of 30 at 110 and a limit of 50 at 100 end at 150.
    close(std::min(base.getX(), limit.getX()) + std::max(base.getWidth(), limit.getWidth()) +
          3 * at.space);
}

void Layout::underOverscript() {
    const float baseUnit = 1.4f * at.unit;
    const float limitUnit = 0.5f * at.unit;
    const float pen = at.pen + 2 * at.space;
    const CalculationPlacement saved = data;
    place(data, baseUnit, pen, at.baseline);
    const float baseWidth = measure(data, parts, 0).getWidth();
    const nivu::Rect under = measureAt(data, parts, 1, limitUnit, 0, 0);
    const nivu::Rect over = measureAt(data, parts, 2, limitUnit, 0, 0);
    restore(saved);
    // The wider limit decides. With a base of 40 and limits of 60 and 20 the shift is 10; the
    // lower limit then starts 10 before the base and the upper one 10 after it.
    const float shift =
        std::max((std::max(under.getWidth(), over.getWidth()) - baseWidth) / 2, 0.0f);
    const nivu::Rect base = layOutAt(0, baseUnit, pen + shift, at.baseline);
    const float gap = base.getHeight() / 8;
    const CalculationPlacement afterBase = data;
    const nivu::Rect lower =
        layOutAt(1, limitUnit, base.getX() + (base.getWidth() - under.getWidth()) / 2,
                 base.getBottom() - under.getY() + gap);
    restoreButIndex(data, afterBase);
    const nivu::Rect upper =
        layOutAt(2, limitUnit, base.getX() + (base.getWidth() - over.getWidth()) / 2,
                 base.getY() - over.getBottom() - gap);
    close(std::max({base.getRight(), lower.getRight(), upper.getRight()}) + 3 * at.space);
}

// The bar's width depends on both other parts, so it is measured last although it is the second
// part. If the numerator uses rectangles 0 and 1, the bar has 2 and the denominator is measured
// from 3.
void Layout::fraction() {
    const CalculationPlacement saved = data;
    const nivu::Rect numerator = measure(data, parts, 0);
    const int barIndex = data.rectIndex;
    restore(saved, barIndex + 1);
    const nivu::Rect denominator = measure(data, parts, 2);
    const nivu::Rect both = denominator.united(numerator);
    const float width = both.getWidth() + 4 * at.space;

    restore(saved, barIndex);
    data.forcedWidth = width;
    const nivu::Rect bar = measureAt(data, parts, 1, at.unit, at.pen - at.space, at.baseline);

    restore(saved);
    // Numerator and bar were both measured on this node's baseline, so it is added once to cancel
    // out; the numerator's bottom ends a third of a unit above the bar.
    layOutAt(0, at.unit, at.pen + (width - numerator.getWidth()) / 2,
             at.baseline + bar.getY() - at.unit / 3 - numerator.getBottom());
    // Not before the numerator, whose first terminal would take the width.
    data.forcedWidth = width;
    layOutAt(1, at.unit, at.pen - at.space, at.baseline);
    layOutAt(2, at.unit, at.pen + (width - denominator.getWidth()) / 2,
             at.baseline + bar.getBottom() + at.unit / 3 - denominator.getY());
    close(both.getX() + width + at.space);
}

// The bar is the first part but takes its width from the second, which is therefore measured
// first, with the bar's one rectangle skipped.
void Layout::barUnderscript() {
    const CalculationPlacement saved = data;
    restore(saved, saved.rectIndex + 1);
    const nivu::Rect lower = measure(data, parts, 1);
    const float width = lower.getWidth() + 4 * at.space;

    restore(saved);
    data.forcedWidth = width;
    const float barBottom =
        measureAt(data, parts, 0, at.unit, at.pen - at.space, at.baseline).getBottom();

    restore(saved);
    data.forcedWidth = width;
    layOutAt(0, at.unit, at.pen - at.space, at.baseline);
    layOutAt(1, at.unit, at.pen + (width - lower.getWidth()) / 2,
             at.baseline + barBottom + at.unit / 3 - lower.getY());
    close(lower.getX() + width + at.space);
}

/// The bar is raised: its bottom lands one unit above the baseline.
void Layout::barOverscript() {
    const CalculationPlacement saved = data;
    const nivu::Rect upper = measure(data, parts, 0);
    const int barIndex = data.rectIndex;
    const float width = upper.getWidth() + 4 * at.space;

    restore(saved, barIndex);
    data.forcedWidth = width;
    const nivu::Rect bar = measureAt(data, parts, 1, at.unit, at.pen - at.space, at.baseline);
    const int nextIndex = data.rectIndex;

    restore(saved);
    // The bottom lands a third of a unit above the raised bar. With baseline 100, unit 30 and a
    // bar 2 high, the bar spans 68 to 70 and the part above it ends at 58.
    layOutAt(0, at.unit, at.pen + (width - upper.getWidth()) / 2,
             2 * at.baseline - upper.getBottom() - at.unit - at.unit / 3 - bar.getHeight());
    restore(saved, barIndex);
    data.forcedWidth = width;
    layOutAt(1, at.unit, at.pen - at.space, 2 * at.baseline - at.unit - bar.getBottom());
    // Drops what the bar left in the record, but goes on after the rectangles of both parts.
    restore(saved, nextIndex);
    close(upper.getX() + width + at.space);
}

// The sign's own width is measured unforced, as it tells where the content starts. The sign is
// then stretched to the box of the whole root, which takes a second measurement.
void Layout::squareRoot() {
    const CalculationPlacement saved = data;
    const float signWidth = measure(data, parts, 0).getWidth();
    restore(saved);
    const nivu::Rect root = measureNode();
    restore(saved);
    data.forcedTop = forcedValue(root.getY());
    data.forcedWidth = root.getWidth();
    data.forcedHeight = root.getHeight();
    layOut(0);
    layOutAt(1, at.unit, at.pen + signWidth + 2 * at.space, at.baseline);
    close(root.getX() + root.getWidth() + at.space);
}

// Both signs get the top and height of the whole and keep their own width. The second is forced
// after the content is laid out, or a terminal in there would take the forced size.
void Layout::fence() {
    const CalculationPlacement saved = data;
    const nivu::Rect whole = measureNode();
    const CalculationPlacement after = data;
    const auto forceSign = [&] {
        data.forcedTop = forcedValue(whole.getY());
        data.forcedHeight = whole.getHeight();
    };
    restore(saved);
    forceSign();
    layOut(0);
    layOutAt(1, at.unit, data.transform.getXTranslation(), at.baseline);
    place(data, at.unit, data.transform.getXTranslation(), at.baseline);
    forceSign();
    layOut(2);
    // The node ends where measuring it as a whole ended, pen and rectangle index included.
    restore(after);
}

/// A char box for every character of the symbol; a root sign gets a hook and a bar.
void Layout::terminal() {
    // Measuring takes the forced sizes and is also what moves the pen and the rectangle index on;
    // nothing else here does.
    const nivu::Rect box = measureNode();
    const nivu::TimeStamp time = node.timeStamp();
    const auto addBox = [&](float x, float width) {
        ink.append(ItemRange(
            InkItem::createCharBox(nivu::Rect(x, box.getY(), width, box.getHeight()), time)));
    };
    const nivu::String label = selected.label();
    const int length = label.length();
    if (label == nivu::Char::squareRoot) {
        // With unit 30 a sign 100 wide gets a hook of 30 and a bar of 70; one narrower than a unit
        // is all hook, with a bar of width 0.
        const float hook = std::min(at.unit, box.getWidth());
        addBox(box.getX(), hook);
        addBox(box.getX() + hook, box.getWidth() - hook);
        return;
    }
    // A label of three characters in a box 60 wide gets three boxes of 20. An empty label gets
    // none, and the 1 avoids dividing by zero.
    const float width = box.getWidth() / static_cast<float>(std::max(length, 1));
    for (int i = 0; i < length; ++i)
        addBox(box.getX() + static_cast<float>(i) * width, width);
}

Segment Layout::result() {
    const struct {
        Candidate::Type type;
        void (Layout::*layOutParts)();
    } rules[] = {
        {Candidate::Terminal, &Layout::terminal},
        {Candidate::HorizontalPair, &Layout::row},
        {Candidate::Superscript, &Layout::superscript},
        {Candidate::Subscript, &Layout::subscript},
        {Candidate::SubSuperscript, &Layout::subSuperscript},
        {Candidate::Underscript, &Layout::underscript},
        {Candidate::Overscript, &Layout::overscript},
        {Candidate::UnderOverscript, &Layout::underOverscript},
        {Candidate::Presuperscript, &Layout::presuperscript},
        {Candidate::Fraction, &Layout::fraction},
        {Candidate::BarUnderscript, &Layout::barUnderscript},
        {Candidate::BarOverscript, &Layout::barOverscript},
        {Candidate::Sqrt, &Layout::squareRoot},
        {Candidate::Fence, &Layout::fence},
    };
    // A type without a rule leaves this with neither alternative nor ink, but still with its
    // baseline and unit.
    Segment segment;
    const auto rule = std::find_if(std::begin(rules), std::end(rules),
                                   [&](const auto& r) { return r.type == selected.type(); });
    if (rule != std::end(rules)) {
        (this->*rule->layOutParts)();
        if (rule->type == Candidate::Terminal) {
            segment.append(selected);
        } else {
            // Holds the laid out parts instead of the old ones; the node's other alternatives are
            // not carried over.
            Candidate rebuilt;
            rebuilt.setType(selected.type());
            rebuilt.setSegments(laidOut);
            segment.append(rebuilt);
        }
        segment.selectLastCandidate();
        segment.append(ink);
    }
    segment.setBaseline(at.baseline);
    // The unit size is kept as midline shift, where the formatter reads it back when it places
    // handwriting.
    segment.setMidlineShift(at.unit);
    segment.setBaselineSkew(node.baselineSkew());
    return segment;
}

}  // namespace

// The context must be a CalculationData, whose record the call moves on to the next node.
Segment fontifyCalculationFunc(int, const Segment& segment, void* context) {
    return Layout(*static_cast<CalculationData*>(context), segment).result();
}

}  // namespace kx
