#pragma once

#include "component/geometry/geometrycomponentlistener.h"
#include "jni/proxyregistry.h"

namespace kx {

/// Stands on a component for its Java listener, and calls the method of the same name with the Java
/// object on which that was set.
///
/// A call is dropped without a word when the proxy holds no listener, or that lacks the method; the
/// two of the selection also when that object is no GeometryComponent.
class GeometryProxyListener final : public geometry::GeometryComponentListener {
public:
    using ItemType = geometry::GeometryComponent::GeometryItemType;

    GeometryProxyListener() = default;
    GeometryProxyListener(jobject component, jobject listener) { hold(component, listener); }
    ~GeometryProxyListener() override { releasePeers(); }

    /// Keeps both objects from being collected, in place of those of before.
    void hold(jobject component, jobject listener);
    void releasePeers() { peers.release(); }

    void configured(Component* component, InputMethod::Error error) override;
    void update(Component* component) override;
    void selected(geometry::GeometryComponent* component, nivu::Point middle, long itemID,
                  ItemType type) override;
    void deselected(geometry::GeometryComponent* component, long itemID, ItemType type) override;

private:
    jni::JavaPeers peers;
};

class GeometryProxyListenerTable : public jni::ProxyRegistry<GeometryProxyListener, Component> {
public:
    static GeometryProxyListener* getProxyForGeometryComponent(const Component* owner) {
        return find(owner);
    }
};

}  // namespace kx
