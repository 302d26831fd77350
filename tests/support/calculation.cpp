/*
 * Turns formula text into ink fields for the calculator and reads the results back. Formula::parse
 * gives a tree of parts, treeOf rebuilds it from mathSymbol leaves and mathNode parents, and
 * calculation wraps that into a field. The field can then go through solved or typeset, and textOf
 * and symbolsUnder show what came of it.
 */
#include "support/calculation.h"

#include "ink/beautification/formatter.h"
#include "support/formula.h"

namespace support {

using kx::Candidate;
using kx::InkField;
using kx::Segment;

namespace {

// Works from the leaves up and drops empty parts, so positions in parts may differ from those in
// formula.parts.
Segment treeOf(const Formula& formula) {
    nivu::List<Segment> parts;
    for (const Formula& part : formula.parts)
        if (!part.isEmpty())
            parts.append(treeOf(part));
    switch (formula.kind) {
        case Formula::Symbol:
            return mathSymbol(formula.label);
        case Formula::Row:
            return parts.size() == 1 ? parts.first() : mathNode(Candidate::HorizontalPair, parts);
        case Formula::Fraction:
            // The bar is a symbol between the two parts; with an empty numerator it comes first.
            parts.insert(formula.parts[0].isEmpty() ? 0 : 1, mathSymbol("-"));
            return mathNode(Candidate::Fraction, parts);
        case Formula::Root: {
            // The radicand must not be empty, as parts[0] is taken to be it. A second part is the
            // degree and stands before the whole root.
            const Segment root = mathNode(Candidate::Sqrt, {mathSymbol("√"), parts[0]});
            return parts.size() == 1 ? root : mathNode(Candidate::Presuperscript, {root, parts[1]});
        }
        case Formula::Scripts:
            break;
    }
    // Two remaining parts do not tell which script is missing, so the unfiltered formula.parts[1],
    // the place of the subscript, decides.
    return mathNode(parts.size() == 3            ? Candidate::SubSuperscript
                    : formula.parts[1].isEmpty() ? Candidate::Superscript
                                                 : Candidate::Subscript,
                    parts);
}

/// In x-heights from the origin on the baseline; y grows downwards.
nivu::Rect glyphRect(const nivu::String& label) {
    // Width for labels without a case of their own: sin gets 2.7.
    const auto width = 0.9F * static_cast<float>(label.length());
    if (label == "-")
        return {0, -0.55F, 0.6F, 0.1F};
    if (label == "." || label == ",")
        return {0, -0.2F, 0.2F, 0.2F};
    if (label == "=")
        return {0, -0.7F, 1, 0.4F};
    if (label.containsOneCharOf("()[]{}|/√"))
        return {0, -1.7F, 0.5F, 2.1F};
    if (label == "'")
        return {0, -1.7F, 0.1F, 0.5F};
    const float top = label.containsOneCharOf("lh")                ? 1.7F
                      : label.containsOneCharOf("0123456789it?!%") ? 1.5F
                                                                   : 1;
    // A descender adds 0.7 below the baseline while the top stays, so g reaches from -1 to 0.7.
    return {0, -top, width, label.containsOneCharOf("gφ") ? top + 0.7F : top};
}

}  // namespace

Segment mathSymbol(const nivu::String& label) {
    // Symbols share the same box, so the rising time stamp, kept across calls, is what sets their
    // ink apart.
    static std::int64_t time = 0;
    Candidate reading;
    reading.setType(Candidate::Terminal);
    reading.setLabel(label);
    Segment symbol;
    symbol.setInkRange(kx::InkItem::createCharBox({0, 0, 10, 10}, nivu::TimeStamp(++time)));
    symbol.append(reading);
    // The reading has to be appended first, since selecting takes the last one present.
    symbol.selectLastCandidate();
    return symbol;
}

Segment mathNode(Candidate::Type type, const nivu::List<Segment>& parts) {
    Candidate reading;
    reading.setType(type);
    reading.setSegments(parts);
    Segment node;
    node.setInkRange(reading.inkRange());
    node.append(reading);
    node.selectLastCandidate();
    return node;
}

Segment mathTree(std::string_view formula) {
    return treeOf(Formula::parse(formula));
}

InkField calculation(std::string_view formula) {
    return InkField::fromSegment(mathTree(formula));
}

InkField solved(const InkField& field, const SolveSettings& settings) {
    return kx::CalcInputMethod().solve(field, settings.rounding, settings.usesAngleUnit,
                                       settings.precision, settings.separator, settings.unit);
}

std::string textOf(const InkField& field) {
    return kx::Formatter::formatCalcOutput(field).string();
}

std::string symbolsUnder(kx::InkTag::Name tag, const InkField& field) {
    std::string labels;
    // One shared piece of ink is enough for a symbol to count as tagged.
    for (const Segment& symbol : field.segments(Candidate::Terminal))
        if (field.tagRange(tag).intersects(symbol.inkRange()))
            labels += (labels.empty() ? "" : " ") + symbol.selectedCandidate().label().string();
    return labels;
}

InkField typeset(const InkField& field) {
    // One rectangle per symbol, in the order in which segments lists them.
    nivu::List<nivu::Rect> rects;
    for (const Segment& symbol : field.segments(Candidate::Terminal))
        rects.append(glyphRect(symbol.selectedCandidate().label()));
    return kx::Formatter::fontifyCalculationField(field, rects, {-5000, -5000, 10000, 10000});
}

}  // namespace support
