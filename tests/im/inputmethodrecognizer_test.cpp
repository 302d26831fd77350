/*
 * Checks how a recogniser is set up and what it reports when that fails. TestRecognizer receives
 * an engine recogniser from outside and keeps it before init() runs; Outcome catches the error,
 * its message and the progress calls. The resource test uses the real engine with files from
 * ENGINE_RESOURCES, the others a scripted recogniser or none. The order is to construct, call
 * init(), then recognise.
 */
#include "im/inputmethodrecognizer.h"

#include <gtest/gtest.h>

#include <memory>

#include "hwr/factory.h"
#include "support/scriptedinputmethod.h"

namespace {

using kx::InkField;
using kx::InputMethodRecognizer;
using Error = kx::InputMethod::Error;

// Keeps the last error and message and counts progress calls whatever their numbers. Results are
// ignored here, as the tests look at what recognize() returns.
class Outcome : public kx::InputMethodRecognizerListener {
public:
    void recognizerConfigured(InputMethodRecognizer*, Error code,
                              const nivu::String& text) override {
        error = code;
        message = text;
    }
    void recognizerProgress(int, int) override { ++progress; }
    void recognizerResult(const InkField&) override {}

    Error error = Error::None;
    nivu::String message;
    int progress = 0;
};

class TestRecognizer : public InputMethodRecognizer {
public:
    TestRecognizer(Mode mode, const kx::InputMethodConfig& config, Outcome& outcome,
                   std::unique_ptr<kx::Recognizer> engineRecognizer)
        : InputMethodRecognizer("test", mode, &config, &outcome) {
        // The parameter hides the member of the same name, so this-> is needed to reach the
        // member.
        this->engineRecognizer = std::move(engineRecognizer);
    }
    // Hands on the new result and drops the earlier field, so nothing is mixed into it.
    InkField merge(const InkField&, const InkField& result) const override { return result; }
};

TEST(InputMethodRecognizer, ResourcesMustSuitIt) {
    // The culprit is the resource expected in the message. An unsuitable one fails even if a
    // suitable alphabet follows, as with math-grm.res, and "." exists but is a directory, so it
    // cannot be loaded. With no resource at all there is nothing to name and the message is empty.
    const struct {
        InputMethodRecognizer::Mode mode;
        std::vector<std::string> resources;
        Error error;
        std::string culprit;
    } cases[] = {
        {InputMethodRecognizer::Cursive, {"en_US-ak-cur.res"}, Error::None, ""},
        {InputMethodRecognizer::Isolated, {"en_US-ak-iso.res"}, Error::None, ""},
        {InputMethodRecognizer::Isolated,
         {"en_US-ak-cur.res"},
         Error::UnsuitableAlphabetKnowledge,
         "en_US-ak-cur.res"},
        {InputMethodRecognizer::Cursive,
         {"math-grm.res", "en_US-ak-cur.res"},
         Error::UnsuitableAlphabetKnowledge,
         "math-grm.res"},
        {InputMethodRecognizer::Cursive, {}, Error::MissingAlphabetKnowledge, ""},
        {InputMethodRecognizer::Cursive, {"en_US-ak-cur.res", "."}, Error::ResourceNotLoaded, "."},
    };
    // An assertion that ends the test, because the loop uses the engine at once. The matching
    // releaseEngine() comes after the loop, when each recogniser is already gone.
    ASSERT_TRUE(kx::engineFactory.createEngine());
    for (const auto& c : cases) {
        kx::InputMethodConfig config;
        config.addLexiconEntry("word");
        for (const std::string& name : c.resources)
            config.addResource(std::string(ENGINE_RESOURCES) + "/" + name);
        Outcome outcome;
        TestRecognizer recognizer(c.mode, config, outcome,
                                  kx::engineFactory.engine()->createHandwritingRecognizer());
        EXPECT_EQ(recognizer.init(), c.error == Error::None);
        // The reference points into the array, so the subtraction gives the index of the case.
        EXPECT_EQ(outcome.error, c.error) << "case " << &c - cases;
        EXPECT_EQ(outcome.message,
                  c.culprit.empty() ? "" : std::string(ENGINE_RESOURCES) + "/" + c.culprit);
    }
    kx::engineFactory.releaseEngine();
}

TEST(InputMethodRecognizer, WithoutAnEngineRecognizerItGivesNothing) {
    kx::InputMethodConfig config;
    Outcome outcome;
    TestRecognizer recognizer(InputMethodRecognizer::Cursive, config, outcome, nullptr);
    EXPECT_FALSE(recognizer.init());
    EXPECT_EQ(outcome.error, Error::ThreadNotStarted);
    // These calls follow a failed init() and have no engine recogniser behind them; they must give
    // empty fields and a null pointer instead of using it.
    recognizer.cancel();
    EXPECT_TRUE(recognizer.recognize(InkField()).isEmpty());
    EXPECT_TRUE(recognizer.autoTagAlien(InkField()).isEmpty());
    EXPECT_EQ(recognizer.getAk(), nullptr);
}

/// Writes down the settings that depend on the language.
class Settings : public support::ScriptedRecognizer {
public:
    Settings(const support::Script& script, std::string& text)
        : ScriptedRecognizer(script), text(text) {}
    // Writes down whether the modifier is switched on and ignores which one it is.
    void setModifier(Modifiers, bool on) override { text += on ? "words " : "characters "; }
    void setCircledCharactersEnabled(bool on) override { text += on ? "circled" : "plain"; }

private:
    // Refers to the string of the test, which can still read it after the recogniser has been
    // moved away. The string must outlive the recogniser.
    std::string& text;
};

TEST(InputMethodRecognizer, SettingsFollowTheLanguage) {
    // The flag matters for zh_CN alone among these: en_US gets "characters" although it is true.
    // For zh_CN with false the modifier is not touched, so the text has no first word. Circled
    // characters are off just for hi_IN.
    const struct {
        const char* locale;
        bool chineseCharsAsWords;
        const char* settings;
    } cases[] = {
        {"en_US", true, "characters circled"},
        {"zh_CN", true, "words circled"},
        {"zh_CN", false, "circled"},
        {"hi_IN", true, "characters plain"},
    };
    for (const auto& c : cases) {
        kx::InputMethodConfig config;
        config.setLocale(c.locale);
        config.setChineseCharsAsWords(c.chineseCharsAsWords);
        Outcome outcome;
        const support::Script script;
        std::string settings;
        TestRecognizer recognizer(InputMethodRecognizer::Cursive, config, outcome,
                                  std::make_unique<Settings>(script, settings));
        // No resource is added, yet init() succeeds with the scripted recogniser; the real one
        // reports a missing alphabet in that case.
        EXPECT_TRUE(recognizer.init());
        EXPECT_EQ(settings, c.settings);
        recognizer.recognize(InkField());
        // Even an empty field leads to one progress call.
        EXPECT_EQ(outcome.progress, 1);
    }
}

}  // namespace
