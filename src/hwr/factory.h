#pragma once

#include <atomic>
#include <memory>
#include <mutex>

#include "hwr/trvengine.h"

namespace kx {

class Analyzer;
class HandwritingIndexer;
class HandwritingRecognizer;

/// The engine of the recognition side: makes the workers, which must go before it does.
class Engine : public nivu::TRVEngine {
public:
    virtual bool init() = 0;
    virtual std::unique_ptr<HandwritingRecognizer> createHandwritingRecognizer() = 0;
    virtual std::unique_ptr<HandwritingRecognizer> createCalcRecognizer() = 0;
    virtual std::unique_ptr<HandwritingRecognizer> createShapeRecognizer() = 0;
    virtual std::unique_ptr<HandwritingIndexer> createHandwritingIndexer() = 0;
    virtual std::unique_ptr<Analyzer> createAnalyzer() = 0;
};

/// The one recognition engine of the process, there while somebody uses it.
class EngineFactory {
public:
    /// Joins the engine, making it when there is none. Who got false has not joined and must not
    /// call `releaseEngine`.
    bool createEngine();
    /// Leaves it; the last one out destroys it.
    void releaseEngine();
    /// Null while there is none. Only for who has joined: else its last user may destroy it at any
    /// moment.
    Engine* engine();
    /// Frees the resources that no recogniser uses, if there is an engine. For anybody.
    void releaseUnusedResources();
    /// Guards the engine's resources and their user counts. Held over loading and attaching, so
    /// that nobody releases a resource in between. Taken before the engine's own lock.
    std::recursive_mutex& resourcesMutex() { return resourcesLock; }

private:
    std::recursive_mutex engineLock;  ///< guards the two fields below
    std::unique_ptr<Engine> shared;
    int users = 0;
    std::recursive_mutex resourcesLock;
};

extern EngineFactory& engineFactory;

/// Joining and leaving, for the Java binding.
class StaticEngineFactory {
public:
    static _kxReference* createEngine();
    /// Gives back a use that `createEngine` above took, never somebody else's.
    static void releaseEngine();

private:
    static inline std::atomic<int> uses{0};
};

}  // namespace kx
