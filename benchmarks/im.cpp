#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <ctime>
#include <optional>
#include <vector>

#include "im/cursive/cursiveinputmethod.h"
#include "support/livewriting.h"

namespace {

using Page = support::LiveWriting<kx::CursiveInputMethod>;

constexpr int wordsPerLine = 10;

/// Milliseconds on the wall, and those that all threads of the process have worked.
struct Times {
    double wall, cpu;

    static Times now() {
        const std::chrono::duration<double, std::milli> wall =
            std::chrono::steady_clock::now().time_since_epoch();
        return {wall.count(), 1000.0 * static_cast<double>(std::clock()) / CLOCKS_PER_SEC};
    }
    Times operator-(const Times& start) const { return {wall - start.wall, cpu - start.cpu}; }
};

double median(std::vector<Times> times, double Times::*clock) {
    std::ranges::sort(times, {}, clock);
    return times[times.size() / 2].*clock;
}

/// Times the updates that follow each pen up.
class Stopwatch : public kx::InputMethodListener {
public:
    /// Returns when the input method is idle.
    void draw(kx::InputMethod& inputMethod, const support::PenStroke& stroke) {
        inputMethod.penDown();
        for (const support::PenPoint& point : stroke)
            inputMethod.penMove(nivu::Point(point.x, point.y));
        const int itemCount = itemsRead(inputMethod);
        {
            const std::lock_guard lock(mutex);
            waiting = Stroke{Times::now(), itemCount};
        }
        inputMethod.penUp();
        inputMethod.waitIdle();
    }

    void update(kx::InputMethod* inputMethod) override {
        const Times now = Times::now();
        const int itemCount = itemsRead(*inputMethod);
        const std::lock_guard lock(mutex);
        if (!waiting)
            return;
        if (!std::exchange(waiting->isAnswered, true))
            toFirstUpdate.push_back(now - waiting->penUp);
        if (itemCount > waiting->itemsBefore) {
            toReading.push_back(now - waiting->penUp);
            waiting.reset();
        }
    }

    std::vector<Times> toFirstUpdate, toReading;

private:
    struct Stroke {
        Times penUp;
        int itemsBefore;
        bool isAnswered = false;
    };

    static int itemsRead(const kx::InputMethod& inputMethod) {
        return inputMethod.field().topLevelSegment().inkRange().rangeCount();
    }

    std::mutex mutex;  ///< guards the stroke; no other lock is taken under it
    std::optional<Stroke> waiting;
};

/// Writes line by line, so that the words have their alternatives. Returns the text.
std::string fill(Page& page, int wordCount) {
    const char* const words[] = {"hello", "world", "this", "line",  "next", "more",
                                 "again", "word",  "page", "house", "near"};
    page.writer.wait(-24 * 3600000);  // the last line is long ago as well
    std::string text;
    for (int i = 0; i < wordCount;) {
        std::string line;
        for (int k = 0; k < wordsPerLine; ++k, ++i)
            line += words[i % std::size(words)] + std::string(k + 1 < wordsPerLine ? " " : "\n");
        page.putTogether(page.writer.write(line));
        text += line;
    }
    return text;
}

/// The time is the median from pen up to the first update; "read" is that to the update that has
/// read the stroke. The medians leave out the first stroke of the line, which waits on purpose.
void imStrokeAtTheFootOfAPage(benchmark::State& state, int wordCount, const char* target) {
    Stopwatch stopwatch;
    Page page("en_US-ak-cur");
    const std::string more = "some more words on a page";
    const std::string text = fill(page, wordCount) + more;
    page.inputMethod.setListener(&stopwatch);
    for (auto _ : state) {
        for (const support::PenStroke& stroke : page.writer.write(more))
            stopwatch.draw(page.inputMethod, stroke);
        if (page.inputMethod.field().selectedLabel() != text.c_str())
            return state.SkipWithError("the page was misread");
        state.SetIterationTime(median(stopwatch.toFirstUpdate, &Times::wall) / 1000);
    }
    state.counters["first_ms"] = median(stopwatch.toFirstUpdate, &Times::wall);
    state.counters["first_cpu_ms"] = median(stopwatch.toFirstUpdate, &Times::cpu);
    state.counters["read_ms"] = median(stopwatch.toReading, &Times::wall);
    state.counters["read_cpu_ms"] = median(stopwatch.toReading, &Times::cpu);
    state.SetLabel(target);
}

void once(benchmark::internal::Benchmark* benchmark) {
    benchmark->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(imStrokeAtTheFootOfAPage, 20, 20, "target: under 2 ms, read under 4 ms")
    ->Apply(once);
BENCHMARK_CAPTURE(imStrokeAtTheFootOfAPage, 200, 200, "target: under that of 500")->Apply(once);
BENCHMARK_CAPTURE(imStrokeAtTheFootOfAPage, 500, 500, "target: about 10 ms, read about 15 ms")
    ->Apply(once);
BENCHMARK_CAPTURE(imStrokeAtTheFootOfAPage, 2000, 2000, "target: at most 5 times that of 500")
    ->Apply(once);

}  // namespace
