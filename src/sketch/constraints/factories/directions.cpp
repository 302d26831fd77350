// Horizontals, verticals, parallels, right angles, and the directions that attract arcs.

#include <cmath>

#include "sketch/constraints/angleconstraintimpl.h"
#include "sketch/constraints/constraint.h"
#include "sketch/constraints/factories/helperitems.h"
#include "sketch/constraints/measures.h"
#include "sketch/constraints/slopeconstraintimpl.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

using namespace nivu::geom;

// A candidate that was not detected is an empty constraint and is dropped, so the result may be
// empty; the order is kept.
ConstraintList thoseFound(std::initializer_list<Constraint> candidates) {
    ConstraintList found;
    for (const Constraint& candidate : candidates) {
        if (candidate)
            found.append(candidate);
    }
    return found;
}

/// Two slopes run the same way, or against each other.
ConstraintList alongEachOther(const ItemPtr& a, const ItemPtr& b, float tolerance,
                              ConstraintData::TangibleType type) {
    // The second try covers lines drawn in opposite directions. Slopes of 178 and 0 degrees are
    // 178 away from the first value but only 2 from the second, since 178 + 180 = 358 normalizes
    // to -2.
    return thoseFound(
        {Constraint::createSlopeAngleDifferenceConstraint(a, b, 0, tolerance, type),
         Constraint::createSlopeAngleDifferenceConstraint(a, b, -PI, tolerance, type)});
}

/// The way from the centre of an arc to one of its ends, with a new slope of its own.
struct Radius {
    // Centre and end must not be null: their input positions give the slope its first value.
    Radius(const BridgePtr& arc, const ItemPtr& center, const ItemPtr& end)
        : center(center),
          end(end),
          slope(std::make_shared<Slope>(arc, directionAngle(center->pointIn(), end->pointIn()))) {}

    /// What makes the end follow the slope.
    Constraint tie() const {
        // The tie carries the tangible type, while the attractions that use the slope carry none.
        return Constraint::make<SlopeConstraintImpl>(slope, center, end, 1.0f, 0.0f,
                                                     ConstraintData::AngleAttraction);
    }

    ItemPtr center;
    ItemPtr end;
    ItemPtr slope;
};

/// So many steps of 45 degrees.
float attractingAngle(int steps) {
    // Three steps give 3 * 180 / 4 = 135 degrees.
    return halfTurns(steps) / Slope::NbAngleAttractions;
}

void attractDirection(ConstraintList& result, const Radius& radius, float tolerance) {
    // An end seen at 47 degrees is 2 away from step 1, and is attracted there if the tolerance
    // allows. The tie goes in only with an attraction; without it, the new slope would not be
    // bound to the end.
    for (int steps = 0; steps <= Slope::NbAngleAttractions; ++steps) {
        const Constraint attraction = Constraint::createSlopeAngleDifferenceConstraint(
            radius.slope, referenceSlope("At", attractingAngle(steps)), 0, tolerance,
            ConstraintData::NoTangibleType);
        if (attraction)
            result.extend({attraction, radius.tie()});
    }
}

void attractSweep(ConstraintList& result, const Radius& first, const Radius& second,
                  float tolerance) {
    // Steps 1 to 7 run from 45 to 315 degrees; 0 and 8 would have both ends in the same direction.
    // Going past 180 covers negative differences: a first end at 10 and a second at 100 differ by
    // -90, which step 6, 270 degrees, matches after normalizing.
    for (int steps = 1; steps < 2 * Slope::NbAngleAttractions; ++steps) {
        const Constraint attraction = Constraint::createSlopeAngleDifferenceConstraint(
            first.slope, second.slope, attractingAngle(steps), tolerance,
            ConstraintData::NoTangibleType);
        if (attraction)
            result.extend({attraction, first.tie(), second.tie()});
    }
}

}  // namespace

ConstraintList Constraint::createTangibleHorizontal(const BridgePtr& bridge, float tolerance) {
    if (!isLine(bridge))
        return {};
    return alongEachOther(bridge->slope, referenceSlope("Ho", 0), tolerance,
                          ConstraintData::Horizontal);
}

