/*
 * Plays a Java VM for native code under test. The constructor puts the VM into the global javaVM,
 * and a thread that attaches gets an environment whose functions record the call, check that it is
 * allowed and then act on objects kept here. Methods are bodies that the test supplies, found by
 * class, name and signature. One mutex guards the state; it is released while a body runs, so
 * bodies can call back. Misuse is reported as a test failure, and the call then goes on where it
 * can.
 */
#include "support/java/fakejava.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <deque>
#include <map>
#include <mutex>
#include <thread>
#include <utility>

#include "core/jnienv.h"

namespace support {

namespace {

struct Reference;

// Objects are kept until the VM ends, so a late use of a reference can still be told by its class.
struct Object {
    std::string className;  ///< of a class object its own name
    Reference* handle;      ///< what tests and method bodies hold
    std::string bytes{};    ///< of a byte array
};

// Handles belong to the test's side and stay alive. They don't count as local or global
// references, so they don't disturb checks for leaks.
enum class Kind { Handle, Local, Global };

// Is the environment itself: the pointer that native code holds is cast back to this to find the
// thread's state.
struct Thread : JNIEnv {
    bool attached = false;
    // Frames that are pushed now; 0 is the level outside of them.
    int frames = 0;
    // The exception's class and message as one text; empty if there is none.
    std::string pendingException;
};

// Derives from _jclass, so that its address can be given out both as a jobject and as a jclass.
struct Reference : _jclass {
    Object* object = nullptr;
    Kind kind = Kind::Handle;
    const Thread* owner = nullptr;  ///< of a local reference
    // The thread's frame count when a local reference was made, which decides what a pop ends.
    int frame = 0;
    bool alive = true;
};

// Its address serves as the jmethodID.
struct KnownMethod {
    std::string name;  ///< with class and signature
    FakeJava::Method body;
};

struct VM : JavaVM {
    mutable std::mutex mutex;  ///< guards all below; not held while a method's body runs
    bool refusesThreads = false;
    bool refusesFrames = false;
    // Addresses of entries are given out as environments, which a map keeps valid as it grows.
    std::map<std::thread::id, Thread> threads;
    std::map<std::string, Object*> classes;
    // Deques, because growth at the end leaves the addresses of their elements valid. Method ids,
    // objects and references are such addresses.
    std::deque<KnownMethod> methods;
    std::deque<Object> objects;
    std::deque<Reference> references;  ///< the dead ones too, to tell them when they are used
    std::vector<std::string> calls;

    // Object and handle point at each other. As with the other helpers up to endLocalReferences,
    // the caller holds the mutex.
    Object* addObject(const std::string& className) {
        Reference& handle = references.emplace_back();
        handle.object = &objects.emplace_back(Object{className, &handle});
        return handle.object;
    }

    // One object for each name, so that two references to a class are the same object.
    Object* addClass(const std::string& name) {
        Object*& known = classes[name];
        if (!known)
            known = addObject(name);
        return known;
    }

    // A null object gives a null reference, and nothing is recorded for it.
    jclass newReference(Object* object, Kind kind, const Thread& thread) {
        if (!object)
            return nullptr;
        Reference& made = references.emplace_back();
        made.object = object;
        made.kind = kind;
        if (kind == Kind::Local) {
            made.owner = &thread;
            made.frame = thread.frames;
        }
        return &made;
    }

    // Ends the given frame and those inside it: with 2, references of frame 1 live on; with 0,
    // none of the thread's do. Handles and global references have no owner and are passed over.
    void endLocalReferences(const Thread& owner, int frame) {
        for (Reference& reference : references)
            if (reference.owner == &owner && reference.frame >= frame)
                reference.alive = false;
    }

