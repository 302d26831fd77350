/*
 * Tests the ratings that say what new ink over existing characters may mean, such as a
 * strike-through, a scratch-out, an underline or an overwritten letter. A subclass opens the
 * oracle's inner steps and prepares a context with one new stroke and one character. Rows of a
 * table then set a few measures, run a single step and read one rating. The step for relative
 * features makes ratings from how the ink lies on a character. The tests of the other steps mostly
 * start from a rating of 1 and show how far shape, position or age bring it down.
 */
#include "im/cursive/cursiveoracle.h"

#include <gtest/gtest.h>

#include <cmath>
#include <deque>
#include <functional>

#include "support/inkbuilders.h"

using namespace kx;

namespace {

using Features = EditFeatures;
using Rating = float Features::*;

// The midline shift is set by hand, so it does not depend on the points. The default time of 9000
// is later than the 1000 that characters get, which makes the text old by comparison.
Segment strokeSegment(std::initializer_list<nivu::Point> points, long long time = 9000) {
    Segment segment;
    segment.append(InkRange(support::stroke(points, time)));
    segment.setMidlineShift(10);
    return segment;
}

// Handed to the oracle by address, so it stands at namespace scope and outlives each oracle that
// uses it.
const InputMethodConfig anyConfig;

/// New ink over one character, a stroke of 8 by 10 that stands at 0.
class Oracle : public CursiveOracle {
public:
    // The context's field stays empty, because the tests hand the character straight to
    // overlappedWords. The deque that holds it is already constructed when this body runs.
    explicit Oracle(const InputMethodConfig& config = anyConfig) : CursiveOracle(&config, nullptr) {
        context = std::make_unique<EditContext>(InkField(), InkLayout::LtoR);
        context->wetFeatures = std::make_unique<Features>(strokeSegment({{0, 80}, {30, 100}}));
        context->overlappedWords = {characterAt(0)};
    }

    using CursiveOracle::context;
    using CursiveOracle::extractCharacterFeaturesList;
    using CursiveOracle::oversizeFactor;
    using CursiveOracle::strokeAndWordIntersects;
    using CursiveOracle::updateRatingsConsideringTimeOuts;
    using CursiveOracle::updateRatingsWithAbsoluteFeatures;
    using CursiveOracle::updateRatingsWithRatioOfInsideIntersectedBoundingRects;
    using CursiveOracle::updateRatingsWithRelativeFeatures;

    Features& wet() { return *context->wetFeatures; }
    Features& character() { return *context->overlappedWords.first(); }

    Features* characterAt(float x, long long time = 1000, int line = 0) {
        support::Pen pen{.x = x, .baseline = 100 + 50.0f * static_cast<float>(line), .time = time};
        const Segment word = pen.word("a");
        return &characters.emplace_back(word.selectedCandidate().segments().first(), word, false,
                                        line);
    }

private:
    // A deque, because adding at its end leaves the addresses of earlier elements valid. A vector
    // could move them, and the pointers in overlappedWords would then dangle.
    std::deque<Features> characters;
};

}  // namespace

TEST(CursiveOracle, LargeStrokesDependOnTheScript) {
    // The language part of the locale decides: "ko" gets the smaller factor, while "kr" is another
    // language code and gets the general one.
    const struct {
        const char* locale;
        float factor;
    } cases[] = {{"ko_KR", 1.2f}, {"ja_JP", 1.2f}, {"zh_CN", 1.2f},
                 {"kr", 1.8f},    {"en_US", 1.8f}, {"", 1.8f}};
    for (const auto& c : cases) {
        InputMethodConfig config;
        config.setLocale(c.locale);
        EXPECT_EQ(Oracle(config).oversizeFactor, c.factor) << c.locale;
    }
}