ConstraintList Constraint::createTangibleVertical(const BridgePtr& bridge, float tolerance) {
    if (!isLine(bridge))
        return {};
    return alongEachOther(bridge->slope, referenceSlope("Ve", halfPI), tolerance,
                          ConstraintData::Vertical);
}

ConstraintList Constraint::createTangibleParallelism(const BridgePtr& first,
                                                     const BridgePtr& second, float tolerance) {
    if (!isLine(first) || !isLine(second))
        return {};
    return alongEachOther(first->slope, second->slope, tolerance, ConstraintData::Parallelism);
}

ConstraintList Constraint::createTangiblePerpendicularity(const BridgePtr& first,
                                                          const BridgePtr& second,
                                                          float tolerance) {
    if (!isLine(first) || !isLine(second))
        return {};
    const auto quarterTurn = [tolerance](const ItemPtr& a, const ItemPtr& b) {
        return createSlopeAngleDifferenceConstraint(a, b, halfPI, tolerance,
                                                    ConstraintData::Perpendicularity);
    };
    // The difference is signed, so both orders are tried. Slopes of 100 and 10 degrees fit as
    // given, 100 - 10 = 90; in reverse, -90 is 180 away from the value.
    return thoseFound(
        {quarterTurn(first->slope, second->slope), quarterTurn(second->slope, first->slope)});
}

ConstraintList Constraint::createTangibleAngleAttraction(const BridgePtr& bridge, float tolerance) {
    if (!bridge || !bridge->isArc() || bridge->isElliptic())
        return {};
    const ItemPtr center = bridge->point(SketchPoint::Center, 0);
    const ItemPtr firstEnd = bridge->point(SketchPoint::Extremities, 0);
    const ItemPtr secondEnd = bridge->point(SketchPoint::Extremities, 1);
    if (!center || !firstEnd || !secondEnd)
        return {};

    ConstraintList result;
    // Each end is tried by itself, with a temporary radius whose slope is not the one used for the
    // sweep below.
    attractDirection(result, Radius(bridge, center, firstEnd), tolerance);
    attractDirection(result, Radius(bridge, center, secondEnd), tolerance);
    // Both ends add their error to the sweep.
    const Radius first(bridge, center, firstEnd);
    const Radius second(bridge, center, secondEnd);
    attractSweep(result, first, second, 2 * tolerance);
    return result;
}

// Detection is decided here: a score that does not pass gives an empty constraint, which callers
// test like a null, and a passing one goes into the new constraint.
Constraint Constraint::createSlopeAngleDifferenceConstraint(const ItemPtr& a, const ItemPtr& b,
                                                            const int* orientations, float value,
                                                            float tolerance, TangibleType type) {
    const float score = computeSlopeAngleDifferenceScore(a, b, orientations, value, tolerance);
    if (!isDetected(score))
        return Constraint();
    return make<AngleConstraintImpl>(a, b, orientations, value, score, tolerance, type);
}

Constraint Constraint::createSlopeAngleDifferenceConstraint(const ItemPtr& a, const ItemPtr& b,
                                                            float value, float tolerance,
                                                            TangibleType type) {
    // Zero turns leave both slopes in the direction they were drawn.
    constexpr int asDrawn[] = {0, 0};
    return createSlopeAngleDifferenceConstraint(a, b, asDrawn, value, tolerance, type);
}

float Constraint::computeSlopeAngleDifferenceScore(const ItemPtr& a, const ItemPtr& b,
                                                   const int* orientations, float value,
                                                   float tolerance) {
    // A missing slope scores 0 instead of being read.
    if (!a || !b)
        return 0;
    const float drawn =
        (halfTurns(orientations[0]) + a->floatIn()) - (halfTurns(orientations[1]) + b->floatIn());
    // Normalizing keeps the deviation right across the half turn: slopes of 170 and -170 degrees
    // differ by 340, which becomes 20 with a value of 0. Angles are in radians up to here, and the
    // score takes degrees, like the tolerance.
    const double deviation = std::abs(nivu::normalizedAngle(drawn - value));
    return detectionScore(static_cast<float>(deviation * 180 / PI), tolerance);
}

}  // namespace kx
