#pragma once

#include <gtest/gtest.h>

#include <memory>

#include "hwr/factory.h"
#include "hwr/recognizer.h"

namespace support {

/// One of the shared engine's recognisers for one test, which fails when objects or users of
/// resources are left behind.
class RecognizerTest : public testing::Test {
protected:
    explicit RecognizerTest(kx::HandwritingRecognizer* (kx::Engine::*create)());
    ~RecognizerTest() override;

    static _kxReference* engine() { return kx::engineFactory.engine()->handle(); }

    /// A resource by its file name without ".res".
    nivu::TRVResource* attach(const std::string& name);

    std::unique_ptr<kx::Recognizer> recognizer;
};

}  // namespace support
