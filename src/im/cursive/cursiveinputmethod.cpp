/*
 * Creates the private object that does this method's work, and releases the driver on destruction.
 */
#include "im/cursive/cursiveinputmethod.h"

#include "im/cursive/cursiveprivate.h"

namespace kx {

CursiveInputMethod::CursiveInputMethod(const nivu::String& name) {
    d = std::make_shared<CursivePrivate>(name, this);
}

CursiveInputMethod::~CursiveInputMethod() {
    releaseDriver();
}

}  // namespace kx
