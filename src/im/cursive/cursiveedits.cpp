/*
 * Carries out the editing gestures on a field. Return, insert and join cut out the line at the
 * location, cut that line in two, change the halves and graft everything together again; in a
 * field with text, a location on no line changes nothing. Insert and join also move ink, and
 * MovingSide settles which words move before the halves are altered. Erase cuts around a range and
 * puts a separator in the place of each erased part. Space and backspace add a character at the
 * end.
 */
#include <algorithm>

#include "im/cursive/cursiveprivate.h"

// What each gesture does to the text of a field.

namespace kx {

namespace {

using Formatting = nivu::Flags<InkField::FormattingOption>;
using Words = nivu::List<Segment>;

/// Without the blanks that stood beside an erased text.
constexpr Formatting seamForm = Formatting(InkField::EmptySpacingForm) |
                                InkField::RemoveLeadingSpace | InkField::RemoveTrailingSpace |
                                InkField::RemoveLeadingLineBreak;
// For the whole text once its parts are joined, where seamForm is for the single parts at their
// joints.
constexpr Formatting trimmedForm = Formatting(InkField::EmptySpacingForm) |
                                   InkField::TrimLeadingWhitespaces |
                                   InkField::TrimTrailingWhitespaces;

/// What stands before the line of the location, that line, and what stands after it; empty when
/// the location is on no line.
nivu::List<InkField> cutAroundLine(const InkField& field, const InkLocation& location) {
    for (const InkRange& line : field.lineRangesFromLineBreaks()) {
        if (!line.contains(location))
            continue;
        const nivu::List<InkField> parts = field.cutAround(line);
        // The callers change parts[1], the line itself, so a cut that gives fewer than two parts
        // counts as no line.
        return parts.size() > 1 ? parts : nivu::List<InkField>();
    }
    return {};
}

/// Whether the word has a place on the page, as typed text has not.
bool isPlaced(const Segment& word) {
    return !word.is(InkItem::StringHolder);
}

/// The box of the first word that has a place, null when none has.
nivu::Rect firstPlace(const Words& words) {
    const auto word = std::find_if(words.begin(), words.end(), isPlaced);
    return word == words.end() ? nivu::Rect() : word->inkRange().boundingRect();
}

/// Where the halves of a line part. The location alone does not tell: an "a" begins at its right.
float partingX(const nivu::List<InkField>& halves, const InkLocation& location, bool rightToLeft) {
    Words wordsBefore = halves[0].segments(Candidate::Word);
    // Reversed, so that the first word with a place is the one nearest to the cut.
    std::reverse(wordsBefore.begin(), wordsBefore.end());
    const nivu::Rect before = firstPlace(wordsBefore);
    const nivu::Rect after = firstPlace(halves[1].segments(Candidate::Word));
    const bool atBeginning = location.isAtBeginningOfItem();
    const nivu::Rect& beside = atBeginning ? after : before;
    // With no placed word on that side, the location is all there is to go by.
    if (beside.isNull())
        return location.location().x();
    // A number goes on to the right in any text.
    if (!before.isNull() && !after.isNull())
        rightToLeft = after.center().x() < before.center().x();
    // From left to right, a location at the beginning of an item gives the left edge of the word
    // after, and one at the end gives the right edge of the word before. From right to left the
    // edges change over.
    return atBeginning == rightToLeft ? beside.getRight() : beside.getLeft();
}

/// The part of a line that moves when room is made or taken at a place: what follows it.
class MovingSide {
public:
    MovingSide(const InkField& line, const nivu::List<InkField>& halves,
               const InkLocation& location)
        : isRight(line.direction() == bidi::UnicodeDatabase::LeftToRight),
          begin(partingX(halves, location, !isRight)) {}

    bool has(const Segment& word) const {
        // The centre of the ink decides, so a word that reaches slightly over the border still
        // falls on one side. Typed text has no place and does not move.
        return isPlaced(word) && (word.inkRange().barycenter().x() > begin) == isRight;
    }
    /// The line with these words, and the tags on them, moved on by a distance.
    InkField movedOn(const InkField& line, float distance) const;

