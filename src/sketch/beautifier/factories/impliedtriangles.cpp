// Finds triangles, and keeps them from going flat or turning over while a request is met.

#include "sketch/beautifier/factories/impliedfactory.h"
#include "sketch/constraints/angleconstraintimpl.h"
#include "sketch/constraints/angleratioconstraintimpl.h"
#include "sketch/constraints/boundedvalueconstraintimpl.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"

namespace kx {
namespace {

using nivu::geom::halfPI;
using nivu::geom::PI;

// A full turn, so that no difference between the drawn angles can exceed it.
constexpr float anyAngleDegrees = 360;
/// By how much a hypotenuse is at least longer than a leg.
constexpr float hypotenuseLead = 0.01f;

/// The bridges that the list joins to one, elsewhere than at the given point.
BridgeList joinedAwayFrom(const BridgePtr& bridge, const ItemPtr& point,
                          const ConstraintList& list) {
    BridgeList joined;
    for (const Constraint& joint : list) {
        // Joints at the given point are passed over, so that another bridge ending in the same
        // corner is not taken for the opposite side.
        if (contains(joint->items(), point))
            continue;
        if (firstBridge(joint) == bridge)
            joined.append(lastBridge(joint));
        if (lastBridge(joint) == bridge)
            joined.append(firstBridge(joint));
    }
    return joined;
}

/// Equal sides have equal base angles. Nothing when the source is no such pair.
std::optional<ConstraintList> baseAngleEquality(const Constraint& source,
                                                const ConstraintList& junctions) {
    // The rules in this group return nothing at all for a source that does not concern them, and a
    // list, perhaps an empty one, for a source that does. The caller records just the latter as
    // sources.
    const auto* ratio = source.implementation<LengthRatioConstraintImpl>();
    if (source->tangibleType != ConstraintData::LengthEquality || !ratio || ratio->hasSubLength())
        return std::nullopt;
    const auto triangle = SketchTriangle::around(source, junctions);
    if (!triangle)
        return std::nullopt;
    sketchTrace() << "=====> Creating triangle length equality implied solving:";
    // Sides 1 and 2 are the equal ones, so the angle between 1 and 3 equals the one between 2 and
    // 3. The third side is the arm that both angles share.
    const Constraint equality = Constraint::createAngleRatioConstraint(
        triangle->side1, triangle->side3, triangle->side2, triangle->side3,
        ImpliedFactory::cornerMark(triangle->corner13),
        ImpliedFactory::cornerMark(triangle->corner23), 1, anyAngleDegrees,
        ConstraintData::AngleEquality, false);
    return equality ? ConstraintList{equality} : ConstraintList();
}

/// Whether the two arms that the angles do not share are joined.
bool outerArmsMeet(const ItemList& arms, const ConstraintList& junctions) {
    // Looks for the arm that occurs in both pairs; the outer arms are then the partners of its two
    // occurrences. If it is at indices 1 and 2, they are at 1 - 1 = 0 and 5 - 2 = 3. Without a
    // shared arm there is no such triangle.
    for (const int first : {0, 1}) {
        for (const int second : {2, 3}) {
            if (arms[first] == arms[second])
                return isTriangle(arms[1 - first]->itemBridge(), arms[5 - second]->itemBridge(),
                                  junctions);
        }
    }
    return false;
}

/// Two equal angles of a triangle are acute.
std::optional<ConstraintList> equalAngleBounds(const Constraint& source,
                                               const ConstraintList& junctions) {
    if (!isEqualityOverOneSide(source))
        return std::nullopt;
    sketchTrace() << "=====> Creating triangle angle equality implied solving:";
    const ItemList& arms = source->items();
    // An empty list, not nullopt: the equality still counts as a source although its sides do not
    // close.
    if (!outerArmsMeet(arms, junctions))
        return ConstraintList();
    // The check at the top has already established that the implementation is an angle ratio, so
    // the pointer is not null here.
    const auto& ratio = *source.implementation<AngleRatioConstraintImpl>();
    // Two equal angles add up to less than π, so each has to stay below π/2. The slope directions
    // of the equality go along, so that the bound is put on the same angle that the equality
    // compares.
    const auto acute = [&](ConstraintData::SlopeName a, ConstraintData::SlopeName b) {
        return ImpliedFactory::createAngleBoundsForSlopes(arms[a], arms[b], ratio.slopeDir(a),
                                                          ratio.slopeDir(b), halfPI);
    };
    return ConstraintList{acute(ConstraintData::Slope0, ConstraintData::Slope1),
                          acute(ConstraintData::Slope2, ConstraintData::Slope3)};
}

/// A known angle leaves only so much for the two others; a right one faces the longest side.
std::optional<ConstraintList> knownAngleBounds(const Constraint& source,
                                               const ConstraintList& junctions) {
    if (source->atomicType != ConstraintData::Angle)
        return std::nullopt;
    const auto triangle = SketchTriangle::around(source, junctions);
    if (!triangle)
        return std::nullopt;
    sketchTrace() << "=====> Creating triangle angle value implied solving:";
    // For an apex of 100 degrees the two others add up to 80, so neither may exceed that. Both get
    // the whole remainder as their bound, because how they divide it is not known.
    const float apex = triangle->apexAngle(source);
    ConstraintList bounds = {
        ImpliedFactory::createAngleBoundsForJunction(triangle->corner13, PI - apex),
        ImpliedFactory::createAngleBoundsForJunction(triangle->corner23, PI - apex)};
    // Side 3 lies opposite the apex, so at a right angle it is the hypotenuse. Its length is
    // bounded from below against each leg in turn.
    if (std::abs(apex - halfPI) < Item::SlopePrecision) {
        for (const BridgePtr& leg : {triangle->side1, triangle->side2})
            bounds.append(Constraint::make<BoundedValueConstraintImpl>(
                triangle->side3->length, leg->length, hypotenuseLead, farAway));
    }
    return bounds;
}

}  // namespace

// Applies three rules in turn to the explicit constraints: equal sides, equal angles, known
// angles. The rules find triangles through the junctions and build constraints; the shared step
// here stamps and marks these, and records the source.
ConstraintList ImpliedFactory::findTriangleImpliedSolvingConstraints(
    ConstraintList& impliedSources, const ConstraintList& explicitConstraints,
    const ConstraintList&, const ConstraintList& junctions) {
    ConstraintList result;
    const auto derive = [&](const ConstraintList& sources, auto rule) {
        for (const Constraint& source : sources) {
            // Partial constraints are treated like sources that the rule does not concern.
            const auto implied = source->partial ? std::nullopt : rule(source, junctions);
            if (!implied)
                continue;
            stampBefore(source, *implied);
            markImplied(*implied);
            impliedSources.append(source);
            result.extend(*implied);
        }
    };
    derive(explicitConstraints, baseAngleEquality);
    // The base angle equalities from the first rule are sources for this one, so equal sides also
    // bring bounds on their base angles. The order of the two calls matters. The joined list is
    // separate from the result, which grows during the walk.
    derive(concatenated(explicitConstraints, result), equalAngleBounds);
    derive(explicitConstraints, knownAngleBounds);
    return result;
}

// Tests just the one corner between a and b. The caller must already know that both meet the same
// third side, as outerArmsMeet does through the shared arm.
bool isTriangle(const BridgePtr& a, const BridgePtr& b, const ConstraintList& list) {
    return std::ranges::any_of(list, [&](const Constraint& joint) { return joins(joint, a, b); });
}

void findTriangleJunctions(const BridgePtr& a, const BridgePtr& b, const BridgePtr& c,
                           Constraint& ab, Constraint& ac, Constraint& bc,
                           const ConstraintList& list) {
    // Fills in what it finds and leaves the rest untouched, so the three corners have to be empty
    // on entry if the caller wants to tell which are missing. Until all three are found, a later
    // joint of the same two bridges replaces an earlier one.
    for (const Constraint& joint : list) {
        if (!isJunctionOrConnection(joint))
            continue;
        if (joins(joint, a, b))
            ab = joint;
        else if (joins(joint, a, c))
            ac = joint;
        else if (joins(joint, b, c))
            bc = joint;
        if (ab && ac && bc)
            return;
    }
}

// Finds the corner between a and b, then a bridge that is joined to each of them somewhere other
// than at that corner. The result is null if a and b do not meet, if no bridge is beside both, or
// if the first such bridge is not a line.
BridgePtr findThirdBridgeIfInTriangle(const BridgePtr& a, const BridgePtr& b,
                                      const ConstraintList& list) {
    const auto corner =
        std::ranges::find_if(list, [&](const Constraint& joint) { return joins(joint, a, b); });
    if (corner == list.end())
        return nullptr;
    const ItemPtr& point = (*corner)->items().first();
    // Kept in a named list because the search below returns an iterator into it, which must
    // outlive the call.
    const BridgeList besideA = joinedAwayFrom(a, point, list);
    const auto third = std::ranges::find_first_of(besideA, joinedAwayFrom(b, point, list));
    return third != besideA.end() && *third && (*third)->isLine() ? *third : nullptr;
}

std::optional<SketchTriangle> SketchTriangle::of(const BridgePtr& side1, const BridgePtr& side2,
                                                 const BridgePtr& side3,
                                                 const ConstraintList& junctions) {
    // The corners start out empty, so one that stays empty shows that two of the sides do not
    // meet.
    SketchTriangle triangle = {side1, side2, side3, {}, {}, {}};
    findTriangleJunctions(side1, side2, side3, triangle.corner12, triangle.corner13,
                          triangle.corner23, junctions);
    if (!triangle.corner12 || !triangle.corner13 || !triangle.corner23 || !side1->isLine() ||
        !side2->isLine() || !side3->isLine())
        return std::nullopt;
    return triangle;
}

// The bridges of the constraint become sides 1 and 2, and the side found opposite becomes side 3.
// Corner 12 is thus the apex that the constraint speaks of, and corners 13 and 23 are at the base.
// The rules above rely on this numbering.
std::optional<SketchTriangle> SketchTriangle::around(const Constraint& constraint,
                                                     const ConstraintList& junctions) {
    const BridgePtr side1 = firstBridge(constraint), side2 = lastBridge(constraint);
    const BridgePtr side3 = findThirdBridgeIfInTriangle(side1, side2, junctions);
    return side3 ? of(side1, side2, side3, junctions) : std::nullopt;
}

// The constraint must be implemented as an angle, since the pointer is not tested. The angle is
// the one the constraint asks for, not the drawn one, expressed for the corner of sides 1 and 2.
float SketchTriangle::apexAngle(const Constraint& angle) const {
    return orientedAngleValue(angle.implementation<AngleConstraintImpl>()->orientedAngle(),
                              corner12);
}

bool isEqualityOverOneSide(const Constraint& constraint) {
    const auto* ratio = constraint.implementation<AngleRatioConstraintImpl>();
    // A ratio other than 1, such as one angle being twice the other, does not qualify. The shared
    // side is what lets two angles belong to one triangle.
    return ratio && ratio->hasSharedPolySide() && ratio->value == 1;
}

}  // namespace kx
