// The natives of the Java class ByteStream, the only ones outside quentacoreJNI.

#include <memory>
#include <sstream>
#include <string>
#include <vector>

#include "jni/javaexception.h"

extern "C" {

JNIEXPORT jlong JNICALL Java_com_quentacore_ByteStream_open(JNIEnv* env, jclass, jlong handle,
                                                            jobject) {
    try {
        const auto* const bytes = reinterpret_cast<const std::vector<char>*>(handle);
        if (!bytes)
            throw jni::JavaError{jni::NullPointerException,
                                 "std::vector< char > const & reference is null"};
        return reinterpret_cast<jlong>(
            new std::istringstream(std::string(bytes->begin(), bytes->end())));
    } catch (...) {
        jni::raiseCaughtException(env);
        return 0;
    }
}

/// Whether all that was asked of the stream was there.
JNIEXPORT jboolean JNICALL Java_com_quentacore_ByteStream_close(JNIEnv*, jclass, jlong handle) {
    const std::unique_ptr<std::istringstream> stream(reinterpret_cast<std::istringstream*>(handle));
    return !stream->fail();
}
}
