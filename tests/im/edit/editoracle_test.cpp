/*
 * Checks how an edit oracle turns handwritten strokes over existing text into appended text, a
 * wait or an edit gesture. A subclass replaces the recognizer, the ratings and the line assignment
 * with values that each test sets, so that the decision logic runs on known input. Most tests
 * follow one path: tag a field with pending strokes, optionally adjust the resulting context and
 * resume, then dispatch and compare the calls a probe listener recorded. The context made by
 * tagging is the state these steps share, so tagging has to come first. The last test runs tagging
 * against a second thread that reads the results.
 */
#include "im/edit/editoracle.h"

#include <gtest/gtest.h>

#include <atomic>
#include <functional>
#include <thread>

#include "ink/inkdump.h"
#include "support/collectedlog.h"
#include "support/editprobe.h"
#include "support/inkbuilders.h"

using namespace kx;
using nivu::Point;

namespace {

using Gesture = InputMethod::Gesture;
using GestureType = InputMethod::GestureType;
using Calls = std::vector<std::string>;
using Strokes = nivu::List<InkItem>;

/// Rates as the test says, and takes strokes for recognition out of the pending ones.
class Oracle : public support::UnratedOracle<EditOracle> {
public:
    Oracle(const InputMethodConfig& config, EditListener* listener)
        : UnratedOracle(&config, listener) {
        // The recognizer owns the object and `reader` only borrows it, to let a test change the
        // text that is read. Once `recognizer` is reset, `reader` dangles and must not be used.
        recognizer.reset(reader = new support::OneTextRecognizer("x"));
        freeWriting = true;
    }

    using EditOracle::boxedWriting;
    using EditOracle::checkIfStrokeIsSingleTap;
    using EditOracle::context;
    using EditOracle::editDelay;
    using EditOracle::freeWriting;
    using EditOracle::gestureDelay;
    using EditOracle::getInBetweenInkLocation;
    using EditOracle::printDebugFeatures;
    using EditOracle::processingOverwrite;
    using EditOracle::recognizer;
    using EditOracle::remainingDelay;
    using EditOracle::symbolWriting;
    using EditOracle::updateGestureSet;
    using EditOracle::updateRatingsWithGesturePriority;
    using EditOracle::updateRatingsWithStrokeShape;

    support::OneTextRecognizer* reader;
    // Called with the current context whenever the oracle would rate by time-outs. The default
    // does nothing, so without a replacement this step adds no rating.
    std::function<void(EditContext&)> rateWords = [](EditContext&) {};
    nivu::List<float> lines;  ///< of the pending strokes

protected:
    void updateRatingsConsideringTimeOuts(float) override { rateWords(*context); }
    // Leaves in the gesture field what comes after the first strokeCount strokes: with two pending
    // strokes and a count of 1, the second one stays. The tags field keeps its full list, as only
    // the copy is changed.
    void updateFieldForRecognition(int strokeCount) override {
        context->gestureField = context->tagsField;
        context->gestureField.setPendingStrokes(
            context->tagsField.pendingStrokes().mid(strokeCount));
    }
    void updateFieldTags(int) override {}
    void updatePendingStrokeLines() override { context->pendingStrokeLines = lines; }
    // Makes one entry for each character that is not empty, so the "words" of a context are single
    // letters in these tests: "ab cd" gives a, b, c and d. Tests that index overlappedWords or
    // compare with Char segments depend on this.
    std::vector<EditFeatures> extractCharacterFeaturesList(const InkField& field) const override {
        std::vector<EditFeatures> list;
        const nivu::List<Segment> words = field.segments(Candidate::Word);
        const nivu::List<int> lineNumbers = InkField::lineNumbers(words);
        bool afterSpace = false;
        for (int i = 0; i < words.size(); ++i) {
            // The exchange hands the space flag to the first character after an empty word and
            // clears it at once. In "ab cd" only c is marked as following a space, and d is not.
            for (const Segment& character : words[i].selectedCandidate().segments())
                if (!character.isEmpty())
                    list.emplace_back(character, words[i], std::exchange(afterSpace, false),
                                      lineNumbers[i]);
            afterSpace = words[i].isEmpty();
        }
        return list;
    }
};

/// An oracle over old text. Its letters are 8 wide and stand at 0, 10, 20 ... between y = 90 and
/// the baseline at 100; the next line is 50 lower.
struct Decisions : testing::Test {
    // The oracle receives the addresses of config and probe, so both are declared before it:
    // members are constructed in this order and destroyed in reverse. Tests may still change
    // config after the oracle exists.
    InputMethodConfig config;
    support::EditProbe probe;
    Oracle oracle{config, &probe};
    InkField text = support::field("ab cd");

