#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>
#include <random>

#include "core/jnienv.h"
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"
#include "render/rendererdelegate.h"
#include "render/renderworker.h"
#include "support/enginehook.h"
#include "support/java/fakejava.h"
#include "support/page/drawingdesk.h"

using namespace nivu;
using support::DrawingDesk;
using support::straightTrail;

namespace {

/// Writes down its calls, with ( ) for a full draw, < > for a temporary one, [ ] for a layer and
/// { } for an item. It can be held inside a full draw.
class Trace : public IRendererDelegate {
public:
    bool init() override {
        onJavaThread = currentJavaEnvironment() != nullptr;
        note("init ");
        return true;
    }
    void release() override { note("release"); }
    void setBrush(const ParameterizedBrush& brush) override { note("brush", brush.width()); }
    void setZoom(glm::mat4 zoom) override { note("zoom", zoom[0][0]); }
    void setFrame(float, float, float width, float) override { note("frame", width); }
    void setPageDimensions(float width, float) override { note("page", width); }
    void setViewFit(glm::mat4) override { note("fit "); }
    void beginModelDrawUpdate() override { note("("); }
    void endModelDrawUpdate() override {
        note(")");
        std::unique_lock lock(mutex);
        changed.wait(lock, [this] { return !holding; });
    }
    void beginTemporaryDraw() override { note("<"); }
    void endTemporaryDraw() override { note(">"); }
    void beginLayerDraw(const String&) override { note("["); }
    void endLayerDraw(const String&) override { note("]"); }
    void beginItemID(long, void*) override { note("{"); }
    void endItemID(long, void*) override { note("}"); }
    void drawPendingStroke(const Stroke& stroke, long) override {
        note("to", stroke.path().isEmpty() ? 0 : stroke.path().lastElement().x());
    }
    void drawPoint(const PointPrimitive& point, long) override { note("dot", point.point().x()); }

    void hold(bool held) {
        const std::lock_guard lock(mutex);
        holding = held;
        changed.notify_all();
    }
    /// All calls since the last taking, once they end with this text.
    std::string takeUpTo(const std::string& end = "") {
        std::unique_lock lock(mutex);
        const auto patience = std::chrono::seconds(60);
        changed.wait_for(lock, patience, [&] { return calls.ends_with(end); });
        return std::exchange(calls, {});
    }

    bool onJavaThread = false;

private:
    void note(const std::string& call) {
        const std::lock_guard lock(mutex);
        calls += call;
        changed.notify_all();
    }
    void note(const char* call, float value) { note(call + String::number(value).string() + " "); }

    std::mutex mutex;
    std::condition_variable changed;
    std::string calls;
    bool holding = false;
};

ParameterizedBrush brushOfWidth(float width) {
    ParameterizedBrush brush;
    brush.setWidth(width);
    return brush;
}

bool bracketsMatch(const std::string& calls) {
    const std::string opening = "(<[{", closing = ")>]}";
    std::string open;
    for (const char c : calls) {
        if (opening.find(c) != std::string::npos)
            open += c;
        if (const std::size_t kind = closing.find(c); kind != std::string::npos) {
            if (!open.ends_with(opening[kind]))
                return false;
            open.pop_back();
        }
    }
    return open.empty();
}

}  // namespace

TEST(RendererThreads, RequestsWaitForTheStartAndOnlyTheFirstDelegateIsCalled) {
    Trace first, second;
    PageRenderer renderer(nullptr);
    renderer.notifyZoomChanged(glm::mat4(2));
    renderer.notifyBrushChanged(brushOfWidth(1));
    renderer.notifyDrawRequest();
    renderer.notifySelectionDraw(nullptr, {});
    renderer.notifyZoomChanged(glm::mat4(3));
    renderer.setRendererDelegate(&first);
    renderer.notifyCanInitalize();
    EXPECT_EQ(first.takeUpTo("zoom3 "), "init brush10 brush1 <>zoom3 ");

    renderer.setRendererDelegate(&second);
    renderer.notifyCanInitalize();
    renderer.notifyFitChanged(glm::mat4(1), 5, 6);
    EXPECT_EQ(first.takeUpTo("fit "), "page5 fit ");
    renderer.endThread();
    renderer.notifyCanInitalize();
    renderer.endThread();
    EXPECT_EQ(first.takeUpTo(), "release");
    EXPECT_EQ(second.takeUpTo(), "");
}

TEST(RendererThreads, NothingWaitsForADrawAndOnlyTheNewestOfEachKindFollowsIt) {
    Trace trace;
    DrawingDesk desk(&trace);
    trace.hold(true);
    desk.renderer().notifyDrawRequest();
    trace.takeUpTo(")");

    for (const float width : {1.f, 2.f, 3.f}) {
        desk.pen().setWidth(width);
        desk.pen().penDown({0, 0, 1});
        desk.zoom().setFrame(0, 0, 100 * width, 100);
        desk.zoom().setZoom(width);
        desk.pen().penMove({10 * width, 0, 1});
    }
    trace.hold(false);
    EXPECT_EQ(trace.takeUpTo(">"), "brush1 brush2 brush3 frame300 page297 fit zoom3 <to30 >");
}

