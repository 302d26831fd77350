/*
 * Checks handwritten input and sets up what recognises it. A new configuration goes through the
 * base class first, then to a recognizer, and last to an oracle; a failure at either of the first
 * two stages ends the setup before the oracle is made. The default gesture handlers return the
 * field unchanged, except overwriting, which is handed to erasing. Validation reports the first
 * malformed character through the error state and its return value.
 */
#include "im/cursiveprivate.h"

#include "hwr/factory.h"
#include "im/cursiveoracle.h"
#include "im/cursiverecognizer.h"

namespace kx {

namespace {

/// What is wrong with a character's items; null when nothing is.
const char* faultOf(const nivu::List<InkItem>& items) {
    bool hasCharBox = false;
    bool hasStroke = false;
    bool hasGuideBox = false;
    // Guide boxes may stand beside either kind of ink, but only one per character. An empty list
    // passes, since no flag is ever set.
    for (const InkItem& item : items) {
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
        // Tested after each item, so the order of the items does not matter: a stroke followed by
        // a box fails at the second item, just as a box followed by a stroke does. Two boxes
        // followed by a stroke report the doubled box instead, because that return comes first.
        if (hasCharBox && hasStroke)
            return "Found a character segment composed of a mixture of ink stroke and boxed "
                   "character items";
    }
    return nullptr;
}

}  // namespace

CursivePrivate::CursivePrivate(const nivu::String& name, InputMethod* inputMethod)
    : InputMethodPrivate(name, inputMethod) {}

CursivePrivate::~CursivePrivate() {
    deleteComponents();
}

void CursivePrivate::setConfig(const InputMethodConfig& newConfig) {
    InputMethodPrivate::setConfig(newConfig);
    // The base class must have taken the configuration before this test, which reads its outcome.
    if (configurationFailed())
        return;
    recognizer = new CursiveRecognizer(name, &config, this);
    // When this fails the engine keeps its resources and no oracle is created, so the
    // configuration stays uncompleted.
    if (!recognizer->init())
        return;
    // Only now, so that what the last configuration had loaded is not loaded again.
    if (Engine* engine = engineFactory.engine())
        engine->releaseResources();
    completeConfiguration(new CursiveOracle(&config, this));
}

InkField CursivePrivate::defaultSingleTapGesture(const InkField& field, const InkLocation&) {
    return field;
}

// Shares the erase default with its last argument set, so a change to erasing also changes
// overwriting.
InkField CursivePrivate::defaultOverwriteGesture(const InkField& field, const InkRange& range) {
    return defaultEraseGesture(field, range, true);
}

InkField CursivePrivate::defaultSelectionGesture(const InkField& field, const InkRange&) {
    return field;
}

InkField CursivePrivate::defaultUnderlineGesture(const InkField& field, const InkRange&) {
    return field;
}

InkField CursivePrivate::defaultJunctionGesture(const InkField& field, const InkRange&) {
    return field;
}

InkField CursivePrivate::defaultPerpendicularGesture(const InkField& field, const InkRange&) {
    return field;
}

InkField CursivePrivate::defaultParallelGesture(const InkField& field, const InkRange&) {
    return field;
}

InkField CursivePrivate::defaultAngleGesture(const InkField& field, const InkRange&) {
    return field;
}

InkField CursivePrivate::defaultLengthEqualityGesture(const InkField& field, const InkRange&) {
    return field;
}

// Stops at the first faulty character, so later faults go unreported. A field without character
// segments is valid.
bool CursivePrivate::validate(const InkField& field) {
    for (const Segment& character : field.segments(Candidate::Char)) {
        if (const char* fault = faultOf(character.items())) {
            setError(InputMethod::Error::MalformedInput, fault);
            return false;
        }
    }
    return true;
}

// Averages only the words whose midline shift is known: shifts of 10, undefined and 14 give 24 / 2
// = 12. With none known the result is 0, which also avoids a division by zero.
float CursivePrivate::spaceWidthFromWords(const nivu::List<Segment>& words) const {
    float sum = 0;
    int count = 0;
    for (const Segment& word : words) {
        if (word.midlineShift() == Segment::midlineShiftUndefined)
            continue;
        sum += word.midlineShift();
        ++count;
    }
    return count == 0 ? 0 : sum / static_cast<float>(count);
}

}  // namespace kx
