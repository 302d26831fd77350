#include "im/cursive/cursiveprivate.h"

#include "hwr/factory.h"
#include "im/cursive/cursiveoracle.h"
#include "im/cursive/cursiverecognizer.h"
#include "im/text/characterfault.h"

namespace kx {

namespace {

/// What keeps the field from being written in; null when nothing does.
const char* faultOf(const InkField& field) {
    if (const char* fault = wordFault(field))
        return fault;
    for (const Segment& character : field.segments(Candidate::Char))
        if (const char* fault = characterFault(character))
            return fault;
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
    if (configurationFailed())
        return;
    recognizer = std::make_unique<CursiveRecognizer>(name, &config, this);
    if (!recognizer->init())
        return;
    // Only now, so that what the last configuration had loaded is not loaded again.
    engineFactory.releaseUnusedResources();
    completeConfiguration(std::make_unique<CursiveOracle>(&config, this));
}

InkField CursivePrivate::defaultOverwriteGesture(const InkField& field, const InkRange& range) {
    // Typeset letters are not read again, so that a space put among them would stay.
    return defaultEraseGesture(field, range, !range.is(InkItem::CharBox));
}

bool CursivePrivate::validate(const InkField& field) {
    const char* fault = faultOf(field);
    if (fault)
        setError(InputMethod::Error::MalformedInput, fault);
    return !fault;
}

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
