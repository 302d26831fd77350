#include <gtest/gtest.h>

#include <cstdio>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

const fs::path libraries = LIBRARIES;

/// A folder in which the system is installed, under a name with a blank in it.
class FindEngine : public testing::Test {
protected:
    const fs::path folder =
        libraries / testing::UnitTest::GetInstance()->current_test_info()->name() / "the app";

    FindEngine() { fs::remove_all(folder.parent_path()); }
    ~FindEngine() override { fs::remove_all(folder.parent_path()); }

    void install(const fs::path& library, const fs::path& as) const {
        fs::create_directories((folder / as).parent_path());
        fs::create_hard_link(libraries / library, folder / as);
    }

    /// What a program that uses the installed system finds.
    std::string found(const std::string& arguments = "") const {
        const std::string command =
            "LD_LIBRARY_PATH='" + folder.string() + "' " EMULATOR FIND_ENGINE " " + arguments;
        const std::unique_ptr<FILE, int (*)(FILE*)> output(popen(command.c_str(), "r"), pclose);
        std::string text(1000, '\0');
        text.resize(fread(text.data(), 1, text.size(), output.get()));
        return text;
    }

    const std::string all = "1 1 2\n";
    const std::string noEngine = "0 Unable to create an engine for JFUtils: NO_SUCH_ENGINE\n";
};

}  // namespace

TEST_F(FindEngine, LooksBesideItsOwnFile) {
    const struct {
        const char *own, *engine;
    } cases[] = {
        {"libQuentaCore.so", "libKelantorEngine.so"},
        {"elsewhere/libQuentaCore.so", "elsewhere/libKelantorEngine.so"},
        {"base.apk", "base.apk!/lib/arm64-v8a/libKelantorEngine.so"},
    };
    for (const auto& c : cases) {
        install("libQuentaCore.so", c.own);
        install("libKelantorEngine.so", c.engine);
        if (!exists(folder / "libQuentaCore.so"))
            create_symlink(folder / c.own, folder / "libQuentaCore.so");
        EXPECT_EQ(found(), all) << c.own;
        fs::remove_all(folder);
    }
}

TEST_F(FindEngine, RefusesWhatIsNoEngineLibrary) {
    const struct {
        const char *library, *expected;
    } cases[] = {
        {"libincompleteengine.so", "0 "},
        {"libidleengine.so", "1 "},
        {"../CMakeCache.txt", "0 "},
    };
    install("libQuentaCore.so", "libQuentaCore.so");
    for (const auto& c : cases) {
        install(c.library, "libKelantorEngine.so");
        EXPECT_EQ(found(), c.expected + noEngine) << c.library;
        fs::remove(folder / "libKelantorEngine.so");
    }
}

TEST_F(FindEngine, LooksAgainAfterAFailure) {
    install("libQuentaCore.so", "libQuentaCore.so");
    install("libKelantorEngine.so", "late");
    const std::string quoted =
        "'" + (folder / "late").string() + "' '" + (folder / "libKelantorEngine.so").string() + "'";
    EXPECT_EQ(found(quoted), "0 " + noEngine + all);
}
