/*
 * Turns what the text engine found into an InkField, and its tags into tag names with ink.
 * buildField collects the text lines, then buildSegment and buildCandidate call each other from
 * sentence to word to character, down to the configured depth, where labels are read. Engine
 * ranges are mapped back to ink through the tables of units, components and component ink, so
 * these must still describe the input of the run. A LayoutInfo goes through the recursion by
 * reference and holds the current line, so segments have to be built in reading order.
 */
#include <algorithm>
#include <iterator>
#include <limits>
#include <string_view>

#include "core/portable.h"
#include "hwr/trvse/trvserecognizer.h"
#include "ink/beautification/beautification.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {
namespace {

using engineapi::Object;
using nivu::Log;
using Candidates = engineapi::CandidateIteratorInterface;
using Segments = engineapi::SegmentIteratorInterface;
using Tags = engineapi::TextTagIteratorInterface;
using CandidateCursor = engineapi::Cursor<Candidates>;

/// The engine's flag for a reading that no text shall hold.
constexpr int hiddenReading = 0x100;

// Means no limit on points: components inside an element get this range from appendInkOf, and
// appendComponent compares with it to take their ink uncut.
constexpr IntegerRange anyPoints(0, std::numeric_limits<int>::max());

void reportAssertion(int line) {
    nivu::reportAssertion("src/hwr/trvse/trvserecognizer", line);
}

// The sentence level has no engine segment, so its candidates come from the result object. An
// invalid cursor means that there is no hypothesis at all.
CandidateCursor hypotheses(_kxReference* engine, _kxReference* recognizer) {
    const Object result(
        engine, engineapi::call<&engineapi::TextRecognizerInterface::result>(engine, recognizer));
    return {engine,
            engineapi::call<&engineapi::TextResultInterface::candidates>(engine, result.get())};
}

CandidateCursor candidatesOf(_kxReference* engine, _kxReference* segment) {
    return {engine, engineapi::call<&Segments::candidates>(engine, segment)};
}

nivu::String labelOf(_kxReference* engine, _kxReference* candidate) {
    return engineapi::readText([&](_kxString* label) {
        return engineapi::call<&Candidates::label>(engine, candidate, nullptr, label);
    });
}

/// What a label of the engine's reads as in a field.
nivu::String textOf(const nivu::String& label, bool isIsolated) {
    // Two, three or four blanks become one; a longer run passes unchanged.
    if (label == "  " || label == "   " || label == "    ") {
        InkDebug(Log::Setup) << "!! MULTIPLE SPACE LABEL TWEAK !!";
        return " ";
    }
    if (isIsolated && label == "\n") {
        InkDebug(Log::Setup) << "!! ISOLATED LINE BREAK LABEL TWEAK !!";
        return " ";
    }
    const std::string& bytes = label.string();
    // Drops leading NUL bytes. For an empty label or one of NULs only the search gives npos, which
    // the minimum turns into the size, so substr returns an empty string instead of throwing.
    // "\0a" gives "a", "\0" gives "".
    return bytes.substr(std::min(bytes.find_first_not_of('\0'), bytes.size()));
}

/// The position of the candidate that the engine prefers; the first when it names none.
int64_t chosenCandidate(_kxReference* engine, _kxReference* segment) {
    // A negative answer becomes 0, so the result can serve as an index and, plus one, as a loop
    // limit.
    const int chosen = engineapi::call<&Segments::selectedCandidate>(engine, segment);
    if (chosen >= 1000)
        reportAssertion(2062);
    return std::max(chosen, 0);
}

// The flags overlap: an empty label sets isWhitespace and isEmpty, "\n" sets isWhitespace and
// isLineBreak, and a blank sets isWhitespace alone. All false also stands for a segment whose
// chosen candidate does not exist, and for the sentence.
struct Whitespace {
    bool isWhitespace = false;
    bool isLineBreak = false;
    bool isEmpty = false;  ///< not even a blank
};

// Judges the raw label, before textOf changes it, so a line break in isolated writing still counts
// as a break here although its text becomes a blank.
Whitespace whitespaceOf(_kxReference* engine, _kxReference* segment, int64_t chosen) {
    CandidateCursor candidate = candidatesOf(engine, segment);
    for (int64_t i = 0; i < chosen && candidate.isValid(); ++i)
        candidate.advance();
    if (!candidate.isValid())
        return {};
    const std::string label = labelOf(engine, candidate.get()).string();
    const auto consistsOf = [&label](std::string_view bytes) {
        return label.find_first_not_of(bytes) == std::string::npos;
    };
    // The explicit length of 3 keeps the NUL in the set; a view made from the bare literal would
    // end before it, and a label of one NUL would no longer be whitespace.
    return {.isWhitespace = consistsOf(std::string_view("\n \0", 3)),
            .isLineBreak = !label.empty() && consistsOf("\n"),
            .isEmpty = label.empty() || (label.size() == 1 && label[0] == '\0')};
}

}  // namespace

