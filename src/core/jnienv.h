#pragma once

#include <jni.h>

#include <string>
#include <vector>

#include "core/map.h"

// Reaching the Java VM from any thread: environments, local references and known classes.

/// The Java VM of the process, null until the load hook stores it.
extern JavaVM* javaVM;

namespace nivu {

/// The calling thread's environment, or null when it has none.
JNIEnv* currentJavaEnvironment();
/// Attaches the calling thread as a daemon, which keeps no program from ending. Null when that
/// fails or there is no Java VM.
JNIEnv* attachCurrentThread();
void detachCurrentThread();

/// Java for one scope: attaches the thread when needed, deletes the local references made
/// through it. Throws a `const char*` when there is no environment or no frame to be had.
class JNIEnvHolder {
public:
    explicit JNIEnvHolder(bool pushFrame);
    JNIEnvHolder(JNIEnv* environment, bool pushFrame);
    ~JNIEnvHolder();
    JNIEnvHolder(const JNIEnvHolder&) = delete;
    JNIEnvHolder& operator=(const JNIEnvHolder&) = delete;

    /// Null when there is no such class; no exception is left pending.
    jclass findClass(const char* name);
    jclass objectClass(jobject object);
    /// The exception reaches Java when the native call returns.
    void throwJavaException(const char* className, const char* message);

    JNIEnv* env = nullptr;

private:
    void openFrame();

    bool attached = false;
    bool framePushed = false;
    bool raised = false;  ///< an exception thrown through this holder is pending
    std::vector<jobject> localRefs;
};

}  // namespace nivu

namespace kx::utils {

/// Writes to the platform log under the tag "JNI".
void report(const std::string& text);

/// The thread's Java environment for one scope, with a frame for local references; never attaches.
class LocalRefHelper {
public:
    explicit LocalRefHelper(bool pushFrame);
    LocalRefHelper(JNIEnv* environment, bool pushFrame);
    ~LocalRefHelper();
    LocalRefHelper(const LocalRefHelper&) = delete;
    LocalRefHelper& operator=(const LocalRefHelper&) = delete;

    JNIEnv* env = nullptr;  ///< null when the thread has no environment

private:
    bool framePushed = false;
};

/// The Java class that keeps the user parameters of ink items.
inline constexpr char userParamsRegistryClass[] = "com/quentacore/UserParamsGrefHelper";

enum QuentaCore_CLASS { USERPARAMSGREFHELPER_CLASS = 0 };

/// Global references to the Java classes that native threads call.
class QuentaCoreClassPool {
public:
    /// Called by the load hook, before other threads use the pool. False when a class is missing.
    static bool loadClasses();
    /// Null before the class was loaded.
    static jclass loadedClass(QuentaCore_CLASS which);
    static const nivu::Map<QuentaCore_CLASS, const char*>& classNames();

private:
    static nivu::Map<QuentaCore_CLASS, jclass>& instance();
};

}  // namespace kx::utils
