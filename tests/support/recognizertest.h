#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "hwr/factory.h"
#include "hwr/recognizer.h"

namespace support {

/// The shared engine for one test, which fails when objects or users of resources are left behind.
class SharedEngineTest : public testing::Test {
protected:
    SharedEngineTest();
    ~SharedEngineTest() override;

    static _kxReference* engine() { return kx::engineFactory.engine()->handle(); }

    /// Attaches a resource, by its file name without ".res".
    template <class Worker>
    static nivu::TRVResource* attachTo(Worker& worker, const std::string& name) {
        const std::lock_guard lock(kx::engineFactory.resourcesMutex());
        nivu::TRVResource* const resource = kx::engineFactory.engine()->loadResourceFromFile(
            std::string(ENGINE_RESOURCES) + "/" + name + ".res");
        worker.attachResource(resource);
        return resource;
    }
};

/// One of the shared engine's recognisers for one test.
class RecognizerTest : public SharedEngineTest {
protected:
    explicit RecognizerTest(std::unique_ptr<kx::HandwritingRecognizer> (kx::Engine::*create)())
        : recognizer((kx::engineFactory.engine()->*create)()) {}

    nivu::TRVResource* attach(const std::string& name) { return attachTo(*recognizer, name); }

    std::unique_ptr<kx::Recognizer> recognizer;
};

}  // namespace support
