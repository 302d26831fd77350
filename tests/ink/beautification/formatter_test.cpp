/*
 * Checks where typesetting puts the symbols of a calculation and the characters of a text, and
 * what else of the field survives it. Calculation builds the trees with a stroke for each
 * terminal, and glyphs() supplies shapes so simple that the expected boxes can be worked out by
 * hand. The layout is reached through the Formatter or by passing its callbacks to beautified()
 * with a CalculationData. Some tests feed typeset results back in, since a calculation that is
 * read again must not change its size or wander.
 */
#include "ink/beautification/formatter.h"

#include <gtest/gtest.h>

#include <set>

#include "ink/beautification/calculationlayout.h"
#include "ink/inkdump.h"
#include "support/inkbuilders.h"

using kx::Candidate;
using kx::Formatter;
using kx::InkField;
using kx::InkItem;
using kx::InkTag;
using kx::Segment;
using nivu::Rect;

namespace {

/// A calculation as the equation parser gives it, with a stroke for every terminal.
class Calculation {
public:
    Segment terminal(const char* label) {
        Candidate candidate;
        candidate.setLabel(label);
        candidate.setType(Candidate::Terminal);
        Segment segment;
        segment.append(kx::InkRange(pen.stroke()));
        segment.append(candidate);
        segment.selectLastCandidate();
        return segment;
    }
    // The layout of handwriting starts from these values: a midline shift of 10 gives unit 10, on
    // baseline 100. Lists in braces are evaluated from left to right, so terminal() calls inside
    // one draw their strokes in the order of the symbols.
    Segment node(Candidate::Type type, const nivu::List<Segment>& parts) {
        Candidate candidate;
        candidate.setType(type);
        candidate.setSegments(parts);
        Segment segment = Segment::fromCandidate(candidate);
        segment.setBaseline(100);
        segment.setMidlineShift(10);
        return segment;
    }

private:
    support::Pen pen;
};

/// Every glyph is one unit wide and stands one unit above the baseline.
nivu::List<Rect> glyphs(int count) {
    // With unit 10 and baseline 100 the top at -1 lands at 100 - 10 = 90, hence the box {x, 90,
    // 10, 10} of an ordinary symbol.
    return std::vector<Rect>(static_cast<size_t>(count), Rect(0, -1, 1, 1));
}

// Large enough that fitting neither scales nor moves the layouts tested here.
const Rect wideFrame(-1000, -1000, 3000, 3000);

nivu::List<Rect> boxesOf(const InkField& field) {
    nivu::List<Rect> boxes;
    for (const Segment& terminal : field.segments(Candidate::Terminal))
        boxes.append(terminal.inkRange().boundingRect());
    return boxes;
}

void expectBoxes(const InkField& field, const nivu::List<Rect>& expected, const char* what) {
    const nivu::List<Rect> boxes = boxesOf(field);
    // A mismatch leaves this helper, so the loop can index both lists; the caller goes on with its
    // next case.
    ASSERT_EQ(boxes.size(), expected.size()) << what;
    for (int i = 0; i < boxes.size(); ++i) {
        EXPECT_NEAR(boxes[i].getX(), expected[i].getX(), 0.01) << what << " x of " << i;
        EXPECT_NEAR(boxes[i].getY(), expected[i].getY(), 0.01) << what << " y of " << i;
        EXPECT_NEAR(boxes[i].getWidth(), expected[i].getWidth(), 0.01) << what << " w of " << i;
        EXPECT_NEAR(boxes[i].getHeight(), expected[i].getHeight(), 0.01) << what << " h of " << i;
    }
}

}  // namespace

