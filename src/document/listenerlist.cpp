#include "document/listenerlist.h"

#include <algorithm>
#include <condition_variable>
#include <list>
#include <mutex>
#include <utility>

namespace nivu {

namespace {

struct ThreadState {
    int callDepth = 0;                             ///< how many listeners it is inside of
    bool isWaiting = false;                        ///< for the engine, or for a listener to return
    bool isTakingLock = false;                     ///< noted only inside a listener
    ListenerListBase::Lock* newestLock = nullptr;  ///< no other thread looks at it
};

thread_local ThreadState thisThread;

struct RunningCall {
    const ListenerListBase* list;
    const void* listener;
    const ThreadState* thread;
};

/// One for all lists, since a thread may be inside the listeners of several. The mutex guards the
/// lists and the states of the threads too.
struct Calls {
    std::mutex mutex;
    std::condition_variable changed;
    std::list<RunningCall> running;
};

/// Never destroyed: saves still complete while the process exits.
Calls& calls() {
    static Calls& calls = *new Calls;
    return calls;
}

/// Notes a call, and lets go of the lock for as long as it runs.
class CallScope {
public:
    CallScope(std::unique_lock<std::mutex>& lock, const ListenerListBase* list,
              const void* listener)
        : lock(lock),
          entry(calls().running.insert(calls().running.end(), {list, listener, &thisThread})),
          wasWaiting(std::exchange(thisThread.isWaiting, false)) {
        ++thisThread.callDepth;
        lock.unlock();
    }

    ~CallScope() {
        lock.lock();
        --thisThread.callDepth;
        thisThread.isWaiting = wasWaiting;
        calls().running.erase(entry);
        calls().changed.notify_all();
    }

private:
    std::unique_lock<std::mutex>& lock;
    const std::list<RunningCall>::iterator entry;
    const bool wasWaiting;
};

void noteTakingLock(bool isTaking) {
    if (thisThread.callDepth == 0)
        return;
    const std::lock_guard lock(calls().mutex);
    thisThread.isTakingLock = isTaking;
    calls().changed.notify_all();
}

}  // namespace

ListenerListBase::Waiting::Waiting() {
    const std::lock_guard lock(calls().mutex);
    wasWaiting = std::exchange(thisThread.isWaiting, true);
    calls().changed.notify_all();
}

ListenerListBase::Waiting::~Waiting() {
    const std::lock_guard lock(calls().mutex);
    thisThread.isWaiting = wasWaiting;
}

bool ListenerListBase::Lock::take() {
    noteTakingLock(true);
    const bool isTaken = lock();
    noteTakingLock(false);
    if (isTaken)
        older = std::exchange(thisThread.newestLock, this);
    return isTaken;
}

void ListenerListBase::Lock::release() {
    Lock** link = &thisThread.newestLock;
    while (*link && *link != this)
        link = &(*link)->older;
    if (*link)
        *link = older;
    unlock();
}

void ListenerListBase::add(void* listener, Order order) {
    const std::lock_guard lock(calls().mutex);
    if (!listener || std::count(listeners.begin(), listeners.end(), listener))
        return;
    listeners.push_back(listener);
    if (order == Order::ofAddress)
        std::sort(listeners.begin(), listeners.end(), std::less<void*>());
}

bool ListenerListBase::remove(void* listener) {
    const Waiting waiting;
    std::unique_lock lock(calls().mutex);
    const bool wasThere = std::erase(listeners, listener) > 0;
    const auto mustEnd = [&](const RunningCall& call) {
        const bool mayWaitForUs = thisThread.callDepth > 0 && call.thread->isWaiting;
        return call.list == this && call.listener == listener && !mayWaitForUs;
    };
    const auto haveEnded = [&] { return std::ranges::none_of(calls().running, mustEnd); };
    const auto mayNeedOurLocks = [&](const RunningCall& call) {
        return mustEnd(call) && call.thread->isTakingLock && thisThread.newestLock;
    };
    calls().changed.wait(
        lock, [&] { return haveEnded() || std::ranges::any_of(calls().running, mayNeedOurLocks); });
    if (haveEnded())
        return wasThere;

    lock.unlock();
    std::vector<Lock*> held;
    while (Lock* const newest = thisThread.newestLock) {
        held.insert(held.begin(), newest);
        newest->release();
    }
    lock.lock();
    calls().changed.wait(lock, haveEnded);
    lock.unlock();
    for (Lock* each : held)
        each->take();
    return wasThere;
}

void ListenerListBase::tell(const std::function<void(void*)>& call) const {
    std::unique_lock lock(calls().mutex);
    const std::vector<void*> atFirst = listeners;
    for (void* listener : atFirst) {
        if (!std::count(listeners.begin(), listeners.end(), listener))
            continue;
        const CallScope scope(lock, this, listener);
        call(listener);
    }
}

}  // namespace nivu
