/*
 * Tests the shape recognizer with strokes given as lists of coordinates, which go into a field as
 * pending strokes and come back as shapes made of lines, arcs and dots. Most tests turn the result
 * into a short text with shapesOf() and compare that, and many also check that no ink was lost on
 * the way. Some replace engine functions with hooks that give exact or senseless answers. Where
 * these answers vary, they lie in static variables that have to be set before recognize() runs.
 */
#include "hwr/trvse/trvseshape.h"

#include <cmath>

#include "ink/inkdump.h"
#include "ink/shapedata.h"
#include "support/enginehook.h"
#include "support/inkbuilders.h"
#include "support/recognizertest.h"

using engineapi::Reference;
using kx::Candidate;
using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::InkTag;
using kx::Segment;
using support::Ellipse;

namespace {

using Sketch = std::vector<std::vector<float>>;

class ShapeRecognizer : public support::RecognizerTest {
protected:
    // EXPECT is used because the ASSERT macros cannot stand in a constructor. A failure here is
    // reported, but the body of the test still runs.
    ShapeRecognizer() : RecognizerTest(&kx::Engine::createShapeRecognizer) {
        recognizer->setCoordinateResolution(96);
        EXPECT_TRUE(recognizer->init());
        EXPECT_EQ(attach("shape")->users, 1);
    }

    // Gives access to the settings for dots and ellipses. As the cast is to a reference, a
    // recognizer of another type throws std::bad_cast instead of giving a null pointer.
    kx::TRVSEShape& shapeRecognizer() { return dynamic_cast<kx::TRVSEShape&>(*recognizer); }
};

/// Drawn and not yet recognised, as an input method hands it over.
InkField drawn(const Sketch& strokes) {
    InkField field;
    field.setPendingStrokes(support::strokes(support::Writer().sketch(strokes)));
    return field;
}

// The ink a result is expected to hold. It is put together from the items, as the strokes of a
// drawn field are pending and belong to no shape yet.
InkRange inkOf(const InkField& field) {
    nivu::List<InkRange> items;
    for (const InkItem& item : field.items())
        items.append(item);
    return InkRange::unionOf(items);
}

template <class Data>
const Data* dataOf(const Segment& segment) {
    // Null if the parameters are of another type, which is how the callers tell lines, arcs and
    // dots apart. The pointer owns nothing, so the field has to outlive it.
    return dynamic_cast<const Data*>(segment.selectedCandidate().typeParams().get());
}

/// The shapes with their primitives, as "polyline(line line>) mixed(dot)"; "<" and ">" are arrow
/// heads.
std::string shapesOf(const InkField& field) {
    std::string result;
    for (const Segment& shape : field.segments(Candidate::Shape)) {
        // A shape without such data is written as "?", and one without primitives keeps its empty
        // brackets. A segment for which the engine has no reading therefore gives "?()".
        const auto* data = dataOf<kx::ShapeData>(shape);
        result += result.empty() ? "" : " ";
        result += (data ? data->getShapeLabel() : nivu::String("?")).c_str();
        std::string primitives;
        for (const Segment& primitive : shape.selectedCandidate().segments()) {
            primitives += primitives.empty() ? "" : " ";
            if (const auto* line = dataOf<kx::LineData>(primitive))
                primitives += std::string(line->p1HasArrowHead() ? "<" : "") + "line" +
                              (line->p2HasArrowHead() ? ">" : "");
            else if (const auto* arc = dataOf<kx::ArcData>(primitive))
                primitives += std::string(arc->firstHasArrowHead() ? "<" : "") + "arc" +
                              (arc->lastHasArrowHead() ? ">" : "");
            else
                primitives += dataOf<kx::DotData>(primitive) ? "dot" : "?";
        }
        result += '(' + primitives + ')';
    }
    return result;
}

/// How far the primitive's ink strays from it.
float deviationOf(const Segment& primitive) {
    const auto* line = dataOf<kx::LineData>(primitive);
    // What is not a line is taken for an arc, so only these two may be passed in. The test that
    // uses this draws no dots.
    const nivu::Path ideal = line ? line->toPath(1) : dataOf<kx::ArcData>(primitive)->toPath(1);
    float deviation = 0;
    for (const nivu::Path& path : primitive.inkRange().extractPaths()) {
        for (const nivu::Point& point : path.points())
            deviation = std::max(deviation, ideal.minDistance(nivu::Path({point})));
    }
    return deviation;
}

}  // namespace