// Unit 10, spacing unit 2, baseline 100; the handwriting begins at x = 0.
TEST(CalculationLayout, PlacesTheSymbolsOfEveryKindOfNode) {
    Calculation c;
    // In the fraction the bar reaches 4 beyond its 10 wide parts on both sides, so it is 18 wide
    // and the parts begin at 4, each 3.333 away from the bar's box. In the fence a gap of 2 puts x
    // at 12, and another after its end at 22 puts the closing bracket at 24; brackets go 2 beyond
    // the content above and below, from 88 to 102. S and the integral sign are 14 high instead of
    // 10.
    const struct {
        const char* what;
        Segment root;
        // One box for each terminal in tree order, as if the handwriting began at x = 0. In x+12
        // the plus has gaps of 4: 10 + 4 = 14 and 24 + 4 = 28. The 12 is one terminal and takes
        // one glyph.
        nivu::List<Rect> boxes;
    } cases[] = {
        {"x+12",
         c.node(Candidate::HorizontalPair, {c.terminal("x"), c.terminal("+"), c.terminal("12")}),
         {{0, 90, 10, 10}, {14, 90, 10, 10}, {28, 90, 10, 10}}},
        {"x^2",
         c.node(Candidate::Superscript, {c.terminal("x"), c.terminal("2")}),
         {{0, 90, 10, 10}, {11, 87.5, 5, 5}}},
        {"x_2",
         c.node(Candidate::Subscript, {c.terminal("x"), c.terminal("2")}),
         {{0, 90, 10, 10}, {11, 100, 5, 5}}},
        {"x_1^2",
         c.node(Candidate::SubSuperscript, {c.terminal("x"), c.terminal("1"), c.terminal("2")}),
         {{0, 90, 10, 10}, {11, 100, 5, 5}, {11, 87.5, 5, 5}}},
        {"integral",
         c.node(Candidate::SubSuperscript, {c.terminal("∫"), c.terminal("0"), c.terminal("1")}),
         {{2.8f, 86, 14, 14}, {13.133f, 95, 5, 5}, {17.8f, 86, 5, 5}}},
        {"root index",
         c.node(Candidate::Presuperscript, {c.terminal("x"), c.terminal("3")}),
         {{7, 90, 10, 10}, {0, 90, 5, 5}}},
        {"limit",
         c.node(Candidate::Underscript, {c.terminal("lim"), c.terminal("x")}),
         {{4, 90, 10, 10}, {5.667f, 101.25f, 6.667f, 6.667f}}},
        {"vector",
         c.node(Candidate::Overscript, {c.terminal("x"), c.terminal("→")}),
         {{4, 90, 10, 10}, {5.333f, 82.083f, 10, 6.667f}}},
        {"hat",
         c.node(Candidate::Overscript, {c.terminal("x"), c.terminal("∧")}),
         {{4, 90, 10, 10}, {5, 83.75f, 10, 5}}},
        {"upper limit",
         c.node(Candidate::Overscript, {c.terminal("S"), c.terminal("9")}),
         {{4, 86, 14, 14}, {8.5f, 79.25f, 5, 5}}},
        {"combinations",
         c.node(Candidate::Presuperscript, {c.terminal("C"), c.terminal("3")}),
         {{5.5f, 90, 10, 10}, {0, 90, 5, 5}}},
        {"half a fraction, and what follows it",
         c.node(Candidate::HorizontalPair,
                {c.node(Candidate::BarOverscript, {c.terminal("1"), c.terminal("-")}),
                 c.terminal("y")}),
         {{4, 66.667f, 10, 10}, {0, 80, 18, 10}, {20, 90, 10, 10}}},
        {"sum",
         c.node(Candidate::UnderOverscript, {c.terminal("S"), c.terminal("0"), c.terminal("9")}),
         {{4, 86, 14, 14}, {8.5f, 101.75f, 5, 5}, {8.5f, 79.25f, 5, 5}}},
        {"fraction",
         c.node(Candidate::Fraction, {c.terminal("1"), c.terminal("-"), c.terminal("2")}),
         {{4, 76.667f, 10, 10}, {0, 90, 18, 10}, {4, 103.333f, 10, 10}}},
        {"root",
         c.node(Candidate::Sqrt, {c.terminal("√"), c.terminal("x")}),
         {{0, 84, 25, 20}, {9, 90, 10, 10}}},
        {"fence",
         c.node(Candidate::Fence, {c.terminal("("), c.terminal("x"), c.terminal(")")}),
         {{0, 88, 10, 14}, {12, 90, 10, 10}, {24, 88, 10, 14}}},
    };
    for (const auto& test : cases) {
        const InkField field = InkField::fromSegment(test.root);
        const int count = field.segments(Candidate::Terminal).size();
        const InkField typeset =
            Formatter::fontifyCalculationField(field, glyphs(count), wideFrame);
        // The layout begins where the handwriting does.
        const float left = field.topLevelSegment().inkRange().boundingRect().getX();
        nivu::List<Rect> expected;
        for (Rect box : test.boxes) {
            box.translate(left, 0);
            expected.append(box);
        }
        expectBoxes(typeset, expected, test.what);
        EXPECT_EQ(typeset.selectedLabel(), field.selectedLabel()) << test.what;
    }
}

