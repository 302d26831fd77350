#include "jni/hooks.h"

#include <mutex>
#include <utility>

#include "core/jnienv.h"
#include "jni/proxylistener.h"
#include "jni/proxyuserparams.h"

namespace jni {

namespace {

void findClass(JNIEnv* env, jclass& entry, const char* name) {
    const jclass found = env->FindClass(name);
    const auto kept = static_cast<jclass>(found ? env->NewGlobalRef(found) : nullptr);
    if (!kept)
        env->ExceptionClear();
    else if (const jclass before = std::exchange(entry, kept))
        env->DeleteGlobalRef(before);
}

jmethodID findMethod(JNIEnv* env, jclass type, const char* name, const char* signature) {
    const jmethodID found = type ? env->GetMethodID(type, name, signature) : nullptr;
    if (!found)
        env->ExceptionClear();
    return found;
}

}  // namespace

InkSearchJavaCache& InkSearchJavaCache::instance() {
    static constinit InkSearchJavaCache cache;
    return cache;
}

const InkSearchJavaCache& InkSearchJavaCache::filled(JNIEnv* env) {
    static constinit std::mutex fillingMutex;
    const std::lock_guard lock(fillingMutex);
    InkSearchJavaCache& cache = instance();
    if (!cache.channelReadMethod || !cache.searchCallBackMethod || !cache.listSearchResultClass)
        cache.fill(env);
    return cache;
}

void InkSearchJavaCache::fill(JNIEnv* env) {
    const kx::utils::LocalRefHelper frame(env, true);
    findClass(env, readableByteChannelClass, "java/nio/channels/ReadableByteChannel");
    findClass(env, writableByteChannelClass, "java/nio/channels/WritableByteChannel");
    const char* const transfer = "(Ljava/nio/ByteBuffer;)I";
    channelReadMethod = findMethod(env, readableByteChannelClass, "read", transfer);
    channelWriteMethod = findMethod(env, writableByteChannelClass, "write", transfer);

    findClass(env, inkSearchListenerClass, "com/quentacore/InkSearchListener");
    findClass(env, listSearchResultClass, "com/quentacore/ListSearchResult");
    const jclass listener = inkSearchListenerClass;
    searchCallBackMethod = findMethod(env, listener, "searchCallBack", "(Ljava/util/List;)V");
    configuredMethod = findMethod(env, listener, "configured", "(Lcom/quentacore/InkSearch;I)V");
    indexingProgressMethod = findMethod(env, listener, "indexingProgress", "(II)Z");
    searchProgressMethod = findMethod(env, listener, "searchProgress", "(II)Z");
    searchCanceledMethod = findMethod(env, listener, "searchCanceled", "()V");
    listSearchResultConstructor = findMethod(env, listSearchResultClass, "<init>", "(JZ)V");
}

void InkSearchJavaCache::clear(JNIEnv* env) {
    for (const jclass kept : {readableByteChannelClass, writableByteChannelClass,
                              inkSearchListenerClass, listSearchResultClass})
        if (env && kept)
            env->DeleteGlobalRef(kept);
    *this = InkSearchJavaCache();
}

}  // namespace jni

JNIEXPORT jint JNICALL JNI_OnLoad(JavaVM* vm, void*) {
    javaVM = vm;
    return JNI_VERSION_1_4;
}

JNIEXPORT void JNICALL JNI_OnUnload(JavaVM*, void*) {}

JNIEXPORT jint JNICALL JNI_OnLoadIndirect(JavaVM* vm) {
    javaVM = vm;
    if (JNIEnv* const env = nivu::currentJavaEnvironment()) {
        kx::utils::QuentaCoreClassPool::loadClasses();
        jni::InkSearchJavaCache::instance().fill(env);
    }
    return JNI_VERSION_1_4;
}

JNIEXPORT void JNICALL JNI_OnUnloadIndirect(JavaVM*) {
    kx::ProxyListenerTable::clear();
    kx::ProxyInkItemUserParamsListenerTable::clear();
    geometry::ProxyGeometryUserParamsListenerTable::clear();
    jni::InkSearchJavaCache::instance().clear(nivu::currentJavaEnvironment());
}
