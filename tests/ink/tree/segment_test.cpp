/*
 * Pins down how a segment behaves as a value holding readings, a selection, ink items and line
 * metrics. The tests build segments with Pen and withReadings, edit them through their methods,
 * and compare the outcome with a copy or with expected labels. Positions outside the list, an
 * absent selection and default-constructed segments recur as the edge cases.
 */
#include "ink/tree/segment.h"

#include <gtest/gtest.h>

#include "support/inkbuilders.h"

using kx::Candidate;
using kx::Segment;
using support::Pen;

namespace {

// partLabels takes a candidate, so the list is wrapped in one; the labels come back joined by "|".
nivu::String labels(const nivu::List<Segment>& segments) {
    Candidate holder;
    holder.setSegments(segments);
    return support::partLabels(holder);
}

}  // namespace

TEST(Segment, EditingADefaultSegmentLeavesTheOthersEmpty) {
    Segment edited;
    edited.append(Candidate());
    edited.setBaseline(3);
    EXPECT_TRUE(Segment().candidates().isEmpty());
    EXPECT_EQ(Segment().baseline(), Segment::baselineUndefined);
    EXPECT_EQ(Segment().selectedIndex(), -1);
}

TEST(Segment, SelectionTakesAnyPosition) {
    Segment segment = support::withReadings(Pen().character("a"), {"b", "c"});
    // The copy shows at the end that neither the failed selection nor the removal of readings
    // reaches other holders of the same value.
    const Segment before = segment;
    EXPECT_TRUE(segment.select(2));
    // A refused position clears the selection instead of leaving it at 2.
    EXPECT_FALSE(segment.select(5));
    EXPECT_EQ(segment.selectedIndex(), -1);
    EXPECT_TRUE(segment.selectedCandidate().isEmpty());
    // With nothing selected one reading still survives, and it becomes the selected one.
    segment.keepOnlySelectedCandidate();
    EXPECT_EQ(segment.candidates().size(), 1);
    EXPECT_EQ(segment.selectedIndex(), 0);
    EXPECT_EQ(before.selectedCandidate().label(), "a");
    EXPECT_EQ(before.candidates().size(), 3);
}

TEST(Segment, IsWhitespaceAsTheReadingSelectedNow) {
    Segment segment = support::withReadings(Pen().character("a"), {" ", "\n"});
    // The last 0 returns to the letter, so an answer remembered from the whitespace readings would
    // be noticed.
    for (const int selected : {0, 1, 2, 0}) {
        segment.select(selected);
        EXPECT_EQ(segment.isWhitespace(), selected != 0);
        EXPECT_EQ(segment.isLineBreak(), selected == 2);
    }
}

TEST(Segment, EditsOutsideTheListDoNoHarm) {
    const Candidate reading = Pen().character("x").selectedCandidate();
    Segment segment = Pen().character("a");
    // Positions are clamped when inserting: -7 means the front and 70 the end, giving x, a, x.
    // Replacing is stricter, so 3 and -1 change nothing in that list of three.
    segment.appendAt(-7, reading);
    EXPECT_EQ(segment.selectedCandidate().label(), "x");
    segment.appendAt(70, reading);
    EXPECT_EQ(segment.candidates().last().label(), "x");
    segment.replaceAt(3, reading);
    segment.replaceAt(-1, reading);
    EXPECT_EQ(segment.candidates().size(), 3);
    EXPECT_EQ(segment.candidates()[1].label(), "a");
}

TEST(Segment, ComparesWithoutSkew) {
    Segment a = Pen().character("a"), b = a;
    a.setBaseline(0.0f);
    b.setBaseline(-0.0f);
    // The skew takes no part in equality. The two zeros differ in their bits but compare equal, so
    // the hash has to treat them alike.
    b.setBaselineSkew(4);
    EXPECT_EQ(a, b);
    EXPECT_EQ(a.hashCode(), b.hashCode());
    b.setMidlineShift(1);
    EXPECT_NE(a, b);
}

TEST(Segment, CountsPenStrokesWithPoints) {
    Segment segment = Pen().character("a");
    segment.append(kx::InkRange(kx::InkItem::createGuideBox(nivu::Rect(0, 0, 5, 5))));
    // An item with an empty list of point ranges contributes nothing: the letter's stroke and the
    // guide box remain the two items, and the box is not a stroke.
    segment.append(kx::ItemRange(support::stroke({{1, 1}}, 9), nivu::List<kx::IntegerRange>()));
    EXPECT_EQ(segment.strokeCount(), 1);
    EXPECT_EQ(segment.items().size(), 2);
}

TEST(Segment, IsMirroredAsItsFirstCharacter) {
    EXPECT_TRUE(Pen().sentence("(a b").isMirrored());
    EXPECT_FALSE(Pen().word("a(").isMirrored());
    EXPECT_FALSE(Segment().isMirrored());
}

TEST(Segment, FindsSegmentsAlongTheSelectedBranch) {
    const Segment sentence = support::withReadings(Pen().sentence("ab c\nd"), {"other"});
    EXPECT_EQ(labels(sentence.segmentsOfType(Candidate::Word)), "ab| |c|\n|d");
    EXPECT_EQ(labels(sentence.segmentsOfType(Candidate::Char)), "a|b| |c|\n|d");
    // With a range of types a parent comes before its children. The space and the line break
    // appear twice, once as a word and once as its character.
    EXPECT_EQ(labels(sentence.segmentsOfType(Candidate::Word, Candidate::Char)),
              "ab|a|b| | |c|c|\n|\n|d|d");
    EXPECT_EQ(labels(sentence.segmentsOfType(Candidate::Sentence)), "ab c\nd");
    EXPECT_TRUE(Segment().segmentsOfType(Candidate::Undefined).isEmpty());
}
