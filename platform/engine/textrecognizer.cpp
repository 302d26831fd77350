#include "module.h"

namespace kelantor {

extern const Module textRecognizerModule;
const Module textRecognizerModule = {{}, {}};

}  // namespace kelantor
