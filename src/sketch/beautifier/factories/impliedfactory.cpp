/*
 * Derives helper constraints from given angles, and holds small functions that read joints. The
 * search takes angle values and perpendicularities from the explicit constraints, finds a joint
 * between their two lines, and goes on only if both far ends are held elsewhere. What it creates
 * is stamped as older than its source. Since a line may be drawn towards a joint or away from it,
 * the helpers turn slopes by half turns before angles are compared or bounded.
 */
#include "sketch/beautifier/factories/impliedfactory.h"

#include "sketch/constraints/angleconstraintimpl.h"
#include "sketch/constraints/junctionconstraintimpl.h"

namespace kx {
namespace {

/// The half turns that make the slope of a joint's line point away from the joint.
int turnsAwayFrom(const ItemPtr& jointPoint) {
    // A line that begins at the joint already points away from it and gets 0; one that ends there
    // gets -1, as does a point without a bridge.
    const BridgePtr bridge = jointPoint->itemBridge();
    return bridge && beginPoint(bridge) == jointPoint ? 0 : -1;
}

ItemPtr farEndOfArm(const AngleConstraintImpl& angle, ConstraintData::SlopeName arm) {
    const BridgePtr line = angle.items()[arm]->itemBridge();
    // A turned slope runs from the line's end to its beginning, so the beginning is then the far
    // end.
    return angle.slopeDir(arm) != 0 ? beginPoint(line) : endPoint(line);
}

}  // namespace

ConstraintList ImpliedFactory::findAngleValueImpliedSolvingConstraints(
    ConstraintList& impliedSources, const ConstraintList& explicitConstraints,
    const ConstraintList&, const ConstraintList& junctions) {
    ConstraintList result;
    for (const Constraint& source : explicitConstraints) {
        const auto* angle = source.implementation<AngleConstraintImpl>();
        if (!angle || (source->tangibleType != ConstraintData::AngleValue &&
                       source->tangibleType != ConstraintData::Perpendicularity))
            continue;
        const BridgePtr first = firstBridge(source), second = lastBridge(source);
        for (const Constraint& junction : junctions) {
            if (!isJunctionOrConnection(junction) || !joins(junction, first, second))
                continue;
            const ItemPtr farEnd1 = farEndOfArm(*angle, ConstraintData::Slope0);
            const ItemPtr farEnd2 = farEndOfArm(*angle, ConstraintData::Slope1);
            // An end that only this joint holds gives no second place to build on. The search then
            // tries the next joint instead of giving up the source.
            if (!itemIsPartOfOtherJunctionOrConnection(farEnd1, junction, junctions) ||
                !itemIsPartOfOtherJunctionOrConnection(farEnd2, junction, junctions))
                continue;
            // Puts the point on the first line first, to match the order of the far ends, however
            // the joint lists them.
            const auto [vertex1, vertex2] = jointPointsFrom(junction, first);
            const ConstraintList implied = Constraint::createAngleValueJunctionImpliedConstraints(
                farEnd1, farEnd2, vertex1, vertex2, source->value);
            stampBefore(source, implied);
            impliedSources.append(source);
            result.extend(implied);
            // One joint per source is enough; going on could append the same source twice.
            break;
        }
    }
    return result;
}

bool ImpliedFactory::containsConstraintID(const Constraint& constraint,
                                          const ConstraintList& list) {
    return contains(list, constraint);
}

bool ImpliedFactory::itemIsNewCircularBridge(const ItemPtr& item, const BridgeList& frozenBridges) {
    const BridgePtr bridge = item->itemBridge();
    // An item without a bridge counts as not new.
    return bridge && bridge->isCircular() && !contains(frozenBridges, bridge);
}

bool ImpliedFactory::itemIsPartOfOtherJunctionOrConnection(const ItemPtr& item,
                                                           const Constraint& except,
                                                           const ConstraintList& list) {
    return std::ranges::any_of(list, [&](const Constraint& other) {
        // The types in the list aren't checked here, so callers must pass one that holds only
        // joints.
        return !(except && except == other) && contains(other->items(), item);
    });
}

Constraint ImpliedFactory::createAngleBoundsForJunction(const Constraint& junction, float angle) {
    // The first slope is paired with the joint's first point and the last with its last, so that
    // both are turned to leave the joint.
    return createAngleBoundsForSlopes(firstBridge(junction)->slope, lastBridge(junction)->slope,
                                      turnsAwayFrom(junction->items().first()),
                                      turnsAwayFrom(junction->items().last()), angle);
}

Constraint ImpliedFactory::createAngleBoundsForSlopes(const ItemPtr& slope1, const ItemPtr& slope2,
                                                      int turns1, int turns2, float angle) {
    return Constraint::createAngleBoundsForSlopes(slope1, slope2, turns1, turns2, angle);
}

nivu::Path ImpliedFactory::cornerMark(const Constraint& junction) {
    nivu::Path mark;
    if (const auto* joint = junction.implementation<JunctionConstraintImpl>())
        mark.startAt(joint->acuteAnglePoint());
    return mark;
}

void ImpliedFactory::stampBefore(const Constraint& source, const ConstraintList& implied) {
    // Counting from 1 keeps the first from sharing its source's stamp: three constraints are
    // shifted by -1, -2 and -3.
    for (int i = 0; i < implied.size(); ++i)
        implied[i]->timeStamp = source->timeStamp.shifted(-(i + 1));
}

void ImpliedFactory::markImplied(const ConstraintList& implied) {
    for (const Constraint& constraint : implied)
        constraint->setImplied(true);
    traceEach(implied);
}

std::pair<ItemPtr, ItemPtr> jointPointsFrom(const Constraint& joint, const BridgePtr& bridge) {
    const ItemList& points = joint->items();
    // A bridge that isn't the first is taken for the last without a check, so the joint must
    // belong to it.
    if (firstBridge(joint) == bridge)
        return {points.first(), points.last()};
    return {points.last(), points.first()};
}

float orientedAngleValue(float value, const Constraint& junction) {
    // If both lines begin or both end at the joint, the turns cancel out. If only the second ends
    // there, the result is -1, and a value of 30 degrees becomes 30 - 180 = -150, so the angle is
    // 150.
    const int turns =
        turnsAwayFrom(junction->items().last()) - turnsAwayFrom(junction->items().first());
    return std::abs(nivu::normalizedAngle(value + static_cast<float>(turns) * nivu::geom::PI));
}

}  // namespace kx