TEST(CursiveOracle, RatesHowNewInkLiesOnACharacter) {
    const struct {
        // Sets measures on the character and leaves the rest as they were constructed. Many
        // ratings rise gradually with one measure, so values partway up are tested: an HSR of 0.5
        // gives 0.5, and so does an MCV of 0.4 for overwriting.
        std::function<void(Features&)> measure;
        Rating rating;
        // Some measures veto a rating. A full MSR takes the selection down to 0, a different
        // baseline does so for overwriting, and a join counts only with a space on one side of the
        // character.
        float expected;
    } cases[] = {
        {[](Features& f) { f.HSR = 0.5f; }, &Features::strikeThroughRating, 0.5f},
        {[](Features& f) { f.RHSR = 0.7f; }, &Features::strikeThroughRating, 1},
        {[](Features& f) { f.CV = 0.4f; }, &Features::scratchOutRating, 0.5f},
        {[](Features& f) { f.upcutR = 1, f.undcutR = 0.8f; }, &Features::verticalCutRating, 0.5f},
        {[](Features& f) { f.CV = 0.95f; }, &Features::selectionRating, 0.5f},
        {[](Features& f) { f.CV = f.MSR = 1; }, &Features::selectionRating, 0},
        {[](Features& f) { f.UHSR = 0.6f; }, &Features::underlineRating, 0.5f},
        {[](Features& f) { f.undjoinR = f.undCV = 1; }, &Features::joinLinkRating, 0},
        {[](Features& f) { f.undjoinR = f.undCV = f.space = 1; }, &Features::joinLinkRating, 1},
        {[](Features& f) { f.undjoinR = f.undCV = f.spaceBefore = 1; }, &Features::joinLinkRating,
         1},
        {[](Features& f) { f.MCV = 0.4f; }, &Features::overwriteRating, 0.5f},
        {[](Features& f) { f.MCV = f.differentBaseline = 1; }, &Features::overwriteRating, 0},
    };
    for (const auto& c : cases) {
        Oracle oracle;
        c.measure(oracle.character());
        oracle.updateRatingsWithRelativeFeatures();
        // The rating is a pointer to a member, which lets one table cover many ratings. The rows
        // have no names, so a failure prints the row's index.
        EXPECT_NEAR(oracle.character().*c.rating, c.expected, 1e-5) << &c - cases;
    }
}

// The first stroke ends at (40, 60), well to the right of the middle and above it, and rates 1.
// The same stroke rates 0 when the character is not the closest. The third ends only 2 to the
// right of the middle, and the fourth only 5 above it, and both rate 0.
TEST(CursiveOracle, PigTailEndsToTheUpperRightOfTheNearestCharacter) {
    // The character's middle lies at (4, 95).
    const struct {
        nivu::Point from, to;
        bool isNearest;
        float rating;
    } cases[] = {
        {{2, 97}, {40, 60}, true, 1},
        {{2, 97}, {40, 60}, false, 0},
        {{-40, 97}, {6, 60}, true, 0},
        {{2, 130}, {40, 90}, true, 0},
    };
    for (const auto& c : cases) {
        Oracle oracle;
        // Only the segment is exchanged. The other features of the new ink still come from the
        // constructor's stroke.
        oracle.wet().segment = strokeSegment({c.from, c.to});
        if (c.isNearest)
            oracle.context->closestWord = &oracle.character();
        oracle.updateRatingsWithRelativeFeatures();
        EXPECT_EQ(oracle.character().pigTailRating, c.rating) << &c - cases;
    }
}

