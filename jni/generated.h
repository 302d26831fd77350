#pragma once

// What the code that SWIG generates from `interface` needs, and nothing else does.

#include <algorithm>
#include <string_view>
#include <type_traits>

#include "core/list.h"
#include "jni/conversions.h"
#include "jni/javacall.h"
#include "jni/javaexception.h"

namespace jni {

/// Whether the native of this name takes 0 for its own object, and then does nothing: a delete,
/// or the setter of a field.
consteval bool takesNoObject(std::string_view name) {
    return name.starts_with("delete_") ||
           (name.ends_with("_set") && std::count(name.begin(), name.end(), '_') > 1);
}

template <class T>
T elementAt(const nivu::List<T>& list, int index) {
    if constexpr (std::is_empty_v<T>) {
        return T();  // all are alike
    } else {
        checkIndex(index, list.size());
        return list.at(index);
    }
}

/// Makes a comparison of `(Enumerator) E::Name = number`, so that the list of constants which Java
/// gets can be checked as it is written.
struct Enumerator {
    template <class E>
    constexpr explicit Enumerator(E value) : number(static_cast<long long>(value)) {}
    constexpr bool operator=(long long declared) const { return number == declared; }

    long long number;
};

}  // namespace jni

/// QUENTA_CHECK_ENUMERATION(E, First = 0, Second = 1), for up to 64 constants.
#define QUENTA_CHECK_ENUMERATION(...) QUENTA_RESCAN_64(QUENTA_CHECK_NEXT(__VA_ARGS__))
#define QUENTA_CHECK_NEXT(E, constant, ...)                                      \
    static_assert(((jni::Enumerator)E::constant), #E "::" #constant " in Java"); \
    __VA_OPT__(QUENTA_CHECK_LATER QUENTA_CALL(E, __VA_ARGS__))
#define QUENTA_CHECK_LATER() QUENTA_CHECK_NEXT
#define QUENTA_CALL ()
#define QUENTA_RESCAN_64(...) \
    QUENTA_RESCAN_16(QUENTA_RESCAN_16(QUENTA_RESCAN_16(QUENTA_RESCAN_16(__VA_ARGS__))))
#define QUENTA_RESCAN_16(...) \
    QUENTA_RESCAN_4(QUENTA_RESCAN_4(QUENTA_RESCAN_4(QUENTA_RESCAN_4(__VA_ARGS__))))
#define QUENTA_RESCAN_4(...) QUENTA_RESCAN(QUENTA_RESCAN(QUENTA_RESCAN(QUENTA_RESCAN(__VA_ARGS__))))
#define QUENTA_RESCAN(...) __VA_ARGS__
