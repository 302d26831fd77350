/*
 * Drives the pen, eraser, selector and hand as an application would and checks what ends up on the
 * page and in the picture. Most tests share a fixture: a desk with a document, a page and the
 * input tools, and a view that records what the renderer draws. A test writes, selects or erases
 * through the desk, lets the view redraw or catch up, and compares the ids in the picture with
 * those it got from writing. An id of -1 means that nothing was stored. The last tests replace
 * engine functions or use tools without a page.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "document/inkqueries.h"
#include "document/storable/glyph.h"
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"
#include "hwr/documentengine.h"
#include "support/collectedlog.h"
#include "support/enginehook.h"
#include "support/page/drawingdesk.h"
#include "support/page/svgdelegate.h"

using namespace nivu;
using support::DrawnItem;
using support::roundTrail;
using support::straightTrail;
using support::Trail;
using Gesture = NIVU_SELECTION_TOOL;
using Smoothing = ParameterizedBrush::Smoothing;
using Ids = std::vector<long>;

namespace {

constexpr Smoothing allSmoothings[] = {Smoothing::None, Smoothing::Quad, Smoothing::CatmullRom,
                                       Smoothing::Full};

// Keeps order and repeats: an item made of two strokes gives its id twice, which the tests rely
// on.
Ids idsOf(const std::vector<DrawnItem>& items) {
    Ids ids;
    for (const DrawnItem& item : items)
        ids.push_back(item.id);
    return ids;
}

class Tools : public testing::Test {
protected:
    support::Picture redraw() { return view.redraw(desk.renderer()); }
    support::Picture catchUp() { return view.catchUp(desk.renderer()); }
    Ids drawnIds() { return idsOf(redraw().items()); }
    /// From x = 100 to 200.
    long writeAt(float y, const String& layer = "Default") {
        return desk.write(straightTrail({100, y}, {200, y}), layer);
    }

    // Has to stand before desk, which is built with its address. Members are destroyed in reverse
    // order, so the view outlives the desk.
    support::SvgDelegate view;
    support::DrawingDesk desk{&view};
};

}  // namespace

TEST_F(Tools, AStrokeIsShownWhileItGrowsAndDrawnAsWrittenAlsoFromTheFile) {
    desk.pen().setCurrentBrush(6);
    desk.pen().setCurrentBrush(7);  // none such
    desk.pen().setWidth(3);
    desk.pen().setColor(Color(1, 2, 3, 200));
    const ParameterizedBrush brush = desk.pen().currentBrush();
    ASSERT_EQ(brush.brush().getBrushDescription(), "FeltPen;Dash");

    desk.input->penDown(10, 50);
    for (const float x : {30.f, 70.f}) {
        desk.input->penMove(x, 50);
        // The stroke under the pen is in the overlay, with id -1 as it is not stored yet, and has
        // to reach as far as the pen.
        const DrawnItem growing = catchUp().overlay.at(0);
        EXPECT_EQ(growing.id, -1);
        EXPECT_EQ(growing.brush, brush);
        EXPECT_FLOAT_EQ(growing.points.back().x, x);
    }
    desk.input->penUp(80, 50);
    // Lifting the pen through the dispatcher alone stores nothing; desk.write below does.
    EXPECT_EQ(desk.page.strokeCount(), 0);

    const long id = writeAt(300, "Notes");
    EXPECT_EQ(view.draws(), 0);
    const support::Picture written = redraw();
    // The default layer is there although nothing was written to it, and of the two layers it is
    // the one with a background.
    EXPECT_EQ(written.layers.front().name, "Default");
    EXPECT_EQ(written.layers.front().background, Color::White);
    EXPECT_EQ(written.layers.back().name, "Notes");
    EXPECT_FALSE(written.layers.back().background);
    ASSERT_EQ(idsOf(written.layers.back().items), Ids{id});
    EXPECT_EQ(written.items()[0].brush, brush);

    ASSERT_TRUE(desk.document.save(false));
    desk.document.closeDocument();
    // The new page takes the place of the old one in the same object, so its address is unchanged
    // and setPage is needed to have it taken up.
    desk.page = Document(desk.document.filePath()).page(0);
    desk.input->setPage(&desk.page);
    EXPECT_EQ(view.waitForDraws(2).svg(), written.svg());
}

TEST_F(Tools, AFastStrokeOfTheFountainPenIsThinner) {
    desk.write(straightTrail({0, 100}, {900, 100}, 200));
    desk.write(straightTrail({0, 200}, {900, 200}, 12));
    const std::vector<DrawnItem> items = redraw().items();
    // Reads the middle of the stroke, because the first and last widths follow rules of their own.
    const auto middleWidth = [](const DrawnItem& item) {
        return item.points[item.points.size() / 2].w;
    };
    EXPECT_FLOAT_EQ(middleWidth(items.at(0)), 10);
    EXPECT_FLOAT_EQ(middleWidth(items.at(1)), 5);
}

TEST_F(Tools, PrimitivesArriveWithTheirIdsFociAndMetadata) {
    using namespace engineapi;
    const Reference engine = EngineFactory::instance()->handle();
    const Object metadata(engine, call<&JsonInterface::createObject>(engine));
    const _kxString name = terminatedText("Constraint");
    const long constraint = call<&InkInterface::addTag>(engine, HeldPage(&desk.page).ink().get(),
                                                        nullptr, &name, nullptr, metadata.get());
    // A braced list is evaluated from left to right, so the items are written, and later drawn, in
    // this order.
    const Ids ids = {
        desk.write(LinePrimitive(1, 2, false, 3, 4, true)),
        desk.write(ArcPrimitive(100, 100, 50, 30, geom::halfPI, 0, 1)),
        desk.write(ArcPrimitive(100, 100, 50, 50, 1, 0, 1)),
        desk.write(ArcPrimitive(100, 100, 30, 50, 1, 0, 1)),
        desk.write(PointPrimitive(7, 8), "Default", -1, {constraint}),
    };
    // The glyph is stored and gets an id, yet it is not among the drawn items compared below.
    EXPECT_NE(desk.write(Glyph("A", Rect(0, 0, 5, 5))), -1);

    const std::vector<DrawnItem> items = redraw().items();
    ASSERT_EQ(idsOf(items), ids);
    EXPECT_TRUE(items[0].kind == DrawnItem::Line && items[0].lastArrow && !items[0].firstArrow);
    // The radii 50 and 30 put the foci sqrt(2500 - 900) = 40 from the centre, and the quarter turn
    // puts them above and below it. With equal radii, or with the smaller one first, where that
    // root would be of -1600, the centre is the one focus.
    ASSERT_EQ(items[1].foci.size(), 2);
    EXPECT_TRUE(items[1].foci[0].almostEquals({100, 140}));
    EXPECT_TRUE(items[1].foci[1].almostEquals({100, 60}));
    EXPECT_EQ(items[2].foci, std::vector{Point(100, 100)});
    EXPECT_EQ(items[3].foci, std::vector{Point(100, 100)});
    EXPECT_EQ(items[4].kind, DrawnItem::Point);
    for (const DrawnItem& item : items)
        EXPECT_EQ(item.constraint.has_value(), item.id == ids.back());
}

// An item takes a second stroke under its own id, while a third stroke, or an id that does not
// exist, leads to a new item. The layer name is ignored in these three calls: all their strokes
// land in the layer next to last, with the first one.
TEST_F(Tools, AnItemTakesTwoStrokesAndAPenTagLastsUntilTheBrushIsSet) {
    const PointPrimitive dot(1, 1);
    const long first = desk.write(dot, "A");
    EXPECT_EQ(desk.write(dot, "ignored", first), first);
    const long third = desk.write(dot, "ignored", first);
    const long unknown = desk.write(dot, "ignored", 9999);
    EXPECT_TRUE(third != first && unknown != 9999);
    // An unknown tag makes the whole write fail, unlike an unknown item.
    EXPECT_EQ(desk.write(dot, "ignored", -1, {9999}), -1);
    desk.pen().setColor(Color::Red);
    const long red = desk.write(dot, "B");

    const support::Picture picture = redraw();
    EXPECT_EQ(idsOf(picture.layers.end()[-2].items), (Ids{first, first, third, unknown}));
    EXPECT_EQ(idsOf(picture.layers.back().items), Ids{red});
    desk.selector().selectAll();
    // Five strokes share two pen tags, since a new one came only with the change of colour. The
    // six tags below match these two and the four items.
    EXPECT_EQ(desk.selector().selectedTags("pen").size(), 2);
    EXPECT_EQ(desk.selector().selectedTags("").size(), 6);
}

TEST_F(Tools, GesturesSelectWhatTheyHitAndNothingElse) {
    const long top = writeAt(100, "Content");
    // Written without a layer name, and expected under "Content" as well.
    const long line = desk.write(LinePrimitive(100, 200, false, 200, 200, false));
    desk.pen().setColor(Color::Red);
    const long other = writeAt(300, "Other");
    // No trail below reaches this one; the last rectangle spans its y but not its x.
    writeAt(700);

    // Each case lists the hits without a layer and those within "Content". A tap counts its first
    // point alone: 14 units from the line hits, 16 misses, and the later point on the other stroke
    // selects nothing. A rectangle is spanned by the first and last points: (250, 350) and (50,
    // 150) leave out the stroke at 100 although the trail passes (0, 0). The lasso round (150,
    // 250) reaches from y = 140 to 360.
    const struct {
        Gesture gesture;
        Trail trail;
        Ids anywhere, inContent;
    } cases[] = {
        {Gesture::Tap, {{150, 214}, {150, 300}}, {line}, {line}},
        {Gesture::Tap, {{150, 300}}, {other}, {}},
        {Gesture::Tap, {{150, 216}}, {}, {}},
        {Gesture::Lasso, roundTrail({150, 250}, 110), {line, other}, {line}},
        {Gesture::Lasso, roundTrail({600, 250}, 110), {}, {}},
        {Gesture::Lasso, {{600, 250}}, {}, {}},
        {Gesture::Circles,
         straightTrail({155, 50}, {155, 350}, 4),
         {top, line, other},
         {top, line}},
        {Gesture::Circles, straightTrail({100, 150}, {200, 150}), {}, {}},
        {Gesture::Rectangle, {{250, 350}, {0, 0}, {50, 150}}, {line, other}, {line}},
        {Gesture::Rectangle, {{152, 90}, {154, 110}}, {top}, {top}},
        {Gesture::Rectangle, {{300, 0}, {400, 900}}, {}, {}},
        {Gesture::Tap, {{NAN, 0}}, {}, {}},
        {Gesture::None, {{150, 100}}, {}, {}},
    };
    // The smoothing must not change what a gesture hits, so the same table holds for each.
    for (const Smoothing smoothing : allSmoothings)
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << &c - cases << " " << static_cast<int>(smoothing));
            desk.selector().setSmoothingType(smoothing);
            // An empty name lifts the restriction that the previous round left behind.
            desk.selector().restrictToLayer("");
            EXPECT_EQ(desk.select(c.gesture, c.trail), c.anywhere);
            // Selected items are shown in the overlay as copies without an id of their own, one
            // for each hit.
            EXPECT_EQ(idsOf(catchUp().overlay), Ids(c.anywhere.size(), -1));
            desk.selector().restrictToLayer("Content");
            EXPECT_EQ(desk.select(c.gesture, c.trail), c.inContent);
            // A layer that does not exist must select nothing, and not fall back to the whole
            // page.
            desk.selector().restrictToLayer("Missing");
            EXPECT_EQ(desk.select(c.gesture, c.trail), Ids());
        }
}

TEST_F(Tools, ASelectionByTagIsShownAndCanBeErased) {
    const long kept = writeAt(100), chosen = writeAt(200);
    EXPECT_EQ(desk.selector().selectedTags(""), Ids());
    // An unknown tag leaves the selection empty.
    desk.selector().selectTag(9999);
    EXPECT_EQ(desk.selector().selectedTags(""), Ids());

    desk.selector().selectTag(chosen);
    EXPECT_TRUE(desk.selector().isSelected(chosen, "ItemID"));
    EXPECT_FALSE(desk.selector().isSelected(kept, ""));
    EXPECT_EQ(catchUp().overlay.at(0).brush.color(), Color::Blue);

    desk.selector().eraseSelection(true);
    const support::Picture picture = catchUp();
    EXPECT_EQ(idsOf(picture.items()), Ids{kept});
    // Erasing has to take away the highlight as well as the item.
    EXPECT_TRUE(picture.overlay.empty());
}

TEST_F(Tools, TheEraserDeletesWhatItTouchedAndUndoBringsItBack) {
    const Ids all = {writeAt(100), writeAt(200), writeAt(300)};
    // Runs down x = 150 from y = 150 to 250 and so crosses just the stroke at 200.
    desk.erase(straightTrail({150, 150}, {150, 250}));
    EXPECT_EQ(idsOf(catchUp().items()), (Ids{all[0], all[2]}));
    EXPECT_TRUE(view.picture().overlay.empty());
    ASSERT_TRUE(desk.page.undo());
    // Undo restores the old ids in their old order.
    EXPECT_EQ(idsOf(catchUp().items()), all);

    // A slow trail reaches 1.35 units to either side, one of constant width 7.2.
    const Trail beside = straightTrail({100, 105}, {200, 105}, 20);
    // The trail runs 5 units beside the stroke at 100: beyond a reach of 1.35, within one of 7.2.
    // The same trail therefore misses first and hits after the change of mode.
    desk.erase(beside);
    EXPECT_EQ(drawnIds(), all);
    desk.input->eraser()->setEraserMode(NIVU_ERASURE_MODE::ConstantWidth);
    desk.erase(beside);
    EXPECT_EQ(drawnIds(), (Ids{all[1], all[2]}));
}

TEST_F(Tools, ACommitIsOneStepAndWritingGoesOnAfterUndoAndClear) {
    desk.pen().startCommit();
    writeAt(100);
    writeAt(200);
    desk.pen().endCommit();
    // A single undo takes back both strokes of the commit.
    ASSERT_TRUE(desk.page.undo());
    EXPECT_EQ(drawnIds(), Ids());

    long id = writeAt(300);
    EXPECT_EQ(drawnIds(), Ids{id});
    ASSERT_TRUE(desk.page.undo());
    id = writeAt(400);
    EXPECT_EQ(drawnIds(), Ids{id});

    // The selector's layer must not limit the clearing, which empties the page all the same.
    desk.selector().restrictToLayer("Other");
    desk.input->clearPage(false);
    EXPECT_EQ(desk.page.strokeCount(), 0);
    const long afterClear = writeAt(500);
    EXPECT_EQ(drawnIds(), Ids{afterClear});
    // The first undo takes back the stroke at 500, the second the clearing. That brings back the
    // stroke at 400, so the next write makes two.
    ASSERT_TRUE(desk.page.undo() && desk.page.undo());
    const long afterUndo = writeAt(600);
    EXPECT_EQ(drawnIds().size(), 2);
    EXPECT_EQ(drawnIds().back(), afterUndo);
}

// The page changes while a commit is open. The first two pointers are different objects for one
// page, so each page gets two strokes, and one undo has to remove both.
TEST_F(Tools, ACommitGoesWithThePenAndLeavesNoPageWithoutUndo) {
    support::SquarePage other;
    Page sameAgain = desk.document.page(0);
    desk.pen().startCommit();
    for (Page* page : {&desk.page, &sameAgain, &other.page, &other.page}) {
        desk.input->setPage(page);
        writeAt(100);
    }
    desk.pen().endCommit();
    for (Page* page : {&desk.page, &other.page}) {
        EXPECT_EQ(page->strokeCount(), 2);
        EXPECT_TRUE(page->undo());
        EXPECT_EQ(page->strokeCount(), 0);
    }
    // This pen is gone at the end of the statement without an endCommit. A commit with nothing in
    // it must not cost the page its redo.
    Pen(&other.page, nullptr).startCommit();
    EXPECT_TRUE(other.page.canRedo());
}

// Points that are not finite, or far too large, are expected to cost at most themselves, while a
// bad width refuses the whole stroke. Width 0 is stored. Each round uses a desk of its own, so one
// case cannot affect the next.
TEST_F(Tools, NothingButFiniteNumbersIsStoredAndTheNextStrokeWorks) {
    const struct {
        float width;
        Trail trail;
        bool stored;
    } cases[] = {
        {10, {{NAN, 1}, {10, 10}, {INFINITY, 5}, {20, 30}, {40, 30}, {50, 10}, {1, NAN}}, true},
        {10, {{NAN, 1}, {1, INFINITY}}, false},
        {10, {{0, 0}, {1e20f, 5}, {5, -1e20f}, {9, 9}, {20, 9}}, true},
        {0, {{0, 0}, {0, 0}, {9, 9}, {20, 9}, {30, 0}}, true},
        {NAN, {{0, 0}, {9, 9}}, false},
        {1e38f, {{0, 0}, {9, 9}}, false},
    };
    for (const Smoothing smoothing : allSmoothings)
        for (const auto& c : cases) {
            SCOPED_TRACE(testing::Message() << &c - cases << " " << static_cast<int>(smoothing));
            support::DrawingDesk unseen(nullptr);
            unseen.pen().setSmoothingType(smoothing);
            unseen.pen().setWidth(c.width);
            EXPECT_EQ(unseen.write(c.trail) != -1, c.stored);
            unseen.pen().setWidth(10);
            EXPECT_NE(unseen.write({{1, 1}, {9, 9}}), -1);
            // The bool counts as 0 or 1: the good stroke is always there, the odd one if it was
            // stored.
            ASSERT_EQ(unseen.page.strokeCount(), 1 + c.stored);

            const auto engine = EngineFactory::instance()->handle();
            const engineapi::Object first(engine,
                                          engineapi::call<&engineapi::StrokeListInterface::at>(
                                              engine, HeldPage(&unseen.page).ink().get(), 0));
            // Reads the page's first stroke back from the engine: the odd one if stored, otherwise
            // the good one.
            const StrokePrivate stroke(engine, first.get());
            for (const float value : stroke.resampler().points())
                ASSERT_TRUE(std::isfinite(value));
        }

    EXPECT_EQ(desk.write(LinePrimitive(0, 0, false, NAN, 1, false)), -1);
    EXPECT_EQ(desk.write(ArcPrimitive(0, 0, INFINITY, 1, 0, 0, 1)), -1);
    EXPECT_EQ(desk.write(Stroke(Path({{0, 0}, {1, 1}}), NAN)), -1);
}

// The first step crosses the stroke at 200 and the rest leads away from the one at 100, so exactly
// one goes. The main point is that erasing returns at all over such distances and with width 0.
TEST_F(Tools, AnEraserThatFliesOffThePageOrHasNoWidthStillEnds) {
    const long kept = writeAt(100);
    writeAt(200);
    desk.erase({{150, 190}, {150, 210}, {150, 1e9f}, {1e20f, 1e9f}});
    EXPECT_EQ(drawnIds(), Ids{kept});
    desk.input->eraser()->setWidth(0);
    desk.erase(roundTrail({600, 600}, 100));
    EXPECT_EQ(drawnIds(), Ids{kept});
}

TEST_F(Tools, WithoutAPageNothingIsStoredOrSelected) {
    writeAt(100);
    // Page 99 does not exist in the document, so there are three ways to have no page: a null
    // pointer, an empty Page and one that was not found.
    Page empty, unbound = desk.document.page(99);
    for (Page* none : {static_cast<Page*>(nullptr), &empty, &unbound}) {
        desk.input->setPage(none);
        desk.pen().startCommit();
        desk.begin(straightTrail({0, 0}, {9, 9}));
        // Starts at a value other than -1, so that the check shows penUp has set it.
        long id = 5;
        desk.pen().penUp({9, 9, 1}, id, true, {}, "Default");
        EXPECT_EQ(id, -1);
        desk.pen().endCommit();
        EXPECT_EQ(desk.select(Gesture::Tap, {{150, 100}}), Ids());
        EXPECT_FALSE(desk.selector().selectAll());
        desk.erase({{150, 90}, {150, 110}});
        desk.input->clearPage(true);
        redraw();
    }
    desk.input->setPage(&desk.page);
    writeAt(200);
    // The stroke from the beginning is still there: no erasing or clearing without a page has
    // touched it.
    EXPECT_EQ(drawnIds().size(), 2);
}

TEST(Pen, AStrokeThatTheEngineRefusesIsReportedAndTheNextIsDrawn) {
    using namespace engineapi;
    using support::EngineHook;
    // Static, so that the lambdas below can use it without a capture; with one they would not
    // convert to function pointers.
    static const Reference engine = EngineFactory::instance()->handle();
    const struct {
        void (*refuse)(EngineHook&);
        const char* logged;
    } cases[] = {
        {[](EngineHook& hook) {
             hook.operations<StrokeBuilderInterface>(engine).addPoint = [](auto...) {
                 return false;
             };
         },
         "Failed to create"},
        {[](EngineHook& hook) {
             hook.operations<InkInterface>(engine).addTag = [](auto...) { return int64_t{-1}; };
         },
         "Failed to add empty tag for new Pen"},
        {[](EngineHook& hook) {
             hook.operations<LayerIteratorInterface>(engine).appendItem = nullptr;
         },
         "Failed to append item to layout"},
        {[](EngineHook& hook) { hook.operations<InkInterface>(engine).addItem = nullptr; },
         "AddStroke with precedent pen : failed"},
    };
    for (const auto& c : cases) {
        support::SvgDelegate view;
        support::DrawingDesk desk(nullptr);
        // Ends this desk's render thread before the engine's functions are replaced.
        desk.renderer().endThread();
        {
            // The replaced functions are needed only in this block; the write after it has to
            // succeed on the same desk.
            const support::CollectedLog log(Log::Pens);
            EngineHook hook;
            c.refuse(hook);
            EXPECT_EQ(desk.write(straightTrail({0, 0}, {50, 50})), -1) << c.logged;
            EXPECT_NE(log.text().find(c.logged), std::string::npos) << log.text();
        }
        const long id = desk.write(straightTrail({0, 0}, {50, 50}));
        // A fresh renderer draws the page, and only the second stroke may show: the refused one
        // must leave nothing behind.
        PageRenderer renderer(&desk.page);
        renderer.setRendererDelegate(&view);
        renderer.notifyCanInitalize();
        EXPECT_EQ(idsOf(view.redraw(renderer).items()), Ids{id}) << c.logged;
    }
}

// Offsets count from the point of penDown and not from the last move: (130, 120) - (100, 100)
// gives {30, 20}. The penUp before a handle is set has no effect. The extra one at the end adds no
// move, but it does call validateMove again.
TEST(Hand, TellsItsHandleTheWholeWay) {
    struct : IMovable {
        void offsetMove(float dx, float dy) override { moves.emplace_back(dx, dy); }
        void validateMove() override { ++ends; }
        std::vector<Point> moves;
        int ends = 0;
    } handle;
    Hand hand(nullptr);
    hand.penUp({1, 1, 1});
    hand.setHandle(&handle);
    hand.penDown({100, 100, 1});
    hand.penMove({110, 100, 1});
    hand.penUp({130, 120, 1});
    hand.penUp({130, 100, 1});
    EXPECT_EQ(handle.moves, (std::vector<Point>{{10, 0}, {30, 20}}));
    EXPECT_EQ(handle.ends, 2);
}

// An unknown tool, 7, keeps the current one, and 1 leads to 0. Choosing 4 starts the hand in
// MoveSelection, and choosing it again puts the mode back to its zero value, so the order of the
// steps matters.
TEST(PageInputDispatcher, ChoosesToolsAlsoWithoutPageAndRenderer) {
    const struct {
        int chosen, current;
        NIVU_HAND_MODE handMode;
    } steps[] = {{2, 2, {}}, {7, 2, {}}, {4, 4, NIVU_HAND_MODE::MoveSelection},
                 {4, 4, {}}, {1, 0, {}}, {3, 3, {}}};
    PageInputDispatcher input(nullptr, nullptr);
    for (const auto& step : steps) {
        input.setCurrentTool(NIVUTool{step.chosen});
        EXPECT_EQ(input.getCurrentTool(), NIVUTool{step.current});
        EXPECT_EQ(input.hand()->handMode(), step.handMode);
        // Move and lift come without a penDown, and each tool has to bear that with no page to
        // work on.
        input.penMove(1, 1);
        input.penUp(2, 2);
    }
}
