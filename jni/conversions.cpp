#include "jni/conversions.h"

#include "jni/javacall.h"

namespace jni {

namespace {

template <class Bytes>
Bytes read(JNIEnv* env, jbyteArray array) {
    const jsize count = env->GetArrayLength(array);
    Bytes bytes(static_cast<std::size_t>(count), '\0');
    if (count > 0)
        env->GetByteArrayRegion(array, 0, count, reinterpret_cast<jbyte*>(bytes.data()));
    return bytes;
}

}  // namespace

bool readString(JNIEnv* env, jbyteArray array, nivu::String& text) {
    try {
        if (!array)
            throw JavaError{NullPointerException, "null string"};
        text = read<std::string>(env, array);
        return true;
    } catch (...) {
        raiseCaughtException(env);
        return false;
    }
}

std::vector<char> bytesOf(JNIEnv* env, jbyteArray array) {
    return read<std::vector<char>>(env, array);
}

jbyteArray newByteArray(JNIEnv* env, std::span<const char> bytes) {
    const auto count = static_cast<jsize>(bytes.size());
    const jbyteArray array = env->NewByteArray(count);
    if (array && count > 0)
        env->SetByteArrayRegion(array, 0, count, reinterpret_cast<const jbyte*>(bytes.data()));
    return array;
}

jstring newString(JNIEnv* env, std::string_view text) {
    static constinit JavaClass stringClass("java/lang/String");
    if (!stringClass.load(env))
        return nullptr;
    const jmethodID constructor =
        env->GetMethodID(stringClass.get(), "<init>", "([BLjava/lang/String;)V");
    const jbyteArray bytes = constructor ? newByteArray(env, text) : nullptr;
    const jstring charset = bytes ? env->NewStringUTF("UTF-8") : nullptr;
    if (!charset)
        return nullptr;
    return static_cast<jstring>(env->NewObject(stringClass.get(), constructor, bytes, charset));
}

JavaChars::~JavaChars() {
    if (characters)
        env->ReleaseStringUTFChars(string, characters);
}

bool JavaChars::take(JNIEnv* env, jstring string) {
    this->env = env;
    this->string = string;
    characters = string ? env->GetStringUTFChars(string, nullptr) : nullptr;
    return characters || !string;
}

bool BooleanResult::bind(JNIEnv* env, jobject atomicBoolean) {
    if (!atomicBoolean) {
        throwJavaException(env, NullPointerException, "null AtomicBoolean");
        return false;
    }
    target = atomicBoolean;
    setMethod = env->GetMethodID(env->GetObjectClass(target), "set", "(Z)V");
    if (!setMethod)
        report(
            "Cannot find the method set(boolean) of the parameter object, are you sure to use a "
            "AtomicBoolean as recommended.\n");
    return setMethod;
}

void BooleanResult::store(JNIEnv* env) const {
    if (!env->ExceptionCheck())
        env->CallVoidMethod(target, setMethod, static_cast<jboolean>(value));
}

}  // namespace jni
