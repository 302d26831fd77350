/*
 * Checks which words of a handwritten text stay active, freeze or fall out of context as time
 * passes and new strokes arrive. The fixture collects words and strokes, tag() builds a field and
 * context from them and runs updateFieldTags(), and the tag ranges are read back as a string of
 * words. Ink and settings therefore have to be in place before tag(). Two tests call the walk
 * along the word list directly.
 */
#include "im/text/textoracle.h"

#include <gtest/gtest.h>

#include "ink/inkdump.h"
#include "support/allocations.h"
#include "support/editprobe.h"
#include "support/inkbuilders.h"

using namespace kx;

namespace {

using Words = nivu::List<Segment>;

// Opens the members under test and replaces the intersection test by plain geometry, so the
// expected words follow from positions.
class Oracle : public support::UnratedOracle<TextOracle> {
public:
    explicit Oracle(const InputMethodConfig& config) : UnratedOracle(&config, nullptr) {}

    using TextOracle::boxedWriting;
    using TextOracle::context;
    using TextOracle::surroundingWordsFind;
    using TextOracle::surroundingWordsRange;
    using TextOracle::updateFieldTags;

protected:
    bool strokeAndWordIntersects(const InkItem& stroke, const Segment& word,
                                 float margin) const override {
        const nivu::Rect box = word.inkRange().boundingRect();
        nivu::Rect wide = stroke.boundingRect().adjusted(-margin, 0, margin, 0);
        // Lifts the stroke's box to the word's top, so height cannot keep them apart. A stroke at
        // x = 20 meets b as well as d in "a b\nc d".
        wide.moveTop(box.getTop());
        return wide.intersects(box);
    }
};

/// Letters are 8 wide and stand at 0, 10, 20 ... on baselines at 100, 150 ...
struct WordTags : testing::Test {
    InputMethodConfig config;
    // Holds the address of config, which has to be declared first and can be changed by a test
    // later.
    Oracle oracle{config};
    support::Pen pen;
    Words words;
    nivu::List<InkItem> strokes;
    nivu::List<float> strokeLines;
    InkTag frozen = InkTag(InkTag::Frozen, InkRange());

    void write(const nivu::String& text, int millisecondsAgo) {
        pen.time = nivu::TimeStamp().milliseconds() - millisecondsAgo;
        const Candidate sentence = pen.sentence(text).selectedCandidate();
        words.extend(sentence.segments());
    }
    /// A new stroke as wide as a letter.
    void draw(float x, float line) {
        strokes.append(support::drawn({{x, 95 + 50 * line}, {x + 8, 98 + 50 * line}},
                                      nivu::TimeStamp().milliseconds()));
        // Kept in step with strokes: entry i is the line of stroke i.
        strokeLines.append(line);
    }
    void tag(int strokeCount) {
        InkField field = InkField::fromWordSegmentList(words);
        field.setPendingStrokes(strokes);
        field.setTag(frozen);
        oracle.context = std::make_unique<EditContext>(field, InkLayout::LtoR);
        oracle.context->pendingStrokeLines = strokeLines;
        oracle.updateFieldTags(strokeCount);
    }
    /// The words with ink outside of the tag, with a blank between them.
    std::string wordsWithout(InkTag::Name name) const {
        const InkRange range = oracle.context->tagsField.tagRange(name);
        std::string labels;
        // A word is listed even if just a part of its ink is missing from the tag.
        for (const Segment& word : words)
            if (!range.contains(word.inkRange()))
                labels += word.selectedCandidate().label().string() + " ";
        return labels;
    }
    std::string active() const { return wordsWithout(InkTag::Frozen); }
};

}  // namespace

