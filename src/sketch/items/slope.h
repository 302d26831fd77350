#pragma once

#include "core/plane.h"
#include "sketch/items/floatitem.h"

namespace kx {

/// The direction of a line or of an ellipse's major axis, in (-PI, PI]; a half turn makes it
/// another. Takes any angle and wraps it. Bounds run from `min` upwards to `max`, also through PI.
class Slope : public FloatItem {
public:
    /// How many directions of a half turn attract the ends of arcs.
    static constexpr int NbAngleAttractions = 4;

    Slope(const BridgePtr& bridge, float drawn) : FloatItem(bridge, nivu::normalizedAngle(drawn)) {}

    bool fitsInBounds(float value) const override;
    nivu::String name(bool padded) const override;
    nivu::String drawId(bool padded) const override;

private:
    float precision() const override { return SlopePrecision; }
    std::optional<float> storable(float proposal) const override;
    bool isSameValue(float stored, float proposal) const override;
    std::optional<Bounds> narrowed(float min, float max) const override;
    float shown(float value) const override;
    void reportMissingOutput() const override;
};

InkDebug operator<<(InkDebug debug, const Slope& slope);

}  // namespace kx
