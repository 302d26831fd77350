/*
 * Runs the pipeline of one input method: pen and field calls become requests to the sequencer,
 * which has the worker thread tag the ink, and the oracle and recogniser report back as further
 * requests. orderMutex lets one request at a time into the sequencer and guards the life of
 * sequencer and thread; stateMutex covers configuration, error and gesture state, penMutex the
 * path being drawn, waitMutex the counters that waiting threads watch. What the sequencer reports
 * during a request is kept in news and told after orderMutex is released. A new configuration
 * first tears the old components down, then completeConfiguration builds the next ones.
 */
#include "im/inputmethodprivate.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "core/logname.h"
#include "im/edit/editoracle.h"
#include "im/inputmethodthread.h"
#include "im/pendingitems.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

using Error = InputMethod::Error;
using Gesture = InputMethod::Gesture;

// All bits but 8 and 512: 65535 - 8 - 512 = 65015. Single taps stay off until enableGestures turns
// them on.
constexpr nivu::Flags<Gesture> firstGestures = nivu::Flags<Gesture>(Gesture::All) &
                                               ~nivu::Flags<Gesture>(Gesture::SingleTap) &
                                               ~nivu::Flags<Gesture>(Gesture::Unnamed);

/// Hears nothing and does nothing: what a driver reports to once its facade is gone.
InputMethod* nobody() {
    // Never deleted, so a driver may still report to it while static objects are being destroyed.
    static auto* facade = new InputMethod;
    return facade;
}

UpdateRequest requestOf(UpdateRequest::Type type) {
    UpdateRequest request;
    request.type = type;
    return request;
}

UpdateRequest requestWith(UpdateRequest::Type type, const InkField& field) {
    UpdateRequest request = requestOf(type);
    request.field = field;
    return request;
}

bool canBeAdded(const InkItem& item) {
    return item.is(InkItem::Stroke) || item.is(InkItem::FlowMarker);
}

// Frozen as a whole: the tag has to cover the entire top-level segment. With ForceReco set, a
// field never counts as frozen.
bool isFrozen(const InkField& field) {
    return field.tagRange(InkTag::Frozen).contains(field.topLevelSegment().inkRange()) &&
           !field.inkLayout().modifiers().has(InkLayout::ForceReco);
}

}  // namespace

InputMethodPrivate::InputMethodPrivate(const nivu::String& name, InputMethod* inputMethod)
    : name(name), inputMethod(inputMethod), enabledGestures(firstGestures) {}

InputMethodPrivate::~InputMethodPrivate() = default;

// Leaves the configuration open when its own checks pass: the components built next report the
// outcome. Of several failing checks only the first is told, because notifyConfigured closes the
// configuration.
void InputMethodPrivate::setConfig(const InputMethodConfig& newConfig) {
    // The worker ends first, so that it no longer uses the components when they go.
    // deleteComponents ends it once more, so endThread has to bear a second call.
    if (thread)
        thread->endThread();
    UpdateRequest stop = requestOf(UpdateRequest::Stop);
    process(&stop);
    deleteComponents();
    {
        std::lock_guard<std::mutex> lock(stateMutex);
        config = newConfig;
    }
    configuration = Configuration::Open;
    clearError(Error::None);

    const nivu::List<nivu::String> missing = config.missingResources();
    if (!missing.isEmpty())
        notifyConfigured(Error::ResourceNotLoaded, missing.first());
    if (config.speedQualityCompromise() < -1 || config.speedQualityCompromise() > 255)
        notifyConfigured(Error::UnsuitableConfiguration,
                         "Speed quality compromise shall be in the [0, 255] interval (-1 for "
                         "default)");
    if (config.freezeTimeout() < 250 || config.freezeTimeout() > 10000)
        notifyConfigured(Error::UnsuitableConfiguration,
                         "Freezing timeout shall be in the [250, 10000] ms interval");
}

void InputMethodPrivate::facadeGone(const InputMethod* facade) {
    // Copies share the driver but get no callbacks, so only the end of the facade that made it
    // matters.
    if (facade != inputMethod)
        return;
    if (thread)
        thread->endThread();
    // Swapped after the worker has ended, since the worker reads this pointer without a lock.
    inputMethod = nobody();
    wakeWaiting(true);
}

