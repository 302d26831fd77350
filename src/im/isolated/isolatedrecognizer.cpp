/*
 * Merges a recognition result into the field it was made from, one guide box at a time. merge()
 * works out which ink may be replaced, asks charactersIn() for the characters found in each such
 * box, and falls back to the given box when there are none. The new field then takes its pending
 * strokes, tags and layout from the given one.
 */
#include "im/isolated/isolatedrecognizer.h"

#include "hwr/factory.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

/// The ink that recognition may have read anew.
InkRange activeInk(const InkField& given, const InkField& result) {
    const InkRange settled = given.tagRange(InkTag::Alien).united(given.tagRange(InkTag::Frozen));
    // Ink also has to occur in the result, so a box that recognition did not return is not
    // replaced.
    return given.topLevelSegment().inkRange().substracted(settled).intersected(
        result.topLevelSegment().inkRange());
}

}  // namespace

IsolatedRecognizer::IsolatedRecognizer(const nivu::String& name, const InputMethodConfig* config,
                                       InputMethodRecognizerListener* listener)
    : InputMethodRecognizer(name, Isolated, config, listener) {
    if (joinedEngine)
        engineRecognizer = engineFactory.engine()->createHandwritingRecognizer();
}

InkField IsolatedRecognizer::merge(const InkField& given, const InkField& result) const {
    if (result.isEmpty())
        return given;
    const InkRange active = activeInk(given, result);
    const nivu::List<Segment> found = result.segments(Candidate::Char);
    nivu::List<InkField> parts;
    for (const Segment& box : given.segments(Candidate::Char)) {
        nivu::List<InkField> characters;
        // All ink of the box has to be active; one that is partly frozen stays whole.
        if (active.contains(box.inkRange()))
            characters = charactersIn(box, found);
        if (characters.isEmpty())
            characters.append(InkField::fromSegment(box));
        parts.extend(characters);
    }

    InkField merged =
        InkField::grafted(parts, Candidate::Word).formatted(InkField::StringHolderWhitespaceForm);
    merged.setPendingStrokes(given.pendingStrokes());
    for (const InkTag& tag : given.tags())
        merged.setTag(tag);
    InkLayout layout = given.inkLayout();
    // Set even when the given layout lacks it, since a field without this flag fails validation in
    // IsolatedPrivate.
    layout.setModifiers(layout.modifiers() | InkLayout::Iso);
    merged.setInkLayout(layout);
    return merged;
}

nivu::List<InkField> IsolatedRecognizer::charactersIn(const Segment& box,
                                                      const nivu::List<Segment>& found) const {
    nivu::List<InkField> characters;
    const InkRange ink = box.inkRange();
    InkRange left = ink;  // two characters that share ink would be found twice in each, and so on
    for (const Segment& character : found) {
        // Ink goes to the first character that claims it. If the box holds strokes a, b and c and
        // the characters found are ab and bc, the first takes a and b, and the second is split
        // down to c. A character that reaches outside the box is passed by.
        if (!left.intersects(character.inkRange()) || !ink.contains(character.inkRange()))
            continue;
        Segment inside;
        Segment outside;
        character.split(left, inside, outside);
        left = left.substracted(inside.inkRange());
        if (inside != character)
            InkDebug(nivu::Log::InputMethods)
                << *this << "!! CURATED INAPPROPRIATE CHAR RANGE !!" << character;
        characters.append(InkField::fromSegment(inside));
    }
    if (characters.isEmpty())
        InkDebug(nivu::Log::InputMethods)
            << *this << "!! INSERTED DRY CHAR IN PLACE OF UNFOUND WET CHAR !!" << box;
    return characters;
}

}  // namespace kx
