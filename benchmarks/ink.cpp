/*
 * Times operations on long fields of handwriting: grafting words into one field, cutting at a
 * place or around a word, and fontifying a word. `page` makes the frozen text. `timeOnPages`
 * passes it to a `prepare` function, which looks up what it needs outside the timing and returns a
 * callable, and the loop then times that callable alone. Comparing 2000 with 8000 words shows how
 * the cost grows.
 */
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
constexpr int mostWords = 8000;

/// Frozen words of four letters. With `upperHalfLast` the order of time is not that of the text.
InkField page(int wordCount, bool upperHalfLast) {
    support::Pen pen;
    nivu::List<Segment> words;
    // For 2000 words the pen starts 2,000,000 later than usual, and at word 1000 its clock goes
    // back to 1000. The second half of the text is thus dated before the first.
    if (upperHalfLast)
        pen.time += 1000LL * wordCount;
    for (int i = 0; i < wordCount; ++i) {
        if (upperHalfLast && i == wordCount / 2)
            pen.time = 1000;
        words.append(pen.word("word"));
        // The words at i = 9, 19 and so on end their line. Words and separators are segments
        // alike.
        words.append(pen.word(i % wordsPerLine == wordsPerLine - 1 ? "\n" : " "));
    }
    const InkField field = InkField::fromWordSegmentList(words);
    return field.taggedWith(InkTag(InkTag::Frozen, field.topLevelSegment().inkRange()));
}

void pageSizes(benchmark::internal::Benchmark* benchmark) {
    benchmark->Arg(mostWords / 4)->Arg(mostWords)->Unit(benchmark::kMillisecond);
}

/// Times one call of what `prepare` makes for a page. Small pages take turns, as many as have the
/// words of the largest: one alone would stay in the processor's cache, and the large one not.
template <class Prepare>
void timeOnPages(benchmark::State& state, bool upperHalfLast, Prepare prepare) {
    const int wordCount = static_cast<int>(state.range(0));
    std::vector<decltype(prepare(InkField()))> calls;
    // Four pages of 2000 words or one of 8000, so both sizes go through the same amount of ink.
    for (int i = 0; i < mostWords / wordCount; ++i)
        calls.push_back(prepare(page(wordCount, upperHalfLast)));
    size_t turn = 0;
    for (auto _ : state)
        benchmark::DoNotOptimize(calls[turn++ % calls.size()]());
    state.SetLabel("target: about linear in the words");
}

void inkGraftTaggedWords(benchmark::State& state, bool upperHalfLast) {
    timeOnPages(state, upperHalfLast, [](const InkField& field) {
        nivu::List<InkField> words;
        for (const Segment& word : field.segments())
            words.append(
                InkField::fromSegment(word).taggedWith(InkTag(InkTag::Frozen, word.inkRange())));
        // The list is captured by value, since the local one is gone by the time the callable
        // runs.
        return [words] { return InkField::grafted(words, Candidate::Word); };
    });
}
BENCHMARK_CAPTURE(inkGraftTaggedWords, inOrder, false)->Apply(pageSizes);
BENCHMARK_CAPTURE(inkGraftTaggedWords, upperHalfLast, true)->Apply(pageSizes);

void inkCutAt(benchmark::State& state) {
    timeOnPages(state, true, [](const InkField& field) {
        // Words and separators alternate, so segment 2 is the second word. It stands near the
        // start of the text but late in time.
        const kx::InkLocation location = field.segments()[2].begin();
        // `[=]` copies the field although the parameter is a reference; the page passed in is a
        // temporary that dies before the timing starts.
        return [=] { return field.cutAt(location); };
    });
}
BENCHMARK(inkCutAt)->Apply(pageSizes);

void inkCutAround(benchmark::State& state) {
    timeOnPages(state, true, [](const InkField& field) {
        const InkRange word = field.segments()[2].inkRange();
        return [=] { return field.cutAround(word); };
    });
}
BENCHMARK(inkCutAround)->Apply(pageSizes);

void inkFontifyRange(benchmark::State& state) {
    timeOnPages(state, true, [](const InkField& field) {
        const InkRange word = field.segments()[2].inkRange();
        // One box for each of the four letters, side by side from x = 50 to 90.
        const nivu::List<nivu::Rect> boxes = {
            {50, 90, 10, 10}, {60, 90, 10, 10}, {70, 90, 10, 10}, {80, 90, 10, 10}};
        return [=] { return kx::Formatter::fontifyRangeOnOneLine(field, word, boxes, 100, 10); };
    });
}
BENCHMARK(inkFontifyRange)->Apply(pageSizes);

}  // namespace
