#include "jni/geometryproxylistener.h"

namespace kx {

namespace {

constinit jni::JavaClass pointClass("com/quentacore/Point");
constinit jni::JavaClass geometryComponentClass("com/quentacore/GeometryComponent");

/// One call of a listener's method, whose first argument is the component.
class ListenerCall : public jni::JavaCall {
public:
    ListenerCall(const GeometryProxyListener* proxy, const jni::JavaPeers& peers, const char* name,
                 const char* signature)
        : JavaCall(proxy), java(env ? peers.borrow(*this) : jni::JavaPeers::Objects()) {
        if (java.owner && java.listener)
            target = optionalMethod(java.listener, name, signature);
    }

    bool isForGeometry() const {
        const jclass type = geometryComponentClass.get();
        return target && type && env->IsInstanceOf(java.owner, type);
    }

    template <class... Argument>
    void make(Argument... arguments) {
        if (target)
            callVoid(java.listener, target, java.owner, arguments...);
    }

private:
    const jni::JavaPeers::Objects java;
    jmethodID target = nullptr;
};

jobject newPoint(jni::JavaCall& call, nivu::Point point) {
    const jmethodID constructor = call.method(pointClass.get(), "<init>", "(FF)V");
    if (!constructor)
        return nullptr;
    const jobject made = call.env->NewObject(pointClass.get(), constructor, point.x(), point.y());
    return call.failed() ? nullptr : made;
}

}  // namespace

void GeometryProxyListener::hold(jobject component, jobject listener) {
    const jni::JavaCall call;
    if (!call.env)
        return;
    for (jni::JavaClass* type : {&pointClass, &geometryComponentClass}) {
        if (!type->load(call.env))
            call.env->ExceptionClear();
    }
    peers.hold(call.env, {component, listener});
}

void GeometryProxyListener::configured(Component*, InputMethod::Error error) {
    ListenerCall(this, peers, "configured", "(Lcom/quentacore/Component;I)V")
        .make(static_cast<jint>(error));
}

void GeometryProxyListener::update(Component*) {
    ListenerCall(this, peers, "update", "(Lcom/quentacore/Component;)V").make();
}

void GeometryProxyListener::selected(geometry::GeometryComponent*, nivu::Point middle, long itemID,
                                     ItemType type) {
    ListenerCall call(this, peers, "selected",
                      "(Lcom/quentacore/GeometryComponent;Lcom/quentacore/Point;JI)V");
    if (const jobject point = call.isForGeometry() ? newPoint(call, middle) : nullptr)
        call.make(point, static_cast<jlong>(itemID), static_cast<jint>(type));
}

void GeometryProxyListener::deselected(geometry::GeometryComponent*, long itemID, ItemType type) {
    ListenerCall call(this, peers, "deselected", "(Lcom/quentacore/GeometryComponent;JI)V");
    if (call.isForGeometry())
        call.make(static_cast<jlong>(itemID), static_cast<jint>(type));
}

}  // namespace kx
