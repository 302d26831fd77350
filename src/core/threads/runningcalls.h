#pragma once

#include <algorithm>
#include <condition_variable>
#include <list>
#include <mutex>

namespace nivu {

/// The calls of listeners that are running now, on any thread, so that whoever takes a listener
/// away can wait until it has returned. What a `Call` holds, and for which calls one may wait
/// without closing a circle, is the user's matter.
template <class Call>
struct RunningCalls {
    using Lock = std::unique_lock<std::mutex>;

    /// Notes the call for as long as `work` runs; otherwise like `runUnlocked`.
    template <class Work, class Finish>
    void run(Lock& lock, const Call& call, Work work, Finish finish) {
        const auto entry = running.insert(running.end(), call);
        runUnlocked(lock, work, [&] {
            running.erase(entry);
            finish();
        });
    }
    template <class Work>
    void run(Lock& lock, const Call& call, Work work) {
        run(lock, call, work, [] {});
    }

    /// Lets go of the lock for `work`. Then, also after an exception, does `finish` under it and
    /// wakes those who wait.
    template <class Work, class Finish>
    void runUnlocked(Lock& lock, Work work, Finish finish) {
        struct Scope {
            Lock& lock;
            Finish& finish;
            std::condition_variable& changed;

            ~Scope() {
                lock.lock();
                finish();
                changed.notify_all();
            }
        } scope{lock, finish, changed};
        lock.unlock();
        work();
    }

    /// Under the lock.
    template <class Predicate>
    bool any(Predicate isMeant) const {
        return std::ranges::any_of(running, isMeant);
    }

    std::mutex mutex;  ///< guards `running` and the user's listeners; no other is taken under it
    std::condition_variable changed;
    std::list<Call> running;
};

}  // namespace nivu
