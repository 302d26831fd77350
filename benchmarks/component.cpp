/*
 * Times a geometry component on pages of lines that carry length marks. `tickedLines` builds such
 * a field, and `fill` writes one field per step into an archive and restores the desk from it, so
 * no pen input is needed to get a large page. The benchmarks then change a setting, lift the pen,
 * save and restore, or undo and redo. They check the number of strokes on the page or, for undo,
 * the growth of memory and file.
 */
#include <benchmark/benchmark.h>
#include <malloc.h>

#include <filesystem>

#include "component/geometry/savedstate.h"
#include "sketch/parameters/geometryuserparams.h"
#include "support/sketch/geometrydesk.h"
#include "support/sketch/sketchfield.h"

using geometry::GeometryComponent;
using kx::ConstraintData;
using kx::InkItem;
using nivu::Point;
using support::GeometryDesk;

namespace {

/// Lines of many lengths with a tick each. Fields of another `version` share no ink.
kx::InkField tickedLines(int count, int version) {
    // Static because the lines keep a pointer to it when they leave this function with the field.
    static geometry::GeometryUserParamsListener listener;
    kx::InkField field;
    for (int n = 0; n < count; ++n) {
        // Ten lines to a row, 100 apart, with 45 between rows: n = 23 of version 1 starts at (300,
        // 91). The version moves the whole field down by one unit per step.
        const Point from(static_cast<float>(n % 10 * 100),
                         static_cast<float>(n / 10 * 45 + version));
        // The width grows by an eighth of a unit per line, from 60 to 84.875 at n = 199, so no two
        // lines of a field are equally long.
        const Point to = from + Point(60 + static_cast<float>(n) / 8, 20);
        const nivu::TimeStamp time(std::int64_t{n});
        const auto figure = support::sketch::line(from, to);
        InkItem line = InkItem::createLine(figure, time);
        line.setUserParams(std::make_shared<geometry::GeometryUserParams>(), &listener);
        field =
            support::sketch::withSegment(field, support::sketch::primitiveSegment(figure, line));

        ConstraintData length(ConstraintData::LengthRatio, ConstraintData::LengthValue);
        length.setExplicit(true);
        // Value and measured value agree, so the constraint already holds and asks for no change
        // of the line.
        length.value = length.measuredValue = (to - from).norm();
        const Point middle = Point::middle(from, to);
        kx::InkRange ink = InkItem::createConstraint(
            length.shared(), nivu::Path({middle - Point(8, 8), middle + Point(8, 8)}), time);
        // The record covers the ink of the mark and that of the line it belongs to.
        field = support::sketch::withRecord(field, length, ink.append(kx::InkRange(line)));
    }
    return field;
}

void fill(GeometryDesk& desk, int lines, int steps) {
    std::vector<kx::InkField> fields;
    for (int step = 0; step < steps; ++step)
        fields.push_back(tickedLines(lines, step));
    kx::Archive archive(kx::Archive::currentVersion);
    // The number beside the fields is the index of the last one; the earlier fields are the steps
    // before it.
    geometry::writeState(archive, {fields, steps - 1});
    const unsigned char* bytes = archive.getBytes();
    desk.component.enableExplicitDisplay(GeometryComponent::LengthValue);
    desk.restore({bytes, bytes + archive.getByteCount()});
}

void expectItems(benchmark::State& state, GeometryDesk& desk, benchmark::IterationCount count) {
    if (desk.page.strokeCount() != count)
        state.SkipWithError("the page did not come out right");
}

void componentRewrites200PrimitivesWith200Marks(benchmark::State& state) {
    GeometryDesk desk;
    fill(desk, 200, 1);
    for (auto _ : state)
        desk.component.setFloatValue(GeometryComponent::DotWidth, 5);
    // The 200 lines and their 200 marks count as strokes alike.
    expectItems(state, desk, 400);
    state.SetLabel("target: under 50 ms");
}
BENCHMARK(componentRewrites200PrimitivesWith200Marks)->Unit(benchmark::kMillisecond);

void componentPenUpOnThatPage(benchmark::State& state) {
    GeometryDesk desk(GeometryDesk::longestTimeout);
    fill(desk, 200, 1);
    float x = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // The first stroke is at x = 45 and each further one 45 to the right. They start at y =
        // 960, below the lines, which end at 19 * 45 + 20 = 875. Pen down, moves and picture
        // happen while the clock stands, so the pen up alone is timed.
        desk.component.penDown(x += 45, 960);
        for (const support::PenPoint& point : desk.pen.through({{x, 960}, {x, 1560}}))
            desk.component.penMove(point.x, point.y);
        desk.picture();
        state.ResumeTiming();
        desk.component.penUp(x, 1560);
    }
    // Each round leaves one more stroke on the page.
    expectItems(state, desk, 400 + state.iterations());
    state.SetLabel("target: under 16 ms");
}
BENCHMARK(componentPenUpOnThatPage)->Unit(benchmark::kMillisecond)->Iterations(10);

void componentSavesAndRestores30StepsOf50Primitives(benchmark::State& state) {
    GeometryDesk desk;
    fill(desk, 50, 30);
    for (auto _ : state)
        desk.restore(desk.state());
    expectItems(state, desk, 100);
    state.SetLabel("target: under 200 ms");
}
BENCHMARK(componentSavesAndRestores30StepsOf50Primitives)->Unit(benchmark::kMillisecond);

void componentUndoesAndRedoes1000TimesWithoutGrowing(benchmark::State& state) {
    constexpr double memorySlack = 256 * 1024;  // what the allocator's caches may hold
    GeometryDesk desk;
    fill(desk, 20, 2);
    // A round ends on the step where it began, so the sizes can be compared whatever the number of
    // rounds.
    const auto sizesAfter = [&](int rounds) {
        for (int i = 0; i < rounds; ++i) {
            desk.component.undo();
            desk.component.redo();
        }
        desk.picture();
        desk.document.save(false);
        // As doubles, the sizes give a negative difference when something shrinks; unsigned ones
        // would wrap around.
        return std::pair<double, double>(
            mallinfo2().uordblks, std::filesystem::file_size(desk.document.filePath().string()));
    };
    // The first 200 rounds let caches and file reach their usual size before the baseline is
    // taken.
    const auto before = sizesAfter(200);
    for (auto _ : state) {
        const auto after = sizesAfter(1000);
        state.counters["memory"] = after.first - before.first;
        state.counters["file"] = after.second - before.second;
    }
    // Memory may grow by the slack of 256 KiB, the file not by a single byte.
    if (state.counters["memory"] > memorySlack || state.counters["file"] > 0)
        state.SkipWithError("the page grows");
    state.SetLabel("target: no growth, in bytes");
}
BENCHMARK(componentUndoesAndRedoes1000TimesWithoutGrowing)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);

}  // namespace
