#pragma once

#include "component/component.h"
#include "component/geometry/geometryrendererdelegate.h"
#include "jni/proxyregistry.h"

namespace kx {

/// Stands on a component for its Java delegate, and calls the method of the same name with copies
/// that Java owns. Background, page size, frame, fit and zoom are not passed on.
///
/// A call is dropped without a word when the proxy holds no delegate, or that lacks the method.
class RendererDelegateProxyListener final : public nivu::GeometryRendererDelegate {
public:
    RendererDelegateProxyListener() = default;
    RendererDelegateProxyListener(jobject component, jobject delegate) {
        hold(component, delegate);
    }
    ~RendererDelegateProxyListener() override { releasePeers(); }

    /// Keeps both objects from being collected, in place of those of before.
    void hold(jobject component, jobject delegate);
    void releasePeers() { peers.release(); }

    void setBrush(const nivu::ParameterizedBrush& brush) override;
    void beginModelDrawUpdate() override;
    void endModelDrawUpdate() override;
    void beginTemporaryDraw() override;
    void endTemporaryDraw() override;
    void beginLayerDraw(const nivu::String& name) override;
    void endLayerDraw(const nivu::String& name) override;
    void drawPendingStroke(const nivu::Stroke& stroke, long itemID) override;
    void drawLine(const nivu::LinePrimitive& line, long itemID) override;
    void drawArc(const nivu::ArcPrimitive& arc, long itemID) override;
    void drawPoint(const nivu::PointPrimitive& point, long itemID) override;
    void drawCenter(const nivu::PointPrimitive& focus, long itemID) override;
    void beginConstraintDraw(nivu::ConstraintInfo constraint) override;
    void endConstraintDraw() override;

private:
    template <class... Argument>
    void forward(const char* name, const char* signature, const Argument&... argument);

    jni::JavaPeers peers;
};

class RendererDelegateProxyListenerTable
    : public jni::ProxyRegistry<RendererDelegateProxyListener, Component> {
public:
    static RendererDelegateProxyListener* getRendererDelegateProxyForGeometryComponent(
        const Component* owner) {
        return find(owner);
    }
};

}  // namespace kx