void InputMethodPrivate::penDown() {
    {
        const std::lock_guard lock(penMutex);
        penPath.clear();
        penDownTime = nivu::TimeStamp();
    }
    // penMutex is free again by now, so penMove on another thread never waits for a request being
    // processed.
    UpdateRequest request = requestOf(UpdateRequest::PenDown);
    sequencerRequest(&request);
}

void InputMethodPrivate::penMove(const nivu::Point& point) {
    const std::lock_guard lock(penMutex);
    penPath.lineTo(point);
}

void InputMethodPrivate::penAbort() {
    {
        const std::lock_guard lock(penMutex);
        penPath.clear();
    }
    UpdateRequest request = requestOf(UpdateRequest::PenAbort);
    sequencerRequest(&request);
}

void InputMethodPrivate::penUp(nivu::SharedPtr<InkItemUserParams> userParams,
                               InkItemUserParamsListener* userParamsListener) {
    UpdateRequest request = requestOf(UpdateRequest::PenUp);
    {
        const std::lock_guard lock(penMutex);
        // Without a point no stroke is made, but PenUp is still sent, so the sequencer learns that
        // the pen is up.
        if (!penPath.isEmpty())
            request.strokes.append(InkItem::createStroke(penPath, penDownTime, nivu::TimeStamp()));
    }
    if (userParams)
        for (InkItem& stroke : request.strokes)
            stroke.setUserParams(userParams, userParamsListener);
    sequencerRequest(&request);
}

void InputMethodPrivate::addStroke(const InkItem& stroke) {
    addStrokes({stroke});
}

void InputMethodPrivate::addStrokes(const nivu::List<InkItem>& strokes) {
    // One wrong item refuses the whole list, before the sequencer has heard of a pen.
    if (!std::all_of(strokes.begin(), strokes.end(), canBeAdded))
        return setError(Error::MalformedInput, "AddStroke item must be of InkItem::Stroke type");
    UpdateRequest down = requestOf(UpdateRequest::PenDown);
    sequencerRequest(&down);
    UpdateRequest up = requestOf(UpdateRequest::PenUp);
    up.strokes = strokes;
    for (InkItem& item : up.strokes)
        if (item.is(InkItem::FlowMarker))
            item.detach();  // each comes back once, also when one is sent again
    sequencerRequest(&up);
}

void InputMethodPrivate::setFlowMarker(int marker) {
    InkDebug(nivu::Log::InputMethods) << *this << "App sets flow marker #" << marker;
    // Without a sequencer no stroke can be before the marker, so it comes back at once on this
    // thread.
    if (!isConfigured())
        return oracleFlowSync(marker);
    addStroke(InkItem::createFlowMarker(marker));
}

void InputMethodPrivate::setField(const InkField& field) {
    if (!accepts(field))
        return;
    UpdateRequest request = requestWith(UpdateRequest::FieldPut, field);
    sequencerRequest(&request);
}

InkField InputMethodPrivate::field() const {
    std::lock_guard<std::mutex> order(orderMutex);
    const InkField now = fieldState().field;
    // The first read in a callback of the worker notes which pending strokes the application could
    // see, so that withUnseenStrokes can tell new ink from ink deleted on purpose. Later reads
    // keep that first note.
    if (InputMethodThread::isWorkerOf(this) && !seenInCallback)
        seenInCallback = now.pendingStrokes();
    return now;
}

// Reads, changes and puts without holding a lock during the change, so change may itself call the
// driver. If the field was replaced meanwhile, replace refuses and change runs again on the newer
// field; it must therefore have no other effects. A checked result that is malformed ends the edit
// with the field as it was.
void InputMethodPrivate::edit(const std::function<InkField(const InkField&)>& change,
                              bool checked) {
    InkField before, after;
    do {
        before = field();
        after = change(before);
        if (checked && !accepts(after))
            return;
    } while (!replace(before, after));
}

void InputMethodPrivate::enableGestures(nivu::Flags<Gesture> gestures) {
    std::lock_guard<std::mutex> lock(stateMutex);
    enabledGestures.add(gestures);
    if (oracle)
        oracle->setGesturesEnabled(enabledGestures);
}

