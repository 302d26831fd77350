/*
 * Turns requests from the application and from the worker into state changes and listener calls.
 * Each request is checked against the current state, applied under the lock, and leaves its
 * effects as flags and values in an outcome, which is told to the listener once the lock is
 * released. The usual round goes from Idle to Tagging, then to Recognizing and CheckingListener if
 * something is left to recognise, and back to Tagging. Strokes that arrive while the worker is
 * busy are also kept aside, because the field that the worker returns replaces the current one and
 * would lose them.
 */
#include "im/sequencer.h"

#include <algorithm>
#include <utility>

#include "core/portable.h"
#include "im/pendingitems.h"
#include "ink/inkdebug.h"
#include "ink/inkdump.h"

namespace kx {

namespace {

/// Tagging goes on after this long even if the pen that went down is never heard of again.
constexpr int penDownSafetyMs = 10000;

// Indexed by SequencerState, so the order must be that of the enum.
constexpr const char* stateNames[] = {"Stopped",          "Idle",   "Recognizing",
                                      "CheckingListener", "Paused", "Tagging"};
// Indexed by UpdateRequest::Type, so the order must be that of the enum.
constexpr const char* requestNames[] = {
    "InvalidRequest", "Stop",     "Start",       "PenDown",      "PenAbort",
    "PenUp",          "FieldGet", "FieldPut",    "TaggingPause", "TaggingTimeout",
    "TaggingDone",    "RecoDone", "CheckingDone"};

/// A log record that begins with the state.
InkDebug record(Sequencer::SequencerState state) {
    InkDebug log(nivu::Log::InputMethods);
    log.nospace() << "Sequencer(" << stateNames[state] << ") :";
    log.space();
    return log;
}

void logRequest(Sequencer::SequencerState state, const UpdateRequest& request) {
    InkDebug log = record(state);
    log << requestNames[request.type];
    if (request.type == UpdateRequest::FieldPut)
        log << ":" << request.field;
}

void extendPending(InkField& field, const nivu::List<InkItem>& items) {
    if (items.isEmpty())
        return;
    nivu::List<InkItem> pending = field.pendingStrokes();
    pending.extend(items);
    field.setPendingStrokes(pending);
}

// Empty ranges do not count: five ranges of which two are empty give 3.
int itemCountOf(const InkField& field) {
    const InkRange ink = field.topLevelSegment().inkRange();
    return ink.rangeCount() -
           static_cast<int>(std::ranges::count_if(
               ink.ranges(), [](const ItemRange& range) { return range.isEmpty(); }));
}

bool forcesRecognition(const InkField& field) {
    return field.inkLayout().modifiers().has(InkLayout::ForceReco);
}

}  // namespace

Sequencer::Sequencer(SequencerListener* listener) : listener(listener) {}

void Sequencer::init() {
    if (!listener)
        return nivu::reportAssertion("src/im/sequencer", 42);
    record(Stopped) << "init";
    listener->sequencerConfigured(this, InputMethod::Error::None, nivu::String());
}

// The request is also where the answer goes: FieldGet fills in its field and idle flag before this
// returns.
bool Sequencer::processRequest(UpdateRequest* request) {
    Outcome outcome;
    {
        std::lock_guard<std::mutex> lock(mutex);
        outcome.before = data.state;
        logRequest(data.state, *request);
        if (isExpected(request->type)) {
            apply(*request, outcome);
        } else {
            record(data.state) << "Event ignored";
            outcome.raised.add(Ignored);
        }
        outcome.now = data.state;
        // A copy taken under the lock, since another request may change the field while the
        // listener is being told about this one.
        outcome.field = data.field;
    }
    // The mutex is not recursive, so a listener that sends a request from its callback would
    // deadlock if this ran under the lock.
    notify(outcome);
    return !outcome.raised.has(Ignored);
}

void Sequencer::SequencerData::setField(const InkField& newField, bool keep) {
    // Must be read before the field is overwritten, as the markers come from the old one.
    const nivu::List<InkItem> kept =
        keep ? flowMarkers(field.pendingStrokes()) : nivu::List<InkItem>();
    field = newField;
    if (kept.isEmpty())
        return;
    field.setPendingStrokes(kept);
    // The kept markers go first and are taken out of the new list, so a marker that is in both
    // waits once: m kept and m, s new give m, s.
    extendPendingStrokes(itemsWithout(newField.pendingStrokes(), kept));
}

void Sequencer::SequencerData::extendPendingStrokes(const nivu::List<InkItem>& strokes) {
    extendPending(field, strokes);
}

// Results of the worker count only in the state that waits for them. A recognition that finishes
// after it was cancelled finds the state Tagging and is dropped.
bool Sequencer::isExpected(UpdateRequest::Type type) const {
    switch (type) {
        // Pen and field requests are taken even when stopped; what they leave in the field makes
        // Start begin with tagging.
        case UpdateRequest::PenDown:
        case UpdateRequest::PenAbort:
        case UpdateRequest::PenUp:
        case UpdateRequest::FieldGet:
        case UpdateRequest::FieldPut:
            return true;
        case UpdateRequest::Start:
            return data.state == Stopped;
        case UpdateRequest::Stop:
            return data.state != Stopped;
        case UpdateRequest::TaggingPause:
        case UpdateRequest::TaggingDone:
            return data.state == Tagging;
        case UpdateRequest::TaggingTimeout:
            return data.state == Idle || data.state == Paused;
        case UpdateRequest::RecoDone:
            return data.state == Recognizing;
        case UpdateRequest::CheckingDone:
            return data.state == CheckingListener;
        case UpdateRequest::InvalidRequest:
            break;
    }
    return false;
}

void Sequencer::apply(UpdateRequest& request, Outcome& outcome) {
    switch (request.type) {
        case UpdateRequest::InvalidRequest:
            return;
        case UpdateRequest::Stop:
            return stop(outcome);
        case UpdateRequest::Start:
            return start(outcome);
        case UpdateRequest::PenDown:
            return penDown(outcome);
        case UpdateRequest::PenAbort:
            return penAbort(outcome);
        case UpdateRequest::PenUp:
            return penUp(request.strokes, outcome);
        case UpdateRequest::FieldGet:
            return getField(request);
        case UpdateRequest::FieldPut:
            return putField(request.field, outcome);
        case UpdateRequest::TaggingPause:
            return taggingPause(request.pauseMs, outcome);
        case UpdateRequest::TaggingTimeout:
            return taggingTimeout(outcome);
        case UpdateRequest::TaggingDone:
            return taggingDone(request, outcome);
        case UpdateRequest::RecoDone:
            return recoDone(request.field, outcome);
        case UpdateRequest::CheckingDone:
            return checkingDone(outcome);
    }
}

/// What replaces the worker's one task comes first, what calls the application last.
void Sequencer::notify(Outcome& outcome) const {
    const nivu::Flags<Notification> raised = outcome.raised;
    if (raised.has(CancelTaggingTimers))
        listener->sequencerCancelTaggingTimers();
    if (raised.has(CancelRecoUpdate))
        listener->sequencerCancelRecoUpdate();
    if (raised.has(TagsUpdate))
        listener->sequencerTagsUpdate(outcome.field, false);
    if (raised.has(ForcedTagsUpdate))
        listener->sequencerTagsUpdate(outcome.field, true);
    if (raised.has(TagsDispatch))
        listener->sequencerTagsDispatch(outcome.dispatched);
    if (raised.has(PauseTagsUpdate))
        listener->sequencerPauseTagsUpdate(outcome.pauseMs);
    if (raised.has(ResumeTagsUpdate))
        listener->sequencerResumeTagsUpdate();
    if (raised.has(ScheduleTagsUpdate))
        listener->sequencerScheduleTagsUpdate(outcome.scheduleMs);
    if (raised.has(Update))
        listener->sequencerUpdate(false);
    if (raised.has(IdleUpdate))
        listener->sequencerUpdate(true);
    // Has to be filled in before the state change below, which hands the counts over.
    if (raised.has(TagsDispatch))
        outcome.info.segmentItemCount = itemCountOf(outcome.field);
    if (raised.has(StateChange))
        listener->sequencerStateChange(outcome.before, outcome.now, outcome.info);
}

void Sequencer::start(Outcome& outcome) {
    if (data.field.isEmpty())
        setState(Idle, outcome);
    else
        startTagging(outcome);
}

void Sequencer::stop(Outcome& outcome) {
    if (data.state == Recognizing)
        outcome.raised.add(CancelRecoUpdate);
    if (data.state == Paused)
        outcome.raised.add(CancelTaggingTimers);
    // Forgets the field, the kept strokes and the pen. The outcome still holds the state from
    // before, so the listener hears the true change.
    data = SequencerData();
    setState(Stopped, outcome);
}

// While the worker is busy only the flag is set; it is looked at when the worker reports a pause
// or its end.
void Sequencer::penDown(Outcome& outcome) {
    data.penDown = true;
    if (data.state == Idle || data.state == Paused)
        outcome.raised.add(CancelTaggingTimers);
    // Cancelling and scheduling are both raised here. The cancel is told first, so the new safety
    // timer survives it.
    if (data.state == Paused)
        waitForPen(outcome);
}

void Sequencer::penAbort(Outcome& outcome) {
    data.penDown = false;
    if (data.state == Idle)
        startTagging(outcome);
}

void Sequencer::penUp(const nivu::List<InkItem>& strokes, Outcome& outcome) {
    data.penDown = false;
    // The worker's field will not contain these strokes, so they are kept to be added to it.
    if (data.state != Stopped && data.state != Idle && data.state != Paused)
        data.busyStrokes.extend(strokes);
    // While the listener is checking, the field is not replaced, and checkingDone adds the kept
    // strokes to it. Adding them here too would make them pending twice.
    if (data.state != CheckingListener)
        data.extendPendingStrokes(strokes);
    if (data.state == Paused)
        outcome.raised.add(CancelTaggingTimers);
    if (data.state == Idle || data.state == Paused)
        startTagging(outcome);
}

void Sequencer::getField(UpdateRequest& request) const {
    request.field = data.field;
    // Idle while waiting for the pen does not count as idle to the caller, since the pen is still
    // down.
    request.idle =
        !data.penDown &&
        (data.state == Idle || (data.state == Stopped && data.field.pendingStrokes().isEmpty()));
}

void Sequencer::putField(const InkField& field, Outcome& outcome) {
    data.setField(field, true);
    switch (data.state) {
        case Stopped:
        // Only stored: checkingDone adds the strokes kept meanwhile and goes on with this field.
        case CheckingListener:
            return;
        case Tagging:
            // These strokes came with the old field; left here, taggingDone would append them to
            // the new one.
            data.busyStrokes.clear();
            outcome.raised.add(ForcedTagsUpdate);
            return;
        case Recognizing:
            data.busyStrokes.clear();
            outcome.raised.add(CancelRecoUpdate);
            break;
        case Paused:
            outcome.raised.add(CancelTaggingTimers);
            break;
        case Idle:
            break;
    }
    startTagging(outcome);
}

void Sequencer::taggingPause(int milliseconds, Outcome& outcome) {
    // Noted before the list is emptied, as it decides below whether to tag again at once.
    const bool strokesArrived = !data.busyStrokes.isEmpty();
    data.busyStrokes.clear();  // they are pending already
    // The pen comes first even if strokes arrived: they stay pending, and tagging starts when it
    // goes up.
    if (data.penDown)
        return waitForPen(outcome);
    if (strokesArrived)
        return startTagging(outcome);
    outcome.raised.add(PauseTagsUpdate);
    outcome.pauseMs = milliseconds;
    setState(Paused, outcome);
}

void Sequencer::taggingTimeout(Outcome& outcome) {
    if (data.state == Idle)
        return startTagging(outcome);
    // A paused worker continues its task, so no new tagging is raised.
    outcome.raised.add(ResumeTagsUpdate);
    setState(Tagging, outcome);
}

void Sequencer::taggingDone(const UpdateRequest& request, Outcome& outcome) {
    const nivu::List<InkItem> arrived = std::exchange(data.busyStrokes, {});
    data.setField(request.field, false);
    data.extendPendingStrokes(arrived);

    // Taken from the worker's field, without the strokes that have just arrived. Those alone call
    // for another tagging, not for recognition.
    const nivu::List<InkItem> pending = request.field.pendingStrokes();
    const bool mustRecognize = !pending.isEmpty() || forcesRecognition(request.field);
    const bool isLast =
        !mustRecognize && arrived.isEmpty() && !data.penDown && request.retagDelayMs == 0;
    outcome.raised.add(isLast ? IdleUpdate : Update);
    record(data.state) << (isLast ? "notify Idle Update" : "notify Update") << data.field;

    if (mustRecognize) {
        outcome.raised.add(TagsDispatch);
        outcome.dispatched = arrived;
        // With 5 pending strokes, 2 dispatched and 1 just arrived, this gives 5 - 2 = 3 here and 1
        // + 2 = 3 below.
        outcome.info.pendingStrokeCount =
            countWithoutFlowMarkers(pending) - request.dispatchedCount;
        outcome.info.recognitionStrokeCount =
            countWithoutFlowMarkers(arrived) + request.dispatchedCount;
        return setState(Recognizing, outcome);
    }
    // The state is still Tagging, so the worker gets a new task without a state change being told.
    if (!arrived.isEmpty())
        return startTagging(outcome);
    if (request.retagDelayMs != 0) {
        outcome.raised.add(ScheduleTagsUpdate);
        // With the pen down, a retag delay of 500 becomes 10000, so that tagging does not start in
        // the middle of a stroke.
        outcome.scheduleMs = data.penDown ? penDownSafetyMs : request.retagDelayMs;
    }
    setState(Idle, outcome);
}

void Sequencer::recoDone(InkField field, Outcome& outcome) {
    // Added before the field is set, so that a flow marker both kept from the old field and among
    // these strokes is recognised as a repeat and waits once.
    extendPending(field, std::exchange(data.busyStrokes, {}));
    data.setField(field, true);
    setState(CheckingListener, outcome);
}

void Sequencer::checkingDone(Outcome& outcome) {
    data.extendPendingStrokes(std::exchange(data.busyStrokes, {}));
    if (data.penDown)
        waitForPen(outcome);
    else
        startTagging(outcome);
}

// Effects are flags, so the listener hears of one change per request, from the state before it to
// the state after it.
void Sequencer::setState(SequencerState state, Outcome& outcome) {
    if (nivu::Log::isActive(nivu::Log::InputMethods))
        InkDebug(nivu::Log::InputMethods) << std::string("Sequencer(") +
                                                 stateNames[outcome.before] + " -> " +
                                                 stateNames[state] + ")";
    outcome.raised.add(StateChange);
    data.state = state;
}

void Sequencer::startTagging(Outcome& outcome) {
    outcome.raised.add(TagsUpdate);
    if (data.state != Tagging)
        setState(Tagging, outcome);
}

// Lifting or aborting the pen starts tagging from Idle; the timer does so if neither is reported.
void Sequencer::waitForPen(Outcome& outcome) {
    outcome.raised.add(ScheduleTagsUpdate);
    outcome.scheduleMs = penDownSafetyMs;
    setState(Idle, outcome);
}

}  // namespace kx
