/*
 * Keeps one registration for each listener and lets a removal wait for the calls still running in
 * it. Each Running enters its thread in callers and reads isRemoved under one lock, so remove
 * either sees the call and waits for it, or the call is not made. onAdded and onRemoved are called
 * after the mutex is released.
 */
#include "documents/inklisteners.h"

#include <algorithm>

namespace kelantor {

void InkListeners::add(UserObject& listener, Reference ink) {
    const auto added =
        std::make_shared<Registration>(Registration{Ref(&listener), listener.interface<Table>()});
    std::unique_lock lock(mutex);
    if (find(listener) != registrations.end())
        throw Failure{error::invalidOperation};
    registrations.push_back(added);
    lock.unlock();
    added->call(&Table::onAdded, ink);
}

void InkListeners::remove(UserObject& listener, Reference ink) {
    std::unique_lock lock(mutex);
    const auto found = find(listener);
    if (found == registrations.end())
        throw Failure{error::noSuchElement};
    const std::shared_ptr<Registration> removed = *found;
    registrations.erase(found);
    removed->isRemoved = true;
    // This thread's own entries do not count: a listener that removes itself from within a
    // callback would otherwise wait for itself forever.
    callEnded.wait(lock, [&] {
        return std::all_of(removed->callers.begin(), removed->callers.end(),
                           [](std::thread::id id) { return id == std::this_thread::get_id(); });
    });
    lock.unlock();
    removed->call(&Table::onRemoved, ink);
}

InkListeners::Running::Running(InkListeners& owner, Registration& registration)
    : owner(owner), registration(registration) {
    const std::lock_guard lock(owner.mutex);
    mayCall = !registration.isRemoved;
    registration.callers.push_back(std::this_thread::get_id());
}

InkListeners::Running::~Running() {
    const std::lock_guard lock(owner.mutex);
    auto& callers = registration.callers;
    // Takes out one entry only, as a thread whose callback leads to another call of the same
    // listener is listed once for each.
    callers.erase(std::find(callers.begin(), callers.end(), std::this_thread::get_id()));
    owner.callEnded.notify_all();
}

InkListeners::Registrations InkListeners::all() const {
    const std::lock_guard lock(mutex);
    return registrations;
}

InkListeners::Registrations::iterator InkListeners::find(const UserObject& listener) {
    return std::find_if(registrations.begin(), registrations.end(), [&](const auto& registration) {
        return registration->listener.get() == &listener;
    });
}

}  // namespace kelantor