TEST(RendererThreads, AWaitingRequestKeepsItsSelectionAndPage) {
    Trace trace;
    DrawingDesk desk(&trace);
    const long dot = desk.write(PointPrimitive(7, 7));
    desk.document.addPage();
    trace.hold(true);
    desk.renderer().notifyDrawRequest();
    trace.takeUpTo(")");

    desk.selector().selectTag(dot);
    desk.selector().selectNone();
    desk.page = desk.document.page(1);
    desk.input->setPage(&desk.page);
    desk.page = Page();
    trace.hold(false);
    EXPECT_EQ(trace.takeUpTo("fit "), "<brush10 {dot7 }>([][])page210 fit ");
}

TEST(RenderThread, InlineItHandlesRequestsUpToTheAppendedOne) {
    Trace trace;
    {
        RenderThread thread(false);
        thread.startThread();
        thread.appendTask(std::make_unique<ZoomChangedReq>(glm::mat4(2)));
        thread.appendTask(std::make_unique<StartReq>(&trace, HeldPage()));
        EXPECT_EQ(trace.takeUpTo(), "init brush10 ");
        thread.appendTask(std::make_unique<BrushChangedReq>(brushOfWidth(1)));
        EXPECT_EQ(trace.takeUpTo(), "zoom2 brush1 ");
    }
    EXPECT_EQ(trace.takeUpTo(), "release");
}

TEST(RenderWorker, LeavesOutWhatTheEngineFailsToGive) {
    using namespace engineapi;
    DrawingDesk desk(nullptr);
    desk.renderer().endThread();
    for (const float x : {1.f, 2.f, 3.f})
        desk.write(PointPrimitive(x, 0));
    const Reference engine = EngineFactory::instance()->handle();
    const Object ink = HeldPage(&desk.page).ink();

    Trace trace;
    RenderWorker worker(HeldPage(&desk.page), &trace);
    support::EngineHook hook;
    static const auto realAt = hook.operations<StrokeListInterface>(engine).at;
    hook.operations<StrokeListInterface>(engine).at = [](Reference e, Reference list, int32_t i) {
        return i == 1 ? nullptr : realAt(e, list, i);
    };
    hook.operations<PenStyleInterface>(engine).style = nullptr;
    worker.drawPage();
    EXPECT_EQ(trace.takeUpTo(), "([{dot1 }][])");
    worker.drawSelection(ink.get(), {});
    EXPECT_EQ(trace.takeUpTo(), "<brush10 {dot1 }{dot3 }>");

    hook.operations<LayerIteratorInterface>(engine).next = nullptr;
    hook.operations<StrokeInterface>(engine).pointCount = [](Reference, Reference) { return -1; };
    worker.drawPage();
    EXPECT_EQ(trace.takeUpTo(), "([])");
}

TEST(RendererThreads, ADelegateMayEndTheThreadThatCallsIt) {
    support::SquarePage paper;
    struct : Trace {
        void beginModelDrawUpdate() override { renderer->endThread(); }
        PageRenderer* renderer = nullptr;
    } trace;
    PageRenderer renderer(&paper.page);
    trace.renderer = &renderer;
    renderer.setRendererDelegate(&trace);
    renderer.notifyCanInitalize();
    renderer.notifyDrawRequest();
    EXPECT_TRUE(trace.takeUpTo("release").ends_with(")release"));
}

TEST(RendererThreads, AnImpatientPersonLeavesNothingBehind) {
    (void)support::SquarePage();  // from the first document on, the engine's file system is kept
    Document::flushProxy();
    const int objectsBefore = EngineFactory::getUserObjCount();
    support::FakeJava java;
    std::minstd_rand random(18);
    const auto anywhere = [&] { return Point(random() % 300, random() % 300); };

    for (int round = 0; round < 8; ++round) {
        Trace trace;
        {
            DrawingDesk desk(&trace);
            std::string calls = trace.takeUpTo("zoom1 ");
            desk.document.addPage();
            for (int steps = random() % 150; steps > 0; --steps) {
                const support::Trail trail = straightTrail(anywhere(), anywhere(), 4);
                switch (random() % 10) {
                    case 0:
                        desk.select(NIVU_SELECTION_TOOL(1 + random() % 4), trail);
                        break;
                    case 1:
                        desk.erase(trail);
                        break;
                    case 2:
                        desk.page = desk.document.page(random() % 2);
                        desk.input->setPage(&desk.page);
                        break;
                    case 3: {
                        const PageMutex lock(desk.page);
                        random() % 4 ? desk.page.undo() : (desk.input->clearPage(true), true);
                        break;
                    }
                    case 4:
                        desk.zoom().zoomAt(0, 0, random() % 2 ? 1.1f : 0.9f);
                        desk.pen().setCurrentBrush(random() % 7);
                        break;
                    default:
                        EXPECT_NE(desk.write(trail), -1);
                        desk.renderer().notifyDrawRequest();
                }
            }
            desk.input.reset();
            calls += trace.takeUpTo();
            EXPECT_TRUE(calls.starts_with("init ") && calls.rfind("init") == 0);
            EXPECT_TRUE(calls.ends_with("release") && calls.find("release") == calls.size() - 7);
            EXPECT_TRUE(bracketsMatch(calls)) << calls;
        }
        EXPECT_TRUE(trace.onJavaThread);
        EXPECT_EQ(java.attachedThreads(), 0);
    }
    Document::flushProxy();
    EXPECT_EQ(EngineFactory::getUserObjCount(), objectsBefore);
}
