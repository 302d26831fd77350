#pragma once

#include <map>

#include "hwr/enginecalls.h"

namespace support {

/// Puts a test's own operations in the place of the engine's, for all engines and as long as it
/// lives. One at a time, and not beside other threads.
class EngineHook {
public:
    EngineHook();
    ~EngineHook();
    EngineHook(const EngineHook&) = delete;
    EngineHook& operator=(const EngineHook&) = delete;

    /// The operations of an interface, to be changed in place. They begin as the engine's own.
    template <class Interface>
    Interface& operations(_kxReference* engine) {
        auto& table = tables[Interface::number];
        if (!table)
            table = std::make_shared<Interface>(
                *static_cast<const Interface*>(getInterface(engine, Interface::number)));
        return *std::static_pointer_cast<Interface>(table);
    }

private:
    static const void* changedInterface(_kxReference* engine, int32_t number);

    kxGetInterface_t* const getInterface;
    std::map<int32_t, std::shared_ptr<void>> tables;
};

}  // namespace support
