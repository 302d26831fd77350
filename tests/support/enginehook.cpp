#include "support/enginehook.h"

namespace support {
namespace {

EngineHook* current = nullptr;

/// The system's own table, which is constant only for those who call through it.
engineapi::EntryPoints& entryPoints() {
    return const_cast<engineapi::EntryPoints&>(*engineapi::entryPoints());
}

}  // namespace

EngineHook::EngineHook() : getInterface(entryPoints().kxGetInterface) {
    current = this;
    entryPoints().kxGetInterface = changedInterface;
}

EngineHook::~EngineHook() {
    entryPoints().kxGetInterface = getInterface;
    current = nullptr;
}

const void* EngineHook::changedInterface(_kxReference* engine, int32_t number) {
    const auto changed = current->tables.find(number);
    return changed != current->tables.end() ? changed->second.get()
                                            : current->getInterface(engine, number);
}

}  // namespace support