void InputMethodPrivate::disableGestures(nivu::Flags<Gesture> gestures) {
    std::lock_guard<std::mutex> lock(stateMutex);
    enabledGestures.remove(gestures);
    if (oracle)
        oracle->setGesturesEnabled(enabledGestures);
}

nivu::Flags<Gesture> InputMethodPrivate::gesturesEnabled() const {
    std::lock_guard<std::mutex> lock(stateMutex);
    return oracle ? oracle->gesturesEnabled() : enabledGestures;
}

InputMethod::GestureType InputMethodPrivate::gestureType() const {
    std::lock_guard<std::mutex> lock(stateMutex);
    return oracle ? oracle->gestureType() : InputMethod::GestureType::NotAGesture;
}

nivu::List<InkItem> InputMethodPrivate::gestureStrokes() const {
    std::lock_guard<std::mutex> lock(stateMutex);
    return oracle ? oracle->gestureStrokes() : nivu::List<InkItem>();
}

void InputMethodPrivate::waitIdle() {
    if (!isConfigured())
        return;
    InkDebug(nivu::Log::InputMethods) << *this << "App waiting for an idle update notification";
    waitWhile(&InputMethodPrivate::mustWaitForIdle, idleUpdates);
}

void InputMethodPrivate::waitReco() {
    if (!isConfigured())
        return;
    InkDebug(nivu::Log::InputMethods)
        << *this << "App waiting for a complete recognition update notification";
    waitWhile(&InputMethodPrivate::mustWaitForReco, updates);
}

Error InputMethodPrivate::errorCode() const {
    std::lock_guard<std::mutex> lock(stateMutex);
    return storedError;
}

nivu::String InputMethodPrivate::errorMessage() const {
    std::lock_guard<std::mutex> lock(stateMutex);
    return storedMessage;
}

InputMethodConfig InputMethodPrivate::currentConfig() const {
    std::lock_guard<std::mutex> lock(stateMutex);
    return config;
}

// This and the overloads below put the result of the edit of the same name into the field, through
// edit, so ink that arrives meanwhile is kept.
void InputMethodPrivate::defaultSpaceGesture() {
    edit([this](const InkField& field) { return defaultSpaceGesture(field); });
}

void InputMethodPrivate::defaultBackspaceGesture() {
    edit([this](const InkField& field) { return defaultBackspaceGesture(field); });
}

void InputMethodPrivate::defaultReturnGesture(const InkLocation& location) {
    edit([&](const InkField& field) { return defaultReturnGesture(field, location); });
}

void InputMethodPrivate::defaultSingleTapGesture(const InkLocation& location) {
    edit([&](const InkField& field) { return defaultSingleTapGesture(field, location); });
}

void InputMethodPrivate::defaultInsertGesture(const InkLocation& location) {
    edit([&](const InkField& field) { return defaultInsertGesture(field, location, true); });
}

void InputMethodPrivate::defaultJoinGesture(const InkLocation& location) {
    edit([&](const InkField& field) { return defaultJoinGesture(field, location, 0); });
}

void InputMethodPrivate::defaultEraseGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultEraseGesture(field, range, true); });
}

void InputMethodPrivate::defaultOverwriteGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultOverwriteGesture(field, range); });
}

void InputMethodPrivate::defaultSelectionGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultSelectionGesture(field, range); });
}

void InputMethodPrivate::defaultUnderlineGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultUnderlineGesture(field, range); });
}

void InputMethodPrivate::defaultJunctionGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultJunctionGesture(field, range); });
}

void InputMethodPrivate::defaultPerpendicularGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultPerpendicularGesture(field, range); });
}

void InputMethodPrivate::defaultAngleGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultAngleGesture(field, range); });
}

void InputMethodPrivate::defaultParallelGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultParallelGesture(field, range); });
}

void InputMethodPrivate::defaultLengthEqualityGesture(const InkRange& range) {
    edit([&](const InkField& field) { return defaultLengthEqualityGesture(field, range); });
}

void InputMethodPrivate::sequencerConfigured(Sequencer*, Error error, const nivu::String& message) {
    notifyConfigured(error, message);
}

void InputMethodPrivate::sequencerTagsUpdate(const InkField& field, bool forced) {
    // Tagging starts now, so mustWaitForIdle must no longer count it as due.
    taggingScheduled = false;
    thread->tag(field, forced);
}

