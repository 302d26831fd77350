/*
 * Checks formatted(), which rewrites a field according to a set of option bits: it drops, adds or
 * merges whitespace, splits words, exchanges symbols and sets punctuation on guidelines. Fields
 * come from plain texts or, where flags, readings or stray strokes matter, from words put together
 * by hand. Labels and ink are checked separately, because the text may change while strokes must
 * stay, apart from the removal of replacement characters, which is logged as a loss. When the
 * options find nothing to do, the field comes back with its data shared.
 */
#include "support/inkbuilders.h"

#include <gtest/gtest.h>

#include "ink/inkdump.h"
#include "support/collectedlog.h"

using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::Segment;

namespace {

// Each whitespace is a word of its own here, so "a| |b" has three words.
nivu::String words(const InkField& field) {
    return support::partLabels(field.topLevelSegment().selectedCandidate());
}

// The first guideline lies at 100 and the others follow at the gap: 30 gives 100, 130, 160, 190
// and 220.
InkField withLayout(InkField field, float gap) {
    kx::InkLayout layout;
    layout.setGuidelines(100, gap, 5);
    field.setInkLayout(layout);
    return field;
}

}  // namespace

TEST(InkFieldFormatting, PassesOverWhitespace) {
    // Takes the whole word that holds the character: the a in front of it goes as well.
    constexpr int replacement = InkField::RemoveReplacementChar;
    // A run of whitespace shrinks to one, and a break wins over spaces whether it comes first or
    // last: "a  \nb" gives "a|\n|b".
    constexpr int distinct = InkField::RemoveDuplicateWhitespaces;
    // An erased break becomes a space between Latin words, as in "abc| |def", and nothing at the
    // ends of the text, after "(", before "," or beside an ideograph.
    constexpr int erase = InkField::EraseLineBreaks;
    constexpr int spaced = InkField::SpaceBeforeHighPunctuation;
    constexpr int leadingSpace = InkField::RemoveLeadingSpace;
    constexpr int leadingBreak = InkField::RemoveLeadingLineBreak;
    // The leading break is looked at before the leading space, once each. " \na" does not begin
    // with a break, so it loses its space and keeps the break; "\n a" loses the break and then the
    // space that has come to the front. AddTrailingSpace fills an empty field but adds nothing
    // behind a break.
    const struct {
        const char* text;
        int options;
        const char* expected;
    } cases[] = {
        {" \na", leadingSpace | leadingBreak, "\n|a"},
        {"\n a", leadingSpace | leadingBreak, "a"},
        {" \n a \n", InkField::TrimLeadingWhitespaces, "a| |\n"},
        {" \n a \n", InkField::TrimTrailingWhitespaces, " |\n| |a"},
        {"a  ", InkField::RemoveTrailingSpace, "a| "},
        {" \n", InkField::TrimLeadingWhitespaces | InkField::TrimTrailingWhitespaces, ""},
        {"", InkField::AddTrailingSpace, " "},
        {"a", InkField::AddTrailingSpace, "a| "},
        {"a\n", InkField::AddTrailingSpace, "a|\n"},

        {"a  b", distinct, "a| |b"},
        {"a \nb", distinct, "a|\n|b"},
        {"a  \nb", distinct, "a|\n|b"},
        {"a\n\n b c", distinct, "a|\n|b| |c"},

        {"a\xEF\xBF\xBD b", replacement, " |b"},

        {"\na\n", erase, "a"},
        {"abc\ndef", erase, "abc| |def"},
        {"(\na", erase, "(|a"},
        {"a\n,", erase, "a|,"},
        {"a\n日", erase, "a|日"},
        {"a\n!", erase, "a|!"},
        {"a\n!", erase | spaced, "a| |!"},
        // A run of breaks counts as one.
        {"hello\n\n\nworld", erase, "hello| |world"},
        {"\n\na\n\n", erase, "a"},
        {"日\n\na", erase, "日|a"},
        // What one pass drops is no whitespace for the other.
        {"a \nb", erase | distinct, "a| |b"},
        {"a\n\nb", erase | distinct, "a| |b"},
        {"a\n \nb", erase | distinct, "a| |b"},
        {"日\n\n本", erase | distinct, "日|本"},
        {"\n\na", erase | distinct, "a"},
    };
    // The labels must come out the same whether whitespace is left alone, stripped of string
    // holders or given some. The plus signs turn the enumerators into int, so that the list has
    // one type.
    for (const auto& c : cases)
        for (int form : {0, +InkField::EmptySpacingForm, +InkField::StringHolderWhitespaceForm})
            EXPECT_EQ(words(support::field(c.text).formatted(c.options | form)), c.expected)
                << '"' << c.text << "\" with " << (c.options | form);
}

