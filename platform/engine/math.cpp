/*
 * Defines a mathModule that offers no types and no interfaces.
 */
#include "module.h"

namespace kelantor {

extern const Module mathModule;
const Module mathModule = {{}, {}};

}  // namespace kelantor
