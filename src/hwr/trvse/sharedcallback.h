#pragma once

#include <mutex>
#include <thread>

#include "core/threads/runningcalls.h"

namespace kx {

/// A callback and its user data that the runs of several threads share. Function: a pointer type.
template <class Function>
class SharedCallback {
public:
    void set(Function function, void* user) {
        const std::lock_guard lock(calls.mutex);
        registration = {function, user};
    }

    /// Also waits until no other thread is in a call with this user data.
    void remove(void* user) {
        std::unique_lock lock(calls.mutex);
        if (registration.user == user)
            registration = {};
        const auto isAwaited = [user](const Call& call) {
            return call.user == user && call.thread != std::this_thread::get_id();
        };
        calls.changed.wait(lock, [&] { return !calls.any(isAwaited); });
    }

    /// Calls `use(function, user)` if there is a callback. No lock is held meanwhile.
    template <class Use>
    void call(Use use) {
        std::unique_lock lock(calls.mutex);
        const Registration current = registration;
        if (!current.function)
            return;
        calls.run(lock, {current.user, std::this_thread::get_id()},
                  [&] { use(current.function, current.user); });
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

    nivu::RunningCalls<Call> calls;
    Registration registration;  ///< under the mutex of the calls
};

}  // namespace kx