TEST(InkFieldFormatting, WithoutAnythingToDoGivesTheFieldItself) {
    const InkField field = support::field("ab cd\nef");
    // ~0x3FFFF sets the bits above the lowest 18 and none of those; bits up there must have no
    // effect.
    for (int options : {0, ~0x3FFFF, +InkField::EmptySpacingForm, +InkField::MirrorSymbols,
                        +InkField::CJKNormalize,
                        InkField::TrimLeadingWhitespaces | InkField::TrimTrailingWhitespaces})
        EXPECT_TRUE(field.formatted(options).sharesDataWith(field)) << options;

    // A Terminal takes no trailing space, although a text would get one.
    const InkField formula = InkField::fromLabel("x", Candidate::Terminal);
    EXPECT_TRUE(formula.formatted(InkField::AddTrailingSpace).sharesDataWith(formula));
}

TEST(InkFieldFormatting, KeepsWhatStandsBesideTheTree) {
    // The double space makes the formatting change the tree, so all that is set below has to be
    // carried over to a new field.
    InkField field = withLayout(support::field("ab  cd"), 30);
    const InkItem pending = support::stroke({{1, 2}}, 9000);
    field.setPendingStrokes({pending});
    field.setTransform(nivu::Transform(2, 2, 0, 0));
    const kx::InkRange cd = field.segments()[3].inkRange();
    field.setTag(kx::InkTag(kx::InkTag::Active, cd));
    field.setTag(kx::InkTag(kx::InkTag::Error, field.segments()[0].inkRange()));

    const InkField formatted = field.formatted(InkField::RemoveDuplicateWhitespaces);
    EXPECT_EQ(formatted.pendingStrokes(), nivu::List<InkItem>{pending});
    EXPECT_EQ(formatted.tags(), field.tags());
    EXPECT_EQ(formatted.inkLayout(), field.inkLayout());
    EXPECT_EQ(formatted.transform(), field.transform());
    EXPECT_EQ(formatted.topLevelSegment().inkRange(), field.topLevelSegment().inkRange());
}

TEST(InkFieldFormatting, WhitespaceGetsAndLosesStringHolders) {
    support::Pen pen;
    pen.time = 960;  // its last point is written at 1000
    const InkField plain = InkField::fromWordSegmentList(
        {pen.word(" "), pen.word(" "), pen.word("a"), pen.word(" "), pen.word("b")});
    const InkField held = plain.formatted(InkField::StringHolderWhitespaceForm);
    std::vector<long long> times;
    for (const Segment& word : held.segments())
        times.push_back(word.timeStamp().milliseconds());
    // A holder takes its time from a neighbour: 1 ms after the word before it, hence 1001, and at
    // the start of the field counting back from the first written word at 1000, hence 999 and 998.
    EXPECT_EQ(times, (std::vector<long long>{998, 999, 1000, 1001, 1100}));
    EXPECT_EQ(held.topLevelSegment().items().size(), 5);

    const InkField bare = held.formatted(InkField::EmptySpacingForm);
    EXPECT_EQ(bare.topLevelSegment().inkRange(), plain.topLevelSegment().inkRange());
    EXPECT_EQ(words(bare), " | |a| |b");
}

// Two items of one type, time and shape are one item: a cut through it would take both words.
TEST(InkFieldFormatting, StringHoldersOfSpacesDifferFromTypedLetters) {
    const auto typed = [](const char* label, int time) {
        return InkField::fromItem(InkItem::createStringHolder(1, nivu::TimeStamp(time)), label)
            .segments()[0];
    };
    const Segment space = Segment::fromLabel(" ").promoted();
    // One millisecond after b is 2001, the very time of the typed c, and both would be holders of
    // one character. If they became equal, 4 items would be left instead of 5.
    const InkField field = InkField::fromWordSegmentList(
        {typed("a", 1000), typed("b", 2000), space, typed("c", 2001), space});
    const InkField held = field.formatted(InkField::StringHolderWhitespaceForm);
    EXPECT_EQ(held.topLevelSegment().items().size(), 5);
}

