#include "document/listenerlist.h"

#include <algorithm>
#include <mutex>
#include <utility>

#include "core/threads/runningcalls.h"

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
using Calls = RunningCalls<RunningCall>;

/// Never destroyed: saves still complete while the process exits.
Calls& calls() {
    static Calls& calls = *new Calls;
    return calls;
}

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
    const auto haveEnded = [&] { return !calls().any(mustEnd); };
    const auto isTakingLock = [](const RunningCall& call) { return call.thread->isTakingLock; };
    const auto mayNeedOurLocks = [&](const RunningCall& call) {
        // One that waits for the engine or for a removal may be waiting for any other listener.
        return mustEnd(call) && thisThread.newestLock &&
               (isTakingLock(call) || (call.thread->isWaiting && calls().any(isTakingLock)));
    };
    calls().changed.wait(lock, [&] { return haveEnded() || calls().any(mayNeedOurLocks); });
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
        const bool wasWaiting = std::exchange(thisThread.isWaiting, false);
        const auto leave = [wasWaiting] {
            --thisThread.callDepth;
            thisThread.isWaiting = wasWaiting;
        };
        ++thisThread.callDepth;
        calls().run(
            lock, {this, listener, &thisThread}, [&] { call(listener); }, leave);
    }
}

}  // namespace nivu
