/*
 * Checks what a configuration works out by itself from the values it is given, without an engine
 * or an input method. Resource names yield a locale, the locale yields a text direction, and short
 * resource names are looked up in the added directories. The rest covers candidate list levels and
 * equality.
 */
#include "im/inputmethodconfig.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "support/scratchfile.h"

namespace {

using kx::InkLayout;
using kx::InputMethodConfig;
using Names = nivu::List<nivu::String>;

TEST(InputMethodConfig, AlphabetResourcesNameTheLocale) {
    // The locale is the text between the last path separator, of either kind, and "-ak-". The last
    // "-ak-" in the path counts, so "en-ak-all/he_IL-ak-cur" gives he_IL, and it may stand in a
    // directory name, as in "res/ar-ak-all/cursive". Without one the locale stays empty and the
    // direction is left to right.
    const struct {
        const char* resource;
        const char* locale;
        InkLayout::Direction direction;
    } cases[] = {
        {"ur_PK-ak-cur", "ur_PK", InkLayout::RtoL},
        {"/data/res/zh_TW_big5-ak-cur.lite", "zh_TW_big5", InkLayout::LtoR},
        {"C:\\res\\fa_IR-ak-iso", "fa_IR", InkLayout::RtoL},
        {"-ak-cur", "", InkLayout::LtoR},
        {"en-ak-all/he_IL-ak-cur", "he_IL", InkLayout::RtoL},
        {"res/ar-ak-all/cursive", "ar", InkLayout::RtoL},
        {"en_US-lk-text", "", InkLayout::LtoR},
    };
    for (const auto& c : cases) {
        InputMethodConfig config;
        config.addResource(c.resource);
        EXPECT_EQ(config.locale(), c.locale) << c.resource;
        EXPECT_EQ(config.localeTextDirection(), c.direction) << c.resource;
    }
}

TEST(InputMethodConfig, ALocaleThatWasSetStays) {
    InputMethodConfig config;
    config.addResource("en_US-ak-cur");
    config.addResource("ar-ak-cur");
    // A locale taken from a resource gives way to that of the next alphabet resource; one set by
    // setLocale does not, and the direction follows it.
    EXPECT_EQ(config.locale(), "ar");
    config.setLocale("fr_FR");
    config.addResource("ar-ak-cur");
    EXPECT_EQ(config.locale(), "fr_FR");
    EXPECT_EQ(config.localeTextDirection(), InkLayout::LtoR);
}

TEST(InputMethodConfig, ResourcesAreFoundAsGivenThenInTheDirectories) {
    const support::ScratchFile scratch;
    const std::filesystem::path root = scratch.directory;
    // One directory has a closing slash and the other has none, so the expected paths show that a
    // separator is added just where it is missing.
    const std::string first = (root / "first").string(), second = (root / "second/").string();
    std::filesystem::create_directories(first);
    std::filesystem::create_directories(second);
    for (const std::string& file : {first + "/both", second + "both", second + "one"})
        std::ofstream(file) << "resource";

    InputMethodConfig config;
    config.addResourceDir(first);
    config.addResourceDir(second);
    config.addResource(second + "both");
    // Short names are tried as given first, so the test relies on a working directory without such
    // files. "both" exists in two directories and the one added first wins; "none" is reported
    // under the name it was given.
    config.addResource("none");
    config.addResource("both");
    config.addResource("one");
    EXPECT_EQ(config.resources(), (Names{second + "both", first + "/both", second + "one"}));
    EXPECT_EQ(config.missingResources(), Names{"none"});
}

TEST(InputMethodConfig, CandidateListsHaveThreeLevels) {
    InputMethodConfig config;
    config.setCandidateListSize(kx::Candidate::Char, 5);
    // A level outside the three is ignored without an error, and reading it back gives 0 instead
    // of 7.
    config.setCandidateListSize(kx::Candidate::HorizontalPair, 7);
    EXPECT_EQ(config.candidateListSize(kx::Candidate::Char), 5u);
    EXPECT_EQ(config.candidateListSize(kx::Candidate::HorizontalPair), 0u);
}

TEST(InputMethodConfig, SomeSettingsTakeNoPartInComparisons) {
    InputMethodConfig config, other;
    other.setAutoIso(false);
    other.setCoordinateResolution(2);
    // Equal configurations may therefore still differ in these two settings, while a lexicon entry
    // does make a difference.
    EXPECT_EQ(config, other);
    other.addLexiconEntry("word");
    EXPECT_NE(config, other);
}

}  // namespace
