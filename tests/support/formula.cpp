// Reading a formula, and writing it with the pen.
#include "support/formula.h"

#include <algorithm>

#include "support/pen.h"

namespace support {

namespace {

// In x-heights
constexpr float symbolGap = 0.3F;
// The bar of a fraction stands at this height above the baseline, whatever the sizes of its parts.
constexpr float heightOfBar = 0.5F;
constexpr float scriptSize = 0.6F;

// Takes the mark off the front of the text if it is there, and otherwise leaves the text as it
// was.
bool skip(std::string_view& text, std::string_view mark) {
    const bool isThere = text.starts_with(mark);
    if (isThere)
        text.remove_prefix(mark.size());
    return isThere;
}

// Rows hold groups and groups hold rows, hence the declaration ahead. All readers consume the same
// view, so the order of their calls is the order of the text.
Formula readRow(std::string_view& text, std::string_view end);

/// Empty unless the text goes on with the opening.
Formula readGroup(std::string_view& text, std::string_view opening = "{",
                  std::string_view end = "}") {
    return skip(text, opening) ? readRow(text, end) : Formula();
}

Formula readBase(std::string_view& text) {
    const bool beginsWithBar = skip(text, "\\barfrac");
    // Braces evaluate from left to right, so the numerator is read first.
    if (beginsWithBar || skip(text, "\\frac"))
        return {Formula::Fraction, {readGroup(text), readGroup(text)}, {}, beginsWithBar};
    if (skip(text, "\\sqrt")) {
        // The index comes first in the text but second in the parts, so it is read in a statement
        // of its own.
        const Formula index = readGroup(text, "[", "]");
        return {Formula::Root, {readGroup(text), index}};
    }
    // After the commands are ruled out, a backslash only shields the next character: `\}` becomes
    // the symbol "}" and doesn't end the row.
    skip(text, "\\");
    Formula symbol{Formula::Symbol};
    // Takes a whole UTF-8 character: a first byte and the continuation bytes after it, which have
    // 10 as their top bits. "÷" is C3 B7 and becomes one symbol.
    do {
        symbol.label += text.front();
        text.remove_prefix(1);
    } while (!text.empty() && (text.front() & 0xC0) == 0x80);
    return symbol;
}

// Consumes the end mark too; a row also ends where the text does.
Formula readRow(std::string_view& text, std::string_view end) {
    Formula row;
    while (!text.empty() && !skip(text, end)) {
        Formula member = readBase(text);
        // One pass takes a subscript and then a superscript, either of which may be absent. In
        // `x^{2}_{1}` the first pass finds just the 2, and the second hangs the 1 on the whole of
        // x^{2}.
        while (text.starts_with("_{") || text.starts_with("^{"))
            member = {Formula::Scripts, {member, readGroup(text, "_{"), readGroup(text, "^{")}};
        row.parts.push_back(std::move(member));
    }
    return row;
}

}  // namespace

Formula Formula::parse(std::string_view text) {
    return readRow(text, "}");
}

/// Strokes in x-heights, from the left end of their baseline; y grows upwards.
struct Writer::FormulaBlock {
    std::vector<Outline> strokes;
    // Measured from the origin, so that top is never below 0 nor bottom above it. A block without
    // strokes has no extent.
    float width = 0, top = 0, bottom = 0;

    // Scales about the origin before it shifts, and widens the extents by each vertex.
    void add(const Outline& outline, float x = 0, float y = 0, float size = 1) {
        for (Vertex& vertex : strokes.emplace_back(outline)) {
            vertex = {x + size * vertex.x, y + size * vertex.y};
            width = std::max(width, vertex.x);
            top = std::max(top, vertex.y);
            bottom = std::min(bottom, vertex.y);
        }
    }
    void add(const FormulaBlock& other, float x = 0, float y = 0, float size = 1) {
        for (const Outline& outline : other.strokes)
            add(outline, x, y, size);
    }

