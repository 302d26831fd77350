/*
 * Turns one field into the lines that lay it out. A field with the `Iso` modifier gets an input
 * unit for each character, with its guide box and typed character; other fields get one multi-line
 * unit with the typed text, a box around all their ink, and the guidelines. Labels that the reader
 * couldn't take back from a line are swapped for a name on the way. Handwriting shows up here only
 * through the boxes around it.
 */
#include "utils/itfwriterfield.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "utils/itfnames.h"

namespace kx {

namespace {

constexpr int scoreDecimals = 2;
constexpr int guidelineDecimals = 2;
constexpr float heightsPerMargin = 10;
/// More than the rounding of an active box and of the points in it can move them apart.
constexpr float leastMargin = 0.2f;

std::string labelOf(const Segment& character) {
    return character.selectedCandidate().label().c_str();  // a zero byte would end the line
}

std::optional<std::string_view> nameOf(std::string_view label) {
    for (const itf::NamedCharacter& named : itf::namedCharacters) {
        if (label == named.text)
            return named.name;
    }
    return std::nullopt;
}

bool holdsOneOf(std::string_view text, std::string_view characters) {
    return text.find_first_of(characters) != std::string_view::npos;
}

/// What is written for a label that would stop the reader before it comes to the strokes.
std::string_view substituteFor(std::string_view label) {
    // An empty label is not whitespace and becomes the replacement; a label of several separators
    // becomes a single space.
    const bool isWhitespace =
        !label.empty() && label.find_first_not_of(itf::separators) == std::string_view::npos;
    return isWhitespace ? itf::space.name : itf::replacement.name;
}

void writeAddString(ItfOutput& output, std::string_view label) {
    // The empty token adds the blank behind the keyword, so `room` is what is left for the label
    // itself.
    const std::size_t room = itf::maxLineBytes - ItfLine(itf::addString, "").text().size();
    // A long string may be cut, so only its first byte that is not blank has to lie within `room`.
    // An empty or blank label gives npos, which is never below it.
    const bool isReadable =
        label.find_first_not_of(itf::blanks) < room && !holdsOneOf(label, itf::lineEnds);
    output.writeLine(
        ItfLine(itf::addString, nameOf(label).value_or(isReadable ? label : substituteFor(label))));
}

ItfLine boxlessCharacterLine(std::string_view word) {
    // The zeros stand where `characterLine` puts the box, and 1.0 where it puts the score.
    return ItfLine(itf::addCharacter, "0 0 0 0", word, "1.0");
}

ItfLine characterLine(const Segment& character, std::string_view word) {
    if (character.isEmpty())
        return boxlessCharacterLine(word);
    // Starts as the null rectangle, which adds nothing to a union, so the result covers just the
    // character boxes.
    nivu::Rect box;
    for (const InkItem& item : character.items()) {
        if (item.is(InkItem::CharBox))
            box = box.united(item.boundingRect());
    }
    const float score = character.selectedCandidate().normalizedRecognitionScore();
    return ItfLine(itf::addCharacter, box, word, Fixed{score, scoreDecimals});
}

void writeAddCharacter(ItfOutput& output, const Segment& character) {
    const std::string label = labelOf(character);
    // Stricter than for a string, because the word stands between the box and the score: a
    // separator in it would shift the score, and a cut would lose it. So "a b" is kept by
    // `writeAddString` but replaced here.
    const bool isReadable = !label.empty() && !holdsOneOf(label, itf::separators) &&
                            characterLine(character, label).fits();
    const std::string_view word =
        nameOf(label).value_or(isReadable ? std::string_view(label) : substituteFor(label));
    const ItfLine line = characterLine(character, word);
    // Only numbers of some forty digits leave no room for a name.
    output.writeLine(line.fits() ? line : boxlessCharacterLine(word));
}

void writeSetGuideLines(ItfOutput& output, const InkLayout& layout) {
    const auto fixed = [](float value) { return Fixed{value, guidelineDecimals}; };
    const ItfLine plain(itf::setGuideLines, layout.guidelineCount(), fixed(layout.guidelinePos()),
                        fixed(layout.guidelineGap()));
    // Each longer form continues the text of the shorter one. The values are told apart by
    // position, so a midline shift of 0 is still written as 0.00 when the ascender and descender
    // shifts follow.
    const ItfLine withMidline(plain.text(), fixed(layout.midlineShift()));
    const ItfLine withAll(withMidline.text(), fixed(layout.ascenderShift()),
                          fixed(layout.descenderShift()));
    // These two shifts go out only as a pair; without it, or without room, the line falls back to
    // a shorter form.
    if (layout.ascenderShift() != 0 && layout.descenderShift() != 0 && withAll.fits())
        output.writeLine(withAll);
    else
        output.writeLine(layout.midlineShift() != 0 ? withMidline : plain);
}

std::optional<InkItem> lastItemOfType(const Segment& character, InkItem::Type type) {
    std::optional<InkItem> last;
    for (const InkItem& item : character.items()) {
        if (item.is(type))
            last = item;
    }
    return last;
}

void writeAddActiveBox(ItfOutput& output, const nivu::Rect& box) {
    output.writeLine(ItfLine(itf::addActiveBox, box));
}

void writeSetGuideBox(ItfOutput& output, const nivu::Rect& box) {
    output.writeLine(ItfLine(itf::setGuideBox, box));
}

void writeIsolatedInkField(ItfOutput& output, const InkField& field) {
    for (const Segment& character : field.segments(Candidate::Char)) {
        // Written even for a character without guide or typed text, so units and characters stay
        // in step.
        output.writeLine(ItfLine(itf::startInputUnit, itf::charUnit));
        if (const std::optional<InkItem> guide = lastItemOfType(character, InkItem::GuideBox)) {
            // The same rectangle serves twice: as the area in which strokes are looked for, and as
            // the guide itself.
            writeAddActiveBox(output, guide->boundingRect());
            writeSetGuideBox(output, guide->boundingRect());
        }
        if (lastItemOfType(character, InkItem::CharBox))
            writeAddCharacter(output, character);
    }
}

/// Whitespace waits for the typed text after it, and is dropped when handwriting comes first.
void writeTypedText(ItfOutput& output, const InkField& field) {
    nivu::List<Segment> deferred;
    bool afterInk = false;
    for (const Segment& character : field.segments(Candidate::Char)) {
        // For "a", space, "b" the space waits here and is written just before "b". For "a", space,
        // handwriting it is cleared unwritten, and whitespace at the very end is never written.
        if (!afterInk && character.isEmpty() && character.selectedCandidate().isWhitespace()) {
            deferred.append(character);
            continue;
        }
        // Empty whitespace right behind handwriting also gets here; it is neither kind of typed
        // text, so the flag stays set and the whitespace is dropped.
        afterInk = !character.is(InkItem::CharBox) && !character.is(InkItem::StringHolder);
        if (!afterInk) {
            for (const Segment& whitespace : deferred)
                writeAddCharacter(output, whitespace);
            // A character box stands for one character with its place and score, a string holder
            // for a whole text that has neither on its line.
            if (character.is(InkItem::CharBox))
                writeAddCharacter(output, character);
            else
                writeAddString(output, labelOf(character));
        }
        deferred.clear();
    }
}

/// A dot on the origin has the null rectangle, which takes no part in a union.
bool isDotOnOrigin(const InkItem& item) {
    return item.is(InkItem::Stroke) && !item.isEmpty() && item.boundingRect().isNull();
}

nivu::Rect activeBoxOf(const InkField& field) {
    nivu::Rect box = field.topLevelSegment().inkRange().boundingRect();
    // Pending strokes are added one by one so that the box covers them along with the ink of the
    // segment.
    for (const InkItem& stroke : field.pendingStrokes())
        box = box.united(stroke.boundingRect());
    if (box.isNull())
        return box;
    // A small square at the origin stands in for the dot that the union left out, and so pulls the
    // box there: one from 50 to 100 then begins at 0.
    if (std::ranges::any_of(field.items(), isDotOnOrigin))
        box = box.united(nivu::Rect(0, 0, leastMargin, leastMargin));
    // Only the height counts: a box 100 high grows by 10 on each side. A flat stroke of height 0
    // would get no margin, so it gets 0.2.
    const float margin = std::max(box.getHeight() / heightsPerMargin, leastMargin);
    return box.adjusted(-margin, -margin, margin, margin);
}

void writeCursiveInkField(ItfOutput& output, const InkField& field) {
    output.writeLine(ItfLine(itf::startInputUnit, itf::multiLineUnit));
    writeTypedText(output, field);
    // A box that is not finite would hold no stroke; a field without one gets them all.
    const nivu::Rect box = activeBoxOf(field);
    if (std::isfinite(box.getRight()) && std::isfinite(box.getBottom()))
        writeAddActiveBox(output, box);
    if (field.inkLayout().guidelineCount() != 0)
        writeSetGuideLines(output, field.inkLayout());
}

}  // namespace

void writeInkField(ItfOutput& output, const InkField& field) {
    if (field.inkLayout().modifiers().has(InkLayout::Iso))
        writeIsolatedInkField(output, field);
    else
        writeCursiveInkField(output, field);
}

}  // namespace kx