TEST(CursiveOracle, RatesTheShapeOfNewInk) {
    // Each rating starts here, so the result shows directly what factor the step applied.
    constexpr float certain = 1;
    const struct {
        // Changes the new ink, while the rating is read from the character. For the underline, a
        // straight box with one further sign gives 0.7, and a main orientation of -0.4 halves that
        // to 0.35.
        std::function<void(Features&)> shape;
        Rating rating;
        float expected;
    } cases[] = {
        {[](Features& f) { f.straightness = 0.9f; }, &Features::strikeThroughRating, 0.5f},
        {[](Features& f) { f.strikeThroughScore = 1; }, &Features::strikeThroughRating, 0.5f},
        {[](Features& f) { f.density = 1.5f; }, &Features::selectionRating, 0.5f},
        {[](Features& f) { f.boxStraightness = f.strikeThroughScore = 1; },
         &Features::underlineRating, 0.7f},
        {[](Features& f) { f.boxStraightness = f.lineFlatness = 1; }, &Features::underlineRating,
         0.7f},
        {[](Features& f) { f.boxStraightness = f.lineFlatness = 1, f.mainOrientation = -0.4f; },
         &Features::underlineRating, 0.35f},
        {[](Features& f) { f.pigTailScore = 0.8f; }, &Features::pigTailRating, 0.5f},
        {[](Features& f) { f.straightness = 1, f.orientation = Features::BottomToTopStroke; },
         &Features::verticalCutRating, 1},
        {[](Features& f) { f.straightness = 1, f.orientation = Features::LeftToRightStroke; },
         &Features::verticalCutRating, 0},
        {[](Features& f) { f.straightness = 0.93f; }, &Features::joinLinkRating, 0.5f},
        {[](Features& f) { f.segment.setMidlineShift(40); }, &Features::overwriteRating, 0.5f},
        {[](Features& f) { f.segment.setMidlineShift(2.5f); }, &Features::overwriteRating, 0.5f},
        {[](Features& f) { f.segment.setMidlineShift(0); }, &Features::overwriteRating, 0},
        {[](Features& f) { f.scratchOutScore = 0.75f; }, &Features::scratchOutRating, 0.5f},
        {[](Features& f) { f.density = 4; }, &Features::scratchOutRating, 1},
    };
    for (const auto& c : cases) {
        Oracle oracle;
        oracle.context->gestureSet = InputMethod::Gesture::Unnamed;
        // Gives the text a midline shift of 10 to compare with. New ink with 40 is four times as
        // large and ink with 2.5 four times as small, and both halve the overwrite rating. A shift
        // of 0 takes it down to 0.
        oracle.context->addMidlineShift(10);
        oracle.character().*c.rating = certain;
        c.shape(oracle.wet());
        oracle.updateRatingsWithAbsoluteFeatures();
        EXPECT_NEAR(oracle.character().*c.rating, c.expected, 1e-5) << &c - cases;
    }
}

TEST(CursiveOracle, RatingsOfDotsAreNumbers) {
    Oracle oracle;
    // Ink without extent, a midline shift of 0 and, further down, an empty rectangle offer zeros
    // wherever a step might divide. A NaN would spoil every later comparison of ratings, so each
    // must stay finite.
    oracle.wet().segment = Segment();
    oracle.wet().segment.setMidlineShift(0);
    oracle.context->closestWord = &oracle.character();
    // The three steps run one after another on the same character, so a bad number from an early
    // step would also reach the later ones.
    oracle.updateRatingsWithRelativeFeatures();
    oracle.updateRatingsWithRatioOfInsideIntersectedBoundingRects(nivu::Rect(), 0.2f);
    oracle.updateRatingsWithAbsoluteFeatures();
    for (const Rating rating : Features::ratings)
        EXPECT_TRUE(std::isfinite(oracle.character().*rating));
}

// The character spans 90 to 100 with its middle at 95. A rectangle from 85 to 95 keeps the rating.
// One from 95 to 105 loses it, unless the ink covers enough of the character, as with 0.7.
TEST(CursiveOracle, ScratchOutBesideTheMiddleMustCoverTheCharacter) {
    const struct {
        float insideTop, coverage, rating;
    } cases[] = {{85, 0, 1}, {95, 0, 0}, {95, 0.7f, 1}};
    for (const auto& c : cases) {
        Oracle oracle;
        oracle.character().scratchOutRating = 1;
        oracle.character().MCV = c.coverage;
        oracle.updateRatingsWithRatioOfInsideIntersectedBoundingRects(
            nivu::Rect(0, c.insideTop, 8, 10), 0.2f);
        EXPECT_EQ(oracle.character().scratchOutRating, c.rating) << c.insideTop;
    }
}

// Ink down to 142 barely enters the lower character and stays an underline of the upper one. Ink
// down to 146 has passed the lower middle of 145 and strikes that character through. When the line
// indexes are 0 and 2, the lines are not neighbours, and both ratings stand.
TEST(CursiveOracle, BetweenTwoLinesItIsUnderlineOrStrikeThrough) {
    // The lower character reaches from 140 to 150.
    const struct {
        int lowerLine;
        float insideBottom;
        float underline, strikeThrough;
    } cases[] = {{1, 142, 1, 0}, {1, 146, 0, 1}, {2, 142, 1, 1}};
    for (const auto& c : cases) {
        Oracle oracle;
        Features* const lower = oracle.characterAt(0, 1000, 1);
        // Only the index changes. The character stays where it is, so the last two rows with 142
        // differ in nothing but the number of the line.
        lower->lineIndex = c.lowerLine;
        oracle.context->overlappedWords.append(lower);
        // Both readings start out certain, which is the conflict that the step has to settle.
        oracle.character().underlineRating = lower->strikeThroughRating = 1;
        oracle.updateRatingsWithRatioOfInsideIntersectedBoundingRects(
            nivu::Rect(0, 141, 8, c.insideBottom - 141), 0.2f);
        EXPECT_EQ(oracle.character().underlineRating, c.underline) << c.insideBottom;
        EXPECT_EQ(lower->strikeThroughRating, c.strikeThrough) << c.insideBottom;
    }
}

