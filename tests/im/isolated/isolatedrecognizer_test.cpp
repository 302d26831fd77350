/*
 * Tests how readings from the engine are merged into a row of boxes that already has text. Each
 * case grafts some readings into one field and merges it into the same given field, then compares
 * the label. The remaining checks make sure that a merge changes neither ink, pending strokes,
 * tags nor layout.
 */
#include "im/isolated/isolatedrecognizer.h"

#include <gtest/gtest.h>

#include "support/boxes.h"

namespace {

using kx::Candidate;
using kx::InkField;
using kx::InkRange;
using kx::InkTag;
using support::BoxRow;

InkRange boxInk(const InkField& field, int index) {
    return field.segments(Candidate::Char)[index].inkRange();
}

/// What the engine makes of some ink.
InkField reading(const InkRange& ink, const char* label) {
    kx::Segment character = kx::Segment::fromLabel(label);
    character.setInkRange(ink);
    return InkField::fromSegment(character);
}

TEST(IsolatedRecognizer, MergesBoxByBox) {
    const BoxRow row{4};
    InkField given = row.field("abc ");
    given.setPendingStrokes({row.stroke(3, 20000)});
    // Box 0 is frozen, so the reading "w" for it is ignored and a stays.
    given.setTag(InkTag(InkTag::Frozen, boxInk(given, 0)));
    const InkRange b = boxInk(given, 1), c = boxInk(given, 2), last = boxInk(given, 3);
    const InkRange bInk = b.filtered(kx::InkItem::Stroke);

    const struct {
        nivu::List<InkField> found;
        // The reading "m" covers two boxes and is dropped, while "z" in the same result is taken.
        // Of two readings for the same ink the first wins. Readings that split the ink of one box
        // are both kept, so "(" and "o" replace b and the text grows to five characters.
        const char* merged;
    } cases[] = {
        {{}, "abc "},
        {{reading(boxInk(given, 0), "w"), reading(b, "x"), reading(c, "y")}, "axy "},
        {{reading(c, "y")}, "aby "},
        {{reading(b.united(c), "m"), reading(last, "z")}, "abcz"},
        {{reading(b, "x"), reading(b, "y")}, "axc "},
        {{reading(b.substracted(bInk), "("), reading(bInk, "o"), reading(c, "y")}, "a(oy "},
    };
    // Built without engine objects, as merge() gets all it works on as arguments.
    const kx::IsolatedRecognizer recognizer("", nullptr, nullptr);
    for (const auto& each : cases) {
        const InkField merged =
            recognizer.merge(given, InkField::grafted(each.found, Candidate::Word));
        EXPECT_EQ(merged.selectedLabel(), each.merged);
        EXPECT_EQ(merged.topLevelSegment().inkRange(), given.topLevelSegment().inkRange());
        EXPECT_EQ(merged.pendingStrokes(), given.pendingStrokes());
        EXPECT_EQ(merged.tags(), given.tags());
        EXPECT_EQ(merged.inkLayout(), given.inkLayout());
    }
}

}  // namespace
