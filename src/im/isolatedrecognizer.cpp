/*
 * Builds a field from the given boxes and the characters that recognition found in them. merge()
 * goes through the boxes in order, and puts in either the characters whose ink lies within a box
 * or, failing that, the box as it was. Pending strokes, tags and layout come from the given field,
 * not from the result.
 */
#include "im/isolatedrecognizer.h"

#include "hwr/factory.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

/// The ink that recognition may have read anew.
InkRange activeRange(const InkField& given, const InkField& result) {
    // Alien and frozen ink is taken out first, so boxes with such ink never count as active below.
    const InkRange settled = given.tagRange(InkTag::Alien).united(given.tagRange(InkTag::Frozen));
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

IsolatedRecognizer::~IsolatedRecognizer() {
    delete engineRecognizer;
}

InkField IsolatedRecognizer::merge(const InkField& given, const InkField& result) const {
    if (result.isEmpty())
        return given;
    const InkRange active = activeRange(given, result);
    const nivu::List<Segment> found = result.segments(Candidate::Char);
    nivu::List<InkField> parts;
    for (const Segment& box : given.segments(Candidate::Char)) {
        const InkRange ink = box.inkRange();
        // Compared with the size after the search, this tells whether the box got a character.
        const int count = parts.size();
        if (active.contains(ink))
            for (const Segment& character : found) {
                // An empty character has no ink that ties it to a box. One that reaches beyond
                // this box is not split here but passed by.
                if (character.isEmpty() || !ink.contains(character.inkRange()))
                    continue;
                Segment inside;
                Segment outside;
                character.split(ink, inside, outside);
                if (inside != character)
                    InkDebug(nivu::Log::InputMethods)
                        << *this << "!! CURATED INAPPROPRIATE CHAR RANGE !!" << character;
                parts.append(InkField::fromSegment(inside));
            }
        if (parts.size() != count)
            continue;
        // Only an active box is logged as unfound; a settled one was never searched and is kept on
        // purpose.
        if (active.contains(ink))
            InkDebug(nivu::Log::InputMethods)
                << *this << "!! INSERTED DRY CHAR IN PLACE OF UNFOUND WET CHAR !!" << box;
        parts.append(InkField::fromSegment(box));
    }

    InkField merged =
        InkField::grafted(parts, Candidate::Word).formatted(InkField::StringHolderWhitespaceForm);
    merged.setPendingStrokes(given.pendingStrokes());
    // The grafted field is a new one, so what belongs to the whole field has to be carried over.
    for (const InkTag& tag : given.tags())
        merged.setTag(tag);
    InkLayout layout = given.inkLayout();
    // Validation in IsolatedPrivate turns away a field without this flag, so it is set whatever
    // the given layout had.
    layout.setModifiers(layout.modifiers() | InkLayout::Iso);
    merged.setInkLayout(layout);
    return merged;
}

}  // namespace kx
