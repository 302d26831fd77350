// Undo, redo and saved states.

#include <cstring>
#include <fstream>
#include <iomanip>

#include "component/geometry/geometrytest.h"
#include "component/geometry/savedstate.h"
#include "document/storable/primitives.h"
#include "sketch/parameters/geometryuserparams.h"

using geometry::GeometryUserParams;
using support::Bytes;
using support::sketch::requestsOf;

namespace {

// Leaves the desk at its oldest step, so what follows sees that drawing.
int undoAll(GeometryDesk& desk) {
    int steps = 0;
    while (desk.component.undo())
        ++steps;
    return steps;
}

// The bytes come by value, so the caller's state stays whole. The number is written in the byte
// order of the machine.
Bytes withNumber(Bytes bytes, std::size_t offset, std::int32_t number) {
    std::memcpy(&bytes[offset], &number, sizeof number);
    return bytes;
}

/// Whatever reads as a time of the last or next minutes is an hour later.
Bytes anHourAhead(Bytes bytes) {
    constexpr std::int64_t minute = 60000;
    const std::int64_t now = nivu::TimeStamp() - nivu::TimeStamp(std::int64_t{0});
    std::int64_t time;
    // Each offset is tried, as a time may start at any byte. Adding to the offset instead of
    // subtracting from the size keeps states shorter than eight bytes out of the loop.
    for (std::size_t offset = 0; offset + sizeof time <= bytes.size(); ++offset) {
        std::memcpy(&time, &bytes[offset], sizeof time);
        if (time > now - 5 * minute && time < now + 5 * minute) {
            // An hour ahead is outside the window of five minutes, so a shifted time does not
            // match again.
            time += 60 * minute;
            std::memcpy(&bytes[offset], &time, sizeof time);
        }
    }
    return bytes;
}

TEST(History, GoesBackAndForthThroughStrokesGesturesEditsAndAClear) {
    GeometryDesk desk;
    const std::function<void()> steps[] = {
        [&] { drawTriangle(desk); },
        [&] { tickLine(desk, onAC); },
        [&] { tickLine(desk, onBC); },
        [&] { setLabel(desk, desk.lineAt(onAB).id, "AB"); },
        [&] { setLength(desk, desk.lineAt(onAB).id, 350); },
        [&] { desk.component.clearPage(); },
        [&] { desk.draw(farLine(desk)); },
    };
    // pages[i] is the drawing after i steps, beginning with the empty page. The steps build on
    // each other and must run in this order.
    std::vector<std::string> pages = {""};
    for (const auto& step : steps) {
        step();
        pages.push_back(describe(desk));
    }
    EXPECT_EQ(pages[6], "");
    // A setting is no step. If it were one, the first undo below would not lead to pages[6].
    desk.component.setFloatValue(GeometryComponent::DotWidth, 3);
    EXPECT_FALSE(desk.component.redo());
    // The condition counts down before the body runs: with eight pages i goes from 6 to 0, and the
    // last round expects the empty page.
    for (std::size_t i = pages.size() - 1; i-- > 0;) {
        ASSERT_TRUE(desk.component.undo());
        EXPECT_EQ(describe(desk), pages[i]) << i;
    }
    EXPECT_FALSE(desk.component.canUndo() || desk.component.undo());
    for (std::size_t i = 1; i < pages.size(); ++i) {
        ASSERT_TRUE(desk.component.redo());
        EXPECT_EQ(describe(desk), pages[i]) << i;
    }
}

// The empty page, the triangle and the labels 2 to 34 make 35 drawings, of which the newest 30
// stay. 29 undos therefore end at label 5. A clear from there drops the drawings ahead and adds
// one step.
TEST(History, KeepsThirtyStepsAndAClearFromTheOldestIsOne) {
    GeometryDesk desk;
    drawTriangle(desk);
    const long side = desk.lineAt(onAB).id;
    for (int i = 2; i <= 34; ++i)
        setLabel(desk, side, std::to_string(i).c_str());
    EXPECT_EQ(undoAll(desk), 29);
    EXPECT_EQ(labelAt(desk, onAB), "5");
    desk.component.clearPage();
    EXPECT_TRUE(desk.field().isEmpty());
    EXPECT_EQ(undoAll(desk), 1);
}

// The undo must first turn the waiting stroke into a step of its own and then take that back, or
// the redo could not bring four lines. The clear does the same: undoing it shows five lines, the
// last stroke included. The time measured at the end proves that none of this sat out the timeout.
TEST(History, AStrokeThatHasNotSettledIsAStepOfItsOwnAndNobodyWaitsForItsTimeOut) {
    GeometryDesk desk(GeometryDesk::longestTimeout);
    const nivu::TimeStamp start;
    desk.trace(desk.pen.polygon({a, b, c}));
    desk.settle();
    desk.trace(farLine(desk));
    ASSERT_TRUE(desk.component.undo());
    EXPECT_EQ(desk.summary(), "3 lines");
    ASSERT_TRUE(desk.component.redo());
    EXPECT_EQ(desk.summary(), "4 lines");

    desk.trace(farLine(desk, 600));
    desk.component.clearPage();
    desk.settle();
    EXPECT_EQ(desk.summary(), "");
    desk.component.undo();
    EXPECT_EQ(desk.summary(), "5 lines");
    EXPECT_LT(start.elapsed(), GeometryDesk::longestTimeout);
}

TEST(History, AfterAnUndoOnlyAChangeOfTheDrawingDropsTheStepsAhead) {
    GeometryDesk desk;
    drawTriangle(desk);
    const long side = desk.lineAt(onAB).id;
    for (const float length : {300.0f, 400.0f})
        ASSERT_TRUE(setLength(desk, side, length));

    // Taps, a setting, an aborted stroke and refused edits leave the drawing as it is, so the
    // length of 400 must still be ahead after each of them.
    const std::function<void()> otherSteps[] = {
        [&] {
            desk.tap({900, 900});
        },
        [&] { desk.tap(middleOf(desk.lineAt(onAC))); },
        [&] { desk.component.setFloatValue(GeometryComponent::DotWidth, 3); },
        [&] {
            desk.component.penDown(700, 700);
            desk.component.penMove(800, 800);
            desk.component.penAbort();
        },
        [&] { EXPECT_FALSE(setLength(desk, side, 5000)); },
        [&] {
            // No item has this id, so the edit is refused.
            EXPECT_FALSE(desk.component.setItemInfo(12345, {"AB", false}));
        },
    };
    ASSERT_TRUE(desk.component.undo());
    for (const auto& other : otherSteps) {
        other();
        desk.settle();
        EXPECT_TRUE(desk.component.canRedo()) << &other - otherSteps;
    }
    ASSERT_TRUE(desk.component.redo());
    EXPECT_NEAR(lengthOf(desk.lineAt(onAB)), 400, 0.5f);

    const std::function<void()> changes[] = {
        [&] { EXPECT_TRUE(setLength(desk, side, 250)); },
        [&] { setLabel(desk, side, "AB"); },
        [&] { desk.component.clearPage(); },
        [&] { desk.draw(farLine(desk)); },
    };
    // The redo at the end of each round puts the change back, and the undo at the start of the
    // next removes it. So each change starts from the drawing with length 300 and with a step
    // ahead.
    for (const auto& change : changes) {
        ASSERT_TRUE(desk.component.undo());
        const std::string before = describe(desk);
        change();
        EXPECT_FALSE(desk.component.canRedo()) << &change - changes;
        ASSERT_TRUE(desk.component.undo());
        EXPECT_EQ(describe(desk), before) << &change - changes;
        ASSERT_TRUE(desk.component.redo());
    }
}

/// Without a configuration the updates come on the thread that undoes.
TEST(History, AListenerThatLabelsWhatItIsShownBlocksNoUndo) {
    for (const bool isConfigured : {true, false}) {
        GeometryDesk drawn;
        drawTriangle(drawn);
        drawn.draw(farLine(drawn));
        GeometryDesk desk(isConfigured ? GeometryDesk::shortestTimeout
                                       : GeometryDesk::unconfigured);
        // The listener edits from within the update. It labels just lines without a label, so an
        // update that its own edit causes finds nothing more to do.
        desk.listener.onCall = [&](const std::string& call) {
            if (call != "update")
                return;
            for (const DrawnItem& line : desk.items(DrawnItem::Line)) {
                if (desk.component.getItemInfo(line.id).getLabel().isEmpty())
                    desk.component.setItemInfo(line.id, {"new", false});
            }
        };
        desk.restore(drawn.state());
        EXPECT_EQ(labelAt(desk, onAB), "new");
        // The restored state has two steps, the triangle and the line. Labels given in answer to
        // an undo must not become steps, or each undo would be followed by a new one and undoAll
        // might never end.
        EXPECT_EQ(undoAll(desk), 2) << isConfigured;
        EXPECT_EQ(desk.summary(), "");
        // Strokes become lines just with a configuration, so the rest makes no sense without one.
        if (!isConfigured)
            continue;
        drawTriangle(desk);
        desk.settle();  // the page follows
        EXPECT_EQ(labelAt(desk, onAB), "new");
        // The label given during the update belongs to the step of the triangle.
        EXPECT_EQ(undoAll(desk), 1);
    }
}

// The triangle, three labels, three lengths and the last stroke make eight steps, although nothing
// settles between the edits and the stroke is still waiting.
TEST(History, AnEditIsAStepOfItsOwnHoweverSoonTheNextComes) {
    GeometryDesk desk;
    drawTriangle(desk);
    const long side = desk.lineAt(onAC).id;
    for (const float length : {200.0f, 250.0f, 300.0f}) {
        desk.component.setItemInfo(side, {std::to_string(length), false});
        desk.component.setItemLength(side, {length, ""});
    }
    desk.trace(farLine(desk));
    EXPECT_EQ(undoAll(desk), 8);
}

TEST(History, ClearingItKeepsTheDrawingAsTheOnlyStep) {
    GeometryDesk desk;
    desk.component.clearUndoRedo();
    // An empty history is the number 0 followed by the index -1, which is the last number of a
    // state.
    EXPECT_EQ(desk.state(), (Bytes{0, 0, 0, 0, 255, 255, 255, 255}));
    drawTriangle(desk);
    desk.component.clearUndoRedo();
    desk.configure();
    EXPECT_FALSE(desk.component.canUndo() || desk.component.canRedo());
    const Bytes state = desk.state();

    // The triangle survives the clearing of the history but cannot be undone, so one undo removes
    // the new line and stops there.
    desk.draw(farLine(desk));
    EXPECT_EQ(undoAll(desk), 1);
    EXPECT_EQ(desk.summary(), "3 lines");
    desk.component.clearPage();
    desk.restore(state);
    EXPECT_EQ(desk.summary(), "3 lines");
}

TEST(SavedState, ComesBackBeforeOrAfterTheConfigurationWithOrWithoutAListener) {
    GeometryDesk first;
    first.component.setBrushColor(nivu::Color::Red);
    drawTriangle(first);
    setLabel(first, first.lineAt(onAB).id, "AB", true);
    markAngle(first, a, b, c);
    first.component.setBrushWidth(2);
    // This stroke is traced but not settled, so the state must take in what is still waiting.
    first.trace(first.pen.circle({750, 750}, 100));
    const Bytes state = first.state();
    ASSERT_EQ(first.summary(), "3 lines, 1 arcs");

    // Declared before the desks, the listener outlives each component that holds it.
    geometry::GeometryUserParamsListener listener;
    for (const bool isConfigured : {true, false}) {
        for (const bool hasListener : {true, false}) {
            SCOPED_TRACE(testing::Message() << isConfigured << hasListener);
            GeometryDesk second(isConfigured ? GeometryDesk::longestTimeout
                                             : GeometryDesk::unconfigured);
            second.restore(state, hasListener ? &listener : nullptr);
            if (!isConfigured)
                second.configure();
            EXPECT_EQ(describe(second), describe(first));
            EXPECT_EQ(second.state(), state);
            setLabel(second, second.lineAt(onAC).id, "AC");
            EXPECT_EQ(labelAt(second, onAC), "AC");
            // The triangle, the label AB, the angle mark and the circle come with the state, and
            // the label AC is the fifth step. The brush settings do not count.
            EXPECT_EQ(undoAll(second), 5);
        }
    }
}

/// That process has beautified nothing as yet, and its ids begin anew. The first mark is as small
/// as only the small drawing allows.
TEST(SavedState, AnotherProcessGoesOnAsThisOneDoes) {
    GeometryDesk desk;
    desk.component.setFloatValue(GeometryComponent::DrawingWidth, 512);
    desk.component.setFloatValue(GeometryComponent::DrawingHeight, 384);
    drawTriangle(desk);
    desk.draw(desk.pen.through({{100, 700}, {500, 780}}));
    setLabel(desk, desk.lineAt(onAB).id, "AB");
    setLength(desk, desk.lineAt(onAC).id, 280);
    const std::string path = desk.document.filePath().string() + ".state";
    {
        // The block closes the file, so the bytes are written out before the other process reads
        // them.
        std::ofstream file(path, std::ios::binary);
        std::ranges::copy(desk.state(), std::ostreambuf_iterator<char>(file));
    }

    support::SketchPen steady(0.1f);
    std::ostringstream command;
    // Nine significant digits bring each float back exactly, so both processes get the same
    // strokes.
    command << EMULATOR SKETCH_USER " '" << path << "' 512 384" << std::setprecision(9);
    // The three strokes are made before the first is drawn, so none of them depends on what the
    // beautifying does to the drawing in between.
    for (const support::PenStroke& stroke :
         {steady.chevron(middleOf(desk.lineAt(onAB)), desk.endAt(b), 10),
          steady.chevron({300, 740}, {500, 780}), farLine(desk)}) {
        desk.draw(stroke);
        command << " '";
        for (const support::PenPoint& point : stroke)
            command << point.x << ' ' << point.y << ' ';
        command << "'";
    }
    ASSERT_EQ(requestsOf(desk.field()), "parallel, length");
    ASSERT_EQ(std::system(command.str().c_str()), 0);

    GeometryDesk other;
    std::ifstream file(path, std::ios::binary);
    // The command went on from the state in this file and left its own there. It must equal what
    // this process made of the same strokes.
    other.restore({std::istreambuf_iterator<char>(file), {}});
    std::remove(path.c_str());
    EXPECT_EQ(requestsOf(other.field()), "parallel, length");
    EXPECT_EQ(describe(other), describe(desk));
    // Four steps came with the file, the triangle, the line, the label and the length, and each of
    // the three strokes adds one.
    EXPECT_EQ(undoAll(other), 7);
}

TEST(SavedState, OfAPageWithoutADrawingBringsNoOtherPagesOntoItAndErasesNothing) {
    GeometryDesk desk;
    long itemID = GeometryUserParams::noItemID;
    // The dot goes straight to the page and not through the component, so it is ink that belongs
    // to no drawing.
    nivu::Pen(&desk.page, nullptr).write(nivu::PointPrimitive(50, 50), itemID, {}, "Default");
    const Bytes blank = desk.state();
    support::SquarePage other;
    desk.component.setPage(&other.page);
    drawTriangle(desk);
    const Bytes drawn = desk.state();

    desk.component.setPage(&desk.page);
    desk.restore(blank);
    // The page now is the one with the dot. Restoring its blank state must neither erase the dot
    // nor bring the triangle from the other page.
    EXPECT_EQ(desk.summary(), "1 dots");
    desk.draw(farLine(desk));
    EXPECT_EQ(desk.summary(), "1 lines");
    EXPECT_EQ(undoAll(desk), 1);

    desk.component.setPage(&other.page);
    desk.restore(drawn);
    EXPECT_EQ(desk.summary(), "3 lines");
    desk.restore(blank);
    // On the other page the same state removes the triangle, and the dot does not come along.
    EXPECT_EQ(desk.summary(), "");
}

TEST(SavedState, APenDownRightAfterItKeepsTheStepsAhead) {
    GeometryDesk first;
    drawTriangle(first);
    first.draw(farLine(first));
    first.component.undo();
    const Bytes state = first.state();

    GeometryDesk second;
    // Sets the state without waiting for it to settle, so the pen comes down while the state may
    // still be on its way. The undone line must remain ahead, which equal bytes prove.
    second.component.setState({state.data(), static_cast<int>(state.size()), 1}, nullptr);
    second.component.penDown(5, 5);
    second.component.penAbort();
    EXPECT_EQ(second.state(), state);
}

TEST(SavedState, FromAClockThatIsAheadIsShownAndDrawnOn) {
    GeometryDesk first;
    drawTriangle(first);
    const Bytes state = anHourAhead(first.state());

    GeometryDesk second;
    second.component.setState({state.data(), static_cast<int>(state.size()), 1}, nullptr);
    // The update comes later than setState returns, so the field may be read just after this wait.
    ASSERT_TRUE(second.listener.waitForUpdates(1));
    // Makes sure that the shift really hit the time of the segment; otherwise the test would show
    // nothing.
    ASSERT_GT(second.field().topLevelSegment().timeStamp(), nivu::TimeStamp());
    EXPECT_EQ(describe(second), describe(first));
    second.draw(farLine(second));
    EXPECT_EQ(second.summary(), "4 lines");
    EXPECT_EQ(undoAll(second), 2);
}

// The state called other has two entries, the empty page and the line, with the index at 1. Index
// 2 lies behind them and -2 below the lowest, -1. These, a huge count, each shorter beginning and
// the present state itself must change nothing and cause no update.
TEST(SavedState, OneThatIsDamagedChangesNothing) {
    GeometryDesk desk;
    desk.draw(farLine(desk));
    const Bytes other = desk.state();
    drawTriangle(desk);
    const Bytes before = desk.state();
    const int updates = desk.listener.updates();

    for (std::size_t length = 0; length < other.size(); ++length)
        desk.component.setState({other.data(), static_cast<int>(length), 1}, nullptr);
    desk.restore(withNumber(other, 0, 0x7FFFFFFF));
    for (const std::int32_t index : {2, -2, 0x7FFFFFFF})
        desk.restore(withNumber(other, other.size() - 4, index));
    desk.component.setState(desk.component.currentState(), nullptr);
    EXPECT_EQ(desk.state(), before);
    EXPECT_EQ(desk.listener.updates(), updates);

    // Index -1 is valid and stands before the first entry. The four lines stay on the page,
    // nothing can be undone, and two redos lead through the empty page to the single line.
    desk.restore(withNumber(other, other.size() - 4, -1));
    EXPECT_EQ(desk.summary(), "4 lines");
    EXPECT_FALSE(desk.component.canUndo());
    EXPECT_TRUE(desk.component.redo() && desk.component.redo());
    EXPECT_EQ(desk.summary(), "1 lines");
}

TEST(SavedState, AChangedByteDoesNoHarm) {
    GeometryDesk desk;
    desk.draw(desk.pen.through({{100, 200}, {220, 200}, {150, 110}}));
    markAngle(desk, {220, 200}, {100, 200}, {150, 110});
    setLength(desk, desk.lineAt({130, 200}).id, 110);
    desk.trace(desk.pen.circle({400, 400}, 30));
    kx::Archive archive(kx::Archive::currentVersion);
    // One entry without a history keeps the bytes few, so the changes below hit the drawing
    // itself.
    geometry::writeState(archive, {{desk.field()}, 0});
    const unsigned char* bytes = archive.getBytes();
    const Bytes sound(bytes, bytes + archive.getByteCount());

    // Spreads about 150 changes over the state. It must be at least 150 bytes long, as a stride of
    // 0 would never reach the end.
    const std::size_t stride = sound.size() / 150;
    const support::PenStroke line = desk.pen.through({{100, 200}, {60, 260}});
    for (std::size_t offset = 0; offset < sound.size(); offset += stride) {
        Bytes damaged = sound;
        // None of the masks is zero, so the byte differs each time: in its lowest bit, in the
        // lower seven or in the top two.
        damaged[offset] ^= offset % 3 == 0 ? 0x01 : offset % 3 == 1 ? 0x7F : 0xC0;
        desk.restore(damaged);
        // Whether the damaged state is taken or refused is left open. Reading the items and
        // drawing on top must merely come through, and the desk must still work after the last
        // round.
        for (const DrawnItem& item : desk.picture().items())
            desk.component.getItemLength(item.id);
        desk.trace(line);
        desk.settle();
    }
    desk.component.clearPage();
    desk.draw(line);
    EXPECT_EQ(desk.summary(), "1 lines");
}

}  // namespace
