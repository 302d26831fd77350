/*
 * Pins down the text that items, ranges, candidates, segments, layouts and fields give when
 * streamed, and what the debugger helper db makes of it. Most tests build a value, stream it
 * through textOf and compare the whole string, so a change of wording or of a limit for shortening
 * shows up here. The outer dumps are built from the inner ones: a segment shows its candidate and
 * then its ink range, and a field puts its lines, tags, pending strokes and layout behind its top
 * segment.
 */
#include "ink/inkdump.h"

#include <gtest/gtest.h>

#include <sstream>

#include "core/rect.h"
#include "ink/field/inkfield.h"
#include "ink/shapedata.h"
#include "support/inkbuilders.h"

using kx::Candidate;
using kx::InkItem;
using kx::InkLayout;
using kx::InkRange;
using kx::IntegerRange;
using kx::ItemRange;
using kx::Segment;
using nivu::Rect;
using nivu::TimeStamp;
using support::straightStroke;

namespace {

template <class T>
std::string textOf(const T& value) {
    std::ostringstream stream;
    stream << value;
    return stream.str();
}

// Leaves one point out between neighbours, so that the intervals stay apart: a count of 3 gives
// [0-0], [2-2] and [4-4].
nivu::List<IntegerRange> everyOther(int count) {
    nivu::List<IntegerRange> intervals;
    for (int i = 0; i < count; ++i)
        intervals.append(IntegerRange(2 * i, 2 * i));
    return intervals;
}

// The two points span a box at (10.75, 20.25), 100 wide and 50 high, with its middle at (60.75,
// 45.25). The fractions show that the dump cuts them off: box(10,20 100x50) and cst(60,45).
InkItem itemOf(InkItem::Type type) {
    InkItem item = support::stroke({{10.75f, 70.25f}, {110.75f, 20.25f}});
    item.setType(type);
    return item;
}

Segment shape(const char* engineLabel) {
    const auto data = std::make_shared<kx::ShapeData>();
    data->setShapeFromLabel(engineLabel);
    Candidate candidate;
    candidate.setType(Candidate::Shape);
    candidate.setTypeParams(data);
    Segment segment;
    segment.append(candidate);
    // Appending alone is not relied on to select the shape; the dumps read the selected candidate.
    segment.selectLastCandidate();
    return segment;
}

}  // namespace

TEST(InkDump, NamesTheKindOfEachItem) {
    const std::pair<InkItem, const char*> cases[] = {
        {itemOf(InkItem::Stroke), "ink(2 pts)"},
        {itemOf(InkItem::StringHolder), "str(2 chars)"},
        {itemOf(InkItem::CharBox), "box(10,20 100x50, 2 pts)"},
        {itemOf(InkItem::GuideBox), "gid(10,20 100x50, 2 pts)"},
        {InkItem::createFlowMarker(7), "flow(7)"},
        {itemOf(InkItem::Dot), "dot(1 pt)"},
        {itemOf(InkItem::Line), "line(2 pts)"},
        {itemOf(InkItem::Arc), "arc(2 pts)"},
        {itemOf(InkItem::Constraint), "cst(60,45)"},
        {InkItem(), "empty"},
    };
    for (const auto& [item, text] : cases)
        EXPECT_EQ(textOf(item), text);
}

TEST(InkDump, TellsWhichPointsAreSelected) {
    const InkItem ink = straightStroke(40);
    // A single interval over the whole stroke is left unsaid. Five intervals are still listed in
    // full, but of seven only the first and last are, with #5 for those between.
    const std::pair<nivu::List<IntegerRange>, const char*> cases[] = {
        {{{0, 39}}, "ink(40 pts)"},
        {{{0, 39}, {39, 39}}, "ink(40 pts:[0-39],[39-39])"},
        {{{0, 9}, {20, 39}}, "ink(40 pts:[0-9],[20-39])"},
        {everyOther(5), "ink(40 pts:[0-0],[2-2],[4-4],[6-6],[8-8])"},
        {everyOther(7), "ink(40 pts:[0-0],#5,[12-12])"},
        {{}, "empty"},
    };
    for (const auto& [intervals, text] : cases)
        EXPECT_EQ(textOf(ItemRange(ink, intervals)), text);

    kx::InkLocation location(ink);
    EXPECT_EQ(textOf(location), "before item ink(40 pts)");
    location.setInsideStrokeAtPoint(3);
    EXPECT_EQ(textOf(location), "at point #3 of item ink(40 pts)");
    location.setAtEndOfStroke();
    EXPECT_EQ(textOf(location), "after item ink(40 pts)");
}

TEST(InkDump, ShortensLongRanges) {
    const char* texts[] = {
        "empty ink range",
        "1 item:ink(1 pts)",
        "2 items:ink(1 pts),ink(2 pts)",
        "3 items:ink(1 pts),ink(2 pts),ink(3 pts)",
        "4 items:ink(1 pts),ink(2 pts),ink(3 pts),ink(4 pts)",
        "5 items:ink(1 pts),ink(2 pts),ink(3 pts),ink(4 pts),ink(5 pts)",
        "6 items:ink(1 pts),...,ink(3 pts),ink(4 pts),ink(5 pts),ink(6 pts)",
    };
    InkRange range;
    // The text is compared before the next stroke is added, so the first round sees an empty
    // range. Each stroke has one point more and a later time than the one before, which keeps it
    // last. From six items on, the first and the last four remain, so ink(2 pts) is the one
    // hidden.
    for (const char* text : texts) {
        EXPECT_EQ(textOf(range), text);
        const int next = range.rangeCount() + 1;
        range.append(ItemRange(straightStroke(next, 1000 * next)));
    }
}

