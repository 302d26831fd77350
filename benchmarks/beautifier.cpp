/*
 * Times how long a sketch takes to come out right after figures are drawn on it or a right angle
 * is asked for. The benchmarks give `measure` a drawing to start from, a step, and a type of
 * constraint with the number that must exist afterwards. `measure` repeats the step on a fresh
 * copy and checks the last outcome once the clock has stopped.
 */
#include <benchmark/benchmark.h>

#include "sketchpages.h"
#include "support/sketch/sketchjudge.h"

using namespace support::sketch;
using kx::ConstraintData;

namespace {

template <class Step>
void measure(benchmark::State& state, const Drawing& before, Step step,
             ConstraintData::TangibleType type, int expectedCount) {
    Drawing drawing;
    for (auto _ : state) {
        // Without this copy the steps would pile up on one drawing. The copying is part of the
        // measured time.
        drawing = before;
        step(drawing);
    }
    if (countOf(drawing.field, type) != expectedCount || !brokenPromises(drawing.field).empty())
        state.SkipWithError("the drawing did not come out right");
}

// Three corners in each of 33 triangles make 99 junctions, and the new line must add two.
void beautifierAddsALineTo33Triangles(benchmark::State& state) {
    measure(
        state, pageOfTriangles(),
        [](Drawing& drawing) {
            drawing.draw({line({53, 26}, {140, 8})});
        },
        ConstraintData::PointJunction, 99 + 2);
    state.SetLabel("target: under 100 ms");
}
BENCHMARK(beautifierAddsALineTo33Triangles)->Unit(benchmark::kMillisecond);

void beautifierMakesARightAngleAmong33Triangles(benchmark::State& state) {
    // The page may hold right angles already, so the expected number is counted on it and raised
    // by one.
    const Drawing page = pageOfTriangles();
    measure(
        state, page,
        [](Drawing& drawing) {
            drawing.rightAngle({20, 130}, {130, 135}, {50, 30});
        },
        ConstraintData::Perpendicularity,
        countOf(page.field, ConstraintData::Perpendicularity) + 1);
    state.SetLabel("target: under 300 ms");
}
BENCHMARK(beautifierMakesARightAngleAmong33Triangles)->Unit(benchmark::kMillisecond);

void beautifierStraightensAGridOf10By10(benchmark::State& state) {
    Figures lines;
    for (int n = 0; n < 10; ++n) {
        // The slip tilts each line: for n = 4 it is 20 % 7 = 6, so the flat line runs from (50,
        // 336) to (670, 324). The ten lines each way must still cross at 100 places.
        const auto place = static_cast<float>(90 + 60 * n), slip = static_cast<float>(n * 5 % 7);
        lines.push_back(line({50, place + slip}, {670, place - slip}));
        lines.push_back(line({place - slip, 50}, {place + slip, 670}));
    }
    measure(
        state, Drawing(), [&](Drawing& drawing) { drawing.draw(lines); },
        ConstraintData::Connection, 100);
    state.SetLabel("target: under 500 ms");
}
BENCHMARK(beautifierStraightensAGridOf10By10)->Unit(benchmark::kMillisecond);

void beautifierDrawsALineAcrossAGridOf16By16(benchmark::State& state) {
    Figures lines;
    for (int n = 0; n < 16; ++n) {
        const auto place = static_cast<float>(60 + 40 * n);
        lines.push_back(line({40, place}, {680, place}));
        lines.push_back(line({place, 40}, {place, 680}));
    }
    // The grid has 16 * 16 = 256 crossings. The new line meets all 16 upright lines, but only the
    // 7 flat ones from 140 to 380, as its ends lie 10 units outside those at 100 and 420: 256 + 16
    // + 7 = 279.
    measure(
        state, Drawing(lines).beautify(),
        [](Drawing& drawing) {
            drawing.draw({line({30, 100}, {690, 420})});
        },
        ConstraintData::Connection, 279);
    state.SetLabel("target: under 500 ms");
}
BENCHMARK(beautifierDrawsALineAcrossAGridOf16By16)->Unit(benchmark::kMillisecond);

void beautifierUnitesALineDrawn50Times(benchmark::State& state) {
    const Figures lines(50, line({100, 100}, {400, 100}));
    measure(
        state, Drawing(), [&](Drawing& drawing) { drawing.draw(lines); },
        ConstraintData::Horizontal, 1);
    state.SetLabel("target: under 500 ms");
}
BENCHMARK(beautifierUnitesALineDrawn50Times)->Unit(benchmark::kMillisecond);

}  // namespace
