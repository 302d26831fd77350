/*
 * Implements the length item: which values it accepts, when two values count as equal, how its
 * bounds tighten and how it is named for output. Two lookups connect lengths with points by way of
 * the length constraints and share one search helper. They rely on the order of items inside such
 * a constraint, the points first and the length last.
 */
#include "sketch/items/length.h"

#include <algorithm>
#include <cmath>

#include "core/portable.h"
#include "sketch/constraints/constraint.h"
#include "sketch/items/itembridge.h"

namespace kx {

using nivu::String;

namespace {

/// The items (two points, then the length) of the first length constraint that holds both, or null.
const ItemList* lengthConstraintWith(const nivu::List<Constraint>& constraints, const ItemPtr& a,
                                     const ItemPtr& b) {
    // The first match wins. Passing the same item twice is allowed and asks for that one alone, as
    // findPointsForLength does.
    for (const Constraint& constraint : constraints) {
        if (!constraint || constraint->atomicType != ConstraintData::Length)
            continue;
        const ItemList& items = constraint->items();
        if (items.size() >= 2 && std::ranges::count(items, a) > 0 &&
            std::ranges::count(items, b) > 0)
            return &items;
    }
    return nullptr;
}

}  // namespace

bool Length::fitsInBounds(float value) const {
    return !bounded || (bounds().lower < value && value < bounds().upper);
}

String Length::name(bool padded) const {
    return paddedName("Length item", padded);
}

String Length::drawId(bool padded) const {
    const BridgePtr owner = itemBridge();
    // The suffix "s" marks an unlabelled length that isn't its owner's main one.
    const bool isSubLength = !label && owner && owner->length.get() != this;
    return "l" + shortDrawId() + (isSubLength ? "s" : "") + (padded ? "  " : "");
}

bool Length::findPointsForLength(const nivu::List<Constraint>& constraints, ItemPtr length,
                                 ItemPtr& first, ItemPtr& second) {
    const ItemList* items = lengthConstraintWith(constraints, length, length);
    if (!items)
        return false;
    first = items->at(0);
    second = items->at(1);
    return true;
}

bool Length::findLengthForPoints(const nivu::List<Constraint>& constraints, ItemPtr first,
                                 ItemPtr second, ItemPtr& length) {
    const ItemList* items = lengthConstraintWith(constraints, first, second);
    // On failure the output argument keeps its old value.
    if (!items)
        return false;
    length = items->last();
    return true;
}

std::optional<float> Length::storable(float proposal) const {
    // Zero passes; NaN, infinities and negative values don't.
    if (!std::isfinite(proposal) || proposal < 0)
        return std::nullopt;
    return proposal;
}

bool Length::isSameValue(float stored, float proposal) const {
    return std::abs(stored - proposal) < precision();
}

std::optional<FloatItem::Bounds> Length::narrowed(float min, float max) const {
    const Bounds shared = bounded
                              ? Bounds{std::max(bounds().lower, min), std::min(bounds().upper, max)}
                              : Bounds{min, max};
    // Bounds of 2 to 10 narrowed by 5 to 20 give 5 to 10. If they meet in one value, nothing is
    // left, since fitsInBounds excludes both limits.
    if (shared.upper <= shared.lower)
        return std::nullopt;
    return shared;
}

void Length::reportMissingOutput() const {
    nivu::reportBug("no float output", "jni/../../../src/im/sketch/length", 60);
}

InkDebug operator<<(InkDebug debug, const Length& length) {
    return debug << static_cast<const FloatItem&>(length);
}

}  // namespace kx