TEST_F(ShapeRecognizer, GivesEachPrimitiveItsInk) {
    const std::vector<float> top = {0, 0, 200, 0}, right = {200, 0, 200, 150};
    const std::vector<float> half = Ellipse{100, 100, 80, 80}.arc(0, 180);
    // The side from (200, 0) to (40, 120) is 200 long, as 160² + 120² = 200², and so is the base,
    // which makes the triangle isosceles. Drawing a figure in one stroke or in several must give
    // the same name. In the curved arrow the half circle ends at (20, 100), which is also the tip
    // of the head. In the last case the centre of the arc lies on the line, and still the two
    // remain separate shapes.
    const struct {
        Sketch strokes;
        const char* shapes;
    } cases[] = {
        {{{0, 0, 200, 50}}, "line(line)"},
        {{{0, 0, 100, 0}, {100, 0, 200, 0}}, "line(line)"},
        {{{0, 0, 100, 100, 200, 0, 300, 100}}, "polyline(line line line)"},
        {{top, right}, "polyline(line line)"},
        {{{0, 0, 200, 0, 40, 120, 0, 0}}, "isoscelesTriangle(line line line)"},
        {{{0, 0, 200, 0}, {40, 120, 200, 0}, {40, 120, 0, 0}}, "isoscelesTriangle(line line line)"},
        {{{0, 0, 200, 0, 200, 150, 0, 150, 0, 0}}, "rectangle(line line line line)"},
        {{{0, 0, 200, 0, 200, 150}, {0, 0, 0, 150, 200, 150}}, "rectangle(line line line line)"},
        {{top, {0, 150, 200, 150}, right, {0, 0, 0, 150}}, "rectangle(line line line line)"},
        {{{0, 0, 150, 0, 150, 150, 0, 150, 0, 0}}, "square(line line line line)"},
        {{half, Ellipse{100, 100, 80, 80}.arc(0, -180)}, "circle(arc)"},
        {{Ellipse{100, 100, 80, 40, 30}.arc()}, "ellipse(arc)"},
        {{half}, "arcOfCircle(arc)"},
        {{{0, 0, 200, 0, 180, 15, 200, 0, 180, -15}}, "arrow(line>)"},
        {{top, {180, 15, 200, 0, 180, -15}, {20, 15, 0, 0, 20, -15}}, "doubleArrow(<line>)"},
        {{top, right, {185, 130, 200, 150, 215, 130}}, "polylineArrow(line line>)"},
        {{half, {5, 115, 20, 100, 35, 115}}, "curvedArrow(arc>)"},
        {{{0, 0, 0, 160}, Ellipse{0, 80, 80, 80}.arc(-90, 180)}, "line(line) arcOfCircle(arc)"},
    };
    for (const auto& c : cases) {
        const InkField field = drawn(c.strokes);
        const InkField result = recognizer->recognize(field);
        EXPECT_EQ(shapesOf(result), c.shapes);
        EXPECT_EQ(result.topLevelSegment().inkRange(), inkOf(field)) << c.shapes;
        // Collects the ink of the primitives. Each must be free of what came before, and together
        // they must make up the whole drawing, so the ink of an arrow head has to go to the line
        // or arc that carries it.
        InkRange seen;
        for (const Segment& shape : result.segments(Candidate::Shape)) {
            for (const Segment& primitive : shape.selectedCandidate().segments()) {
                // The limit has to leave room for arrow heads: (180, 15) lies 15 away from its
                // line, and (5, 115) lies about 21 from the tip of the curved arrow.
                EXPECT_LT(deviationOf(primitive), 25) << primitive << " of " << c.shapes;
                EXPECT_FALSE(seen.intersects(primitive.inkRange())) << c.shapes;
                seen.append(primitive.inkRange());
            }
        }
        EXPECT_EQ(seen, inkOf(field)) << c.shapes;
    }
}

TEST_F(ShapeRecognizer, TakesSmallStrokesAsDots) {
    const std::vector<float> scribble = {0, 0, 50, 10, 0, 20, 50, 30, 25, 30, 25, 0};
    // With the limit of 28 set below, the stroke to (20, 10), about 22 long, is a dot, and the one
    // to (30, 10), about 32 long, is a line. The scribble is 50 wide and 30 high and still a dot,
    // though its ends lie only 25 apart. Without dot recognition the short stroke is a line, and a
    // single point becomes the shape "dot" with a line as its primitive.
    const struct {
        bool dots;
        std::vector<float> stroke;
        const char* shapes;
    } cases[] = {
        {true, {0, 0, 20, 10}, "mixed(dot)"}, {true, {0, 0, 30, 10}, "line(line)"},
        {true, scribble, "mixed(dot)"},       {false, {0, 0, 20, 10}, "line(line)"},
        {false, {5, 5}, "dot(line)"},
    };
    shapeRecognizer().setMinStrokeSize(28);
    for (const auto& c : cases) {
        shapeRecognizer().setDotRecognition(c.dots);
        const InkField field = drawn({c.stroke});
        const InkField result = recognizer->recognize(field);
        EXPECT_EQ(shapesOf(result), c.shapes);
        EXPECT_EQ(result.topLevelSegment().inkRange(), inkOf(field)) << c.shapes;
    }
}

