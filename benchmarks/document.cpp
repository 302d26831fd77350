/*
 * Times a document on disk: adding strokes, saving, loading, walking, erasing, selecting,
 * rewriting and storing metadata. `Desk` owns a temporary document with one page and removes it at
 * the end, and `FullDesk` also fills that page with 10,000 strokes. The benchmarks work on the
 * page through a `PageProbe` and on the file through the document. `expect` turns a wrong result
 * into an error of the benchmark, so a fast but broken run does not pass for a good one.
 */
#include "document/document.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <filesystem>

#include "document/storable/primitives.h"
#include "document/toolkit.h"
#include "support/page/pagewriting.h"

namespace {

using namespace engineapi;
using namespace nivu;
using support::PageProbe;

constexpr int fullPage = 10000;
constexpr int pointsPerStroke = 100;

/// A document of one page, whose file goes with it.
struct Desk {
    Desk() { document.addPage(); }
    ~Desk() {
        document.remove();
        Document::flushProxy();
    }

    // Must stay above `document`, which is built from it, as members are initialised in order of
    // declaration. The process id keeps parallel runs apart. Desks within one process share the
    // path, so one must be gone before the next is made.
    const String path =
        (std::filesystem::temp_directory_path() / ("benchmark-" + std::to_string(getpid())))
            .string();
    Document document{path};
};

/// In rows over a page of 1,000 by 1,000.
void fill(PageProbe& probe, int strokes = fullPage) {
    for (int i = 0; i < strokes; ++i) {
        // A hundred strokes to a row, 10 units apart both ways: stroke 1234 starts at (340, 120).
        // As each is 20 wide and 15 high, neighbours overlap.
        const Point from(static_cast<float>(i % 100 * 10), static_cast<float>(i / 100 * 10));
        probe.write(support::straightStroke(from, from + Point(20, 15), pointsPerStroke));
    }
}

// The base has added the page before `probe` asks for it. On the way out `probe` goes first, and
// then the base removes the document.
struct FullDesk : Desk {
    FullDesk() { fill(probe); }

