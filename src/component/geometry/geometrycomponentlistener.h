#pragma once

#include "component/componentlistener.h"
#include "component/geometry/geometrycomponent.h"

namespace geometry {

/// Hears of the selection too, on the thread that changes it.
class GeometryComponentListener : public kx::ComponentListener {
public:
    /// The middle is in page units.
    virtual void selected(GeometryComponent* /*component*/, nivu::Point /*middle*/, long /*itemID*/,
                          GeometryComponent::GeometryItemType /*type*/) {}
    virtual void deselected(GeometryComponent* /*component*/, long /*itemID*/,
                            GeometryComponent::GeometryItemType /*type*/) {}
};

}  // namespace geometry