// Indexed by the recursion level, so a level must stay within 0 to 2.
const char TRVSERecognizer::dbgSegLevels[3][10] = {"Sentence", "Word", "Char"};

// Appends one name and one ink range for each tag, so equal positions in the two lists belong
// together. A tag of unknown kind still takes its place, as NoTag.
void TRVSERecognizer::buildTags(nivu::List<HwrTagName>& tags, nivu::List<InkRange>& ranges) const {
    const Object list(
        handle(), engineapi::call<&engineapi::TextTaggerInterface::tags>(handle(), mTagger.get()));
    engineapi::Cursor<Tags> tag(
        handle(),
        engineapi::call<&engineapi::TextTagListInterface::iterator>(handle(), list.get()));
    for (; tag.isValid(); tag.advance()) {
        const auto range = engineapi::readRange([&](_kxInputRange* target) {
            return engineapi::call<&Tags::inputRange>(handle(), tag.get(), target);
        });
        tags.append(transcodeTagName(engineapi::call<&Tags::kind>(handle(), tag.get())));
        ranges.append(transcodeInkRange(range, Candidate::Sentence, false, false));
    }
}

Recognizer::HwrTagName TRVSERecognizer::transcodeTagName(int kind) const {
    // The engine's kind is the index: 3 gives 6, and 1 and 2 both give 2. Negative kinds and those
    // from 12 on give NoTag.
    constexpr int names[] = {1, 2, 2, 6, 5, 7, 8, 9, 10, 4, 13, 14};
    const bool isKnown = kind >= 0 && kind < static_cast<int>(std::size(names));
    return isKnown ? static_cast<HwrTagName>(names[kind]) : NoTag;
}

// Collects the ink of the elements piece by piece. A space between two pieces of text comes as a
// range of exactly two elements and gets special care below, except in isolated mode.
InkRange TRVSERecognizer::transcodeInkRange(const std::vector<_kxRangeElement>& range, int level,
                                            bool whitespace, bool emptyLabel) const {
    nivu::List<ItemRange> pieces;
    for (const _kxRangeElement& element : range) {
        nivu::logFmt(Log::Inputs, "(%s) TRVSE range from %d:%d:%d to %d:%d:%d", dbgSegLevels[level],
                     element.firstUnit, element.firstComponent, element.firstItem, element.lastUnit,
                     element.lastComponent, element.lastItem);
        appendInkOf(pieces, element, level, whitespace);
    }
    InkRange ink = InkRange::fromPieces(std::move(pieces));
    if (mConfig.mode == Isolated || range.size() != 2)
        return ink;
    // Such a segment has no text that could own ink, so the pieces collected above are dropped.
    if (emptyLabel)
        return InkRange();
    // What a known space stands for lies between the two pieces of text beside it.
    const _kxRangeElement& before = range[0];
    const _kxRangeElement& after = range[1];
    // Outside isolated mode appendInkOf takes nothing for whitespace, so the holders found here
    // are the only ink that a space gets. The components between can only be counted when both
    // pieces lie in one unit.
    if (whitespace && before.firstUnit == after.lastUnit) {
        const IntegerRange unit = componentsOf(before.firstUnit);
        // Leaves out the two components that bound the space. With a unit starting at 10, a first
        // component of 2 and a last of 4, only 13 remains; with 2 and 3 the range is 13 to 12 and
        // the loop does not run.
        const IntegerRange between(unit.begin() + before.firstComponent + 1,
                                   unit.begin() + after.lastComponent - 1);
        for (int i = std::max(between.begin(), unit.begin());
             i <= std::min(between.end(), unit.end()); ++i) {
            const std::span<const ItemRange> ranges = inkOfComponent(i);
            if (ranges.empty() || !ranges.front().is(InkItem::StringHolder))
                continue;
            InkDebug(Log::Inputs) << "(" << dbgSegLevels[level]
                                  << ") adding unreferenced range [0, 1] of item"
                                  << ranges.front().item();
            ink.append(ranges.front());
        }
    }
    return ink;
}