    // Must stay declared before `begin`, whose initialiser reads it: members are initialised in
    // the order of their declaration.
    const bool isRight;

private:
    const float begin;
};

InkField MovingSide::movedOn(const InkField& line, float distance) const {
    nivu::Transform shift;
    // A positive distance leads away from the fixed text, to the right or to the left by the
    // line's direction; a negative one closes the gap.
    shift.translate(isRight ? distance : -distance, 0);
    nivu::List<InkItem> mappedItems;
    InkRange moved;
    Words words = line.segments(Candidate::Word);
    for (Segment& word : words) {
        if (!has(word))
            continue;
        // Noted before the word is mapped, because the tags still refer to the ink in its old
        // place.
        moved.append(word.inkRange());
        word = word.mapped(shift, mappedItems);
    }
    InkField result = line.withWords(words);
    for (const InkTag& tag : line.tags()) {
        InkRange inside;
        InkRange outside;
        // A tag may cover words on both sides; just its share on the moved ones is shifted with
        // them.
        tag.range().split(moved, inside, outside);
        result.setTag(InkTag(tag.name(), outside.united(inside.mapped(shift, mappedItems))));
    }
    return result;
}

/// The empty stretch between the moving side and the text before it; without such text, up to the
/// margin beside the gesture.
float gapBefore(const MovingSide& side, const nivu::List<InkField>& halves,
                const nivu::List<InkItem>& gesture, float margin) {
    nivu::Rect moving;
    nivu::Rect fixed;
    for (const InkField& half : halves) {
        for (const Segment& word : half.segments(Candidate::Word)) {
            // Sorted by place and not by half, so the boxes agree with what movedOn will move.
            nivu::Rect& box = side.has(word) ? moving : fixed;
            box = box.united(word.inkRange().boundingRect());
        }
    }
    const bool isFirstText = fixed.isNull();
    // Nothing to move, or nothing to measure from.
    if (moving.isNull() || (isFirstText && gesture.isEmpty()))
        return 0;
    if (isFirstText) {
        // A box of one unit at the centre of the first gesture stroke takes the part of the
        // missing text.
        fixed = nivu::Rect(0, 0, 1, 1);
        fixed.moveCenter(gesture.first().barycenter());
    }
    const float gap =
        side.isRight ? moving.getLeft() - fixed.getRight() : fixed.getLeft() - moving.getRight();
    if (!isFirstText)
        return gap;
    // The margin makes the way shorter: a gap of 50 with a margin of 10 gives 40, so the text
    // stops 10 short of the gesture. From the other side, -30 gives -20.
    return gap > 0 ? gap - margin : gap + margin;
}

// A part without words begins with nothing, so the answer is false for it.
bool beginsWith(const InkField& part, bool (Candidate::*what)() const) {
    const Words words = part.segments(Candidate::Word);
    return !words.isEmpty() && (words.first().selectedCandidate().*what)();
}

bool endsWith(const InkField& part, bool (Candidate::*what)() const) {
    const Words words = part.segments(Candidate::Word);
    return !words.isEmpty() && (words.last().selectedCandidate().*what)();
}

/// What takes the place of an erased part.
nivu::String separator(const nivu::List<InkField>& parts, int erased, bool wantsSpace) {
    // `erased` must be at least 1; the part after may be missing, and an empty field then takes
    // its place.
    const InkField& before = parts[erased - 1];
    const InkField after = erased + 1 < parts.size() ? parts[erased + 1] : InkField();
    // At the start of the text or of a line there is nothing to keep apart.
    if (before.segments(Candidate::Word).isEmpty() || endsWith(before, &Candidate::isLineBreak))
        return nivu::String();
    // seamForm takes the line break off the beginning of the next part, so it has to be given back
    // here, or the two lines would run together.
    if (beginsWith(after, &Candidate::isLineBreak))
        return "\n";
    // One space is enough, whether it was asked for, was in the erased text or stood on either
    // side of it.
    wantsSpace = wantsSpace || parts[erased].selectedLabel().contains(" ") ||
                 endsWith(before, &Candidate::isSpace) || beginsWith(after, &Candidate::isSpace);
    return wantsSpace ? " " : "";
}

}  // namespace

InkField CursivePrivate::defaultSpaceGesture(const InkField& field) {
    return defaultGesture(field, " ");
}

InkField CursivePrivate::defaultBackspaceGesture(const InkField& field) {
    return defaultGesture(field, "\b");
}

InkField CursivePrivate::defaultReturnGesture(const InkField& field, const InkLocation& location) {
    Segment lineBreak = InkField::createLineBreak().promoted();
    // The break has no ink of its own, so it takes the guideline nearest to the bottom of the item
    // at the location.
    lineBreak.setBaseline(
        field.inkLayout().getNearestGuideline(location.item().boundingRect().getBottom()));
    // The break becomes the whole content, without any cutting.
    if (field.isEmpty()) {
        InkField broken = field;
        broken.setTopLevelSegment(lineBreak);
        return broken;
    }
    nivu::List<InkField> parts = cutAroundLine(field, location);
    if (parts.isEmpty())
        return field;
    const nivu::List<InkField> halves = parts[1].cutAt(location);
    // The break is joined to the first half before the second is added, so "ab|cd" becomes "ab",
    // break, "cd". The lines around it, in the other parts, stay untouched.
    parts[1] = halves[0]
                   .grafted(InkField::fromSegment(lineBreak), Candidate::Sentence)
                   .simplified()
                   .grafted(halves[1].simplified(), Candidate::Word);
    return InkField::grafted(parts, Candidate::Sentence);
}

InkField CursivePrivate::defaultInsertGesture(const InkField& field, const InkLocation& location,
                                              bool addSpace) {
    nivu::List<InkField> parts = cutAroundLine(field, location);
    if (parts.isEmpty())
        return field;
    nivu::List<InkField> pieces = parts[1].cutAt(location);
    // Must come before the space is inserted: partingX reads pieces[0] and pieces[1] as the two
    // halves, and the space would become pieces[1].
    const MovingSide side(parts[1], pieces, location);
    if (addSpace)
        pieces.insert(1, InkField::fromLabel(" "));
    const InkField line = InkField::grafted(pieces, Candidate::Sentence);
    // The words that follow make room by one space width, measured on the words of this line. That
    // happens with or without a space in the text.
    parts[1] = side.movedOn(line, spaceWidthFromWords(line.segments(Candidate::Word)))
                   .simplified()
                   .formatted(InkField::RemoveDuplicatedLabels);
    return InkField::grafted(parts, Candidate::Sentence);
}

InkField CursivePrivate::defaultJoinGesture(const InkField& field, const InkLocation& location,
                                            float margin) {
    nivu::List<InkField> parts = cutAroundLine(field, location);
    if (parts.isEmpty())
        return field;
    const nivu::List<InkField> halves = parts[1].cutAt(location);
    const MovingSide side(parts[1], halves, location);
    // The gap with its sign turned: 40 of empty space moves the following words back by 40. It is
    // measured on the halves before their blanks are trimmed.
    const float distance = -gapBefore(side, halves, gestureStrokes(), margin);
    const InkField before = halves[0].formatted(InkField::TrimTrailingWhitespaces);
    const InkField after = halves[1].formatted(InkField::TrimLeadingWhitespaces);
    // Both halves are moved, as a word that follows on the page may be in either. Grafting as Word
    // makes one word where the halves meet.
    parts[1] = side.movedOn(before, distance)
                   .grafted(side.movedOn(after, distance), Candidate::Word)
                   .formatted(InkField::RemoveDuplicatedLabels);
    return InkField::grafted(parts, Candidate::Sentence);
}

InkField CursivePrivate::defaultEraseGesture(const InkField& field, const InkRange& range,
                                             bool addSpace) {
    // Kept and erased parts alternate, beginning with a kept one. An odd index therefore has a
    // part before it, as separator requires.
    const nivu::List<InkField> parts = field.cutAround(range);
    nivu::List<InkField> remaining;
    for (int i = 0; i < parts.size(); ++i) {
        if (i % 2 == 0)
            remaining.append(parts[i].simplified().formatted(seamForm));
        else
            remaining.append(InkField::fromLabel(separator(parts, i, addSpace)));
    }
    // An erased beginning or end leaves blanks with no text beside them, which are trimmed here.
    return InkField::grafted(remaining, Candidate::Word).formatted(trimmedForm);
}

// Trailing blanks go first, so a space after "a " gives "a " again and not two spaces. The whole
// text is then tagged Frozen, and the added character alone Alien.
InkField CursivePrivate::defaultGesture(const InkField& field, const nivu::String& label) const {
    const InkField character = InkField::fromLabel(label);
    const InkField text =
        field.formatted(InkField::TrimTrailingWhitespaces).grafted(character, Candidate::Sentence);
    return text.taggedWith(InkTag(InkTag::Frozen, text.topLevelSegment().inkRange()))
        .taggedWith(InkTag(InkTag::Alien, character.topLevelSegment().inkRange()));
}

}  // namespace kx