// Both callbacks have to take one rectangle per terminal: three for the fraction, one each for the
// index and the root sign and two for the brackets make 7. If one took more or fewer, later
// symbols would get the glyphs of others.
TEST(CalculationLayout, MeasuringTakesTheSameRectanglesAsTypesetting) {
    Calculation c;
    const Segment fraction =
        c.node(Candidate::Fraction, {c.terminal("1"), c.terminal("-"), c.terminal("2")});
    const Segment script = c.node(Candidate::Presuperscript, {fraction, c.terminal("3")});
    const Segment root = c.node(Candidate::Sqrt, {c.terminal("√"), script});
    const Segment node = c.node(Candidate::Fence, {c.terminal("("), root, c.terminal(")")});
    for (kx::BeautifyFunc callback : {kx::boundCalculationFunc, kx::fontifyCalculationFunc}) {
        // Fresh data for each callback, because rectIndex runs on during the walk.
        kx::CalculationData data;
        data.transform = nivu::Transform(10, 10, 0, 100);
        data.rects = glyphs(7);
        node.beautified(0, callback, &data);
        EXPECT_EQ(data.rectIndex, 7);
        EXPECT_EQ(data.forcedWidth, 0);
        EXPECT_EQ(data.forcedTop, 0);
    }
}

// 60 levels with one terminal each and the x at the core need 61 glyphs. A layout that went
// through the inner part twice at every level would make 2^60 visits and not come to an end; no
// time is measured.
TEST(CalculationLayout, DeepNestingStaysQuick) {
    Calculation c;
    Segment node = c.terminal("x");
    for (int i = 0; i < 60; ++i)
        node = c.node(i % 2 ? Candidate::Presuperscript : Candidate::Superscript,
                      {c.terminal("2"), node});
    const InkField field = InkField::fromSegment(node);
    EXPECT_FALSE(
        Formatter::fontifyCalculationField(field, glyphs(61), wideFrame).selectedLabel().isEmpty());
}

// One glyph has to do for three symbols, with a fraction without parts among them. The label
// survives whole, and x, which gets the glyph, has its full width of 10.
TEST(CalculationLayout, MissingRectanglesAndPartsTakeNoRoom) {
    Calculation c;
    const InkField field = InkField::fromSegment(c.node(
        Candidate::HorizontalPair,
        {c.terminal("x"), c.node(Candidate::Fraction, {}), c.terminal("y"), c.terminal("z")}));
    const InkField typeset = Formatter::fontifyCalculationField(field, glyphs(1), wideFrame);
    EXPECT_EQ(typeset.selectedLabel(), "xyz");
    EXPECT_EQ(boxesOf(typeset)[0].getWidth(), 10);
}

// Brackets around nothing are 4 high, the 2 they go beyond their content above and below. The root
// sign shrinks by the 10 by 10 of the missing symbol, from 25 by 20 to 15 by 10. The gap of 1 in
// front of a script remains, hence 501.
TEST(CalculationLayout, StaysInPlaceAroundWhatIsMissing) {
    Calculation c;
    const Segment nothing = c.node(Candidate::HorizontalPair, {});
    const Segment unnamed = Segment::fromLabel("", Candidate::Terminal);
    const struct {
        const char* what;
        Segment node;
        nivu::List<Rect> boxes;  // of what is not missing
    } cases[] = {
        {"empty fence",
         c.node(Candidate::Fence, {c.terminal("("), nothing, c.terminal(")")}),
         {{500, 98, 10, 4}, {512, 98, 10, 4}}},
        {"root without a radicand",
         c.node(Candidate::Sqrt, {c.terminal("√")}),
         {{500, 94, 15, 10}}},
        {"power of nothing",
         c.node(Candidate::Superscript, {nothing, c.terminal("2")}),
         {{501, 97.5f, 5, 5}}},
        {"index of an unnamed symbol",
         c.node(Candidate::Subscript, {unnamed, c.terminal("2")}),
         {{501, 100, 5, 5}}},
    };
    for (const auto& test : cases) {
        kx::CalculationData data;
        // Scale 10 on both axes, start at x = 500 and baseline at 100; without the Formatter the
        // test has to set these itself.
        data.transform = nivu::Transform(10, 10, 500, 100);
        data.rects = glyphs(3);
        const Segment typeset = test.node.beautified(0, kx::fontifyCalculationFunc, &data);
        nivu::List<Rect> boxes;
        for (const Segment& terminal : typeset.segmentsOfType(Candidate::Terminal))
            if (!terminal.isEmpty())
                boxes.append(terminal.inkRange().boundingRect());
        EXPECT_EQ(boxes, test.boxes) << test.what;
    }
}

