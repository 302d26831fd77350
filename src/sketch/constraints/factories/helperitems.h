#pragma once

// Items that stand for nothing drawn: what a drawing is compared with or constructed by. Traces
// name them by their label, a literal of two letters.

#include <utility>

#include "sketch/items/length.h"
#include "sketch/items/slope.h"

namespace kx {

template <class T, class... Arguments>
ItemPtr labelledItem(const char* label, const BridgePtr& bridge, Arguments&&... arguments) {
    ItemPtr item = std::make_shared<T>(bridge, std::forward<Arguments>(arguments)...);
    item->label = label;
    return item;
}

/// A direction of no bridge that can take no other value.
inline ItemPtr referenceSlope(const char* label, float direction) {
    ItemPtr slope = labelledItem<Slope>(label, nullptr, direction);
    slope->singleValued = true;
    return slope;
}

/// A length that is solved from the start.
inline ItemPtr fixedLength(const BridgePtr& bridge, float value) {
    ItemPtr length = labelledItem<Length>("Fx", bridge, value);
    length->singleValued = true;
    length->trySetFromInput("init");
    return length;
}

}  // namespace kx
