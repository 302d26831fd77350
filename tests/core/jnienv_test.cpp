/*
 * Checks how native code borrows a JNI environment and gives back what it took: the thread's
 * attachment, local frames and references. FakeJava stands in for the virtual machine, records the
 * JNI calls and counts references and attached threads. takeCalls() also empties the record, so
 * tests call it after their preparations to see just the calls that matter.
 */
#include "core/jnienv.h"

#include <thread>

#include "gtest/gtest.h"
#include "support/java/fakejava.h"

using kx::utils::LocalRefHelper;
using kx::utils::QuentaCoreClassPool;
using nivu::JNIEnvHolder;
using support::FakeJava;
using Calls = std::vector<std::string>;

namespace {

/// What the holder's constructor throws.
std::string failureToHold() {
    // The constructor throws plain C strings, so they are caught as such. An empty result means
    // that nothing was thrown.
    try {
        JNIEnvHolder holder(true);
    } catch (const char* text) {
        return text;
    }
    return "";
}

}  // namespace

// The helper does not attach a thread by itself: it has no environment and makes no calls, with or
// without a virtual machine.
TEST(LocalRefHelper, LeavesADetachedThreadAlone) {
    EXPECT_EQ(LocalRefHelper(true).env, nullptr) << "without a Java VM";
    FakeJava java;
    EXPECT_EQ(LocalRefHelper(true).env, nullptr);
    EXPECT_EQ(java.takeCalls(), Calls());
}

TEST(LocalRefHelper, PopsOnlyTheFrameThatItPushed) {
    FakeJava java;
    JNIEnv* const env = nivu::attachCurrentThread();
    java.takeCalls();
    { const LocalRefHelper withoutFrame(env, false); }
    EXPECT_EQ(java.takeCalls(), Calls());
    { const LocalRefHelper withFrame(true); }
    EXPECT_EQ(java.takeCalls(), (Calls{"PushLocalFrame", "PopLocalFrame"}));
    // A refused frame leaves an exception pending, which is cleared, and there must be no pop,
    // since that would remove a frame belonging to someone else.
    java.refuseFrames();
    { const LocalRefHelper refused(true); }
    EXPECT_EQ(java.takeCalls(), (Calls{"PushLocalFrame", "ExceptionClear"}));
}

TEST(JNIEnvHolder, AttachesForItsScopeOnly) {
    FakeJava java;
    {
        // The outer holder attaches the thread. The inner ones find it attached and must leave it
        // so when they end, or the outer holder would lose its environment.
        const JNIEnvHolder attaching(true);
        { const JNIEnvHolder inner(true); }
        { const JNIEnvHolder given(nivu::currentJavaEnvironment(), true); }
        EXPECT_EQ(java.attachedThreads(), 1);
    }
    EXPECT_EQ(java.attachedThreads(), 0);
}

TEST(JNIEnvHolder, GivesReferencesBackNewestFirst) {
    FakeJava java;
    java.addClass("a/First");
    nivu::attachCurrentThread();
    {
        JNIEnvHolder holder(false);
        EXPECT_NE(holder.findClass("a/First"), nullptr);
        EXPECT_EQ(holder.findClass("a/Missing"), nullptr);
        EXPECT_NE(holder.objectClass(java.newObject("a/Second")), nullptr);
        // Drops the calls made so far, leaving those of the destructor. It deletes the references
        // in reverse order and then clears the exception from the failed search.
        java.takeCalls();
    }
    EXPECT_EQ(java.takeCalls(),
              (Calls{"DeleteLocalRef a/Second", "DeleteLocalRef a/First", "ExceptionClear"}));
    EXPECT_EQ(java.localReferences(), 0);
}

// A constructor that throws gets no destructor call, so it must detach the thread itself when the
// frame cannot be pushed.
TEST(JNIEnvHolder, FailuresLeaveNothingBehind) {
    EXPECT_EQ(failureToHold(), "Unable to get JNI environment");
    FakeJava java;
    java.refuseFrames();
    EXPECT_EQ(failureToHold(), "Can't push local frame");
    EXPECT_EQ(java.attachedThreads(), 0);
    java.refuseThreads();
    EXPECT_EQ(failureToHold(), "Unable to attach current thread to JVM");
}

TEST(JNIEnvHolder, ThrownExceptionReachesTheJavaCaller) {
    FakeJava java;
    java.addClass("a/Trouble");
    const auto throwThroughHolder = [](const char* className) {
        JNIEnvHolder(false).throwJavaException(className, "no ink");
    };
    throwThroughHolder("a/Trouble");
    // Here the holder attached the thread itself, and the exception does not outlive that
    // attachment. Once the thread is attached beforehand, the exception stays pending after the
    // holder is gone.
    EXPECT_EQ(java.pendingException(), "") << "an attached native thread has no Java caller";
    JNIEnv* const env = nivu::attachCurrentThread();
    throwThroughHolder("a/Trouble");
    EXPECT_EQ(java.pendingException(), "a/Trouble: no ink");
    throwThroughHolder("a/Missing");
    // If the exception class itself cannot be found, the error from the search is what stays
    // pending.
    EXPECT_EQ(java.pendingException(), "java/lang/NoClassDefFoundError: a/Missing");
    env->ExceptionClear();
}

TEST(QuentaCoreClassPool, LoadsOnceAndKeepsTheClass) {
    FakeJava java;
    EXPECT_FALSE(QuentaCoreClassPool::loadClasses());
    nivu::attachCurrentThread();
    // A missing class is reported by the result alone, with no exception left pending, and loading
    // can be tried again later.
    EXPECT_FALSE(QuentaCoreClassPool::loadClasses());
    EXPECT_EQ(java.pendingException(), "");
    EXPECT_EQ(QuentaCoreClassPool::loadedClass(kx::utils::USERPARAMSGREFHELPER_CLASS), nullptr);

    java.addClass("com/quentacore/UserParamsGrefHelper");
    EXPECT_TRUE(QuentaCoreClassPool::loadClasses());
    EXPECT_NE(QuentaCoreClassPool::loadedClass(kx::utils::USERPARAMSGREFHELPER_CLASS), nullptr);
    // A global reference keeps the class usable beyond the current call and thread; the local one
    // is released. Loading again makes no JNI calls at all.
    EXPECT_EQ(java.globalReferences(), 1);
    EXPECT_EQ(java.localReferences(), 0);
    java.takeCalls();
    EXPECT_TRUE(QuentaCoreClassPool::loadClasses());
    EXPECT_EQ(java.takeCalls(), Calls());
}

TEST(JNIEnvHolderThreads, EachThreadHasItsOwnEnvironment) {
    FakeJava java;
    java.addClass("a/Class");
    // The holder is a temporary, so the threads attach and detach anew in every round.
    const auto work = [] {
        for (int i = 0; i < 100; ++i)
            EXPECT_NE(JNIEnvHolder(true).findClass("a/Class"), nullptr);
    };
    std::thread a(work);
    std::thread b(work);
    a.join();
    b.join();
    EXPECT_EQ(java.attachedThreads(), 0);
    EXPECT_EQ(java.localReferences(), 0);
}
