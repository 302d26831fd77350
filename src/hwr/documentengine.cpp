/*
 * Makes two engines on first use, one for documents and one behind the text environment, and reads
 * user object figures from the first. A failed load is only logged for the first, while the second
 * throws.
 */
#include "hwr/documentengine.h"

#include <stdexcept>

namespace nivu {

namespace {

int userObjectProperty(int32_t property) {
    // Stays 0 if the call writes nothing.
    int32_t value = 0;
    kxGetTypeProperty(EngineFactory::instance()->handle(), engineapi::type::userObjects, property,
                      &value, sizeof value);
    return value;
}

}  // namespace

EngineFactory* EngineFactory::instance() {
    static EngineFactory factory;
    return &factory;
}

int EngineFactory::getUserObjLimit() {
    return userObjectProperty(engineapi::property::userObjectLimit);
}

int EngineFactory::getUserObjCount() {
    return userObjectProperty(engineapi::property::userObjectCount);
}

EngineFactory::EngineFactory() {
    if (load())
        Log(Log::Setup) << "Successful load of KelantorEngine library";
    else
        Log(Log::Setup) << "Engine requirements not met (" << errorString() << ")";
}

engineapi::Environment* JFUtils::env() {
    // When the constructor throws, the static remains unmade, so the next call tries again.
    static const JFUtils utils;
    return utils.environment;
}

JFUtils::JFUtils() {
    engine.load();
    environment = engineapi::environmentOf(engine.handle());
    if (!environment)
        throw std::runtime_error("Unable to create a standalone KelantorJF environment.");
}

}  // namespace nivu
