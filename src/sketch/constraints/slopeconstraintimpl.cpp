/*
 * Ties two points to the direction that leads from the first to the second, and works out what is
 * missing from what is solved. computeItemOut takes the first case that fits: two solved points
 * give the slope, a solved slope puts one point on a line or ray from the other, and failing both,
 * a point known only to lie on a line may settle or bound the slope. Bounds go to the slope item
 * alone and are not reported as a result of the step.
 */
#include "sketch/constraints/slopeconstraintimpl.h"

#include <cmath>

#include "core/portable.h"
#include "sketch/constraints/marks.h"
#include "sketch/constraints/measures.h"

namespace kx {
namespace {

using nivu::geom::PI;

struct Bounds {
    float lower;
    float upper;
};

/// All directions that leave a line to one side.
Bounds halfTurnBeside(const Intersection& line, bool towardsGreaterOffset) {
    // For a line at angle 0.5, directions from 0.5 to 3.64 lead to greater offsets and those from
    // -2.64 to 0.5 to smaller ones. The margin then keeps both limits off the line itself, since a
    // direction along it does not leave it.
    const float from = towardsGreaterOffset ? line.angle : line.angle - PI;
    const float to = towardsGreaterOffset ? line.angle + PI : line.angle;
    return {from + boundsMargin, to - boundsMargin};
}

/// Half-planes leave p only a part of its line, from which a solved q is seen in fewer directions.
void narrowToPartOfLine(Bounds& bounds, const SketchPoint& p, const Intersection& line,
                        const nivu::Point& q, bool reversed) {
    HalfPlane side;
    for (int n = 0; p.hasHalfPlaneForIntersection(line, side, n); ++n) {
        // An edge that does not meet the line marks no end on it, and so gives no limit.
        const Intersection::Points ends = line.intersected(side.createIntersection());
        if (ends.isEmpty())
            continue;
        // With the line on the x axis, p kept to x >= 0 and q at (0, 5), the end is (0, 0) and q
        // is seen from it at PI/2. The half-plane's angle 0 less PI/2 is negative, so PI/2 becomes
        // the lower bound: as p moves right, the direction to q turns on towards PI.
        const float fromEnd = directionAngle(ends.first(), q);
        // The further p goes into the half-plane, the more the direction turns away from it.
        float& bound =
            nivu::normalizedAngle(side.angle - fromEnd) >= 0 ? bounds.upper : bounds.lower;
        // fromEnd leads from p to q, whereas a reversed slope leads from q to p, half a turn away.
        bound = reversed ? turnedBy(fromEnd, 1) : fromEnd;
    }
}

}  // namespace

// The slope comes first among the parameters but last among the items, where slope() looks for it
// at position 2.
SlopeConstraintImpl::SlopeConstraintImpl(const ItemPtr& slope, const ItemPtr& a, const ItemPtr& b,
                                         float score, float tolerance, TangibleType type)
    : SolverConstraintImpl(Slope, type, {a, b, slope}, score, tolerance) {
    setCategory(Structural);
}

ItemPtr SlopeConstraintImpl::computeSlopeBounds(const SketchPoint* p, const SketchPoint* q,
                                                bool reversed) {
    // hasItems(3) has to come before slope() is used, which reads position 2 unchecked.
    const Intersection* line = p && q && hasItems(3) ? onlyLineOf(*p) : nullptr;
    float along = 0;
    float across = 0;
    if (!line || !q->hasRotatedCoord(line->angle, along, across))
        return nullptr;

    const float gap = across - line->offset;
    if (std::abs(gap) < Item::LengthPrecision) {
        if (skipAlignedFix)
            return nullptr;
        // Both ways along the line fit two points that lie on it, so the drawn slope chooses: for
        // a line at angle 0 and a drawn slope of 3.0, PI is 0.14 away and wins.
        return decideByValue(slope(),
                             nearerDirection(slope()->floatIn(), line->angle, line->angle + PI));
    }

    // So near the line the margin would shut out the very direction in which q was drawn.
    if (std::abs(gap) < 2 * boundsMargin * pointDistance(p->pointIn(), q->pointIn()))
        return nullptr;

    // For a line at angle 0 and a gap of 5, the slope from p to q lies between 0 and PI. Reversed,
    // it leads from q back to the line, so the other half turn applies.
    Bounds bounds = halfTurnBeside(*line, (gap > 0) != reversed);
    if (q->hasOutput())
        narrowToPartOfLine(bounds, *p, *line, q->pointOut(), reversed);
    // Bounds are neither an output nor a locus. Returning the slope here would count as progress
    // on each round, even when the same bounds are set again, and the solve loop might not end.
    slope()->setBounds(bounds.lower, bounds.upper);
    return nullptr;
}

ItemPtr SlopeConstraintImpl::computeItemOut() {
    // pointAt dereferences without a test, so both points must be known to be points before the
    // references are taken.
    if (!hasItems(3, 2)) {
        nivu::reportBug("invalid item", "src/im/sketch/slopeconstraintimpl", 78);
        return nullptr;
    }
    const SketchPoint& a = pointAt(0);
    const SketchPoint& b = pointAt(1);
    if (a.hasOutput() && b.hasOutput()) {
        // Coinciding points have no direction between them.
        if (a.pointOut() == b.pointOut())
            return fail();
        return decideByValue(slope(), directionAngle(a.pointOut(), b.pointOut()));
    }
    if (slope()->hasOutput())
        return placeOnRay();
    if (ItemPtr set = computeSlopeBounds(&a, &b, false))
        return set;
    return computeSlopeBounds(&b, &a, true);
}

bool SlopeConstraintImpl::fixItemFromInput() {
    return hasItems(3) ? fixByPriority(slope()) : fixNothing();
}

InkRange SlopeConstraintImpl::buildConstraintRepresentation(
    const ConstraintList&, const geometry::GeometryParameters* parameters) const {
    if (tangibleType != AngleAttraction || !hasItems(3, 2))
        return InkRange();
    const auto end = solvedPoint(mItems[1]);
    const auto direction = solvedValue(slope());
    Marks marks(*this);
    if (end && direction)
        marks.addDashes(*end, *direction, dashStep(parameters), mItems[0]->itemBridge());
    return marks.range();
}

bool SlopeConstraintImpl::matches(const SolverConstraintImpl& other,
                                  const ConstraintList& all) const {
    if (!SolverConstraintImpl::matches(other, all))
        return false;
    if (matchesItems(other, {0, 1, 2}))
        return true;
    // matchesItems has found both lists equally long and hasItems(3) fixes that length, so
    // position 2 exists in the other list too, though its item may still be null.
    if (!matchesItems(other, {1, 0}) || !hasItems(3) || !other.items()[2])
        return false;
    const Item& otherSlope = *other.items()[2];
    return otherSlope.itemBridge() == slope()->itemBridge() &&
           std::abs(otherSlope.floatIn() - (slope()->floatIn() + PI)) < Item::SlopePrecision;
}

ItemPtr SlopeConstraintImpl::placeOnRay() {
    for (const int from : {0, 1}) {
        const SketchPoint& located = pointAt(from);
        // Seen from the second point, the ray to the first runs against the slope.
        const float turned = slope()->floatOut() + halfTurns(from);
        float along = 0;
        float across = 0;
        if (!located.hasRotatedCoord(turned, along, across))
            continue;

        const float direction = nivu::normalizedAngle(turned);
        const ItemPtr& target = mItems[1 - from];
        // Without an output for the located point only its offset across the slope is used, which
        // puts the target on a parallel line but not on one side.
        if (!located.hasOutput())
            return decideByLocus(target, Intersection::createLine(direction, across));
        const Intersection line = Intersection::createLineThrough(located.pointOut(), direction);
        // The target must also lie ahead of the located point; the line alone would admit the
        // opposite slope as well.
        const HalfPlane ahead(direction, along);
        return decide(target->trySetIntersection(line, ahead, longName(false)), target);
    }
    return nullptr;
}

}  // namespace kx
