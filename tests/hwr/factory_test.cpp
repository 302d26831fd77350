#include "hwr/factory.h"

#include <gtest/gtest.h>

#include <thread>

#include "hwr/documentengine.h"
#include "hwr/stringutils.h"
#include "hwr/trvservice.h"
#include "support/onthreads.h"

using kx::engineFactory;
using kx::StaticEngineFactory;

namespace {

const nivu::String resourceFile = ENGINE_RESOURCES "/en_US-ak-cur.res";

}  // namespace

TEST(EngineFactory, TheEngineStaysWhileSomebodyUsesIt) {
    engineFactory.releaseEngine();  // nobody joined: nothing happens
    EXPECT_FALSE(engineFactory.engine());
    ASSERT_TRUE(engineFactory.createEngine());
    EXPECT_EQ(StaticEngineFactory::createEngine(), engineFactory.engine()->handle());
    nivu::TRVResource* const resource = engineFactory.engine()->loadResourceFromFile(resourceFile);
    resource->users = 1;

    StaticEngineFactory::releaseEngine();
    StaticEngineFactory::releaseEngine();  // the use that is left is not its own
    ASSERT_TRUE(engineFactory.engine());
    EXPECT_EQ(engineFactory.engine()->loadResourceFromFile(resourceFile), resource);
    engineFactory.releaseEngine();
    EXPECT_FALSE(engineFactory.engine());

    ASSERT_TRUE(engineFactory.createEngine());
    EXPECT_TRUE(engineFactory.engine()->releaseResources()) << "a new engine has no resources";
    engineFactory.releaseEngine();
}

TEST(EngineFactory, DocumentsHaveAnEngineOfTheirOwn) {
    EXPECT_GT(nivu::EngineFactory::getUserObjLimit(), 0);
    EXPECT_EQ(nivu::EngineFactory::getUserObjCount(), 0);
    auto& documents = *nivu::EngineFactory::instance();
    _kxReference* const shared = StaticEngineFactory::createEngine();
    EXPECT_NE(documents.handle(), shared);

    auto& service = nivu::TRVFileSystemService::service();
    EXPECT_FALSE(service.acquireFileSystem(nivu::TRVEngine()));
    _kxReference* const fileSystem = service.acquireFileSystem(documents);
    EXPECT_TRUE(fileSystem) << "a failure is not remembered";
    kxReleaseObject(documents.handle(), fileSystem);
    EXPECT_EQ(service.acquireFileSystem(documents), fileSystem);
    kxReleaseObject(documents.handle(), fileSystem);
    EXPECT_EQ(nivu::EngineFactory::getUserObjCount(), 1) << "the service keeps it";
    StaticEngineFactory::releaseEngine();
}

TEST(EngineFactoryThreads, JoinUseAResourceAndLeave) {
    support::onThreads([](int) {
        for (int round = 0; round < 50; ++round) {
            ASSERT_TRUE(engineFactory.createEngine());
            kx::Engine& engine = *engineFactory.engine();
            nivu::TRVResource* resource = nullptr;
            {
                const std::lock_guard lock(engineFactory.resourcesMutex());
                resource = engine.loadResourceFromFile(resourceFile);
                ++resource->users;
            }
            EXPECT_FALSE(engine.releaseResources());
            EXPECT_EQ(engine.getResourceType(*resource), 1);
            {
                const std::lock_guard lock(engineFactory.resourcesMutex());
                --resource->users;
            }
            engine.releaseResources();
            engineFactory.releaseEngine();
        }
    });
    EXPECT_FALSE(engineFactory.engine());
}

TEST(EngineFactoryThreads, WhatIsMadeOnFirstUseIsMadeOnce) {
    support::onThreads([](int) {
        auto& documents = *nivu::EngineFactory::instance();
        _kxReference* const fileSystem =
            nivu::TRVFileSystemService::service().acquireFileSystem(documents);
        EXPECT_TRUE(fileSystem);
        kxReleaseObject(documents.handle(), fileSystem);
        EXPECT_EQ(kx::StringUtils::graphemes("ink").size(), 3);
        EXPECT_TRUE(nivu::JFUtils::env());
    });
    EXPECT_EQ(nivu::EngineFactory::getUserObjCount(), 1);
}