TEST(CursiveOracle, GesturesNeedTextThatIsOldEnough) {
    // The new ink begins at 9000, and text is old 1000 before that.
    constexpr long long old = 7000, recent = 8500;
    // At 9000, text from 7000 is old and text from 8500 is not. One old character among those
    // overlapped is enough for a strike-through, even for its recent neighbour. Overwriting must
    // also touch the middle band, and a join needs both of its neighbours to be old.
    const struct {
        Rating rating;
        long long first, second;
        bool isOverTheMiddle;
        float expected;
    } cases[] = {
        {&Features::strikeThroughRating, recent, recent, true, 0},
        {&Features::strikeThroughRating, recent, old, false, 1},
        {&Features::overwriteRating, recent, old, false, 0},
        {&Features::overwriteRating, recent, old, true, 1},
        {&Features::joinLinkRating, old, recent, true, 0},
        {&Features::joinLinkRating, old, old, true, 1},
    };
    for (const auto& c : cases) {
        Oracle oracle;
        EditContext& context = *oracle.context;
        context.overlappedWords = {oracle.characterAt(0, c.first),
                                   oracle.characterAt(10, c.second)};
        // The join is judged by the characters on either side of it, so these two must be set
        // besides overlappedWords.
        context.previousWord = context.overlappedWords[0];
        context.nextWord = context.overlappedWords[1];
        for (Features* f : context.overlappedWords) {
            f->*c.rating = 1;
            f->touchesMidBand = c.isOverTheMiddle;
        }
        oracle.updateRatingsConsideringTimeOuts(0.2f);
        EXPECT_EQ(oracle.character().*c.rating, c.expected) << &c - cases;
    }
}

TEST(CursiveOracle, CharactersKnowTheSpaceBeforeThemAndTheirLine) {
    const struct {
        const char* label;
        bool spaceBefore;
        int line;
    } expected[] = {
        {"a", false, 0}, {"b", false, 0}, {"c", true, 0}, {"d", true, 1}, {"e", true, 3}};
    const std::vector<Features> characters =
        Oracle().extractCharacterFeaturesList(support::field("ab c\nd\n\ne"));
    // Spaces and breaks get no entry of their own. The size is asserted first because the loop
    // indexes the expected values by it.
    ASSERT_EQ(characters.size(), 5u);
    for (size_t i = 0; i < characters.size(); ++i) {
        const Features* const character = &characters[i];
        EXPECT_EQ(character->segment.selectedCandidate().label(), expected[i].label);
        EXPECT_EQ(character->spaceBefore, expected[i].spaceBefore) << expected[i].label;
        EXPECT_EQ(character->lineIndex, expected[i].line) << expected[i].label;
    }
}

// The word spans 100 to 118. A stroke from 120 misses it by 2 and meets it with a margin of 5,
// while one that ends at 98 still misses it with a margin of 1. The strokes lie some 1000 above
// the word, so only the horizontal extent can decide.
TEST(CursiveOracle, StrokesMeetWordsFromAnyHeight) {
    const Segment word = support::Pen{.x = 100}.word("ab");  // up to 118
    const struct {
        float from, to, margin;
        bool meets;
    } cases[] = {
        {110, 130, 0, true}, {120, 130, 0, false}, {120, 130, 5, true}, {80, 98, 1, false}};
    for (const auto& c : cases) {
        const InkItem farAbove = support::stroke({{c.from, -900}, {c.to, -905}});
        EXPECT_EQ(Oracle().strokeAndWordIntersects(farAbove, word, c.margin), c.meets) << c.from;
    }
}
