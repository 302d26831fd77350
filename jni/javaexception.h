#pragma once

// How a failure of the library or of a native reaches Java: as one of a few exceptions.

#include <jni.h>

namespace jni {

/// The exceptions that natives raise in Java.
enum ExceptionCode : int {
    OutOfMemoryError = 1,
    IOException = 2,
    RuntimeException = 3,
    IndexOutOfBoundsException = 4,
    ArithmeticException = 5,
    IllegalArgumentException = 6,
    NullPointerException = 7,
    PureVirtualCall = 8,  ///< a RuntimeException too
    UnknownError = 9
};

/// What the code behind a native throws to end it with this exception in Java.
struct JavaError {
    ExceptionCode code;
    const char* message;
};

/// Throws an IndexOutOfBoundsException's `JavaError` unless 0 <= index < size.
void checkIndex(int index, int size, const char* message = "index out of range");

/// Inside a `catch`: raises in Java what stands for the C++ exception.
void raiseCaughtException(JNIEnv* env);

}  // namespace jni

/// Takes the place of an exception that is pending; the native then returns at once. A code that
/// is no `jni::ExceptionCode` gives an UnknownError.
void throwJavaException(JNIEnv* env, int code, const char* message);
