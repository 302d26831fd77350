/*
 * Sets up the reader and the oracle of the calculator, and answers erase and overwrite gestures
 * with a field rebuilt from the symbols they leave untouched. The recogniser must initialise
 * before the oracle is made, since the oracle gets its grammar from it.
 */
#include "im/calc/calcprivate.h"

#include "im/calc/calcoracle.h"
#include "im/calc/calcrecognizer.h"
#include "im/calc/calcunknown.h"

namespace kx {

CalcPrivate::CalcPrivate(const nivu::String& name, InputMethod* inputMethod)
    : InputMethodPrivate(name, inputMethod) {
    using enum InputMethod::Gesture;
    // They edit nothing here, and would use up a minus, a fraction bar or a bracket.
    disableGestures(nivu::Flags(Space) | Backspace | Insert | Join);
}

CalcPrivate::~CalcPrivate() {
    deleteComponents();
}

void CalcPrivate::setConfig(const InputMethodConfig& newConfig) {
    InputMethodPrivate::setConfig(newConfig);
    if (configurationFailed())
        return;
    auto newRecognizer = std::make_unique<CalcRecognizer>(name, &config, this);
    // Stays valid after the move below, which hands over the pointer and leaves the object where
    // it is.
    const CalcRecognizer& reader = *newRecognizer;
    recognizer = std::move(newRecognizer);
    if (!recognizer->init())
        return;
    auto newOracle = std::make_unique<CalcOracle>(&config, this);
    newOracle->setGrammar(reader.getGrammar());
    completeConfiguration(std::move(newOracle));
}

InkField CalcPrivate::defaultEraseGesture(const InkField& given, const InkRange& range, bool) {
    const InkField field = withUnknownsAskedAgain(given, range);
    // Signs, zeros and values that the solver added go too, even where the gesture misses them, as
    // they belong to the old answer.
    const InkRange removed = range.united(field.tagRange(InkTag::Transient));
    nivu::List<InkField> kept;
    for (const Segment& symbol : field.segments(Candidate::Terminal))
        if (!symbol.isEmpty() && !removed.intersects(symbol.inkRange()))
            kept.append(InkField::fromSegment(symbol));

    // Only the frozen tag is carried over. The active and error tags described the answer that has
    // just been removed.
    InkField result = InkField::grafted(kept, Candidate::Sentence)
                          .taggedWith(InkTag(InkTag::Frozen, field.tagRange(InkTag::Frozen)));
    InkLayout layout = field.inkLayout();
    // The flat row has lost its structure, so it must be read again. An empty field has nothing to
    // read.
    if (!result.isEmpty())
        layout.setModifiers(InkLayout::ForceReco);
    result.setInkLayout(layout);
    result.setPendingStrokes(field.pendingStrokes());
    return result;
}

InkField CalcPrivate::defaultOverwriteGesture(const InkField& field, const InkRange& range) {
    return defaultEraseGesture(field, range, true);
}

}  // namespace kx