void InputMethodPrivate::sequencerTagsDispatch(const nivu::List<InkItem>& strokes) {
    thread->dispatch(strokes);
}

void InputMethodPrivate::sequencerScheduleTagsUpdate(int milliseconds) {
    taggingScheduled = true;
    thread->startTimer(milliseconds);
}

void InputMethodPrivate::sequencerPauseTagsUpdate(int milliseconds) {
    thread->pause(milliseconds);
}

void InputMethodPrivate::sequencerResumeTagsUpdate() {
    thread->resume();
}

void InputMethodPrivate::sequencerCancelRecoUpdate() {
    thread->cancelReco();
}

void InputMethodPrivate::sequencerCancelTaggingTimers() {
    thread->cancelTimers();
}

void InputMethodPrivate::sequencerUpdate(bool idle) {
    // Only noted: processAndUnlock holds orderMutex at this point and tells the facade after
    // releasing it.
    news.update = true;
    news.idle = idle;
    std::lock_guard<std::mutex> lock(waitMutex);
    // Holds waiting threads back until wakeWaiting, so that they do not return before the listener
    // has heard of the update.
    updating = true;
}

void InputMethodPrivate::sequencerStateChange(Sequencer::SequencerState before,
                                              Sequencer::SequencerState now,
                                              const ProcessingInfo& info) {
    news.stateChange = News::StateChange{before, now, info};
}

void InputMethodPrivate::oracleConfigured(EditOracle*, Error error, const nivu::String& message) {
    {
        std::lock_guard<std::mutex> lock(stateMutex);
        // If the oracle has changed the set, taking it back carries the change over to the next
        // configuration.
        enabledGestures = oracle->gesturesEnabled();
    }
    notifyConfigured(error, message);
}

void InputMethodPrivate::oracleTagsUpdate(const InkField& field, int pendingStrokeCount,
                                          int retagDelayMs) {
    UpdateRequest request = requestWith(UpdateRequest::TaggingDone, field);
    request.dispatchedCount = pendingStrokeCount;
    request.retagDelayMs = retagDelayMs;
    reportTagging(request);
}

void InputMethodPrivate::oracleAppend(const InkField& field) {
    thread->recognize(field);
}

void InputMethodPrivate::oracleGesture(const InkField& field, const nivu::String& label,
                                       const InkLocation& location) {
    // Any label other than these two counts as a space, and only a return passes its location on.
    if (label == "\b")
        reportGesture(field, &InputMethod::notifyBackspaceGesture);
    else if (label == "\n")
        reportGesture(field, &InputMethod::notifyReturnGesture, location);
    else
        reportGesture(field, &InputMethod::notifySpaceGesture);
}

void InputMethodPrivate::oracleSingleTap(const InkField& field, const InkLocation& location) {
    reportGesture(field, &InputMethod::notifySingleTapGesture, location);
}

void InputMethodPrivate::oracleInsert(const InkField& field, const InkLocation& location) {
    reportGesture(field, &InputMethod::notifyInsertGesture, location);
}

void InputMethodPrivate::oracleJoin(const InkField& field, const InkLocation& location) {
    reportGesture(field, &InputMethod::notifyJoinGesture, location);
}

void InputMethodPrivate::oracleErase(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifyEraseGesture, range);
}

void InputMethodPrivate::oracleOverwrite(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifyOverwriteGesture, range);
}

void InputMethodPrivate::oracleSelection(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifySelectionGesture, range);
}

void InputMethodPrivate::oracleUnderline(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifyUnderlineGesture, range);
}

void InputMethodPrivate::oracleJunction(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifyJunctionGesture, range);
}

void InputMethodPrivate::oraclePerpendicular(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifyPerpendicularGesture, range);
}

void InputMethodPrivate::oracleAngle(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifyAngleGesture, range);
}

void InputMethodPrivate::oracleParallel(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifyParallelGesture, range);
}

void InputMethodPrivate::oracleLength(const InkField& field, const InkRange& range) {
    reportGesture(field, &InputMethod::notifyLengthGesture, range);
}

void InputMethodPrivate::oracleDelay(int milliseconds) {
    UpdateRequest request = requestOf(UpdateRequest::TaggingPause);
    request.pauseMs = milliseconds;
    reportTagging(request);
}