// "old" is frozen at 2000 ms and "new" is not at 1000, so the default timeout lies between. "new"
// then has at most 1000 ms left, and a delay above 1500 must come from "ahead", stamped 1000 ms in
// the future. A stamp further ahead than the timeout freezes too, as "never" does here and "ahead"
// does with 250.
TEST_F(WordTags, WordsFreezeWithAge) {
    write("old ", 2000);
    write("new ", 1000);
    write("ahead ", -1000);
    write("never", -10000);
    tag(0);
    EXPECT_EQ(active(), "new ahead ");
    EXPECT_GT(oracle.context->tagsDelay, 1500);
    EXPECT_LE(oracle.context->tagsDelay, 3000);
    config.setFreezeTimeout(250);
    tag(0);
    EXPECT_EQ(active(), "");
    EXPECT_EQ(oracle.context->tagsDelay, 0);
}

// The x is written at 60, where the o of "over" stands, and keeps that word active at an age of 5
// seconds. With boxed writing the overlap has no such effect.
TEST_F(WordTags, WordsOverARecentOneStayActive) {
    write("under over", 5000);
    pen.x = 60;
    write("x", 500);
    tag(0);
    EXPECT_EQ(active(), "over x ");
    oracle.boxedWriting = true;
    tag(0);
    EXPECT_EQ(active(), "x ");
}

TEST_F(WordTags, LinesWithoutNewStrokesFreezeWhole) {
    write("one\n\ntwo\nthree", 700);
    draw(0, 1);
    tag(0);
    EXPECT_EQ(active(), "one two three ");
    tag(1);
    EXPECT_EQ(active(), "two ");
    config.setUnfreezeWordsAccrossLines(true);
    tag(1);
    EXPECT_EQ(active(), "one two three ");
}

// The text is 100 seconds old, so a word needs the stroke to wake it. At x = 60 that is d: a count
// of 3 wakes two words on each side of it, 2 wakes one and 0 none.
TEST_F(WordTags, ANewStrokeWakesTheWordsAroundIt) {
    const struct {
        const char* name;
        const char* text;
        float x, line;
        int wordCount;
        bool boxed;
        const char* active;
    } cases[] = {
        {"on a word", "a b c d e f", 60, 0, 2, false, "c d e "},
        {"on a word, two each side", "a b c d e f", 60, 0, 3, false, "b c d e f "},
        {"on a word alone", "a b c d e f", 60, 0, 0, false, "d "},
        {"behind the text", "a b c", 200, 0, 2, false, "b c "},
        {"in a box", "a b c d e f", 60, 0, 2, true, "c d e "},
        {"beside the boxes", "a b c", 200, 0, 2, true, "c "},
        {"only on its line", "a b\nc d", 20, 0, 2, false, "a b "},
        {"between two lines", "a b\nc d", 20, 0.5f, 1, false, "d "},
        {"on a hyphenated word", "a b - c d", 60, 0, 1, false, "b - c "},
        {"in an address", "to me@my.net now and then", 110, 0, 1, false, "to me@my.net now and "},
        {"on a page", "see www.my.net for a while", 100, 0, 1, false, "www.my.net for a "},
        {"before what is not read yet", "a b c d \uFFFD", 0, 0, 1, false, "a \uFFFD "},
    };
    for (const auto& c : cases) {
        pen = support::Pen();
        words.clear();
        strokes.clear();
        strokeLines.clear();
        write(c.text, 100000);
        draw(c.x, c.line);
        config.setUnfreezeWordCount(c.wordCount);
        oracle.boxedWriting = c.boxed;
        tag(-1);
        EXPECT_EQ(active(), c.active) << c.name;
        EXPECT_EQ(oracle.context->tagsDelay, 10) << c.name;
    }
}

