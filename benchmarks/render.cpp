/*
 * Times the drawing of a page: a move late in a long stroke, a draw request behind many notices, a
 * full redraw, the storing of a stroke, and the pen up that ends an eraser or selection gesture.
 * `fill` covers the desk's page with looped strokes from `loops`. The benchmarks that store, draw
 * or select then check that strokes really were stored, drawn or hit.
 */
#include <benchmark/benchmark.h>

#include <cmath>

#include "render/rendererdelegate.h"
#include "render/renderworker.h"
#include "support/page/drawingdesk.h"

namespace {

using nivu::NIVUTool;
using support::DrawingDesk;
using support::Trail;

/// Loops as in handwriting, a few units from one point to the next.
Trail loops(nivu::Point start, int count, float radius) {
    Trail trail;
    for (int i = 0; i < count; ++i) {
        // A loop closes after about 16 points, 2 pi / 0.4. The term angle / 8 moves the loops to
        // the right: with radius 6 the last of 50 points has an angle of 19.6 and has moved by
        // 14.7.
        const float angle = 0.4f * static_cast<float>(i);
        trail.push_back(
            start + nivu::Point(radius * (angle / 8 + std::cos(angle)), radius * std::sin(angle)));
    }
    return trail;
}

/// Strokes of 50 pen points, all over the page.
void fill(DrawingDesk& desk, std::int64_t strokes) {
    // 40 columns and 50 rows, so 2000 strokes fill the page once and further ones start again at
    // the top. Stroke 85 is in column 5 and row 2, at (140, 50).
    for (int i = 0; i < strokes; ++i)
        desk.write(loops({15.f + 25 * (i % 40), 10.f + 20 * (i / 40 % 50)}, 50, 6));
}

void render_penMoveAtThe1000thPoint(benchmark::State& state) {
    DrawingDesk desk(nullptr);
    const auto tool = static_cast<NIVUTool>(state.range(0));
    const auto smoothing = static_cast<nivu::ParameterizedBrush::Smoothing>(state.range(1));
    // Pen, selector and eraser all get the smoothing, so it applies whichever tool this run picks.
    desk.pen().setSmoothingType(smoothing);
    desk.selector().setSmoothingType(smoothing);
    desk.input->eraser()->setSmoothingType(smoothing);
    desk.input->setCurrentTool(tool);
    const Trail trail = loops({20, 500}, 1050, 15);
    desk.begin({trail.begin(), trail.begin() + 1000});
    // Fifty points are left for the fifty iterations set below. More iterations would read past
    // the end of the trail.
    auto next = trail.begin() + 1000;
    for (auto _ : state) {
        desk.input->penMove(next->x(), next->y());
        ++next;
    }
    state.SetLabel("target: under 4 ms");
}
// Three tools with four kinds of smoothing make twelve runs.
BENCHMARK(render_penMoveAtThe1000thPoint)
    ->ArgNames({"tool", "smoothing"})
    ->ArgsProduct({{0, 2, 3}, {0, 1, 2, 3}})
    ->Iterations(50)
    ->Unit(benchmark::kMillisecond);

void render_requestBehindWaitingOnes(benchmark::State& state) {
    nivu::PageRenderer renderer(nullptr);
    // The notices go in before the clock starts, so the loop times the draw requests alone.
    for (int i = 0; i < state.range(0); ++i)
        renderer.notifyBrushChanged({});
    for (auto _ : state)
        renderer.notifyDrawRequest();
    state.SetLabel("target: the same behind any number");
}
BENCHMARK(render_requestBehindWaitingOnes)->Arg(0)->Arg(100000);

void render_fullDraw(benchmark::State& state) {
    DrawingDesk desk(nullptr);
    fill(desk, state.range(0));
    struct : nivu::IRendererDelegate {
        // Counts the strokes that come with an id; -1 stands for none.
        void drawPendingStroke(const nivu::Stroke&, long id) override { drawn += id != -1; }
        std::int64_t drawn = 0;
    } delegate;
    // Declared after the delegate it points to, and therefore destroyed before it.
    nivu::RenderWorker worker(nivu::HeldPage(&desk.page), &delegate);
    for (auto _ : state)
        worker.drawPage();
    // The count runs over all iterations: 5 draws of 2000 strokes must give 10,000.
    if (delegate.drawn != state.range(0) * state.iterations())
        state.SkipWithError("strokes are missing");
    state.SetLabel("target: linear, under 200 ms for 2000");
}
BENCHMARK(render_fullDraw)->Arg(500)->Arg(2000)->Iterations(5)->Unit(benchmark::kMillisecond);

void render_storeStroke(benchmark::State& state) {
    DrawingDesk desk(nullptr);
    fill(desk, state.range(0));
    const Trail trail = loops({500, 500}, 50, 6);
    for (auto _ : state) {
        state.PauseTiming();
        desk.begin(trail);
        state.ResumeTiming();
        // Set to -1 in each round, so that an id left from the round before cannot hide a failure.
        long id = -1;
        desk.pen().penUp({trail.back().x(), trail.back().y(), 1}, id, true, {}, "Default");
        if (id == -1)
            state.SkipWithError("not stored");
    }
    state.SetLabel("target: the same on a full page");
}
// Each round leaves its stroke on the page, so the empty one ends with 100.
BENCHMARK(render_storeStroke)->Arg(0)->Arg(2000)->Iterations(100)->Unit(benchmark::kMicrosecond);

/// Times the pen up.
void gestureOnFullPage(benchmark::State& state, NIVUTool tool, NIVU_SELECTION_TOOL gesture,
                       const Trail& trail) {
    DrawingDesk desk(nullptr);
    fill(desk, 2000);
    desk.selector().setCurrentSelectionTool(gesture);
    desk.input->setCurrentTool(tool);
    for (auto _ : state) {
        state.PauseTiming();
        desk.begin(trail);
        state.ResumeTiming();
        desk.input->penUp(trail.back().x(), trail.back().y());
        state.PauseTiming();
        // The undo runs only if strokes have gone, and puts them back for the next round. If
        // nothing was erased, the gesture must have left a selection instead.
        const bool erased = desk.page.strokeCount() < 2000 && desk.page.undo();
        if (!erased && desk.selector().selectedTags("ItemID").empty())
            state.SkipWithError("nothing was hit");
        state.ResumeTiming();
    }
    state.SetLabel("target: under 200 ms");
}

// The trail is 707 * sqrt(2), about 1000 units long, with 200 points. The eraser needs no
// selection tool, so it passes an empty value.
void render_eraserTrail(benchmark::State& state) {
    gestureOnFullPage(state, NIVUTool::Eraser, {},
                      support::straightTrail({100, 100}, {807, 807}, 200));
}
void render_lasso(benchmark::State& state) {
    gestureOnFullPage(state, NIVUTool::Selector, NIVU_SELECTION_TOOL::Lasso,
                      support::roundTrail({512, 512}, 318, 400));
}
// Two opposite corners are enough for the rectangle, and the tap below goes down and up at a
// single point.
void render_rectangle(benchmark::State& state) {
    gestureOnFullPage(state, NIVUTool::Selector, NIVU_SELECTION_TOOL::Rectangle,
                      {{100, 100}, {900, 900}});
}
void render_tap(benchmark::State& state) {
    gestureOnFullPage(state, NIVUTool::Selector, NIVU_SELECTION_TOOL::Tap, {{500, 500}});
}
BENCHMARK(render_eraserTrail)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(render_lasso)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(render_rectangle)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(render_tap)->Iterations(5)->Unit(benchmark::kMillisecond);

}  // namespace
