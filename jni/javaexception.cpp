#include "jni/javaexception.h"

#include <exception>
#include <new>

namespace jni {

namespace {

const char* classNameOf(int code) {
    switch (code) {
        case OutOfMemoryError:
            return "java/lang/OutOfMemoryError";
        case IOException:
            return "java/io/IOException";
        case RuntimeException:
        case PureVirtualCall:
            return "java/lang/RuntimeException";
        case IndexOutOfBoundsException:
            return "java/lang/IndexOutOfBoundsException";
        case ArithmeticException:
            return "java/lang/ArithmeticException";
        case IllegalArgumentException:
            return "java/lang/IllegalArgumentException";
        case NullPointerException:
            return "java/lang/NullPointerException";
        default:
            return "java/lang/UnknownError";
    }
}

}  // namespace

void checkIndex(int index, int size, const char* message) {
    if (index < 0 || index >= size)
        throw JavaError{IndexOutOfBoundsException, message};
}

void raiseCaughtException(JNIEnv* env) {
    try {
        throw;
    } catch (const JavaError& error) {
        throwJavaException(env, error.code, error.message);
    } catch (const std::bad_alloc& error) {
        throwJavaException(env, OutOfMemoryError, error.what());
    } catch (const std::exception& error) {
        throwJavaException(env, RuntimeException, error.what());
    } catch (...) {
        throwJavaException(env, UnknownError, "Unknown exception in native code");
    }
}

}  // namespace jni

void throwJavaException(JNIEnv* env, int code, const char* message) {
    env->ExceptionClear();
    // Without such a class, the error that the search raised reaches Java in its place.
    if (const jclass type = env->FindClass(jni::classNameOf(code)))
        env->ThrowNew(type, message);
}