TEST_F(ShapeRecognizer, KeepsWhatIsFrozenOrBeautified) {
    const Sketch line = {{0, 0, 200, 0}};
    // The rectangle is far below the line and must be read in each case. This shows that the
    // recognizer did its work even where the old shape is kept.
    const auto withNewStroke = [](InkField field) {
        field.setPendingStrokes(support::strokes(
            support::Writer().sketch({{0, 300, 200, 300, 200, 400, 0, 400, 0, 300}})));
        return field;
    };
    const InkField read = recognizer->recognize(drawn(line));
    // The same ink under another shape: only what is sent again becomes a line.
    Candidate other = read.segments(Candidate::Shape).first().selectedCandidate();
    other.setTypeParams(kx::ShapeData(kx::ShapeData::Scratchout).shared());
    // The shape gets new ink but keeps the line primitive of the candidate, so an untouched shape
    // shows up as "scratchout(line)".
    const auto fieldOn = [&](const InkRange& ink) {
        Segment shape = Segment::fromCandidate(other);
        shape.setInkRange(ink);
        Candidate drawing;
        drawing.setType(Candidate::HorizontalPair);
        drawing.append(shape);
        return InkField::fromCandidate(drawing);
    };
    const InkRange strokes = read.topLevelSegment().inkRange();
    InkField frozen = fieldOn(strokes);
    frozen.setTag(InkTag(InkTag::Frozen, strokes));
    // A line made from data instead of strokes, so there is nothing to send to the engine and the
    // shape has to stay as it is.
    const InkItem item = InkItem::createLine(kx::LineData().shared(), nivu::TimeStamp(0));
    const struct {
        const char* what;
        InkField field;
        const char* shapes;
    } cases[] = {
        {"strokes", fieldOn(strokes), "line(line) rectangle(line line line line)"},
        {"frozen", frozen, "scratchout(line) rectangle(line line line line)"},
        {"beautified", fieldOn(item), "scratchout(line) rectangle(line line line line)"},
    };
    for (const auto& c : cases) {
        const InkField field = withNewStroke(c.field);
        const InkField result = recognizer->recognize(field);
        EXPECT_EQ(shapesOf(result), c.shapes) << c.what;
        EXPECT_EQ(result.topLevelSegment().inkRange(), inkOf(field)) << c.what;
        EXPECT_TRUE(result.inkLayout().modifiers().has(kx::InkLayout::Sketch));
    }
}

TEST_F(ShapeRecognizer, MakesAlmostRoundEllipsesCircles) {
    // The hook puts this in place of the engine's own arc. The drawn ellipse only has to lead to
    // some arc, and its size does not matter for the expected values.
    static _kxShapeArc arc;
    support::EngineHook hook;
    hook.operations<engineapi::ShapeArcInterface>(engine()).data = [](Reference, Reference,
                                                                      _kxShapeArc* target) {
        *target = arc;
        return true;
    };
    // 28 / 20 = 1.4 is within the ratio, so both radii become their mean of 24. 35 / 20 = 1.75 is
    // beyond it, and the ellipse stays. Rounding takes the radii to whole numbers and the
    // orientation to two decimals: 35.75 becomes 36 and 1.2345 becomes 1.23.
    shapeRecognizer().setEllipseRatio(1.5f);
    const struct {
        bool rounding;
        float first, second, orientation;  // of the engine's arc
        float minRadius, maxRadius, roundedOrientation;
    } cases[] = {
        {false, 20, 28, 0, 24, 24, 0},
        {false, 20, 35, 0, 20, 35, 0},
        {false, 20.25f, 35.75f, 1.2345f, 20.25f, 35.75f, 1.2345f},
        {true, 20.25f, 35.75f, 1.2345f, 20, 36, 1.23f},
    };
    for (const auto& c : cases) {
        kx::TRVSEShape::roundOutput = c.rounding;
        arc = {{100, 100}, c.first, c.second, c.orientation, 0, 1};
        const InkField result = recognizer->recognize(drawn({Ellipse{100, 100, 80, 40}.arc()}));
        const auto* read = dataOf<kx::ArcData>(result.segments(Candidate::Arc).first());
        EXPECT_FLOAT_EQ(read->minRadius(), c.minRadius);
        EXPECT_FLOAT_EQ(read->maxRadius(), c.maxRadius);
        EXPECT_FLOAT_EQ(read->orientation(), c.roundedOrientation);
    }
    // The switch belongs to the class and not to this recognizer, so it would still be set for the
    // tests that follow.
    kx::TRVSEShape::roundOutput = false;
}