TEST(InkFieldFormatting, DuplicatedLabelsGo) {
    const struct {
        const char* written;
        std::initializer_list<const char*> alternatives;
        int selected;
        const char* expected;
    } cases[] = {
        {"A", {"B", "A", "B"}, 0, "A|B"},
        {"A", {"B", "D"}, 0, "A|B|D"},
        {"B", {"A", "B"}, 1, "A|B"},
    };
    for (const auto& c : cases) {
        // The written label comes first, then the alternatives. In the last row B, A, B with the A
        // selected comes out as A|B, whereas the order of first appearance would give B|A.
        Segment word = support::withReadings(support::Pen().word(c.written), c.alternatives);
        word.select(c.selected);
        const Segment formatted = InkField::fromWordSegmentList({word})
                                      .formatted(InkField::RemoveDuplicatedLabels)
                                      .segments()[0];
        nivu::String labels;
        for (const Candidate& reading : formatted.candidates())
            labels += (labels.isEmpty() ? "" : "|") + reading.label();
        EXPECT_EQ(labels, c.expected);
        // Compared by label, since the index of the selected reading can change, in the last row
        // from 1 to 0.
        EXPECT_EQ(formatted.selectedCandidate().label(), word.selectedCandidate().label());
        EXPECT_EQ(formatted.inkRange(), word.inkRange());
        EXPECT_EQ(formatted.baseline(), word.baseline());
    }
}

TEST(InkFieldFormatting, LonePunctuationStandsOnAGuideline) {
    // Without a lone dot this gives zeros, which match none of the expectations.
    const auto metricsOf = [](const char* text, float gap) {
        const InkField field =
            withLayout(support::field(text), gap).formatted(InkField::SnapPunctuationToGuidelines);
        for (const Segment& word : field.segments())
            if (word.selectedCandidate().label() == ".")
                return std::tuple(word.baseline(), word.midlineShift(), word.baselineSkew());
        return std::tuple(0.f, 0.f, 0.f);
    };
    // The pen writes lines at 100, 150 and 200, and dots 8 wide.
    EXPECT_EQ(metricsOf("a\n.\nb", 30), std::tuple(160, 10, 0));
    EXPECT_EQ(metricsOf(".", 0), std::tuple(100, 8, 0));
    EXPECT_EQ(metricsOf("a\n. b", 30), std::tuple(150, 10, 0)) << "shares its line";
}

TEST(InkFieldFormatting, SymbolsAreMirroredAndWidened) {
    constexpr int widen = InkField::CJKStretchableHalfSizePunctuation;
    // A bracket is mirrored when it is a word by itself; "(a)" is one word and stays. For
    // widening, a comma looks at what stands before it and an opening bracket at what follows. A
    // comma with nothing before it is widened too, and in the last row the period is reached
    // across the comma.
    const struct {
        const char* text;
        int options;
        const char* expected;
    } cases[] = {
        {"( a", InkField::MirrorSymbols, ")| |a"},
        {"(a)", InkField::MirrorSymbols, "(a)"},
        {"日 ,", widen, "日| |，"},
        {", a", widen, "，| |a"},
        {"a ,", widen, "a| |,"},
        {"( 日", widen, "（| |日"},
        {"( a", widen, "(| |a"},
        {"日 , .", widen, "日| |，| |．"},
    };
    for (const auto& c : cases) {
        const InkField field = support::field(c.text);
        const InkField formatted = field.formatted(c.options);
        EXPECT_EQ(words(formatted), c.expected);
        EXPECT_EQ(formatted.topLevelSegment().inkRange(), field.topLevelSegment().inkRange());
    }
}

