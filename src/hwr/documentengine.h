#pragma once

#include "hwr/trvengine.h"

namespace nivu {

/// The engine of documents, rendering and tools: one per process, made when first asked for.
class EngineFactory : public TRVEngine {
public:
    static EngineFactory* instance();

    /// How many user objects the engine allows, and has.
    static int getUserObjLimit();
    static int getUserObjCount();

private:
    EngineFactory();
};

/// The character and text environment of an engine of its own.
class JFUtils {
public:
    virtual ~JFUtils() = default;
    /// Throws std::runtime_error without an engine.
    static engineapi::Environment* env();

private:
    JFUtils();

    engineapi::Environment* environment = nullptr;
    TRVEngine engine;
};

}  // namespace nivu