TEST(Formatter, FitsACalculationIntoItsFrame) {
    Calculation c;
    const InkField field = InkField::fromSegment(
        c.node(Candidate::HorizontalPair, {c.terminal("x"), c.terminal("y")}));
    const float x0 = field.topLevelSegment().inkRange().boundingRect().getX();
    // Unscaled it covers 22 by 10 at (x0, 90).
    const struct {
        // The first frame holds the layout, which stays. The second is 11 wide, half of 22, so the
        // unit drops to 5. The third ends at x0 - 20, so the layout moves left to x0 - 20 - 22 =
        // x0 - 42, and down until its top is at 200 and its baseline at 210. The fourth ends at y
        // = 50, which becomes the baseline.
        Rect frame;
        float unit, pen, baseline;
    } cases[] = {
        {{x0 - 10, 50, 100, 100}, 10, x0, 100},
        {{x0 + 5, 50, 11, 100}, 5, x0 + 5, 100},
        {{x0 - 50, 200, 30, 100}, 10, x0 - 42, 210},
        {{x0 - 10, 0, 100, 50}, 10, x0, 50},
    };
    for (const auto& test : cases) {
        const nivu::Transform fit =
            Formatter::getCalculationFitTransform(field, glyphs(2), test.frame);
        EXPECT_NEAR(fit.getXScale(), test.unit, 0.01) << test.frame;
        EXPECT_NEAR(fit.getXTranslation(), test.pen, 0.01) << test.frame;
        EXPECT_NEAR(fit.getYTranslation(), test.baseline, 0.01) << test.frame;
    }
}

TEST(Formatter, TypesetDigitsKeepTheirSizeAndPlace) {
    Calculation c;
    InkField field = InkField::fromSegment(
        c.node(Candidate::HorizontalPair,
               {c.node(Candidate::Superscript, {c.terminal("2"), c.terminal("3")}), c.terminal("+"),
                c.terminal("4"), c.terminal("+"), c.terminal("5")}));
    // Assigns the result to field as well, so from here on it holds the typeset calculation.
    const nivu::List<Rect> boxes =
        boxesOf(field = Formatter::fontifyCalculationField(field, glyphs(6), wideFrame));
    // Gives the typeset calculation other line estimates, as a new reading might: a shift of 7
    // with baseline 101.4, or 20 with 104. The typeset ink has to outweigh them, or the digits
    // would change size with each reading.
    const auto estimated = [](const InkField& typeset, float midlineShift) {
        Segment calculation = typeset.topLevelSegment();
        calculation.setMidlineShift(midlineShift);
        calculation.setBaseline(100 + midlineShift / 5);
        return InkField::fromSegment(calculation);
    };
    for (const float midlineShift : {7.0f, 20.0f})
        expectBoxes(Formatter::fontifyCalculationField(estimated(field, midlineShift), glyphs(6),
                                                       wideFrame),
                    boxes, "read again");

    nivu::List<Segment> symbols = field.segments(Candidate::Terminal);
    // Without its base the 3 comes first on the line, but its old box is still 5 high. A unit
    // taken from that box would halve the symbols, and all five have to come out 10 high.
    symbols.remove(0);
    const InkField rest = InkField::fromSegment(c.node(Candidate::HorizontalPair, symbols));
    for (const Rect& box : boxesOf(Formatter::fontifyCalculationField(rest, glyphs(5), wideFrame)))
        EXPECT_NEAR(box.getHeight(), 10, 0.01) << "beside what was an exponent";
}

