/*
 * Applies the callbacks of beautified(), and the methods fontified() and rebased(), to small trees
 * of segments and examines the trees that come back. Pen writes the source, a callback that needs
 * data gets it through a pointer, and part() leads down the selected readings of the result. The
 * checks compare ink, labels and baselines with the source, and also look for what a change could
 * lose on the way: other readings, guide boxes and ink that no part has read.
 */
#include "ink/beautification/beautification.h"

#include <gtest/gtest.h>

#include "support/collectedlog.h"
#include "support/inkbuilders.h"

using kx::Candidate;
using kx::InkItem;
using kx::InkRange;
using kx::Segment;
using nivu::Rect;
using support::partLabels;
using support::Pen;

namespace {

const nivu::List<Rect> threeBoxes = {Rect(0, 0, 5, 9), Rect(10, 0, 5, 9), Rect(20, 0, 5, 9)};

nivu::String marked(const char* text) {
    return nivu::String(nivu::Char::openSurrounding) + text + nivu::Char::closeSurrounding;
}

/// A sub-segment of the selected reading.
const Segment& part(const Segment& segment, int position) {
    // Follows the selected reading without checking it: the segment needs one with a part at that
    // position, and has to outlive the reference.
    return segment.candidates()[segment.selectedIndex()].segments()[position];
}

}  // namespace

TEST(Beautification, FontifiedCharactersStandInTheirBoxes) {
    Segment word = Pen().word("abc");
    Candidate reading = word.selectedCandidate();
    // The middle character gets a second reading and a guide box, to see that both survive when
    // strokes are exchanged for boxes.
    Segment second = support::withReadings(part(word, 1), {"6"});
    const InkItem guide = InkItem::createGuideBox(Rect(9, 0, 9, 9));
    second.append(InkRange(guide));
    reading.setSegments({part(word, 0), second, part(word, 2)});
    word = Segment::fromCandidate(reading);

    const Segment typeset = word.fontified(threeBoxes, 70, 6);
    EXPECT_EQ(typeset.baseline(), 70);
    EXPECT_EQ(typeset.midlineShift(), 6);
    InkRange united;
    for (int i = 0; i < 3; ++i) {
        const Segment& character = part(typeset, i);
        const InkRange boxes = character.inkRange().filtered(InkItem::CharBox);
        EXPECT_EQ(boxes.boundingRect(), threeBoxes[i]);
        EXPECT_EQ(boxes.timeStamp(), part(word, i).timeStamp());
        EXPECT_EQ(character.baseline(), 70);
        EXPECT_EQ(character.baselineSkew(), 0);
        united.append(character.inkRange());
    }
    // The word's range has to follow its characters to their new boxes instead of keeping the old
    // strokes.
    EXPECT_EQ(typeset.inkRange(), united);
    EXPECT_FALSE(typeset.inkRange().has(InkItem::Stroke));
    EXPECT_EQ(part(typeset, 1).candidates().size(), 2);
    EXPECT_EQ(part(typeset, 1).selectedCandidate().label(), "b");
    EXPECT_TRUE(part(typeset, 1).inkRange().contains(InkRange(guide)));
}

TEST(Beautification, CharactersWithoutABoxStayAsWritten) {
    support::CollectedLog log;
    // The parts are abcd, the blank and abc. Boxes are dealt out anew for each word, so both c's
    // get the third one, and the d, left without a box, keeps its stroke.
    const Segment sentence = Pen().sentence("abcd abc");
    const Segment typeset = sentence.fontified(threeBoxes, 70, 6);
    EXPECT_EQ(part(part(typeset, 0), 3).inkRange(), part(part(sentence, 0), 3).inkRange());
    EXPECT_EQ(part(part(typeset, 0), 2).inkRange().boundingRect(), threeBoxes[2]);
    EXPECT_EQ(part(part(typeset, 2), 2).inkRange().boundingRect(), threeBoxes[2]);
    // One report each for the word of four characters and for the space.
    EXPECT_EQ(log.entries().size(), 2u);
    EXPECT_EQ(log.entries().front().text, "\nsrc/ink/beautification(93): assertion detected\n");
}

