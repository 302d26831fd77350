#include "search/sharedsearchlistener.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <mutex>

#include "core/threads/runningcalls.h"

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
struct Waits : nivu::RunningCalls<Call> {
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

    // Under the mutex too
    std::uint64_t callsBegun = 0;
    std::map<ThreadId, ThreadId> forWorker, forCall;
};

/// Never destroyed: a worker may still run at exit.
Waits& waits() {
    static Waits& all = *new Waits;
    return all;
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
        const auto awaited = std::ranges::find_if(all.running, isAwaited);
        if (awaited == all.running.end())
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
    const Call call{this, listener, std::this_thread::get_id(), ++all.callsBegun};
    all.run(
        lock, call, [&] { use(*listener); }, [&] { all.reconsider(); });
}

bool SharedSearchListener::isThisThreadInCall() const {
    const std::lock_guard lock(waits().mutex);
    return waits().any([&](const Call& call) {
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
    all.runUnlocked(lock, wait, [&] {
        all.forWorker.erase(self);
        all.reconsider();
    });
}

}  // namespace kx
