/*
 * Runs a handwriting indexer on its own worker thread, fed through a slot that holds one task with
 * its arguments. Callers fill the slot under `taskMutex`; the worker empties it under the same
 * lock and then runs the task unlocked, so that a new post can already wait behind it. When the
 * worker finds the slot empty it raises `idleCount`, which `waitIdle` compares with the count
 * noted at the last post. Where both mutexes are held, `taskMutex` is taken first.
 */
#include "search/inksearchthread.h"

#include <pthread.h>
#include <sched.h>

#include <utility>

#include "core/logname.h"
#include "core/threads/workerscope.h"
#include "ink/inkdebug.h"

namespace kx {
namespace {

template <class... Item>
void log(const InkSearchThread& thread, const Item&... items) {
    InkDebug record(nivu::Log::InputMethods);
    record << thread;
    (record << ... << items);
}

// The cast checks nothing, so `listener` must have been a `SharedSearchListener*` when it became a
// `void*`. With no listener set, `use` does not run, and the progress callbacks below then answer
// true.
void tell(void* listener, const std::function<void(InkSearchListener&)>& use) {
    static_cast<SharedSearchListener*>(listener)->call(use);
}

}  // namespace

InkSearchThread::InkSearchThread(const nivu::String& name, HandwritingIndexer* indexer,
                                 SharedSearchListener& listener)
    : name(name), indexer(indexer), listener(listener) {}

InkSearchThread::~InkSearchThread() {
    log(*this, "ink search thread destructor");
    endThread();
}

void InkSearchThread::startThread() {
    {
        const std::lock_guard taskLock(taskMutex);
        // A stop stays in `task` for good, so a thread that was ended is not started again.
        if (task == StopTask || workerThread.joinable())
            return;
        log(*this, "thread starting");
        workerThread = std::thread(&InkSearchThread::eventLoop, this);
        // The first `handleTask` blocks on `taskMutex`, still held here, so the worker cannot
        // finish and clear `running` before this sets it.
        const std::lock_guard idleLock(idleMutex);
        running = true;
    }
    std::this_thread::yield();
}

void InkSearchThread::endThread() {
    if (!workerThread.joinable())
        return;
    log(*this, "thread will stop");
    {
        const std::lock_guard lock(taskMutex);
        setTask(StopTask);
        indexer->cancel(false);
    }
    log(*this, "thread stopping");
    // `taskMutex` must be free again by now, as the worker needs it to take the stop.
    workerThread.join();
    log(*this, "thread stopped");
}

bool InkSearchThread::isCurrentThread() const {
    return nivu::WorkerScope::worksFor(this);
}

void InkSearchThread::index(const InkField& field, const nivu::String& path) {
    post(IndexTask, {.ink = field, .path = path});
}

void InkSearchThread::index(const InkField& field, Indexer::WriteCallback write, void* user,
                            unsigned int flags) {
    post(IndexTask, {.ink = field, .writeCallback = write, .writeUserParam = user, .flags = flags});
}

void InkSearchThread::search(const InkField& field, const nivu::String& query,
                             Indexer::ReadCallback read, void* user) {
    post(SearchTask, {.ink = field, .query = query, .readCallback = read, .readUserParam = user});
}

void InkSearchThread::cancel() {
    const std::lock_guard lock(taskMutex);
    // Drops a task that was not taken yet. `idleCountAtPost` stays as it is, so `waitIdle` still
    // refers to the last index or search.
    setTask(CancelTask);
}

bool InkSearchThread::waitIdle() {
    log(*this, "App waiting for an idle search notification");
    std::unique_lock lock(idleMutex);
    // If `idleCount` is 3 at a post, the wait ends once the worker has found the slot empty again
    // and made it 4. Called from inside a run, the worker would wait for itself.
    idleCondition.wait(lock, [this] { return !running || idleCount != idleCountAtPost; });
    return !brokenIndex;
}

bool InkSearchThread::indexingProgressCallback(int done, int total, void* listener) {
    bool goesOn = true;
    tell(listener, [&](InkSearchListener& told) { goesOn = told.indexingProgress(done, total); });
    return goesOn;
}

bool InkSearchThread::searchProgressCallback(int done, int total, void* listener) {
    bool goesOn = true;
    tell(listener, [&](InkSearchListener& told) { goesOn = told.searchProgress(done, total); });
    return goesOn;
}

void InkSearchThread::canceledCallback(void* listener) {
    tell(listener, [](InkSearchListener& told) { told.searchCanceled(); });
}

std::ostream& operator<<(std::ostream& stream, const InkSearchThread& thread) {
    return stream << nivu::logName("InkSearchThread", thread.name);
}

void InkSearchThread::post(Task newTask, Arguments newArguments) {
    const std::lock_guard taskLock(taskMutex);
    // The replaced arguments end up in the parameter, which outlives both locks, so they are
    // destroyed outside them.
    std::swap(arguments, newArguments);
    setTask(newTask);
    const std::lock_guard idleLock(idleMutex);
    idleCountAtPost = idleCount;
    brokenIndex = false;
}

void InkSearchThread::setTask(Task newTask) {
    if (task != StopTask)
        task = newTask;
    workCondition.notify_one();
}

void InkSearchThread::eventLoop() {
    setThreadPriority(Lowest);
    const nivu::WorkerScope scope(this, nivu::Log::Runs);
    while (handleTask()) {
    }
    // The stop is taken without another `idleUpdate`, so it is `running` that releases those still
    // waiting.
    const std::lock_guard lock(idleMutex);
    running = false;
    idleCondition.notify_all();
}

bool InkSearchThread::handleTask() {
    std::unique_lock lock(taskMutex);
    // Counts once for each time the slot is found empty, not for each wake-up. A task posted
    // during a run is taken next, with no idle between the two.
    if (task == IdleTask) {
        idleUpdate();
        workCondition.wait(lock, [this] { return task != IdleTask; });
    }
    const Task taken = task;
    const Arguments takenArguments = std::exchange(arguments, {});
    setTask(IdleTask);
    lock.unlock();

    if (taken == IndexTask)
        runIndex(takenArguments);
    else if (taken == SearchTask)
        runSearch(takenArguments);
    else if (taken == CancelTask)
        indexer->cancel(true);
    return taken != StopTask;
}

void InkSearchThread::runIndex(const Arguments& taken) {
    // `writeCallback` alone tells the two forms of indexing apart. The cast keeps the low 16 bits
    // of the flags: 0x10001 arrives as 1.
    if (taken.writeCallback)
        indexer->index(taken.ink, taken.writeCallback, taken.writeUserParam,
                       static_cast<short>(taken.flags));
    else
        indexer->index(taken.ink, taken.path);
}

void InkSearchThread::runSearch(const Arguments& taken) {
    setThreadPriority(Highest);
    nivu::List<SearchResult> results =
        taken.readCallback
            ? indexer->search(taken.ink, taken.query, taken.readCallback, taken.readUserParam)
            : indexer->search(taken.ink, taken.query);
    log(*this, "Search results count: ", results.size());
    // Results from a broken index are withheld from the listener. The flag is set before the next
    // `idleUpdate`, so the caller that this wakes in `waitIdle` sees it.
    if (indexer->isIndexBroken()) {
        const std::lock_guard lock(idleMutex);
        brokenIndex = true;
    } else {
        tell(&listener, [&](InkSearchListener& told) { told.searchCallBack(results); });
    }
    setThreadPriority(Lowest);
}

void InkSearchThread::idleUpdate() {
    const std::lock_guard lock(idleMutex);
    ++idleCount;
    idleCondition.notify_all();
}

void InkSearchThread::setThreadPriority(Priority priority) const {
    int policy = 0;
    sched_param parameters = {};
    // The setting call below takes policy and priority together, so the current policy is read
    // first; if that fails, nothing is set.
    const bool known = pthread_getschedparam(pthread_self(), &policy, &parameters) == 0;
    parameters.sched_priority = priority == Highest ? sched_get_priority_max(SCHED_OTHER)
                                                    : sched_get_priority_min(SCHED_OTHER);
    if (known && pthread_setschedparam(pthread_self(), policy, &parameters) == 0)
        log(*this, "thread priority set to", priority == Highest ? "Highest" : "Lowest");
    else
        log(*this, "set thread priority failed.");
}

}  // namespace kx