// Gives the positions in mComponents that belong to a unit, both ends included. A unit ends just
// before the next one starts, the last with the list: starts of 0 and 3 with five components give
// 0 to 2 and 3 to 4.
IntegerRange TRVSERecognizer::componentsOf(int unit) const {
    if (unit < 0 || unit >= mUnitStarts.size())
        return IntegerRange();
    const bool isLast = unit == mUnitStarts.size() - 1;
    return IntegerRange(mUnitStarts[unit],
                        (isLast ? mComponents.size() : mUnitStarts[unit + 1]) - 1);
}

// The span looks into mComponentInk and holds no copy, so it must not outlive a change of that
// list. The index is not checked; callers clip it to the unit first.
std::span<const ItemRange> TRVSERecognizer::inkOfComponent(int component) const {
    const Component& sent = mComponents[component];
    return std::span(mComponentInk.vector()).subspan(sent.firstRange, sent.rangeCount);
}

void TRVSERecognizer::appendInkOf(nivu::List<ItemRange>& ink, const _kxRangeElement& element,
                                  int level, bool whitespace) const {
    // Units that were never sent are reported and then left out, so that the loop only meets valid
    // ones.
    const IntegerRange units(element.firstUnit, element.lastUnit);
    const IntegerRange knownUnits = units.intersected(IntegerRange(0, mUnitStarts.size() - 1));
    if (!(knownUnits == units))
        reportAssertion(1574);
    for (int unit = knownUnits.begin(); unit <= knownUnits.end(); ++unit) {
        const IntegerRange all = componentsOf(unit);
        const bool isFirstUnit = unit == element.firstUnit;
        const bool isLastUnit = unit == element.lastUnit;
        // The element's component numbers count from the start of their unit and limit only its
        // first and last unit; those between are taken whole. With units at 0 to 2 and 3 to 4, an
        // element from 0:1 to 1:0 takes 1 to 2, then 3.
        const IntegerRange wanted(isFirstUnit ? all.begin() + element.firstComponent : all.begin(),
                                  isLastUnit ? all.begin() + element.lastComponent : all.end());
        const IntegerRange components = wanted.intersected(all);
        if (!(components == wanted))
            reportAssertion(1588);
        if (ink.isEmpty() && !components.isEmpty())
            ink.reserve(components.length());
        for (int i = components.begin(); i <= components.end(); ++i) {
            // Compares with the wanted range, not the clipped one: if clipping moved an end, the
            // component now standing there is not the one that the item numbers speak of.
            const bool isFirst = isFirstUnit && i == wanted.begin();
            const bool isLast = isLastUnit && i == wanted.end();
            const IntegerRange points(isFirst ? element.firstItem : 0,
                                      isLast ? element.lastItem : anyPoints.end());
            // Spaces of boxed writing own the holders between the characters, no others do.
            const bool withHolders =
                !whitespace || (mConfig.mode == Isolated && !isFirst && !isLast);
            appendComponent(ink, i, points, level, !whitespace, withHolders);
        }
    }
}

