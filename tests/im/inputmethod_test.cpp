/*
 * Checks what a host gets from an input method: error codes and texts, callbacks, fields and
 * gesture edits. Most tests drive a ScriptedInputMethod, where a Script may decide the outcome of
 * a recognition, and a RecordingListener keeps callbacks as strings such as "configured 0". A
 * listener and a configuration go in first, then ink, then a wait, because recognition runs on a
 * worker thread. Refused input shows in errorCode() or errorString() straight after the call,
 * without a wait.
 */
#include "im/inputmethod.h"

#include <gtest/gtest.h>

#include <system_error>

#include "support/inkbuilders.h"
#include "support/scriptedinputmethod.h"

namespace {

using kx::InkField;
using kx::InkItem;
using kx::InputMethod;
using support::Script;
using support::ScriptedInputMethod;
using Error = InputMethod::Error;
using Calls = std::vector<std::string>;

TEST(InputMethod, CodesHaveTheirTexts) {
    EXPECT_EQ(InputMethod::errorCodeToString(Error::EngineNotInitialized),
              " Recognition engine cannot be initialized.");
    // A code without a text gets a fixed phrase, whereas gestures and gesture types without a name
    // give an empty string. Angle is a declared type, so an empty name does not prove that a value
    // is invalid.
    EXPECT_EQ(InputMethod::errorCodeToString(static_cast<Error>(11)), "Unknown error");
    EXPECT_EQ(InputMethod::gestureName(InputMethod::Gesture::SingleTap), "Single Tap");
    EXPECT_EQ(InputMethod::gestureName(static_cast<InputMethod::Gesture>(3)), "");
    EXPECT_EQ(InputMethod::gestureTypeName(InputMethod::GestureType::VerticalCut), "Vertical Cut");
    EXPECT_EQ(InputMethod::gestureTypeName(InputMethod::GestureType::Angle), "");
}

TEST(InputMethod, WithoutADriverNothingHappens) {
    InputMethod inputMethod;
    inputMethod.setConfig(kx::InputMethodConfig());
    inputMethod.penDown();
    inputMethod.penUp();
    inputMethod.waitIdle();
    inputMethod.notifySpaceGesture();
    EXPECT_TRUE(inputMethod.field().isEmpty());
    // The argument has ink and a label, yet the answer is empty: without a driver the field is not
    // handed back unchanged.
    EXPECT_TRUE(inputMethod.defaultSpaceGesture(support::field("a")).isEmpty());
    EXPECT_FALSE(inputMethod.failed());
}

TEST(InputMethod, BeforeTheConfigurationRequestsFail) {
    support::RecordingListener listener;
    ScriptedInputMethod inputMethod;
    inputMethod.setListener(&listener);
    EXPECT_EQ(inputMethod.gestureSet(), nivu::Flags<InputMethod::Gesture>(65015));
    // Both waits have to return although no configuration has started any work, or the test would
    // hang here.
    inputMethod.waitIdle();
    inputMethod.waitReco();
    inputMethod.setFlowMarker(7);
    EXPECT_FALSE(inputMethod.failed());
    inputMethod.penDown();
    EXPECT_EQ(inputMethod.errorString(), "Configuration has not been set");
    // Once configured, a guide box is refused as MalformedInput. Here penDown has already left
    // NotConfigured, and that code is kept.
    inputMethod.addStroke(InkItem::createGuideBox(nivu::Rect()));
    EXPECT_EQ(inputMethod.errorCode(), Error::NotConfigured) << "the lower code stays";
    EXPECT_TRUE(inputMethod.field().isEmpty());
    // The flow marker comes back to the listener even without a configuration, and the two refused
    // calls after it add no entry.
    EXPECT_EQ(listener.calls(), Calls{"flowSync 7"});
}

TEST(InputMethod, TheFirstFailureOfAConfigurationIsReported) {
    // The faulty configurations break limits by one, and two of them break two rules at once to
    // show which is reported. A missing resource comes before a bad speed quality compromise,
    // which comes before a bad freeze timeout: 249 and 256 together report the 256.
    kx::InputMethodConfig good, slow, slowAndHasty, missing;
    slow.setFreezeTimeout(10001);
    slowAndHasty.setFreezeTimeout(249);
    slowAndHasty.setSpeedQualityCompromise(256);
    missing.setFreezeTimeout(249);
    missing.addResource("/nowhere/en-ak-cur");
    const struct {
        const kx::InputMethodConfig& config;
        const char* call;
        const char* error;
    } cases[] = {
        {good, "configured 0", "No error"},
        {slow, "configured 5",
         "Configuration is unsuitable to this input method (Freezing timeout shall be in the "
         "[250, 10000] ms interval)"},
        {slowAndHasty, "configured 5",
         "Configuration is unsuitable to this input method (Speed quality compromise shall be in "
         "the [0, 255] interval (-1 for default))"},
        {missing, "configured 6", "Resource file cannot be loaded (/nowhere/en-ak-cur)"},
        {good, "configured 0", "No error"},
    };
    // One input method goes through all the rows, so the good configuration at the end also proves
    // that an earlier failure is cleared.
    ScriptedInputMethod inputMethod;
    for (const auto& c : cases) {
        support::RecordingListener listener;
        inputMethod.setListener(&listener);
        inputMethod.setConfig(c.config);
        EXPECT_EQ(listener.calls(), Calls{c.call});
        EXPECT_EQ(inputMethod.errorString(), c.error);
    }
}

/// Uses the input method from inside `configured`.
class HastyListener : public support::RecordingListener {
public:
    // Runs while setConfig is still busy. The stroke is valid and the wait must return, then the
    // guide box leaves a MalformedInput error behind.
    void configured(InputMethod* inputMethod, Error error) override {
        RecordingListener::configured(inputMethod, error);
        inputMethod->addStroke(support::Pen().stroke());
        inputMethod->waitReco();
        inputMethod->addStroke(InkItem::createGuideBox(nivu::Rect(0, 0, 1, 1)));
    }
};

TEST(InputMethod, AnErrorMadeInsideConfiguredDoesNotStopIt) {
    HastyListener listener;
    ScriptedInputMethod inputMethod;
    inputMethod.setListener(&listener);
    inputMethod.setConfig(kx::InputMethodConfig());
    // The error from inside the callback is still there after setConfig has returned, so success
    // of the configuration does not overwrite it. The stroke is recognised all the same.
    EXPECT_EQ(inputMethod.errorCode(), Error::MalformedInput);
    inputMethod.waitReco();
    EXPECT_EQ(inputMethod.field().selectedLabel(), "x");
}

/// Waits on the very thread that it waits for.
class ImpatientListener : public kx::InputMethodListener {
public:
    // Update runs on the worker, so a wait for the worker's own progress could not end; both waits
    // must return instead. setConfig throws std::system_error, the type that std::thread::join
    // uses when a thread joins itself, and EXPECT_THROW keeps it from leaving the callback.
    void update(InputMethod* inputMethod) override {
        inputMethod->waitReco();
        inputMethod->waitIdle();
        EXPECT_THROW(inputMethod->setConfig(kx::InputMethodConfig()), std::system_error);
    }
};

TEST(InputMethod, ACallbackCannotHangIt) {
    ImpatientListener listener;
    ScriptedInputMethod inputMethod;
    inputMethod.setListener(&listener);
    inputMethod.setConfig(kx::InputMethodConfig());
    inputMethod.addStroke(support::Pen().stroke());
    inputMethod.waitIdle();
    EXPECT_EQ(inputMethod.field().selectedLabel(), "x");
}

TEST(InputMethod, AHostCanWatchTheStates) {
    using State = kx::Sequencer::SequencerState;
    struct : kx::InputMethodPrivateListener {
        void stateChange(State before, State now, const kx::ProcessingInfo&) override {
            changes.emplace_back(before, now);
        }
        std::vector<std::pair<State, State>> changes;
    } host;
    ScriptedInputMethod inputMethod;
    // The host has to listen before setConfig, because the start itself is the one change that is
    // expected.
    inputMethod.driver().setListener(&host);
    inputMethod.setConfig(kx::InputMethodConfig());
    EXPECT_EQ(host.changes, (std::vector{std::pair(State::Stopped, State::Idle)}));
}

TEST(InputMethod, OnlyStrokesAndFlowMarkersCanBeAdded) {
    ScriptedInputMethod inputMethod;
    inputMethod.setConfig(kx::InputMethodConfig());
    // One unsuitable item refuses the whole call: the valid pen stroke ahead of the guide box does
    // not reach the field either.
    inputMethod.addStrokes(
        {support::Pen().stroke(), InkItem::createGuideBox(nivu::Rect(0, 0, 1, 1))});
    EXPECT_EQ(inputMethod.errorString(),
              "Malformed input (AddStroke item must be of InkItem::Stroke type)");
    EXPECT_TRUE(inputMethod.field().isEmpty());
}

TEST(InputMethod, AFieldThatDoesNotSuitIsDroppedUnlessTheLocaleIsHindi) {
    const InkField invalid = support::field("invalid");
    for (const char* locale : {"en_US", "hi_IN"}) {
        kx::InputMethodConfig config;
        config.setLocale(locale);
        ScriptedInputMethod inputMethod;
        inputMethod.setConfig(config);
        inputMethod.setField(invalid);
        EXPECT_EQ(inputMethod.errorString(), "Malformed input (It says so)");
        // The error is the same for both locales, but the field is kept for hi_IN and dropped for
        // en_US. A valid field afterwards clears the error.
        EXPECT_EQ(inputMethod.field().isEmpty(), config.locale() != "hi_IN");
        inputMethod.setField(support::field("valid"));
        EXPECT_FALSE(inputMethod.failed());
    }
}

TEST(InputMethod, APenStrokeCarriesItsUserParameters) {
    ScriptedInputMethod inputMethod;
    inputMethod.setConfig(kx::InputMethodConfig());
    const auto params = std::make_shared<kx::InkItemWidthColorUserParams>(3, 0xff0000ff);
    // Of three pen sequences one leaves a stroke: the second is aborted and the third has no
    // point. Its length is 2 for two moves, so penDown adds no point of its own.
    inputMethod.penDown();
    inputMethod.penMove({1, 2});
    inputMethod.penMove({3, 4});
    inputMethod.penUp(params, nullptr);
    inputMethod.penDown();
    inputMethod.penMove({5, 6});
    inputMethod.penAbort();
    inputMethod.penDown();
    inputMethod.penUp();  // without a point there is no stroke
    // Read without a wait: a stroke is in the field once penUp has returned, whether or not it has
    // been recognised.
    const nivu::List<InkItem> items = inputMethod.field().items();
    ASSERT_EQ(items.size(), 1);
    EXPECT_EQ(items[0].length(), 2);
    EXPECT_EQ(items[0].userParams(), params);
}

/// Gestures are edited through the listener, whose default checks the field, or without one.
TEST(InputMethod, GesturesDoTheirDefaultEdits) {
    const InkField page = support::field("a b");
    Script script;
    // Answers with an erase gesture over the first segment of the page, which is "a". The range
    // comes from the page and fits because the same page is put into the input method below.
    script.decide = [&](const InkField&, bool) {
        Script::Decision decision;
        decision.kind = Script::Decision::Erase;
        decision.erased = page.segments().first().inkRange();
        return decision;
    };
    support::RecordingListener listener;
    for (bool heard : {true, false}) {
        ScriptedInputMethod inputMethod(script);
        inputMethod.setListener(heard ? &listener : nullptr);
        inputMethod.setConfig(kx::InputMethodConfig());
        inputMethod.setField(page);
        inputMethod.waitReco();
        inputMethod.addStroke(support::Pen().stroke());
        inputMethod.waitReco();
        // Erasing "a" from "a b" leaves the space in front of "b". The stroke that made the
        // gesture must not stay behind as pending ink.
        EXPECT_EQ(inputMethod.field().selectedLabel(), " b");
        EXPECT_TRUE(inputMethod.field().pendingStrokes().isEmpty());
    }
    // Two rounds but one entry, since the second round has no listener and makes the same edit
    // without one.
    EXPECT_EQ(listener.count("erase"), 1);
}

TEST(InputMethod, ACopyOutlivesTheOriginal) {
    auto original = std::make_unique<ScriptedInputMethod<>>();
    original->setConfig(kx::InputMethodConfig());
    original->addStroke(support::Pen().stroke());
    original->waitReco();
    // Copies the base part of the scripted object, and the copy must keep what it shares with the
    // original alive after the reset.
    InputMethod copy(*original);
    original.reset();
    EXPECT_EQ(copy.field().selectedLabel(), "x");
    copy.addStroke(support::Pen().stroke());
    copy.setFlowMarker(1);
    copy.waitIdle();
    // Two strokes and the flow marker make three items. The label is not checked here, only that
    // input through the copy still reaches the field.
    EXPECT_EQ(copy.field().items().size(), 3);
}

}  // namespace
