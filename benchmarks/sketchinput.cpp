/*
 * Times a pen gesture on a page of beautified triangles. `measure` loads the page, waits for it to
 * settle and draws the stroke once, then puts that same stroke again and again. The listener
 * counts the gestures without editing, so each run meets the same drawing.
 */
#include <benchmark/benchmark.h>

#include "sketchpages.h"
#include "support/sketch/livesketch.h"

using namespace support;

namespace {

/// Hears of gestures and leaves the drawing as it is: what an edit costs is the beautifier's.
struct IdleHost : kx::InputMethodListener {
    void lengthGesture(kx::InputMethod*, const kx::InkRange&) override { ++heard; }
    void eraseGesture(kx::InputMethod*, const kx::InkRange&) override { ++heard; }

    benchmark::IterationCount heard = 0;
};

/// From the stroke's arrival until the input method is idle again.
template <class Draw>
void measure(benchmark::State& state, Draw draw) {
    // Made before the sketch, so it outlives the input method that holds its address.
    IdleHost host;
    LiveSketch sketch;
    sketch.inputMethod.setListener(&host);
    sketch.inputMethod.setField(sketch::pageOfTriangles().field);
    sketch.inputMethod.waitIdle();
    const PenStroke stroke = draw(sketch.pen);
    for (auto _ : state)
        sketch.put(stroke);
    // Exactly one gesture is due per run; one missing or one too many both fail.
    if (host.heard != state.iterations())
        state.SkipWithError("the gesture was not reported");
}

void sketchInputReportsATickAmong33Triangles(benchmark::State& state) {
    // (75, 132) lies about halfway along the first triangle's base, which runs from (20, 130) to
    // (130, 135).
    measure(state, [](SketchPen& pen) { return pen.tick({75, 132}, {130, 135}); });
    state.SetLabel("target: under 50 ms");
}
BENCHMARK(sketchInputReportsATickAmong33Triangles)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

void sketchInputReportsAScribbleOver33Triangles(benchmark::State& state) {
    measure(state, [](SketchPen& pen) { return pen.scribble({10, 10, 1000, 740}); });
    state.SetLabel("target: under 50 ms");
}
BENCHMARK(sketchInputReportsAScribbleOver33Triangles)
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->UseRealTime();

}  // namespace