TEST(Beautification, BoxesCoverTheInkTheyReplace) {
    Candidate fraction;
    fraction.setType(Candidate::Fraction);
    Pen pen;
    for (const char* label : {"1", "-", "2"}) {
        Segment terminal = pen.character(label);
        Candidate symbol = terminal.selectedCandidate();
        symbol.setType(Candidate::Terminal);
        // The changed reading is a copy, so it has to be put back into the segment to take effect.
        terminal.replaceAt(0, symbol);
        fraction.append(terminal);
    }
    const Segment written = Segment::fromCandidate(fraction);
    const Segment boxed = written.beautified(0, kx::boxifyFunc, nullptr);
    EXPECT_TRUE(boxed.is(InkItem::CharBox));
    EXPECT_EQ(boxed.inkRange().boundingRect(), written.inkRange().boundingRect());
    EXPECT_EQ(partLabels(boxed.selectedCandidate()), "1|-|2");

    const Segment spaces = Pen().sentence("a  b").beautified(0, kx::boxifyFunc, nullptr);
    // Two blanks in a row must differ in their ink; two empty ranges would be equal and fail here.
    EXPECT_NE(part(spaces, 1).inkRange(), part(spaces, 2).inkRange());
}

TEST(Beautification, AileronBoxesComeFromTheLists) {
    const nivu::TimeStamp charTime(50), guideTime(60);
    const struct {
        nivu::List<Rect> charRects, guideRects;
        int charBoxes, guideBoxes;
    } cases[] = {{{}, {}, 0, 0}, {threeBoxes, {}, 3, 0}, {threeBoxes, threeBoxes.mid(0, 2), 3, 2}};
    for (const auto& c : cases) {
        kx::AileronTypesetData data{c.charRects, c.guideRects, charTime, guideTime};
        const Segment word = Pen().word("abc");
        const Segment typeset = word.beautified(0, kx::aileronTypesetFunc, &data);
        EXPECT_EQ(typeset.inkRange().filtered(InkItem::CharBox).rangeCount(), c.charBoxes);
        EXPECT_EQ(typeset.inkRange().filtered(InkItem::GuideBox).rangeCount(), c.guideBoxes);
        // The total leaves no room for strokes: they are gone even in the first case, where no box
        // takes their place.
        EXPECT_EQ(typeset.inkRange().rangeCount(), c.charBoxes + c.guideBoxes);
        EXPECT_EQ(partLabels(typeset.selectedCandidate()), "a|b|c");
        EXPECT_EQ(part(typeset, 2).baseline(), part(word, 2).baseline());
    }
}

// A has a circled form and becomes a single character. AB has none, so its marks turn into plain
// parentheses. The unmarked ab stays as it is.
TEST(Beautification, SurroundedTextBecomesACircledCharacter) {
    const struct {
        nivu::String written;
        const char *parts, *label;
    } cases[] = {
        {marked("A"), "\u24b6", "\u24b6"},
        {marked("AB"), "(|A|B|)", "(AB)"},
        {"ab", "a|b", "ab"},
    };
    for (const auto& c : cases) {
        Pen pen;
        const Segment sentence = pen.word(c.written).promoted();
        Segment word = part(sentence, 0);
        // A reading that is not selected, to see that it keeps its text and its second place.
        word.append(Pen().word("xy").selectedCandidate());
        Candidate reading;
        reading.append(word);
        const Segment source = Segment::fromCandidate(reading);
        const Segment remapped = source.beautified(0, kx::remapCircledCharactersFunc, nullptr);
        EXPECT_EQ(remapped.selectedCandidate().label(), c.label);
        EXPECT_EQ(partLabels(part(remapped, 0).selectedCandidate()), c.parts);
        EXPECT_EQ(part(remapped, 0).candidates()[1].label(), "xy");
        EXPECT_EQ(remapped.inkRange(), source.inkRange());
        EXPECT_EQ(part(remapped, 0).inkRange(), word.inkRange());
    }
    const Segment formula = Segment::fromLabel("x", Candidate::Terminal);
    EXPECT_EQ(formula.beautified(0, kx::remapCircledCharactersFunc, nullptr), formula);
}

