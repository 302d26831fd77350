#include "component/component.h"

#include "component/componentlistener.h"
#include "component/componentprivate.h"

namespace kx {

Component::Component(ComponentPrivate* driver) : d(driver) {}

Component::~Component() = default;

void Component::setComponentListener(ComponentListener* listener) {
    d->setComponentListener(listener);
}

ComponentListener* Component::getComponentListener() const {
    return d->getComponentListener();
}

void Component::setRendererDelegate(nivu::IRendererDelegate* delegate) {
    d->setRendererDelegate(delegate);
}

nivu::IRendererDelegate* Component::getRendererDelegate() const {
    return d->getRendererDelegate();
}

void Component::penDown(float x, float y) {
    d->penDown(x, y);
}

void Component::penMove(float x, float y) {
    d->penMove(x, y);
}

void Component::penUp(float x, float y) {
    d->penUp(x, y);
}

void Component::penAbort() {
    d->penAbort();
}

bool Component::failed() const {
    return errorCode() != InputMethod::Error::None;
}

InputMethod::Error Component::errorCode() const {
    return d->errorCode();
}

nivu::String Component::errorString() const {
    return d->errorString();
}

nivu::String Component::errorCodeToString(InputMethod::Error error) {
    return InputMethod::errorCodeToString(error);
}

void Component::notifyConfigured(InputMethod::Error error) {
    if (ComponentListener* const listener = d ? getComponentListener() : nullptr)
        listener->configured(this, error);
}

}  // namespace kx
