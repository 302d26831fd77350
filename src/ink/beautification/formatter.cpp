/*
 * Replaces handwritten ink by character boxes, in two ways. For text, fontifyRange hands given
 * rectangles, baselines and midlines one by one to the characters inside a range. For a
 * calculation, fontifyCalculationField computes the places itself: a trial layout in unit size is
 * compared with the ink that is there to find size and position, getCalculationFitTransform moves
 * and shrinks that into the frame, and a last layout makes the boxes. Both build a new tree, so
 * tags, ink layout and pending strokes have to be carried over from the old field afterwards.
 */
#include "ink/beautification/formatter.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ink/beautification/beautification.h"
#include "ink/beautification/calculationlayout.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

/// One value for every rectangle.
nivu::List<float> repeated(float value, int count) {
    // The count must not be negative, as the cast would turn it into a huge size.
    return std::vector<float>(static_cast<size_t>(count), value);
}

// A pass moves its record on, so every pass needs a fresh one that starts at rectangle 0 with
// nothing forced.
CalculationData calculationAt(const nivu::Transform& transform,
                              const nivu::List<nivu::Rect>& rects) {
    CalculationData data;
    data.transform = transform;
    data.rects = rects;
    return data;
}

bool isDefined(float metric) {
    return metric != Segment::baselineUndefined;
}

/// A symbol of a calculation: where it is, and where a layout of unit size that begins at the
/// origin puts it.
struct PlacedSymbol {
    // The order counts: layoutOfTypeset trusts the smallest kind most.
    enum Kind { Digit, Sign, Stretched };

    /// At which the layout would give it its height.
    float unit() const { return box.getHeight() / laidOut.getHeight(); }

    // The first is the ink in the field, the second the same symbol in the trial layout.
    nivu::Rect box, laidOut;
    bool isTypeset;
    Kind kind;
};

// Digits are looked for first, so a label that mixes a digit with other characters counts as
// Digit. Stretched are the signs whose height depends on what they enclose.
PlacedSymbol::Kind kindOf(const nivu::String& label) {
    if (label.containsOneCharOf("0123456789"))
        return PlacedSymbol::Digit;
    const bool isStretched = label == nivu::Char::squareRoot || label.containsOneCharOf("()[]{}|");
    return isStretched ? PlacedSymbol::Stretched : PlacedSymbol::Sign;
}

/// All but those that nobody has given a place yet, such as a new result.
std::vector<PlacedSymbol> placedSymbols(const nivu::List<Segment>& given,
                                        const nivu::List<Segment>& laidOut) {
    std::vector<PlacedSymbol> symbols;
    // Both lists come from the same tree in the same order, so equal indices mean the same symbol;
    // the shorter one sets the limit.
    for (int i = 0; i < std::min(given.size(), laidOut.size()); ++i) {
        const nivu::Rect box = given[i].inkRange().boundingRect();
        if (!box.isNull())
            symbols.push_back({box, laidOut[i].inkRange().boundingRect(),
                               given[i].is(InkItem::CharBox),
                               kindOf(given[i].selectedCandidate().label())});
    }
    return symbols;
}

/// At which the layout begins where the handwriting does; a result in front of it goes before that.
nivu::Transform layoutOfHandwriting(const Segment& calculation,
                                    const std::vector<PlacedSymbol>& symbols, float indent) {
    // Needs the segment's baseline and midline shift to be defined, the latter serving as unit
    // size.
    nivu::Rect written, laidOut;
    for (const PlacedSymbol& symbol : symbols) {
        written = written.united(symbol.box);
        laidOut = laidOut.united(symbol.laidOut);
    }
    const float unit = calculation.midlineShift();
    // With unit 40, handwriting from 200, its symbols from 2.1 in the trial layout and the whole
    // layout from 0.1, the pen is 200 - 40 * 2 = 120. This leaves two units in front for the
    // result.
    return {unit, unit, written.getX() - unit * (laidOut.getX() - indent), calculation.baseline()};
}

