/*
 * Draws figures, lets the shape recognizer group their strokes into shapes and compares these,
 * written as compact texts, with the expected ones. Strokes go into one document, run() divides it
 * into segments, and shapes() turns each segment's first candidate into a text with its name, its
 * strokes and its primitives. read() does all of this for one sketch, starting from a cleared
 * document. Two tests use random strokes from a fixed seed, so that they draw the same in each
 * run.
 */
#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

#include "engine.h"
#include "support/pen.h"

using namespace engineapi;
using support::Ellipse;
using support::PenInk;
using support::PenStroke;

namespace {

struct ShapeRecognition : EngineTest {
    // The members are initialized before this body runs, so the recognizer and its knowledge are
    // there to be joined.
    ShapeRecognition() {
        EXPECT_TRUE(table<AttachmentInterface>().attach(engine, recognizer, knowledge));
    }
    ~ShapeRecognition() override {
        for (const Reference object : {knowledge, recognizer, document})
            release(object);
    }

    void add(const PenInk& ink) {
        for (const PenStroke& stroke : ink) {
            // x and y lie side by side in each point, so both arrays are passed as the address in
            // the first point and the size of a whole point as the step between values.
            constexpr int32_t stride = sizeof stroke[0];
            EXPECT_TRUE(drawing.addStroke(engine, document, &stroke.data()->x, stride,
                                          &stroke.data()->y, stride,
                                          static_cast<int32_t>(stroke.size())));
        }
    }
    // Leaves the outcome to the caller, since some tests expect a failure or cancel through the
    // callback.
    bool run(kxProgressCallback* progress = nullptr, void* user = nullptr) {
        return table<ShapeProcessorInterface>().run(engine, recognizer, document, progress, user);
    }

    /// The shapes, each with its strokes and primitives, as "polyline[0] 0,0-90,0->90,90"; "<" and
    /// ">" are arrow heads. An arc has its centre, radii, orientation, start and sweep. Lengths and
    /// angles are rounded to tens.
    std::vector<std::string> shapes() {
        std::vector<std::string> result;
        // A run that failed or was canceled leaves no segments, which gives an empty list here.
        for (int32_t i = 0; i < drawing.segmentCount(engine, document); ++i) {
            const Reference segment = drawing.segment(engine, document, i);
            result.push_back(textOf(segment));
            release(segment);
        }
        return result;
    }

    /// The shapes of a sketch, in one text.
    std::string read(const std::vector<std::vector<float>>& strokes) {
        // Stroke numbers start at 0 again after this, so the digits in brackets are positions in
        // `strokes`.
        drawing.clear(engine, document);
        add(support::Writer().sketch(strokes));
        EXPECT_TRUE(run()) << std::hex << error();
        std::string result;
        for (const std::string& shape : shapes())
            result += (result.empty() ? "" : "; ") + shape;
        return result;
    }

    std::string textOf(Reference segment) {
        const auto& shape = table<ShapeSegmentInterface>();
        const auto& reading = table<ShapeCandidateInterface>();
        // The first candidate stands for the shape; further ones are not looked at.
        const Reference candidate = shape.candidate(engine, segment, 0);
        const Reference label = reading.label(engine, candidate);
        std::string result = text([&](_kxString* text) {
            return table<ShapeStringInterface>().text(engine, label, nullptr, text);
        });
        result += '[';
        // The numbers are written without a separator, "[0123]" for four strokes, which is clear
        // as long as a sketch has at most ten.
        for (int32_t i = 0; i < shape.inkCount(engine, segment); ++i) {
            _kxShapeInk ink = {};
            EXPECT_TRUE(shape.ink(engine, segment, i, &ink));
            result += std::to_string(ink.stroke);
        }
        result += ']';
        for (int32_t i = 0; i < reading.primitiveCount(engine, candidate); ++i) {
            const Reference primitive = reading.primitive(engine, candidate, i);
            const std::string next = primitiveText(primitive);
            const std::string start = next.substr(0, next.find('-'));
            // Joins primitives that meet. After "polyline[0] 0,0-100,100" comes "100,100-200,0":
            // its start is what the text ends with, so just "-200,0" is added. A primitive that
            // starts elsewhere follows after a blank, as does the first one, because the text then
            // ends with "]".
            result += result.ends_with(start) ? next.substr(start.size()) : ' ' + next;
            release(primitive);
        }
        release(label);
        release(candidate);
        return result;
    }