    // The bar is 0.6 longer than the wider part. The numerator's lowest point comes to 0.8 and the
    // denominator's highest to 0.2. The bar is the first stroke or stands between the parts.
    void addFraction(const FormulaBlock& over, const FormulaBlock& under, bool beginsWithBar) {
        const float length = std::max(over.width, under.width) + 2 * symbolGap;
        const Outline bar = {{0, heightOfBar}, {length, heightOfBar}};
        if (beginsWithBar)
            add(bar);
        add(over, (length - over.width) / 2, heightOfBar + symbolGap - over.bottom);
        if (!beginsWithBar)
            add(bar);
        add(under, (length - under.width) / 2, heightOfBar - symbolGap - under.top);
    }

    void addRoot(const FormulaBlock& radicand, const FormulaBlock& index) {
        const float foot = radicand.bottom - symbolGap;
        // Low radicands get a sign as for a top of 1.5. With top 1.5 and bottom 0 the foot is at
        // -0.3 and the height 2.1.
        const float height = std::max(radicand.top, 1.5F) + symbolGap - foot;
        const float hook = 0.5F * height;
        const float roof = std::max(radicand.width + 2 * symbolGap, 1.2F * hook);
        // In units of the height: the roof begins at 0.5, which is the hook's width once scaled.
        const Outline sign = {
            {0, 0.45F}, {0.15F, 0.55F}, {0.3F, 0}, {0.5F, 1}, {0.5F + roof / height, 1}};
        // The index ends at 0.7 of the hook. One that is wider than that pushes the sign to the
        // right instead of reaching below 0.
        const float indexEnd = std::max(0.7F * hook, scriptSize * index.width);
        const float left = indexEnd - 0.7F * hook;
        add(sign, left, foot, height);
        add(index, indexEnd - scriptSize * index.width, foot + 0.7F * height, scriptSize);
        add(radicand, left + hook + symbolGap);
    }

    // Both scripts begin at the same x. The lower one's top comes to 0.3; the upper one's bottom
    // comes to 0.3 below the base's top, but not under 1. Empty scripts add no strokes.
    void addScripts(const FormulaBlock& base, const FormulaBlock& lower,
                    const FormulaBlock& upper) {
        const float x = base.width + symbolGap;
        add(base);
        add(lower, x, 0.3F - scriptSize * lower.top, scriptSize);
        add(upper, x, std::max(base.top - 0.3F, 1.0F) - scriptSize * upper.bottom, scriptSize);
    }
};

// The whole formula is written as if it were a single glyph, and the hand then moves on by a
// symbol's gap.
PenInk Writer::writeFormula(std::string_view formula) {
    const FormulaBlock block = blockOf(Formula::parse(formula));
    PenInk ink = writeGlyph({block.strokes, 0, block.width});
    hand.x += symbolGap * hand.xHeight;
    return ink;
}

// Builds the parts first, then places them. The indices below rely on the order in which the
// reader fills the parts; absent ones are there as empty rows.
Writer::FormulaBlock Writer::blockOf(const Formula& formula) const {
    std::vector<FormulaBlock> parts;
    for (const Formula& part : formula.parts)
        parts.push_back(blockOf(part));
    FormulaBlock block;
    switch (formula.kind) {
        case Formula::Symbol: {
            std::string_view label = formula.label;
            const Glyph& glyph = nextGlyph(label);
            // Moves the glyph so that its left edge is at 0.
            block.add(FormulaBlock{glyph.strokes}, -glyph.left);
            break;
        }
        case Formula::Row:
            for (const FormulaBlock& part : parts)
                block.add(part, block.strokes.empty() ? 0 : block.width + symbolGap);
            break;
        case Formula::Fraction:
            block.addFraction(parts[0], parts[1], formula.beginsWithBar);
            break;
        case Formula::Root:
            block.addRoot(parts[0], parts[1]);
            break;
        case Formula::Scripts:
            block.addScripts(parts[0], parts[1], parts[2]);
            break;
    }
    return block;
}

}  // namespace support
