/*
 * Tests how the isolated oracle assigns pending strokes to boxes before recognition. Oracle opens
 * the protected steps and runs them on a given field without a worker; the result is then read as
 * text, as stroke counts and as remaining pending strokes. The last two tests call the search for
 * the closest box directly, with strokes in, around and between boxes.
 */
#include "im/isolated/isolatedoracle.h"

#include <gtest/gtest.h>

#include "support/boxes.h"
#include "support/inkbuilders.h"

namespace {

using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::InkTag;
using support::BoxRow;

// The base is constructed before any member could be, so the configuration it points to is a
// static object, which also outlives each oracle.
class Oracle : public kx::IsolatedOracle {
public:
    Oracle() : IsolatedOracle(settings(), nullptr) {}

    // Each call starts from a new context, so one oracle can serve many fields. The pending lines
    // are updated before the strokes are placed. A strokeCount of -1 takes all pending strokes,
    // and 0 takes none.
    InkField toRecognize(const InkField& field, int strokeCount) {
        context = std::make_unique<kx::EditContext>(field, kx::InkLayout::LtoR);
        updatePendingStrokeLines();
        updateFieldForRecognition(strokeCount);
        return context->gestureField;
    }

    using IsolatedOracle::closestBoxIndex;

private:
    static const kx::InputMethodConfig* settings() {
        static const kx::InputMethodConfig defaults;
        return &defaults;
    }
};

/// The text in the boxes with "?" for what is to be recognised.
std::string textToRead(const InkField& field) {
    // Boxes that await recognition carry the replacement character as their label.
    std::string text;
    for (const nivu::Char& c : support::boxedText(field).characters())
        text += c == nivu::Char(nivu::Char::replacementChar) ? "?" : nivu::String(c).string();
    return text;
}

/// The number of strokes in each box.
std::string strokeCounts(const InkField& field) {
    // Gives one digit per box, which is readable only while a box has fewer than ten strokes.
    std::string counts;
    for (const kx::Segment& box : field.segments(Candidate::Char))
        counts += std::to_string(box.strokeCount());
    return counts;
}

// The time decides whether ink continues a letter. On "a___" a soon stroke in box 0 joins the old
// one, giving a count of 2, while a late one replaces it, giving 1. For strokes in boxes 2, 0 and
// 2 the visit to box 0 ends the letter in box 2, so the third stroke replaces the first and the
// counts are "1010". The skipped box 1 becomes a space.
TEST(IsolatedOracle, PutsStrokesIntoBoxes) {
    constexpr long long soon = 10500, late = 12000;
    struct Stroke {
        int box;
        long long time;
    };
    const struct {
        const char* text;
        std::vector<Stroke> strokes;
        int count;
        const char* read;
        const char* strokeCounts;
        // What the count leaves over: three strokes with a count of 1 leave 2 pending.
        int pendingCount = 0;
    } cases[] = {
        {"____", {{0, late}}, 1, "?___", "1000"},
        {"a___", {{0, soon}}, 1, "?___", "2000"},  // goes on with the letter
        {"a___", {{0, late}}, 1, "?___", "1000"},  // replaces it
        {"ab__", {{0, soon}}, 1, "?b__", "1100"},  // as it is not the newest
        {"a___", {{1, soon}, {1, soon + 9}}, 2, "a?__", "1200"},
        {"____", {{2, late}, {0, late}, {2, late}}, -1, "? ?_", "1010"},
        {"a_c_", {{3, soon}, {3, late}, {0, late}}, 1, "a c?", "1011", 2},
        {"a___", {{1, soon}}, 0, "a___", "1000", 1},
    };
    Oracle oracle;
    for (const bool rightToLeft : {false, true}) {
        const BoxRow row{4, rightToLeft};
        for (const auto& c : cases) {
            InkField field = row.field(c.text);
            nivu::List<InkItem> strokes;
            for (const Stroke& stroke : c.strokes)
                strokes.append(row.stroke(stroke.box, stroke.time));
            field.setPendingStrokes(strokes);
            const InkField result = oracle.toRecognize(field, c.count);
            EXPECT_EQ(textToRead(result), c.read) << c.text;
            EXPECT_EQ(strokeCounts(result), c.strokeCounts) << c.text << " " << c.read;
            EXPECT_EQ(result.pendingStrokes().size(), c.pendingCount) << c.text;
            EXPECT_TRUE(support::isInBoxes(result, row)) << c.text;
        }
    }
}

TEST(IsolatedOracle, FreezesTheSpacesThatItPutsIntoSkippedBoxes) {
    const BoxRow row{4};
    InkField field = row.field("a___");
    field.setPendingStrokes({row.stroke(3, 12000)});
    kx::InkLayout layout = field.inkLayout();
    // The extra modifier must be gone from the result, whose layout is compared with that of a
    // plain row.
    layout.setModifiers(layout.modifiers() | kx::InkLayout::ForceReco);
    field.setInkLayout(layout);

    const InkField result = Oracle().toRecognize(field, 1);
    const nivu::List<kx::Segment> boxes = result.segments(Candidate::Char);
    // The stroke goes into box 3, so boxes 1 and 2 are the skipped ones.
    EXPECT_EQ(result.tagRange(InkTag::Frozen), boxes[1].inkRange().united(boxes[2].inkRange()));
    EXPECT_EQ(result.inkLayout(), row.field("a").inkLayout());
}

TEST(IsolatedOracle, KeepsAStrokeThatReplacesACharacterWithoutABox) {
    InkField field = support::field("a");
    const InkItem stroke = support::stroke({{0, 90}, {9, 99}}, 20000);
    field.setPendingStrokes({stroke});
    const InkField result = Oracle().toRecognize(field, 1);
    EXPECT_EQ(textToRead(result), "?");
    // The old ink is gone and no guide box has been added.
    EXPECT_EQ(result.topLevelSegment().inkRange(), kx::InkRange(stroke));
}

TEST(IsolatedOracle, FindsTheBoxOfAStroke) {
    const struct {
        float x, y;
        // With three boxes the two indices add up to 2, as the same box is counted from the other
        // end; -1 means no box in either direction. A stroke centred at 282 still belongs to the
        // rightmost box, but at 290 it belongs to none.
        int fromLeft, fromRight;  ///< the index in boxes listed from the left, from the right
    } cases[] = {
        {40, 40, 0, 2},  {90, 40, 1, 1},  {-20, 40, 0, 2},  {290, 40, -1, -1},
        {40, -50, 0, 2}, {240, -5, 2, 0}, {140, 100, 1, 1}, {282, 40, 2, 0},
    };
    const Oracle oracle;
    for (const auto& c : cases) {
        const InkItem stroke = support::stroke({{c.x - 5, c.y}, {c.x + 5, c.y}});
        const auto boxes = [](bool rightToLeft) {
            return BoxRow{3, rightToLeft}.field("___").segments(Candidate::Char);
        };
        EXPECT_EQ(oracle.closestBoxIndex(boxes(false), stroke), c.fromLeft) << c.x;
        EXPECT_EQ(oracle.closestBoxIndex(boxes(true), stroke), c.fromRight) << c.x;
    }
    // Without boxes there is nothing to choose from, which also gives -1.
    EXPECT_EQ(oracle.closestBoxIndex({}, support::stroke({{0, 0}, {9, 9}})), -1);
}

TEST(IsolatedOracle, FindsTheBoxOfAStrokeBetweenTwoRows) {
    const struct {
        float x, y;
        // The lower row adds 3 to the index in the upper one. At x 140 the choice changes between
        // y 85, still box 1, and y 95, already box 4.
        int box;  ///< 0 to 2 above, 3 to 5 below
    } cases[] = {
        {140, 40, 1}, {140, 85, 1}, {140, 95, 4}, {140, 140, 4}, {190, 40, 2}, {190, 140, 5},
    };
    const InkField row = BoxRow{3}.field("___");
    nivu::Transform below;
    below.translate(0, 100);
    const InkField rows = row.grafted(row.mapped(below), Candidate::Word);
    for (const auto& c : cases) {
        const InkItem stroke = support::stroke({{c.x - 5, c.y}, {c.x + 5, c.y}});
        EXPECT_EQ(Oracle().closestBoxIndex(rows.segments(Candidate::Char), stroke), c.box)
            << c.x << " " << c.y;
    }
}

}  // namespace
