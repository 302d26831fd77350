#pragma once

#include <atomic>

#include "core/timestamp.h"
#include "hwr/factory.h"
#include "ink/field/inkfield.h"
#include "ink/inkdebug.h"

/// What the recognisers, the analyzer and the indexer have in common around a run of the engine.

namespace kx {

// Stream callbacks on a std::FILE, which is the user data.
kxWriteCallback writeFileFunc;
kxReadCallback readFileFunc;

/// Says on the standard error stream when the engine lacks the geometry of strokes.
void checkGeometryModule(_kxReference* engine);

// Attaching resources to engine objects. Each attachment is a user of the resource, also where the
// engine refuses it. Both take the factory's resources lock; without target or resource they do
// nothing and return false.
bool attachCounted(_kxReference* engine, _kxReference* target, nivu::TRVResource* resource);
bool detachCounted(_kxReference* engine, _kxReference* target, nivu::TRVResource* resource);

/// Detaches all and empties the list; the log tells of each.
template <class Worker>
void detachAll(const Worker& worker, const nivu::TRVEngine& engine, _kxReference* target,
               nivu::List<nivu::TRVResource*>& resources, const char* logText) {
    const std::lock_guard lock(engineFactory.resourcesMutex());
    for (nivu::TRVResource* resource : resources) {
        detachCounted(engine.handle(), target, resource);
        InkDebug(nivu::Log::Engines) << worker << logText << resource->path << engine.errorString();
    }
    resources.clear();
}

/// Hands a report of the engine on to the caller's callback, which may be null, and tells whether
/// the run goes on.
bool passProgress(uint32_t done, uint32_t total, void (*callback)(int done, int total, void* user),
                  void* user, const std::atomic<bool>& cancelRequested);

/// Writes a copy of an engine input to "<serialisation path of the log><run>.input". False when
/// that is switched off or fails.
bool serializeInput(_kxReference* engine, _kxReference* input, int run);

/// The processor time that a run takes, from its making on: setup, run, result.
class RunTimes {
public:
    void endPhase();
    /// What a recognition took and what it read.
    template <class Worker>
    void logRecognition(const Worker& worker, int run, bool isOracle,
                        const InkField& result) const {
        if (!nivu::Log::isActive(nivu::Log::Runs))
            return;
        log(worker, "recognize", run, !isOracle);
        InkDebug(nivu::Log::Runs) << worker << "recognize" << run << "label;"
                                  << result.selectedLabel().replace("\n", "¶");
    }
    /// After all three phases; `wide` pads the names as far as those of longer runs.
    template <class Worker>
    void log(const Worker& worker, const char* activity, int run, bool wide) const {
        for (int phase = 0; phase <= phaseCount; ++phase)
            InkDebug(nivu::Log::Runs)
                << worker << activity << run << name(phase, wide) << milliseconds(phase) << ";ms";
    }

private:
    static constexpr int phaseCount = 3;
    static std::string name(int phase, bool wide);
    int64_t milliseconds(int phase) const;

    nivu::List<nivu::TimeStamp> limits = {nivu::TimeStamp(nivu::TimeStamp::ThreadCpuTime)};
};

}  // namespace kx
