/*
 * Ties two slopes by a value: the first minus the second, after each is turned by its own half
 * turns, equals value. Once one arm is solved, computeItemOut derives the other from this
 * relation. fixItemFromInput works from the drawn directions instead, and matches tells whether
 * another constraint asks for the same thing.
 */
#include "sketch/constraints/angleconstraintimpl.h"

#include <cmath>

#include "core/portable.h"
#include "sketch/constraints/measures.h"

namespace kx {

AngleConstraintImpl::AngleConstraintImpl(const ItemPtr& a, const ItemPtr& b, float value,
                                         float score, float tolerance, TangibleType type)
    : SolverConstraintImpl(Angle, type, {a, b}, score, tolerance) {
    this->value = value;
}

AngleConstraintImpl::AngleConstraintImpl(const ItemPtr& a, const ItemPtr& b,
                                         const int* orientations, float value, float score,
                                         float tolerance, TangibleType type)
    : AngleConstraintImpl(a, b, value, score, tolerance, type) {
    this->orientations = {orientations[0], orientations[1]};
}

int AngleConstraintImpl::slopeDir(SlopeName slope) const {
    return slope == Slope0 || slope == Slope1 ? orientations[slope] : 0;
}

// The difference of the plain slopes, with the half turns moved over to the side of the value.
float AngleConstraintImpl::orientedAngle() const {
    return turnedBy(value, orientations[1] - orientations[0]);
}

float AngleConstraintImpl::orientedFloatIn(SlopeName slope) const {
    return turnedBy(mItems[slope]->floatIn(), slopeDir(slope));
}

float AngleConstraintImpl::orientedFloatOut(SlopeName slope) const {
    return turnedBy(mItems[slope]->floatOut(), slopeDir(slope));
}

ItemPtr AngleConstraintImpl::computeItemOut() {
    if (!hasItems(2)) {
        nivu::reportBug("invalid item", "src/im/sketch/angleconstraintimpl", 44);
        return nullptr;
    }
    // With a value of 30 degrees and no half turns, a first arm at 90 puts the second at 60; the
    // next branch goes the other way, 60 + 30 = 90.
    if (mItems[0]->hasOutput())
        return decideByValue(mItems[1],
                             orientedFloatOut(Slope0) - value - halfTurns(orientations[1]));
    if (mItems[1]->hasOutput())
        return decideByValue(mItems[0],
                             orientedFloatOut(Slope1) + value - halfTurns(orientations[0]));
    return nullptr;
}

bool AngleConstraintImpl::fixItemFromInput() {
    if (!hasItems(2))
        return fixNothing();
    // A single-valued slope is fixed from its own drawing, and the other arm can then be derived
    // from it.
    for (const ItemPtr& slope : mItems) {
        if (slope->singleValued)
            return fixFromDrawing(slope);
    }

    // Both arms turn by as much, about their drawn bisector.
    const float drawn = orientedFloatIn(Slope0);
    float bisector = (drawn + orientedFloatIn(Slope1)) * 0.5f;
    // Averaging two directions can give the opposite of their bisector. Arms drawn at 170 and -170
    // degrees with a value of -20 average to 0, which would send the first arm to -10, half a turn
    // from its drawing; adding half a turn gives 180 - 10 = 170.
    if (std::abs(nivu::normalizedAngle(bisector + value * 0.5f - drawn)) > nivu::geom::halfPI)
        bisector += nivu::geom::PI;
    return fixFromMeanDrawing(mItems[0], bisector + value * 0.5f - halfTurns(orientations[0]));
}

bool AngleConstraintImpl::matches(const SolverConstraintImpl& other,
                                  const ConstraintList& all) const {
    if (this == &other)
        return true;
    if (!SolverConstraintImpl::matches(other, all))
        return false;
    const auto& angle = static_cast<const AngleConstraintImpl&>(other);
    const auto areBoth = [&](TangibleType type) {
        return tangibleType == type && other.tangibleType == type;
    };
    const auto areEqual = [](float a, float b) { return std::abs(a - b) < Item::SlopePrecision; };

    if (areBoth(AngleValue)) {
        return mItems == angle.mItems && orientations == angle.orientations &&
               areEqual(value, angle.value);
    }
    const auto asksFor = [&](float difference) {
        return areBoth(Parallelism) || areEqual(angle.orientedAngle(), difference);
    };
    // Swapping the arms changes the sign of the difference: A minus B being 30 degrees is the same
    // as B minus A being -30.
    return (asksFor(orientedAngle()) && matchesItems(other, {0, 1})) ||
           (asksFor(-orientedAngle()) && matchesItems(other, {1, 0}));
}

const char* AngleConstraintImpl::name() const {
    switch (tangibleType) {
        case Horizontal:
            return "Horizontal";
        case Vertical:
            return "Vertical";
        case Parallelism:
            return "Parallelism";
        case Perpendicularity:
            return "Perpendic.";
        case AngleValue:
            return "AngleValue";
        default:
            return "SlopeDiff";
    }
}

}  // namespace kx
