/*
 * Applies the default edits of a cursive input method directly to fields built from text, without
 * drawing a gesture, and checks the text, boxes and tags of the field that comes back. A place is
 * found by its label: inkOf looks up the ink of a word or character, and the edit gets the begin,
 * the end or the whole of that range. The source field is compared with the edited one, so what
 * should stay put is checked along with what moves.
 */
#include <gtest/gtest.h>

#include "im/cursive/cursiveinputmethod.h"
#include "ink/inkdump.h"
#include "support/inkbuilders.h"

using kx::InkField;
using kx::InkLocation;
using kx::InkRange;
using kx::InkTag;
using kx::Segment;

namespace {

/// The ink of the first word, or else character, that reads so.
InkRange inkOf(const InkField& field, const char* label) {
    // Words are searched before characters, so "ab" is found as a word and the "b" of "abc" as a
    // character. Part of a word that is longer than one character is not found.
    for (const auto type : {kx::Candidate::Word, kx::Candidate::Char})
        for (const Segment& segment : field.segments(type))
            if (segment.selectedCandidate().label() == label)
                return segment.inkRange();
    ADD_FAILURE() << label << " is not in " << field;
    return InkRange();
}

nivu::Rect boxOf(const InkField& field, const char* label) {
    return inkOf(field, label).boundingRect();
}

class CursiveEdits : public testing::Test {
protected:
    nivu::String textAfterReturn(const char* text, const char* before) {
        const InkField field = support::field(text);
        return method.defaultReturnGesture(field, inkOf(field, before).begin()).selectedLabel();
    }
    nivu::String textAfterErase(const char* text, std::initializer_list<const char*> labels,
                                bool addSpace) {
        const InkField field = support::field(text);
        InkRange erased;
        for (const char* label : labels)
            erased.append(inkOf(field, label));
        return method.defaultEraseGesture(field, erased, addSpace).selectedLabel();
    }

    kx::CursiveInputMethod method;
};

}  // namespace

TEST_F(CursiveEdits, ReturnBreaksTheLineOfItsPlaceOnly) {
    // The break goes in front of the given ink. A space before it stays at the end of the upper
    // line, a letter inside a word splits the word, and the very first word leaves an empty line
    // above.
    EXPECT_EQ(textAfterReturn("ab\ncd ef\ngh", "ef"), "ab\ncd \nef\ngh");
    EXPECT_EQ(textAfterReturn("ab\ncd ef\ngh", "d"), "ab\nc\nd ef\ngh");
    EXPECT_EQ(textAfterReturn("ab\ncd ef\ngh", "ab"), "\nab\ncd ef\ngh");

    const InkField field = support::field("ab\ncd");
    // This stroke is not part of the field. A field with text then comes back with its data still
    // shared, not merely equal, while an empty one gets a line break and keeps its layout.
    const InkLocation elsewhere(support::straightStroke(3, 90000));
    EXPECT_TRUE(method.defaultReturnGesture(field, elsewhere).sharesDataWith(field));
    InkField empty;
    kx::InkLayout layout;
    layout.setGuidelines(100, 50, 4);
    empty.setInkLayout(layout);
    const InkField broken = method.defaultReturnGesture(empty, elsewhere);
    EXPECT_EQ(broken.selectedLabel(), "\n");
    EXPECT_EQ(broken.inkLayout(), layout);
}

