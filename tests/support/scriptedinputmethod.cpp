#include "support/scriptedinputmethod.h"

#include <algorithm>
#include <thread>

#include "hwr/trvengine.h"
#include "im/inputmethodthread.h"
#include "im/pendingitems.h"

namespace support {

namespace {

const nivu::String unread(nivu::Char::replacementChar);

kx::Segment word(const kx::InkRange& ink, const nivu::String& label) {
    kx::Segment character = kx::Segment::fromLabel(label);
    character.setInkRange(ink);
    return character.promoted();
}

kx::InkField withWords(kx::InkField field, const nivu::List<kx::Segment>& words) {
    kx::Candidate sentence;
    sentence.setType(kx::Candidate::Sentence);
    for (const kx::Segment& word : words)
        sentence.append(word);
    field.setTopLevelSegment(kx::Segment::fromCandidate(sentence));
    return field;
}

class InputRecognizer : public kx::InputMethodRecognizer {
public:
    InputRecognizer(const Script& script, const nivu::String& name,
                    const kx::InputMethodConfig* config,
                    kx::InputMethodRecognizerListener* listener)
        : InputMethodRecognizer(name, Cursive, config, listener) {
        engineRecognizer = std::make_unique<ScriptedRecognizer>(script);
    }

    kx::InkField merge(const kx::InkField& given, const kx::InkField& result) const override {
        return result.isEmpty() ? given : result;
    }
};

}  // namespace

kx::InkField withWord(const kx::InkField& field, const kx::InkRange& ink,
                      const nivu::String& label) {
    nivu::List<kx::Segment> words = field.segments(kx::Candidate::Word);
    words.append(word(ink, label));
    return withWords(field, words);
}

kx::InkField ScriptedRecognizer::recognize(const kx::InkField& field) {
    cancelled = false;
    script.pause();
    for (int left = script.cancellations; left > 0; --left) {
        cancelled = false;
        while (!cancelled)
            std::this_thread::yield();
    }
    if (callback)
        callback(1, 1, user);
    if (cancelled)
        return kx::InkField();
    nivu::List<kx::Segment> words = field.segments(kx::Candidate::Word);
    for (kx::Segment& segment : words)
        if (segment.selectedCandidate().label() == unread)
            segment = word(segment.inkRange(), "x");
    return withWords(field, words);
}

kx::InkField ScriptedRecognizer::autoTagAlien(const kx::InkField& field) {
    script.pause();
    return field;
}

nivu::TRVResource* ScriptedRecognizer::getAlphabetKnowledge() const {
    static nivu::TRVResource alphabet;
    return &alphabet;
}

void ScriptedRecognizer::setProgressCallback(ProgressCallback newCallback, void* newUser) {
    callback = newCallback;
    user = newUser;
}

ScriptedOracle::ScriptedOracle(const Script& script, const kx::InputMethodConfig* config,
                               kx::EditListener* listener)
    : UnratedOracle(config, listener), script(script) {}

bool ScriptedOracle::init() {
    listener->oracleConfigured(this, kx::InputMethod::Error::None, nivu::String());
    return true;
}

void ScriptedOracle::processTagTask(const kx::InkField& field) {
    const nivu::List<kx::InkItem> pending = field.pendingStrokes();
    const nivu::List<kx::InkItem> markers = kx::flowMarkers(pending);
    for (const kx::InkItem& marker : markers)
        listener->oracleFlowSync(marker.flowMarker());
    tagged = field;
    tagged.setPendingStrokes(kx::itemsWithout(pending, markers));
    decide(false);
}

void ScriptedOracle::processResumeTask() {
    decide(true);
}

void ScriptedOracle::processDispatchTask(const nivu::List<kx::InkItem>& strokes) {
    script.pause();
    nivu::List<kx::InkItem> pending = outgoing.pendingStrokes();
    pending.extend(strokes);
    outgoing.setPendingStrokes(pending);
    if (decision.kind == Script::Decision::Erase)
        listener->oracleErase(outgoing, decision.erased);
    else
        listener->oracleAppend(outgoing);
}

void ScriptedOracle::notifyTagsOrDelay() {
    script.pause();
    if (decision.kind == Script::Decision::Wait)
        listener->oracleDelay(decision.delayMs);
    else
        listener->oracleTagsUpdate(tagged, outgoing.pendingStrokes().size(), decision.retagMs);
}

void ScriptedOracle::decide(bool resumed) {
    script.pause();
    decision = script.decide ? script.decide(tagged, resumed) : Script::Decision();
    outgoing = tagged;
    if (decision.kind == Script::Decision::Wait)
        return;
    const nivu::List<kx::InkItem> pending = tagged.pendingStrokes();
    const int taken = decision.strokes < 0 ? pending.size() : decision.strokes;
    outgoing.setPendingStrokes(pending.mid(taken));
    used = pending.mid(0, taken);
    if (decision.kind == Script::Decision::Erase)
        return;
    nivu::List<kx::Segment> words = tagged.segments(kx::Candidate::Word);
    for (const kx::InkItem& stroke : used)
        words.append(word(stroke, unread));
    outgoing = withWords(outgoing, words);
}

ScriptedDriver::ScriptedDriver(const Script& script, kx::InputMethod* inputMethod)
    : InputMethodPrivate("scripted", inputMethod), script(script) {}

ScriptedDriver::~ScriptedDriver() {
    deleteComponents();
}

void ScriptedDriver::setConfig(const kx::InputMethodConfig& newConfig) {
    InputMethodPrivate::setConfig(newConfig);
    if (configurationFailed())
        return;
    recognizer = std::make_unique<InputRecognizer>(script, name, &config, this);
    if (recognizer->init())
        completeConfiguration(std::make_unique<ScriptedOracle>(script, &config, this));
}

bool ScriptedDriver::validate(const kx::InkField& field) {
    if (field.selectedLabel() != "invalid")
        return true;
    setError(kx::InputMethod::Error::MalformedInput, "It says so");
    return false;
}

kx::InkField ScriptedDriver::defaultEraseGesture(const kx::InkField& field,
                                                 const kx::InkRange& range, bool) {
    script.pause();
    nivu::List<kx::Segment> kept;
    for (const kx::Segment& segment : field.segments(kx::Candidate::Word))
        if (!segment.inkRange().intersects(range))
            kept.append(segment);
    return withWords(field, kept);
}

std::vector<std::string> RecordingListener::calls() const {
    std::lock_guard<std::mutex> lock(mutex);
    return recorded;
}

int RecordingListener::count(const std::string& call) const {
    std::lock_guard<std::mutex> lock(mutex);
    return static_cast<int>(std::count(recorded.begin(), recorded.end(), call));
}

void RecordingListener::configured(kx::InputMethod*, kx::InputMethod::Error error) {
    record("configured " + std::to_string(static_cast<int>(error)));
}

void RecordingListener::spaceGesture(kx::InputMethod* inputMethod) {
    record("space");
    InputMethodListener::spaceGesture(inputMethod);
}

void RecordingListener::backspaceGesture(kx::InputMethod* inputMethod) {
    record("backspace");
    InputMethodListener::backspaceGesture(inputMethod);
}

void RecordingListener::returnGesture(kx::InputMethod* inputMethod,
                                      const kx::InkLocation& location) {
    record("return");
    InputMethodListener::returnGesture(inputMethod, location);
}

void RecordingListener::singleTapGesture(kx::InputMethod* inputMethod,
                                         const kx::InkLocation& location) {
    record("singleTap");
    InputMethodListener::singleTapGesture(inputMethod, location);
}

void RecordingListener::insertGesture(kx::InputMethod* inputMethod,
                                      const kx::InkLocation& location) {
    record("insert");
    InputMethodListener::insertGesture(inputMethod, location);
}

void RecordingListener::joinGesture(kx::InputMethod* inputMethod, const kx::InkLocation& location) {
    record("join");
    InputMethodListener::joinGesture(inputMethod, location);
}

void RecordingListener::eraseGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) {
    record("erase");
    InputMethodListener::eraseGesture(inputMethod, range);
}