void InputMethodPrivate::oracleTimeout() {
    // Unlike oracleDelay this does not ask whether the tagging was superseded: a timeout reaches
    // the sequencer in either case.
    UpdateRequest request = requestOf(UpdateRequest::TaggingTimeout);
    process(&request);
}

void InputMethodPrivate::oracleFlowSync(int marker) {
    InkDebug(nivu::Log::InputMethods) << *this << "Flow Sync #" << marker;
    // A callback begins: strokes read in an earlier one no longer count as seen.
    forgetSeenStrokes();
    inputMethod->notifyFlowSync(marker);
}

void InputMethodPrivate::recognizerConfigured(InputMethodRecognizer*, Error error,
                                              const nivu::String& message) {
    notifyConfigured(error, message);
}

void InputMethodPrivate::recognizerProgress(int done, int total) {
    forgetSeenStrokes();
    inputMethod->notifyProgress(done, total);
}

void InputMethodPrivate::recognizerResult(const InkField& merged) {
    InkDebug(nivu::Log::InputMethods) << *this << "reco builds:" << merged;
    if (takeResult(merged))
        finishChecking();
}

void InputMethodPrivate::setError(Error error, const nivu::String& message) {
    std::lock_guard<std::mutex> lock(stateMutex);
    // A stored 4 stays when 9 comes in, as 4 < 9; a stored 9 gives way to 4. An equal code
    // replaces the message.
    if (storedError != Error::None && storedError < error)
        return;
    storedError = error;
    storedMessage = message;
}

void InputMethodPrivate::clearError(Error error) {
    std::lock_guard<std::mutex> lock(stateMutex);
    // Clears the given error and those it would hide: for 9, a stored 9 or 10 goes and a stored 4
    // stays. For None it clears everything, as no code is below 0.
    if (storedError < error)
        return;
    storedError = Error::None;
    storedMessage.clear();
}

// Gives one outcome per configuration. A failure counts at once, whoever reports it; success
// counts only when all three components exist, so the None of an oracle initialised before the
// sequencer is made is passed over.
void InputMethodPrivate::notifyConfigured(Error error, const nivu::String& message) {
    if (configuration != Configuration::Open)
        return;
    if (error == Error::None && !(sequencer && oracle && recognizer))
        return;
    configuration = error == Error::None ? Configuration::Done : Configuration::Failed;
    // What others asked for in the meantime failed for want of a configuration only.
    clearError(Error::None);
    setError(error, message);
    // stateMutex is not held here, so the listener may call errorCode or errorString.
    inputMethod->notifyConfigured(error);
}

// Needs the recogniser in place, and builds in the order of use: oracle, sequencer, worker, then
// Start.
void InputMethodPrivate::completeConfiguration(std::unique_ptr<EditOracle> newOracle,
                                               const char* logPrefix) {
    newOracle->setAlphabetKnowledge(recognizer->getAk());
    {
        std::lock_guard<std::mutex> lock(stateMutex);
        // Under one lock with the storing, so an enableGestures on another thread goes into the
        // set before or into the oracle after, never between.
        newOracle->setGesturesEnabled(enabledGestures);
        oracle = std::move(newOracle);
    }
    // The oracle is stored and stateMutex free by now, because oracleConfigured locks it and reads
    // the member.
    oracle->init();
    {
        std::lock_guard<std::mutex> order(orderMutex);
        sequencer = std::make_unique<Sequencer>(this);
    }
    sequencer->init();
    // No worker is made then, so waitIdle and waitReco return at once.
    if (configurationFailed()) {
        InkDebug(nivu::Log::InputMethods)
            << (logPrefix ? logPrefix : nivu::logName("InputMethodPrivate", name))
            << "Failed config setup, ensure no im requests were done simultaneously"
            << inputMethod->errorString();
        return;
    }
    {
        std::lock_guard<std::mutex> order(orderMutex);
        thread = std::make_unique<InputMethodThread>(name, oracle.get(), recognizer.get());
        thread->startThread();
    }
    // Last, because the sequencer's callbacks use thread without asking whether it is there.
    UpdateRequest start = requestOf(UpdateRequest::Start);
    process(&start);
}

