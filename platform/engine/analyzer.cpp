#include "module.h"

namespace kelantor {

extern const Module analyzerModule;
const Module analyzerModule = {{}, {}};

}  // namespace kelantor
