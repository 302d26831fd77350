/*
 * Runs the work of an input method on its own thread, fed through a mailbox with a single slot,
 * where a new task usually replaces the one that waits. The worker alternates `waitForTask` and
 * `handleTask` until a stop; it takes the slot's content under the mutex but works without it, so
 * callers can post during a long recognition. A pause or timer is a period that limits the
 * worker's next wait, and running out of it becomes a task too. `endThread` posts the stop,
 * repeats the cancellation until the loop has ended, and joins.
 */
#include "im/inputmethodthread.h"

#include <algorithm>
#include <chrono>
#include <functional>
#include <set>
#include <system_error>
#include <utility>

#include "core/logname.h"
#include "core/threads/workerscope.h"
#include "im/edit/editoracle.h"
#include "im/inputmethodrecognizer.h"
#include "im/pendingitems.h"
#include "ink/inkdebug.h"

namespace kx {

namespace {

constexpr std::chrono::milliseconds cancelPeriod(10);

template <class... Item>
void log(const nivu::String& name, const Item&... items) {
    if (!nivu::Log::isActive(nivu::Log::InputMethods))
        return;
    InkDebug record(nivu::Log::InputMethods);
    record << nivu::logName("InputMethodThread", name);
    (record << ... << items);
}

}  // namespace

InputMethodThread::InputMethodThread(const nivu::String& name, EditOracle* oracle,
                                     InputMethodRecognizer* recognizer)
    : name(name), oracle(oracle), recognizer(recognizer) {}

InputMethodThread::~InputMethodThread() {
    // Destroying a `std::thread` that is still joinable terminates the program, so the join has to
    // come before the members go.
    endThread();
}

void InputMethodThread::startThread() {
    // Held until `running` is set: the worker needs the same mutex to clear it, so even a very
    // short run can't have its false overwritten by true.
    std::lock_guard<std::mutex> lock(mutex);
    // A stop stays in the slot for good, so a stopped object can't be started again.
    if (task == StopTask)
        return;
    log(name, "thread starting");
    thread = std::thread(&InputMethodThread::eventLoop, this);
    running = true;
}

void InputMethodThread::endThread() {
    if (!thread.joinable())
        return;
    if (thread.get_id() == std::this_thread::get_id())
        throw std::system_error(
            std::make_error_code(std::errc::resource_deadlock_would_occur),
            "An input method was configured or deleted from one of its own callbacks");
    log(name, "thread stopping");
    postStop();
    {
        // A recognition that was only about to begin has forgotten the first cancellation.
        std::unique_lock<std::mutex> lock(mutex);
        // The wait returns false after each period in which `running` stayed true, which leads to
        // another cancel: a worker that needs 35 ms more gets about three. Waiting gives up the
        // mutex, which the worker needs to clear `running`.
        while (!stopped.wait_for(lock, cancelPeriod, [this] { return !running; }))
            recognizer->cancel();
    }
    thread.join();
    log(name, "thread stopped");
}

bool InputMethodThread::canBeWaitedFor() const {
    std::lock_guard<std::mutex> lock(mutex);
    return running && thread.get_id() != std::this_thread::get_id();
}

bool InputMethodThread::isWorkerOf(const EditListener* driver) {
    return nivu::WorkerScope::worksFor(driver);
}

void InputMethodThread::tag(const InkField& newField, bool forced) {
    std::lock_guard<std::mutex> lock(mutex);
    // Has to come before the assignment below, because `field` still holds the interrupted step
    // here.
    const nivu::List<InkItem> lacking =
        forced ? pendingItemsLackingIn(newField, field) : nivu::List<InkItem>();
    field = newField;
    if (!lacking.isEmpty()) {
        nivu::List<InkItem> pending = newField.pendingStrokes();
        pending.extend(lacking);
        // Puts the strokes back into the order of writing: pending times 40 and 50 with a lacking
        // 30 become 30, 40, 50. At equal times those of the new field stay first.
        std::ranges::stable_sort(pending, {}, &InkItem::timeStamp);
        field.setPendingStrokes(pending);
    }
    post(TagTask);
}

void InputMethodThread::dispatch(const nivu::List<InkItem>& strokes) {
    std::lock_guard<std::mutex> lock(mutex);
    dispatchList = strokes;
    post(DispatchTask);
}

void InputMethodThread::recognize(const InkField& newField) {
    std::lock_guard<std::mutex> lock(mutex);
    // `setTask` protects a waiting tagging step only from a timer, so without this check a
    // recognition would replace it, and its field as well.
    if (task == StopTask || task == TagTask)
        return;
    field = newField;
    post(RecognizeTask);
}

void InputMethodThread::pause(int milliseconds) {
    postPeriod(PauseTask, milliseconds);
}

void InputMethodThread::resume() {
    std::lock_guard<std::mutex> lock(mutex);
    post(ResumeTask);
}

void InputMethodThread::startTimer(int milliseconds) {
    postPeriod(StartTimerTask, milliseconds);
}

void InputMethodThread::cancelTimers() {
    std::lock_guard<std::mutex> lock(mutex);
    post(CancelTimersTask);
}

void InputMethodThread::cancelReco() {
    std::lock_guard<std::mutex> lock(mutex);
    post(CancelRecoTask);
    // Called from the posting thread, since a worker busy recognising doesn't look at the mailbox.
    recognizer->cancel();
}

bool InputMethodThread::isSuperseded() const {
    std::lock_guard<std::mutex> lock(mutex);
    // `handleTask` empties the slot before it starts working, so a tagging step found here was
    // posted later than the work in progress.
    return task == StopTask || task == TagTask;
}

void InputMethodThread::waitForTask() {
    const auto isPosted = [this] { return task != NoTask; };
    std::unique_lock<std::mutex> lock(mutex);
    if (isPosted())
        return;
    if (waitMs == 0) {
        posted.wait(lock, isPosted);
    } else if (posted.wait_for(lock, std::chrono::milliseconds(waitMs), isPosted)) {
        lock.unlock();
        log(name, "input received, tagging step canceled");
    } else {
        // The expired wait has taken the mutex again, so no post can slip in before this; nobody
        // needs waking, as the worker itself handles the task next.
        setTask(TimeoutTask);
    }
}

bool InputMethodThread::handleTask() {
    std::unique_lock<std::mutex> lock(mutex);
    const Task taken = task;
    // Copied rather than moved out, because a forced `tag` later compares with the field posted
    // last.
    const InkField takenField = field;
    const nivu::List<InkItem> strokes = std::exchange(dispatchList, {});
    // For `startTimer(300)` this makes the next wait last at most 300 ms; a task without a period
    // sets it back to 0, a wait without end.
    waitMs = std::exchange(periodMs, 0);
    setTask(NoTask);
    lock.unlock();

    switch (taken) {
        case TagTask:
            log(name, "tagging step scheduled now");
            tagField(takenField);
            return true;
        case DispatchTask:
            log(name, "dispatching work adding", strokes.size(), "new pending strokes");
            oracle->processDispatchTask(strokes);
            return true;
        case RecognizeTask:
            recognizeField(takenField);
            return true;
        case PauseTask:
            log(name, "waiting input for", waitMs, "ms");
            return true;
        case TimeoutTask:
            oracle->editListener()->oracleTimeout();
            return true;
        case ResumeTask:
            log(name, "no input received, resuming tagging");
            oracle->processResumeTask();
            reportTags();
            return true;
        case StartTimerTask:
            log(name, "tagging step scheduled in", waitMs, "ms");
            return true;
        case CancelTimersTask:
        // A wait in progress ended when the task was posted, so nothing remains to be done but to
        // keep the loop going.
        case CancelRecoTask:
            return true;
        case NoTask:
        case StopTask:
            break;
    }
    return false;
}

bool InputMethodThread::hasTask() const {
    std::lock_guard<std::mutex> lock(mutex);
    return task != NoTask;
}

void InputMethodThread::postTimeout() {
    std::lock_guard<std::mutex> lock(mutex);
    setTask(TimeoutTask);
}

void InputMethodThread::postStop() {
    std::lock_guard<std::mutex> lock(mutex);
    post(StopTask);
    recognizer->cancel();
}

void InputMethodThread::eventLoop() {
    {
        const nivu::WorkerScope scope(oracle->editListener(), nivu::Log::Runs);
        do
            waitForTask();
        while (handleTask());
    }
    std::lock_guard<std::mutex> lock(mutex);
    running = false;
    stopped.notify_all();
}

void InputMethodThread::tagField(InkField taken) {
    // Forgets markers that nobody else holds, then drops the known ones from the field, and only
    // then records the new ones. Recording first would drop new markers in the very step that
    // brings them.
    std::erase_if(reportedMarkers, std::not_fn(&ReportedMarker::mayComeAgain));
    if (!reportedMarkers.empty())
        taken.setPendingStrokes(withoutReported(taken.pendingStrokes()));
    for (const InkItem& marker : flowMarkers(taken.pendingStrokes()))
        reportedMarkers.emplace_back(marker);
    oracle->processTagTask(taken);
    reportTags();
}

/// By identity: a marker may equal another that was made in the same millisecond.
nivu::List<InkItem> InputMethodThread::withoutReported(const nivu::List<InkItem>& items) const {
    // Addresses are enough here, since each recorded marker keeps its payload alive and no new
    // item can take the same address.
    std::set<const InkItemData*> reported;
    for (const ReportedMarker& marker : reportedMarkers)
        reported.insert(&marker.payload());
    nivu::List<InkItem> left;
    for (const InkItem& item : items)
        if (!reported.contains(&item.payload()))
            left.append(item);
    return left;
}

void InputMethodThread::recognizeField(const InkField& taken) {
    const InkField given = recognizer->autoTagAlien(taken);
    if (isSuperseded())
        return;
    const InkField result = recognizer->recognize(given);
    // Only a stop or a tagging step discards the result; after `cancelReco` alone it still goes to
    // the listener.
    if (isSuperseded())
        return;
    recognizer->resultListener()->recognizerResult(recognizer->merge(given, result));
}

void InputMethodThread::reportTags() {
    if (!isSuperseded())
        oracle->notifyTagsOrDelay();
}

void InputMethodThread::postPeriod(Task newTask, int milliseconds) {
    std::lock_guard<std::mutex> lock(mutex);
    periodMs = std::max(milliseconds, 1);  // 0 would be a wait without end
    post(newTask);
}

void InputMethodThread::post(Task newTask) {
    setTask(newTask);
    // One wake-up is enough: only the worker waits on `posted`, while `endThread` waits on
    // `stopped`.
    posted.notify_one();
}

void InputMethodThread::setTask(Task newTask) {
    if (task != StopTask && !(newTask == StartTimerTask && task == TagTask))
        task = newTask;
}

}  // namespace kx
