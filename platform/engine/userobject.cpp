#include <map>

#include "module.h"

namespace kelantor {

namespace {

/// An object whose work the caller does.
class UserObject : public Object {
public:
    explicit UserObject(const _kxUserObjectInitializer& initializer)
        : Object(type::userObject), userPointer(initializer.user), destroy(initializer.destroy) {}

    void* user() const { return userPointer; }
    void* exchangeUser(void* user) { return std::exchange(userPointer, user); }
    void setInterface(int32_t number, const void* table) { interfaces[number] = table; }

protected:
    void lastReferenceGoes() override {
        if (auto* callback = std::exchange(destroy, nullptr))
            callback(&Engine::current(), this);
    }

private:
    void* userPointer;
    kxDestroyCallback* destroy;
    std::map<int32_t, const void*> interfaces;
};

constexpr TypeEntry types[] = {
    {.number = type::userObject, .createFrom = createFrom<UserObject, _kxUserObjectInitializer>},
};

constexpr engineapi::UserObjectInterface userObjectInterface = {
    .user = operation<&UserObject::user>,
    .exchangeUser = operation<&UserObject::exchangeUser>,
    .setInterface = operation<&UserObject::setInterface>,
};

constexpr InterfaceEntry interfaces[] = {interfaceOf<UserObject>(userObjectInterface)};

}  // namespace

extern const Module userObjectModule;
const Module userObjectModule = {types, interfaces};

}  // namespace kelantor
