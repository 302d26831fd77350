/*
 * Follows a Java object from its entry in a registry to its removal, using a fake Java
 * environment. A JniInkItemUserParams holds the id of an entry, gets the object back through it
 * and removes the entry when destroyed. The steps depend on their order: first the thread is not
 * attached, then the class is absent, then its method, and only then is there a working registry.
 * Failures show as an id of -1, a null object or a log entry.
 */
#include "ink/jniuserparams.h"

#include <gtest/gtest.h>

#include <memory>
#include <thread>

#include "core/jnienv.h"
#include "support/collectedlog.h"
#include "support/java/fakejava.h"
#include "support/java/userparamsregistry.h"

using kx::JniInkItemUserParams;
using support::CollectedLog;

namespace {

std::string lastEntry(const CollectedLog& log) {
    return log.entries().empty() ? "" : log.entries().back().text;
}

}  // namespace

// One test, since what the parameters know of Java lasts as long as the process.
TEST(JniInkItemUserParams, KeepsAnObjectInTheRegistryForItsOwnLife) {
    static support::FakeJava java;
    const CollectedLog log;
    const jobject brush = java.newObject("a/Brush");
    EXPECT_EQ(JniInkItemUserParams(brush).getUserParamsId(), -1);
    EXPECT_EQ(lastEntry(log),
              "Cannot get java VM environment :::: JniInkItemUserParams constructor from java "
              "object ::::\n");

    nivu::attachCurrentThread();
    EXPECT_EQ(JniInkItemUserParams(5).getUserParamsId(), -1);
    EXPECT_EQ(JniInkItemUserParams().getObject(), nullptr);
    EXPECT_EQ(lastEntry(log), "Cannot find UserParamsGrefHelper class\n");
    java.addClass(kx::utils::userParamsRegistryClass);
    EXPECT_EQ(JniInkItemUserParams(5).getUserParamsId(), -1);
    EXPECT_EQ(lastEntry(log), "Cannot get UserParamsGrefHelper addUserParams method id\n");
    // The failed lookups must not leave a Java exception behind for the caller.
    EXPECT_EQ(java.pendingException(), "");

    static support::UserParamsRegistry registry(java);
    JNIEnv* const env = nivu::currentJavaEnvironment();
    auto params = std::make_unique<JniInkItemUserParams>(brush);
    const int id = params->getUserParamsId();
    EXPECT_EQ(registry.objects.at(id), brush);
    const jobject object = params->getObject();
    EXPECT_TRUE(env->IsSameObject(object, brush));
    // The caller owns the reference that getObject returns and has to delete it.
    env->DeleteGlobalRef(object);
    params.reset();
    EXPECT_TRUE(registry.objects.empty());
    EXPECT_EQ(java.localReferences(), 0);

    {
        // The entry is gone by now, so both the reading and the destructor fail; the block ends
        // first so that the destructor's message is in the log when it is read.
        const JniInkItemUserParams forgotten(id);
        EXPECT_EQ(forgotten.getObject(), nullptr);
        EXPECT_EQ(lastEntry(log), "Fail calling UserParamsGrefHelper getUserParams method\n");
    }
    EXPECT_EQ(lastEntry(log), "Fail calling UserParamsGrefHelper removeUserParams method\n");

    params = std::make_unique<JniInkItemUserParams>(id);
    std::thread([&params] {
        // This thread was never attached and has no environment, so the object can be neither
        // fetched nor removed.
        EXPECT_EQ(params->getObject(), nullptr);
        params.reset();
    }).join();
    EXPECT_EQ(lastEntry(log), "Cannot get java VM environment :::: ~JniInkItemUserParams ::::\n");

    registry.objects[id] = brush;
    std::thread([id] { const JniInkItemUserParams onDetachedThread(id); }).join();
    EXPECT_EQ(registry.objects.size(), 1u);
    {
        // Constructing from an id takes over the entry. The destructor has to remove it although
        // an exception is pending, and must leave that exception for Java to see.
        const JniInkItemUserParams takenOver(id);
        env->ThrowNew(env->GetObjectClass(brush), "raised by a native");
    }
    EXPECT_TRUE(registry.objects.empty());
    EXPECT_EQ(java.pendingException(), "a/Brush: raised by a native");
    env->ExceptionClear();

    EXPECT_EQ(JniInkItemUserParams(jobject()).getUserParamsId(), -1);
    EXPECT_EQ(lastEntry(log), "Fail calling UserParamsGrefHelper addUserParams method\n");
}
