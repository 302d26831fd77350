/*
 * Counts the users of one recognition engine for the process: the first join makes it, the last
 * leave destroys it, both under one lock. The static functions keep a second count, of their own
 * joins.
 */
#include "hwr/factory.h"

#include "core/portable.h"
#include "hwr/trvse/trvseengine.h"

namespace kx {

bool EngineFactory::createEngine() {
    const std::lock_guard lock(engineLock);
    if (!shared) {
        auto made = std::make_unique<TRVSEEngine>();
        // A failed start drops the new engine and leaves `users` alone, so the next call tries
        // again.
        if (!made->init())
            return false;
        shared = std::move(made);
    }
    ++users;
    return true;
}

void EngineFactory::releaseEngine() {
    const std::lock_guard lock(engineLock);
    if (!shared) {
        if (users != 0)
            nivu::reportAssertion("src/hwr/factory", 85);
        return;
    }
    if (--users == 0)
        shared.reset();
}

Engine* EngineFactory::engine() {
    const std::lock_guard lock(engineLock);
    return shared.get();
}

void EngineFactory::releaseUnusedResources() {
    std::unique_lock lock(engineLock);
    if (!shared)
        return;
    Engine& joined = *shared;
    ++users;
    lock.unlock();
    // Runs without the lock; the use counted above keeps the engine alive meanwhile.
    joined.releaseResources();
    releaseEngine();
}

/// Never destroyed: who leaves at exit still finds it.
EngineFactory& engineFactory = *new EngineFactory;

_kxReference* StaticEngineFactory::createEngine() {
    if (!engineFactory.createEngine())
        return nullptr;
    ++uses;
    return engineFactory.engine()->handle();
}

void StaticEngineFactory::releaseEngine() {
    int held = uses;
    // A failed exchange reloads `held`, so the count stops at 0.
    while (held > 0 && !uses.compare_exchange_weak(held, held - 1)) {
    }
    if (held > 0)
        engineFactory.releaseEngine();
}

}  // namespace kx
