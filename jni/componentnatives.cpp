#include "jni/componentnatives.h"

#include "component/geometry/geometrycomponentprivate.h"
#include "jni/archivenatives.h"
#include "jni/countedcopies.h"
#include "jni/geometryproxylistener.h"
#include "jni/proxyuserparams.h"
#include "jni/rendererdelegateproxy.h"

namespace jni {

namespace {

using Copies = CountedCopies<kx::Component>;
using Delegates = kx::RendererDelegateProxyListenerTable;
using Listeners = kx::GeometryProxyListenerTable;

/// A listener of user parameters does not know its component. It is called while a drawing is
/// beautified, for which the worker of any component may be waiting.
bool isInCallback(const kx::Component& component) {
    return JavaCall::isInCallbackOf(Listeners::find(&component)) || isInDelegate(component) ||
           kx::ProxyGeometryUserParamsListener::isInCallback();
}

template <class Listener>
kx::InkItemUserParamsListener* lasting() {
    static auto* const listener = new Listener;  // workers may still call it at exit
    return listener;
}

}  // namespace

kx::Component* copyComponent(const kx::Component& component) {
    return Copies::copy(component);
}

void setListener(kx::Component& component, jobject javaComponent,
                 const kx::ComponentListener* listener, jobject javaListener) {
    setProxy<kx::GeometryProxyListener>(
        &component, javaComponent, listener != nullptr, javaListener,
        [&](kx::ComponentListener* proxy) { component.setComponentListener(proxy); });
}

void setDelegate(kx::Component& component, jobject javaComponent,
                 const nivu::IRendererDelegate* delegate, jobject javaDelegate) {
    setProxy<kx::RendererDelegateProxyListener>(
        &component, javaComponent, delegate != nullptr, javaDelegate,
        [&](nivu::IRendererDelegate* proxy) { component.setRendererDelegate(proxy); });
}

bool isInDelegate(const kx::Component& component) {
    return JavaCall::isInCallbackOf(Delegates::find(&component));
}

void setConfig(geometry::GeometryComponent& component, const kx::InputMethodConfig& config) {
    if (isInCallback(component))
        throw JavaError{RuntimeException, "A component can't be configured by a callback"};
    component.setConfig(config);
}

void deleteComponent(kx::Component* component) {
    if (!component)
        return;
    const char* const refusal =
        isInCallback(*component) ? "A component can't be deleted by a callback" : nullptr;
    if (!Copies::drop(*component, refusal))
        return;
    NativeCall::acceptDelete();
    component->setComponentListener(nullptr);
    deleteOwner<Listeners, Delegates, Copies::Table>(component);
}

void penUp(geometry::GeometryComponent& component, int userParamsId,
           geometry::GeometryUserParamsListener* listener, jobject javaListener, float x, float y) {
    const auto userParams = std::make_shared<geometry::GeometryUserParams>(userParamsId);
    if (listener)
        component.penUpWithUserParams(x, y, userParams, geometryProxyOf(listener, javaListener));
    else
        component.penUp(x, y);
}

void setState(geometry::GeometryComponent& component, const kx::Archive& state,
              const kx::InkItemUserParamsListener* listener) {
    using geometry::GeometryUserParamsListener;
    if (!state.isReading())
        throw JavaError{RuntimeException, "The archive can't be read"};
    if (!component.getPriv()->heldPage())
        throw JavaError{RuntimeException, "The component has no page"};
    if (dynamic_cast<const GeometryUserParamsListener*>(listener))
        component.setState(state, lasting<GeometryUserParamsListener>());
    else
        component.setState(state, listener ? lasting<kx::InkItemUserParamsListener>() : nullptr);
    checkNotFailed(state);
}

}  // namespace jni