// Adds the ink of one component, whole or cut to the given points. Strokes and holders are
// switched separately, because whitespace never takes strokes but may own holders.
void TRVSERecognizer::appendComponent(nivu::List<ItemRange>& ink, int component,
                                      const IntegerRange& points, int level, bool withStrokes,
                                      bool withHolders) const {
    const auto take = [&](const ItemRange& range) {
        if (Log::isActive(Log::Inputs))
            for (const IntegerRange& taken : range.ranges())
                InkDebug(Log::Inputs)
                    << "(" << dbgSegLevels[level] << ") adding range [" << taken.begin() << ", "
                    << taken.end() << "] of item" << range.item();
        ink.append(range);
    };
    for (const ItemRange& range : inkOfComponent(component)) {
        const bool isStroke = range.is(InkItem::Stroke);
        if (isStroke ? !withStrokes : !withHolders)
            continue;
        // Only strokes of a stroke component can be cut; all other ink is taken whole, as is a
        // stroke whose points all lie within the limits.
        if (!isStroke || mComponents[component].type != InkItem::Stroke || points == anyPoints ||
            points.contains(IntegerRange(0, range.length() - 1))) {
            take(range);
            continue;
        }
        // The engine counts from the first point that it got.
        const IntegerRange sent = range.rangeAt(0);
        // Clamping keeps the cut inside the stroke and leaves at least one point. For sent points
        // 5 to 14, last is 9, and limits of 2 to 20 give 7 to 14.
        const int last = sent.length() - 1;
        take(ItemRange(range.item(),
                       IntegerRange(sent.begin() + std::clamp(points.begin(), 0, last),
                                    sent.begin() + std::clamp(points.end(), 0, last))));
    }
}

// True when the engine has at least one hypothesis. buildField does not test this itself.
bool TRVSERecognizer::canBuildField() const {
    return hypotheses(handle(), mRecognizer.get()).isValid();
}

InkField TRVSERecognizer::buildField(const InkLayout& layout) const {
    const bool isIsolated = mConfig.mode == Isolated;
    LayoutInfo layoutInfo = {layout, linesOf(layout)};
    InkField field;
    field.setTopLevelSegment(
        buildSegment(nullptr, Candidate::Sentence, mConfig.recognitionResultDepth(), layoutInfo));
    InkDebug(Log::Inputs) << *this << "raw recognition result:" << field;
    field = field.normalized(true);
    if (mConfig.circledCharactersEnabled)
        field.setTopLevelSegment(
            field.topLevelSegment().beautified(0, remapCircledCharactersFunc, nullptr));
    // Works on a copy, so the caller's layout keeps its modifiers. The field gets its layout
    // before formatted is called on it.
    InkLayout resultLayout = layout;
    nivu::Flags<InkLayout::Modifier> modifiers = layout.modifiers();
    modifiers.remove(InkLayout::NoAddChar).remove(InkLayout::EDTL);
    if (isIsolated)
        modifiers.add(InkLayout::Iso);
    resultLayout.setModifiers(modifiers);
    field.setInkLayout(resultLayout);
    nivu::Flags<InkField::FormattingOption> formatting = InkField::CJKNormalize;
    formatting.add(InkField::SnapPunctuationToGuidelines);
    if (!isIsolated)
        formatting.add(InkField::EmptySpacingForm);
    field = field.formatted(formatting);
    InkDebug(Log::Engines) << *this << "result:" << field;
    return field;
}