/// At which what is typeset already keeps its size and place; a null size if nothing is. What is
/// estimated from boxes would change both with every correction. Digits tell the size best, what is
/// stretched to what it holds worst.
nivu::Transform layoutOfTypeset(std::vector<PlacedSymbol> symbols) {
    // A symbol without height on either side gives a unit of 0, infinity or NaN, which isnormal
    // rejects along with handwriting.
    std::erase_if(symbols, [](const PlacedSymbol& symbol) {
        return !symbol.isTypeset || !std::isnormal(symbol.unit());
    });
    if (symbols.empty())
        return {0, 0, 0, 0};
    // Chosen before the other kinds are dropped, so the leftmost typeset symbol holds the left
    // edge even if it is a bracket.
    const PlacedSymbol first = *std::ranges::min_element(
        symbols, {}, [](const PlacedSymbol& symbol) { return symbol.laidOut.getX(); });

    const PlacedSymbol::Kind best = std::ranges::min(symbols, {}, &PlacedSymbol::kind).kind;
    std::erase_if(symbols, [&](const PlacedSymbol& symbol) { return symbol.kind != best; });
    // A digit that was an exponent before is smaller than the others.
    const auto median = symbols.begin() + std::ssize(symbols) / 2;
    // Puts the middle unit in place without sorting the rest: of 20, 40 and 40 it picks 40, so one
    // former exponent does not shrink everything.
    std::ranges::nth_element(symbols, median, {}, &PlacedSymbol::unit);
    const float unit = median->unit();
    // The pen comes from the leftmost symbol, the baseline from the one that gave the unit. With
    // unit 40, a first symbol at 300 that the trial puts at 0.5 gives pen 280.
    return {unit, unit, first.box.getX() - unit * first.laidOut.getX(),
            median->box.getBottom() - unit * median->laidOut.getBottom()};
}

/// The layout that changes the least of what is there.
nivu::Transform layoutInPlace(const Segment& calculation, const nivu::List<nivu::Rect>& rects) {
    // The trial run. Its result is used for the places of its symbols and then dropped.
    CalculationData data = calculationAt(nivu::Transform(), rects);
    const Segment laidOut = calculation.beautified(0, fontifyCalculationFunc, &data);
    const std::vector<PlacedSymbol> symbols =
        placedSymbols(calculation.segmentsOfType(Candidate::Terminal),
                      laidOut.segmentsOfType(Candidate::Terminal));
    const nivu::Transform typeset = layoutOfTypeset(symbols);
    // A scale of 0 says that nothing typeset was usable, and the handwriting decides instead.
    return typeset.getXScale() > 0 ? typeset
                                   : layoutOfHandwriting(calculation, symbols,
                                                         laidOut.inkRange().boundingRect().getX());
}

}  // namespace

InkField Formatter::fontifyRange(const InkField& field, const InkRange& range,
                                 const nivu::List<nivu::Rect>& rects,
                                 const nivu::List<float>& baselines,
                                 const nivu::List<float>& midlines) {
    // Baselines and midlines are read with the index of the rectangle, so the three lists must be
    // equally long; otherwise the field comes back unchanged.
    if (field.isEmpty() || baselines.size() != rects.size() || midlines.size() != rects.size()) {
        InkDebug(nivu::Log::InputMethods)
            << "Range not fontified coz empty field or malformed input.";
        return field;
    }
    FontifyRangeData data{range, rects, baselines, midlines};
    InkField result;
    result.setTopLevelSegment(field.topLevelSegment().beautified(0, fontifyRangeFunc, &data));
    // The new boxes are other ink than the strokes, so tags are carried over word by word and not
    // by their ink.
    result = transferTags(field, result, Candidate::Word);
    result.setInkLayout(field.inkLayout());
    result.setPendingStrokes(field.pendingStrokes());
    return result;
}

InkField Formatter::fontifyRangeOnOneLine(const InkField& field, const InkRange& range,
                                          const nivu::List<nivu::Rect>& rects, float baseline,
                                          float midline) {
    return fontifyRange(field, range, rects, repeated(baseline, rects.size()),
                        repeated(midline, rects.size()));
}

// Walks down the selected alternatives to the characters. Its context is shared by the whole walk,
// so that the rectangles are handed out in tree order.
Segment Formatter::fontifyRangeFunc(int, const Segment& segment, void* context) {
    if (segment.selectedCandidate().type() != Candidate::Char)
        return recurseOnSelectedBranch(segment, fontifyRangeFunc, context);
    auto& data = *static_cast<FontifyRangeData*>(context);
    // A character that is skipped uses no rectangle: if the range covers the third and fourth of
    // five, these get rectangles 0 and 1. Once the rectangles run out, the rest stays as it is.
    if (segment.isEmpty() || data.next >= data.rects.size() ||
        !data.range.contains(segment.inkRange()))
        return segment;
    const int i = data.next++;
    FontifyData character{{data.rects[i]}, data.baselines[i], data.midlines[i]};
    return fontifyFunc(0, segment, &character);
}

InkField Formatter::transferTags(const InkField& from, const InkField& to, Candidate::Type type) {
    InkField result = to;
    // The result goes into the next call again, so that the tags add up.
    for (const InkTag& tag : from.tags())
        result = transferTag(tag.name(), from, result, type);
    return result;
}

