/*
 * Recognizes handwriting in an ink field with the engine's text recognizer, and can tag lines and
 * erasures with a separate tagger. Setters fill mConfig, init creates and configures the engine
 * objects from it, and resources are attached after that, since attaching needs the recognizer.
 * The characters to disable are read while an alphabet is attached, so they must be set before.
 * recognize and tag share one input object and one cancel flag: they build the input, run the
 * engine, read the result unless canceled, and clear up. During a run the engine calls back with
 * its progress, which is where a cancel request takes hold.
 */
#include "hwr/trvse/trvserecognizer.h"

#include <algorithm>
#include <array>
#include <iostream>
#include <unordered_map>

#include "core/logname.h"
#include "core/portable.h"
#include "hwr/factory.h"
#include "hwr/trvse/engineworker.h"
#include "hwr/trvse/trvseengine.h"
#include "ink/inkdump.h"
#include "ink/tree/spelling.h"

namespace kx {
namespace {

using nivu::Log;
namespace property = engineapi::property;

/// Progress below which a reading that is no gesture shows as such.
constexpr float gestureProgress = 0.07f;

bool containsOneOf(const nivu::String& text, std::initializer_list<const char*> names) {
    return std::ranges::any_of(names, [&](const char* name) { return text.contains(name); });
}

/// Alphabets in whose writing these signs are mere noise.
bool isWithoutBars(const nivu::String& knowledge) {
    return containsOneOf(knowledge, {"ar-ak-cur", "ur_PK-ak-cur", "fa_IR-ak-cur"});
}

// The names are looked for anywhere in the resource's name, so a longer name that contains one
// counts too, while an empty name matches none.
bool isEastAsian(const nivu::String& knowledge) {
    return containsOneOf(
        knowledge,
        {"ja_JP_jisx0208-ak", "ja_JP_jisx0213-ak", "ko_KR_johab-ak-cur", "ko_KR_wansung-ak",
         "zh_CN_gb18030-ak", "zh_HK_gb18030_hkscs-ak-cur", "zh_TW_gb18030-ak-cur",
         "zh_TW_big5-ak-cur", "ja_JP-ak", "ko_KR-ak", "zh_CN-ak", "zh_HK-ak", "zh_TW-ak"});
}

nivu::String resourceName(_kxReference* engine, _kxReference* resource) {
    return engineapi::readText(
        [&](_kxString* name) {
            return kxGetProperty(engine, resource, property::resourceName, name, sizeof *name);
        },
        -1);
}

/// Whether the alphabet may lack the character. Punctuation is never missing, it only looks other.
bool canBeAlien(const nivu::String& label) {
    // Only the first character is tested for punctuation, also in its alternate-sized form, so
    // that a sign passes if either form is Latin punctuation. An empty label and a lone
    // replacement character are not alien either.
    const nivu::Char first = label.firstChar();
    return !label.isEmpty() && !label.isUnicodeChar(nivu::Char::replacementChar_unicode) &&
           !first.isLatinPunctuation() && !first.toAlternateSized().isLatinPunctuation();
}

/// Asks the engine which labels an alphabet lacks, and about each single character only once.
class AlienLabels {
public:
    AlienLabels(_kxReference* engine, _kxReference* knowledge)
        : engine(engine), knowledge(knowledge) {}

    // Only the answer -1 makes a label alien. The engine is not asked at all about labels that
    // canBeAlien rules out.
    bool has(const nivu::String& label) const {
        const _kxString text = engineapi::argument(label);
        return canBeAlien(label) &&
               engineapi::call<&engineapi::AlphabetKnowledgeInterface::canProduce>(
                   engine, knowledge, nullptr, &text) == -1;
    }

