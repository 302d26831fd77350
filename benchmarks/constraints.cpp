#include <benchmark/benchmark.h>

#include "support/sketch/bridgeddrawing.h"

namespace {

/// Fifty primitives over a page: five cells, each a rough square with a diagonal, a circle that
/// touches its sides, another within, an arc, an ellipse across it and a dot.
void fillPage(support::BridgedDrawing& drawing) {
    for (int cell = 0; cell < 5; ++cell) {
        const nivu::Point origin(30.0f + 330 * (cell % 3), 40.0f + 350 * (cell / 3));
        const auto at = [&origin](float x, float y) { return origin + nivu::Point(x, y); };
        drawing.line(at(2, 1), at(251, 4));
        drawing.line(at(253, -1), at(248, 250));
        drawing.line(at(252, 253), at(-1, 248));
        drawing.line(at(1, 252), at(-2, -2));
        drawing.line(at(3, 3), at(249, 247));
        drawing.circle(at(125, 125), 122);
        drawing.circle(at(128, 123), 50);
        drawing.circle(at(125, 250), 60, 2, 176);
        drawing.ellipse(at(125, 125), 160, 70, 20.0f * cell);
        drawing.dot(at(126, 127));
    }
}

void constraintsSearchFiftyPrimitives(benchmark::State& state) {
    for (auto _ : state) {
        state.PauseTiming();
        support::BridgedDrawing drawing;
        fillPage(drawing);
        state.ResumeTiming();

        drawing.detectAll();
        drawing.addInternalConstraints();
        const kx::ConstraintList& found = drawing.constraints;
        if (found.size() < 500 || !kx::Constraint::removeConstraints(found, found).isEmpty())
            state.SkipWithError("the search found too little, or does not match itself");
        state.counters["constraints"] = found.size();
    }
    state.SetLabel("target: under 10 ms");
}
BENCHMARK(constraintsSearchFiftyPrimitives)->Unit(benchmark::kMillisecond);

}  // namespace
