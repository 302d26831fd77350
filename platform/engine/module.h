#pragma once

#include "engine.h"

/// How a part of the engine offers its objects and interfaces: its file defines one `Module`,
/// which modules.cpp lists.
namespace kelantor {

/// The ways to make an object of a type; null where there is none.
struct TypeEntry {
    int32_t number;
    Ref<Object> (*create)() = nullptr;
    Ref<Object> (*createFrom)(const void* initializer, size_t size) = nullptr;
    /// From the name and the records of a stored object.
    Ref<Object> (*load)(int32_t type, std::string name, std::string_view records) = nullptr;
};

struct InterfaceEntry {
    int32_t number;
    const void* table;
    bool (*isOf)(const Object& object);
};

struct Module {
    std::span<const TypeEntry> types;
    std::span<const InterfaceEntry> interfaces;
};

template <class T>
Ref<Object> create() {
    return make<T>();
}

/// For a class that is made from the record that callers pass.
template <class T, class Initializer>
Ref<Object> createFrom(const void* initializer, size_t size) {
    return make<T>(valueOf<Initializer>(initializer, size));
}

/// T: the class whose objects the interface is for.
template <class T, class Table>
constexpr InterfaceEntry interfaceOf(const Table& table) {
    return {Table::number, &table,
            [](const Object& object) { return dynamic_cast<const T*>(&object) != nullptr; }};
}

/// Fails when there is no such type.
const TypeEntry& typeEntry(int32_t number);
/// Null when there is no such interface.
const InterfaceEntry* interfaceEntry(int32_t number);

}  // namespace kelantor
