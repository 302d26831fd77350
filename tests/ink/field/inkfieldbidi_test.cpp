/*
 * Checks how words written in mixed directions are brought into reading order. Most inputs are
 * words with a horizontal place, listed in the order of writing, since both place and time
 * influence the result. The first tests go through reordered and compare the text, with its
 * direction marks made visible, and the ink. The later ones call single steps directly: resolving
 * neutral words, pairing brackets, finding paragraph levels, adding markers and splitting words at
 * brackets.
 */
#include <gtest/gtest.h>

#include <climits>
#include <cstdlib>

#include "ink/inkdump.h"
#include "support/inkbuilders.h"

using kx::InkField;
using kx::InkLayout;
using kx::Segment;

namespace {

struct PlacedWord {
    const char* label;
    float x;
};

/// Words at their places, in the order in which they were written, with a space between two. A
/// "\n" stands for itself and moves the pen down.
InkField written(std::initializer_list<PlacedWord> words) {
    support::Pen pen;
    nivu::List<Segment> segments;
    for (const PlacedWord& word : words) {
        const bool isBreak = nivu::String(word.label) == "\n";
        // No space goes before or after a line break, so that a break separates words on its own.
        if (!isBreak && !segments.isEmpty() && !segments.last().selectedCandidate().isLineBreak())
            segments.append(pen.word(" "));
        // The place is set after the space has been written, so the space cannot push the word
        // away from it.
        pen.x = word.x;
        segments.append(pen.word(word.label));
    }
    return InkField::fromWordSegmentList(segments);
}

/// The text with the marks made visible.
nivu::String visible(nivu::String text) {
    // These characters have no visible shape, so a failed comparison would otherwise show two
    // texts that look alike.
    const std::pair<nivu::Char, const char*> names[] = {{nivu::Char::LRM, "<lrm>"},
                                                        {nivu::Char::RLM, "<rlm>"},
                                                        {nivu::Char::LRE, "<lre>"},
                                                        {nivu::Char::RLE, "<rle>"},
                                                        {nivu::Char::PDF, "<pdf>"}};
    for (const auto& [mark, name] : names)
        text.replace(nivu::String(mark), name);
    return text;
}

}  // namespace