    // Takes the mutex itself, so it must not be called by one who holds it.
    int count(Kind kind) const {
        std::lock_guard<std::mutex> lock(mutex);
        return static_cast<int>(std::count_if(
            references.begin(), references.end(),
            [kind](const Reference& each) { return each.alive && each.kind == kind; }));
    }
};

VM& vmOf(JavaVM* vm) {
    return *static_cast<VM*>(vm);
}

/// One call from native code: holds the VM's lock, records the call and checks that it may be made.
class Call {
public:
    // JNI permits just a few functions while an exception is pending; the others must leave this
    // at its default.
    enum Pending { NotAllowed, Allowed };

    // The lock is taken before the body runs and held until the Call ends. The mutex isn't
    // recursive, so a thread must not make a second Call while the first one lives.
    Call(JNIEnv* env, const std::string& text, Pending pendingException = NotAllowed)
        : vm(vmOf(javaVM)), thread(*static_cast<Thread*>(env)), lock(vm.mutex) {
        vm.calls.push_back(text);
        if (!thread.attached || &thread != &vm.threads[std::this_thread::get_id()])
            ADD_FAILURE() << text << " on a thread without this environment";
        if (pendingException == NotAllowed && !thread.pendingException.empty())
            ADD_FAILURE() << text << " while this is pending: " << thread.pendingException;
    }

    // A dead reference is reported, but its object is still returned so that the test can go on.
    Object* objectOf(jobject reference) const {
        if (!reference)
            return nullptr;
        const auto& known = *static_cast<Reference*>(reference);
        EXPECT_TRUE(known.alive) << "a reference to " << known.object->className << " is used late";
        return known.object;
    }

    jclass newReference(Object* object, Kind kind) { return vm.newReference(object, kind, thread); }

    // Null is ignored. A wrong kind is reported, and the reference ends all the same.
    void deleteReference(jobject reference, Kind kind) {
        if (!objectOf(reference))
            return;
        auto& known = *static_cast<Reference*>(reference);
        EXPECT_EQ(known.kind, kind) << "a reference to " << known.object->className;
        known.alive = false;
        // The last record is this call's own, since the lock has been held from its start. It
        // becomes, for instance, "DeleteLocalRef [B".
        vm.calls.back() += ' ' + known.object->className;
    }