void RecordingListener::overwriteGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) {
    record("overwrite");
    InputMethodListener::overwriteGesture(inputMethod, range);
}

void RecordingListener::selectionGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) {
    record("selection");
    InputMethodListener::selectionGesture(inputMethod, range);
}

void RecordingListener::underlineGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) {
    record("underline");
    InputMethodListener::underlineGesture(inputMethod, range);
}

void RecordingListener::junctionGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) {
    record("junction");
    InputMethodListener::junctionGesture(inputMethod, range);
}

void RecordingListener::perpendicularGesture(kx::InputMethod* inputMethod,
                                             const kx::InkRange& range) {
    record("perpendicular");
    InputMethodListener::perpendicularGesture(inputMethod, range);
}

void RecordingListener::angleGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) {
    record("angle");
    InputMethodListener::angleGesture(inputMethod, range);
}

void RecordingListener::parallelGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) {
    record("parallel");
    InputMethodListener::parallelGesture(inputMethod, range);
}

void RecordingListener::lengthGesture(kx::InputMethod* inputMethod, const kx::InkRange& range) {
    record("length");
    InputMethodListener::lengthGesture(inputMethod, range);
}

void RecordingListener::update(kx::InputMethod*) {
    record("update");
}

void RecordingListener::flowSync(kx::InputMethod*, int marker) {
    record("flowSync " + std::to_string(marker));
}

void RecordingListener::record(const std::string& call) {
    std::lock_guard<std::mutex> lock(mutex);
    recorded.push_back(call);
}

}  // namespace support