nivu::List<TRVSERecognizer::LineInfo> TRVSERecognizer::linesOf(const InkLayout& layout) const {
    using Lines = engineapi::TextLinesInterface;
    // Lines of known text stand between those with strokes, which the engine measures. It may find
    // more of these than there were.
    nivu::List<LineInfo> lines;
    const nivu::List<LineInfo>& saved = mSavedLayoutInfo.lineInfos;
    auto next = saved.begin();
    // Copies the run of strokeless lines at the current position, while appendNextKnown first
    // passes the lines with strokes, whose values the engine's own measurements replace. For saved
    // lines known, stroked, known and engine lines measured, unmeasured, the result is known,
    // measured, known.
    const auto appendKnown = [&] {
        for (; next != saved.end() && !next->hasStrokes; ++next)
            lines.append(*next);
    };
    const auto appendNextKnown = [&] {
        while (next != saved.end() && next->hasStrokes)
            ++next;
        appendKnown();
    };
    appendKnown();
    const int count = engineapi::call<&Lines::count>(handle(), mRecognizer.get());
    bool isAfterMeasured = false;
    for (int i = 0; i < count; ++i) {
        _kxTextLine line = {};
        engineapi::call<&Lines::line>(handle(), mRecognizer.get(), i, &line);
        // A baseline of 0 marks a line that the engine did not measure. Before the first measured
        // line it adds nothing, as the leading known lines are already in the list.
        if (line.baseline != 0) {
            lines.append(
                LineInfo(line.baseline, line.skew,
                         line.midlineShift != 0 ? line.midlineShift : layout.midlineShift()));
            isAfterMeasured = true;
        } else if (isAfterMeasured) {
            appendNextKnown();
        }
    }
    // Known lines at the end may have no engine line to bring them in, so the next run is added in
    // any case.
    appendNextKnown();
    return lines;
}

// Builds a segment with its ink, candidates and line metrics. A null source means the sentence,
// whose ink is the union of all that was sent, and whose candidates are the hypotheses.
Segment TRVSERecognizer::buildSegment(_kxReference* source, int level, int deepestLevel,
                                      LayoutInfo& layoutInfo) const {
    Segment segment;
    Whitespace whitespace;
    int64_t chosen = 0;
    if (source) {
        chosen = chosenCandidate(handle(), source);
        whitespace = whitespaceOf(handle(), source, chosen);
        const auto range = engineapi::readRange([&](_kxInputRange* target) {
            return engineapi::call<&Segments::inputRange>(handle(), source, target);
        });
        segment.append(
            transcodeInkRange(range, level, whitespace.isWhitespace, whitespace.isEmpty));
    } else {
        segment.setInkRange(
            InkRange::unionOf(std::vector<InkRange>(mComponentInk.begin(), mComponentInk.end())));
    }
    // The list must reach the chosen candidate even when the configured size is smaller: with
    // candidate 4 chosen and a size of 3, five are read.
    const int64_t limit = std::max<int64_t>(chosen + 1, mConfig.candidateListSizes[level]);
    const int firstLine = layoutInfo.currentLine;
    CandidateCursor candidate =
        source ? candidatesOf(handle(), source) : hypotheses(handle(), mRecognizer.get());
    for (int64_t i = 0; i < limit && candidate.isValid(); ++i, candidate.advance()) {
        layoutInfo.currentLine = firstLine;  // every hypothesis begins at the top
        const Candidate reading = buildCandidate(candidate.get(), level, deepestLevel, layoutInfo);
        // Alternatives with this character are dropped, but the chosen reading stays whatever it
        // holds. Dropped ones still count towards the limit.
        if (level == deepestLevel && i != chosen &&
            reading.label().contains(nivu::String(nivu::Char::gestureRight)))
            continue;
        segment.append(reading);
        // Selects by last place and not by i, since dropped candidates make the positions in the
        // segment differ from the engine's.
        if (i == chosen)
            segment.selectLastCandidate();
    }
    if (segment.selectedIndex() < 0)  // the engine chose none of those that it has
        segment.select(0);
    if (level != Candidate::Sentence)
        setLineMetrics(segment, whitespace.isWhitespace, whitespace.isLineBreak, layoutInfo);
    // Only the word level moves on. The character segment inside a break is a line break too, and
    // would count the same line twice.
    if (level == Candidate::Word && whitespace.isLineBreak &&
        layoutInfo.currentLine < layoutInfo.lineInfos.size())
        ++layoutInfo.currentLine;
    InkDebug record(Log::Inputs);
    record << dbgSegLevels[level] << "segment built" << segment;
    if (segment.baseline() != Segment::baselineUndefined)
        record << "baseline(" << nivu::toInt(segment.baseline()) << ") skew("
               << nivu::toInt(segment.baselineSkew()) << ") midline("
               << nivu::toInt(segment.midlineShift()) << ")";
    return segment;
}

