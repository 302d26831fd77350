/*
 * Defines a module that has neither types nor interfaces.
 */
#include "module.h"

namespace kelantor {

extern const Module shapeModule;
const Module shapeModule = {{}, {}};

}  // namespace kelantor
