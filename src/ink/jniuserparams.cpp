/*
 * Ties an integer id to an object held in a registry on the Java side. Each operation opens a
 * `RegistryCall` for its environment and makes sure the class and method ids it needs are known
 * before it calls Java. The class and the two methods for adding and removing are kept
 * process-wide in atomics, so later calls on any thread reuse them. Failures are reported and
 * leave the id at -1 or give null, and an exception thrown by the registry is cleared on the way.
 */
#include "ink/jniuserparams.h"

#include <atomic>

#include "core/jnienv.h"

namespace kx {

namespace {

using utils::LocalRefHelper;
using utils::QuentaCoreClassPool;
using utils::report;

// The registry on the Java side. Filled by whoever comes first, never released.
constinit std::atomic<jclass> registryClass{nullptr};
// Method ids hold as long as the class stays loaded, which the global reference in `registryClass`
// ensures.
constinit std::atomic<jmethodID> addMethod{nullptr};
constinit std::atomic<jmethodID> removeMethod{nullptr};

/// Java for one call to the registry. An exception that is pending, as when a native that has
/// raised one lets go of its items, is set aside meanwhile.
class RegistryCall : public LocalRefHelper {
public:
    // JNI permits few calls while an exception is pending, so it is cleared here and thrown again
    // at the end.
    RegistryCall() : LocalRefHelper(true), setAside(env ? env->ExceptionOccurred() : nullptr) {
        if (setAside)
            env->ExceptionClear();
    }
    // Runs before the base class is destroyed, so `env` can still be used.
    ~RegistryCall() {
        if (setAside)
            env->Throw(setAside);
    }

private:
    const jthrowable setAside;
};

/// A thread that was attached natively finds only the platform's own classes by name, so what the
/// load hook found comes first.
jclass findRegistryClass(JNIEnv* env) {
    const jclass pooled = QuentaCoreClassPool::loadedClass(utils::USERPARAMSGREFHELPER_CLASS);
    const jclass found = pooled ? pooled : env->FindClass(utils::userParamsRegistryClass);
    // A local reference would end with the native call and be of no use to other threads.
    const jobject kept = found ? env->NewGlobalRef(found) : nullptr;
    // A failed lookup leaves a Java exception pending, which would disturb the next call.
    if (!kept)
        env->ExceptionClear();
    return static_cast<jclass>(kept);
}

bool fillClass(JNIEnv* env) {
    if (registryClass)
        return true;
    const jclass found = findRegistryClass(env);
    jclass before = nullptr;
    // Two threads may get here at once: the first to store wins and the other deletes its own
    // reference. When nothing was found, null replaces null and the next call tries again.
    if (!registryClass.compare_exchange_strong(before, found))
        env->DeleteGlobalRef(found);
    return registryClass;
}

// Needs `registryClass` filled.
jmethodID findMethod(JNIEnv* env, const char* name, const char* signature) {
    const jmethodID found = env->GetStaticMethodID(registryClass, name, signature);
    if (!found)
        env->ExceptionClear();
    return found;
}

bool fillMethod(JNIEnv* env, std::atomic<jmethodID>& method, const char* name,
                const char* signature) {
    // Threads that race here store the same id, so no lock is needed. A failed lookup stores null
    // and is repeated next time.
    if (!method)
        method = findMethod(env, name, signature);
    return method;
}

bool fillRegistry(JNIEnv* env) {
    // The class comes first because the method lookups read it.
    if (!fillClass(env)) {
        report("Cannot find UserParamsGrefHelper class");
        return false;
    }
    if (!fillMethod(env, addMethod, "addUserParams", "(Ljava/lang/Object;)I")) {
        report("Cannot get UserParamsGrefHelper addUserParams method id\n");
        return false;
    }
    if (!fillMethod(env, removeMethod, "removeUserParams", "(I)Ljava/lang/Object;")) {
        report("Cannot get UserParamsGrefHelper removeUserParams method id\n");
        return false;
    }
    return true;
}

/// Whether Java threw; its exception ends here.
bool clearException(JNIEnv* env) {
    if (!env->ExceptionCheck())
        return false;
    env->ExceptionClear();
    return true;
}

/// A local reference, null when there is none or Java threw.
jobject callWithId(JNIEnv* env, jmethodID method, int id) {
    // The result means nothing when Java threw, so the exception is checked before it is passed
    // on.
    const jobject result = env->CallStaticObjectMethod(registryClass, method, id);
    return clearException(env) ? nullptr : result;
}

}  // namespace

// Takes over an entry that exists already, without asking the registry for it; the destructor will
// remove it. The id is stored only when the removing method is known.
JniInkItemUserParams::JniInkItemUserParams(int id) {
    const RegistryCall java;
    if (!java.env)
        report(
            "Cannot get java VM environment :::: JniInkItemUserParams constructor from Id ::::\n");
    else if (fillRegistry(java.env))
        userParamsId = id;
}

JniInkItemUserParams::JniInkItemUserParams(jobject object) {
    const RegistryCall java;
    if (!java.env) {
        report(
            "Cannot get java VM environment :::: JniInkItemUserParams constructor from java object "
            "::::\n");
        return;
    }
    if (!fillRegistry(java.env))
        return;
    const int id = java.env->CallStaticIntMethod(registryClass, addMethod, object);
    // -1 is the registry's sign of failure as well as the mark for no entry.
    if (clearException(java.env) || id == -1)
        report("Fail calling UserParamsGrefHelper addUserParams method\n");
    else
        userParamsId = id;
}

JniInkItemUserParams::~JniInkItemUserParams() {
    // No entry was made or taken over, so Java is not called.
    if (userParamsId == -1)
        return;
    const RegistryCall java;
    if (!java.env)
        report("Cannot get java VM environment :::: ~JniInkItemUserParams ::::\n");
    else if (!callWithId(java.env, removeMethod, userParamsId))
        report("Fail calling UserParamsGrefHelper removeUserParams method\n");
}

void JniInkItemUserParams::findRegistry() {
    const RegistryCall java;
    // The outcome is not needed here, as later calls try again.
    if (java.env)
        fillRegistry(java.env);
}

jobject JniInkItemUserParams::getObject() const {
    const RegistryCall java;
    if (!java.env)
        return nullptr;
    // Needs just the class, so a missing add or remove method does not stop a read.
    if (!fillClass(java.env)) {
        report("Cannot find UserParamsGrefHelper class\n");
        return nullptr;
    }
    const jmethodID getMethod = findMethod(java.env, "getUserParams", "(I)Ljava/lang/Object;");
    if (!getMethod) {
        report("Cannot get UserParamsGrefHelper getUserParams method id\n");
        return nullptr;
    }
    const jobject object = callWithId(java.env, getMethod, userParamsId);
    if (!object) {
        report("Fail calling UserParamsGrefHelper getUserParams method\n");
        return nullptr;
    }
    // The object came as a local reference; the global one outlives this call.
    return java.env->NewGlobalRef(object);
}

}  // namespace kx