void InputMethodPrivate::deleteComponents() {
    // Before orderMutex is taken: the worker's own reports need that mutex to finish.
    if (thread)
        thread->endThread();
    {
        std::lock_guard<std::mutex> order(orderMutex);
        // Both go under one lock, so nobody finds a sequencer that would call a deleted worker.
        sequencer.reset();
        thread.reset();
    }
    wakeWaiting(true);
    std::unique_lock<std::mutex> lock(stateMutex);
    // Taken out under the lock and deleted without it: the gesture getters see either a whole
    // oracle or none.
    std::unique_ptr<EditOracle> oldOracle = std::move(oracle);
    lock.unlock();
    oldOracle.reset();  // before the recogniser, whose alphabet knowledge it uses
    recognizer.reset();
}

// For what the application asks: without a sequencer this stores NotConfigured, whereas process,
// for the driver's own reports, just returns false.
bool InputMethodPrivate::sequencerRequest(UpdateRequest* request) {
    std::unique_lock<std::mutex> order(orderMutex);
    // Under the same lock as the processing, so no ink can arrive between the merge and the put.
    if (request->type == UpdateRequest::FieldPut)
        request->field = withUnseenStrokes(request->field);
    if (sequencer)
        return processAndUnlock(request, std::move(order));
    // Under the mutex, so that a configuration that ends just now clears it again.
    setError(Error::NotConfigured, nivu::String());
    return false;
}

bool InputMethodPrivate::process(UpdateRequest* request) {
    std::unique_lock<std::mutex> order(orderMutex);
    return sequencer && processAndUnlock(request, std::move(order));
}

// Takes over a held orderMutex. Callbacks run after it is released, so they can send requests of
// their own without a deadlock.
bool InputMethodPrivate::processAndUnlock(UpdateRequest* request,
                                          std::unique_lock<std::mutex> order) {
    const bool accepted = sequencer->processRequest(request);
    // Emptied while the mutex is held, or the news of another thread's request could mix in.
    const News told = std::exchange(news, News());
    // A callback may follow, which has to start with nothing marked as seen.
    if (told.update || request->type == UpdateRequest::RecoDone)
        forgetSeenStrokes();
    order.unlock();
    if (told.update) {
        inputMethod->notifyUpdate();
        // After the callback, so a waiting thread returns when the listener has already been told.
        wakeWaiting(told.idle);
    }
    if (told.stateChange && listener)
        listener->stateChange(told.stateChange->before, told.stateChange->now,
                              told.stateChange->info);
    return accepted;
}

// orderMutex must be held by the caller. Without a sequencer the answer is an empty field that is
// idle.
UpdateRequest InputMethodPrivate::fieldState() const {
    UpdateRequest request = requestOf(UpdateRequest::FieldGet);
    request.idle = true;
    if (sequencer)
        sequencer->processRequest(&request);
    return request;
}

void InputMethodPrivate::reportTagging(UpdateRequest request) {
    std::unique_lock<std::mutex> order(orderMutex);
    // Asked under orderMutex, so no other request is processed between the question and the
    // report.
    if (!thread->isSuperseded())
        processAndUnlock(&request, std::move(order));
}

bool InputMethodPrivate::takeResult(const InkField& field) {
    UpdateRequest request = requestWith(UpdateRequest::RecoDone, field);
    return process(&request);
}

void InputMethodPrivate::finishChecking() {
    UpdateRequest request = requestOf(UpdateRequest::CheckingDone);
    process(&request);
}

/// A gesture whose field the application has replaced in the meantime is dropped.
template <class... Argument>
void InputMethodPrivate::reportGesture(const InkField& field,
                                       void (InputMethod::*notify)(const Argument&...),
                                       const Argument&... argument) {
    if (!takeResult(field))
        return;
    (inputMethod->*notify)(argument...);
    // After the callback, so that a field put by its edit reaches the sequencer before checking
    // ends.
    finishChecking();
}

bool InputMethodPrivate::accepts(const InkField& field) {
    clearError(Error::MalformedInput);
    // In Devanagari one character may have several boxes, or a box and strokes.
    if (validate(field) || currentConfig().locale() == "hi_IN")
        return true;
    InkDebug(nivu::Log::InputMethods) << *this << "Error on setField " << errorMessage();
    return false;
}