// The start is looked at for free and a blank or line break costs one, so "a b x" takes 2 from a
// to x. Blanks around a hyphen cost nothing, while the ideograph uses up a count of its own. A
// start outside the list finds nothing.
TEST_F(WordTags, AWalkCountsTheBoundariesBetweenWords) {
    const struct {
        const char* text;
        int start, count, step;
        bool stopAtLineBreak;
        int found;  ///< the position of the "x"
    } cases[] = {
        {"x", 0, 0, 1, false, 0},         {"x", 0, -1, 1, false, -1},
        {"a b x", 0, 2, 1, false, 4},     {"a b x", 0, 1, 1, false, -1},
        {"x b a", 4, 2, -1, false, 0},    {"a\nx", 0, 1, 1, false, 2},
        {"a\nx", 0, 1, 1, true, -1},      {"a - x", 0, 0, 1, false, 4},
        {"\u65E5 x", 0, 1, 1, false, -1}, {"a", 7, 1, 1, false, -1},
    };
    for (const auto& c : cases) {
        const Words list = support::field(c.text).segments();
        EXPECT_EQ(
            oracle.surroundingWordsFind("x", list, c.start, c.count, c.step, c.stopAtLineBreak),
            c.found)
            << c.text;
    }
}

TEST_F(WordTags, BoxesBetweenWordsStayFrozen) {
    Words list = support::field("a b").segments();
    // The box gives the blank ink of its own, which must not slip into the range of the next word.
    list[1].append(InkRange(InkItem::createGuideBox(nivu::Rect(10, 90, 8, 10))));
    EXPECT_EQ(oracle.surroundingWordsRange(list, 0, 1, 1, false, "next"), list[2].inkRange());
}

TEST_F(WordTags, AStrokeOfTwoWordsIsActiveAsAWhole) {
    const InkItem stroke =
        support::drawn({{0, 95}, {98, 95}}, nivu::TimeStamp().milliseconds() - 100000);
    const auto part = [&stroke](int begin, int end) {
        Segment word = Segment::fromLabel("a");
        word.setInkRange(ItemRange(stroke, IntegerRange(begin, end)));
        return word.promoted();
    };
    words = {part(0, 9), part(20, 40)};  // the points between them are of no word
    tag(0);
    EXPECT_EQ(active(), "");
    EXPECT_EQ(oracle.context->tagsDelay, 0);
    draw(70, 0);
    // A count of 0 wakes a single word; the other has to follow because both read the same stroke.
    config.setUnfreezeWordCount(0);
    tag(1);
    EXPECT_EQ(active(), "a a ");
    // Starts with the whole stroke frozen, including the points of no word; none of it may come
    // back as active or leave a delay.
    frozen.setRange(InkRange(stroke));
    tag(0);
    EXPECT_EQ(active(), "");
    EXPECT_EQ(oracle.context->tagsDelay, 0);
}

// With one line, a word on each side of the active d stays in context. Once a second line follows,
// the whole line of d stays and the new line falls out.
TEST_F(WordTags, WhatIsFarFromActiveWordsIsOutOfContext) {
    write("a b c d e f", 100000);
    draw(60, 0);
    config.setUnfreezeWordCount(0);
    tag(1);
    EXPECT_EQ(active(), "d ");
    EXPECT_EQ(wordsWithout(InkTag::OutOfContext), "c d e ");
    write("\ng h", 100000);
    tag(1);
    EXPECT_EQ(wordsWithout(InkTag::OutOfContext), "a b c d e f ");
}

TEST_F(WordTags, CostsGrowWithTheTextAndNotWithItsSquare) {
    const auto bytesFor = [this](int wordCount) {
        std::string text;
        for (int i = 0; i < wordCount; ++i)
            text += i % 10 == 9 ? "ab\n" : "ab ";
        words = support::field(text).segments();
        std::reverse(words.begin(), words.end());  // ink that was written last to first
        // A first run keeps one-time allocations out of the measurement.
        tag(1);
        const std::size_t before = support::allocatedBytes();
        tag(1);
        return static_cast<double>(support::allocatedBytes() - before);
    };
    draw(0, 0);
    const double few = bytesFor(100);
    // Four times the words cost about 4 times the bytes if growth is linear and 16 times if it is
    // quadratic; 8 lies between.
    EXPECT_LT(bytesFor(400) / few, 8);
}
