// What the Java benchmarks, in the folder java, are compared with.

#include <benchmark/benchmark.h>

#include <atomic>
#include <chrono>

#include "im/cursive/cursiveinputmethod.h"
#include "im/inputmethodlistener.h"
#include "support/pen.h"

namespace {

using Clock = std::chrono::steady_clock;

// Keeps the time of the first update since the last reset; a default time point stands for none.
struct FirstUpdate : kx::InputMethodListener {
    void update(kx::InputMethod*) override {
        Clock::time_point none;
        // Compares and stores in one step, so a later update, even from another thread, cannot
        // replace the first.
        time.compare_exchange_strong(none, Clock::now());
    }

    std::atomic<Clock::time_point> time;
};

void jni_penUpToUpdate(benchmark::State& state) {
    FirstUpdate firstUpdate;
    kx::CursiveInputMethod inputMethod;
    inputMethod.setListener(&firstUpdate);
    kx::InputMethodConfig config;
    config.addResource(ENGINE_RESOURCES "/en_US-ak-cur.res");
    config.setFreezeTimeout(250);
    inputMethod.setConfig(config);
    const support::PenStroke letter = support::Writer().write("o").front();

    for (auto _ : state) {
        inputMethod.setField(kx::InkField());
        inputMethod.waitIdle();
        // Reset once the input method is idle, so that updates caused by the new field do not
        // count.
        firstUpdate.time = Clock::time_point();
        inputMethod.penDown();
        for (const support::PenPoint& point : letter)
            inputMethod.penMove({point.x, point.y});
        const Clock::time_point penUp = Clock::now();
        inputMethod.penUp();
        inputMethod.waitReco();
        // Catches two cases: no update came, so the time is still the default one, or the first
        // came during pen down or the moves, before the pen went up.
        if (firstUpdate.time.load() < penUp)
            return state.SkipWithError("no update came after the pen up");
        state.SetIterationTime(
            std::chrono::duration<double>(firstUpdate.time.load() - penUp).count());
    }
    state.SetLabel("target: java_penUpToUpdate takes at most 1 ms more");
}
BENCHMARK(jni_penUpToUpdate)->UseManualTime()->Iterations(200)->Unit(benchmark::kMicrosecond);

}  // namespace
