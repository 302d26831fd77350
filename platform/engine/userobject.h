/*
 * Lets a caller supply an object's behaviour through a user pointer, a destroy callback and tables
 * kept by interface number. A table has to be stored with setInterface() before interface() can
 * find it.
 */
#pragma once

#include <map>

#include "engine.h"

namespace kelantor {

/// An object whose work the caller does.
class UserObject : public Object {
public:
    explicit UserObject(const _kxUserObjectInitializer& initializer)
        : Object(type::userObject), userPointer(initializer.user), destroy(initializer.destroy) {}

    void* user() const { return userPointer; }
    void* exchangeUser(void* user) { return std::exchange(userPointer, user); }
    // Stores just the pointer, so the table must stay valid while it may be used. A later table
    // for the same number replaces the earlier one, and null counts as none.
    void setInterface(int32_t number, const void* table) { interfaces[number] = table; }

    /// The caller's own table; fails when it gave none.
    template <class Interface>
    const Interface& interface() const {
        const auto found = interfaces.find(Interface::number);
        if (found == interfaces.end() || !found->second)
            throw Failure{error::noSuchInterface};
        return *static_cast<const Interface*>(found->second);
    }

protected:
    void lastReferenceGoes() override {
        // Clears `destroy` before the call, so the callback runs at most once.
        if (auto* callback = std::exchange(destroy, nullptr))
            callback(&Engine::current(), this);
    }

private:
    void* userPointer;
    kxDestroyCallback* destroy;
    std::map<int32_t, const void*> interfaces;
};

}  // namespace kelantor