    /// False when the word's label shows that none of its characters is alien.
    bool mayBeIn(const Candidate& word) {
        // The label cannot speak for such a word's characters, so the caller has to check them one
        // by one.
        if (!isSpelledByItsParts(word))
            return true;
        const std::string& bytes = word.label().string();
        // The byte is unsigned because it serves as an index; as a signed char, bytes from 128 up
        // could be negative.
        const auto isKnownAscii = [this](unsigned char byte) { return writableBytes[byte]; };
        // Bytes are tried first as they need neither decoding nor a lookup. The first "cat" asks
        // the engine about c, a and t; if all can be written, a later "act" is settled by the byte
        // table alone.
        return !std::ranges::all_of(bytes, isKnownAscii) &&
               std::ranges::any_of(word.label().characters(),
                                   [this](nivu::Char character) { return lacks(character); });
    }

private:
    bool lacks(nivu::Char character) {
        // Inserts false for a character not seen before, which the engine's answer then replaces.
        // For a known one the stored answer stays.
        const auto [answer, isNew] = answers.try_emplace(character.packed());
        if (isNew)
            answer->second = has(character);
        // Only characters of one byte enter the table, so a byte of a longer character stays false
        // there and sends the word on to the decoded check.
        if (character.byteCount() == 1)
            writableBytes[character.packed() & 0xFF] = !answer->second;
        return answer->second;
    }

