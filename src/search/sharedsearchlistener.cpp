#include "search/sharedsearchlistener.h"

#include <algorithm>
#include <condition_variable>
#include <cstdint>
#include <list>
#include <map>
#include <mutex>

namespace kx {
namespace {

using ThreadId = std::thread::id;

struct Call {
    const SharedSearchListener* place;
    const InkSearchListener* listener;
    ThreadId thread;
    std::uint64_t number;
};

/// Who is in which listener, and who waits for whom. The waits never form a circle.
struct Waits {
    /// Whether the first is the second, or waits for it, if only through others.
    bool leadsTo(ThreadId from, ThreadId to) const {
        while (from != to) {
            if (forWorker.contains(from))
                from = forWorker.at(from);
            else if (forCall.contains(from))
                from = forCall.at(from);
            else
                return false;
        }
        return true;
    }

    /// Who waits for a call looks again whether it must, and may.
    void reconsider() {
        forCall.clear();
        changed.notify_all();
    }

    std::mutex mutex;  ///< guards all of this; no other lock is taken under it
    std::list<Call> calls;
    std::uint64_t callsBegun = 0;
    std::map<ThreadId, ThreadId> forWorker, forCall;
    std::condition_variable changed;
};

/// Never destroyed: a worker may still run at exit.
Waits& waits() {
    static Waits& all = *new Waits;
    return all;
}

/// Does the work outside the lock, and then, also after an exception, `finish` under it.
template <class Work, class Finish>
void runUnlocked(std::unique_lock<std::mutex>& lock, Work work, Finish finish) {
    struct Scope {
        std::unique_lock<std::mutex>& lock;
        Finish& finish;
        ~Scope() {
            lock.lock();
            finish();
            waits().reconsider();
        }
    } scope{lock, finish};
    lock.unlock();
    work();
}

}  // namespace

void SharedSearchListener::replace(InkSearchListener* listener) {
    Waits& all = waits();
    const ThreadId self = std::this_thread::get_id();
    std::unique_lock lock(all.mutex);
    current = listener;
    const auto isAwaited = [&, begun = all.callsBegun](const Call& call) {
        return call.place == this && call.number <= begun && call.listener != listener &&
               !all.leadsTo(call.thread, self);
    };
    all.changed.wait(lock, [&] {
        all.forCall.erase(self);
        const auto awaited = std::ranges::find_if(all.calls, isAwaited);
        if (awaited == all.calls.end())
            return true;
        all.forCall[self] = awaited->thread;
        return false;
    });
}

InkSearchListener* SharedSearchListener::get() const {
    const std::lock_guard lock(waits().mutex);
    return current;
}

void SharedSearchListener::call(const std::function<void(InkSearchListener&)>& use) {
    Waits& all = waits();
    std::unique_lock lock(all.mutex);
    InkSearchListener* const listener = current;
    if (!listener)
        return;
    const auto call = all.calls.insert(
        all.calls.end(), {this, listener, std::this_thread::get_id(), ++all.callsBegun});
    runUnlocked(
        lock, [&] { use(*listener); }, [&] { all.calls.erase(call); });
}

bool SharedSearchListener::isThisThreadInCall() const {
    const std::lock_guard lock(waits().mutex);
    return std::ranges::any_of(waits().calls, [&](const Call& call) {
        return call.place == this && call.thread == std::this_thread::get_id();
    });
}

void waitForWorker(ThreadId worker, const std::function<void()>& wait) {
    Waits& all = waits();
    const ThreadId self = std::this_thread::get_id();
    std::unique_lock lock(all.mutex);
    all.reconsider();  // a wait for a call gives way, so that no run is dropped for its sake
    if (all.leadsTo(worker, self))
        return;
    all.forWorker[self] = worker;
    runUnlocked(lock, wait, [&] { all.forWorker.erase(self); });
}

}  // namespace kx