// Keeps ink that arrived after the callback read the field, but not ink the callback removed. With
// a and b seen, c arriving and a field with only a put back, b and c are lacking; b was seen, so
// only c is added, and a and c are put.
InkField InputMethodPrivate::withUnseenStrokes(const InkField& field) {
    if (!InputMethodThread::isWorkerOf(this) || !seenInCallback)
        return field;
    const nivu::List<InkItem> arrived =
        itemsWithout(pendingItemsLackingIn(field, fieldState().field), *seenInCallback);
    nivu::List<InkItem> pending = field.pendingStrokes();
    // What the callback puts counts as seen too, so a second put in the same callback can take it
    // away again.
    seenInCallback->extend(itemsWithout(pending, *seenInCallback));
    if (arrived.isEmpty())
        return field;
    pending.extend(arrived);
    InkField result = field;
    result.setPendingStrokes(pending);
    return result;
}

void InputMethodPrivate::forgetSeenStrokes() {
    // seenInCallback is used by the worker alone, which is why it needs no lock; other threads
    // leave it as it is.
    if (InputMethodThread::isWorkerOf(this))
        seenInCallback.reset();
}

bool InputMethodPrivate::replace(const InkField& before, const InkField& after) {
    std::unique_lock<std::mutex> order(orderMutex);
    // Nothing to replace; true ends the loop in edit.
    if (!sequencer)
        return true;
    // Compares the shared data, not the contents. When it is still the field that was read, no ink
    // is unseen and withUnseenStrokes is not needed.
    if (!fieldState().field.sharesDataWith(before))
        return false;
    UpdateRequest put = requestWith(UpdateRequest::FieldPut, after);
    processAndUnlock(&put, std::move(order));
    return true;
}

bool InputMethodPrivate::isConfigured() const {
    std::lock_guard<std::mutex> order(orderMutex);
    return sequencer != nullptr;
}

bool InputMethodPrivate::canWaitForWorker() const {
    std::lock_guard<std::mutex> order(orderMutex);
    return thread && thread->canBeWaitedFor();
}

bool InputMethodPrivate::mustWaitForIdle() const {
    std::lock_guard<std::mutex> order(orderMutex);
    const UpdateRequest state = fieldState();
    // An idle field with words that are not frozen goes on only if tagging is due again.
    return !state.idle || (sequencer && taggingScheduled && !isFrozen(state.field));
}

bool InputMethodPrivate::mustWaitForReco() const {
    std::lock_guard<std::mutex> order(orderMutex);
    return !fieldState().idle;
}

/// Looks again after each wake-up: new ink may have come while the update was reported.
void InputMethodPrivate::waitWhile(bool (InputMethodPrivate::*isBusy)() const,
                                   const unsigned int& counter) {
    std::unique_lock<std::mutex> lock(waitMutex);
    while (true) {
        // Noted before the state is read: an update in between turns, say, 3 into 4, so the wait
        // below ends at once instead of missing it.
        const unsigned int seen = counter;
        const unsigned int seenUpdates = updates;
        // isBusy takes orderMutex, and sequencerUpdate takes waitMutex while orderMutex is held;
        // keeping waitMutex here could deadlock.
        lock.unlock();
        if (!canWaitForWorker())
            return;
        const bool busy = (this->*isBusy)();
        lock.lock();
        // When busy, this waits for the caller's counter; when not, but with an update still being
        // reported, for any update to be told. Either way the loop then looks again.
        if (busy)
            updated.wait(lock, [&] { return counter != seen; });
        else if (updating || updates != seenUpdates)
            updated.wait(lock, [&] { return updates != seenUpdates; });
        else
            return;
    }
}

// An idle update raises both counters, so it also ends a wait for recognition; teardown passes
// true to wake both kinds of waiting. The counters are compared for inequality only, so wrapping
// round does no harm.
void InputMethodPrivate::wakeWaiting(bool idle) {
    std::lock_guard<std::mutex> lock(waitMutex);
    updating = false;
    ++updates;
    if (idle)
        ++idleUpdates;
    updated.notify_all();
}

std::ostream& operator<<(std::ostream& stream, const InputMethodPrivate& driver) {
    return stream << nivu::logName("InputMethodPrivate", driver.id());
}

}  // namespace kx
