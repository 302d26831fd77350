#include "hwr/engineapi.h"

#define DO_NOTHING(name)     \
    extern "C" void* name(); \
    void* name() {           \
        return nullptr;      \
    }
KX_ENTRY_POINTS(DO_NOTHING)