TEST(InkDump, ShowsLabelsAndShapes) {
    Candidate letter;
    letter.setLabel("a\nb");
    EXPECT_EQ(textOf(letter), "\"a\u00B6b\"");
    // The star behind the label stands for this flag.
    letter.setFlags(Candidate::NoSeamlessGraft);
    EXPECT_EQ(textOf(letter), "\"a\u00B6b\"*");
    EXPECT_EQ(textOf(Candidate()), "\"\"");
    EXPECT_EQ(textOf(shape("arc of circle").selectedCandidate()), "shapes(\"arcOfCircle\")");

    Candidate drawing;
    drawing.setType(Candidate::Sentence);
    drawing.append(shape("line"));
    drawing.append(shape("dot"));
    drawing.setLabel("x");
    // Shapes nested in a sentence are gathered into one list behind its own label.
    EXPECT_EQ(textOf(drawing), "\"x\"+shapes(\"line\", \"dot\")");

    support::Pen pen;
    EXPECT_EQ(textOf(pen.character("a")), "\"a\" with 1 item:ink(5 pts)");
}

TEST(InkDump, ListsWhatTheLayoutAsksFor) {
    InkLayout layout;
    layout.setMidlineShift(3);
    EXPECT_EQ(textOf(layout), "");
    // The bit 0x8 has no name in the dump, but it is enough to make the layout appear, whereas the
    // midline shift alone is not.
    layout.setModifiers(0x8);
    EXPECT_EQ(textOf(layout), " layout()");
    layout.setModifiers(0x3FF);
    layout.setGuidelines(100);
    layout.setDefaultDirection(InkLayout::RtoL);
    EXPECT_EQ(textOf(layout),
              " layout(Guidelines,NoSnap,ForceReco,Iso,Calc,Sketch,NoTLE,EDTL,NoOversize,"
              "NoAddChar,RtoL)");
}

TEST(InkDump, ShowsTheLinesTagsAndPendingStrokesOfAField) {
    support::Pen pen;
    Candidate sentence;
    sentence.setType(Candidate::Sentence);
    sentence.append(pen.word("ab"));
    pen.baseline = 104;
    sentence.append(pen.word("c"));
    sentence.append(pen.word("\n"));
    Segment unknown = pen.word("d");
    unknown.setBaseline(Segment::baselineUndefined);
    unknown.setMidlineShift(Segment::midlineShiftUndefined);
    sentence.append(unknown);

    kx::InkField field;
    field.setTopLevelSegment(Segment::fromCandidate(sentence));
    const std::string tree = textOf(field.topLevelSegment());
    // The star marks a first line whose words disagree: "c" was written at 104 after the pen had
    // moved from the baseline of "ab". A question mark stands for the undefined values of "d", the
    // one word on the second line.
    EXPECT_EQ(textOf(field), tree + " lines(104*,?) midlines(10,?)");

    const InkRange all = field.topLevelSegment().inkRange();
    field.setTag(kx::InkTag(kx::InkTag::Active, all));
    field.setTag(kx::InkTag(kx::InkTag::OutOfContext, all.rangeAt(0)));
    field.setPendingStrokes({pen.stroke(), pen.stroke()});
    EXPECT_EQ(textOf(field),
              tree + " lines(104*,?) midlines(10,?) tags(Active,outofcontext) pending(2)");

    InkLayout layout;
    layout.setModifiers(InkLayout::Sketch);
    // Starting from a new field drops the tags and pending strokes set above.
    field = kx::InkField();
    field.setInkLayout(layout);
    EXPECT_EQ(textOf(field), "\"\" with empty ink range layout(Sketch)");
    Segment calculation;
    // A segment without words still shows its own baseline, and 120.9 is cut to 120, not rounded.
    calculation.setBaseline(120.9f);
    field.setTopLevelSegment(calculation);
    layout.setModifiers(InkLayout::Calc);
    field.setInkLayout(layout);
    EXPECT_EQ(textOf(field), "\"\" with empty ink range lines(120) layout(Calc)");
}

TEST(InkDump, DebuggerTextFitsItsBuffer) {
    EXPECT_STREQ(kx::db(nivu::Point(3, 4)), "(3,4) ");
    EXPECT_STREQ(kx::db(Rect(1, 2, 3, 4)), "(1,2 3x4) ");
    // The run of four blanks shrinks to one in the printed label, while the ink still counts all 6
    // characters.
    EXPECT_STREQ(kx::db(Segment::fromLabel("a    b", Candidate::Word)),
                 "\"a b\" with 1 item:str(6 chars) ");
    const nivu::String longLabel = nivu::String("\u00E9").repeated(2000);
    const std::string text = kx::db(Segment::fromLabel(longLabel, Candidate::Word));
    // The label takes 4000 bytes in UTF-8, so the text is cut after 1023: the opening quote and
    // 1022 bytes, which are 511 whole two-byte letters.
    EXPECT_EQ(text, "\"" + longLabel.string().substr(0, 1022));
}
