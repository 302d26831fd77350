/*
 * Tells which values of a result stand for a written "?", and can put the "?" back. The written
 * symbol travels as an added reading of one symbol of the value, from which writtenUnknowns takes
 * it out again. One recursive walk, withValuesReplaced, serves both functions on whole fields,
 * which differ in the callback they give it. The walk relies on the Transient tag to tell values
 * from written ink.
 */
#include "im/calc/calcunknown.h"

namespace kx {

namespace {

constexpr const char* unknownLabel = "?";

/// Where a reading has it, the "?" is the only part.
bool isUnknown(const Candidate& reading) {
    return reading.segments().size() == 1 && reading.type() == Candidate::Terminal &&
           reading.label() == unknownLabel;
}

/// Typeset with the value it has a box for each digit.
Segment inOneBox(Segment unknown) {
    const InkRange ink = unknown.inkRange();
    // Several boxes become one over their common rectangle, with the time stamp kept; a "?" in
    // strokes stays as it is.
    if (unknown.is(InkItem::CharBox) && ink.rangeCount() > 1)
        unknown.setInkRange(InkItem::createCharBox(ink.boundingRect(), ink.timeStamp()));
    return unknown;
}

/// The tree with each value that stands for one written "?", whole, replaced by what `replace`
/// makes of it and the "?"; and without the marks on written symbols.
template <class Replace>
Segment withValuesReplaced(const Segment& node, const InkRange& transient, Replace replace) {
    const InkRange ink = node.inkRange();
    if (!transient.intersects(ink))
        return node;
    const bool isResult = transient.contains(ink);
    if (isResult) {
        const nivu::List<Segment> unknowns = writtenUnknowns(node);
        // A result that stands for no "?", such as the answer itself, is kept whole.
        if (unknowns.isEmpty())
            return node;
        // With two or more, the walk goes on into the parts until each value holds one.
        if (unknowns.size() == 1)
            return replace(node, unknowns.first());
    }
    Candidate reading = node.selectedCandidate();
    nivu::List<Segment> parts = reading.segments();
    Segment result = node;
    if (parts.isEmpty()) {
        // A single symbol that is partly transient is written ink with a mark on it; the mark
        // goes, the ink stays.
        result.setInkRange(ink.substracted(transient));
        return result;
    }
    for (Segment& part : parts)
        part = withValuesReplaced(part, transient, replace);
    // Replaced parts have other ink than before, so the range is taken anew from the reading and
    // not kept from the node.
    reading.setSegments(parts);
    result.replaceAt(node.selectedIndex(), reading);
    result.setInkRange(reading.inkRange());
    return result;
}

}  // namespace

Segment shownForUnknown(Segment symbol, const Segment& written) {
    Candidate unknown;
    unknown.setType(Candidate::Terminal);
    unknown.setSegments({written});
    symbol.append(unknown);
    return symbol;
}

nivu::List<Segment> writtenUnknowns(const Segment& shown) {
    nivu::List<Segment> unknowns;
    for (const Segment& symbol : shown.segmentsOfType(Candidate::Terminal))
        for (const Candidate& reading : symbol.candidates())
            if (isUnknown(reading))
                unknowns.append(reading.segments().first());
    return unknowns;
}

// The callback returns each value as it is, so the tree that comes back is of no use; the ranges
// gathered on the way are the answer.
InkRange valuesOfUnknowns(const InkField& field) {
    nivu::List<InkRange> values;
    withValuesReplaced(field.topLevelSegment(), field.tagRange(InkTag::Transient),
                       [&](const Segment& value, const Segment&) {
                           values.append(value.inkRange());
                           return value;
                       });
    return InkRange::unionOf(values);
}

InkField withUnknownsAskedAgain(const InkField& field, const InkRange& kept) {
    InkRange askedAgain;
    const auto ask = [&](const Segment& value, const Segment& written) {
        // Any overlap with the kept ink is enough to keep the whole value.
        if (kept.intersects(value.inkRange()))
            return value;
        const Segment unknown = inOneBox(written);
        askedAgain.append(unknown.inkRange());
        return unknown;
    };
    const Segment asked =
        withValuesReplaced(field.topLevelSegment(), field.tagRange(InkTag::Transient), ask);
    InkField result = field;
    result.setTopLevelSegment(asked);
    // This must follow the walk, which fills askedAgain. A "?" that kept its Transient tag would
    // count as a result the next time.
    for (const InkTag& tag : field.tags())
        result.setTag(InkTag(tag.name(), tag.range().substracted(askedAgain)));
    return result;
}

}  // namespace kx
