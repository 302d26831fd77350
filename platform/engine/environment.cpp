#include "environment.h"

#include "module.h"

namespace kelantor {

const engineapi::EngineRecord& environmentRecord() {
    static engineapi::Environment environment = {};
    static const engineapi::EngineRecord record = {{}, &environment};
    return record;
}

extern const Module environmentModule;
const Module environmentModule = {{}, {}};

}  // namespace kelantor
