#pragma once

#include "sketch/items/floatitem.h"

namespace kx {

class Constraint;

/// The length of a line, the radius of a circle, or the major axis of an ellipse. Never negative.
class Length : public FloatItem {
public:
    Length(const BridgePtr& bridge, float drawn) : FloatItem(bridge, drawn) {}

    bool fitsInBounds(float value) const override;
    nivu::String name(bool padded) const override;
    nivu::String drawId(bool padded) const override;

    /// The two points of the first length constraint that holds the item; false when none does.
    static bool findPointsForLength(const nivu::List<Constraint>& constraints, ItemPtr length,
                                    ItemPtr& first, ItemPtr& second);
    /// The length of the first length constraint that holds both points; false when none does.
    static bool findLengthForPoints(const nivu::List<Constraint>& constraints, ItemPtr first,
                                    ItemPtr second, ItemPtr& length);

private:
    float precision() const override { return LengthPrecision; }
    std::optional<float> storable(float proposal) const override;
    bool isSameValue(float stored, float proposal) const override;
    std::optional<Bounds> narrowed(float min, float max) const override;
    float shown(float value) const override { return value; }
    void reportMissingOutput() const override;
};

InkDebug operator<<(InkDebug debug, const Length& length);

}  // namespace kx
