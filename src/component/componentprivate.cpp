/*
 * Keeps a component's listener and the error of its configuration behind one mutex, and passes the
 * outcome of configuring on to the facade. A failure enters through setError, is read through
 * errorCode and errorString, and goes away through clearError. The mutex is not recursive, so none
 * of these methods may be called while it is held.
 */
#include "component/componentprivate.h"

#include "component/component.h"
#include "render/pagerenderer.h"

namespace kx {

using Error = InputMethod::Error;

ComponentPrivate::ComponentPrivate(Component* component)
    : PageInputDispatcher(nullptr, new nivu::PageRenderer(nullptr)), mComponent(component) {}

void ComponentPrivate::setComponentListener(ComponentListener* listener) {
    const StateLock state(mStateMutex);
    mListener = listener;
}

ComponentListener* ComponentPrivate::getComponentListener() const {
    const StateLock state(mStateMutex);
    return mListener;
}

void ComponentPrivate::setRendererDelegate(nivu::IRendererDelegate* delegate) {
    const StateLock state(mStateMutex);
    renderer()->setRendererDelegate(delegate);
}

nivu::IRendererDelegate* ComponentPrivate::getRendererDelegate() const {
    const StateLock state(mStateMutex);
    return renderer()->getRendererDelegate();
}

void ComponentPrivate::notifyConfigured(Error error, const nivu::String& message) {
    if (errorCode() != Error::None)
        return;
    if (error != Error::None)
        setError(error, message);
    // Reached with the mutex free, since errorCode and setError have each let go of it, so what is
    // called here may read the error.
    mComponent->notifyConfigured(error);
}

void ComponentPrivate::setError(Error error, const nivu::String& message) {
    const StateLock state(mStateMutex);
    // A stored 2 keeps out a 3, but a 1 or another 2 replaces both code and message.
    if (mErrorCode != Error::None && mErrorCode < error)
        return;
    mErrorCode = error;
    mErrorMessage = message;
}

void ComponentPrivate::clearError(Error error) {
    const StateLock state(mStateMutex);
    // A stored 2 survives a call with 3 and is cleared by one with 2 or 1.
    if (mErrorCode < error)
        return;
    mErrorCode = Error::None;
    mErrorMessage.clear();
}

Error ComponentPrivate::errorCode() const {
    const StateLock state(mStateMutex);
    return mErrorCode;
}

nivu::String ComponentPrivate::errorString() const {
    const StateLock state(mStateMutex);
    const nivu::String text = InputMethod::errorCodeToString(mErrorCode);
    return mErrorMessage.isEmpty() ? text : text + " (" + mErrorMessage + ")";
}

}  // namespace kx
