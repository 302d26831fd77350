#include <benchmark/benchmark.h>

#include "ink/beautification/formatter.h"
#include "support/inkbuilders.h"

namespace {

using kx::Candidate;
using kx::InkField;
using kx::InkRange;
using kx::InkTag;
using kx::Segment;

constexpr int wordsPerLine = 10;

/// Frozen words of four letters. With `upperHalfLast` the order of time is not that of the text.
InkField page(int wordCount, bool upperHalfLast) {
    support::Pen pen;
    nivu::List<Segment> words;
    if (upperHalfLast)
        pen.time += 1000LL * wordCount;
    for (int i = 0; i < wordCount; ++i) {
        if (upperHalfLast && i == wordCount / 2)
            pen.time = 1000;
        words.append(pen.word("word"));
        words.append(pen.word(i % wordsPerLine == wordsPerLine - 1 ? "\n" : " "));
    }
    const InkField field = InkField::fromWordSegmentList(words);
    return field.taggedWith(InkTag(InkTag::Frozen, field.topLevelSegment().inkRange()));
}

InkField pageOf(const benchmark::State& state) {
    return page(static_cast<int>(state.range(0)), true);
}

void pageSizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(2000)->Arg(8000)->Unit(benchmark::kMillisecond);
}

constexpr const char* linear = "target: about linear in the words";

void inkGraftTaggedWords(benchmark::State& state, bool upperHalfLast) {
    nivu::List<InkField> words;
    for (const Segment& word : page(static_cast<int>(state.range(0)), upperHalfLast).segments())
        words.append(
            InkField::fromSegment(word).taggedWith(InkTag(InkTag::Frozen, word.inkRange())));
    for (auto _ : state)
        benchmark::DoNotOptimize(InkField::grafted(words, Candidate::Word));
    state.SetLabel(linear);
}
BENCHMARK_CAPTURE(inkGraftTaggedWords, inOrder, false)->Apply(pageSizes);
BENCHMARK_CAPTURE(inkGraftTaggedWords, upperHalfLast, true)->Apply(pageSizes);

void inkCutAt(benchmark::State& state) {
    const InkField field = pageOf(state);
    const kx::InkLocation location = field.segments()[2].begin();
    for (auto _ : state)
        benchmark::DoNotOptimize(field.cutAt(location));
    state.SetLabel(linear);
}
BENCHMARK(inkCutAt)->Apply(pageSizes);

void inkCutAround(benchmark::State& state) {
    const InkField field = pageOf(state);
    const InkRange word = field.segments()[2].inkRange();
    for (auto _ : state)
        benchmark::DoNotOptimize(field.cutAround(word));
    state.SetLabel(linear);
}
BENCHMARK(inkCutAround)->Apply(pageSizes);

void inkFontifyRange(benchmark::State& state) {
    const InkField field = pageOf(state);
    const InkRange word = field.segments()[2].inkRange();
    const nivu::List<nivu::Rect> boxes = {
        {50, 90, 10, 10}, {60, 90, 10, 10}, {70, 90, 10, 10}, {80, 90, 10, 10}};
    for (auto _ : state)
        benchmark::DoNotOptimize(kx::Formatter::fontifyRangeOnOneLine(field, word, boxes, 100, 10));
    state.SetLabel(linear);
}
BENCHMARK(inkFontifyRange)->Apply(pageSizes);

}  // namespace
