// From pen events to what the delegate is told.

#include <thread>

#include "component/geometry/geometrytest.h"
#include "sketch/parameters/geometryuserparams.h"
#include "utils/itfreader.h"

using geometry::GeometryUserParams;
using support::sketch::requestsOf;

namespace {

// Each side is off the level or upright by less than one degree; the top, for example, drops or
// rises 6 over 400.
const std::vector<Point> roughRectangle = {{200, 200}, {600, 206}, {604, 450}, {197, 444}};

// A layer that is absent gives an empty list, the same as a layer without items.
std::vector<DrawnItem> layerOf(const support::Picture& picture, const std::string& name) {
    const auto layer = std::ranges::find(picture.layers, name, &support::DrawnLayer::name);
    return layer == picture.layers.end() ? std::vector<DrawnItem>() : layer->items;
}

TEST(Sketching, AStrokeIsOnThePageAtOnceWhateverToolShowedIt) {
    GeometryDesk desk(GeometryDesk::longestTimeout);
    float y = 100;
    for (const auto tool : {nivu::NIVUTool::Pen, nivu::NIVUTool::Eraser, nivu::NIVUTool::Selector,
                            nivu::NIVUTool::Hand}) {
        desk.component.setCurrentTool(tool);
        // Elements in braces are evaluated from left to right, so the second y already has the new
        // value; the strokes lie at 200, 300, 400 and 500.
        desk.trace(desk.pen.through({{100, y += 100}, {400, y}}));
        const DrawnItem stroke = layerOf(desk.picture(), "Content").back();
        EXPECT_EQ(stroke.kind, DrawnItem::Stroke);
        EXPECT_TRUE(firstOf(stroke).almostEquals({100, y}, 2)) << firstOf(stroke);
        EXPECT_TRUE(lastOf(stroke).almostEquals({400, y}, 4)) << lastOf(stroke);
    }
    EXPECT_EQ(desk.summary(), "4 strokes");
    // No update was told, so the strokes were on the page before any beautification.
    EXPECT_EQ(desk.listener.updates(), 0);
}

TEST(Sketching, ARoughRectangleBecomesExactByItself) {
    for (const float zoom : {1.0f, 1.5f}) {
        SCOPED_TRACE(zoom);
        GeometryDesk desk;
        desk.component.zoomAt(300, 200, zoom);
        desk.component.setBrushColor(nivu::Color::Orange);
        desk.component.setBrushWidth(3);
        desk.component.setBrushDashed(true);
        std::vector<Point> pixels;
        // The corners are page points but the pen works in pixels. They are converted after
        // zooming, so the same page rectangle is drawn at both zooms.
        for (const Point& corner : roughRectangle)
            pixels.push_back(desk.picture().pixelOf(corner.x(), corner.y()));
        desk.trace(desk.pen.polygon(pixels));
        // The color changes after the pen is lifted but before the stroke settles; the lines must
        // still come out in the orange they were drawn with.
        desk.component.setBrushColor(nivu::Color::Green);
        // Waits for the listener without a call to settle, so the beautification has to start by
        // itself.
        ASSERT_TRUE(desk.listener.waitForUpdates(1));

        ASSERT_EQ(desk.summary(), "4 lines");
        for (const DrawnItem& line : layerOf(desk.picture(), "Content")) {
            EXPECT_EQ(line.kind, DrawnItem::Line);
            EXPECT_EQ(line.brush.color(), nivu::Color::Orange);
            EXPECT_EQ(line.brush.width(), 3);
            EXPECT_EQ(line.brush.brush().getStyle(), nivu::Brush::Style::Dashed);
        }
        for (std::size_t i = 0; i < 4; ++i) {
            const Point corner = roughRectangle[i];
            EXPECT_TRUE(desk.endAt(corner).almostEquals(corner, 10));
            // The neighbours of corner i are (i + 1) % 4 and (i + 3) % 4: for corner 0 these are 1
            // and 3, for corner 3 they are 0 and 2.
            EXPECT_NEAR(
                degreesAt(desk, corner, roughRectangle[(i + 1) % 4], roughRectangle[(i + 3) % 4]),
                90, 0.1f);
        }
        EXPECT_TRUE(isClosed(desk));
        const std::vector<DrawnItem> marks = layerOf(desk.picture(), "Constraints");
        EXPECT_FALSE(desk.marks(GeometryComponent::Perpendicularity).empty());
        for (const DrawnItem& mark : marks) {
            ASSERT_TRUE(mark.constraint);
            // These marks were found by the component and not drawn by the user, so they are
            // applied and new but neither explicit nor partial.
            EXPECT_TRUE(mark.constraint->mApplied && mark.constraint->mNew);
            EXPECT_FALSE(mark.constraint->mExplicit || mark.constraint->mPartial);
        }
        desk.settle();
        // Settling after the fact must bring no second update; one stroke gives one.
        EXPECT_EQ(desk.listener.updates(), 1);
    }
}

TEST(Sketching, TheStrokeUnderThePenKeepsItsBrushWhenTheOneBeforeSettles) {
    GeometryDesk desk(GeometryDesk::longestTimeout);
    desk.trace(desk.pen.polygon(roughRectangle));
    desk.component.setBrushColor(nivu::Color::Green);
    desk.component.penDown(700, 700);
    desk.component.penMove(740, 700);
    // The rectangle settles while the pen is still down, and its own brush, set before the green,
    // must not pass to the stroke in progress.
    desk.settle();
    desk.component.penMove(780, 700);
    EXPECT_EQ(desk.picture().overlay.at(0).brush.color(), nivu::Color::Green);
}

TEST(Sketching, DotsCirclesAndArcsComeAsWhatTheyAre) {
    GeometryDesk desk;
    desk.drawDot({100, 100});
    desk.draw(desk.pen.circle({400, 300}, 120));
    desk.draw(desk.pen.arc({700, 700, 170, 170}, 10, 150));
    ASSERT_EQ(desk.summary(), "2 arcs, 1 dots");
    const DrawnItem dot = desk.items(DrawnItem::Point)[0];
    EXPECT_TRUE(firstOf(dot).almostEquals({100, 100}, 2));
    EXPECT_EQ(dot.brush.width(), 7);
    EXPECT_EQ(desk.component.getItemLength(dot.id).getValue(), 0);
    const DrawnItem circle = desk.items(DrawnItem::Arc)[0];
    EXPECT_TRUE(circle.foci.at(0).almostEquals({400, 300}, 2));
    // The length of a circle is its circumference: 2 * pi * 120 is about 754.
    EXPECT_NEAR(desk.component.getItemLength(circle.id).getValue(), 754, 8);
}

TEST(Sketching, OnlyAnOpenStrokeIsStoredAndOnlyItsFinitePoints) {
    GeometryDesk desk;
    GeometryComponent& component = desk.component;
    const float nan = std::nanf("");
    drawTriangle(desk);
    desk.draw(farLine(desk));
    // The undone line leaves a step to redo while the stray events below arrive.
    component.undo();
    const support::Bytes before = desk.state();

    // Neither a move nor an up without a down before it opens a stroke. The up after penAbort is
    // in the same position, since the abort closed the stroke.
    component.penMove(600, 600);
    component.penUp(900, 600);
    component.penDown(600, 600);
    component.penMove(700, 600);
    component.penAbort();
    component.penUp(900, 600);
    EXPECT_TRUE(desk.picture().overlay.empty());
    // Each of the two points has one coordinate that is not finite, so no point is left and
    // nothing is stored.
    component.penDown(nan, 5);
    component.penUp(5, INFINITY);
    EXPECT_EQ(desk.state(), before);
    EXPECT_EQ(desk.summary(), "3 lines");

    support::PenStroke line = farLine(desk);
    // Spoils the first point, the eighth and the last. The points that remain are enough for the
    // line, so bad points are dropped without losing the stroke.
    line.front().x = line[7].y = line.back().x = nan;
    desk.draw(line);
    EXPECT_EQ(desk.summary(), "4 lines");
}

TEST(Sketching, StrokesThatComeDuringABeautificationAreKept) {
    struct : geometry::GeometryUserParamsListener {
        UserParams createUserParamsFrom(const kx::InkItem& source, const kx::InkItem& derived,
                                        int first, const nivu::Transform& transform) override {
            // exchange empties the function before it runs, so the strokes are traced once however
            // often this callback comes. They come from another thread, and join holds the
            // beautification until both are in; if the component kept a lock that the pen events
            // need, this would hang.
            if (auto now = std::exchange(duringBeautification, nullptr))
                std::thread(now).join();
            return GeometryUserParamsListener::createUserParamsFrom(source, derived, first,
                                                                    transform);
        }
        std::function<void()> duringBeautification;
    } hook;
    GeometryDesk desk;
    hook.duringBeautification = [&] {
        desk.trace(farLine(desk, 600));
        desk.trace(farLine(desk, 800));
    };
    // The triangle is sent event by event because the hook has to be passed with the pen up.
    const support::PenStroke triangle = desk.pen.polygon({a, b, c});
    desk.component.penDown(a.x(), a.y());
    for (const support::PenPoint& point : triangle)
        desk.component.penMove(point.x, point.y);
    desk.component.penUpWithUserParams(a.x(), a.y(), nullptr, &hook);
    desk.settle();
    // Three sides from the stroke being beautified and one line from each of the two that came in
    // meanwhile.
    EXPECT_EQ(desk.summary(), "5 lines");
}

TEST(Sketching, TheHostsDataLearnsOfBrushAndIds) {
    struct : geometry::GeometryUserParamsListener {
        // Keeps the id before and after each change, which shows when an item gets its id.
        void modified(const GeometryUserParams& before, const GeometryUserParams& after) override {
            changes.emplace_back(before.getItemID(), after.getItemID());
        }
        std::vector<std::pair<long, long>> changes;
    } listener;
    kx::InkItemUserParamsListener foreignListener;
    GeometryDesk desk;
    desk.component.setBrushColor(nivu::Color::Red);
    // The listener's type is left open with auto*, so that the same steps serve both kinds of
    // listener below.
    const auto line = [&](float y, nivu::SharedPtr<kx::InkItemUserParams> data, auto* told) {
        desk.component.penDown(100, y);
        desk.component.penMove(200, y);
        desk.component.penUpWithUserParams(300, y, data, told);
        desk.settle();
    };
    const auto data = std::make_shared<GeometryUserParams>();
    line(100, data, &listener);
    const long id = desk.lineAt({200, 100}).id;
    // The first change replaces -1, the id of data without an item, by the id of the line; the
    // second leaves the id as it is.
    EXPECT_EQ(listener.changes, (std::vector<std::pair<long, long>>{{-1, id}, {id, id}}));
    EXPECT_EQ(data->getBrush().color(), nivu::Color::Red);
    EXPECT_EQ(data->type(), GeometryUserParams::ContentItem);

    // Data of another type, or no data with a plain ink listener, must not stop a stroke from
    // becoming a line with the current brush.
    line(300, std::make_shared<kx::InkItemWidthColorUserParams>(), &listener);
    line(500, nullptr, &foreignListener);
    EXPECT_EQ(layerOf(desk.picture(), "Content").size(), 3u);
    EXPECT_EQ(desk.summary(), "3 lines");
    EXPECT_EQ(desk.lineAt({200, 300}).brush.color(), nivu::Color::Red);
}

TEST(Sketching, EqualSidesShareAColorThatStays) {
    GeometryDesk desk;
    desk.component.enableExplicitDisplay(GeometryComponent::LengthValue);
    drawTriangle(desk);
    tickLine(desk, onAC);
    // One tick alone is a partial constraint; it waits for a second side to be equal to.
    EXPECT_TRUE(desk.marks(GeometryComponent::LengthEquality).at(0).constraint->mPartial);
    tickLine(desk, onBC);
    EXPECT_NEAR(lengthOf(desk.lineAt(onAC)), lengthOf(desk.lineAt(onBC)), 0.06f);
    const std::vector<DrawnItem> ticks = desk.marks(GeometryComponent::LengthEquality);
    ASSERT_EQ(ticks.size(), 2u);
    EXPECT_TRUE(ticks[0].constraint->mExplicit);
    // Both ticks belong to one constraint, so they share its id, and with it the color noted
    // below.
    EXPECT_EQ(ticks[0].constraint->mID, ticks[1].constraint->mID);
    const nivu::Color color = ticks[0].brush.color();

    desk.draw(farLine(desk));
    // A new constraint enters after the color was noted. It must get another color, and the ticks
    // must keep theirs through the new beautification.
    ASSERT_TRUE(setLength(desk, desk.lineAt({790, 825}).id, 150));
    EXPECT_NE(desk.marks(GeometryComponent::LengthValue).at(0).brush.color(), color);
    EXPECT_EQ(desk.marks(GeometryComponent::LengthEquality).size(), 2u);
    for (const DrawnItem& tick : desk.marks(GeometryComponent::LengthEquality))
        EXPECT_EQ(tick.brush.color(), color);
    EXPECT_EQ(desk.summary(), "4 lines");
}

TEST(Sketching, AScribbleErasesAndOneThatErasesNothingVanishes) {
    GeometryDesk desk;
    drawTriangle(desk);
    desk.draw(farLine(desk));
    // The scribble covers 690 to 890 across and 790 to 860 down, around the middle of the far
    // line, so that line goes and the triangle stays.
    desk.draw(desk.pen.scribble({690, 790, 200, 70}));
    EXPECT_EQ(desk.summary(), "3 lines");
    // This one crosses a short part of the side at y = 500, from x = 280 to 340. That is too
    // little to erase the side, and the scribble must not remain as lines of its own.
    desk.draw(desk.pen.scribble({280, 480, 60, 40}));
    EXPECT_EQ(desk.summary(), "3 lines");
}

TEST(Sketching, AMarkThatIsNotDetectedIsAFigure) {
    GeometryDesk desk;
    drawTriangle(desk);
    // ~0 sets every bit, which turns off the detection of all kinds of mark at once.
    desk.component.disableExplicitDetection(~0);
    desk.draw(desk.pen.tick(onAB, b, 40));
    EXPECT_EQ(requestsOf(desk.field()), "");
    // The tick now counts as ink. The number is left open above 3, since crossing a side may also
    // cut that side.
    EXPECT_GT(desk.items(DrawnItem::Line).size(), 3u);
}

TEST(Sketching, DisplaySettingsShowAndHideMarksAndMoveNothing) {
    GeometryDesk desk;
    desk.draw(desk.pen.polygon(roughRectangle));
    const std::size_t rightAngles = desk.marks(GeometryComponent::Perpendicularity).size();
    // After new ink the rectangle's implied marks are no longer new and disappear by default, as
    // the check for empty marks shows.
    desk.draw(farLine(desk));
    const std::string without = describe(desk);
    const long id = desk.lineAt({790, 825}).id;
    EXPECT_TRUE(desk.marks(GeometryComponent::Perpendicularity).empty());

    const int updates = desk.listener.updates();
    desk.component.setBooleanValue(GeometryComponent::ShowAllAppliedConstraints, true);
    // Changing a display setting tells the listener exactly once.
    EXPECT_EQ(desk.listener.updates(), updates + 1);
    EXPECT_EQ(desk.marks(GeometryComponent::Perpendicularity).size(), rightAngles);
    // Hides the implied marks although ShowAllAppliedConstraints is still on. The drawing must
    // then read as before, with the same id for the line.
    desk.component.disableImplicitDisplay(~0);
    EXPECT_EQ(describe(desk), without);
    EXPECT_EQ(desk.lineAt({790, 825}).id, id);
}

TEST(Sketching, TheStrokesThatWereNotUndoneAreSavedAsATestFile) {
    GeometryDesk desk;
    for (const float y : {100.0f, 400.0f, 700.0f}) {
        desk.trace(farLine(desk, y));
        // Settling after each stroke makes it a step of its own, so the undo below takes back the
        // last line and not all three.
        desk.settle();
    }
    desk.component.undo();
    const std::string path = desk.document.filePath().string() + ".itf";
    desk.component.saveStrokeAsITF(path);
    kx::ItfReader reader(path);
    // The file goes as soon as the reader has been built and before the checks, so a failed check
    // leaves no file behind.
    std::remove(path.c_str());
    ASSERT_EQ(reader.strokes().size(), 2);
    // 460 lies between the second line, drawn for 400, and the undone one, drawn for 700, so the
    // two strokes in the file are the first two.
    EXPECT_LT(kx::InkItem::boundingRect(reader.strokes()).getBottom(), 460);
}

}  // namespace
