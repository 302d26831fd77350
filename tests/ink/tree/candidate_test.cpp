/*
 * Covers candidates, the readings of ink that form a tree: a candidate has segments, and a segment
 * leads on to candidates of its own. Label, ink and type are read from the parts unless they were
 * set, and a type once worked out is kept in data that copies share. The tests build leaves from
 * plain labels and deeper trees with Pen, then cut, join, mirror and re-ink them, comparing the
 * labels of the parts. The last one lets two threads do the first reading of the same tree.
 */
#include "ink/tree/candidate.h"

#include <gtest/gtest.h>

#include <thread>

#include "support/inkbuilders.h"

using kx::Candidate;
using kx::Segment;
using nivu::String;
using support::partLabels;
using support::Pen;

namespace {

// A leaf has a label but neither segments nor ink, so operations that go through the parts have to
// treat it as a whole.
Candidate leaf(const String& label, int flags = 0) {
    Candidate candidate;
    candidate.setLabel(label);
    candidate.setFlags(flags);
    return candidate;
}

}  // namespace

TEST(Candidate, ReadsItsPartsUntilItHasALabelOfItsOwn) {
    Candidate word;
    word.append(Segment::fromLabel("a"));
    word.append(Segment::fromLabel("b"));
    EXPECT_EQ(word.label(), "ab");
    word.setLabel("other");
    EXPECT_EQ(word.label(), "other");
    // Appending drops the label that was set, since it no longer fits the parts; the text is read
    // from them again.
    word.append(Segment::fromLabel("c"));
    EXPECT_EQ(word.label(), "abc");
}

TEST(Candidate, TypeComesFromTheTreeAtTheFirstReadingAndStays) {
    EXPECT_EQ(Candidate().type(), Candidate::Undefined);
    EXPECT_EQ(leaf("a").type(), Candidate::Char);

    Candidate word, sentence;
    word.append(Segment::fromLabel("a"));
    sentence.append(Segment::fromCandidate(word));
    EXPECT_EQ(word.type(), Candidate::Word);
    EXPECT_EQ(sentence.type(), Candidate::Sentence);

    Candidate readTooEarly = leaf("a");
    const Candidate copy = readTooEarly;
    // The type is read through the copy only, yet it sticks to readTooEarly too, because both
    // share their data. After the append a fresh reading would give Word, which is what setting
    // Undefined brings about.
    ASSERT_EQ(copy.type(), Candidate::Char);
    readTooEarly.append(Segment::fromLabel("b"));
    EXPECT_EQ(readTooEarly.type(), Candidate::Char);
    EXPECT_EQ(readTooEarly.timeShifted(0).type(), Candidate::Char);
    readTooEarly.setType(Candidate::Undefined);
    EXPECT_EQ(readTooEarly.type(), Candidate::Word);
}

TEST(Candidate, KnowsSpacesFromOtherText) {
    // Spaces may repeat, and the ideographic one counts, but the no-break space does not. A
    // newline or tab is whitespace only when it stands alone. The bidi marker is recognised even
    // with text after it.
    const struct {
        const char* label;
        bool isSpace, isWhitespace, isBidiMarker;
    } cases[] = {
        {"", false, false, false},       {" ", true, true, false},
        {"\u3000", true, true, false},   {" \u3000 ", true, true, false},
        {" a", false, false, false},     {"\u00a0", false, false, false},
        {"\n", false, true, false},      {"\t", false, true, false},
        {"\n\n", false, false, false},   {"\u200e1", false, false, true},
        {"\u2068", false, false, false},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.label);
        const Candidate candidate = leaf(c.label);
        EXPECT_EQ(candidate.isSpace(), c.isSpace);
        EXPECT_EQ(candidate.isWhitespace(), c.isWhitespace);
        EXPECT_EQ(candidate.isBidiMarker(), c.isBidiMarker);
    }
}

TEST(Candidate, GraftsSeamlesslyOntoTextOfItsOwnKind) {
    const int alone = Candidate::NoSeamlessGraft;
    Candidate unlabelled;
    // It has one part but no text, unlike Candidate(), which has no parts at all and grafts to a
    // word on either side.
    unlabelled.append(Segment());
    const struct {
        Candidate left, right;
        bool grafts;
    } cases[] = {
        {leaf("ab"), leaf("cd"), true},         {leaf("12"), leaf("34"), true},
        {leaf("ab"), leaf("12"), false},        {leaf("ab"), leaf(","), false},
        {leaf("."), leaf("ab"), false},         {leaf("ab"), leaf("\u0431"), false},
        {leaf("\u65e5"), leaf("a"), false},     {leaf("ab"), leaf(" "), false},
        {leaf("ab"), leaf("cd", alone), false}, {leaf("ab", alone), leaf("cd"), false},
        {leaf("ab"), Candidate(), true},        {Candidate(), leaf("ab"), true},
        {leaf("\n"), Candidate(), false},       {unlabelled, leaf("ab"), false},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.left.seamlesslyGraftsTo(c.right), c.grafts)
            << c.left.label() << '+' << c.right.label();
}

