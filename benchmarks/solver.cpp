/*
 * Times the solver's parser on one short calculation and on three long or deeply nested ones; it
 * checks that an answer comes back, not which.
 */
#include <benchmark/benchmark.h>

#include "solver/parser.h"

namespace {

using kx::solver::Parser;
using nivu::String;

void solver(benchmark::State& state, const String& calculation, const char* target) {
    constexpr int options = Parser::AppendConditionalEquality | Parser::LenientNumbers;
    for (auto _ : state) {
        const String answer =
            Parser::solverParsing(calculation, options, kx::solver::WriteModeText);
        if (answer.isEmpty())
            state.SkipWithError("the calculation was refused");
    }
    state.SetLabel(target);
}

BENCHMARK_CAPTURE(solver, twentySymbols, "12.5×(3+?)-√[16]=7÷2", "target: under 30 µs")
    ->Unit(benchmark::kMicrosecond);
// The leading 1 and 49999 repeats make 50000 terms.
BENCHMARK_CAPTURE(solver, sumOf50000Terms, "1" + String("+19.99").repeated(49999),
                  "target: under 200 ms")
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(solver, barsOf50000Symbols, String("||1||").repeated(10000),
                  "target: under 200 ms")
    ->Unit(benchmark::kMillisecond);
// Each bracket adds 1 around the unknown, so it stands for ? + 200 = 5, which -195 solves.
BENCHMARK_CAPTURE(solver, unknownUnder200Brackets,
                  String("(").repeated(200) + "?" + String("+1)").repeated(200) + "=5",
                  "target: under 20 ms")
    ->Unit(benchmark::kMillisecond);

}  // namespace