TEST(InkFieldFormatting, WordsSplitWhereTheirCharactersDoNotJoin) {
    support::Pen pen;
    // Puts the word together by hand so that the reading of each character carries the wanted
    // flags.
    const auto word = [&pen](const char* label, int flags) {
        Candidate reading;
        for (nivu::Char c : nivu::String(label).characters()) {
            Candidate letter = pen.character(c).selectedCandidate();
            letter.setFlags(flags);
            Segment character = pen.character(c).withoutCandidates();
            character.append(letter);
            character.selectLastCandidate();
            reading.append(character);
        }
        return Segment::fromCandidate(reading);
    };
    // Ideographs flagged NoSeamlessGraft part one by one, letters with flags 0 stay together, and
    // brackets part from letters even with flags 0. Both options must give the same split.
    const struct {
        const char* label;
        int flags;
        const char* expected;
    } cases[] = {
        {"日本語", Candidate::NoSeamlessGraft, "日|本|語"},
        {"abc", 0, "abc"},
        {"ab(cd)", 0, "ab|(|cd|)"},
    };
    for (const auto& c : cases) {
        const InkField field = InkField::fromWordSegmentList({word(c.label, c.flags)});
        for (int option : {InkField::CJKNormalize, InkField::BidiNormalize}) {
            const InkField formatted = field.formatted(option);
            EXPECT_EQ(words(formatted), c.expected);
            EXPECT_EQ(formatted.topLevelSegment().inkRange(), field.topLevelSegment().inkRange());
        }
    }

    // The removal has to judge the word as it was before the split, or 日 and 本 would be left as
    // words of their own.
    const InkField marked = InkField::fromWordSegmentList(
        {word("日\xEF\xBF\xBD本", Candidate::NoSeamlessGraft), word("a", 0)});
    EXPECT_EQ(words(marked.formatted(InkField::RemoveReplacementChar | InkField::CJKNormalize)),
              "a")
        << "all pieces of a dropped word go";
}

TEST(InkFieldFormatting, SplittingLosesNeitherInkNorLabels) {
    support::Pen pen;
    Candidate reading;
    for (const char* label : {"a", "(", "b"})
        reading.append(pen.character(label));
    reading.append(Segment::fromLabel("\xE2\x80\x8F"));  // a mark, which has no ink
    Segment word = Segment::fromCandidate(reading);
    word.append(kx::InkRange(pen.stroke()));  // a dot that no character took in
    const Segment nothing;                    // without label and ink: it goes
    const InkField formatted =
        InkField::fromWordSegmentList({word, nothing}).formatted(InkField::BidiNormalize);
    EXPECT_EQ(words(formatted), "a|(|b|\xE2\x80\x8F");
    // Includes the dot, which belongs to the word but to none of its characters, so gathering the
    // ink of the characters would lose it.
    EXPECT_EQ(formatted.topLevelSegment().inkRange(), word.inkRange());
}

TEST(InkFieldFormatting, KeepsAStrokeThatWasReadAsASpace) {
    Segment space = Segment::fromLabel(" ").promoted();
    // A real stroke, unlike a string holder, has to survive when whitespace is emptied.
    space.append(kx::InkRange(support::stroke({{0, 0}, {1, 1}}, 5000)));
    const InkField field =
        InkField::fromWordSegmentList({support::Pen().word("a"), space, support::Pen().word("b")});
    EXPECT_EQ(field.formatted(InkField::EmptySpacingForm).topLevelSegment().inkRange(),
              field.topLevelSegment().inkRange());
}

TEST(InkFieldFormatting, SaysWhatItDidAndWhatItLost) {
    Segment unreadable = Segment::fromLabel(nivu::Char::replacementChar).promoted();
    unreadable.append(kx::InkRange(support::stroke({{0, 0}, {1, 1}}, 5000)));
    const InkField field = InkField::fromWordSegmentList(
        {support::Pen().word("a"), unreadable, support::Pen().word("b")});
    // Listens for both kinds of record: the lost stroke, which is the single one of the unreadable
    // word, and the account of the formatting.
    support::CollectedLog log(nivu::Log::StrokeLoss | nivu::Log::InkFields);
    field.formatted(InkField::RemoveReplacementChar);
    EXPECT_NE(log.text().find("Stroke loss in InkField::formatted(): WARNING, 1  strokes lost in "
                              "replacementChar removal"),
              std::string::npos)
        << log.text();
    EXPECT_NE(log.text().find(" strokes lost total in this format."), std::string::npos);
    EXPECT_NE(log.text().find("Ink : Formatting field returning"), std::string::npos);
}