    /// Lets the oracle decide on the strokes.
    void tag(const Strokes& strokes) {
        // Works on a copy, so strokes of one call do not pile up in `text` when a test tags
        // several times.
        InkField field = text;
        field.setPendingStrokes(strokes);
        oracle.processTagTask(field);
    }
    int decision() const { return oracle.context->decision; }
};

/// A stroke whose last point was written that long ago.
InkItem written(std::initializer_list<Point> corners, long long millisecondsAgo = 3000) {
    // The default age of 3000 ms is longer than the longest wait expected here, 1000 ms, so a
    // decision is due at once. Tests that want the oracle to wait pass an age near 0.
    return support::drawn(corners, nivu::TimeStamp().milliseconds() - millisecondsAgo);
}

// These are initializer lists, and copying one copies no points: the copies in the case tables
// refer to the same arrays. The arrays live as long as these variables, which therefore stay at
// namespace scope.
const auto lineOverAb = {Point(-5, 95), Point(25, 95)};
const auto tickOnA = {Point(0, 99), Point(8, 91)};
const auto behindText = {Point(60, 95), Point(68, 90)};
const auto belowText = {Point(0, 200), Point(8, 210)};
// Closed by repeating the first corner. It surrounds a, which spans 0 to 8, and reaches into b,
// which starts at 10.
const auto loopAroundA = {Point(-5, 85), Point(15, 85), Point(15, 105), Point(-5, 105),
                          Point(-5, 85)};

}  // namespace

// The edit delay is expected to equal the timeout up to a limit of 1000 ms. The gesture delay is
// two thirds of the edit delay, rounded down, but at least 200: 450 gives 300, while 250 would
// give 166 and is raised to 200.
TEST(EditOracle, DelaysFollowTheFreezeTimeout) {
    const struct {
        int timeout, editDelay, gestureDelay;
    } cases[] = {{1500, 1000, 666}, {1000, 1000, 666}, {999, 999, 666},
                 {450, 450, 300},   {301, 301, 200},   {250, 250, 200}};
    for (const auto& c : cases) {
        InputMethodConfig config;
        config.setFreezeTimeout(c.timeout);
        const Oracle oracle(config, nullptr);
        EXPECT_EQ(oracle.editDelay, c.editDelay) << c.timeout;
        EXPECT_EQ(oracle.gestureDelay, c.gestureDelay) << c.timeout;
    }
}

// The ramp is centred on the second argument and reaches the third argument to either side. Here
// it climbs from 0 at 0.4 to 1 at 0.6, so 0.45 gives 0.05 / 0.2 = 0.25, and values outside are
// clamped.
TEST(EditOracle, RatesOnARamp) {
    EXPECT_EQ(EditOracle::rate(0.39f, 0.5f, 0.1f), 0);
    EXPECT_FLOAT_EQ(EditOracle::rate(0.45f, 0.5f, 0.1f), 0.25f);
    EXPECT_FLOAT_EQ(EditOracle::rate(0.5f, 0.5f, 0.1f), 0.5f);
    EXPECT_EQ(EditOracle::rate(0.61f, 0.5f, 0.1f), 1);
}

// Each init() reports to the listener, whether it fails or succeeds, hence three "configured"
// calls. The alphabet is fetched through `reader` before the recognizer is reset, since the
// pointer is invalid afterwards.
TEST_F(Decisions, ConfigurationReportsWhatIsMissing) {
    using Error = InputMethod::Error;
    EXPECT_FALSE(oracle.init());
    EXPECT_EQ(probe.error, Error::MissingAlphabetKnowledge);
    oracle.setAlphabetKnowledge(oracle.reader->getAlphabetKnowledge());
    EXPECT_TRUE(oracle.init());
    EXPECT_EQ(probe.error, Error::None);
    oracle.recognizer.reset();
    EXPECT_FALSE(oracle.init());
    EXPECT_EQ(probe.error, Error::EngineNotLoaded);
    EXPECT_EQ(probe.calls, (Calls{"configured", "configured", "configured"}));
}

// An empty guide box keeps the full set with no stroke or with one. A second pending stroke
// narrows the set, and so does text in the field, even without a stroke.
TEST_F(Decisions, SpaceAndBackspaceNeedAnEmptyFieldAndOneStroke) {
    const nivu::Flags<Gesture> all = Gesture::All;
    const nivu::Flags<Gesture> inText = nivu::Flags<Gesture>(65532);
    InkField boxes = InkField::fromItem(InkItem::createGuideBox(nivu::Rect(0, 0, 50, 50)));
    EXPECT_EQ(oracle.updateGestureSet(boxes), all);
    boxes.setPendingStrokes({written(tickOnA)});
    EXPECT_EQ(oracle.updateGestureSet(boxes), all);
    boxes.setPendingStrokes({written(tickOnA), written(behindText)});
    EXPECT_EQ(oracle.updateGestureSet(boxes), inText);
    EXPECT_EQ(oracle.updateGestureSet(text), inText);
}