TEST_F(ShapeRecognizer, LosesNoStrokeToAnswersThatMakeNoSense) {
    using namespace engineapi;
    static _kxShapeInk ink;
    static _kxShapeLine line;
    static int32_t count;
    const InkField field = drawn({{0, 0, 200, 0, 100, 100}});
    // The shapes may suffer from a senseless answer, but the result must hold the whole ink each
    // time.
    const auto check = [&](const char* what, const char* shapes) {
        const InkField result = recognizer->recognize(field);
        EXPECT_EQ(shapesOf(result), shapes) << what;
        EXPECT_EQ(result.topLevelSegment().inkRange(), inkOf(field)) << what;
    };
    // Takes the counting function as a pointer to a member of its table, from which the type of
    // the table follows. The hook lives only as long as the call, so one count at a time is wrong.
    const auto checkCounts = [&]<class Interface>(
                                 int32_t (*Interface::*counting)(Reference, Reference),
                                 const char* fewer, const char* more) {
        support::EngineHook hook;
        hook.operations<Interface>(engine()).*counting = [](Reference, Reference) { return count; };
        for (const int32_t odd : {-1, 0, INT32_MAX}) {
            count = odd;
            // -1 and 0 must be taken as nothing there. INT32_MAX promises more than the engine can
            // deliver, and the ordinary reading must come out.
            check("count", odd > 0 ? more : fewer);
        }
    };
    // Without segments there are no shapes, and without primitives the polyline is empty. A wrong
    // count of inks must not change the reading.
    checkCounts(&ShapeDocumentInterface::segmentCount, "", "polyline(line line)");
    checkCounts(&ShapeSegmentInterface::inkCount, "polyline(line line)", "polyline(line line)");
    checkCounts(&ShapeCandidateInterface::primitiveCount, "polyline()", "polyline(line line)");
    {
        // The block ends the hook before the next check, as the checks further down expect the
        // ordinary reading again.
        support::EngineHook hook;
        hook.operations<ShapeSegmentInterface>(engine()).candidate =
            [](Reference, Reference, int32_t) -> Reference { return nullptr; };
        check("no reading", "?()");
    }
    {
        support::EngineHook hook;
        hook.operations<ShapeDocumentInterface>(engine()).addStroke =
            [](Reference, Reference, const float*, int32_t, const float*, int32_t, int32_t) {
                return false;
            };
        check("refused strokes", "");
    }
    // This hook stays until the end of the test, so the odd lines further down are tried together
    // with the last value of `ink`.
    support::EngineHook hook;
    hook.operations<ShapeSegmentInterface>(engine()).ink = [](Reference, Reference, int32_t,
                                                              _kxShapeInk* target) {
        *target = ink;
        return true;
    };
    for (const _kxShapeInk odd : std::initializer_list<_kxShapeInk>{
             {-1, 0, 5}, {7, 0, 5}, {0, -1e30f, 1e30f}, {0, 9, 2}, {0, NAN, NAN}}) {
        ink = odd;
        check("ink", "polyline(line line)");
    }
    ink = {0, 0, 1e30f};
    hook.operations<ShapeLineInterface>(engine()).data = [](Reference, Reference,
                                                            _kxShapeLine* target) {
        *target = line;
        return true;
    };
    // The first line has both ends in one point, the others have ends that are infinite, immense
    // or not a number. Only the names are compared, as the places of such lines mean nothing.
    for (const _kxShapeLine odd : std::initializer_list<_kxShapeLine>{
             {}, {{NAN, 0}, {0, HUGE_VALF}}, {{-1e30f, 0}, {1e30f, 0}}}) {
        line = odd;
        check("lines", "polyline(line line)");
    }
}

// The cancel comes from within the run and leaves its result empty. The same recognizer then reads
// the line, so nothing of the cancel may remain.
TEST_F(ShapeRecognizer, StopsWhenItIsTold) {
    const InkField field = drawn({{0, 0, 200, 0}});
    recognizer->setProgressCallback(
        [](int, int, void* recognizer) { static_cast<kx::Recognizer*>(recognizer)->cancel(); },
        recognizer.get());
    EXPECT_TRUE(recognizer->recognize(field).isEmpty());
    recognizer->setProgressCallback(nullptr, nullptr);
    EXPECT_EQ(shapesOf(recognizer->recognize(field)), "line(line)");
}
