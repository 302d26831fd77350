/*
 * Times two parts of the sketch geometry: taking ink items through a solved bridge and back, and
 * crossing two ellipses. The items are made once, before the loop. Each run builds new bridges
 * from them, so no run works on another's result.
 */
#include <benchmark/benchmark.h>

#include "sketch/constraints/constraint.h"
#include "support/sketch/figures.h"

namespace {

using namespace support::figures;
using nivu::geom::PI;

/// Lines, circles, ellipses and both kinds of arc, of the sizes that are drawn on a page.
std::vector<kx::InkItem> primitives(int count) {
    Dice dice;
    std::vector<kx::InkItem> items;
    for (int i = 0; i < count; ++i) {
        const nivu::Point at = dice.onPage();
        const float radius = dice.between(20, 200), angle = dice.between(-PI, PI);
        // A toss picks a whole turn, which closes the shape, or else an arc of up to 5 radians
        // either way.
        const float sweep = dice.toss() ? nivu::geom::twoPI : dice.between(-5, 5);
        // The remainder chooses: 0 is a line, 1 a circle, as radius / 1 leaves both radii equal,
        // and 2 an ellipse.
        if (i % 3 == 0)
            items.push_back(itemOf(line(at, dice.onPage())));
        else
            items.push_back(itemOf(ellipse(at, radius, radius / (i % 3), angle, angle, sweep)));
    }
    return items;
}

void bridgeAndWriteBack(benchmark::State& state) {
    const std::vector<kx::InkItem> items = primitives(1000);
    for (auto _ : state) {
        for (const kx::InkItem& item : items) {
            const kx::BridgePtr bridge = solved(bridgeOf(item));
            bridge->correctExtremities();
            bridge->updatePrimitives({});
            // Equal parameters mean the write-back changed nothing, so here equality is the
            // failure.
            if (bridge->inkItems.first().typeParams() == item.typeParams())
                state.SkipWithError("a primitive was not written back");
        }
    }
    state.SetLabel("target: under 20 ms");
}
BENCHMARK(bridgeAndWriteBack)->Name("sketch/bridgeAndWriteBack1000")->Unit(benchmark::kMillisecond);

void crossEllipses(benchmark::State& state) {
    const auto a = kx::Intersection::createEllipse(512, 384, 300, 500, 0.1f);
    const auto b = kx::Intersection::createEllipse(512, 384, 380, 440, -0.2f);
    for (auto _ : state) {
        // Both share a centre; 380 exceeds 300 but 440 is less than 500, so each sticks out of the
        // other at two ends: four crossings.
        if (a.intersected(b).size() != 4)
            state.SkipWithError("not four crossings");
    }
    state.SetLabel("target: under 1 ms");
}
BENCHMARK(crossEllipses)->Name("sketch/crossPageSizedEllipses")->Unit(benchmark::kMillisecond);

}  // namespace