TEST(Candidate, ComparesWhatItReadsAndNotHowWell) {
    Candidate word, labelled;
    word.append(Segment::fromLabel("a"));
    // The segment is the same and only the source of the label differs, so the two must be equal
    // and share a hash. Score and type parameters do not count, but flags do, and so do the
    // segments: a leaf with the same text is not equal.
    labelled.append(word.segments().first());
    labelled.setLabel("a");
    labelled.setResemblanceScore(0.5f);
    labelled.setTypeParams(std::make_shared<nivu::Data>());
    EXPECT_EQ(word, labelled);
    EXPECT_EQ(word.hashCode(), labelled.hashCode());

    labelled.setFlags(Candidate::NoSeamlessGraft);
    EXPECT_NE(word, labelled);
    EXPECT_NE(word, leaf("a"));
}

TEST(Candidate, SplitGivesEachCharacterToTheSideWithMoreOfItsInk) {
    Pen pen;
    const Segment word = pen.word("abc");
    const Candidate reading = word.selectedCandidate();
    const auto inkOf = [&](int character, int first, int last) {
        return kx::ItemRange(reading.segments()[character].items().first(), {first, last});
    };
    const struct {
        int lastPoint;
        const char *inside, *outside;
    } cases[] = {{3, "a|b", "|c"}, {1, "a|", "b|c"}};
    for (const auto& c : cases) {
        // The selection holds all the ink of "a", the points of "b" up to lastPoint and nothing of
        // "c", so only "b" is cut.
        kx::InkRange selection(reading.segments()[0].inkRange());
        selection.append(inkOf(1, 0, c.lastPoint));
        Candidate inside, outside;
        reading.split(selection, inside, outside, true);
        // The side that loses a character still gets its share of the ink, in a part with an empty
        // label: "|c" is such a part followed by "c". That is why both sides together hold all the
        // ink.
        EXPECT_EQ(partLabels(inside), c.inside);
        EXPECT_EQ(partLabels(outside), c.outside);
        EXPECT_EQ(inside.inkRange().united(outside.inkRange()), word.inkRange());
    }
}

TEST(Candidate, SplitLeavesALeafWhole) {
    const Candidate whole = leaf("a");
    Candidate inside, outside = whole;
    // The candidate being split is also an output, so it must not be overwritten before it is
    // read. A leaf has no ink to decide by, and the last argument then chooses the side: true puts
    // it inside, false outside.
    outside.split(kx::InkRange(), inside, outside, true);
    EXPECT_EQ(inside, whole);
    EXPECT_EQ(outside, Candidate());
    inside.split(kx::InkRange(), inside, outside, false);
    EXPECT_EQ(inside, Candidate());
    EXPECT_EQ(outside, whole);
}

TEST(Candidate, GraftClosesTheSeamAsDeepAsAllowed) {
    // Depth 0 only lines the parts up. Depth 1 also joins the two parts at the seam, so "b" and
    // "c" become "bc", unless they do not graft, like a comma and a letter or a space and a word.
    const struct {
        const char *left, *right;
        int depth;
        const char* parts;
    } cases[] = {
        {"ab", "cd", 0, "a|b|c|d"},          {"ab", "cd", 1, "a|bc|d"},
        {"a,", "cd", 1, "a|,|c|d"},          {"ab c", "de f", 0, "ab| |c|de| |f"},
        {"ab c", "de f", 1, "ab| |cde| |f"}, {"ab ", "cd", 1, "ab| |cd"},
    };
    for (const auto& c : cases) {
        Pen pen;
        // The left text decides for both, so that the two trees have the same levels: characters
        // under a word, or words and spaces under a sentence.
        const bool areWords = !String(c.left).contains(" ");
        const Candidate left =
            (areWords ? pen.word(c.left) : pen.sentence(c.left)).selectedCandidate();
        const Candidate right =
            (areWords ? pen.word(c.right) : pen.sentence(c.right)).selectedCandidate();
        EXPECT_EQ(partLabels(left.grafted(right, c.depth)), c.parts);
    }
}

