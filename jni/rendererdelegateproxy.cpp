#include "jni/rendererdelegateproxy.h"

#include "brush/parameterizedbrush.h"
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"
#include "jni/conversions.h"

namespace kx {

namespace {

using jni::JavaCall;
using jni::JavaClass;

template <class Value>
constexpr const char* nameOf = nullptr;
template <>
constexpr const char* nameOf<nivu::Stroke> = "com/quentacore/Stroke";
template <>
constexpr const char* nameOf<nivu::LinePrimitive> = "com/quentacore/LinePrimitive";
template <>
constexpr const char* nameOf<nivu::ArcPrimitive> = "com/quentacore/ArcPrimitive";
template <>
constexpr const char* nameOf<nivu::PointPrimitive> = "com/quentacore/PointPrimitive";
template <>
constexpr const char* nameOf<nivu::ConstraintInfo> = "com/quentacore/ConstraintInfo";
template <>
constexpr const char* nameOf<nivu::ParameterizedBrush> = "com/quentacore/ParameterizedBrush";

template <class Value>
constinit JavaClass classOf{nameOf<Value>};

// The Java form of what is drawn; null when it can't be made.

template <class Value>
jobject forJava(JavaCall& call, const Value& value) {
    const jmethodID constructor = call.handleConstructor(classOf<Value>);
    return constructor ? call.wrap(classOf<Value>, constructor, value) : nullptr;
}

jobject forJava(JavaCall& call, const nivu::String& name) {
    const jobject text = jni::newString(call.env, name.string());
    return call.failed() ? nullptr : text;
}

void callDelegate(JavaCall& call, jobject delegate, jmethodID method) {
    call.callVoid(delegate, method);
}

template <class Value, class... Id>
void callDelegate(JavaCall& call, jobject delegate, jmethodID method, const Value& value,
                  Id... id) {
    if (const jobject argument = forJava(call, value))
        call.callVoid(delegate, method, argument, static_cast<jlong>(id)...);
}

}  // namespace

void RendererDelegateProxyListener::hold(jobject component, jobject delegate) {
    const JavaCall call;
    if (!call.env)
        return;
    // Before the objects: the render thread may call as soon as they are there.
    for (JavaClass* type : {&classOf<nivu::Stroke>, &classOf<nivu::LinePrimitive>,
                            &classOf<nivu::ArcPrimitive>, &classOf<nivu::PointPrimitive>,
                            &classOf<nivu::ConstraintInfo>, &classOf<nivu::ParameterizedBrush>}) {
        if (!type->load(call.env))
            call.env->ExceptionClear();
    }
    peers.hold(call.env, {component, delegate});
}

template <class... Argument>
void RendererDelegateProxyListener::forward(const char* name, const char* signature,
                                            const Argument&... argument) {
    JavaCall call(this);
    const jobject delegate = call.env ? peers.borrow(call).listener : nullptr;
    if (const jmethodID method =
            delegate ? call.optionalMethod(delegate, name, signature) : nullptr)
        callDelegate(call, delegate, method, argument...);
}

void RendererDelegateProxyListener::setBrush(const nivu::ParameterizedBrush& brush) {
    forward("setBrush", "(Lcom/quentacore/ParameterizedBrush;)V", brush);
}

void RendererDelegateProxyListener::beginModelDrawUpdate() {
    forward("beginModelDrawUpdate", "()V");
}

void RendererDelegateProxyListener::endModelDrawUpdate() {
    forward("endModelDrawUpdate", "()V");
}

void RendererDelegateProxyListener::beginTemporaryDraw() {
    forward("beginTemporaryDraw", "()V");
}

void RendererDelegateProxyListener::endTemporaryDraw() {
    forward("endTemporaryDraw", "()V");
}

void RendererDelegateProxyListener::beginLayerDraw(const nivu::String& name) {
    forward("beginLayerDraw", "(Ljava/lang/String;)V", name);
}

void RendererDelegateProxyListener::endLayerDraw(const nivu::String& name) {
    forward("endLayerDraw", "(Ljava/lang/String;)V", name);
}

void RendererDelegateProxyListener::drawPendingStroke(const nivu::Stroke& stroke, long itemID) {
    forward("drawPendingStroke", "(Lcom/quentacore/Stroke;J)V", stroke, itemID);
}

void RendererDelegateProxyListener::drawLine(const nivu::LinePrimitive& line, long itemID) {
    forward("drawLine", "(Lcom/quentacore/LinePrimitive;J)V", line, itemID);
}

void RendererDelegateProxyListener::drawArc(const nivu::ArcPrimitive& arc, long itemID) {
    forward("drawArc", "(Lcom/quentacore/ArcPrimitive;J)V", arc, itemID);
}

void RendererDelegateProxyListener::drawPoint(const nivu::PointPrimitive& point, long itemID) {
    forward("drawPoint", "(Lcom/quentacore/PointPrimitive;J)V", point, itemID);
}

void RendererDelegateProxyListener::drawCenter(const nivu::PointPrimitive& focus, long itemID) {
    forward("drawCenter", "(Lcom/quentacore/PointPrimitive;J)V", focus, itemID);
}

void RendererDelegateProxyListener::beginConstraintDraw(nivu::ConstraintInfo constraint) {
    forward("beginConstraintDraw", "(Lcom/quentacore/ConstraintInfo;)V", constraint);
}

void RendererDelegateProxyListener::endConstraintDraw() {
    forward("endConstraintDraw", "()V");
}

}  // namespace kx
