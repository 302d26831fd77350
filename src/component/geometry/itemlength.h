#pragma once

#include "core/string.h"

namespace geometry {

/// The measure of an item: a length in page units, or the degrees of an angle mark.
class ItemLength {
public:
    /// Of no item.
    ItemLength() = default;
    ItemLength(float value, const nivu::String& unitLabel)
        : mValue(value), mUnitLabel(unitLabel), mValid(true) {}

    float getValue() const { return mValue; }
    /// A component always says "mm", and reads none.
    nivu::String getUnitLabel() const { return mUnitLabel; }
    bool valid() const { return mValid; }

private:
    float mValue = 0;
    nivu::String mUnitLabel;
    bool mValid = false;
};

}  // namespace geometry
