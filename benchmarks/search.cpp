/*
 * Times an ink search at building its index and at finding a word with it. A page of made
 * handwriting is set up before the timed loop. The index goes into a memory buffer through a write
 * callback and comes back through a read callback. Hits arrive in the listener's callback, which
 * keeps just their number for a benchmark to check.
 */
#include <benchmark/benchmark.h>

#include "search/inksearch.h"
#include "support/inkbuilders.h"
#include "support/memory.h"

namespace {

/// An ink search, and a page of lines of ten words with one "ink" in each.
struct Page : kx::InkSearchListener {
    explicit Page(int words) {
        support::Writer writer;
        nivu::List<kx::InkItem> strokes;
        // One line for every ten words begun: 500 gives 50 lines, and 0 gives an empty page.
        for (int i = 0; i < words; i += 10)
            strokes.extend(support::strokes(
                writer.write("some blue ink made these words along each long line\n")));
        field = kx::InkField::fromItemList(strokes);

        kx::InputMethodConfig config;
        config.addResource(ENGINE_RESOURCES "/en_US-ak-cur.res");
        search.setListener(this);
        search.setConfig(config);
    }
    void searchCallBack(nivu::List<kx::SearchResult>& results) override { hits = results.size(); }

    support::Memory index() {
        support::Memory memory = {.bytes = {}, .step = 1 << 16};
        search.buildIndex(field, support::Memory::write, &memory, 0);
        return memory;
    }

    kx::InkField field;
    int hits = 0;
    // Declared last, so destroyed first, while the `hits` its callback writes to still exists.
    kx::InkSearch search;
};

void indexWords(benchmark::State& state) {
    Page page(static_cast<int>(state.range(0)));
    for (auto _ : state)
        page.index();
    state.SetLabel("target: under 1 s for 500, linear");
}

void findInStream(benchmark::State& state) {
    Page page(static_cast<int>(state.range(0)));
    support::Memory index = page.index();
    for (auto _ : state) {
        // The buffer keeps its read position, so each search must start again from the first byte.
        index.position = 0;
        page.search.search(page.field, "ink", support::Memory::read, &index);
    }
    if (page.hits != state.range(0) / 10)
        state.SkipWithError("not one hit in each line");
    state.SetLabel("target: under 20 ms for 500, linear");
}

void emptyCall(benchmark::State& state) {
    Page page(0);
    for (auto _ : state)
        page.search.search(page.field, "ink");
    state.SetLabel("target: under 1 ms");
}

void onTheWorker(benchmark::internal::Benchmark* benchmark) {
    // The search works on a thread of its own, so the CPU time of the benchmark's thread alone
    // would miss that work.
    benchmark->UseRealTime()->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
}

}  // namespace

BENCHMARK(indexWords)->Name("search/indexWords")->Arg(500)->Arg(2000)->Apply(onTheWorker);
BENCHMARK(findInStream)->Name("search/findInStream")->Arg(500)->Arg(2000)->Apply(onTheWorker);
BENCHMARK(emptyCall)->Name("search/emptyCall")->Apply(onTheWorker);