TEST_F(CursiveEdits, EraseLeavesOneSeparatorWhereOneIsDue) {
    // addSpace makes a difference inside a word, where "abc" without its b becomes "ac" or "a c";
    // between words one space is left either way. Next to a line break the break stays and no
    // space is added, but when the words on both sides of it go, "ab gh" ends up on one line. No
    // separator is left at the start or end of the text.
    const struct {
        const char* text;
        std::initializer_list<const char*> erased;
        bool addSpace;
        const char* expected;
    } cases[] = {
        {"ab cd ef", {"cd"}, true, "ab ef"},
        {"ab cd ef", {"cd"}, false, "ab ef"},
        {"abc", {"b"}, false, "ac"},
        {"abc", {"b"}, true, "a c"},
        {"ab cd\nef", {"cd"}, true, "ab\nef"},
        {"ab cd\nef", {"ab"}, true, "cd\nef"},
        {"ab\ncd ef", {"cd"}, true, "ab\nef"},
        {"ab\ncd\nef", {"cd"}, true, "ab\nef"},
        {"ab cd ef gh", {"ab", "ef"}, true, "cd gh"},
        {"ab cd\nef gh", {"cd", "ef"}, true, "ab gh"},
        {"ab", {"ab"}, true, ""},
        {"אב ( גד )", {"אב"}, true, "( גד )"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(textAfterErase(c.text, c.erased, c.addSpace), c.expected) << c.text;
}

TEST_F(CursiveEdits, OverwriteErasesLikeAStrikeThrough) {
    const InkField field = support::field("abc");
    EXPECT_EQ(method.defaultOverwriteGesture(field, inkOf(field, "b")).selectedLabel(), "a c");
}

TEST_F(CursiveEdits, SpaceAndBackspaceEndTheTextAndFreezeIt) {
    InkField field = support::field("ab cd ");
    const InkField spaced = method.defaultSpaceGesture(field);
    // The text already ends in a space, so no second one is added. Backspace instead takes that
    // space away and leaves a \b behind the last word.
    EXPECT_EQ(spaced.selectedLabel(), "ab cd ");
    EXPECT_EQ(spaced.tagRange(InkTag::Frozen), field.topLevelSegment().inkRange());
    EXPECT_TRUE(spaced.tagRange(InkTag::Alien).isEmpty());

    const InkField backspaced = method.defaultBackspaceGesture(field);
    EXPECT_EQ(backspaced.selectedLabel(), "ab cd\b");
    EXPECT_EQ(backspaced.tagRange(InkTag::Frozen), backspaced.topLevelSegment().inkRange());
    // The \b is held by an item that is a string and not pen ink, and it is marked as alien. The
    // next check rules out that the range is simply empty.
    EXPECT_TRUE(backspaced.tagRange(InkTag::Alien).is(kx::InkItem::StringHolder));
    EXPECT_FALSE(backspaced.tagRange(InkTag::Alien).isEmpty());
}

TEST_F(CursiveEdits, InsertMakesRoomForASpace) {
    const InkField field = support::field("ab cd ef\ngh");
    const float width = 10;  // the midline shift of all words
    // The words behind the place move by the width in both cases; the flag decides just whether
    // the text gets a second space. The word before it and the next line stay.
    for (bool addSpace : {true, false}) {
        const InkField edited =
            method.defaultInsertGesture(field, inkOf(field, "cd").begin(), addSpace);
        EXPECT_EQ(edited.selectedLabel(), addSpace ? "ab  cd ef\ngh" : "ab cd ef\ngh");
        for (const char* moved : {"cd", "ef"})
            EXPECT_EQ(boxOf(edited, moved).getX(), boxOf(field, moved).getX() + width) << moved;
        for (const char* unmoved : {"ab", "gh"})
            EXPECT_EQ(inkOf(edited, unmoved), inkOf(field, unmoved));
    }
    const InkLocation elsewhere(support::straightStroke(3, 90000));
    EXPECT_TRUE(method.defaultInsertGesture(field, elsewhere, true).sharesDataWith(field));
    EXPECT_TRUE(method.defaultJoinGesture(field, elsewhere, 0).sharesDataWith(field));
}

TEST_F(CursiveEdits, JoinClosesTheGap) {
    const InkField field = support::field("ab cd ef\ngh");
    // The begin of the right word and the end of the left one name the same gap. Joined, the two
    // are one word, so their edges are compared by the letters b and c, and "ef" moves left by the
    // full gap.
    for (const InkLocation& place : {inkOf(field, "cd").begin(), inkOf(field, "ab").end()}) {
        const InkField edited = method.defaultJoinGesture(field, place, 5);
        EXPECT_EQ(edited.selectedLabel(), "abcd ef\ngh");
        const float gap = boxOf(field, "cd").getLeft() - boxOf(field, "ab").getRight();
        EXPECT_EQ(boxOf(edited, "c").getLeft(), boxOf(edited, "b").getRight());
        EXPECT_EQ(boxOf(edited, "ef").getX(), boxOf(field, "ef").getX() - gap);
        EXPECT_EQ(inkOf(edited, "gh"), inkOf(field, "gh"));
    }
}

TEST_F(CursiveEdits, JoinInsideAWordOrBesideNothingMovesNoText) {
    const InkField field = support::field("abcd");
    const InkField edited = method.defaultJoinGesture(field, inkOf(field, "c").begin(), 0);
    EXPECT_EQ(edited.selectedLabel(), "abcd");
    // Inside a word the letter may shift by up to 2 without a change of text. At either end of the
    // word there is no neighbour to draw near, so the box must stay exactly where it was.
    EXPECT_NEAR(boxOf(edited, "c").getX(), boxOf(field, "c").getX(), 2);
    for (const InkLocation& place : {inkOf(field, "abcd").begin(), inkOf(field, "abcd").end()})
        EXPECT_EQ(boxOf(method.defaultJoinGesture(field, place, 0), "abcd"), boxOf(field, "abcd"));
}

TEST_F(CursiveEdits, ALetterThatBeginsAtItsRightMovesToo) {
    support::Pen pen;
    nivu::List<Segment> words{pen.word("is"), pen.word(" ")};
    Segment a = kx::Segment::fromLabel("a");
    // The stroke begins at x 48, its right edge, and reaches left to 40. The whole letter has to
    // move although its first point lies at the far side: an insert takes its left edge from 40 to
    // 50.
    a.setInkRange(InkRange(support::drawn({{48, 90}, {40, 95}, {48, 100}, {48, 90}}, 5000)));
    words.append(a.promoted());
    const InkField field = InkField::fromWordSegmentList(words);
    const InkLocation place = inkOf(field, "a").begin();
    EXPECT_EQ(boxOf(method.defaultInsertGesture(field, place, true), "a").getX(), 50);
    EXPECT_EQ(boxOf(method.defaultJoinGesture(field, place, 0), "a").getX(),
              boxOf(field, "is").getRight());
}

TEST_F(CursiveEdits, FromRightToLeftTheTextOnTheLeftMoves) {
    support::Pen pen;
    nivu::List<Segment> words;
    for (const auto& [label, x] :
         {std::pair("אב", 100), {" ", 0}, {"גד", 50}, {" ", 0}, {"הו", 0}}) {
        pen.x = static_cast<float>(x);
        words.append(pen.word(label));
    }
    const InkField field = InkField::fromWordSegmentList(words);
    const InkLocation place = inkOf(field, "גד").begin();
    const InkField inserted = method.defaultInsertGesture(field, place, false);
    const InkField joined = method.defaultJoinGesture(field, place, 0);
    // The reading runs from right to left, so the gap lies to the right of the middle word. An
    // insert pushes the last word 10 further left, a join pulls it right by the gap, and the first
    // word stays.
    const float gap = boxOf(field, "אב").getLeft() - boxOf(field, "גד").getRight();
    EXPECT_EQ(joined.selectedLabel(), "אבגד הו");
    EXPECT_EQ(boxOf(inserted, "הו").getX(), boxOf(field, "הו").getX() - 10);
    EXPECT_EQ(boxOf(joined, "הו").getX(), boxOf(field, "הו").getX() + gap);
    EXPECT_EQ(inkOf(joined, "א"), inkOf(field, "א"));
}

TEST_F(CursiveEdits, KeepWhatBelongsToTheField) {
    InkField field = support::field("ab cd\nef gh");
    const nivu::List<kx::InkItem> pending{support::straightStroke(3, 90000)};
    field.setPendingStrokes(pending);
    kx::InkLayout layout;
    layout.setGuidelines(100, 50, 4);
    layout.setModifiers(kx::InkLayout::NoTLE);
    field.setInkLayout(layout);
    field.setTag(InkTag(InkTag::Frozen, inkOf(field, "ab").united(inkOf(field, "gh"))));
    const InkLocation place = inkOf(field, "gh").begin();

    const InkField edited[] = {
        method.defaultReturnGesture(field, place),
        method.defaultInsertGesture(field, place, true),
        method.defaultJoinGesture(field, place, 0),
        method.defaultEraseGesture(field, inkOf(field, "cd"), true),
    };
    for (const InkField& result : edited) {
        EXPECT_EQ(result.pendingStrokes(), pending) << result;
        EXPECT_EQ(result.inkLayout(), layout) << result;
        InkRange frozen;
        // The frozen words are looked up letter by letter because the join turns "gh" into a part
        // of "efgh", where it is no longer found as a word. Their ink is taken from the result,
        // since an edit may have moved it.
        for (const char* label : {"a", "b", "g", "h"})
            frozen.append(inkOf(result, label));
        EXPECT_EQ(result.tagRange(InkTag::Frozen), frozen) << result;
    }
}
