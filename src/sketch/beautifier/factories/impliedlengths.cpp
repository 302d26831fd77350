// What follows from equal lengths that meet at a joint.

#include "sketch/beautifier/factories/impliedfactory.h"
#include "sketch/constraints/angleconstraintimpl.h"
#include "sketch/constraints/factories/helperitems.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"
#include "sketch/constraints/slopeconstraintimpl.h"

namespace kx {
namespace {

using nivu::geom::halfPI;

constexpr ConstraintData::TangibleType unseen = ConstraintData::NoTangibleType;

Constraint distanceIs(const ItemPtr& length, const ItemPtr& from, const ItemPtr& to) {
    return Constraint::make<LengthConstraintImpl>(length, from, to, 1, 0, unseen);
}

Constraint directionIs(const ItemPtr& slope, const ItemPtr& from, const ItemPtr& to,
                       bool skipAlignedFix = false) {
    // The flag is set through the typed pointer before the new object is handed to its Constraint.
    auto* const direction = new SlopeConstraintImpl(slope, from, to, 1, 0, unseen);
    direction->skipAlignedFix = skipAlignedFix;
    return Constraint(direction);
}

/// The point of a bridge away from the joint, if something else holds it.
ItemPtr heldFarEnd(const BridgePtr& bridge, const ItemPtr& jointPoint, const Constraint& joint,
                   const ConstraintList& joints) {
    // Expects the joint point to be among the first two points of the bridge, so that the other
    // one is the far end. If the first point is the joint, the second is taken, otherwise the
    // first. A null result makes createLengthEqualityJunctionImpliedConstraints return nothing.
    const ItemPtr first = bridge->point(SketchPoint::AnyPosition, 0);
    const ItemPtr farEnd = first == jointPoint ? bridge->point(SketchPoint::AnyPosition, 1) : first;
    return ImpliedFactory::itemIsPartOfOtherJunctionOrConnection(farEnd, joint, joints) ? farEnd
                                                                                        : nullptr;
}

}  // namespace

// Takes each explicit length equality whose two bridges meet, and looks for the far end of each.
// Equal sides put the joint on the perpendicular bisector between those ends, which is what the
// returned constraints express.
ConstraintList ImpliedFactory::findLengthEqualityImpliedSolvingConstraints(
    ConstraintList& impliedSources, const ConstraintList& explicitConstraints,
    const ConstraintList&, const ConstraintList& junctionsAndConnections) {
    ConstraintList result;
    for (const Constraint& source : ofType(explicitConstraints, ConstraintData::LengthEquality)) {
        const auto* ratio = source.implementation<LengthRatioConstraintImpl>();
        // If just a part of a bridge is compared, its far end need not be as far from the joint as
        // the other one, and the reasoning fails.
        if (!ratio || ratio->hasSubLength())
            continue;
        const BridgePtr first = firstBridge(source), second = lastBridge(source);
        // The first joint between the two bridges is used. Equal lengths that do not touch have no
        // common corner to reason from and are skipped.
        const auto joint = std::ranges::find_if(junctionsAndConnections, [&](const Constraint& c) {
            return isJunctionOrConnection(c) && joins(c, first, second);
        });
        if (joint == junctionsAndConnections.end())
            continue;
        const auto [point1, point2] = jointPointsFrom(*joint, first);
        const ConstraintList implied = createLengthEqualityJunctionImpliedConstraints(
            heldFarEnd(first, point1, *joint, junctionsAndConnections),
            heldFarEnd(second, point2, *joint, junctionsAndConnections), point1, point2);
        stampBefore(source, implied);
        // Recorded even when a far end was not held and nothing was implied.
        impliedSources.append(source);
        result.extend(implied);
    }
    return result;
}

// Replaces "a and b are equally far from the joint" by relations between helper items: a base from
// a to b, its midpoint, and a bisector at a right angle to the base that leads from the midpoint
// to the joint.
ConstraintList createLengthEqualityJunctionImpliedConstraints(ItemPtr a, ItemPtr b, ItemPtr joint1,
                                                              ItemPtr joint2) {
    sketchTrace() << "=====> Creating length equality implied solving:";
    // A missing item is an expected case: the caller passes null for a far end that nothing else
    // holds.
    if (!a || !b || !joint1 || !joint2)
        return {};

    // The base is to run so that the joint lies a quarter turn before it.
    const nivu::Point middle = nivu::Point::middle(a->pointIn(), b->pointIn());
    // Suppose the base runs at 0 and the joint lies towards π/2. That is the base direction plus a
    // quarter turn, so a and b change places. The base then runs at π, and the bisector, at π -
    // π/2, points to the side of the joint.
    const float towardsJoint =
        Constraint::getACPerpendicular(a->pointIn(), joint1->pointIn(), b->pointIn(), middle);
    if (towardsJoint == nivu::normalizedAngle(directionAngle(a->pointIn(), b->pointIn()) + halfPI))
        std::swap(a, b);
    const float distance = pointDistance(a->pointIn(), b->pointIn());
    // Measured after the swap, since the bisector is derived from it. The midpoint and the
    // distance are the same in either order.
    const float direction = directionAngle(a->pointIn(), b->pointIn());

    const ItemPtr midpoint =
        labelledItem<SketchPoint>("Mx", nullptr, SketchPoint::Internal, middle, 0);
    const ItemPtr baseSlope = labelledItem<Slope>("XZ", nullptr, direction);
    const ItemPtr base = labelledItem<Length>("XZ", nullptr, distance);
    // For a base of 4 the half starts at 2. The ratio of 2 among the constraints keeps them in
    // step when the base changes.
    const ItemPtr halfBase = labelledItem<Length>("XM", nullptr, 0.5f * distance);
    const ItemPtr bisector = labelledItem<Slope>("MY", nullptr, direction - halfPI);
    ConstraintList implied = {
        directionIs(baseSlope, a, b),
        distanceIs(base, a, b),
        Constraint::make<LengthRatioConstraintImpl>(halfBase, base, 2, 1, 0, unseen),
        Constraint::make<AngleConstraintImpl>(baseSlope, bisector, halfPI, 1, 0, unseen),
        distanceIs(halfBase, a, midpoint),
        distanceIs(halfBase, midpoint, b),
        directionIs(baseSlope, a, midpoint),
        directionIs(baseSlope, midpoint, b),
        directionIs(bisector, midpoint, joint1, true),
    };
    // Two bridges may meet in two separate point items, and then each is put on the bisector. A
    // circle passes its centre twice and needs this once.
    if (joint2 != joint1)
        implied.append(directionIs(bisector, midpoint, joint2, true));
    // Marked here because the callers do not all do it themselves.
    ImpliedFactory::markImplied(implied);
    return implied;
}

}  // namespace kx