// The remaining wait is the delay minus the age of the stroke: 666 - 300 = 366. Time passes
// between creating the stroke and asking, so 366 is an upper bound and not an exact value.
TEST_F(Decisions, WaitsEndWhateverTheClockSays) {
    constexpr long long day = 24 * 3600 * 1000;
    const int left = oracle.remainingDelay(written(tickOnA, 300), 666);
    EXPECT_LE(left, 366);
    EXPECT_GT(left, 0);
    EXPECT_LT(oracle.remainingDelay(written(tickOnA, 300), 200), 0);
    // Thirty days are 2,592,000,000 ms, more than a 32-bit int can hold. The age must not wrap
    // round into a positive wait.
    EXPECT_LT(oracle.remainingDelay(written(tickOnA, 30 * day), 666), 0);
    // A stroke dated in the future, as after the clock was set back, waits for the plain delay and
    // not for a day longer.
    EXPECT_EQ(oracle.remainingDelay(written(tickOnA, -day), 666), 666);
}

// The marker's number goes to the listener during tagging, and only the real stroke remains
// pending in the context. Otherwise the marker would count as ink in the decision.
TEST_F(Decisions, FlowMarkersAreReportedAndLeftOut) {
    tag({InkItem::createFlowMarker(7), written(tickOnA)});
    EXPECT_EQ(probe.calls, Calls{"flowSync 7"});
    EXPECT_EQ(oracle.context->field.pendingStrokes().size(), 1);
}

// An empty stroke list normally ends with NoStrokes. The ForceReco modifier in the field's layout
// turns the same input into Append, so that recognition still runs.
TEST_F(Decisions, WithoutStrokesOnlyAForcedRecognitionGoesOn) {
    tag({});
    EXPECT_EQ(decision(), Oracle::NoStrokes);
    InkLayout layout;
    layout.setModifiers(InkLayout::ForceReco);
    text.setInkLayout(layout);
    tag({});
    EXPECT_EQ(decision(), Oracle::Append);
}