// 3+4√9 is typeset once; each case then rewrites some symbols by hand or puts results without ink
// in front. What is still typeset fixes size and place for the five symbols, even if the root sign
// alone is left, so results have to go to the left of them.
TEST(Formatter, WhatIsTypesetStaysAroundWhatIsNew) {
    Calculation c;
    const nivu::List<Segment> typeset =
        Formatter::fontifyCalculationField(
            InkField::fromSegment(
                c.node(Candidate::HorizontalPair,
                       {c.terminal("3"), c.terminal("+"), c.terminal("4"),
                        c.node(Candidate::Sqrt, {c.terminal("√"), c.terminal("9")})})),
            glyphs(5), wideFrame)
            .segments(Candidate::Terminal);
    const struct {
        const char* what;
        // Indices into typeset, where 0 to 4 are 3, +, 4, the root sign and 9.
        std::set<int> rewritten;
        int resultsInFront = 0;
    } cases[] = {{"a result in front", {}, 2},
                 {"its first digit by hand", {0}},
                 {"every digit by hand, and a result in front", {0, 2, 4}, 1},
                 {"all but the root by hand", {0, 1, 2, 4}}};
    for (const auto& test : cases) {
        const auto symbol = [&](int i) {
            return test.rewritten.contains(i)
                       ? c.terminal(typeset[i].selectedCandidate().label().c_str())
                       : typeset[i];
        };
        nivu::List<Segment> parts;
        for (int i = 0; i < test.resultsInFront; ++i)
            parts.append(Segment::fromLabel("8", Candidate::Terminal));
        parts.extend(
            {symbol(0), symbol(1), symbol(2), c.node(Candidate::Sqrt, {symbol(3), symbol(4)})});
        Segment calculation = c.node(Candidate::HorizontalPair, parts);
        // Differs from the 10 and 100 of the first layout, so a layout that followed these
        // estimates would miss the old boxes.
        calculation.setMidlineShift(7);
        calculation.setBaseline(103);
        const nivu::List<Rect> boxes = boxesOf(Formatter::fontifyCalculationField(
            InkField::fromSegment(calculation), glyphs(5 + test.resultsInFront), wideFrame));
        for (int i = 0; i < typeset.size(); ++i) {
            const Rect box = boxes[i + test.resultsInFront];
            const Rect before = typeset[i].inkRange().boundingRect();
            EXPECT_NEAR(box.getX(), before.getX(), 0.01) << test.what << ", x of " << i;
            EXPECT_NEAR(box.getBottom(), before.getBottom(), 0.01) << test.what << ", y of " << i;
            EXPECT_NEAR(box.getHeight(), before.getHeight(), 0.01) << test.what << ", h of " << i;
        }
    }
}

// The terminal without ink between x and y must not upset the match of old to new ink by which the
// Active tag moves on to the box of y.
TEST(Formatter, CalculationsKeepTheirTagsAndWaitingStrokes) {
    Calculation c;
    InkField field = InkField::fromSegment(
        c.node(Candidate::HorizontalPair,
               {c.terminal("x"), Segment::fromLabel("", Candidate::Terminal), c.terminal("y")}));
    field.setTag(InkTag(InkTag::Active, field.segments(Candidate::Terminal).last().inkRange()));
    field.setPendingStrokes({support::straightStroke(3, 90000)});
    const InkField typeset = Formatter::fontifyCalculationField(field, glyphs(3), wideFrame);
    EXPECT_EQ(typeset.tagRange(InkTag::Active),
              typeset.segments(Candidate::Terminal).last().inkRange());
    EXPECT_TRUE(typeset.tagRange(InkTag::Error).isEmpty());
    // Frozen covers the whole calculation although the test has set no such tag.
    EXPECT_EQ(typeset.tagRange(InkTag::Frozen), typeset.topLevelSegment().inkRange());
    EXPECT_EQ(typeset.pendingStrokes(), field.pendingStrokes());
}

TEST(Formatter, TypesetsTheCharactersOfARange) {
    InkField field = support::field("abc de");
    field.setPendingStrokes({support::straightStroke(3, 90000)});
    field.setTag(InkTag(InkTag::Frozen, field.segments()[0].inkRange()));
    const nivu::List<Segment> characters = field.segments(Candidate::Char);
    const kx::InkRange range = characters[0].inkRange().united(characters[1].inkRange());

    // Two characters are in the range, so the third entry of each list is left over and the c
    // keeps its ink.
    const InkField typeset =
        Formatter::fontifyRange(field, range, {{0, 10, 20, 30}, {20, 10, 25, 30}, {50, 0, 1, 1}},
                                {40, 41, 42}, {15, 16, 17});
    const nivu::List<Segment> now = typeset.segments(Candidate::Char);
    EXPECT_EQ(now[0].inkRange().boundingRect(), Rect(0, 10, 20, 30));
    EXPECT_EQ(now[1].inkRange().boundingRect(), Rect(20, 10, 25, 30));
    EXPECT_EQ(now[1].baseline(), 41);
    EXPECT_EQ(now[1].midlineShift(), 16);
    EXPECT_EQ(now[2].inkRange(), characters[2].inkRange());
    EXPECT_EQ(typeset.selectedLabel(), "abc de");
    EXPECT_EQ(typeset.pendingStrokes(), field.pendingStrokes());
    // The frozen word has new ink, and its tag has to cover that instead of the old strokes.
    EXPECT_EQ(typeset.tagRange(InkTag::Frozen), typeset.segments()[0].inkRange());

    // One rectangle and no midline shift are too few for two characters, so the text comes back
    // unchanged rather than half typeset.
    EXPECT_EQ(Formatter::fontifyRange(field, range, {{0, 10, 20, 30}}, {40}, {}).topLevelSegment(),
              field.topLevelSegment());
}
