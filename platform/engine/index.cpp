/*
 * Defines a constant module from two empty initializers, with external linkage.
 */
#include "module.h"

namespace kelantor {

extern const Module indexModule;
const Module indexModule = {{}, {}};

}  // namespace kelantor
