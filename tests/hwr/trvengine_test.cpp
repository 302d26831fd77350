#include "hwr/trvengine.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "support/collectedlog.h"
#include "support/scratchfile.h"

using nivu::TRVEngine;
using nivu::TRVResource;

namespace {

const std::string resources = ENGINE_RESOURCES;
const nivu::String cursive = resources + "/en_US-ak-cur.res";

struct LoadedEngine : TRVEngine {
    LoadedEngine() { EXPECT_TRUE(load()); }
};

}  // namespace

TEST(TRVEngine, HoldsOneEngine) {
    LoadedEngine engine;
    _kxReference* const handle = engine.handle();
    EXPECT_TRUE(engine.load());
    EXPECT_EQ(engine.handle(), handle);
    EXPECT_STREQ(engine.errorString(), "");
    kxCreateObject(handle, 12345);
    EXPECT_STREQ(engine.errorString(), "NO_SUCH_TYPE");
    EXPECT_STREQ(nivu::strKelantorError(12345), "<<UNKNOWN>>");
}

TEST(TRVEngine, DoesNothingWithoutAnEngine) {
    TRVEngine engine;
    EXPECT_TRUE(engine.loadLibrary());
    EXPECT_STREQ(engine.errorString(), "NO_SUCH_ENGINE");
    EXPECT_FALSE(engine.loadResourceFromFile(cursive));
    EXPECT_FALSE(engine.buildLexiconResource({"ink"}));
    EXPECT_FALSE(engine.buildSubsetKnowledgeResource("subset", "a"));
    EXPECT_FALSE(engine.storeResourceToFile({}, support::ScratchFile().path));
    EXPECT_TRUE(engine.releaseResources());
}

TEST(TRVEngine, TellsWhatAResourceIsFor) {
    LoadedEngine engine;
    const struct {
        const char* name;
        int type;
    } cases[] = {
        {"en_US-ak-cur", 1}, {"en_US-ak-iso", 3}, {"math-ak", 4}, {"analyzer", 5}, {"math-grm", 6},
    };
    for (const auto& c : cases) {
        TRVResource* resource = engine.loadResourceFromFile(resources + '/' + c.name + ".res");
        ASSERT_TRUE(resource) << c.name;
        EXPECT_EQ(engine.getResourceType(*resource), c.type) << c.name;
    }
}

TEST(TRVEngine, LoadsAFileOnce) {
    LoadedEngine engine;
    const support::ScratchFile copy;
    std::filesystem::copy_file(cursive.string(), copy.path);
    TRVResource* const resource = engine.loadResourceFromFile(copy.path);
    ASSERT_TRUE(resource);
    std::filesystem::remove(copy.path);
    EXPECT_EQ(engine.loadResourceFromFile(copy.path), resource);
    EXPECT_NE(engine.loadResourceFromFile(resources + "//en_US-ak-cur.res"),
              engine.loadResourceFromFile(cursive));
}

TEST(TRVEngine, RefusesWhatIsNoResource) {
    LoadedEngine engine;
    const support::CollectedLog log(nivu::Log::EngineLoading);
    for (const char* path : {"/no/such/file", "/", "/proc/self/exe"})
        EXPECT_FALSE(engine.loadResourceFromFile(path)) << path;
    EXPECT_NE(log.text().find("!!  TRVEngine: Resource \"/proc/self/exe\" not loaded"),
              std::string::npos)
        << log.text();
}

TEST(TRVEngine, KeepsWhatIsAttached) {
    LoadedEngine engine;
    TRVResource* const attached = engine.loadResourceFromFile(cursive);
    engine.loadResourceFromFile(resources + "/math-ak.res");
    attached->users = 1;
    EXPECT_FALSE(engine.releaseResources());
    EXPECT_EQ(engine.loadResourceFromFile(cursive), attached);
    attached->users = 0;
    EXPECT_TRUE(engine.releaseResources());

    int32_t objects = -1;
    kxGetTypeProperty(engine.handle(), engineapi::type::userObjects,
                      engineapi::property::userObjectCount, &objects, sizeof objects);
    EXPECT_EQ(objects, 0);
}

TEST(TRVEngine, BuildsResources) {
    LoadedEngine engine;
    EXPECT_FALSE(engine.buildLexiconResource({}));
    TRVResource* const words = engine.buildLexiconResource({"pen", "ink"});
    EXPECT_NE(engine.buildLexiconResource({"paper"}), words);
    EXPECT_EQ(engine.loadResourceFromFile("Custom Lexicon"), words);

    TRVResource* const subset = engine.buildSubsetKnowledgeResource("subset", "aé");
    const support::ScratchFile file(std::string(1000, 'x'));
    EXPECT_TRUE(engine.storeResourceToFile(*subset, file.path));
    EXPECT_LT(file.content().size(), 1000u) << "the old text is gone";
    EXPECT_TRUE(engine.loadResourceFromFile(file.path));

    EXPECT_FALSE(engine.storeResourceToFile(*subset, "/no/such/folder/file"));
    EXPECT_FALSE(engine.storeResourceToFile(*subset, "/dev/full"));
    EXPECT_FALSE(engine.storeResourceToFile({}, file.path));
}
