/*
 * Checks how a field of written words is parted into lines. The first tests read lines off the
 * line breaks among the segments; the later ones call lineBreaksNormalized, which weighs the
 * baselines of the words against the guidelines and rebuilds the breaks and the word order to
 * match. Fields for that second group go through withGuidelines first, so that there are lines at
 * 100, 150 and 200 to snap to.
 */
#include "support/inkbuilders.h"

#include <gtest/gtest.h>

#include "ink/inkdump.h"

using kx::Candidate;
using kx::InkField;
using kx::Segment;

namespace {

InkField withGuidelines(InkField field) {
    kx::InkLayout layout;
    layout.setGuidelines(100, 50, 3);
    field.setInkLayout(layout);
    return field;
}

// The labels come back joined by "|", and a line break shows up as a bare "\n" among them, so one
// string tells both word order and break positions.
nivu::String words(const InkField& field) {
    return support::partLabels(field.topLevelSegment().selectedCandidate());
}

}  // namespace

TEST(InkFieldLines, CountsLinesWithInk) {
    const struct {
        const char* text;
        int lines;
    } cases[] = {{"", 0},    {"\n", 0},    {"a b", 1}, {"a\nb", 2},
                 {"a\n", 1}, {"\n\na", 1}, {" \na", 1}};
    // Breaks count only where they part ink: leading ones open no line and a trailing one adds
    // none, so "\n\na" and "a\n" are both one line.
    for (const auto& c : cases) {
        const InkField field = support::field(c.text);
        EXPECT_EQ(field.lineBreaksCount(), c.lines) << c.text;
        EXPECT_EQ(field.lineRangesFromLineBreaks().size(), c.lines) << c.text;
    }
    const InkField field = support::field("a b\nc");
    EXPECT_EQ(field.lineRangesFromLineBreaks()[0],
              field.segments()[0].inkRange().united(field.segments()[2].inkRange()));
    EXPECT_EQ(InkField::lineNumbers(support::field("\na\n\nb").segments()),
              (nivu::List<int>{0, 0, 0, 1, 1}));

    const Segment lineBreak = InkField::createLineBreak();
    EXPECT_TRUE(lineBreak.isEmpty());
    EXPECT_EQ(lineBreak.selectedCandidate().type(), Candidate::Word);
    EXPECT_EQ(lineBreak.selectedCandidate().label(), "\n");
}

TEST(InkFieldLines, LinesInOrderStayAsTheyAre) {
    const InkField field = withGuidelines(support::field("ab cd\nef\n\ngh"));
    // The double break survives as well: a field whose lines are in order comes back sharing its
    // data, not rebuilt.
    EXPECT_TRUE(field.lineBreaksNormalized().sharesDataWith(field));
}

TEST(InkFieldLines, LinesFollowTheBaselines) {
    const struct {
        const char* text;               // words parted by blanks
        std::initializer_list<int> xs;  // where each word begins
        std::initializer_list<int> ys;  // its baseline, -1 for none
        const char* expected;
        std::initializer_list<int> newYs;
    } cases[] = {
        // A line as high as the one above joins it; its first word goes where its ink is.
        {"a c \n b d",
         {0, 50, 0, 20, 80},
         {100, 100, 0, 100, 100},
         "a|b|c|d",
         {100, 100, 100, 100}},
        {"a c \n b d", {0, 50, 0, 20, 80}, {100, 100, 0, 90, 90}, "a|b|c|d", {100, 90, 100, 100}},
        {"a b", {0, 50}, {100, 103}, "a|b", {100, 100}},
        {"a \n b", {0, 0, 0}, {100, 0, -1}, "a|\n|b", {100, 0, 150}},
        // Only the last of several breaks stays, in front of the ink that follows.
        {"a \n \n b c", {0, 0, 0, 0, 50}, {100, 0, 0, 200, 190}, "a|\n|b|c", {100, 0, 200, 200}},
    };
    for (const auto& c : cases) {
        nivu::List<Segment> list;
        support::Pen pen;
        int i = 0;
        for (const nivu::String& label : nivu::String(c.text).split(' ')) {
            const int y = c.ys.begin()[i];
            // The index moves on before breaks are skipped, so xs and ys need an entry for each
            // break too, and y has to be read first.
            pen.x = static_cast<float>(c.xs.begin()[i++]);
            if (label == "\n") {
                list.append(InkField::createLineBreak());
                continue;
            }
            // Ink without a baseline lies around 140 and belongs on the guideline at 150.
            pen.baseline = y == -1 ? 145.f : static_cast<float>(y);
            Segment word = pen.word(label);
            // The baseline is erased only after the ink is drawn, which leaves the ink alone to
            // tell the line.
            if (y == -1)
                word.setBaseline(Segment::baselineUndefined);
            list.append(word);
        }
        InkField field = withGuidelines(InkField::fromWordSegmentList(list));
        field.setTransform(nivu::Transform(2, 2, 0, 0));
        const InkField lines = field.lineBreaksNormalized();
        EXPECT_EQ(words(lines), c.expected);
        // Words may change places, but the ink as a whole, drawn at the same coordinates, must
        // stay equal; the transform of 2 is not carried over.
        EXPECT_EQ(lines.topLevelSegment().inkRange(), field.topLevelSegment().inkRange());
        EXPECT_EQ(lines.inkLayout(), field.inkLayout());
        EXPECT_EQ(lines.transform(), nivu::Transform());
        i = 0;
        for (const Segment& word : lines.segments()) {
            const float y = static_cast<float>(c.newYs.begin()[i++]);
            // A break has no ink, so its 0 in newYs is a mere placeholder.
            if (!word.isEmpty()) {
                EXPECT_EQ(word.baseline(), y) << i;
                // A new baseline has to reach the characters inside the word, not just the word
                // itself.
                EXPECT_EQ(word.selectedCandidate().segments()[0].baseline(), y) << i;
            }
        }
    }
}
