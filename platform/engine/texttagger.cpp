#include "module.h"

namespace kelantor {

extern const Module textTaggerModule;
const Module textTaggerModule = {{}, {}};

}  // namespace kelantor