TEST(Beautification, NewBaselineReachesEveryNodeOfALine) {
    float baseline = 33;
    Segment sentence = Pen().sentence("ab c");
    sentence.setBaselineSkew(0.5f);
    // Ink that belongs to no part; a range put together from the parts would lose it.
    sentence.append(kx::InkRange(support::stroke({{3, 3}}, 9000)));
    const Segment line = sentence.beautified(0, kx::updateBaselineFunc, &baseline);
    EXPECT_EQ(line.inkRange(), sentence.inkRange());
    // The line, its first word and that word's second character, one node from each level of the
    // tree.
    for (const Segment& node : {line, part(line, 0), part(part(line, 0), 1)}) {
        EXPECT_EQ(node.baseline(), 33);
        EXPECT_EQ(node.baselineSkew(), 0);
        EXPECT_EQ(node.midlineShift(), 10);
    }
    const Segment lines = Pen().sentence("ab\nc");
    // Text with a line break cannot take a single baseline, so it comes back untouched and still
    // shares its data.
    EXPECT_TRUE(lines.beautified(0, kx::updateBaselineFunc, &baseline).sharesDataWith(lines));
}

// The word mixes a stroke with a box. The word and the boxed character take the new baseline, the
// written character stays equal, and the ink range does not change. Starting from a sentence
// changes nothing, not even the word inside.
TEST(Beautification, TypesetWordTakesItsBoxesAlong) {
    float baseline = 33;
    Pen pen;
    Segment written = pen.character("a"), typeset = pen.character("b");
    typeset.setInkRange(InkRange(InkItem::createCharBox(Rect(10, 90, 8, 10))));
    Candidate reading;
    reading.append(written);
    reading.append(typeset);
    const Segment word = Segment::fromCandidate(reading);
    const Segment moved = word.beautified(0, kx::updateTypesetWordBaselineFunc, &baseline);
    EXPECT_EQ(moved.baseline(), 33);
    EXPECT_EQ(part(moved, 0), written);
    EXPECT_EQ(part(moved, 1).baseline(), 33);
    EXPECT_EQ(moved.inkRange(), word.inkRange());
    const Segment sentence = word.promoted();
    EXPECT_EQ(sentence.beautified(0, kx::updateTypesetWordBaselineFunc, &baseline), sentence);
}

TEST(Beautification, RebasedTreeCoversTheSamePointsOfTheNewItems) {
    Segment word = Pen().word("ab");
    // A typed word has no ink and must come through the exchange of items as it is.
    const Segment leaf = Segment::fromLabel("typed", Candidate::Word);
    Candidate reading;
    reading.append(word);
    reading.append(leaf);
    Segment sentence = Segment::fromCandidate(reading);
    sentence.append(InkRange(support::stroke({{3, 3}}, 9000)));  // read by no part

    // The new items stand in the order of items(). Each is 5 later than its predecessor in the old
    // list, which makes timeShifted(5) the expected tree.
    nivu::List<InkItem> newItems = sentence.items();
    for (InkItem& item : newItems)
        item.setTimeStamp(item.timeStamp().shifted(5));
    const Segment rebased = sentence.rebased(newItems);
    EXPECT_EQ(rebased, sentence.timeShifted(5));

    // A list that does not match gives an empty segment instead of a half exchanged tree: here an
    // item is missing, below one has another type.
    EXPECT_EQ(sentence.rebased(newItems.mid(1)), Segment());
    newItems[1].setType(InkItem::CharBox);
    EXPECT_EQ(sentence.rebased(newItems), Segment());
}
