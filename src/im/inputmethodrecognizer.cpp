/*
 * Binds an engine recogniser to the configuration of an input method and turns a failed setup into
 * an error code for the listener. Construction joins the shared engine, but `engineRecognizer`
 * stays null until a derived class makes it, so `init` has to come after that. `init` applies the
 * settings, starts the engine recogniser, attaches the resources and then the lexicon, and stops
 * at the first error it can report. The other calls pass straight through, and give an empty field
 * or null without an engine recogniser.
 */
#include "im/inputmethodrecognizer.h"

#include "core/logname.h"
#include "hwr/factory.h"

namespace kx {

namespace {

bool languageIs(const InputMethodConfig& config, const char* language) {
    return config.locale().mid(0, 2) == language;
}

}  // namespace

InputMethodRecognizer::InputMethodRecognizer(const nivu::String& name, Mode mode,
                                             const InputMethodConfig* config,
                                             InputMethodRecognizerListener* listener)
    : name(name),
      mode(mode),
      config(config),
      listener(listener),
      joinedEngine(engineFactory.createEngine()) {}

InputMethodRecognizer::~InputMethodRecognizer() {
    // Members are destroyed only after this body has run, so without the explicit reset the engine
    // would be released first.
    engineRecognizer.reset();  // before its engine
    // An object whose `createEngine` failed never joined, so it has nothing to release.
    if (joinedEngine)
        engineFactory.releaseEngine();
}

bool InputMethodRecognizer::init() {
    nivu::String detail;
    const InputMethod::Error error = configure(detail);
    listener->recognizerConfigured(this, error, detail);
    return error == InputMethod::Error::None;
}

InkField InputMethodRecognizer::recognize(const InkField& field) {
    return engineRecognizer ? engineRecognizer->recognize(field) : InkField();
}

InkField InputMethodRecognizer::autoTagAlien(const InkField& field) {
    return engineRecognizer ? engineRecognizer->autoTagAlien(field) : InkField();
}

void InputMethodRecognizer::cancel() {
    if (engineRecognizer)
        engineRecognizer->cancel();
}

nivu::TRVResource* InputMethodRecognizer::getAk() const {
    return engineRecognizer ? engineRecognizer->getAlphabetKnowledge() : nullptr;
}

void InputMethodRecognizer::progressCallback(int done, int total, void* data) {
    // The listener travels as `void*`, so the cast holds only for a pointer registered as exactly
    // `InputMethodRecognizerListener*`, as `configure` does.
    if (data)
        static_cast<InputMethodRecognizerListener*>(data)->recognizerProgress(done, total);
}

InputMethod::Error InputMethodRecognizer::configure(nivu::String& detail) {
    if (!engineRecognizer)
        return InputMethod::Error::ThreadNotStarted;
    applySettings();
    if (!engineRecognizer->init())
        return InputMethod::Error::EngineNotInitialized;
    for (const nivu::String& path : config->resources()) {
        const InputMethod::Error error = attachResource(path);
        if (error != InputMethod::Error::None) {
            detail = path;
            return error;
        }
    }
    // Any of the resources may bring the alphabet knowledge, so its absence is certain only after
    // the loop.
    if (!engineRecognizer->getAlphabetKnowledge())
        return InputMethod::Error::MissingAlphabetKnowledge;
    // A lexicon that can't be built doesn't change the outcome: `attachLexicon` returns nothing,
    // and setup still succeeds.
    attachLexicon();
    engineRecognizer->setProgressCallback(progressCallback, listener);
    return InputMethod::Error::None;
}

void InputMethodRecognizer::applySettings() {
    engineRecognizer->setId(name);
    engineRecognizer->setSpeedQualityCompromise(config->speedQualityCompromise());
    for (Candidate::Type type : {Candidate::Sentence, Candidate::Word, Candidate::Char})
        engineRecognizer->setCandidateListSize(type, config->candidateListSize(type));
    // Without the option the modifier is left untouched; with it, Chinese turns it on and another
    // language turns it off explicitly.
    if (config->chineseCharsAsWords())
        engineRecognizer->setModifier(Recognizer::ChineseCharactersAsWords,
                                      languageIs(*config, "zh"));
    engineRecognizer->setSpecialCharactersEnabled(false);
    engineRecognizer->setCircledCharactersEnabled(!languageIs(*config, "hi"));
    engineRecognizer->setStrictAlienCharactersEnabled(config->strictAlienCharacters());
    engineRecognizer->setCoordinateResolution(config->coordinateResolution());
    engineRecognizer->prefixReco(config->isPrefixRecognition());
}

bool InputMethodRecognizer::loadAndAttach(const nivu::String& path) {
    const std::lock_guard<std::recursive_mutex> lock(engineFactory.resourcesMutex());
    nivu::TRVResource* resource = engineFactory.engine()->loadResourceFromFile(path);
    if (resource)
        engineRecognizer->attachResource(resource);
    return resource != nullptr;
}

InputMethod::Error InputMethodRecognizer::attachResource(const nivu::String& path) {
    if (!loadAndAttach(path))
        return InputMethod::Error::ResourceNotLoaded;
    // The mode is checked after each resource, so `detail` names the one after which it didn't
    // suit. The mode therefore has to suit from the first resource on.
    return suits(engineRecognizer->getMode()) ? InputMethod::Error::None
                                              : InputMethod::Error::UnsuitableAlphabetKnowledge;
}

void InputMethodRecognizer::attachLexicon() {
    if (config->supplementaryLexicon().isEmpty())
        return;
    const std::lock_guard<std::recursive_mutex> lock(engineFactory.resourcesMutex());
    nivu::TRVResource* lexicon =
        engineFactory.engine()->buildLexiconResource(config->supplementaryLexicon());
    if (lexicon)
        engineRecognizer->attachResource(lexicon);
}

bool InputMethodRecognizer::suits(Recognizer::Mode engineMode) const {
    // The modes are single bits, so a combination such as Cursive | Isolated = 3 matches no case
    // and accepts whatever mode the engine has.
    switch (mode) {
        case Cursive:
            return engineMode == Recognizer::Cursive || engineMode == Recognizer::Cursive2;
        case Isolated:
            return engineMode == Recognizer::Isolated;
        case Calculator:
            return engineMode == Recognizer::Equation;
    }
    return true;
}

std::ostream& operator<<(std::ostream& stream, const InputMethodRecognizer& recognizer) {
    return stream << nivu::logName("InputMethodReco", recognizer.id());
}

}  // namespace kx