TEST(Candidate, GraftOfLeavesJoinsTextsAndAveragesScores) {
    Candidate left = leaf("ab", 0x101), right = leaf("cd", 0x1);
    left.setType(Candidate::Word);
    left.setResemblanceScore(0.5f);
    const Candidate joined = left.grafted(right, 1);
    EXPECT_EQ(joined.label(), "abcd");
    EXPECT_EQ(joined.type(), Candidate::Word);
    // Only flags set on both sides survive: 0x101 and 0x1 share 0x1.
    EXPECT_EQ(joined.flags(), 0x1);
    // A score that was never set counts as 1, so (0.5 + 1) / 2 = 0.75.
    EXPECT_EQ(joined.resemblanceScore(), 0.75f);
}

TEST(Candidate, ReplacementInkIsDealtOutByCharacter) {
    const Candidate word = Pen().word("abc").selectedCandidate();
    // Glyphs go to the characters in order. When there are too few, the last one is repeated, so
    // with two both "b" and "c" get glyph 1. Surplus glyphs go to the last character, and with
    // none the characters keep their labels but have no ink.
    const struct {
        int glyphs;
        std::vector<std::vector<int>> dealt;
    } cases[] = {
        {2, {{0}, {1}, {1}}},
        {3, {{0}, {1}, {2}}},
        {4, {{0}, {1}, {2, 3}}},
        {0, {{}, {}, {}}},
    };
    for (const auto& c : cases) {
        kx::InkRange glyphs;
        for (int i = 0; i < c.glyphs; ++i)
            glyphs.append(kx::InkRange(support::stroke({{0, 0}}, 5000 + i)));
        const Candidate rebased = word.beautified(glyphs);
        EXPECT_EQ(partLabels(rebased), "a|b|c");
        for (int i = 0; i < 3; ++i) {
            kx::InkRange expected;
            for (int glyph : c.dealt[i])
                expected.append(glyphs.rangeAt(glyph));
            EXPECT_EQ(rebased.segments()[i].inkRange(), expected) << c.glyphs << " glyphs, " << i;
        }
    }
}

TEST(Candidate, OnlyACallbackKeepsTypeParameters) {
    Candidate shape = leaf("circle");
    shape.setTypeParams(std::make_shared<nivu::Data>());
    nivu::List<kx::InkItem> created;
    // Even a transform that changes nothing drops the type parameters, as does a shift in time;
    // only beautified with a callback carries them over.
    EXPECT_FALSE(shape.mapped(nivu::Transform(), created).typeParams());
    EXPECT_FALSE(shape.timeShifted(1).typeParams());
    const auto same = [](int, const Segment& segment, void*) { return segment; };
    EXPECT_EQ(shape.beautified(same, nullptr).typeParams(), shape.typeParams());
}

TEST(Candidate, MirrorTurnsBracketsRound) {
    Candidate reading = Pen().word("(a]").selectedCandidate();
    reading.setLabel("own label");
    EXPECT_EQ(partLabels(reading.mirrored()), ")|a|[");
    // The label that was set is dropped, and the text is read from the mirrored parts. The order
    // of the characters stays, only the brackets turn; in a leaf the label itself is changed.
    EXPECT_EQ(reading.mirrored().label(), ")a[");
    EXPECT_EQ(leaf("<\u65e5>").mirrored().label(), ">\u65e5<");
}

TEST(CandidateThreads, ReadersOfOneTreeAgree) {
    const Segment written = Pen().sentence("ab cd ef");
    Candidate sentence;
    for (const Segment& word : written.selectedCandidate().segments()) {
        // A new candidate around the same segments has no type yet, so the threads below are the
        // first to work it out.
        Candidate untyped;
        untyped.setSegments(word.selectedCandidate().segments());
        sentence.append(Segment::fromCandidate(untyped));
    }
    const auto read = [sentence, ink = written.inkRange()] {
        EXPECT_EQ(sentence.label(), "ab cd ef");
        EXPECT_EQ(sentence.inkRange(), ink);
        EXPECT_EQ(sentence.type(), Candidate::Sentence);
        EXPECT_TRUE(sentence.segments()[1].isWhitespace());
        for (const Segment& word : sentence.segments())
            EXPECT_EQ(word.selectedCandidate().type(), Candidate::Word);
    };
    // Both threads read copies that share one tree, so they may fill in the same kept values at
    // the same time.
    std::thread other(read);
    read();
    other.join();
}
