/*
 * Attaches the engine's calculation reader when an engine is joined, and puts the state of the old
 * field onto each new reading.
 */
#include "im/calc/calcrecognizer.h"

#include "hwr/factory.h"

namespace kx {

CalcRecognizer::CalcRecognizer(const nivu::String& name, const InputMethodConfig* config,
                               InputMethodRecognizerListener* listener)
    : InputMethodRecognizer(name, Calculator, config, listener) {
    if (joinedEngine)
        engineRecognizer = engineFactory.engine()->createCalcRecognizer();
}

InkField CalcRecognizer::merge(const InkField& given, const InkField& result) const {
    // An empty reading changes nothing: the given field comes back with its old tree.
    if (result.isEmpty())
        return given;
    InkField merged = result;
    for (const InkTag& tag : given.tags())
        merged = merged.taggedWith(tag);
    merged.setPendingStrokes(given.pendingStrokes());
    return merged;
}

nivu::TRVResource* CalcRecognizer::getGrammar() const {
    return engineRecognizer ? engineRecognizer->getGrammar() : nullptr;
}

}  // namespace kx