    VM& vm;
    Thread& thread;

private:
    std::lock_guard<std::mutex> lock;
};

template <class Table>
Table tableOfUnknownFunctions() {
    // Each slot gets a function that says what is wrong and aborts. The functions that are
    // supported then overwrite theirs.
    Table table;
    void (*const unknown)() = [] {
        std::fputs("FakeJava lacks a JNI function that was called\n", stderr);
        std::abort();
    };
    // Treats the table as a plain array of pointers, which the JNI tables are.
    std::fill_n(reinterpret_cast<void (**)()>(&table), sizeof(Table) / sizeof(unknown), unknown);
    return table;
}

void addReferenceFunctions(JNINativeInterface_& table) {
    // Finds just the classes that are known by then; for others the exception is pending and the
    // result null.
    table.FindClass = [](JNIEnv* env, const char* name) {
        Call call(env, std::string("FindClass ") + name);
        const auto found = call.vm.classes.find(name);
        if (found != call.vm.classes.end())
            return call.newReference(found->second, Kind::Local);
        call.thread.pendingException = std::string("java/lang/NoClassDefFoundError: ") + name;
        return jclass();
    };
    table.GetObjectClass = [](JNIEnv* env, jobject object) {
        Call call(env, "GetObjectClass");
        // The class need not have been added by the test: it is made from the object's class name
        // on first use.
        return call.newReference(call.vm.addClass(call.objectOf(object)->className), Kind::Local);
    };
    table.IsSameObject = [](JNIEnv* env, jobject a, jobject b) {
        const Call call(env, "IsSameObject");
        // Compares the objects behind the references, so a local and a global one can be equal, as
        // can two nulls.
        return static_cast<jboolean>(call.objectOf(a) == call.objectOf(b));
    };
    // There is no inheritance here: an object is an instance of the class with exactly its name.
    table.IsInstanceOf = [](JNIEnv* env, jobject object, jclass type) {
        const Call call(env, "IsInstanceOf");
        return static_cast<jboolean>(call.objectOf(object)->className ==
                                     call.objectOf(type)->className);
    };
    table.NewGlobalRef = [](JNIEnv* env, jobject object) -> jobject {
        Call call(env, "NewGlobalRef");
        return call.newReference(call.objectOf(object), Kind::Global);
    };
    table.NewLocalRef = [](JNIEnv* env, jobject object) -> jobject {
        Call call(env, "NewLocalRef");
        return call.newReference(call.objectOf(object), Kind::Local);
    };
    table.DeleteGlobalRef = [](JNIEnv* env, jobject reference) {
        Call(env, "DeleteGlobalRef", Call::Allowed).deleteReference(reference, Kind::Global);
    };
    table.DeleteLocalRef = [](JNIEnv* env, jobject reference) {
        Call(env, "DeleteLocalRef", Call::Allowed).deleteReference(reference, Kind::Local);
    };
    // The capacity is ignored. A refusal leaves the frame count alone, so the caller must not pop
    // after it.
    table.PushLocalFrame = [](JNIEnv* env, jint) -> jint {
        const Call call(env, "PushLocalFrame", Call::Allowed);
        if (call.vm.refusesFrames) {
            call.thread.pendingException = "java/lang/OutOfMemoryError: ";
            return JNI_ENOMEM;
        }
        ++call.thread.frames;
        return JNI_OK;
    };
    table.PopLocalFrame = [](JNIEnv* env, jobject result) -> jobject {
        Call call(env, "PopLocalFrame", Call::Allowed);
        EXPECT_GT(call.thread.frames, 0) << "a frame is popped that was not pushed";
        // Looked up before the frame ends, as the result is usually one of the references that end
        // with it.
        Object* const kept = call.objectOf(result);
        // Ends the present frame and then leaves it: at 2, references of frame 2 end and the new
        // one belongs to frame 1.
        call.vm.endLocalReferences(call.thread, call.thread.frames--);
        return call.newReference(kept, Kind::Local);
    };
}

void addExceptionFunctions(JNINativeInterface_& table) {
    table.ThrowNew = [](JNIEnv* env, jclass type, const char* message) -> jint {
        const Call call(env, "ThrowNew");
        // For example "java/lang/IllegalStateException: closed".
        call.thread.pendingException = call.objectOf(type)->className + ": " + message;
        return JNI_OK;
    };
    // An exception is an object whose class is named by the whole text.
    table.ExceptionOccurred = [](JNIEnv* env) {
        // The exception stays pending. Each call makes a new object, so two results aren't the
        // same object.
        Call call(env, "ExceptionOccurred", Call::Allowed);
        const std::string& text = call.thread.pendingException;
        const jobject thrown =
            call.newReference(text.empty() ? nullptr : call.vm.addObject(text), Kind::Local);
        return static_cast<jthrowable>(thrown);
    };
    table.Throw = [](JNIEnv* env, jthrowable thrown) -> jint {
        const Call call(env, "Throw");
        // The class name is the whole text, so an exception that was fetched, cleared and thrown
        // again keeps its message.
        call.thread.pendingException = call.objectOf(thrown)->className;
        return JNI_OK;
    };
    table.ExceptionCheck = [](JNIEnv* env) {
        const Call call(env, "ExceptionCheck", Call::Allowed);
        return static_cast<jboolean>(!call.thread.pendingException.empty());
    };
    table.ExceptionClear = [](JNIEnv* env) {
        Call(env, "ExceptionClear", Call::Allowed).thread.pendingException.clear();
    };
}

void addArrayFunctions(JNINativeInterface_& table) {
    // The bytes begin as zeros.
    table.NewByteArray = [](JNIEnv* env, jsize count) {
        Call call(env, "NewByteArray");
        Object* const array = call.vm.addObject("[B");
        array->bytes.resize(static_cast<size_t>(count));
        // The detour through jobject is needed because a jclass can't be cast straight to a
        // jbyteArray.
        const jobject reference = call.newReference(array, Kind::Local);
        return static_cast<jbyteArray>(reference);
    };
    // A buffer is an array of its size; no byte passes through it.
    table.NewDirectByteBuffer = [](JNIEnv* env, void*, jlong size) -> jobject {
        // Makes no Call of its own, as NewByteArray makes one and would wait for the lock. The
        // record therefore reads "NewByteArray".
        return env->NewByteArray(static_cast<jsize>(size));
    };
    table.GetArrayLength = [](JNIEnv* env, jarray array) {
        return static_cast<jsize>(Call(env, "GetArrayLength").objectOf(array)->bytes.size());
    };
    table.GetByteArrayRegion = [](JNIEnv* env, jbyteArray array, jsize start, jsize count,
                                  jbyte* to) {
        const Call call(env, "GetByteArrayRegion");
        std::copy_n(call.objectOf(array)->bytes.begin() + start, count, to);
    };
    table.SetByteArrayRegion = [](JNIEnv* env, jbyteArray array, jsize start, jsize count,
                                  const jbyte* from) {
        const Call call(env, "SetByteArrayRegion");
        std::copy_n(from, count, call.objectOf(array)->bytes.begin() + start);
    };
}

/// Runs the method on the arguments that its signature announces; `self` is null for a static one.
jvalue run(JNIEnv* env, jobject self, jmethodID id, va_list arguments) {
    const auto& method = *reinterpret_cast<const KnownMethod*>(id);
    std::vector<jvalue> values;
    {
        // Lives in a block of its own, so that the lock is free again before the body runs.
        const Call call(env, method.name);
        // The body finds the object as its first value and the arguments from the second on.
        if (self)
            values.push_back({.l = call.objectOf(self)->handle});
        // Walks the parameters between the brackets: `(I[BLjava/lang/String;J)V` gives an int, an
        // array, an object and a long.
        for (size_t i = method.name.find('(') + 1; method.name[i] != ')'; ++i) {
            const char type = method.name[i];
            // Clears the widest member, so a null argument reaches the body as null.
            jvalue value{.j = 0};
            if (type == 'L' || type == '[') {
                // Bodies get the object's handle, which they may keep after the caller's reference
                // has ended.
                if (const Object* object = call.objectOf(va_arg(arguments, jobject)))
                    value.l = object->handle;
                // Steps to the last character of the type: the semicolon after a class name, or
                // the B of `[B`.
                i = type == 'L' ? method.name.find(';', i) : i + 1;
            } else if (type == 'J') {
                value.j = va_arg(arguments, jlong);
            } else if (type == 'F') {
                // A float travels as a double through variable arguments.
                value.f = static_cast<jfloat>(va_arg(arguments, double));
            } else {
                // Booleans and the short integer types travel as ints, so they are fetched like
                // one.
                value.i = va_arg(arguments, jint);
            }
            values.push_back(value);
        }
    }
    return method.body(values);
}

/// A local reference to what a method's body has given.
jobject returned(JNIEnv* env, jobject result) {
    if (!result)
        return nullptr;
    VM& vm = vmOf(javaVM);
    std::lock_guard<std::mutex> lock(vm.mutex);
    return vm.newReference(static_cast<Reference*>(result)->object, Kind::Local,
                           *static_cast<Thread*>(env));
}

// The caller's Call keeps the lock during the search. Methods of static and other kinds are in one
// list, and without a match the exception is pending and the result null.
jmethodID findMethod(const Call& call, jclass type, const char* name, const char* signature) {
    const std::string wanted = call.objectOf(type)->className + '.' + name + signature;
    // The last one added: a test may be repeated on one VM.
    for (auto method = call.vm.methods.rbegin(); method != call.vm.methods.rend(); ++method)
        if (method->name == wanted)
            return reinterpret_cast<jmethodID>(&*method);
    call.thread.pendingException = "java/lang/NoSuchMethodError: " + wanted;
    return nullptr;
}

// The variants with a va_list suffice, because the C++ wrappers with variable arguments forward to
// them.
void addMethodFunctions(JNINativeInterface_& table) {
    table.GetStaticMethodID = [](JNIEnv* env, jclass type, const char* name,
                                 const char* signature) {
        return findMethod({env, std::string("GetStaticMethodID ") + name}, type, name, signature);
    };
    table.CallStaticVoidMethodV = [](JNIEnv* env, jclass, jmethodID id, va_list arguments) {
        run(env, nullptr, id, arguments);
    };
    table.CallStaticIntMethodV = [](JNIEnv* env, jclass, jmethodID id, va_list arguments) {
        return run(env, nullptr, id, arguments).i;
    };
    table.CallStaticObjectMethodV = [](JNIEnv* env, jclass, jmethodID id, va_list arguments) {
        return returned(env, run(env, nullptr, id, arguments).l);
    };

    table.GetMethodID = [](JNIEnv* env, jclass type, const char* name, const char* signature) {
        return findMethod({env, std::string("GetMethodID ") + name}, type, name, signature);
    };
    table.CallVoidMethodV = [](JNIEnv* env, jobject self, jmethodID id, va_list arguments) {
        run(env, self, id, arguments);
    };
    table.CallIntMethodV = [](JNIEnv* env, jobject self, jmethodID id, va_list arguments) {
        return run(env, self, id, arguments).i;
    };
    table.CallBooleanMethodV = [](JNIEnv* env, jobject self, jmethodID id, va_list arguments) {
        return run(env, self, id, arguments).z;
    };
    table.CallObjectMethodV = [](JNIEnv* env, jobject self, jmethodID id, va_list arguments) {
        return returned(env, run(env, self, id, arguments).l);
    };
    table.NewObjectV = [](JNIEnv* env, jclass type, jmethodID id, va_list arguments) {
        // The lock ends with this lambda, before the constructor's body runs on the new object.
        const jobject made = [&] {
            const Call call(env, "NewObject");
            return call.vm.addObject(call.objectOf(type)->className)->handle;
        }();
        run(env, made, id, arguments);
        return returned(env, made);
    };
}

// One table for all VMs, made on first use. Its functions hold no state; they find it through
// javaVM and the environment.
const JNINativeInterface_& environmentFunctions() {
    static const auto table = [] {
        auto made = tableOfUnknownFunctions<JNINativeInterface_>();
        addReferenceFunctions(made);
        addExceptionFunctions(made);
        addArrayFunctions(made);
        addMethodFunctions(made);
        return made;
    }();
    return table;
}

// Isn't recorded. An unattached thread gets a null environment and JNI_EDETACHED, which tells
// native code to attach.
jint getEnv(JavaVM* self, void** env, jint) {
    VM& vm = vmOf(self);
    std::lock_guard<std::mutex> lock(vm.mutex);
    Thread& thread = vm.threads[std::this_thread::get_id()];
    *env = thread.attached ? &thread : nullptr;
    return thread.attached ? JNI_OK : JNI_EDETACHED;
}

// Recorded even when it is refused. A thread that is attached already gets the same environment
// again, with its frames and pending exception.
jint attachCurrentThread(JavaVM* self, void** env, void*) {
    VM& vm = vmOf(self);
    std::lock_guard<std::mutex> lock(vm.mutex);
    vm.calls.push_back("AttachCurrentThreadAsDaemon");
    if (vm.refusesThreads)
        return JNI_ERR;
    Thread& thread = vm.threads[std::this_thread::get_id()];
    thread.functions = &environmentFunctions();
    thread.attached = true;
    *env = &thread;
    return JNI_OK;
}

// Pending exceptions are reported, since a detached thread can't handle them any more, and the
// local references of all frames end.
jint detachCurrentThread(JavaVM* self) {
    VM& vm = vmOf(self);
    std::lock_guard<std::mutex> lock(vm.mutex);
    vm.calls.push_back("DetachCurrentThread");
    Thread& thread = vm.threads[std::this_thread::get_id()];
    EXPECT_TRUE(thread.attached) << "a thread is detached that was not attached";
    EXPECT_EQ(thread.pendingException, "") << "nobody is left to catch it";
    vm.endLocalReferences(thread, 0);
    thread = Thread();
    return JNI_OK;
}

// Just three functions work; attaching other than as a daemon, for one, aborts.
const JNIInvokeInterface_& vmFunctions() {
    static const auto table = [] {
        auto made = tableOfUnknownFunctions<JNIInvokeInterface_>();
        made.GetEnv = getEnv;
        made.AttachCurrentThreadAsDaemon = attachCurrentThread;
        made.DetachCurrentThread = detachCurrentThread;
        return made;
    }();
    return table;
}

}  // namespace

struct FakeJava::State : VM {
    JavaVM* vmBefore = nullptr;
};

FakeJava::FakeJava() : state(std::make_unique<State>()) {
    // Before the VM becomes the global one, so that it is never found without its functions.
    state->functions = &vmFunctions();
    state->vmBefore = std::exchange(javaVM, state.get());
}

FakeJava::~FakeJava() {
    // Puts back the VM from before, so nested ones must end in reverse order, and threads that use
    // this one must be done with it.
    javaVM = state->vmBefore;
}

void FakeJava::addClass(const std::string& name) {
    std::lock_guard<std::mutex> lock(state->mutex);
    state->addClass(name);
}

// May be repeated with the same names: later lookups find the new body, while ids from before keep
// the old one.
void FakeJava::addStaticMethod(const std::string& className, const std::string& name,
                               const std::string& signature, Method body) {
    std::lock_guard<std::mutex> lock(state->mutex);
    state->addClass(className);
    state->methods.push_back({className + '.' + name + signature, std::move(body)});
}

void FakeJava::addMethod(const std::string& className, const std::string& name,
                         const std::string& signature, Method body) {
    addStaticMethod(className, name, signature, std::move(body));  // they differ in the call
}

// Gives the handle, which isn't counted among the local references.
jobject FakeJava::newObject(const std::string& className) {
    std::lock_guard<std::mutex> lock(state->mutex);
    return state->addObject(className)->handle;
}

jobject FakeJava::newByteArray(const std::string& bytes) {
    std::lock_guard<std::mutex> lock(state->mutex);
    Object* const array = state->addObject("[B");
    array->bytes = bytes;
    return array->handle;
}

// Takes a handle as well as a reference, and doesn't check whether it is still alive.
std::string FakeJava::bytesOf(jobject array) const {
    std::lock_guard<std::mutex> lock(state->mutex);
    return static_cast<Reference*>(array)->object->bytes;
}

// Concerns the calling thread. A body may use it to throw, as the lock is free while it runs.
void FakeJava::raise(const std::string& exception) {
    std::lock_guard<std::mutex> lock(state->mutex);
    state->threads[std::this_thread::get_id()].pendingException = exception;
}

// Holds from now on; threads that are attached already stay so.
void FakeJava::refuseThreads() {
    std::lock_guard<std::mutex> lock(state->mutex);
    state->refusesThreads = true;
}

void FakeJava::refuseFrames() {
    std::lock_guard<std::mutex> lock(state->mutex);
    state->refusesFrames = true;
}

// Empties the record, so each call gives what has happened since the last.
std::vector<std::string> FakeJava::takeCalls() {
    std::lock_guard<std::mutex> lock(state->mutex);
    return std::exchange(state->calls, {});
}

// Sees the exception of the calling thread alone.
std::string FakeJava::pendingException() const {
    std::lock_guard<std::mutex> lock(state->mutex);
    return state->threads[std::this_thread::get_id()].pendingException;
}

int FakeJava::attachedThreads() const {
    std::lock_guard<std::mutex> lock(state->mutex);
    return static_cast<int>(std::count_if(state->threads.begin(), state->threads.end(),
                                          [](const auto& each) { return each.second.attached; }));
}

// Counts over all threads. It must not lock here, since count does.
int FakeJava::localReferences() const {
    return state->count(Kind::Local);
}

int FakeJava::globalReferences() const {
    return state->count(Kind::Global);
}

}  // namespace support
