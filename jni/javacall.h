#pragma once

// The two ways across the border: Java calls a native, and a proxy calls Java. Together they keep
// the rule that no Java exception is pending while the library runs. One that a callback raises is
// thrown when the native returns that caused the callback; where there is none, as on a worker, it
// is logged and dropped.

#include <jni.h>

#include <atomic>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "core/jnienv.h"
#include "jni/ballast.h"

namespace jni {

using kx::utils::report;

/// The operation of one native, on the stack of its thread.
class NativeCall {
public:
    explicit NativeCall(JNIEnv* env) : env(env), outer(std::exchange(innermost, this)) {}
    ~NativeCall() { innermost = outer; }
    NativeCall(const NativeCall&) = delete;
    NativeCall& operator=(const NativeCall&) = delete;

    /// Null outside a native, and in one that must not fail.
    static NativeCall* current() { return innermost; }
    /// For a delete that will not be refused, before it waits for anything. Java's other deletes of
    /// the object are told, and no exception is kept: Java takes one for "the object still lives".
    static void acceptDelete();

    /// The last step: true when a callback's exception is pending now.
    bool raiseKept();
    /// The last step inside a `catch`. A callback's exception came first, and wins.
    void raiseCaught();

private:
    friend class JavaCall;

    static inline constinit thread_local NativeCall* innermost = nullptr;

    JNIEnv* const env;
    NativeCall* const outer;
    jobject kept = nullptr;  ///< global: the first exception of a callback
};

/// A Java class, kept for the process: the library's own threads can't find the application's
/// classes by name, so a proxy's constructor loads those that its callbacks need.
class JavaClass {
public:
    constexpr explicit JavaClass(const char* name) : name(name) {}

    /// Does nothing once it has succeeded. A failure leaves its exception pending.
    bool load(JNIEnv* env);
    /// Null before it was loaded.
    jclass get() const { return kept; }

private:
    friend class JavaCall;

    const char* const name;
    std::atomic<jclass> kept{nullptr};
    mutable std::atomic<jmethodID> handleConstructor{nullptr};
};

/// One callback into Java, with a frame for its local references. Never attaches a thread.
///
/// No operation leaves an exception pending, and one that fails gives null, false or zero.
class JavaCall : public kx::utils::LocalRefHelper {
public:
    /// `owner` stands for what reports, see `isInCallbackOf`. `caller` gets the first exception: a
    /// native that waits for this thread may be given in place of this thread's own.
    explicit JavaCall(const void* owner = nullptr, NativeCall* caller = NativeCall::current());
    ~JavaCall();

    /// Whether the calling thread is somewhere inside a callback of this owner.
    static bool isInCallbackOf(const void* owner);

    /// Logs that the thread has no environment, when it has none.
    bool hasEnvironment(const char* operation) const;
    /// Whether the last use of `env` has raised an exception; it is taken.
    bool failed();

    jmethodID method(jclass type, const char* name, const char* signature);
    /// The same for a method that the object may lack: that is no fault, and nobody is told.
    jmethodID optionalMethod(jobject object, const char* name, const char* signature);
    /// The constructor from a native handle and whether Java owns it.
    jmethodID handleConstructor(const JavaClass& type);

    /// A Java object that owns a copy of the value.
    template <class T>
    jobject wrap(const JavaClass& type, jmethodID constructor, const T& value) {
        return wrap(type.get(), constructor, value);
    }
    template <class T>
    jobject wrap(jclass type, jmethodID constructor, const T& value) {
        auto copy = std::make_unique<T>(value);
        const jobject wrapper =
            env->NewObject(type, constructor, reinterpret_cast<jlong>(copy.get()), JNI_TRUE);
        if (failed())
            return nullptr;
        static_cast<void>(copy.release());
        addBallast(env, unseenBytes(value));
        return wrapper;
    }

    template <class... Argument>
    void callVoid(jobject object, jmethodID method, Argument... arguments) {
        env->CallVoidMethod(object, method, arguments...);
        failed();
    }
    template <class... Argument>
    jobject callObject(jobject object, jmethodID method, Argument... arguments) {
        const jobject result = env->CallObjectMethod(object, method, arguments...);
        return failed() ? nullptr : result;
    }

private:
    const void* const owner;
    NativeCall* const caller;
    const JavaCall* const outer;
};

/// The Java objects of a proxy: the listener that it calls, and the owner that it reports for.
///
/// They may be replaced at any moment. A callback works on local references of its own, so one
/// that has begun ends with the objects of before.
class JavaPeers {
public:
    struct Objects {
        jobject owner = nullptr;
        jobject listener = nullptr;
    };

    JavaPeers() = default;
    JavaPeers(const JavaPeers&) = delete;
    JavaPeers& operator=(const JavaPeers&) = delete;

    /// Lets go of those of before. The result tells which references could be made.
    Objects hold(JNIEnv* env, Objects objects);
    /// The proxy's destructor calls it too: without an environment nothing can be released.
    void release(JNIEnv* env) { hold(env, {}); }
    /// With the calling thread's environment, if it has one.
    void release();
    /// References in the frame of the call.
    Objects borrow(const JavaCall& call) const;

private:
    mutable std::mutex heldMutex;  ///< no Java method runs under it
    Objects held;
};

}  // namespace jni