// Sets baseline, skew and midline from the current line, or from the ink's own box in isolated
// mode. Line breaks never get metrics, and blanks only in isolated mode.
void TRVSERecognizer::setLineMetrics(Segment& segment, bool isWhitespace, bool isLineBreak,
                                     LayoutInfo& layoutInfo) const {
    const bool isIsolated = mConfig.mode == Isolated;
    const bool hasMetrics = !isWhitespace || (isIsolated && !isLineBreak);
    if (segment.isEmpty() || !hasMetrics)
        return;
    nivu::List<LineInfo>& lines = layoutInfo.lineInfos;
    int& current = layoutInfo.currentLine;
    // The engine may have left out the breaks around empty lines.
    while (!isIsolated && current < lines.size() &&
           lines[current].baseline == Segment::baselineUndefined)
        ++current;
    if (current >= lines.size())
        return;
    LineInfo& line = lines[current];
    const InkRange ink = segment.inkRange();
    const nivu::Rect box = ink.boundingRect();
    // An isolated box with top 100 and height 60 gives a baseline of 148, a midline shift of 20
    // and no skew.
    const LineInfo metrics =
        isIsolated ? LineInfo(box.getTop() + 4 * box.getHeight() / 5, 0, box.getHeight() / 3)
                   : line;
    const float x = ink.barycenter().x();
    // The first segment measured on a line fixes the anchor for the rest. Parts are built before
    // the segment that holds them, so this can be a character.
    if (line.anchorX == Segment::baselineUndefined)
        line.anchorX = x;
    const InkLayout& layout = layoutInfo.inkLayout;
    // With guidelines, all segments of a line use the same x, so that a skewed line does not snap
    // to different guidelines along its way. For baseline 100, skew 0.1 and anchor 50 each starts
    // from 105; without guidelines, ink at 400 gets 140.
    const float anchor = layout.guidelineCount() > 0 ? line.anchorX : x;
    segment.setBaseline(
        layout.getNearestGuideline(metrics.baseline + metrics.baselineSkew * anchor));
    segment.setBaselineSkew(metrics.baselineSkew);
    segment.setMidlineShift(metrics.midlineShift);
}

Candidate TRVSERecognizer::buildCandidate(_kxReference* source, int level, int deepestLevel,
                                          LayoutInfo& layoutInfo) const {
    Candidate candidate;
    candidate.setResemblanceScore(engineapi::call<&Candidates::resemblanceScore>(handle(), source));
    candidate.setNormalizedRecognitionScore(
        engineapi::call<&Candidates::recognitionScore>(handle(), source));
    // Labels and flags are set on the deepest level only; candidates above it consist of segments
    // instead.
    if (level == deepestLevel) {
        const nivu::String label = textOf(labelOf(handle(), source), mConfig.mode == Isolated);
        const nivu::Char first = label.firstChar();
        // The mask lets no other engine flag through, as the remaining bits are free for flags of
        // Candidate.
        int flags = engineapi::call<&Candidates::flags>(handle(), source) & hiddenReading;
        if (mConfig.modifiers.has(ChineseCharactersAsWords) && first.isChineseCharacter() &&
            !first.isCJKPunctuation())
            flags |= Candidate::NoSeamlessGraft;
        candidate.setFlags(flags);
        candidate.setLabel(label);
        return candidate;
    }
    engineapi::Cursor<Segments> part(handle(),
                                     engineapi::call<&Candidates::segments>(handle(), source));
    for (; part.isValid(); part.advance()) {
        const Segment segment = buildSegment(part.get(), level + 1, deepestLevel, layoutInfo);
        // A line break that follows other parts of a word is left out; one that comes first is
        // kept, since a break is a word of its own.
        if (!candidate.segments().isEmpty() && level == Candidate::Word &&
            segment.selectedCandidate().isLineBreak())
            InkDebug(Log::Setup) << "!! LINE BREAK IN LABELED WORD TWEAK !!";
        else if (!segment.candidates().isEmpty() &&
                 !(segment.candidates().first().flags() & hiddenReading))
            candidate.append(segment);
    }
    return candidate;
}

}  // namespace kx
