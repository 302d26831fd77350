/*
 * Sets up the recognizer and the oracle for writing in boxes, and turns away fields that do not
 * fit it. setConfig() lets the base class take the configuration first and makes new parts only if
 * that did not fail. validate() stops at the first fault and reports it as MalformedInput.
 */
#include "im/isolated/isolatedprivate.h"

#include "hwr/factory.h"
#include "im/isolated/isolatedoracle.h"
#include "im/isolated/isolatedrecognizer.h"
#include "im/text/characterfault.h"

namespace kx {

namespace {

/// What keeps the field from being written in; null when nothing does.
const char* faultOf(const InkField& field) {
    if (!field.inkLayout().modifiers().has(InkLayout::Iso))
        return "IsolatedOutput modifier flag is not set in the field's inkLayout";
    if (const char* fault = wordFault(field))
        return fault;
    const nivu::List<Segment> characters = field.segments(Candidate::Char);
    for (const Segment& character : characters) {
        if (const char* fault = characterFault(character))
            return fault;
        if (characters.size() > 1 && !character.inkRange().has(InkItem::GuideBox))
            return "Found a character segment without guide box item";
    }
    return nullptr;
}

}  // namespace

IsolatedPrivate::IsolatedPrivate(const nivu::String& name, InputMethod* inputMethod)
    : InputMethodPrivate(name, inputMethod) {}

IsolatedPrivate::~IsolatedPrivate() {
    // Called here, before the base class is destroyed, because the recognizer and the oracle were
    // given pointers to the configuration and to this object.
    deleteComponents();
}

void IsolatedPrivate::setConfig(const InputMethodConfig& newConfig) {
    InputMethodPrivate::setConfig(newConfig);
    engineFactory.releaseUnusedResources();
    if (configurationFailed())
        return;
    recognizer = std::make_unique<IsolatedRecognizer>(name, &config, this);
    // The recognizer is initialised before the configuration is completed with the oracle.
    recognizer->init();
    completeConfiguration(std::make_unique<IsolatedOracle>(&config, this));
}

bool IsolatedPrivate::validate(const InkField& field) {
    const char* fault = faultOf(field);
    if (fault)
        setError(InputMethod::Error::MalformedInput, fault);
    return !fault;
}

}  // namespace kx