    std::string primitiveText(Reference primitive) {
        // Both are zeroed and have room for decorations. A plain line or arc fills the inner part
        // alone, its decorations stay 0, and so it's printed without arrow heads by the same
        // function as a decorated one.
        _kxDecoratedShapeLine line = {};
        _kxDecoratedShapeArc arc = {};
        switch (kx.kxGetType(engine, primitive)) {
            case type::shapeLine:
                EXPECT_TRUE(table<ShapeLineInterface>().data(engine, primitive, &line.line));
                return textOf(line);
            case type::decoratedShapeLine:
                EXPECT_TRUE(table<DecoratedShapeLineInterface>().data(engine, primitive, &line));
                return textOf(line);
            case type::shapeArc:
                EXPECT_TRUE(table<ShapeArcInterface>().data(engine, primitive, &arc.arc));
                return textOf(arc);
            case type::decoratedShapeArc:
                EXPECT_TRUE(table<DecoratedShapeArcInterface>().data(engine, primitive, &arc));
                return textOf(arc);
            // An unexpected type shows up as a mismatch in the compared text.
            default:
                return "?";
        }
    }

    // Halves go away from zero: 173 gives "170" and 175 "180". Rounding to an integer also keeps
    // small negative values from becoming "-0".
    static std::string rounded(float value) { return std::to_string(10 * std::lround(value / 10)); }
    // Takes radians, as the engine gives them; pi becomes "180".
    static std::string degrees(float angle) {
        return rounded(angle * 180 / std::numbers::pi_v<float>);
    }
    static std::string textOf(_kxPoint point) { return rounded(point.x) + ',' + rounded(point.y); }
    // The heads stand on either side of the dash: "0,0->200,0" points at its last point,
    // "0,0<->200,0" at both.
    static std::string textOf(const _kxDecoratedShapeLine& line) {
        return textOf(line.line.first) + (line.firstDecoration == 1 ? "<" : "") + '-' +
               (line.lastDecoration == 1 ? ">" : "") + textOf(line.line.last);
    }
    // The sweep keeps its sign behind the plus, so "20+-250" starts at 20 degrees and turns back
    // by 250. A head at the end gives "0+>180".
    static std::string textOf(const _kxDecoratedShapeArc& decorated) {
        const _kxShapeArc& arc = decorated.arc;
        return textOf(arc.center) + " r" + rounded(arc.firstRadius) + "/" +
               rounded(arc.secondRadius) + " o" + degrees(arc.orientation) + ' ' +
               degrees(arc.startAngle) + (decorated.firstDecoration == 1 ? "<" : "") + '+' +
               (decorated.lastDecoration == 1 ? ">" : "") + degrees(arc.sweepAngle);
    }

    support::Writer::Hand hand;
    const ShapeDocumentInterface& drawing = table<ShapeDocumentInterface>();
    const Reference document = create(type::shapeDocument);
    const Reference recognizer = create(type::shapeRecognizer);
    const Reference knowledge = loadResource("shape");
};

}  // namespace

