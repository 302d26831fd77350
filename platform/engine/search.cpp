/*
 * Defines a module that offers no types and no interfaces.
 */
#include "module.h"

namespace kelantor {

extern const Module searchModule;
const Module searchModule = {{}, {}};

}  // namespace kelantor
