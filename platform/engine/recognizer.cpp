/*
 * Implements what recognisers share: reporting progress, holding attachments and a source, and
 * running. A run drops the old result and lets the derived class work between two reports; a
 * failure or a cancel drops whatever was made. Changing the source drops the result too. The
 * tables at the end offer these methods to callers by interface number.
 */
#include "recognizer.h"

#include <algorithm>

#include "module.h"
#include "resource.h"

namespace kelantor {

void Progress::report(uint32_t done) {
    constexpr uint32_t total = 100;
    // Without a callback the run simply goes on. A false return stops it by throwing, which
    // runReported catches to drop the result before it throws again.
    if (callback && !callback(done, total, user))
        throw Failure{error::canceled};
}

void AttachmentTarget::attach(Reference object) {
    auto& attached = objectOf<Object>(object);
    if (!isUseful(attached))
        throw Failure{error::invalidObject};
    // An attached lexicon must not change any more, and addWord refuses words only once the
    // lexicon is ready.
    if (const auto* lexicon = dynamic_cast<const Lexicon*>(&attached);
        lexicon && !lexicon->isReady())
        throw Failure{error::notCompiled};
    attachments.emplace_back(&attached);
}

void AttachmentTarget::detach(Reference object) {
    const auto& attached = objectOf<Object>(object);
    const auto place = std::find_if(attachments.begin(), attachments.end(),
                                    [&](const auto& each) { return each.get() == &attached; });
    if (place == attachments.end())
        throw Failure{error::noSuchElement};
    *place = nullptr;
    // Of three objects, detaching the second leaves a count of 3 and a null at index 1; detaching
    // the other two as well brings the count to 0.
    if (std::none_of(attachments.begin(), attachments.end(),
                     [](const auto& each) { return bool(each); }))
        attachments.clear();
}

Ref<Object> AttachmentTarget::attachment(int32_t index) const {
    if (index < 0 || index >= attachmentCount())
        throw Failure{error::indexOutOfBounds};
    return attachments[index];
}

void Recognizer::clearSource(const void*) {
    source = nullptr;
    forgetResult();
}

void Recognizer::setSource(Reference input) {
    auto& object = objectOf<Object>(input);
    // Checked before anything changes, so a refused object leaves the old source and its result in
    // place.
    if (!isSource(object))
        throw Failure{error::invalidObject};
    source = Ref<Object>(&object);
    forgetResult();
}

void Recognizer::run(kxProgressCallback* callback, void* user) {
    runReported(
        callback, user, [&] { forgetResult(); }, [&](Progress& progress) { recognize(progress); });
}

bool Iterator::next() {
    if (isAtEnd())
        throw Failure{error::indexOutOfBounds};
    ++index;
    return true;
}

size_t Iterator::current() const {
    if (isAtEnd())
        throw Failure{error::indexOutOfBounds};
    return index;
}

constexpr engineapi::AttachmentInterface attachmentInterface = {
    .attach = operation<&AttachmentTarget::attach>,
    .detach = operation<&AttachmentTarget::detach>,
    .count = operation<&AttachmentTarget::attachmentCount>,
    .at = operation<&AttachmentTarget::attachment>,
};

constexpr engineapi::SourceInterface sourceInterface = {
    .clearSource = operation<&Recognizer::clearSource>,
    .setSource = operation<&Recognizer::setSource>,
};

constexpr engineapi::RunInterface runInterface = {
    .run = operation<&Recognizer::run>,
};

constexpr InterfaceEntry interfaces[] = {
    interfaceOf<AttachmentTarget>(attachmentInterface),
    interfaceOf<Recognizer>(sourceInterface),
    interfaceOf<Recognizer>(runInterface),
};

extern const Module recognizerModule;
// No types, since both classes are abstract; other modules make the concrete ones.
const Module recognizerModule = {{}, interfaces};

}  // namespace kelantor
