#pragma once

// The collector sees a small object where Java owns a whole page, and would let gigabytes of them
// pile up before they fill the heap. So with each it is given as much garbage of its own.

#include <jni.h>

#include <cstddef>

#include "core/list.h"

namespace kx {
class Archive;
class InkField;
}  // namespace kx
namespace nivu {
class Stroke;
}

namespace jni {

/// About how many bytes may live on only because Java owns a copy of the value.
template <class T>
constexpr std::size_t unseenBytes(const T&) {
    return 0;
}
template <class T>
std::size_t unseenBytes(const nivu::List<T>& list) {
    return static_cast<std::size_t>(list.size()) * sizeof(T);
}
std::size_t unseenBytes(const kx::InkField& field);
std::size_t unseenBytes(const kx::Archive& archive);
std::size_t unseenBytes(const nivu::Stroke& stroke);

/// Leaves no exception pending.
void addBallast(JNIEnv* env, std::size_t bytes);

}  // namespace jni
