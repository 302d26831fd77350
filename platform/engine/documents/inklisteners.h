#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "userobject.h"

namespace kelantor {

/// The listeners of one ink. They are called without a lock, while others come and go.
class InkListeners {
public:
    using Table = engineapi::InkListenerInterface;

    void add(UserObject& listener, Reference ink);
    /// Waits for its callbacks on other threads.
    void remove(UserObject& listener, Reference ink);

    template <class Callback, class... Arguments>
    void tell(Callback Table::*callback, Reference ink, Arguments... arguments) {
        for (const auto& registration : all()) {
            const Running running(*this, *registration);
            if (running.mayCall)
                registration->call(callback, ink, arguments...);
        }
    }

private:
    struct Registration {
        template <class Callback, class... Arguments>
        void call(Callback Table::*callback, Reference ink, Arguments... arguments) const {
            if (table.*callback)
                (table.*callback)(&Engine::current(), listener.get(), ink, arguments...);
        }

        const Ref<UserObject> listener;
        const Table& table;
        bool isRemoved = false;
        std::vector<std::thread::id> callers = {};
    };

    /// Notes this thread as a caller while it lives.
    struct Running {
        Running(InkListeners& owner, Registration& registration);
        ~Running();

        InkListeners& owner;
        Registration& registration;
        bool mayCall;
    };

    using Registrations = std::vector<std::shared_ptr<Registration>>;

    Registrations all() const;
    Registrations::iterator find(const UserObject& listener);

    mutable std::mutex mutex;  ///< guards the registrations; never held with another lock
    std::condition_variable callEnded;
    Registrations registrations;
};

}  // namespace kelantor
