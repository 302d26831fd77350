/*
 * Carries out gestures on a field written in a row of boxes, by cutting it into parts, changing
 * those and laying them out again. `inBoxesOf` fills the original boxes from the first on, so what
 * follows an erased character moves forward and what follows an inserted one moves back, while the
 * number of boxes stays the same. Space, backspace and return instead label one chosen box and
 * freeze the result. Join and overwrite are erasures with a range of their own.
 */
#include <algorithm>

#include "im/isolated/isolatedprivate.h"

// What each gesture does to a row of boxes: characters move, boxes stay.

namespace kx {

namespace {

using Parts = nivu::List<InkField>;
using Boxes = nivu::List<Segment>;

Boxes boxesOf(const InkField& field) {
    return field.segments(Candidate::Char);
}

/// In the order of the boxes; in the ink of the field they stand by time.
nivu::List<InkItem> guideBoxesOf(const InkField& field) {
    nivu::List<InkItem> guideBoxes;
    for (const Segment& box : boxesOf(field))
        for (const InkItem& item : box.items())
            if (item.is(InkItem::GuideBox))
                guideBoxes.append(item);
    return guideBoxes;
}

/// A character for whichever box comes next.
InkField newCharacter(const nivu::String& label) {
    return InkField::fromItem(InkItem::createGuideBox(nivu::Rect()), label);
}

InkField movedTo(const InkField& part, const InkItem& guideBox) {
    nivu::Transform shift;
    // The part moves as a whole and only sideways, by the distance between its first box and the
    // target: from left edge 80 to 40 is a shift of -40. It must have a guide box, which
    // `inBoxesOf` checks before calling.
    shift.translate(
        guideBox.boundingRect().getLeft() - guideBoxesOf(part).first().boundingRect().getLeft(), 0);
    return part.mapped(shift);
}

/// Puts the parts into the boxes of the field one after another, and leaves the other boxes empty.
/// The field comes back as it was when it has too few boxes.
InkField inBoxesOf(const InkField& field, Parts parts) {
    const nivu::List<InkItem> guideBoxes = guideBoxesOf(field);
    // Counts the boxes used so far, and so is also the index of the next free one. With five boxes
    // and parts of two and one, the parts start at boxes 0 and 2, and empty characters fill boxes
    // 3 and 4.
    int filled = 0;
    for (InkField& part : parts) {
        part.setTransform(field.transform());
        const int count = guideBoxesOf(part).size();
        if (filled + count > guideBoxes.size())
            return field;
        if (count != 0)
            part = movedTo(part, guideBoxes[filled]);
        filled += count;
    }
    for (; filled < guideBoxes.size(); ++filled)
        parts.append(newCharacter(nivu::String()));
    InkField result = InkField::fromParts(parts, guideBoxes);
    // New ink stays where it is written.
    result.setPendingStrokes(field.pendingStrokes());
    return result;
}

bool isEmptyBox(const Segment& box) {
    return !box.isEmpty() && box.is(InkItem::GuideBox);
}

/// The first box that suits, else the last one of all; without ink when there is none.
template <class Condition>
Segment chooseBox(const InkField& field, Condition suits) {
    const Boxes boxes = boxesOf(field);
    const auto suiting = std::find_if(boxes.begin(), boxes.end(), suits);
    if (suiting != boxes.end())
        return *suiting;
    // When no box suits, the last one is taken even if it is filled, so a gesture on a full row
    // relabels its last character.
    for (int i = boxes.size() - 1; i >= 0; --i)
        if (boxes[i].inkRange().has(InkItem::GuideBox))
            return boxes[i];
    return Segment();
}

InkField labelled(const InkField& field, const Segment& box, const nivu::String& label) {
    Parts parts = field.cutAround(box.inkRange());
    // The cut gives what stands before the box, the box and what follows, so `parts[1]` exists
    // only from two parts on.
    if (parts.size() < 2)
        return field;
    const InkField character = InkField::fromItemList(box.items(), label);
    parts[1] = character.taggedWith(InkTag(InkTag::Alien, character.topLevelSegment().inkRange()));
    return inBoxesOf(field, parts);
}

InkField frozen(InkField field) {
    field.setTag(InkTag(InkTag::Freezing, InkRange()));
    field.setTag(InkTag(InkTag::Frozen, field.topLevelSegment().inkRange()));
    return field;
}

/// The ink of the boxes that the range touches.
InkRange wholeBoxes(const InkField& field, const InkRange& range) {
    // A range that touches just a piece of a character grows to its whole box, so that erasing
    // never leaves half a character behind.
    nivu::List<InkRange> inks;
    for (const Segment& box : boxesOf(field))
        if (box.inkRange().intersects(range))
            inks.append(box.inkRange());
    return InkRange::unionOf(inks);
}

bool isSpace(const Segment& box) {
    return box.selectedCandidate().isSpace();
}

bool endsWithSpace(const InkField& part) {
    const Boxes boxes = boxesOf(part);
    return !boxes.isEmpty() && isSpace(boxes.last());
}

bool beginsWithSpace(const InkField& part) {
    const Boxes boxes = boxesOf(part);
    return !boxes.isEmpty() && isSpace(boxes.first());
}

bool hasText(const nivu::String& label) {
    const nivu::List<nivu::Char> characters = label.characters();
    return std::any_of(characters.begin(), characters.end(),
                       [](const nivu::Char& c) { return !c.is(nivu::Char::Spacing); });
}

}  // namespace

InkField IsolatedPrivate::defaultSpaceGesture(const InkField& field) {
    return defaultGesture(field, " ");
}

InkField IsolatedPrivate::defaultBackspaceGesture(const InkField& field) {
    // Nothing is erased here: the chosen box gets the backspace character as its label, just as a
    // space would.
    return defaultGesture(field, "\b");
}

InkField IsolatedPrivate::defaultReturnGesture(const InkField& field, const InkLocation& location) {
    // Unlike in `defaultGesture`, the box must lie at the location, and one that has a label but
    // no ink will do.
    const Segment box = chooseBox(field, [&](const Segment& candidate) {
        return isEmptyBox(candidate) && candidate.contains(location);
    });
    return frozen(labelled(field, box, "\n"));
}

InkField IsolatedPrivate::defaultInsertGesture(const InkField& field, const InkLocation& location,
                                               bool) {
    const Parts halves = field.cutAt(location);
    const Boxes moving = boxesOf(halves[1]);
    if (moving.isEmpty())
        return field;
    // Leaves out the last box to make room for the new space: six boxes cut after the second give
    // 2 + 1 + 3 = 6. Otherwise `inBoxesOf` would find one too many and return the field unchanged.
    const InkField staying = halves[1].cutAround(moving.last().inkRange()).first();
    return inBoxesOf(field, {halves[0], newCharacter(" "), staying});
}

InkField IsolatedPrivate::defaultJoinGesture(const InkField& field, const InkLocation& location,
                                             float) {
    const Parts halves = field.cutAt(location);
    // Takes at most one space from each side of the location. Joining "ab cd" right after the
    // space finds it at the end of the first half, and erasing it gives "abcd" with an empty box
    // at the end.
    InkRange spaces;
    if (endsWithSpace(halves[0]))
        spaces.append(boxesOf(halves[0]).last().inkRange());
    if (beginsWithSpace(halves[1]))
        spaces.append(boxesOf(halves[1]).first().inkRange());
    return spaces.isEmpty() ? field : defaultEraseGesture(field, spaces, true);
}

InkField IsolatedPrivate::defaultEraseGesture(const InkField& field, const InkRange& range, bool) {
    Parts parts = field.cutAround(wholeBoxes(field, range));
    if (parts.size() < 3)
        return field;
    // True when no text follows, or when only spaces are erased; then the erasure by itself calls
    // for no space in the gap.
    const bool endsWord = parts[2].selectedLabel().isEmpty() || !hasText(parts[1].selectedLabel());
    // Must be worked out before the trimming, which removes the spaces it looks for. Erasing "two"
    // from "one two three" finds a space on both sides, trims them and puts one back: "one three"
    // takes 9 of the 13 boxes and leaves 4 empty.
    const bool leavesSpace = endsWithSpace(parts[0]) || beginsWithSpace(parts[2]) || !endsWord;
    parts[0] = parts[0].formatted(InkField::TrimTrailingWhitespaces);
    parts[2] = parts[2].formatted(InkField::TrimLeadingWhitespaces);
    parts.remove(1);
    if (leavesSpace)
        parts.insert(1, newCharacter(" "));
    return inBoxesOf(field, parts);
}

InkField IsolatedPrivate::defaultOverwriteGesture(const InkField& field, const InkRange& range) {
    return defaultEraseGesture(field, range, true);
}

InkField IsolatedPrivate::defaultGesture(const InkField& field, const nivu::String& label) const {
    // A box without ink can still carry a label, such as a space from an earlier gesture, so the
    // label has to be empty too; otherwise a second space would land on the first.
    const Segment box = chooseBox(field, [](const Segment& candidate) {
        return isEmptyBox(candidate) && candidate.selectedCandidate().isEmpty();
    });
    return frozen(labelled(field, box, label));
}

}  // namespace kx
