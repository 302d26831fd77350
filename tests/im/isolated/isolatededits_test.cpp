/*
 * Applies the input method's default gesture edits to rows of boxes and compares the resulting
 * text. A row is written as a string with one character per box, where an underscore is an empty
 * box. The helpers wrap an edit as a function from field to field and look up box indices only
 * when it is called, so a table can name edits before its fields exist. Further tests cover tags,
 * pending strokes and edits that find nothing to work on.
 */
#include <gtest/gtest.h>

#include <functional>

#include "im/isolated/isolatedinputmethod.h"
#include "support/boxes.h"
#include "support/inkbuilders.h"

namespace {

using kx::InkField;
using kx::InkItem;
using kx::InkLocation;
using kx::InkRange;
using support::boxedText;
using support::BoxRow;

using Edit = std::function<InkField(const InkField&)>;

// One instance, built at the first call, serves all edits here, so a result may depend only on the
// field that is passed in.
kx::IsolatedInputMethod& inputMethod() {
    static kx::IsolatedInputMethod instance;
    return instance;
}

// Both ends are included, and the ink contains the guide box as well as the strokes. The indices
// must exist in the field; nothing checks them.
InkRange boxInk(const InkField& field, int first, int last) {
    InkRange ink;
    for (int i = first; i <= last; ++i)
        ink.append(field.segments(kx::Candidate::Char)[i].inkRange());
    return ink;
}

InkLocation startOf(const InkField& field, int box) {
    return boxInk(field, box, box).begin();
}

Edit space() {
    return [](const InkField& field) { return inputMethod().defaultSpaceGesture(field); };
}

Edit backspace() {
    return [](const InkField& field) { return inputMethod().defaultBackspaceGesture(field); };
}

Edit lineReturn(int box) {
    return [=](const InkField& field) {
        return inputMethod().defaultReturnGesture(field, startOf(field, box));
    };
}

Edit insert(int box) {
    return [=](const InkField& field) {
        return inputMethod().defaultInsertGesture(field, startOf(field, box), true);
    };
}

Edit join(int box) {
    return [=](const InkField& field) {
        return inputMethod().defaultJoinGesture(field, startOf(field, box), 0);
    };
}

Edit erase(int first, int last) {
    return [=](const InkField& field) {
        return inputMethod().defaultEraseGesture(field, boxInk(field, first, last), true);
    };
}

/// What was written in a box, without the box.
Edit eraseStrokes(int box) {
    return [=](const InkField& field) {
        return inputMethod().defaultEraseGesture(
            field, boxInk(field, box, box).filtered(InkItem::Stroke), true);
    };
}

// The union has a gap: the boxes between the two are not part of the erased range.
Edit eraseApart(int box, int otherBox) {
    return [=](const InkField& field) {
        return inputMethod().defaultEraseGesture(
            field, boxInk(field, box, box).united(boxInk(field, otherBox, otherBox)), true);
    };
}

// Characters move by whole boxes. Inserting at 1 in "abcd" pushes b and c one box on and d out of
// the row, giving "a bc". Joining "a bc" on either side of the blank closes it to "abc_", and
// "abcd" has no blank to close. A return drawn at box 0 or box 3 of "ab__" lands in the last box.
TEST(IsolatedEdits, MoveCharactersFromBoxToBox) {
    const struct {
        const char* before;
        Edit edit;
        // As long as before, since boxes never come or go. Erasing b in "abc" leaves a space, but
        // at the end of the text an empty box. Erasing the word in boxes 2 and 3 of "a bc de"
        // takes one space along, so three boxes fall free. Of two boxes apart, only the first is
        // erased.
        const char* after;
    } cases[] = {
        {"ab__", space(), "ab _"},          {"a_c_", space(), "a c_"},
        {"abcd", space(), "abc "},          {"ab__", backspace(), "ab\b_"},
        {"ab__", lineReturn(3), "ab_\n"},   {"ab__", lineReturn(0), "ab_\n"},
        {"abcd", insert(1), "a bc"},        {"abc_", insert(1), "a bc"},
        {"abcd", insert(0), " abc"},        {"abcd", insert(3), "abc "},
        {"a bc", join(1), "abc_"},          {"a bc", join(2), "abc_"},
        {"a  b", join(2), "ab__"},          {"abcd", join(2), "abcd"},
        {"abc", erase(1, 1), "a c"},        {"abc", erase(0, 0), " bc"},
        {"abc", erase(2, 2), "ab_"},        {"abc", erase(0, 2), "___"},
        {"ab cd", erase(2, 2), "abcd_"},    {"a bc de", erase(2, 3), "a de___"},
        {"abc__", erase(1, 2), "a____"},    {"abcd", eraseStrokes(1), "a cd"},
        {"abcd", eraseApart(0, 2), " bcd"},
    };
    for (const bool rightToLeft : {false, true}) {
        for (const auto& c : cases) {
            const BoxRow row{nivu::String(c.before).length(), rightToLeft};
            const InkField edited = c.edit(row.field(c.before));
            EXPECT_EQ(boxedText(edited), c.after) << c.before;
            // The text alone would not show ink that was left behind in another box.
            EXPECT_TRUE(support::isInBoxes(edited, row)) << c.before << " to " << c.after;
        }
    }
}

// Only box 1 is marked as freezing, yet the edit freezes the whole row, empty box included. The
// typed space in box 2 is the only alien ink.
TEST(IsolatedEdits, FreezeAllWithATypedCharacter) {
    InkField field = BoxRow{4}.field("ab__");
    field.setTag(kx::InkTag(kx::InkTag::Freezing, boxInk(field, 1, 1)));
    const InkField edited = inputMethod().defaultSpaceGesture(field);
    EXPECT_EQ(edited.tagRange(kx::InkTag::Alien), boxInk(edited, 2, 2));
    EXPECT_EQ(edited.tagRange(kx::InkTag::Frozen), boxInk(edited, 0, 3));
    EXPECT_TRUE(edited.tagRange(kx::InkTag::Freezing).isEmpty());
}

TEST(IsolatedEdits, LeaveNewInkWhereItIsWritten) {
    const BoxRow row{4};
    InkField field = row.field("a bc");
    // The stroke lies over the box of c. Joining at 1 moves c from box 3 to box 2, and the stroke
    // must not go along.
    field.setPendingStrokes({row.stroke(3, 20000)});
    for (const Edit& edit : {space(), lineReturn(0), insert(1), join(1), erase(0, 0), erase(2, 2)})
        EXPECT_EQ(edit(field).pendingStrokes(), field.pendingStrokes());
}

TEST(IsolatedEdits, ChangeNothingWhereThereIsNothingToChange) {
    const InkField field = BoxRow{3}.field("abc");
    // This stroke belongs to neither field, so a location or range made from it matches no box.
    const InkItem elsewhere = support::stroke({{0, 0}, {9, 9}});
    for (const InkField& given : {field, InkField()}) {
        const InkField results[] = {
            inputMethod().defaultInsertGesture(given, InkLocation(elsewhere), true),
            inputMethod().defaultJoinGesture(given, InkLocation(elsewhere), 0),
            inputMethod().defaultEraseGesture(given, elsewhere, true),
        };
        for (const InkField& result : results)
            EXPECT_EQ(result.topLevelSegment(), given.topLevelSegment());
    }
    EXPECT_TRUE(inputMethod().defaultSpaceGesture(InkField()).isEmpty());
    EXPECT_TRUE(inputMethod().defaultReturnGesture(InkField(), InkLocation()).isEmpty());
}

}  // namespace
