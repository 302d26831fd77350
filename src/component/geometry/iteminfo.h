#pragma once

#include "core/string.h"

namespace geometry {

/// What the application has attached to a dot, line or arc.
class ItemInfo {
public:
    /// Of no item.
    ItemInfo() = default;
    ItemInfo(const nivu::String& label, bool displayValue)
        : mLabel(label), mDisplayValue(displayValue), mValid(true) {}

    nivu::String getLabel() const { return mLabel; }
    /// Whether the item's length is to be shown.
    bool getDisplayValue() const { return mDisplayValue; }
    bool valid() const { return mValid; }

private:
    nivu::String mLabel;
    bool mDisplayValue = false;
    bool mValid = false;
};

}  // namespace geometry

namespace kx {

class Segment;

/// Context of `setItemInfoFunc`.
struct ItemInfoContext {
    nivu::String label;
    long itemID = -1;
    bool displayValue = false;
};

/// A tree rewrite that gives the information to the dot, line or arc with that page item id.
Segment setItemInfoFunc(int position, const Segment& segment, void* context);

}  // namespace kx
