#include "jni/javacall.h"

#include "jni/conversions.h"
#include "jni/javaexception.h"

namespace jni {

namespace {

constinit thread_local const JavaCall* innermostCallback = nullptr;

/// An object of one of Java's own classes; null when it can't be made.
template <class... Argument>
jobject newObject(JNIEnv* env, const char* className, const char* signature,
                  Argument... arguments) {
    const jclass type = env->FindClass(className);
    const jmethodID constructor = type ? env->GetMethodID(type, "<init>", signature) : nullptr;
    const jobject made = constructor ? env->NewObject(type, constructor, arguments...) : nullptr;
    return env->ExceptionCheck() ? nullptr : made;
}

/// What Java prints of an exception: its text, and the lines of code that led to it.
std::string stackTraceOf(JNIEnv* env, jobject exception) {
    const kx::utils::LocalRefHelper frame(env, true);
    JavaChars characters;
    const auto print = [&] {
        const jobject text = newObject(env, "java/io/StringWriter", "()V");
        const jobject writer =
            text ? newObject(env, "java/io/PrintWriter", "(Ljava/io/Writer;)V", text) : nullptr;
        if (!writer)
            return false;
        const jmethodID printStackTrace = env->GetMethodID(
            env->GetObjectClass(exception), "printStackTrace", "(Ljava/io/PrintWriter;)V");
        env->CallVoidMethod(exception, printStackTrace, writer);
        if (env->ExceptionCheck())
            return false;
        const jmethodID toString =
            env->GetMethodID(env->GetObjectClass(text), "toString", "()Ljava/lang/String;");
        const jobject trace = env->CallObjectMethod(text, toString);
        return !env->ExceptionCheck() && characters.take(env, static_cast<jstring>(trace));
    };
    const bool isPrinted = print();
    env->ExceptionClear();
    return isPrinted ? characters.get() : "an exception";
}

}  // namespace

void NativeCall::acceptDelete() {
    static constinit JavaClass deletionClass("com/quentacore/Deletion");
    innermost = nullptr;
    const JavaCall call;
    if (!call.env)
        return;
    if (!deletionClass.load(call.env))
        return call.env->ExceptionClear();
    if (const jmethodID accept = call.env->GetStaticMethodID(deletionClass.get(), "accept", "()V"))
        call.env->CallStaticVoidMethod(deletionClass.get(), accept);
}

bool NativeCall::raiseKept() {
    if (!kept)
        return false;
    env->ExceptionClear();
    env->Throw(static_cast<jthrowable>(kept));
    env->DeleteGlobalRef(std::exchange(kept, nullptr));
    return true;
}

void NativeCall::raiseCaught() {
    if (!raiseKept())
        raiseCaughtException(env);
}

bool JavaClass::load(JNIEnv* env) {
    if (kept)
        return true;
    const jclass found = env->FindClass(name);
    const auto global = static_cast<jclass>(found ? env->NewGlobalRef(found) : nullptr);
    jclass none = nullptr;
    if (global && !kept.compare_exchange_strong(none, global))
        env->DeleteGlobalRef(global);
    return global;
}

JavaCall::JavaCall(const void* owner, NativeCall* caller)
    : LocalRefHelper(true),
      owner(owner),
      caller(caller),
      outer(std::exchange(innermostCallback, this)) {}

JavaCall::~JavaCall() {
    if (env)
        failed();
    innermostCallback = outer;
}

bool JavaCall::isInCallbackOf(const void* owner) {
    for (const JavaCall* call = innermostCallback; owner && call; call = call->outer)
        if (call->owner == owner)
            return true;
    return false;
}

bool JavaCall::hasEnvironment(const char* operation) const {
    if (!env)
        report(std::string("Cannot get java VM environment :::: ") + operation + " ::::\n");
    return env;
}

bool JavaCall::failed() {
    if (!env->ExceptionCheck())
        return false;
    const jobject exception = env->ExceptionOccurred();
    env->ExceptionClear();
    if (caller && !caller->kept)
        caller->kept = env->NewGlobalRef(exception);
    else
        report("A Java callback has thrown " + stackTraceOf(env, exception) + "\n");
    env->DeleteLocalRef(exception);
    return true;
}

jmethodID JavaCall::method(jclass type, const char* name, const char* signature) {
    const jmethodID found = type ? env->GetMethodID(type, name, signature) : nullptr;
    if (!found)
        failed();
    return found;
}

jmethodID JavaCall::optionalMethod(jobject object, const char* name, const char* signature) {
    const jclass type = env->GetObjectClass(object);
    const jmethodID found = type ? env->GetMethodID(type, name, signature) : nullptr;
    if (!found)
        env->ExceptionClear();
    return found;
}

jmethodID JavaCall::handleConstructor(const JavaClass& type) {
    if (!type.handleConstructor)
        type.handleConstructor = method(type.get(), "<init>", "(JZ)V");
    return type.handleConstructor;
}

JavaPeers::Objects JavaPeers::hold(JNIEnv* env, Objects objects) {
    const auto global = [env](jobject object) {
        return object ? env->NewGlobalRef(object) : nullptr;
    };
    const Objects made{global(objects.owner), global(objects.listener)};
    Objects before;
    {
        const std::lock_guard lock(heldMutex);
        before = std::exchange(held, made);
    }
    for (const jobject reference : {before.owner, before.listener})
        if (reference)
            env->DeleteGlobalRef(reference);
    return made;
}

void JavaPeers::release() {
    if (JNIEnv* const env = nivu::currentJavaEnvironment())
        release(env);
}

JavaPeers::Objects JavaPeers::borrow(const JavaCall& call) const {
    const auto local = [&call](jobject object) {
        return object ? call.env->NewLocalRef(object) : nullptr;
    };
    const std::lock_guard lock(heldMutex);
    return {local(held.owner), local(held.listener)};
}

}  // namespace jni