// Covers the decision made directly on tagging, before any dispatch. The same ink can lead to
// different results by age alone: a fresh tick on a word waits, while one 3000 ms old is appended.
// Strokes that belong to another line or may be a gesture of their own are held back while earlier
// writing goes on.
TEST_F(Decisions, TheFirstLookAppendsWaitsOrDecides) {
    const auto right = nivu::String(nivu::Char::gestureRight);
    const auto ret = nivu::String(nivu::Char::gestureDownThenLeft);
    const struct {
        const char* name;
        Strokes strokes;
        // One value for each pending stroke, counted in lines: 0 is the line of the text and 0.5
        // lies off it. They are given here and not derived from the points, because the subclass
        // overrides the line assignment.
        nivu::List<float> lines;
        nivu::String read;
        int decision;
        int pending;  ///< strokes that stay for later
        // The upper bound in milliseconds for a Delay, where 666 is the gesture delay and 1000 the
        // edit delay. 0 means that no wait is expected and the tags are reported instead.
        int longestWait;
    } cases[] = {
        {"writing on", {written(behindText, 0)}, {0}, "x", Oracle::Append, 0, 0},
        {"on a word", {written(tickOnA, 0)}, {0}, "x", Oracle::Delay, 0, 666},
        {"on a word, long ago", {written(tickOnA)}, {0}, "x", Oracle::Append, 0, 0},
        {"a long stroke over words", {written(lineOverAb, 0)}, {0}, "x", Oracle::Append, 0, 0},
        {"another line waits",
         {written(tickOnA, 100), written(belowText, 0)},
         {0, 0.5f},
         "x",
         Oracle::Append,
         1,
         0},
        {"a new line", {written(belowText, 0)}, {0.5f}, "x", Oracle::Delay, 0, 1000},
        {"more on the new line",
         {written(belowText, 100), written(belowText, 0)},
         {0.5f},
         "x",
         Oracle::Append,
         1,
         0},
        {"a return", {written(behindText, 0)}, {0}, ret, Oracle::Delay, 0, 666},
        {"a return, long ago", {written(behindText)}, {0}, ret, Oracle::TextGesture, 0, 0},
        {"a return behind writing",
         {written(behindText, 100), written(behindText, 0)},
         {0, 0},
         ret,
         Oracle::Append,
         1,
         0},
        {"a stroke without points", {support::stroke({})}, {0}, "", Oracle::Append, 0, 0},
        {"no space in a text", {written(behindText, 0)}, {0}, right, Oracle::Append, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        oracle.lines = c.lines;
        oracle.reader->text = c.read;
        tag(c.strokes);
        EXPECT_EQ(decision(), c.decision);
        EXPECT_EQ(oracle.context->gestureField.pendingStrokes().size(), c.pending);
        // Drops whatever tagging has reported, so that the comparison below sees only the call
        // made by notifyTagsOrDelay().
        probe.calls.clear();
        oracle.notifyTagsOrDelay();
        if (c.longestWait == 0) {
            EXPECT_EQ(probe.calls, Calls{"tags"});
            EXPECT_EQ(probe.pendingStrokeCount, c.pending);
        } else {
            EXPECT_EQ(probe.calls, Calls{"delay"});
            EXPECT_LE(probe.delay, c.longestWait);
        }
    }
}

// Gives the first overlapped letter a full rating for one gesture at a time, through a pointer to
// the rating member, and follows it to the listener. Erase has three ratings that lead to the same
// call, so gestureType() is what tells them apart.
TEST_F(Decisions, EachGestureReachesItsListener) {
    const struct {
        const char* call;
        float EditFeatures::*rating;
        GestureType type;
        std::initializer_list<Point> stroke;
        // 1 only for an overwrite, whose stroke is also the new text and must remain to be
        // recognized. Other gestures use their stroke up, which is then found in gestureStrokes()
        // instead.
        int left;  ///< strokes that stay in the field
    } cases[] = {
        {"erase", &EditFeatures::strikeThroughRating, GestureType::StrikeThrough, lineOverAb, 0},
        {"erase", &EditFeatures::scratchOutRating, GestureType::ScratchOut, lineOverAb, 0},
        {"erase", &EditFeatures::pigTailRating, GestureType::PigTail, lineOverAb, 0},
        {"selection", &EditFeatures::selectionRating, GestureType::Selection, loopAroundA, 0},
        {"overwrite", &EditFeatures::overwriteRating, GestureType::Overwrite, tickOnA, 1},
        {"underline", &EditFeatures::underlineRating, GestureType::Underline, lineOverAb, 0},
        {"junction", &EditFeatures::junctionRating, GestureType::Junction, tickOnA, 0},
        {"perpendicular", &EditFeatures::perpendicularRating, GestureType::Perpendicular, tickOnA,
         0},
        {"parallel", &EditFeatures::parallelRating, GestureType::Parallel, tickOnA, 0},
        {"length", &EditFeatures::lengthRating, GestureType::Length, tickOnA, 0},
        {"angle", &EditFeatures::angleRating, GestureType::Angle, tickOnA, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(InputMethod::gestureTypeName(c.type).c_str());
        // A decided overwrite affects the next decision on an overwritten word. The reset keeps
        // the rounds independent of each other.
        oracle.processingOverwrite = false;
        oracle.rateWords = [&](EditContext& context) {
            context.overlappedWords.first()->*c.rating = 1;
        };
        tag({written(c.stroke)});
        // Stands for ink that arrived after the decision. It has to come out as the last pending
        // stroke, behind an overwrite stroke if there is one, so nothing written meanwhile is
        // lost.
        const InkItem later = written(behindText);
        oracle.processDispatchTask({later});
        ASSERT_EQ(probe.calls, Calls{c.call});
        probe.calls.clear();
        EXPECT_EQ(oracle.gestureType(), c.type);
        EXPECT_EQ(oracle.gestureStrokes().size(), 1 - c.left);
        EXPECT_EQ(probe.field.pendingStrokes().size(), 1 + c.left);
        EXPECT_EQ(probe.field.pendingStrokes().last(), later);
        EXPECT_TRUE(probe.range.contains(text.segments(Candidate::Char)[0].inkRange()));
    }
}

// The strokes at x = 24 lie in the gap between b, which ends at 18, and c, which starts at 30. A
// vertical cut has one rating for both directions: drawn downwards it inserts, drawn upwards it
// joins. In each case the reported place is the beginning of c.
TEST_F(Decisions, CutsAndLinksActBetweenWords) {
    const auto down = {Point(24, 80), Point(24, 110)};
    const auto up = {Point(24, 110), Point(24, 80)};
    const auto link = {Point(15, 98), Point(24, 108), Point(33, 98)};
    const struct {
        const char* call;
        float EditFeatures::*rating;
        std::initializer_list<Point> stroke;
    } cases[] = {{"insert", &EditFeatures::verticalCutRating, down},
                 {"join", &EditFeatures::verticalCutRating, up},
                 {"join", &EditFeatures::joinLinkRating, link}};
    // The characters are a, b, the space, c and d, so index 3 is c. The assertion stops the test
    // if the segmentation ever counts otherwise.
    const Segment c = text.segments(Candidate::Char)[3];
    ASSERT_EQ(c.selectedCandidate().label(), "c");
    oracle.setGesturesEnabled(~nivu::Flags<Gesture>(Gesture::Return));
    for (const auto& gesture : cases) {
        oracle.rateWords = [&](EditContext& context) { context.nextWord->*gesture.rating = 1; };
        tag({written(gesture.stroke)});
        oracle.processDispatchTask({});
        EXPECT_EQ(probe.calls, Calls{gesture.call});
        EXPECT_EQ(probe.location, c.begin());
        probe.calls.clear();
    }
}

// The character that is read selects the gesture, and the listener receives the matching control
// character or space as label. The strokes are old enough to be decided without a wait and are
// used up, so the field ends empty.
TEST_F(Decisions, TextGesturesCarryTheirCharacter) {
    const struct {
        nivu::Char read;
        const char* text;
        GestureType type;
    } cases[] = {{nivu::Char::gestureRight, " ", GestureType::Space},
                 {nivu::Char::gestureLeft, "\b", GestureType::Backspace},
                 {nivu::Char::gestureDownThenLeft, "\n", GestureType::Return}};
    // Space and Backspace are only available in an empty field with one stroke, so the default
    // text has to go.
    text = InkField();
    for (const auto& c : cases) {
        oracle.reader->text = c.read;
        tag({written(tickOnA)});
        oracle.processDispatchTask({});
        EXPECT_EQ(probe.calls, Calls{"gesture"});
        EXPECT_EQ(probe.label, c.text);
        EXPECT_EQ(oracle.gestureType(), c.type);
        EXPECT_TRUE(probe.field.isEmpty());
        probe.calls.clear();
    }
}

// The stroke spans x = 28 to 39 and so encloses c, from 30 to 38, but not d, which starts at 40.
// The new line is therefore expected at the end of c and not at the end of the text.
TEST_F(Decisions, AReturnGoesBehindTheWordsInItsBox) {
    oracle.reader->text = nivu::Char::gestureDownThenLeft;
    tag({written({Point(28, 80), Point(39, 80), Point(39, 110), Point(28, 110)})});
    EXPECT_EQ(oracle.context->gestureLocation, text.segments(Candidate::Char)[3].end());
}

// A tap above the letter is decided at once for en_US, but with the Chinese and Japanese locales
// the oracle waits for more ink. A tap at x = -1, y = 98, close to the baseline, waits in en_US
// too. The strokes are fresh, as an old one would leave nothing to wait for.
TEST_F(Decisions, ATapIsAwaitedWhereItMayBeAMark) {
    const struct {
        const char* locale;
        Point tap;
        int decision;
    } cases[] = {{"en_US", Point(4, 84), Oracle::SingleTap},
                 {"zh_CN", Point(4, 84), Oracle::Delay},
                 {"ja_JP", Point(4, 84), Oracle::Delay},
                 {"en_US", Point(-1, 98), Oracle::Delay}};  // a dot at the foot of the word
    for (const auto& c : cases) {
        config.setLocale(c.locale);
        tag({written({c.tap, c.tap + Point(1, 0)}, 0)});
        EXPECT_EQ(decision(), c.decision) << c.locale << c.tap;
    }
}

TEST_F(Decisions, AnEraseTakesTheWordsInTheMiddleToo) {
    // "b" is not rated, but lies between "a" and "c".
    text = support::field("abcd");
    // Only a and c are rated, and HSR and EXHSR are cleared on every overlapped letter so that
    // they cannot speak for b. The range must still include b, whereas d starts at 30, beyond the
    // end of the stroke at 28.
    oracle.rateWords = [](EditContext& context) {
        context.overlappedWords[0]->strikeThroughRating = 1;
        context.overlappedWords[2]->strikeThroughRating = 1;
        for (EditFeatures* word : context.overlappedWords)
            word->HSR = word->EXHSR = 0;
    };
    tag({written({Point(-5, 95), Point(28, 95)})});
    const nivu::List<Segment> letters = text.segments(Candidate::Char);
    EXPECT_EQ(
        oracle.context->gestureRange,
        InkRange::unionOf({letters[0].inkRange(), letters[1].inkRange(), letters[2].inkRange()}));
}

// Every overlapped letter is rated 1, but the strokes only touch a, at x = 1 to 6, and e, at 42 to
// 47. The expected range is built from these two alone, so a high rating is not enough for a
// letter that no single stroke reaches.
TEST_F(Decisions, StrokesThatAreRatedTogetherTakeOnlyWhatOneOfThemReaches) {
    text = support::field("abcde");
    const nivu::List<Segment> letters = text.segments(Candidate::Char);
    oracle.symbolWriting = true;  // where wet ink is not divided by place
    for (const auto rating : {&EditFeatures::scratchOutRating, &EditFeatures::overwriteRating}) {
        oracle.rateWords = [rating](EditContext& context) {
            for (EditFeatures* word : context.overlappedWords)
                word->*rating = 1;
        };
        tag({written({Point(1, 99), Point(6, 91)}), written({Point(42, 99), Point(47, 91)}, 2900)});
        EXPECT_EQ(oracle.context->gestureRange,
                  letters[0].inkRange().united(letters[4].inkRange()));
    }
}

// No rating is set, so the direction flag alone has to produce the insert. It is set after
// tagging, which creates the context, and before resuming, which decides from it.
TEST_F(Decisions, AStrokeAlongTheWritingInserts) {
    tag({written(lineOverAb)});
    oracle.context->forwardStroke = true;
    oracle.processResumeTask();
    oracle.processDispatchTask({});
    EXPECT_EQ(probe.calls, Calls{"insert"});
    EXPECT_TRUE(probe.field.pendingStrokes().isEmpty());
}

// Without a closest word the range has to come from the letter with the winning rating. That is b,
// the last one overlapped, and not simply the first.
TEST_F(Decisions, APigTailErasesTheWordThatWonWhenNoneIsClosest) {
    oracle.rateWords = [](EditContext& context) {
        context.closestWord = nullptr;
        context.overlappedWords.last()->pigTailRating = 1;
    };
    tag({written(lineOverAb)});
    EXPECT_EQ(oracle.context->gestureRange, text.segments(Candidate::Char)[1].inkRange());
}

// After an overwrite the same stroke comes back as the text to recognize, and treating it as a
// gesture again would never let it be written. So the second decision is Append, and the third may
// be an overwrite again.
TEST_F(Decisions, TheTextWrittenOverAnotherIsNoGesture) {
    oracle.rateWords = [](EditContext& context) {
        context.overlappedWords.first()->overwriteRating = 1;
    };
    const int decisions[] = {Oracle::Overwrite, Oracle::Append, Oracle::Overwrite};
    for (int expected : decisions) {
        tag({written(tickOnA)});
        EXPECT_EQ(decision(), expected);
    }
}

// An "x" replaces an integral sign, but an "o" on it leaves the sign in place, as both together
// form one symbol. The square root sign is kept even under an "x". An empty gesture range means
// that nothing is overwritten.
TEST_F(Decisions, ACircleOnAnIntegralMakesAContourIntegral) {
    const struct {
        const char* text;
        const char* read;
        bool isOverwritten;
    } cases[] = {{"\u222B", "x", true}, {"\u222B", "o", false}, {"\u221A", "x", false}};
    oracle.symbolWriting = true;
    oracle.rateWords = [](EditContext& context) {
        context.overlappedWords.first()->overwriteRating = 1;
    };
    for (const auto& c : cases) {
        // One of the cases does overwrite, and its flag would otherwise suppress the gesture in
        // the next round.
        oracle.processingOverwrite = false;
        oracle.reader->text = c.read;
        text = support::field(c.text);
        tag({written(tickOnA)});
        EXPECT_EQ(!oracle.context->gestureRange.isEmpty(), c.isOverwritten) << c.text << c.read;
    }
}

// The neighbours are b before the stroke and c behind it. With a space between them, or with only
// c present, the words are joined at the beginning of c. Without a space, or with only b present,
// b is erased. With no neighbour the stroke is plain writing.
TEST_F(Decisions, AStrokeAgainstTheWritingJoinsOrErases) {
    const struct {
        bool hasPrevious, hasNext, spaceBetween;
        const char* call;
    } cases[] = {{true, true, true, "join"},
                 {true, true, false, "erase"},
                 {false, true, false, "join"},
                 {true, false, false, "erase"},
                 {false, false, false, "append"}};
    for (const auto& c : cases) {
        tag({written({Point(24, 110), Point(24, 80)})});
        EditContext& context = *oracle.context;
        context.backwardStroke = true;
        context.nextWord->spaceBefore = c.spaceBetween;
        // Both values are taken, and spaceBefore is set, while the neighbours still exist, since
        // the pointers may be cleared just below.
        const InkRange previousInk = context.previousWord->segment.inkRange();
        const InkLocation nextBegin = context.nextWord->segment.begin();
        if (!c.hasPrevious)
            context.previousWord = nullptr;
        if (!c.hasNext)
            context.nextWord = nullptr;
        oracle.processResumeTask();
        oracle.processDispatchTask({});
        ASSERT_EQ(probe.calls, Calls{c.call});
        if (probe.calls == Calls{"join"}) {
            EXPECT_EQ(probe.location, nextBegin);
        } else if (probe.calls == Calls{"erase"}) {
            EXPECT_EQ(probe.range, previousInk);
        }
        probe.calls.clear();
    }
}

// Resuming, dispatching and notifying may be called before any field was tagged. They must then
// neither call the listener nor report a gesture.
TEST_F(Decisions, WithoutATaggedFieldNothingHappens) {
    oracle.processResumeTask();
    oracle.processDispatchTask({});
    oracle.notifyTagsOrDelay();
    EXPECT_TRUE(probe.calls.empty());
    EXPECT_EQ(oracle.gestureType(), GestureType::NotAGesture);
}

TEST_F(Decisions, WhatIsReadSpeaksForAndAgainstGestures) {
    text = support::field(".");
    oracle.reader->text = "xy";
    oracle.lines = {0, 0, 0};
    // Three strokes with ages one millisecond apart, so their order in time matches their order in
    // the list.
    tag({written(tickOnA, 3002), written(tickOnA, 3001), written(tickOnA)});
    EditFeatures& mark = *oracle.context->overlappedWords.first();
    // The ratings are written after tagging, so the direct call below changes exactly these values
    // once. Reading "xy" from three strokes raises the overwrite from 0.3 to 0.45 and lowers the
    // scratch-out and the underline.
    mark.overwriteRating = 0.3f;
    mark.scratchOutRating = 0.5f;
    mark.underlineRating = 0.6f;
    oracle.updateRatingsWithStrokeShape();
    EXPECT_FLOAT_EQ(mark.overwriteRating, 0.45f);
    EXPECT_FLOAT_EQ(mark.scratchOutRating, 0.4f);
    EXPECT_FLOAT_EQ(mark.underlineRating, 0.3f);

    oracle.reader->text = "-";
    tag({written(tickOnA)});
    // Fetched again because tagging builds new features, and `mark` belongs to the earlier
    // context. A "-" rules out an overwrite altogether but leaves the underline as it was.
    EditFeatures& word = *oracle.context->overlappedWords.first();
    word.overwriteRating = word.underlineRating = 0.6f;
    oracle.updateRatingsWithStrokeShape();
    EXPECT_EQ(word.overwriteRating, 0);
    EXPECT_EQ(word.underlineRating, 0.6f);
}

// A rating either survives unchanged or drops to 0, which is why exact comparison works. The
// higher value does not simply win: a scratch-out of 0.5 beats an overwrite of 0.9 but not one of
// 1, and a strike-through of 0.3 beats even an overwrite of 1.
TEST_F(Decisions, RivalGesturesExcludeEachOther) {
    using Rating = float EditFeatures::*;
    const Rating underline = &EditFeatures::underlineRating, loop = &EditFeatures::pigTailRating,
                 strike = &EditFeatures::strikeThroughRating, over = &EditFeatures::overwriteRating,
                 scratch = &EditFeatures::scratchOutRating, link = &EditFeatures::joinLinkRating;
    struct Rated {
        Rating rating;
        float before, after;
    };
    const struct {
        const char* name;
        float coverage;
        bool spaceBetween;
        std::vector<Rated> ratings;
    } cases[] = {
        {"covered words are not underlined", 0.6f, false, {{underline, 0.5f, 0}}},
        {"others are", 0.4f, false, {{underline, 0.5f, 0.5f}}},
        {"there is a space to close", 0, true, {{link, 0.5f, 0.5f}, {underline, 0.5f, 0}}},
        {"there is none", 0, false, {{link, 0.5f, 0}}},
        {"a scratch-out is stronger", 0, false, {{scratch, 0.5f, 0.5f}, {over, 0.9f, 0}}},
        {"an overwrite is stronger", 0, false, {{scratch, 0.5f, 0.5f}, {over, 1, 1}}},
        {"a strike-through is no overwrite", 0, false, {{strike, 0.3f, 0.3f}, {over, 1, 0}}},
        {"a loop on the same line", 0, false, {{loop, 0.3f, 0.3f}, {underline, 0.3f, 0.3f}}},
    };
    for (const auto& c : cases) {
        tag({written(tickOnA)});
        EditFeatures& word = *oracle.context->overlappedWords.first();
        ASSERT_EQ(oracle.context->overlappedWords.size(), 1);
        // The one overlapped letter also serves as the next word, so its spaceBefore decides
        // whether there is a gap for the join link to close.
        oracle.context->previousWord = nullptr;
        oracle.context->nextWord = &word;
        word.spaceBefore = c.spaceBetween;
        word.MCV = c.coverage;
        for (const Rated& rated : c.ratings)
            word.*rated.rating = rated.before;
        oracle.updateRatingsWithGesturePriority();
        for (const Rated& rated : c.ratings)
            EXPECT_EQ(word.*rated.rating, rated.after) << c.name;
    }
}

// The stroke at y = 125 runs below the first line, with its baseline at 100, and above the second,
// 50 lower. More underlined letters than looped ones make it an underline. At one against one the
// straightness decides: 0.9 underlines, 0.5 loops.
TEST_F(Decisions, ALineBetweenTwoLinesUnderlinesOrLoops) {
    const struct {
        int underlined, looped;
        float straightness;
        bool underlines;
    } cases[] = {{2, 1, 0.5f, true}, {1, 1, 0.5f, false}, {1, 1, 0.9f, true}};
    text = support::field("ab\nab");
    for (const auto& c : cases) {
        tag({written({Point(-5, 125), Point(25, 125)})});
        EditContext& context = *oracle.context;
        // Makes all four letters candidates, with 0 and 1 on the upper line and 2 and 3 on the
        // lower. The exchange empties otherWords, so no letter is in both lists.
        context.overlappedWords.extend(std::exchange(context.otherWords, {}));
        ASSERT_EQ(context.overlappedWords.size(), 4);
        context.wetFeatures->straightness = c.straightness;
        for (int i = 0; i < c.underlined; ++i)
            context.overlappedWords[i]->underlineRating = 0.3f;
        for (int i = 0; i < c.looped; ++i)
            context.overlappedWords[2 + i]->pigTailRating = 0.3f;
        oracle.updateRatingsWithGesturePriority();
        EXPECT_EQ(context.overlappedWords[0]->underlineRating > 0, c.underlines);
        EXPECT_EQ(context.overlappedWords[2]->pigTailRating > 0, !c.underlines);
    }
}

TEST_F(Decisions, TheLogShowsTheRatings) {
    tag({written(tickOnA)});
    oracle.context->overlappedWords.first()->strikeThroughRating = 0.5f;
    oracle.context->nextWord->joinLinkRating = 1;
    // Created after tagging, so the collected text holds only what printDebugFeatures() writes.
    // The empty name in the second line of output stands for the missing previous word.
    const support::CollectedLog log(nivu::Log::InputMethods);
    oracle.printDebugFeatures(oracle.context.get(), "Shape info");
    EXPECT_EQ(log.text(),
              "EditOracle : Shape info 'a': StrikeThrough=0.50 ScratchOut=0.00 Selection=0.00 "
              "Underline=0.00 Overwrite=0.00 PigTail=0.00 Perpendicular=0.00 Parallel=0.00 "
              "Length=0.00 Angle=0.00 \n"
              "EditOracle : Shape info ''<->'a': VerticalCut=0.00 JoinLink=1.00 \n");
}

// Between left-to-right letters the place is the beginning of the next word or, without one, the
// end of the previous. For the Hebrew and Arabic letters the sides swap: the end of the next word
// or the beginning of the previous. Where the next word is itself overlapped, the place is taken
// from the previous one.
TEST_F(Decisions, TextGoesInBetweenTheWordsInReadingOrder) {
    const struct {
        const char* previous;
        const char* next;
        bool touchesNext;
        bool isAtNext, isAtBegin;
    } cases[] = {{"a", "b", false, true, true},
                 {"a", nullptr, false, false, false},
                 {nullptr, "b", false, true, true},
                 {"\u05D0", nullptr, false, false, true},
                 {"\u0627", "\u0628", false, true, false},
                 {"\u0627", "\u0628", true, false, true}};
    for (const auto& c : cases) {
        EditContext context(text, InkLayout::LtoR);
        support::Pen pen;
        // The lists and neighbours hold pointers into dryWords. Without the reserve, adding the
        // second word could move the first and leave its pointer dangling.
        context.dryWords.reserve(2);
        const auto word = [&](const char* label, nivu::List<EditFeatures*>& list) {
            const Segment letter = pen.character(label);
            list.append(&context.dryWords.emplace_back(letter, letter.promoted(), false, 0));
            return list.last();
        };
        if (c.previous)
            context.previousWord = word(c.previous, context.otherWords);
        if (c.next)
            context.nextWord =
                word(c.next, c.touchesNext ? context.overlappedWords : context.otherWords);
        const Segment& beside = (c.isAtNext ? context.nextWord : context.previousWord)->segment;
        EXPECT_EQ(oracle.getInBetweenInkLocation(&context),
                  c.isAtBegin ? beside.begin() : beside.end())
            << beside;
    }
    // With no word on either side there is nothing to refer to, and the result is a default
    // location.
    EditContext context(text, InkLayout::LtoR);
    EXPECT_EQ(oracle.getInBetweenInkLocation(&context), InkLocation());
}

// One thread tags the same field 200 times while the other reads the last gesture and changes the
// enabled set. A reader may find no stroke or one, but never more. The rating function is set
// before the thread starts, so it is not changed while in use.
TEST(EditOracleThreads, TheLastGestureIsReadWhileTheNextIsDecided) {
    const InputMethodConfig config;
    support::EditProbe probe;
    Oracle oracle(config, &probe);
    oracle.rateWords = [](EditContext& context) {
        context.overlappedWords.first()->strikeThroughRating = 1;
    };
    std::atomic<bool> done = false;
    std::thread application([&] {
        while (!done) {
            EXPECT_LE(oracle.gestureStrokes().size(), 1);
            oracle.gestureType();
            oracle.setGesturesEnabled(Gesture::Erase);
        }
    });
    InkField field = support::field("ab");
    field.setPendingStrokes({written(lineOverAb)});
    for (int i = 0; i < 200; ++i)
        oracle.processTagTask(field);
    // Has to come before join(), because the other thread loops until it sees the flag and would
    // otherwise never end.
    done = true;
    application.join();
    EXPECT_EQ(oracle.gestureType(), GestureType::StrikeThrough);
}
