#pragma once

#include <algorithm>
#include <condition_variable>
#include <list>
#include <mutex>
#include <thread>

namespace kx {

/// A callback and its user data that the runs of several threads share. Function: a pointer type.
template <class Function>
class SharedCallback {
public:
    void set(Function function, void* user) {
        const std::lock_guard lock(registrationMutex);
        registration = {function, user};
    }

    /// Also waits until no other thread is in a call with this user data.
    void remove(void* user) {
        std::unique_lock lock(registrationMutex);
        if (registration.user == user)
            registration = {};
        callEnded.wait(lock, [&] {
            return std::ranges::none_of(calls, [&](const Call& call) {
                return call.user == user && call.thread != std::this_thread::get_id();
            });
        });
    }

    /// Calls `use(function, user)` if there is a callback. No lock is held meanwhile.
    template <class Use>
    void call(Use use) {
        std::unique_lock lock(registrationMutex);
        const Registration current = registration;
        if (!current.function)
            return;
        const auto call = calls.insert(calls.end(), {current.user, std::this_thread::get_id()});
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
    };

    std::mutex registrationMutex;  ///< guards the two fields below
    Registration registration;
    std::list<Call> calls;
    std::condition_variable callEnded;
};

}  // namespace kx
