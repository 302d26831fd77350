/*
 * Backs an input method with a CursivePrivate; destruction releases the driver.
 */
#include "im/cursiveinputmethod.h"

#include "im/cursiveprivate.h"

namespace kx {

CursiveInputMethod::CursiveInputMethod(const nivu::String& name) {
    // Receives `this` before construction has finished.
    d = std::make_shared<CursivePrivate>(name, this);
}

CursiveInputMethod::~CursiveInputMethod() {
    releaseDriver();
}

}  // namespace kx