TEST(InkFieldBidi, ReadsWordsInTheOrderOfTheirDirection) {
    // A left-to-right mark at the start keeps a line left to right although its first word is
    // Hebrew. A right-to-left mark after "!" holds the punctuation on the Hebrew side. A lone "("
    // among Hebrew words is stored as ")", because right-to-left display mirrors it. Hebrew inside
    // brackets of a Latin line is enclosed in an embedding.
    const struct {
        const char* what;
        InkField field;
        const char* expected;
    } cases[] = {
        {"latin in place", written({{"ab", 0}, {"cd", 50}}), "ab cd"},
        {"latin, the left word later", written({{"cd", 50}, {"ab", 0}}), "ab cd"},
        {"hebrew in place", written({{"אב", 100}, {"גד", 0}}), "אב גד"},
        {"hebrew, the right word later", written({{"גד", 0}, {"אב", 100}}), "<lrm> אב גד"},
        {"a lone bracket in hebrew", written({{"אב", 100}, {"(", 50}, {"גד", 0}}), "אב ) גד"},
        {"two hebrew words between latin ones",
         written({{"ab", 0}, {"אב", 100}, {"גד", 50}, {"cd", 150}}), "ab אב גד cd"},
        {"a latin word between hebrew ones", written({{"אב", 100}, {"cd", 50}, {"גד", 0}}),
         "אב cd גד"},
        {"a hebrew word opens a latin line", written({{"אב", 0}, {"cd", 50}}), "<lrm> אב cd"},
        {"punctuation after hebrew", written({{"ab", 0}, {"אב", 50}, {"!", 30}, {"cd", 150}}),
         "ab אב !<rlm>cd"},
        {"hebrew in brackets",
         written({{"ab", 0}, {"(", 50}, {"אב", 100}, {"גד", 70}, {")", 130}, {"cd", 150}}),
         "ab (<lrm><rle> אב גד<pdf><lrm> ) cd"},
        {"a hebrew word in quotes", written({{"\"אב\"", 50}, {"12", 0}}), "\"אב\" 12"},
        {"punctuation that touches its word",
         written({{"ab", 0}, {"אב", 50}, {"cd", 100}}).grafted(written({{"!", 120}})), "ab אב cd!"},
        {"a written word that begins with a mark", written({{"\u200ecd", 50}, {"ab", 0}}),
         "ab <lrm>cd"},
        {"words that stand close", written({{"to", 0}, {"be", 22}, {"אב", 100}}), "to be אב"},
        {"a quote between close words", written({{"to", 0}, {"\"", 24}, {"be", 33}, {"אב", 100}}),
         "to \"be אב"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(visible(c.field.reordered(InkLayout::NoOrder).selectedLabel()), c.expected)
            << c.what;
}

TEST(InkFieldBidi, KeepsLinesBreaksAndEverythingThatWaits) {
    InkField field = written({{"ab", 0},
                              {"\n", 0},
                              {"\n", 0},
                              {"אב", 100},
                              {"גד", 0},
                              {"\n", 0},
                              {"ef", 50},
                              {"cd", 0},
                              {"\n", 0}});
    field.setPendingStrokes({support::straightStroke(3, 90000)});
    field.setTag(kx::InkTag(kx::InkTag::Frozen, field.segments()[0].inkRange()));
    InkLayout layout;
    layout.setGuidelines(100, 50, 4);
    field.setInkLayout(layout);

    // Sorting stays within a line: "ef" was written before "cd" but stands to its right, so they
    // trade places, while the two breaks in a row and the final one keep theirs. The ink is only
    // rearranged, hence pending strokes, tags and layout must come out equal.
    const InkField reordered = field.reordered(InkLayout::NoOrder);
    EXPECT_EQ(reordered.selectedLabel(), "ab\n\nאב גד\ncd ef\n");
    EXPECT_EQ(reordered.pendingStrokes(), field.pendingStrokes());
    EXPECT_EQ(reordered.tagRange(kx::InkTag::Frozen), field.tagRange(kx::InkTag::Frozen));
    EXPECT_EQ(reordered.inkLayout(), layout);
    EXPECT_EQ(reordered.topLevelSegment().inkRange(), field.topLevelSegment().inkRange());
}

TEST(InkFieldBidi, KeepsAStrokeThatWasReadAsASpace) {
    for (const int place : {0, 1, 2, 3}) {
        nivu::List<Segment> words;
        support::Pen pen;
        for (const PlacedWord& word : {PlacedWord{"ab", 0}, {"גד", 50}, {"אב", 100}}) {
            pen.x = word.x;
            words.append(pen.word(word.label));
        }
        // This space has a stroke of its own, unlike the spaces typed between words. Reordering
        // may renew spaces, but it must not lose ink with them. The four places put it before,
        // between and after the words.
        words.insert(place, pen.character(" ").promoted());
        const InkField field = InkField::fromWordSegmentList(words);
        const InkField reordered = field.reordered(InkLayout::NoOrder);
        EXPECT_EQ(reordered.topLevelSegment().inkRange(), field.topLevelSegment().inkRange())
            << place;
        // Six letters with one stroke each, and the stroke of the space.
        EXPECT_EQ(reordered.topLevelSegment().strokeCount(), 7) << place;
    }
}

TEST(InkFieldBidi, TakesTimesAtTheEndsOfTheScale) {
    const InkField field = written({{"cd", 50}, {"ab", 0}});
    // The margin of 100000 keeps the shifted times within range as long as the field's own stamps
    // are smaller than that. Whatever reordering computes from such times must not overflow
    // either.
    for (const long long shift : {LLONG_MAX - 100000, LLONG_MIN + 100000})
        EXPECT_EQ(field.timeShifted(shift).reordered(InkLayout::NoOrder).selectedLabel(), "ab cd");
}

TEST(InkFieldBidi, TypedTextStaysWhereItIs) {
    const Segment typed = Segment::fromLabel("אב").promoted();
    const Segment bracket = Segment::fromLabel("(").promoted();
    const Segment space = Segment::fromLabel(" ").promoted();
    // Typed words have no place on the page, so they cannot be sorted by x. They stand at both
    // ends here, with written words between them.
    nivu::List<Segment> words{bracket, typed, space};
    words.extend(written({{"גד", 0}, {"(", 50}, {"הו", 100}}).segments());
    words.extend({space, typed});
    InkField field = InkField::fromWordSegmentList(words);
    // The second pass works on the result of the first, so marks and spaces added once must not
    // pile up or move the typed words.
    for (int i = 0; i < 2; ++i) {
        field = field.reordered(InkLayout::NoOrder);
        EXPECT_EQ(visible(field.selectedLabel()).mid(0, 4), "(אב ");
    }
    EXPECT_EQ(visible(field.selectedLabel()), "(אב <lrm> הו ( גד אב");
}

TEST(InkFieldBidi, DirectionComesFromTheOuterStrongWordsAndTheOrderOfWriting) {
    constexpr int rightToLeft = 2;
    constexpr int leftToRight = 3;
    // Without strong words the direction falls back to left to right, and a mark alone does not
    // count as strong. The two mixed fields have the same words at the same places and differ only
    // in which was written first, which decides the direction. Mixed means both directions occur,
    // so two Latin words written backwards are not bidirectional.
    const struct {
        InkField field;
        int direction;
        bool isBidi;
    } cases[] = {
        {InkField(), leftToRight, false},
        {written({{"12", 0}, {"!", 50}}), leftToRight, false},
        {written({{"אב", 0}}), rightToLeft, false},
        {written({{"אב", 100}, {"גד", 0}}), rightToLeft, false},
        {written({{"ab", 0}, {"אב", 50}}), leftToRight, true},
        {written({{"אב", 50}, {"ab", 0}}), rightToLeft, true},
        {written({{"cd", 50}, {"ab", 0}}), leftToRight, false},
        {InkField::fromItem(kx::InkItem::createStringHolder(1), nivu::Char::RLM), leftToRight,
         false},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.field.direction(), c.direction) << c.field;
        EXPECT_EQ(c.field.isBidi(), c.isBidi) << c.field;
    }
}

TEST(InkFieldBidi, ANeutralWordJoinsTheNeighbourWrittenNearerToIt) {
    using Types = nivu::List<InkField::RunType>;
    constexpr auto open = bidi::UnicodeDatabase::Undetermined;
    constexpr auto rtl = bidi::UnicodeDatabase::RightToLeft;
    constexpr auto ltr = bidi::UnicodeDatabase::LeftToRight;
    support::Pen pen;
    const Segment left = pen.word("a"), neutral = pen.word("!"), right = pen.word("b");
    // Nearness is counted in the writing list, not on the page. In the first row "!" follows right
    // and takes its type; in the second it precedes left and takes that one. In the last two rows
    // it lies between both, and the left-to-right neighbour wins on either side.
    const struct {
        nivu::List<Segment> writingList;
        Types types, resolved;
    } cases[] = {
        {{left, right, neutral}, {ltr, rtl, open}, {ltr, rtl, rtl}},
        {{neutral, left, right}, {open, rtl, ltr}, {rtl, rtl, ltr}},
        {{left, neutral, right}, {ltr, open, rtl}, {ltr, ltr, rtl}},
        {{left, neutral, right}, {rtl, open, ltr}, {rtl, ltr, ltr}},
    };
    for (const auto& c : cases) {
        Types types = c.types;
        // The third argument gives the order on the page, to which the entries of types belong.
        InkField::resolveWeak(types, c.writingList, {left, neutral, right}, rtl);
        EXPECT_EQ(types, c.resolved) << &c - cases;
    }
}

TEST(InkFieldBidi, NestedBracketsPairByDepth) {
    // Leaves the spaces out, so the six words have the indexes 0 to 5 that are passed below.
    const nivu::List<Segment> words = InkField::reorderNonSpacingWords(
        written({{"(", 0}, {"(", 20}, {"אב", 100}, {"גד", 50}, {")", 150}, {")", 170}}).segments(),
        InkLayout::NoOrder);
    nivu::List<InkField::WordRun> runs;
    nivu::List<InkField::RunType> types;
    InkField::searchEmbeddedRuns(0, 5, bidi::UnicodeDatabase::LeftToRight, words,
                                 InkField::bidiClasses(words), runs, types);
    // The first closing bracket, at 4, belongs to the inner opening one at 1. Pairing it with the
    // one at 0 would cut the nesting apart.
    EXPECT_EQ(runs, nivu::List<InkField::WordRun>({InkField::WordRun(1, 4)}));
}

TEST(InkFieldBidi, TheFirstStrongClassOfAParagraphGivesItsLevel) {
    bidi::BidiClass classes[] = {bidi::EN, bidi::AL, bidi::L, bidi::ON, bidi::L, bidi::R};
    std::vector<int> levels(4, 7);
    // The list holds paragraph lengths. The first three classes give AL as the first strong one,
    // hence level 1. A length of -1 is skipped without using up a class. The single ON has no
    // strong class, so its level keeps the preset 7. The last two begin with L, hence level 0.
    InkField::extractParagraphsLevels(levels.data(), {3, -1, 1, 2}, 4, classes);
    EXPECT_EQ(levels, std::vector<int>({1, 7, 7, 0}));
}

TEST(InkFieldBidi, NumbersAreWrappedInOverrides) {
    support::Pen pen;
    nivu::List<Segment> words{pen.word("ab"), pen.word("12")};
    // Both arrays come from malloc because the call has to enlarge them from two entries to four,
    // and the test later frees whatever the pointers then hold.
    auto* classes = static_cast<bidi::BidiClass*>(std::malloc(2 * sizeof(bidi::BidiClass)));
    auto* values = static_cast<int*>(std::malloc(2 * sizeof(int)));
    int count = 2;
    classes[0] = bidi::L, classes[1] = bidi::EN;
    values[0] = 7, values[1] = 8;
    InkField::addExplicitMarkers(words, classes, values, &count);
    // Stops the test on a wrong count, since the next lines read four entries from each array.
    ASSERT_EQ(count, 4);
    // The override and its end take over the value 8 of the number they enclose, so the arrays
    // stay parallel.
    EXPECT_EQ(std::vector<int>(values, values + 4), std::vector<int>({7, 8, 8, 8}));
    EXPECT_EQ(std::vector<bidi::BidiClass>(classes, classes + 4),
              std::vector<bidi::BidiClass>({bidi::L, bidi::LRO, bidi::EN, bidi::PDF}));
    std::free(classes);
    std::free(values);
}

TEST(InkFieldBidi, WordsAreSplitAtMirroredCharacters) {
    support::Pen pen;
    nivu::List<Segment> words{pen.word("ab(cd)"), pen.word("ef")};
    // Kept beforehand, because the split replaces the words in the list itself.
    const kx::InkRange ink = words[0].inkRange();
    InkField::splitBracketsWords(words);
    nivu::String joined;
    kx::InkRange kept;
    for (const Segment& word : words)
        joined += word.selectedCandidate().label() + "|";
    // The last word is "ef", which was not split. The parts before it must together hold the ink
    // of "ab(cd)", with no stroke lost or added.
    for (int i = 0; i < words.size() - 1; ++i)
        kept.append(words[i].inkRange());
    EXPECT_EQ(joined, "ab|(|cd|)|ef|");
    EXPECT_EQ(kept, ink);
}
