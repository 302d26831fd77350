/*
 * Looks through ink and readings for combinations that an input method cannot take, and answers
 * with a fixed text for the first fault found, or null.
 */
#include "im/text/characterfault.h"

#include <algorithm>

namespace kx {

namespace {

/// Whether there is more than blanks and directional marks.
bool hasText(const nivu::String& label) {
    // The comparison also rules out control characters that lie below the blank.
    return std::ranges::any_of(label.characters(), [](const nivu::Char& character) {
        return character.unicode() > ' ' && !character.isSpacing() &&
               !character.is(nivu::Char::BidiMarker);
    });
}

}  // namespace

const char* characterFault(const Segment& character) {
    bool hasCharBox = false;
    bool hasStroke = false;
    bool hasGuideBox = false;
    // Items of other kinds pass, and a character without items has no fault.
    for (const InkItem& item : character.items()) {
        if (item.is(InkItem::CharBox)) {
            if (hasCharBox)
                return "Found a character segment composed of more than one boxed character item";
            hasCharBox = true;
        } else if (item.is(InkItem::Stroke)) {
            hasStroke = true;
        } else if (item.is(InkItem::GuideBox)) {
            if (hasGuideBox)
                return "Found a character segment composed of more than one guide box item";
            hasGuideBox = true;
        }
        // Asked after every item, so the mixture is found whichever of the two comes first.
        if (hasCharBox && hasStroke)
            return "Found a character segment composed of a mixture of ink stroke and boxed "
                   "character items";
    }
    return nullptr;
}

const char* wordFault(const InkField& field) {
    const nivu::List<Segment> texts =
        field.topLevelSegment().segmentsOfType(Candidate::Sentence, Candidate::Word);
    // A reading without segments is a fault only if it has text; blanks may go without characters.
    const auto isWhole = [](const Segment& text) {
        const Candidate& reading = text.selectedCandidate();
        return reading.segments().isEmpty() && hasText(reading.label());
    };
    return std::ranges::any_of(texts, isWhole) ? "Found a word without character segments"
                                               : nullptr;
}

}  // namespace kx
