#include "support/recognizertest.h"

namespace support {

RecognizerTest::RecognizerTest(kx::HandwritingRecognizer* (kx::Engine::*create)()) {
    EXPECT_TRUE(kx::engineFactory.createEngine());
    recognizer.reset((kx::engineFactory.engine()->*create)());
}

RecognizerTest::~RecognizerTest() {
    recognizer.reset();
    EXPECT_TRUE(kx::engineFactory.engine()->releaseResources()) << "resources with users";
    int32_t count = -1;
    kxGetTypeProperty(engine(), engineapi::type::userObjects, engineapi::property::userObjectCount,
                      &count, sizeof count);
    EXPECT_EQ(count, 0) << "objects that nobody released";
    kx::engineFactory.releaseEngine();
}

nivu::TRVResource* RecognizerTest::attach(const std::string& name) {
    const std::lock_guard lock(kx::engineFactory.resourcesMutex());
    nivu::TRVResource* const resource = kx::engineFactory.engine()->loadResourceFromFile(
        std::string(ENGINE_RESOURCES) + "/" + name + ".res");
    recognizer->attachResource(resource);
    return resource;
}

}  // namespace support
