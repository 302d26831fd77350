#pragma once

// What a Java VM, or a host that loads the library itself, calls when it loads and unloads it.

#include <jni.h>

namespace jni {

/// What the callbacks of ink search need of Java. An entry is null when it was not found.
struct InkSearchJavaCache {
    /// Read without a lock: it is filled before its first use, and cleared after its last.
    static InkSearchJavaCache& instance();
    /// For natives, since a program that only loads the library calls no hook that fills it.
    static const InkSearchJavaCache& filled(JNIEnv* env);

    /// On a thread that finds the application's classes. Leaves no exception pending.
    void fill(JNIEnv* env);
    /// Without an environment the references are only forgotten.
    void clear(JNIEnv* env);

    jclass readableByteChannelClass = nullptr;
    jclass writableByteChannelClass = nullptr;
    jmethodID channelReadMethod = nullptr;
    jmethodID channelWriteMethod = nullptr;
    jclass inkSearchListenerClass = nullptr;
    jclass listSearchResultClass = nullptr;
    jmethodID searchCallBackMethod = nullptr;
    jmethodID configuredMethod = nullptr;
    jmethodID indexingProgressMethod = nullptr;
    jmethodID searchProgressMethod = nullptr;
    jmethodID searchCanceledMethod = nullptr;
    jmethodID listSearchResultConstructor = nullptr;
};

}  // namespace jni

// <jni.h> declares JNI_OnLoad and JNI_OnUnload.
extern "C" {

/// For a host that loads the library itself, on a thread of the VM: also finds the classes that
/// the library's threads call.
JNIEXPORT jint JNICALL JNI_OnLoadIndirect(JavaVM* vm);
/// Forgets the classes of ink search, and the proxies of input methods and user parameters, which
/// go on working.
JNIEXPORT void JNICALL JNI_OnUnloadIndirect(JavaVM* vm);
}
