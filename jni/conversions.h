#pragma once

// How values cross between Java and C++. What fails here leaves a Java exception pending and
// throws nothing; the native then returns at once.

#include <jni.h>

#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "core/string.h"
#include "jni/ballast.h"
#include "jni/javaexception.h"

namespace jni {

/// Exactly the bytes of the array, whatever they are. False for null too.
bool readString(JNIEnv* env, jbyteArray array, nivu::String& text);
/// The array must not be null. May throw `std::bad_alloc`.
std::vector<char> bytesOf(JNIEnv* env, jbyteArray array);
jbyteArray newByteArray(JNIEnv* env, std::span<const char> bytes);
/// Decoded as UTF-8, whatever the platform's charset; what is none becomes U+FFFD. Makes local
/// references.
jstring newString(JNIEnv* env, std::string_view text);

/// The handle of a new object that Java owns.
template <class T, class Value>
jlong ownedCopy(JNIEnv* env, Value&& value) {
    try {
        const auto* const copy = new T(std::forward<Value>(value));
        addBallast(env, unseenBytes(*copy));
        return reinterpret_cast<jlong>(copy);
    } catch (...) {
        raiseCaughtException(env);
        return 0;
    }
}

/// The modified UTF-8 of a Java string, for one scope.
class JavaChars {
public:
    JavaChars() = default;
    ~JavaChars();
    JavaChars(const JavaChars&) = delete;
    JavaChars& operator=(const JavaChars&) = delete;

    /// A null string is no failure.
    bool take(JNIEnv* env, jstring string);
    const char* get() const { return characters; }

private:
    JNIEnv* env = nullptr;
    jstring string = nullptr;
    const char* characters = nullptr;
};

/// A bool that an operation writes, on its way into an AtomicBoolean.
class BooleanResult {
public:
    bool bind(JNIEnv* env, jobject atomicBoolean);
    void store(JNIEnv* env) const;

    bool value = false;

private:
    jobject target = nullptr;
    jmethodID setMethod = nullptr;
};

}  // namespace jni