    // Neither pointer is released here; both must stay valid for as long as labels are asked
    // about.
    _kxReference* const engine;
    _kxReference* const knowledge;
    std::unordered_map<std::uint32_t, bool> answers;
    std::array<bool, 256> writableBytes{};  ///< of the answers, those that take no decoding
};

/// Lists the tags that have a name.
void logTags(const nivu::List<Recognizer::HwrTagName>& tags, const nivu::List<InkRange>& ranges) {
    // Tag and range with the same index belong together, so both lists must have the same length.
    InkDebug(Log::Engines) << (tags.isEmpty() ? "empty tag list returned" : "tag list (extract) :");
    for (int i = 0; i < tags.size(); ++i) {
        if (tags[i] == Recognizer::TextLine)
            InkDebug(Log::Engines) << "  TextLine" << ranges[i];
        else if (tags[i] == Recognizer::ErasedText)
            InkDebug(Log::Engines) << "  ErasedText" << ranges[i];
        else if (tags[i] == Recognizer::Erasure)
            InkDebug(Log::Engines) << "  Erasure" << ranges[i];
    }
}

}  // namespace

void TRVSERecognizer::Config::setCandidateListSize(Candidate::Type type, unsigned int size) {
    // The type is the index into the array, so other types are ignored instead of writing outside
    // it.
    if (type >= Candidate::Sentence && type <= Candidate::Char)
        candidateListSizes[type] = size;
}

// Says how far down the result goes: 0 for none, 1 to words, 2 to characters. Sizes of 1 for
// sentences, 5 for words and 0 for characters give 1. Characters without words or sentences give
// 0.
int TRVSERecognizer::Config::recognitionResultDepth() const {
    if (!candidateListSizes[Candidate::Sentence] || !candidateListSizes[Candidate::Word])
        return 0;
    return candidateListSizes[Candidate::Char] ? 2 : 1;
}

TRVSERecognizer::TRVSERecognizer(nivu::TRVEngine* engine) : mEngine(engine) {}

TRVSERecognizer::~TRVSERecognizer() {
    // Runs while the engine objects still exist, as members are destroyed only after this body.
    // The qualified name makes plain that no override in a derived class is called.
    TRVSERecognizer::detachResources();
}

// Returns false at the first object that cannot be made. Tagger and predictor are made only if
// their settings are on by now; turning on tagging later has no effect until init runs again.
bool TRVSERecognizer::init() {
    InkDebug(Log::Engines) << *this << "initializing";
    const auto create = [this](engineapi::Object& object, int32_t type, const char* failure) {
        object = engineapi::Object(handle(), kxCreateObject(handle(), type));
        if (!object && failure)
            InkDebug(Log::Engines) << *this << failure << mEngine->errorString();
        return static_cast<bool>(object);
    };
    // The engine is checked first, because a failed creation asks it for the error text.
    if (!mEngine || !create(mRecognizer, engineapi::type::textRecognizer, "initializing error "))
        return false;
    // Has to come before configurePredictor, which halves the word list size that is doubled here.
    configureRecognizer();
    if (mConfig.taggingEnabled) {
        if (!create(mTagger, engineapi::type::textTagger, "Tagger error "))
            return false;
        configureTagsSensitivity();
    }
    if (!create(mInput, engineapi::type::textInput, nullptr))
        return false;
    // 0 means that no resolution was chosen, and the engine's own setting stays.
    if (mConfig.coordinateResolution != 0) {
        engineapi::call<&engineapi::TextInputInterface::setCoordinateResolution>(
            handle(), mInput.get(), mConfig.coordinateResolution);
        InkDebug(Log::Engines) << *this << "coordinate resolution set to"
                               << mConfig.coordinateResolution << mEngine->errorString();
    }
    if (!mConfig.prefixReco)
        return true;
    if (!create(mPredictor, engineapi::type::prefixPredictor, "error creation on predictor "))
        return false;
    configurePredictor();
    return true;
}

void TRVSERecognizer::attachResource(nivu::TRVResource* resource) {
    // Resources offered before init are ignored, since there is nothing to attach them to.
    if (!mRecognizer || !resource)
        return;
    // Recursive: attaching an alphabet may attach the characters disabled for it.
    const std::lock_guard lock(engineFactory.resourcesMutex());
    const nivu::String name = resourceName(handle(), resource->object);
    attachCounted(handle(), mRecognizer.get(), resource);
    {
        InkDebug record(Log::Engines);
        record << *this << "resource attached";
        if (!name.isEmpty())
            record << name << "from";
        record << resource->path << mEngine->errorString();
    }
    mConfig.attachedResources.append(resource);
    // The kind of alphabet decides the mode and replaces what setMode chose. A plain alphabet
    // knowledge keeps the mode but is otherwise treated like the others.
    switch (kxGetType(handle(), resource->object)) {
        case engineapi::type::alphabetKnowledge:
            break;
        case engineapi::type::cursiveAlphabetKnowledge:
            mConfig.mode = Cursive;
            break;
        case engineapi::type::cursiveAlphabetKnowledge2:
            mConfig.mode = Cursive2;
            break;
        case engineapi::type::isolatedAlphabetKnowledge:
            mConfig.mode = Isolated;
            break;
        // Other resources need nothing more. The subset built for disabled characters must end up
        // here too: taken for an alphabet, it would have another subset built, without end.
        default:
            return;
    }
    useAlphabetKnowledge(resource, name);
}

void TRVSERecognizer::detachResources() {
    if (!mEngine)
        return;
    for (const nivu::TRVResource* resource : mConfig.attachedResources) {
        if (!resource->object)
            nivu::reportAssertion("src/hwr/trvse/trvserecognizer", 371);
    }
    // The tagger keeps its own list because it gets only the alphabets, while the recognizer's
    // list holds everything attached, subsets included.
    detachAll(*this, *mEngine, mRecognizer.get(), mConfig.attachedResources, "resource detached");
    detachAll(*this, *mEngine, mTagger.get(), mTaggerResources, "(tagger) resource detached");
    // The pointer is not owned, and autoTagAlien would otherwise go on asking a resource that is
    // no longer attached.
    mAlphabetKnowledge = nullptr;
}

// Appends to both lists and leaves them as they are when canceled. Does nothing unless tagging was
// enabled before init.
void TRVSERecognizer::tag(const InkField& field, nivu::List<HwrTagName>& tags,
                          nivu::List<InkRange>& ranges) {
    if (!mTagger || !mInput)
        return;
    RunTimes times;
    mCancelRequested = false;
    buildInput(field, true);
    times.endPhase();
    taggerRun();
    times.endPhase();
    // Marks where the new tags begin, so that the log below leaves out those the caller already
    // had.
    const int known = tags.size();
    if (!mCancelRequested)
        buildTags(tags, ranges);
    times.endPhase();
    clear();
    times.log(*this, "tagging", mRunCount, false);
    if (Log::isActive(Log::Engines))
        logTags(tags.mid(known), ranges.mid(known));
}

// Gives an empty field when init has not succeeded, when canceled, or when the engine has no
// result to build from.
InkField TRVSERecognizer::recognize(const InkField& field) {
    if (!mRecognizer || !mInput)
        return InkField();
    mCancelRequested = false;
    RunTimes times;
    InkDebug(Log::Engines) << *this << "updating :" << field;
    buildInput(field, false);
    times.endPhase();
    recognizerRun();
    times.endPhase();
    InkField result;
    if (!mCancelRequested && canBuildField())
        result = buildField(field.inkLayout());
    else
        InkDebug(Log::Engines) << *this << "empty recognition result returned";
    times.endPhase();
    times.logRecognition(*this, mRunCount, id == oracleId, result);
    // Raised only after the log, so that the serialized input and the log entry of one recognition
    // carry the same number.
    ++mRunCount;
    // Comes after buildField, which still needs the engine's result.
    clear();
    return result;
}

// Only leaves a request. The progress functions look at it during the run, and recognize and tag
// again before they read a result. The next call to either resets it.
bool TRVSERecognizer::cancel() {
    InkDebug(Log::Engines) << *this << "cancel request";
    mCancelRequested = true;
    return true;
}

// A negative value leaves the engine's default. The value is read by init.
void TRVSERecognizer::setSpeedQualityCompromise(int compromise) {
    mConfig.speedQualityCompromise = compromise;
}

void TRVSERecognizer::setCandidateListSize(Candidate::Type type, unsigned int size) {
    mConfig.setCandidateListSize(type, size);
}

void TRVSERecognizer::setModifier(Modifiers modifier, bool on) {
    if (on)
        mConfig.modifiers.add(modifier);
    else
        mConfig.modifiers.remove(modifier);
}

// Holds until an alphabet is attached whose type sets a mode of its own.
void TRVSERecognizer::setMode(Mode mode) {
    mConfig.mode = mode;
}

void TRVSERecognizer::setAbortIfNotGesture(bool abort) {
    mConfig.abortIfNotGesture = abort;
}

// Keeps a list without duplicates that is used when an alphabet is attached. A change made
// afterwards does not reach that alphabet.
void TRVSERecognizer::setCharactersEnabled(const nivu::String& characters, bool enabled) {
    for (const nivu::Char character : characters.characters()) {
        if (enabled)
            mConfig.disabledCharacters.remove(character);
        else if (!mConfig.disabledCharacters.contains(nivu::String(character)))
            mConfig.disabledCharacters.append(character);
    }
}

// Gestures are characters to the engine, so they share the list of disabled characters and its
// rule that changes come before the alphabet.
void TRVSERecognizer::setSpecialCharactersEnabled(bool enabled) {
    for (const nivu::Char gesture :
         {nivu::Char::gestureLeft, nivu::Char::gestureRight, nivu::Char::gestureDownThenLeft,
          nivu::Char::gestureDownThenRight})
        setCharactersEnabled(gesture, enabled);
}

void TRVSERecognizer::setCircledCharactersEnabled(bool enabled) {
    setCharactersEnabled(nivu::Char::openSurrounding, enabled);
    setCharactersEnabled(nivu::Char::closeSurrounding, enabled);
    mConfig.circledCharactersEnabled = enabled;
}

void TRVSERecognizer::setStrictAlienCharactersEnabled(bool enabled) {
    mConfig.strictAlienCharactersEnabled = enabled;
}

void TRVSERecognizer::setTaggingEnabled(bool enabled) {
    mConfig.taggingEnabled = enabled;
}

// Both are read anew at each progress report, so the user pointer must stay valid during a
// recognition. Tagging does not call the callback.
void TRVSERecognizer::setProgressCallback(ProgressCallback callback, void* user) {
    mConfig.progressCallback = callback;
    mConfig.progressUserData = user;
}

void TRVSERecognizer::setCoordinateResolution(float resolution) {
    mConfig.coordinateResolution = resolution;
}

// Must be set before init, which makes the predictor and enlarges the word list for it.
void TRVSERecognizer::prefixReco(bool enabled) {
    mConfig.prefixReco = enabled;
}

// Returns a copy in which the ink of characters that the alphabet lacks is tagged as alien.
// Without an alphabet the field comes back unchanged.
InkField TRVSERecognizer::autoTagAlien(const InkField& field) {
    const nivu::TRVResource* const knowledge = getAlphabetKnowledge();
    if (!knowledge)
        return field;
    // Starts from the ink already tagged, so that earlier tags are kept.
    InkRange alien = field.tagRange(InkTag::Alien);
    // Shared by all words of the field, so that a character's answer found for one word serves the
    // next.
    AlienLabels labels(handle(), knowledge->object);
    for (const Segment& word : field.segments(Candidate::Word)) {
        if (!labels.mayBeIn(word.selectedCandidate()))
            continue;
        for (const Segment& character : word.selectedCandidate().segments()) {
            if (!labels.has(character.selectedCandidate().label()))
                continue;
            InkDebug(Log::Engines) << "### Adding alien range of charseg" << character;
            alien.append(character.inkRange());
        }
    }
    InkField tagged = field;
    tagged.setTag(InkTag(InkTag::Alien, alien));
    return tagged;
}

Recognizer::Mode TRVSERecognizer::getMode() const {
    return mConfig.mode;
}

nivu::TRVResource* TRVSERecognizer::getAlphabetKnowledge() const {
    return mAlphabetKnowledge;
}

nivu::TRVResource* TRVSERecognizer::getGrammar() const {
    // A grammar can be attached like other resources, but is not told apart from them.
    return nullptr;
}

std::ostream& operator<<(std::ostream& stream, const TRVSERecognizer& recognizer) {
    return stream << nivu::logName("Recognizer", recognizer.id);
}

_kxReference* TRVSERecognizer::handle() const {
    return mEngine ? mEngine->handle() : nullptr;
}

// The size passed on is that of Value, so the argument must have exactly the type that the
// property expects: true sends one byte, 1.0f sends four.
template <class Value>
void TRVSERecognizer::setProperty(int32_t property, Value value, const char* logText) {
    kxSetProperty(handle(), mRecognizer.get(), property, &value, sizeof value);
    InkDebug(Log::Engines) << *this << logText << value << mEngine->errorString();
}

void TRVSERecognizer::configureRecognizer() {
    if (mConfig.speedQualityCompromise < 0) {
        InkDebug(Log::Engines) << *this << "using default speed/quality compromise";
    } else {
        // The property takes a single byte, so the setting has to lie within 0 to 255.
        const auto compromise = static_cast<uint8_t>(mConfig.speedQualityCompromise);
        kxSetProperty(handle(), mRecognizer.get(), property::speedQualityCompromise, &compromise,
                      sizeof compromise);
        InkDebug(Log::Engines) << *this << "speed/quality set to" << int{compromise}
                               << mEngine->errorString();
    }
    if (mConfig.prefixReco)  // the predictor's words join the list
        mConfig.setCandidateListSize(Candidate::Word,
                                     2 * mConfig.candidateListSizes[Candidate::Word]);
    const auto& sizes = mConfig.candidateListSizes;
    setProperty(property::characterListSize, sizes[Candidate::Char],
                "candidate char list size set to");
    setProperty(property::wordListSize, sizes[Candidate::Word], "candidate word list size set to");
    setProperty(property::textListSize, sizes[Candidate::Sentence],
                "candidate text list size set to");
    setProperty(property::forceLineBreaks, true, "force add line breaks set to");
    setProperty(property::smartGuideLines, true, "smart guide lines management set to");
    setProperty(property::noHyphenatedBreaks, true, "disabled hyphenated break");
    setProperty(property::noInterleavedCharacters, true, "disabled interleaving non-obs char");
}

void TRVSERecognizer::configureTagsSensitivity() {
    for (int32_t kind = 1; kind <= 11; ++kind)
        engineapi::call<&engineapi::TextTaggerInterface::setSensitivity>(handle(), mTagger.get(),
                                                                         kind, 0.0f);
}

void TRVSERecognizer::configurePredictor() {
    // Undoes the doubling in configureRecognizer: a list size of 10 became 20 there, and the
    // predictor gets 10 of it.
    const uint32_t listSize = mConfig.candidateListSizes[Candidate::Word] / 2;
    const uint32_t completionLength = 0;
    kxSetProperty(handle(), mPredictor.get(), property::predictorWordListSize, &listSize,
                  sizeof listSize);
    kxSetProperty(handle(), mPredictor.get(), property::predictorCompletionLength,
                  &completionLength, sizeof completionLength);
    // The predictor is attached like a resource but not entered in attachedResources, the list
    // from which detachResources works.
    engineapi::call<&engineapi::AttachmentInterface::attach>(handle(), mRecognizer.get(),
                                                             mPredictor.get());
}

void TRVSERecognizer::useAlphabetKnowledge(nivu::TRVResource* resource, const nivu::String& name) {
    // With several alphabets, the one attached last is used for finding alien characters.
    mAlphabetKnowledge = resource;
    if (mTagger) {
        attachCounted(handle(), mTagger.get(), resource);
        mTaggerResources.append(resource);
        InkDebug(Log::Engines) << *this << "(tagger) resource attached" << name
                               << mEngine->errorString();
    }
    const bool isOracle = id == oracleId;
    // Must come before disableCharacters, so that these signs are in the subset built for this
    // alphabet.
    if (!isOracle && isWithoutBars(name))
        setCharactersEnabled("|{}", false);
    disableCharacters(mConfig.disabledCharacters);
    if (!isOracle && isEastAsian(name))
        setProperty(property::symbolWeight, 1.0f, "set symbol occurrence weight");
    // The mode may come from the alphabet's type or, with a plain alphabet, from setMode.
    if (mConfig.mode == Isolated)
        setProperty(property::partialResult, true, "enable partial result");
}

void TRVSERecognizer::disableCharacters(const nivu::String& characters) {
    // Goes back into attachResource, whose lock this thread already holds; that is why the mutex
    // has to be recursive. An empty list attaches nothing.
    if (!characters.isEmpty())
        attachResource(mEngine->buildSubsetKnowledgeResource(
            "Built SK - Disabled Characters & Gestures", characters));
}

void TRVSERecognizer::recognizerRun() {
    if (!(id == oracleId) && serializeInput(handle(), mInput.get(), mRunCount))
        InkDebug(Log::Engines) << *this << "Input serialized as number" << mRunCount;
    // The source is set anew for each run, after buildInput has filled the input.
    engineapi::call<&engineapi::SourceInterface::setSource>(handle(), mRecognizer.get(),
                                                            mInput.get());
    run(mRecognizer.get(), notifyRecognizerProgressFunc, "run;;");
}

void TRVSERecognizer::taggerRun() {
    engineapi::call<&engineapi::SourceInterface::setSource>(handle(), mTagger.get(), mInput.get());
    InkDebug(Log::Engines) << *this << "(tagger) setSource" << mEngine->errorString();
    run(mTagger.get(), notifyTaggerProgressFunc, "(tagger) run;;");
}

void TRVSERecognizer::run(_kxReference* target, kxProgressCallback* progress, const char* logText) {
    const nivu::TimeStamp start;
    // The progress functions cast the user pointer back to TRVSERecognizer, so it must be passed
    // as exactly that type. The outcome of the run is not returned; an error shows in the log.
    engineapi::call<&engineapi::RunInterface::run>(handle(), target, progress, this);
    InkDebug(Log::Runs) << *this << logText << start.elapsed() << ";ms" << mEngine->errorString();
}

bool TRVSERecognizer::notifyRecognizerProgressFunc(uint32_t done, uint32_t total, void* user) {
    const auto& recognizer = *static_cast<const TRVSERecognizer*>(user);
    const Config& config = recognizer.mConfig;
    // With 5 of 100 done the share is 0.05, below 0.07, and the run ends; with 10 of 100 it goes
    // on. A report of 0 is left out, as it would always be below the limit.
    const bool isNoGesture = config.abortIfNotGesture && done != 0 &&
                             static_cast<float>(done) / static_cast<float>(total) < gestureProgress;
    if (isNoGesture)
        InkDebug(Log::Engines) << recognizer << "not a gesture : early abortion";
    // The caller's callback comes first, so that it also gets the report on which the run is given
    // up.
    return passProgress(done, total, config.progressCallback, config.progressUserData,
                        recognizer.mCancelRequested) &&
           !isNoGesture;
}

bool TRVSERecognizer::notifyTaggerProgressFunc(uint32_t, uint32_t, void* user) {
    // True lets the engine go on, and false ends the run.
    return !static_cast<const TRVSERecognizer*>(user)->mCancelRequested;
}

TRVSEHandwritingRecognizer::TRVSEHandwritingRecognizer(TRVSEEngine* engine)
    : TRVSERecognizer(engine) {
    const auto handle = engine ? engine->handle() : nullptr;
    // Only prints a message; the recognizer is still constructed, even without an engine.
    if (!engineapi::has<engineapi::AlphabetKnowledgeInterface>(handle))
        std::cout << "The lib KelantorText is not linked !!" << std::endl;
    checkGeometryModule(handle);
}

std::unique_ptr<HandwritingRecognizer> TRVSEEngine::createHandwritingRecognizer() {
    // The caller owns the recognizer and still has to call init. It keeps a plain pointer to this
    // engine, which must therefore outlive it.
    return std::make_unique<TRVSEHandwritingRecognizer>(this);
}

}  // namespace kx
