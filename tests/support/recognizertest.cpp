#include "support/recognizertest.h"

namespace support {

SharedEngineTest::SharedEngineTest() {
    EXPECT_TRUE(kx::engineFactory.createEngine());
}

SharedEngineTest::~SharedEngineTest() {
    EXPECT_TRUE(kx::engineFactory.engine()->releaseResources()) << "resources with users";
    int32_t count = -1;
    kxGetTypeProperty(engine(), engineapi::type::userObjects, engineapi::property::userObjectCount,
                      &count, sizeof count);
    EXPECT_EQ(count, 0) << "objects that nobody released";
    kx::engineFactory.releaseEngine();
}

}  // namespace support