// One stroke per case, so each text has "[0]". Corners are listed in the order they were drawn,
// and a closed figure ends with the corner it began with.
TEST_F(ShapeRecognition, TellsTheShapeOfAStroke) {
    // The rectangle starts in the middle of a side and overshoots to 90,0, yet its four corners
    // remain, beginning with 200,0. A closed circle is a full turn from 0, whether drawn by -360
    // or by 400 degrees, while an open arc keeps its start and direction. Radii of ellipses come
    // back smaller first: one made with 80 and 40 is "r40/80". A dot is a line from a point to
    // itself.
    const struct {
        std::vector<float> stroke;
        const char* shape;
    } cases[] = {
        {{0, 0, 200, 50}, "line[0] 0,0-200,50"},
        {{0, 0, 100, 100, 200, 0}, "polyline[0] 0,0-100,100-200,0"},
        {{0, 0, 200, 0, 40, 60, 0, 0}, "triangle[0] 0,0-200,0-40,60-0,0"},
        {{0, 0, 200, 0, 100, 300, 0, 0}, "isosceles triangle[0] 0,0-200,0-100,300-0,0"},
        {{0, 0, 200, 0, 100, 173, 0, 0}, "equilateral triangle[0] 0,0-200,0-100,170-0,0"},
        {{0, 0, 200, 0, 0, 100, 0, 0}, "right triangle[0] 0,0-200,0-0,100-0,0"},
        {{0, 0, 200, 0, 0, 200, 0, 0}, "right isosceles triangle[0] 0,0-200,0-0,200-0,0"},
        {{0, 0, 200, 0, 200, 200, 0, 200, 0, 0}, "square[0] 0,0-200,0-200,200-0,200-0,0"},
        {{100, 0, 200, 0, 200, 100, 0, 100, 0, 0, 90, 0},
         "rectangle[0] 200,0-200,100-0,100-0,0-200,0"},
        {{100, 0, 160, 100, 100, 200, 40, 100, 100, 0},
         "rhombus[0] 100,0-160,100-100,200-40,100-100,0"},
        {{50, 0, 200, 0, 150, 100, 0, 100, 50, 0},
         "parallelogram[0] 50,0-200,0-150,100-0,100-50,0"},
        {{50, 0, 150, 0, 200, 100, 0, 100, 50, 0}, "trapezoid[0] 50,0-150,0-200,100-0,100-50,0"},
        {{50, 0, 150, 30, 200, 200, 0, 100, 50, 0},
         "quadrilateral[0] 50,0-150,30-200,200-0,100-50,0"},
        {{100, 0, 200, 70, 160, 180, 40, 180, 0, 70, 100, 0},
         "polygon[0] 100,0-200,70-160,180-40,180-0,70-100,0"},
        {Ellipse{100, 100, 80, 80}.arc(0, -360), "circle[0] 100,100 r80/80 o0 0+360"},
        {Ellipse{100, 100, 80, 80}.arc(0, 400), "circle[0] 100,100 r80/80 o0 0+360"},
        {Ellipse{100, 100, 80, 40, 30}.arc(90), "ellipse[0] 100,100 r40/80 o30 90+360"},
        {Ellipse{100, 100, 80, 80}.arc(20, -250), "arc of circle[0] 100,100 r80/80 o0 20+-250"},
        {Ellipse{300, 200, 200, 80}.arc(0, 180), "arc of ellipse[0] 300,200 r80/200 o0 0+180"},
        {Ellipse{300, 200, 200, 80, 30}.arc(90, -270),
         "arc of ellipse[0] 300,200 r80/200 o30 90+-270"},
        {Ellipse{300, 200, 200, 80, -60}.arc(-90, 180),
         "arc of ellipse[0] 300,200 r80/200 o-60 -90+180"},
        {{0, 0, 200, 0, 170, 20, 200, 0, 170, -20}, "arrow[0] 0,0->200,0"},
        {{10, 10}, "dot[0] 10,10-10,10"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(read({c.stroke}), c.shape);
}

TEST_F(ShapeRecognition, AShakyFlatEllipseHasNoSides) {
    std::minstd_rand random(1);
    for (int drawn = 0; drawn < 20; ++drawn) {
        std::vector<float> stroke = Ellipse{100, 100, 90, 35}.arc();
        // Moves each coordinate by a whole number from -2 to 2.
        for (float& coordinate : stroke)
            coordinate += static_cast<float>(random() % 5) - 2;
        // The 18 characters reach up to the centre, which must still round to 100,100. Radii and
        // angles are left open.
        EXPECT_EQ(read({stroke}).substr(0, 18), "ellipse[0] 100,100");
    }
}

TEST_F(ShapeRecognition, AQuickCircleIsRoundAndWhatHasTeethIsNot) {
    // Corners share a circle when there is one radius and alternate between radii otherwise: {100,
    // 80} makes the points of a star, {100, 100, 80, 80} teeth that are two corners wide, so that
    // 32 corners give eight of them.
    const struct {
        const char* name;
        int corners;
        std::vector<float> radii;  ///< of the corners, in turn
        bool isRound;
    } cases[] = {
        {"circle in ten points", 10, {100}, true},
        {"star of eight", 16, {100, 80}, false},
        {"gear with eight teeth", 32, {100, 100, 80, 80}, false},
        {"balloon of zigzags", 24, {100, 86}, false},
    };
    for (const auto& c : cases) {
        std::vector<float> stroke;
        // One step more than there are corners closes the figure. The number of corners is a
        // multiple of the number of radii in each case, so the last point gets the radius of the
        // first.
        for (int i = 0; i <= c.corners; ++i) {
            const float radius = c.radii[static_cast<size_t>(i) % c.radii.size()];
            const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(i) /
                                static_cast<float>(c.corners);
            stroke.insert(stroke.end(), {radius * std::cos(angle), radius * std::sin(angle)});
        }
        // Just the name is compared. What isn't round may be read as anything but a circle.
        EXPECT_EQ(read({stroke}).starts_with("circle"), c.isRound) << c.name;
    }
}

TEST_F(ShapeRecognition, FindsWhichStrokesAreOneShape) {
    // `down` starts where `right` ends, which makes the corner of several cases.
    const std::vector<float> right = {0, 0, 200, 0}, down = {200, 0, 200, 200};
    // Ends at 20,100, where the head of the curved arrow has its tip and the chord begins.
    const std::vector<float> half = Ellipse{100, 100, 80, 80}.arc(0, 180);
    // In the cases before the gap strokes belong together, whatever their order and direction: the
    // sides of the square are drawn out of turn, and arcs of 180 and 60 degrees add up to 240.
    // After it, touching or closeness isn't enough: crossing lines, parallels 10 apart, an arc
    // with its chord and three lines from one point stay separate shapes.
    const struct {
        std::vector<std::vector<float>> strokes;
        const char* shapes;
    } cases[] = {
        {{{0, 0, 100, 0}, {100, 0, 200, 0}}, "line[01] 0,0-200,0"},
        {{right, down}, "polyline[01] 0,0-200,0-200,200"},
        {{right, {0, 200, 200, 200}, down, {0, 0, 0, 200}},
         "square[0123] 0,0-200,0-200,200-0,200-0,0"},
        {{half, Ellipse{100, 100, 80, 80}.arc(0, -180)}, "circle[01] 100,100 r80/80 o0 0+360"},
        {{half, Ellipse{100, 100, 80, 80}.arc(180, 60)},
         "arc of circle[01] 100,100 r80/80 o0 0+240"},
        {{{170, 20, 200, 0, 170, -20}, right}, "arrow[01] 0,0->200,0"},
        {{right, {30, 20, 0, 0}, {0, 0, 30, -20}, {170, 20, 200, 0, 170, -20}},
         "double arrow[0123] 0,0<->200,0"},
        {{right, down, {170, 170, 200, 200, 230, 170}}, "polyline arrow[012] 0,0-200,0->200,200"},
        {{half, {0, 120, 20, 100, 40, 120}}, "curved arrow[01] 100,100 r80/80 o0 0+>180"},

        {{{0, 0, 100, 100}, {0, 100, 100, 0}}, "line[0] 0,0-100,100; line[1] 0,100-100,0"},
        {{{0, 0, 200, 0}, {0, 10, 200, 10}}, "line[0] 0,0-200,0; line[1] 0,10-200,10"},
        {{half, {20, 100, 180, 100}},
         "arc of circle[0] 100,100 r80/80 o0 0+180; line[1] 20,100-180,100"},
        {{right, {0, 0, 0, 100}, {0, 0, -100, -100}},
         "line[0] 0,0-200,0; line[1] 0,0-0,100; line[2] 0,0--100,-100"},
        // The top of a kite with its axis
        {{{0, 130, 100, 0}, {100, 0, 200, 130}, {100, 0, 100, 300}},
         "line[0] 0,130-100,0; line[1] 100,0-200,130; line[2] 100,0-100,300"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(read(c.strokes), c.shapes);
}

TEST_F(ShapeRecognition, PutsEachStrokeIntoOneShape) {
    std::minstd_rand random(1);
    const auto coordinate = [&] {
        constexpr float odd[] = {0, 0, NAN, HUGE_VALF, 1e9F, -1e9F};
        // Of 200 equally likely values the first six choose an odd number, about 3 in 100. The
        // rest fall on a grid of tens from 0 to 190, where random strokes often touch, line up or
        // repeat a point.
        const uint32_t i = random() % 200;
        return i < std::size(odd) ? odd[i] : static_cast<float>(random() % 20 * 10);
    };
    for (int drawn = 0; drawn < 200; ++drawn) {
        drawing.clear(engine, document);
        // At most seven strokes, so each number in the brackets is one digit. With none, the run
        // must succeed as well.
        const int32_t strokeCount = static_cast<int32_t>(random() % 8);
        for (int32_t i = 0; i < strokeCount; ++i) {
            // One to nine points, since a stroke without points is refused. Here x and y are
            // separate arrays, hence the step of 4 bytes, the size of a float.
            std::vector<float> x(1 + random() % 9), y(x.size());
            std::generate(x.begin(), x.end(), coordinate);
            std::generate(y.begin(), y.end(), coordinate);
            ASSERT_TRUE(drawing.addStroke(engine, document, x.data(), 4, y.data(), 4,
                                          static_cast<int32_t>(x.size())));
        }
        ASSERT_TRUE(run()) << std::hex << error();
        std::string strokes;
        for (const std::string& shape : shapes()) {
            // Cuts out what is between the brackets: "0123" from "square[0123] 0,0-200,0".
            strokes += shape.substr(shape.find('[') + 1, shape.find(']') - shape.find('[') - 1);
            // Primitives follow the bracket, so a text that ends with it has none.
            EXPECT_FALSE(shape.ends_with(']')) << "no primitives: " << shape;
        }
        std::sort(strokes.begin(), strokes.end());
        // Once sorted, three strokes must give "012". A stroke that is lost or in two shapes
        // changes the text, whichever shapes were found.
        EXPECT_EQ(strokes, std::string("01234567").substr(0, strokeCount));
    }
}

TEST_F(ShapeRecognition, TellsWhatItLacks) {
    const auto& attachment = table<AttachmentInterface>();
    float x = 0, y = 0;
    EXPECT_FALSE(drawing.addStroke(engine, document, &x, 4, &y, 4, 0));
    // Leaves one segment behind, so that the canceled run below can be seen to remove it.
    EXPECT_EQ(read({{0, 0, 200, 0}}), "line[0] 0,0-200,0");
    // Lets the run go on until 50 is reached and then cancels it.
    EXPECT_FALSE(run([](uint32_t done, uint32_t, void*) { return done < 50; }));
    EXPECT_EQ(error(), error::canceled);
    EXPECT_EQ(drawing.segmentCount(engine, document), 0);
    attachment.detach(engine, recognizer, knowledge);
    EXPECT_FALSE(run());
    EXPECT_EQ(error(), error::missingShapeKnowledge);
    // Without a document the count is -1, which differs from the 0 of an empty one.
    EXPECT_EQ(drawing.segmentCount(engine, nullptr), -1);
}
