/*
 * Registers UserObject with the engine: one type, created from an initializer that the caller
 * fills in, and one interface to read or exchange its user pointer and to set its tables.
 */
#include "userobject.h"

#include "module.h"

namespace kelantor {

namespace {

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
