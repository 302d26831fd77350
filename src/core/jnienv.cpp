#include "core/jnienv.h"

#include <android/log.h>

JavaVM* javaVM = nullptr;

namespace {

/// JNI_OK, JNI_EDETACHED or another error.
jint getEnvironment(JNIEnv** env) {
    return javaVM ? javaVM->GetEnv(reinterpret_cast<void**>(env), JNI_VERSION_1_4) : JNI_ERR;
}

/// The device's headers declare the first parameter as JNIEnv**, a JDK's as void**.
template <class Environment>
jint attach(jint (JavaVM::*attachThread)(Environment**, void*), JNIEnv** env) {
    return (javaVM->*attachThread)(reinterpret_cast<Environment**>(env), nullptr);
}

bool pushLocalFrame(JNIEnv* env) {
    if (env->PushLocalFrame(16) == JNI_OK)
        return true;
    env->ExceptionClear();
    return false;
}

}  // namespace

namespace nivu {

JNIEnv* currentJavaEnvironment() {
    JNIEnv* env = nullptr;
    return getEnvironment(&env) == JNI_OK ? env : nullptr;
}

JNIEnv* attachCurrentThread() {
    JNIEnv* env = nullptr;
    return javaVM && attach(&JavaVM::AttachCurrentThreadAsDaemon, &env) == JNI_OK ? env : nullptr;
}

void detachCurrentThread() {
    if (javaVM)
        javaVM->DetachCurrentThread();
}

JNIEnvHolder::JNIEnvHolder(bool pushFrame) {
    const jint result = getEnvironment(&env);
    if (result == JNI_EDETACHED) {
        env = attachCurrentThread();
        if (!env)
            throw "Unable to attach current thread to JVM";
        attached = true;
    } else if (result != JNI_OK) {
        throw "Unable to get JNI environment";
    }
    if (pushFrame)
        openFrame();
}

JNIEnvHolder::JNIEnvHolder(JNIEnv* environment, bool pushFrame) : env(environment) {
    if (pushFrame)
        openFrame();
}

JNIEnvHolder::~JNIEnvHolder() {
    for (; !localRefs.empty(); localRefs.pop_back())
        env->DeleteLocalRef(localRefs.back());
    // A thread attached here has no Java caller that the exception could reach.
    if (!raised || attached)
        env->ExceptionClear();
    if (framePushed)
        env->PopLocalFrame(nullptr);
    if (attached)
        detachCurrentThread();
}

jclass JNIEnvHolder::findClass(const char* name) {
    const jclass found = env->FindClass(name);
    if (found)
        localRefs.push_back(found);
    else
        env->ExceptionClear();
    return found;
}

jclass JNIEnvHolder::objectClass(jobject object) {
    const jclass found = env->GetObjectClass(object);
    localRefs.push_back(found);
    return found;
}

void JNIEnvHolder::throwJavaException(const char* className, const char* message) {
    env->ExceptionClear();
    // Without such a class, the error that the search raised reaches Java in its place.
    raised = true;
    const jclass exceptionClass = env->FindClass(className);
    if (!exceptionClass)
        return;
    localRefs.push_back(exceptionClass);
    env->ThrowNew(exceptionClass, message);
}

void JNIEnvHolder::openFrame() {
    framePushed = pushLocalFrame(env);
    if (framePushed)
        return;
    if (attached)
        detachCurrentThread();
    throw "Can't push local frame";
}

}  // namespace nivu

namespace kx::utils {

void report(const std::string& text) {
    constexpr int debugPriority = 3;
    __android_log_write(debugPriority, "JNI", text.c_str());
}

LocalRefHelper::LocalRefHelper(bool pushFrame)
    : LocalRefHelper(nivu::currentJavaEnvironment(), pushFrame) {}

LocalRefHelper::LocalRefHelper(JNIEnv* environment, bool pushFrame)
    : env(environment), framePushed(env && pushFrame && pushLocalFrame(env)) {}

LocalRefHelper::~LocalRefHelper() {
    if (framePushed)
        env->PopLocalFrame(nullptr);
}

bool QuentaCoreClassPool::loadClasses() {
    if (instance().contains(USERPARAMSGREFHELPER_CLASS))
        return true;
    const LocalRefHelper java(true);
    if (!java.env)
        return false;
    const jclass found = java.env->FindClass(classNames().value(USERPARAMSGREFHELPER_CLASS));
    const jobject kept = found ? java.env->NewGlobalRef(found) : nullptr;
    if (!kept) {
        java.env->ExceptionClear();
        return false;
    }
    instance().insert(USERPARAMSGREFHELPER_CLASS, static_cast<jclass>(kept));
    return true;
}

jclass QuentaCoreClassPool::loadedClass(QuentaCore_CLASS which) {
    return instance().value(which);
}

const nivu::Map<QuentaCore_CLASS, const char*>& QuentaCoreClassPool::classNames() {
    static const auto* names = [] {
        auto* map = new nivu::Map<QuentaCore_CLASS, const char*>;
        map->insert(USERPARAMSGREFHELPER_CLASS, userParamsRegistryClass);
        return map;
    }();
    return *names;
}

nivu::Map<QuentaCore_CLASS, jclass>& QuentaCoreClassPool::instance() {
    static auto* pool = new nivu::Map<QuentaCore_CLASS, jclass>;  // workers may read it at exit
    return *pool;
}

}  // namespace kx::utils
