// The constraints that hold within one primitive.

#include <algorithm>

#include "sketch/constraints/constraint.h"
#include "sketch/constraints/existenceconstraintimpl.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/constraints/lengthsumconstraintimpl.h"
#include "sketch/constraints/projectionconstraintimpl.h"
#include "sketch/constraints/slopeconstraintimpl.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

/// What makes the items of a bridge one figure. Points that the bridge has lost are empty in it.
ConstraintList tiesOf(const ItemBridge& bridge) {
    // Each branch hands over ties without checking their items. A lost point may therefore sit in
    // them as an empty item, and createInternalBridgeConstraints has to filter the list before
    // anyone solves with it.
    constexpr auto none = ConstraintData::NoTangibleType;
    const float lengthTolerance = 0.1f * Constraint::LengthTolerance;
    const auto extremity = [&bridge](int n) { return bridge.point(SketchPoint::Extremities, n); };
    const auto focus = [&bridge](int n) { return bridge.point(SketchPoint::Focal, n); };
    const auto slope = [&](const ItemPtr& from, const ItemPtr& to) {
        return Constraint::make<SlopeConstraintImpl>(bridge.slope, from, to, 1.0f, 1.0f, none);
    };
    const auto length = [&](const ItemPtr& from, const ItemPtr& to) {
        return Constraint::make<LengthConstraintImpl>(bridge.length, from, to, 1.0f,
                                                      lengthTolerance, none);
    };
    const auto onEllipse = [&](const ItemPtr& point) {
        return Constraint::make<LengthSumConstraintImpl>(bridge.length, focus(0), focus(1), point,
                                                         1.0f, lengthTolerance);
    };

    // A line needs all three: the slope and the length each follow from the two ends, and the
    // projection uses both together to place one end from the other.
    if (bridge.isLine()) {
        const ItemPtr from = extremity(0);
        const ItemPtr to = extremity(1);
        return {Constraint::make<ProjectionConstraintImpl>(bridge.length, bridge.slope, from, to,
                                                           1.0f, 1.0f),
                slope(from, to), length(from, to)};
    }
    // Only the slope is tied to the foci here. They go in as second, then first, the reverse of
    // the order used for the ends of a line.
    if (bridge.isEllipse())
        return {slope(focus(1), focus(0))};
    // A whole circle ends up here with no ties, and so does a dot; only their existence
    // constraints remain.
    if (!bridge.isArc())
        return {};
    // Each end of an elliptic arc keeps the sum of its distances to the two foci equal to the
    // length of the bridge.
    if (bridge.isElliptic())
        return {onEllipse(extremity(0)), onEllipse(extremity(1))};
    // In a circular arc the length of the bridge is the radius, so both ends lie that far from the
    // centre.
    const ItemPtr center = bridge.point(SketchPoint::Center, 0);
    return {length(center, bridge.point(SketchPoint::Begin, 0)),
            length(center, bridge.point(SketchPoint::End, 0))};
}

}  // namespace

ConstraintList Constraint::createExistence(const BridgePtr& bridge) {
    if (!bridge)
        return {};
    ConstraintList result;
    for (const ItemPtr& item : bridge->items())
        result.append(make<ExistenceConstraintImpl>(item, ConstraintData::NoTangibleType));
    return result;
}

ConstraintList Constraint::createInternalBridgeConstraints(const BridgePtr& bridge) {
    if (!bridge)
        return {};
    ConstraintList result;
    // One empty item is enough to drop a tie. An arc that lost its centre loses both of its radius
    // ties, while one that lost only its end point keeps the tie of its beginning.
    for (const Constraint& tie : tiesOf(*bridge)) {
        if (std::find(tie->items().begin(), tie->items().end(), nullptr) == tie->items().end())
            result.append(tie);
    }
    result.extend(createExistence(bridge));
    return result;
}

}  // namespace kx
