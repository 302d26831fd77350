/*
 * Serves the engine's workers around a run: copies engine objects to files, counts the attachments
 * of resources, passes progress on and measures processor time. The counts matter to
 * `TRVEngine::releaseResources`, which drops a record at 0, so attaching and detaching have to
 * balance. `RunTimes` takes one stamp when made and one for each `endPhase`, and needs three of
 * those before its times are read.
 */
#include "hwr/trvse/engineworker.h"

#include <cstdio>
#include <iostream>
#include <memory>

#include "core/file.h"
#include "hwr/factory.h"

namespace kx {
namespace {

bool storeEngineObject(_kxReference* engine, _kxReference* object, const nivu::String& path) {
    nivu::File file = nivu::openFile(path, "wb");
    if (!file) {
        InkDebug(nivu::Log::Engines) << "error: cannot create the" << path << " file \n";
        return false;
    }
    // The file is closed whether storing worked or not. Buffered bytes may fail only then, so both
    // results count.
    const bool isStored = kxStoreObject(engine, object, writeFileFunc, file.get());
    return nivu::closeFile(file) && isStored;
}

}  // namespace

size_t writeFileFunc(const void* data, size_t size, void* file) {
    // With elements of one byte the result is a number of bytes, below `size` after an error.
    return std::fwrite(data, 1, size, static_cast<std::FILE*>(file));
}

size_t readFileFunc(void* buffer, size_t size, void* file) {
    return std::fread(buffer, 1, size, static_cast<std::FILE*>(file));
}

void checkGeometryModule(_kxReference* engine) {
    if (kxIsCompatible(engine, engineapi::geometryModule, engineapi::geometryModuleVersion) != 1)
        std::cerr << "The lib Kelantor2D is not linked !!" << std::endl;
}

bool attachCounted(_kxReference* engine, _kxReference* target, nivu::TRVResource* resource) {
    if (!target || !resource)
        return false;
    const std::lock_guard lock(engineFactory.resourcesMutex());
    // Raised before the engine is asked and not taken back if it refuses, so such a call needs its
    // `detachCounted` as well.
    ++resource->users;
    return engineapi::call<&engineapi::AttachmentInterface::attach>(engine, target,
                                                                    resource->object);
}

bool detachCounted(_kxReference* engine, _kxReference* target, nivu::TRVResource* resource) {
    if (!target || !resource)
        return false;
    // `detachAll` already holds this lock when it calls here, so the mutex has to let the same
    // thread in again.
    const std::lock_guard lock(engineFactory.resourcesMutex());
    --resource->users;
    return engineapi::call<&engineapi::AttachmentInterface::detach>(engine, target,
                                                                    resource->object);
}

bool passProgress(uint32_t done, uint32_t total, void (*callback)(int done, int total, void* user),
                  void* user, const std::atomic<bool>& cancelRequested) {
    // The callback hears of the progress even when a cancel was already requested; false then ends
    // the run.
    if (callback)
        callback(static_cast<int>(done), static_cast<int>(total), user);
    return !cancelRequested;
}

bool serializeInput(_kxReference* engine, _kxReference* input, int run) {
    const nivu::String path = nivu::Log::getSerializationFilePath();
    // The path is a plain prefix: no separator is put between it and the run's number.
    return !path.isEmpty() &&
           storeEngineObject(engine, input, path + nivu::String("%1.input").arg(run, 3, true));
}

void RunTimes::endPhase() {
    // Processor time of the calling thread, so all phases must end on the thread that made this
    // object.
    limits.append(nivu::TimeStamp(nivu::TimeStamp::ThreadCpuTime));
}

std::string RunTimes::name(int phase, bool wide) {
    const char* const names[] = {"setup", "run", "result", "total"};
    const bool isTotal = phase == phaseCount;
    // Phase 3 is the total, with two more semicolons: "setup;;;;" but "total;;;;;;" when not wide.
    return names[phase] + std::string((wide ? 10u : 4u) + (isTotal ? 2u : 0u), ';');
}

int64_t RunTimes::milliseconds(int phase) const {
    // Phase n lies between stamps n and n + 1: stamps 0, 5, 25, 30 give 5, 20, 5 and a total of
    // 30.
    return phase == phaseCount ? limits.last() - limits.first() : limits[phase + 1] - limits[phase];
}

}  // namespace kx
