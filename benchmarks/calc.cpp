/*
 * Times the solving of formulas held as ink, and the wait for the first update after a digit is
 * put beside a written formula. The first two benchmarks go through `solve` and check the answer.
 * The third runs a live input method, whose listener notes when a pending stroke first shows; that
 * time is atomic, so it may be written and read on different threads.
 */
#include <benchmark/benchmark.h>

#include <atomic>
#include <chrono>

#include "ink/beautification/formatter.h"
#include "support/calculation.h"
#include "support/livewriting.h"

namespace {

using kx::CalcInputMethod;
using kx::Formatter;
using kx::InkField;
using Clock = std::chrono::steady_clock;

InkField solve(const InkField& field) {
    // Made in the first call, which falls inside a timed loop, and kept for all later ones.
    static const CalcInputMethod calculator;
    return calculator.solve(field, CalcInputMethod::Cut, nullptr, 2, '.', CalcInputMethod::Degrees);
}

void solveAndWrite30Symbols(benchmark::State& state) {
    const InkField field =
        support::calculation("\\frac{12.5+3}{4}×\\sqrt[3]{27}-2^{10}+sin30×(7-1)=");
    for (auto _ : state) {
        const InkField answer = solve(field);
        for (const auto format :
             {Formatter::Text, Formatter::Spreadsheet, Formatter::MathML, Formatter::LaTeX})
            if (Formatter::formatCalcOutput(answer, format).isEmpty())
                state.SkipWithError("a notation is empty");
    }
    state.SetLabel("target: under 1 ms");
}
BENCHMARK(solveAndWrite30Symbols)
    ->Name("calc/solveAndWrite30Symbols")
    ->Unit(benchmark::kMillisecond);

void sumOf2000Symbols(benchmark::State& state) {
    // 999 times "1+" and then "1=" are 1998 + 2 = 2000 symbols with a thousand ones, so the sum
    // must be 1000.
    const InkField field = support::calculation((nivu::String("1+").repeated(999) + "1=").string());
    InkField answer;
    for (auto _ : state)
        answer = solve(field);
    if (support::symbolsUnder(kx::InkTag::Active, answer) != "1000")
        state.SkipWithError("the sum is wrong");
    state.SetLabel("target: under 50 ms");
}
BENCHMARK(sumOf2000Symbols)->Name("calc/sumOf2000Symbols")->Unit(benchmark::kMillisecond);

/// Keeps the time of the first update that shows a new stroke.
class FirstUpdate : public kx::InputMethodListener {
public:
    void update(kx::InputMethod* inputMethod) override {
        // The clock is read before the checks, so that they add nothing to the time. A default
        // time point means that no update has counted yet; updates without pending strokes leave
        // it so.
        const Clock::time_point now = Clock::now();
        if (time.load() == Clock::time_point() && !inputMethod->field().pendingStrokes().isEmpty())
            time = now;
    }

    std::atomic<Clock::time_point> time;
};

void penUpBeside100Symbols(benchmark::State& state) {
    FirstUpdate first;
    support::LiveWriting<CalcInputMethod> live("math-ak", "math-grm");
    live.putTogether(live.writer.write(nivu::String("12+3-").repeated(20).string()));
    const InkField written = live.inputMethod.field();
    const support::PenInk digit = live.writer.write("7");
    live.inputMethod.setListener(&first);
    for (auto _ : state) {
        live.inputMethod.setField(written);
        live.inputMethod.waitIdle();
        // Reset only once the input method is idle, or an update caused by `setField` could be
        // taken for that of the digit.
        first.time = Clock::time_point();
        const Clock::time_point start = Clock::now();
        live.put(digit);
        // Twenty times the five symbols "12+3-" are 100, and the digit makes 101.
        if (live.inputMethod.field().segments(kx::Candidate::Terminal).size() != 101)
            state.SkipWithError("the digit was not read");
        state.SetIterationTime(std::chrono::duration<double>(first.time.load() - start).count());
    }
    state.SetLabel("target: under 16 ms");
}
// With manual time the report uses what `SetIterationTime` was given, so restoring the field and
// waiting do not count.
BENCHMARK(penUpBeside100Symbols)
    ->Name("calc/penUpBeside100Symbols")
    ->UseManualTime()
    ->Iterations(20)
    ->Unit(benchmark::kMillisecond);

}  // namespace