    PageProbe probe{document.page(0)};
};

void expect(benchmark::State& state, bool holds, const char* fault) {
    if (!holds)
        state.SkipWithError(fault);
}

void documentAddAll(benchmark::State& state) {
    // The temporary desk dies at the end of the statement, so the time covers making, filling and
    // removing a document. The next round can then use the same path.
    for (auto _ : state)
        expect(state, FullDesk().probe.page.strokeCount() == fullPage, "strokes are missing");
    state.SetLabel("target: under 500 ms");
}

/// The mean says little: it holds the rare call in which a table doubles, and the page faults of
/// whichever run is the first to need new memory.
void documentAddOne(benchmark::State& state) {
    const Desk desk;
    PageProbe probe(desk.document.page(0));
    fill(probe, static_cast<int>(state.range(0)));
    const Stroke stroke = support::straightStroke({0, 0}, {9, 9}, pointsPerStroke);
    Object(probe.engine, probe.part().strokeAt(0));  // the first one indexes the page
    std::vector<std::chrono::duration<double, std::micro>> times;
    for (auto _ : state) {
        const auto start = std::chrono::steady_clock::now();
        const long id = probe.write(stroke);
        // A new stroke is the last on the page. It is read back within the timed part, so the cost
        // of keeping the index up to date counts too.
        const Object item(probe.engine, probe.part().strokeAt(probe.page.strokeCount() - 1));
        expect(state,
               IInkStorablePrivate::inkItemID(probe.engine, probe.ink.get(), item.get()) == id,
               "another id");
        times.push_back(std::chrono::steady_clock::now() - start);
    }
    std::ranges::sort(times);
    // The middle of the sorted times, index 250 of 500, which a few slow calls cannot move.
    state.counters["medianUs"] = times.empty() ? 0 : times[times.size() / 2].count();
    state.SetLabel("target: the same median on an empty and a full page");
}

void documentSave(benchmark::State& state) {
    FullDesk desk;
    for (auto _ : state)
        expect(state, desk.document.save(false), "not saved");
    state.SetLabel("target: under 500 ms");
}

void documentSaveReturns(benchmark::State& state) {
    FullDesk desk;
    for (auto _ : state) {
        // Gives each save something new to write.
        desk.probe.write(PointPrimitive(1, 1));
        expect(state, desk.document.save(true), "refused");
        // The clock stands while the save completes, so the result is the time until the call
        // returns, and no save runs on into the next round.
        state.PauseTiming();
        KBVToolkit().getFilePaths();  // waits for it
        state.ResumeTiming();
    }
    state.SetLabel("target: under 16 ms");
}

void documentLoad(benchmark::State& state) {
    FullDesk desk;
    // The file has to be complete before the loop, because each round reads it through a second
    // `Document` on the same path.
    desk.document.save(false);
    for (auto _ : state) {
        desk.document.closeDocument();
        expect(state, Document(desk.path).page(0).strokeCount() == fullPage, "strokes are missing");
    }
    state.SetLabel("target: under 500 ms");
}

void documentWalk(benchmark::State& state) {
    const FullDesk desk;
    for (auto _ : state) {
        size_t values = 0;
        for (const auto& drawn : desk.probe.walk())
            values +=
                drawn.id > 0
                    ? StrokePrivate(desk.probe.engine, drawn.item.get()).resampler().points().size()
                    : 0;
        // Three values for each point: 3 * 10,000 * 100 = 3,000,000. Items without a positive id
        // add nothing to the sum.
        expect(state, values == size_t{3} * fullPage * pointsPerStroke, "points are missing");
    }
    state.SetLabel("target: under 100 ms");
}

void documentDeleteAllAndUndo(benchmark::State& state) {
    FullDesk desk;
    Page page = desk.probe.page;
    for (auto _ : state) {
        desk.probe.erase(desk.probe.selectAll());
        // The order matters: the page must be empty before the undo and full after it. That also
        // gives the next round its strokes back.
        expect(state, page.strokeCount() == 0 && page.undo() && page.strokeCount() == fullPage,
               "not restored");
    }
    state.SetLabel("target: under 100 ms");
}

void documentTrailAndLasso(benchmark::State& state) {
    const FullDesk desk;
    const Reference engine = desk.probe.engine;
    std::vector<float> ring;
    // The ring holds x and y in turn, 8400 numbers for 4200 points, and the polygon call is given
    // the number of points.
    for (int i = 0; i < 4200; ++i)
        ring.insert(ring.end(), {500 + 320 * std::cos(i * geom::twoPI / 4200),
                                 500 + 320 * std::sin(i * geom::twoPI / 4200)});
    for (auto _ : state) {
        const Object selection = desk.probe.select([&](Reference selection, Reference) {
            // The circles follow the diagonal from 0 to 6199 / 6.2, about 999.8. Circles and
            // polygon add to the same selection.
            for (int i = 0; i < 6200; ++i) {
                const _kxCircle circle = {i / 6.2f, i / 6.2f, 8};
                call<&SelectionInterface::selectCircle>(engine, selection, &circle, selecting::add);
            }
            call<&SelectionInterface::selectPolygon>(engine, selection, ring.data(), 4200,
                                                     selecting::add);
        });
        const int count = call<&StrokeListInterface::count>(engine, selection.get());
        // The ring has an area of about 321,700, and there is one stroke per 100 square units, so
        // about 3217 lie in it. The trail adds some from outside the ring; the upper bound leaves
        // room for these and for strokes on the rim.
        expect(state, count > 3200 && count < 4200, "other strokes");
    }
    state.SetLabel("target: under 200 ms");
}

void documentRewrite(benchmark::State& state) {
    Desk desk;
    PageProbe probe(desk.document.page(0));
    const LinePrimitive line(0, 0, false, 9, 9, false);
    std::vector<PageProbe::Written> items(100, {&line});
    // Keeps the first hundred items and appends a hundred of the second kind. All point to `line`,
    // which must outlive them.
    items.resize(200, {&line, -1, true});
    const auto sizes = [&] {
        // Saved first, so that the size on disk includes the latest rewrite.
        desk.document.save(false);
        return std::pair(static_cast<double>(std::filesystem::file_size(desk.path.string())),
                         static_cast<double>(mallinfo2().uordblks));
    };
    // Rounds before the baseline, so that growth which soon levels off is not taken for a leak.
    for (int round = 0; round < 200; ++round)
        probe.rewrite(items);
    const auto [fileBefore, memoryBefore] = sizes();
    for (auto _ : state)
        probe.rewrite(items);
    const auto [file, memory] = sizes();
    state.counters["fileGrowth"] = file / fileBefore;
    // Where the allocator reports no bytes in use, the ratio is set to 1 instead of dividing by
    // zero.
    state.counters["memoryGrowth"] = memoryBefore > 0 ? memory / memoryBefore : 1;
    expect(state, file == fileBefore && memory <= memoryBefore * 1.02, "it grows");
    state.SetLabel("target: neither file nor memory grows");
}

void documentMetadata(benchmark::State& state) {
    Desk desk;
    Metadata number(1.0), dictionary;
    dictionary.setType(Metadata::DictionaryType);
    // All members point to the one `number` on the stack, so they must not be deleted through this
    // dictionary.
    for (int i = 0; i < state.range(0); ++i)
        dictionary.getDictionaryValue().insert(std::to_string(i), &number);
    for (auto _ : state) {
        Metadata read;
        desk.document.setMetadataValueForKey(dictionary, "many");
        desk.document.getMetadataForKey(read, "many");
        expect(state, read.getDictionaryValue().size() == state.range(0), "members are missing");
        // The values that were read are objects of their own, and the loop has to free them, or
        // each round would leave thousands behind.
        for (const Metadata* value : read.getDictionaryValue().values())
            delete value;
    }
    state.SetLabel("target: linear");
}

BENCHMARK(documentAddAll)->Unit(benchmark::kMillisecond);
// The fixed count limits how far the pages fill up: the empty one ends with 500 strokes, the full
// one with 10,500.
BENCHMARK(documentAddOne)->Arg(0)->Arg(fullPage)->Iterations(500)->Unit(benchmark::kMicrosecond);
// Counts the processor time of all threads, not just of the one that calls `save`.
BENCHMARK(documentSave)->Iterations(3)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
BENCHMARK(documentSaveReturns)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(documentLoad)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(documentWalk)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(documentDeleteAllAndUndo)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(documentTrailAndLasso)->Iterations(5)->Unit(benchmark::kMillisecond);
BENCHMARK(documentRewrite)->Iterations(1000)->Unit(benchmark::kMillisecond);
// Ten times the members should take about ten times as long.
BENCHMARK(documentMetadata)->Arg(2000)->Arg(20000)->Unit(benchmark::kMillisecond);

}  // namespace