// Words are paired by position. A tag that touches part of a word covers the whole word
// afterwards.
InkField Formatter::transferTag(InkTag::Name name, const InkField& from, const InkField& to,
                                Candidate::Type type) {
    const nivu::List<Segment> before = from.segments(type);
    const nivu::List<Segment> now = to.segments(type);
    const InkRange tagged = from.tagRange(name);
    nivu::List<InkRange> ranges;
    for (int i = 0; i < std::min(before.size(), now.size()); ++i)
        if (tagged.intersects(before[i].inkRange()))
            ranges.append(now[i].inkRange());
    InkField result = to;
    result.setTag(InkTag(name, InkRange::unionOf(ranges)));
    return result;
}

nivu::Transform Formatter::getCalculationFitTransform(const InkField& field,
                                                      nivu::List<nivu::Rect> rects,
                                                      const nivu::Rect& frame) {
    const Segment top = field.topLevelSegment();
    const nivu::Transform inPlace = layoutInPlace(top, rects);
    const float unit = inPlace.getXScale();
    float pen = inPlace.getXTranslation(), baseline = inPlace.getYTranslation();
    CalculationData data = calculationAt(inPlace, rects);
    top.beautified(0, boundCalculationFunc, &data);
    nivu::Rect bounds = data.bounds;
    // Without width or height the divisions below would fail, so such a layout stays where it is.
    if (frame.contains(bounds) || bounds.getWidth() == 0 || bounds.getHeight() == 0)
        return inPlace;

    const float indent = bounds.getX() - pen;
    // The part of the height above the baseline, which scaling does not change. For ink from 20 to
    // 100 on baseline 80 it is 0.75; at scale 0.5 the ink then spans 50 to 90.
    const float shareAbove = (baseline - bounds.getY()) / bounds.getHeight();
    // The 1 keeps a small calculation from being enlarged to fill the frame.
    const float scale = std::min(
        {frame.getWidth() / bounds.getWidth(), frame.getHeight() / bounds.getHeight(), 1.0f});
    if (scale < 1)
        bounds = nivu::Rect(bounds.getX(), baseline - scale * shareAbove * bounds.getHeight(),
                            scale * bounds.getWidth(), scale * bounds.getHeight());
    // The scaled bounds are no larger than the frame, so at most one of two opposite sides sticks
    // out. The pen is set off by the scaled indent, as the ink need not begin exactly at the pen.
    if (bounds.getX() < frame.getX())
        pen = frame.getX() - scale * indent;
    else if (bounds.getRight() > frame.getRight())
        pen = frame.getRight() - bounds.getWidth() - scale * indent;
    if (bounds.getY() < frame.getY())
        baseline = frame.getY() + shareAbove * bounds.getHeight();
    else if (bounds.getBottom() > frame.getBottom())
        baseline = frame.getBottom() - (1 - shareAbove) * bounds.getHeight();
    return nivu::Transform(scale * unit, scale * unit, pen, baseline);
}

InkField Formatter::fontifyCalculationField(const InkField& field,
                                            const nivu::List<nivu::Rect>& rects,
                                            const nivu::Rect& frame) {
    const Segment top = field.topLevelSegment();
    // Placing handwriting takes unit and baseline from these two, so without them the field is
    // returned unchanged.
    if (field.isEmpty() || !isDefined(top.baseline()) || !isDefined(top.midlineShift()))
        return field;

    // The same rectangles go into fitting and layout, or the result would not match the bounds
    // that were fitted.
    CalculationData data = calculationAt(getCalculationFitTransform(field, rects, frame), rects);
    InkField result = InkField::fromSegment(top.beautified(0, fontifyCalculationFunc, &data));

    // The terminals keep their tags, one by one in tree order. One without ink, the mantissa of a
    // result, was not written either.
    const nivu::List<Segment> written = field.segments(Candidate::Terminal);
    const nivu::List<Segment> typeset = result.segments(Candidate::Terminal);
    for (InkTag::Name name : {InkTag::Transient, InkTag::Active, InkTag::Error}) {
        // Here a tag must hold all of a terminal's ink to be kept, while for words in transferTag
        // a touch is enough.
        const InkRange tagged = field.tagRange(name);
        InkRange range;
        for (int i = 0; i < std::min(written.size(), typeset.size()); ++i)
            if (written[i].isEmpty() ? name == InkTag::Transient
                                     : tagged.contains(written[i].inkRange()))
                range.append(typeset[i].inkRange());
        result = result.taggedWith(InkTag(name, range));
    }
    // Covers the whole result, whatever was frozen in the field before.
    result = result.taggedWith(InkTag(InkTag::Frozen, result.topLevelSegment().inkRange()));
    // These belong to the field and not to the tree, so a field made from a segment has to be
    // given them.
    result.setInkLayout(field.inkLayout());
    result.setPendingStrokes(field.pendingStrokes());
    return result;
}

}  // namespace kx
