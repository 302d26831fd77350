#pragma once

#include <algorithm>
#include <condition_variable>
#include <cstdint>
#include <list>
#include <mutex>
#include <thread>
#include <utility>

namespace kx {

/// A callback and its user data that the runs of several threads share. Function: a pointer type.
template <class Function>
class SharedCallback {
public:
    void set(Function function, void* user) {
        const std::lock_guard lock(registrationMutex);
        registration = {function, user};
    }

    /// Like `set`, and waits until no other thread is in a call with user data of earlier. From
    /// inside a call it waits only for the data that it replaces: two calls that both do this
    /// would wait for each other.
    void replace(Function function, void* user) {
        std::unique_lock lock(registrationMutex);
        void* const before = std::exchange(registration, {function, user}).user;
        const bool inCall = hasCallOfThisThread();
        waitForCalls(lock, [&, begun = callsBegun](const Call& call) {
            return call.number <= begun && call.user != user && (!inCall || call.user == before);
        });
    }

    /// Also waits until no other thread is in a call with this user data.
    void remove(void* user) {
        std::unique_lock lock(registrationMutex);
        if (registration.user == user)
            registration = {};
        waitForCalls(lock, [&](const Call& call) { return call.user == user; });
    }

    Function function() const {
        const std::lock_guard lock(registrationMutex);
        return registration.function;
    }

    bool isThisThreadInCall() const {
        const std::lock_guard lock(registrationMutex);
        return hasCallOfThisThread();
    }

    /// Calls `use(function, user)` if there is a callback. No lock is held meanwhile.
    template <class Use>
    void call(Use use) {
        std::unique_lock lock(registrationMutex);
        const Registration current = registration;
        if (!current.function)
            return;
        const auto call =
            calls.insert(calls.end(), {current.user, std::this_thread::get_id(), ++callsBegun});
        lock.unlock();
        use(current.function, current.user);
        lock.lock();
        calls.erase(call);
        callEnded.notify_all();
    }

private:
    struct Registration {
        Function function = nullptr;
        void* user = nullptr;
    };
    struct Call {
        void* user;
        std::thread::id thread;
        std::uint64_t number;
    };

    bool hasCallOfThisThread() const {
        return std::ranges::find(calls, std::this_thread::get_id(), &Call::thread) != calls.end();
    }

    template <class Predicate>
    void waitForCalls(std::unique_lock<std::mutex>& lock, Predicate isAwaited) {
        callEnded.wait(lock, [&] {
            return std::ranges::none_of(calls, [&](const Call& call) {
                return isAwaited(call) && call.thread != std::this_thread::get_id();
            });
        });
    }

    mutable std::mutex registrationMutex;  ///< guards the three fields below
    Registration registration;
    std::list<Call> calls;
    std::uint64_t callsBegun = 0;
    std::condition_variable callEnded;
};

}  // namespace kx
