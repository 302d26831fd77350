/*
 * Makes the driver, which gets a pointer back to this object, and releases it on destruction.
 */
#include "im/isolated/isolatedinputmethod.h"

#include "im/isolated/isolatedprivate.h"

namespace kx {

IsolatedInputMethod::IsolatedInputMethod(const nivu::String& name) {
    d = std::make_shared<IsolatedPrivate>(name, this);
}

IsolatedInputMethod::~IsolatedInputMethod() {
    releaseDriver();
}

}  // namespace kx
