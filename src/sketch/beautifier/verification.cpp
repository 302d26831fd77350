/*
 * Measures lengths, angles and meeting points on the solved drawing and writes the outcome into
 * the state of the constraints it judges. verifyConstraints gathers the length ties once and
 * passes them to holds, which picks a check by implementation or atomic type. The checks build on
 * optional measures: where a length or an angle cannot be measured, its constraint counts as not
 * holding. They read solver output, so they have to run after solving.
 */
#include "sketch/beautifier/verification.h"

#include <cmath>
#include <optional>

#include "sketch/constraints/angleconstraintimpl.h"
#include "sketch/constraints/angleratioconstraintimpl.h"
#include "sketch/items/drawnpieces.h"

namespace kx {
namespace {

using nivu::geom::PI;
using pieces::isSolved;
using Measure = std::optional<float>;  ///< nothing where the solved drawing has none

constexpr float angleMargin = 2 * Item::SlopePrecision;
constexpr float equalAnglesMargin = 4 * Item::SlopePrecision;

float lengthMargin() {
    return 0.1f * Constraint::LengthTolerance;
}

/// How far a solved point of a circle or an ellipse lies from that whole curve; 0 for others.
float distanceFromCurve(const ItemPtr& point) {
    const BridgePtr bridge = point->itemBridge();
    if (!bridge || !bridge->hasOutput() ||
        hasPosition(point, SketchPoint::Center | SketchPoint::Focal))
        return 0;
    const nivu::Point place = point->pointOut();
    const ItemList foci = bridge->points(SketchPoint::Focal);
    // On an ellipse the distances to the foci add up to the length of the major axis. At the end
    // of that axis a step outwards changes the sum by twice as much, hence the half: a sum of 10.4
    // against 10 gives 0.2.
    if (foci.size() == 2)
        return std::abs(pointDistance(place, foci[0]->pointOut()) +
                        pointDistance(place, foci[1]->pointOut()) - bridge->length->floatOut()) /
               2;
    if (const ItemPtr center = bridge->point(SketchPoint::Center, 0); center && bridge->length)
        return std::abs(pointDistance(place, center->pointOut()) - bridge->length->floatOut());
    return 0;
}

bool pointsMeet(const Constraint& junction) {
    const ItemPtr &a = junction->items().first(), &b = junction->items().last();
    const float margin = lengthMargin();
    // Two ends may coincide and still have left their circle, so both are also measured against
    // their own curve.
    return isSolved(a) && isSolved(b) && pointDistance(a->pointOut(), b->pointOut()) < margin &&
           distanceFromCurve(a) < margin && distanceFromCurve(b) < margin;
}

/// Between its two points, or a radius.
Measure lengthOf(const ItemPtr& length, const ConstraintList& lengthTies) {
    const BridgePtr bridge = length->itemBridge();
    if (bridge && bridge->isCircular())
        return isSolved(length) ? Measure(length->floatOut()) : std::nullopt;
    ItemPtr a, b;
    if (!Length::findPointsForLength(lengthTies, length, a, b) || !isSolved(a) || !isSolved(b))
        return std::nullopt;
    return pointDistance(a->pointOut(), b->pointOut());
}

bool lengthsAgree(const Constraint& ratio, const ConstraintList& lengthTies) {
    // For a length value the wanted number stands in the constraint itself; otherwise the first
    // length is measured like the second.
    const Measure first = ratio->tangibleType == ConstraintData::LengthValue
                              ? ratio->value
                              : lengthOf(ratio->items().first(), lengthTies);
    const Measure second = lengthOf(ratio->items().last(), lengthTies);
    return first && second && std::abs(*first - *second) < lengthMargin();
}

/// From the begin of its line to the end; a fixed direction is what it was made as.
Measure directionOf(const ItemPtr& slope) {
    const BridgePtr line = slope->itemBridge();
    if (!line)
        return slope->floatIn();
    // A line whose ends coincide has no direction and gives no measure.
    const ItemPtr begin = beginPoint(line), end = endPoint(line);
    if (!isSolved(begin) || !isSolved(end) || isSamePoint(begin->pointOut(), end->pointOut()))
        return std::nullopt;
    return directionAngle(begin->pointOut(), end->pointOut());
}

/// From the second of two arms to the first.
template <class Kind>
Measure angleBetween(const Kind& angle, ConstraintData::SlopeName first,
                     ConstraintData::SlopeName second) {
    const Measure a = directionOf(angle.items()[first]), b = directionOf(angle.items()[second]);
    if (!a || !b)
        return std::nullopt;
    // An arm used against its direction is turned by half a turn: with arms at 0 and PI/2 and the
    // first one turned, -PI/2 + PI gives PI/2.
    const auto halfTurns = static_cast<float>(angle.slopeDir(first) - angle.slopeDir(second));
    return nivu::normalizedAngle(*a - *b + halfTurns * PI);
}

bool angleHolds(const AngleConstraintImpl& angle) {
    const Measure solved = angleBetween(angle, ConstraintData::Slope0, ConstraintData::Slope1);
    if (!solved)
        return false;
    // Only an angle value cares which way its lines run.
    const float error = angle.tangibleType == ConstraintData::AngleValue
                            ? nivu::normalizedAngle(*solved - angle.value)
                            : nivu::foldHalfTurn(*solved - angle.value);
    return std::abs(error) < angleMargin;
}

/// Parallel arms have no vertex, and nothing could show their angle.
bool isCorner(const Measure& angle) {
    return angle && std::abs(nivu::foldHalfTurn(*angle)) >= Item::SlopePrecision;
}

// Signs are dropped, so an angle of 40 degrees agrees with its mirror image of -40.
bool anglesAgree(const AngleRatioConstraintImpl& ratio) {
    const Measure first = angleBetween(ratio, ConstraintData::Slope0, ConstraintData::Slope1);
    const Measure second = angleBetween(ratio, ConstraintData::Slope2, ConstraintData::Slope3);
    return isCorner(first) && isCorner(second) &&
           std::abs(std::abs(*first) - std::abs(*second)) < equalAnglesMargin;
}

bool holds(const Constraint& constraint, const ConstraintList& lengthTies) {
    // An angle set equal to itself would agree whatever was drawn, so it is refused. An atomic
    // type without a check of its own counts as holding.
    if (const auto* angle = constraint.implementation<AngleConstraintImpl>())
        return angleHolds(*angle);
    if (const auto* ratio = constraint.implementation<AngleRatioConstraintImpl>())
        return anglesAgree(*ratio) && !comparesAngleWithItself(constraint);
    if (constraint->atomicType == ConstraintData::LengthRatio)
        return lengthsAgree(constraint, lengthTies);
    return constraint->atomicType != ConstraintData::Junction || pointsMeet(constraint);
}

/// Whether it is a value beside which a later one was given to the same length or angle.
bool isSuperseded(const Constraint& request, const ConstraintList& all) {
    if (request->tangibleType != ConstraintData::LengthValue &&
        request->tangibleType != ConstraintData::AngleValue)
        return false;
    // The other time stamp has to be strictly greater, so a request cannot supersede itself.
    return std::ranges::any_of(all, [&](const Constraint& other) {
        return isExplicit(other) && other->atomicType == request->atomicType &&
               other->timeStamp > request->timeStamp && other->isNew &&
               other.sharesItemWith(request);
    });
}

}  // namespace

void verifyConstraints(const ConstraintList& constraints) {
    const ConstraintList lengthTies = ofType(constraints, ConstraintData::Length);
    for (const Constraint& c : constraints) {
        // Skipped constraints keep the state they had.
        if (c->partial || c->tangibleType == ConstraintData::AngleAttraction ||
            c->tangibleType == ConstraintData::NoTangibleType)
            continue;
        // A failed check overrides whatever state was there. A check that holds makes an unsolved
        // constraint applied, and an explicit one too unless a later value has replaced it: a
        // superseded request that was not applied stays so even where the drawing happens to fit
        // it.
        if (!holds(c, lengthTies))
            c->applicationState = ConstraintData::NotApplied;
        else if (c->applicationState == ConstraintData::NotSolved ||
                 (isExplicit(c) && !isSuperseded(c, constraints)))
            c->applicationState = ConstraintData::Applied;
    }
}

// The constraint must be an angle ratio. Arms are compared in order, 0 with 2 and 1 with 3, and
// must agree in their half turns as well as in their slope.
bool comparesAngleWithItself(const Constraint& equality) {
    const auto& ratio = *equality.implementation<AngleRatioConstraintImpl>();
    const auto isSameArm = [&](ConstraintData::SlopeName a, ConstraintData::SlopeName b) {
        return ratio.items()[a] == ratio.items()[b] && ratio.slopeDir(a) == ratio.slopeDir(b);
    };
    return isSameArm(ConstraintData::Slope0, ConstraintData::Slope2) &&
           isSameArm(ConstraintData::Slope1, ConstraintData::Slope3);
}

}  // namespace kx
