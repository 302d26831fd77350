/*
 * Solves whichever of two points and their distance is still open. Two solved points decide the
 * length, while one point and the length confine the other point to a circle; with less known, the
 * step waits.
 */
#include "sketch/constraints/lengthconstraintimpl.h"

#include "core/portable.h"
#include "sketch/items/sketchpoint.h"

namespace kx {

LengthConstraintImpl::LengthConstraintImpl(const ItemPtr& length, const ItemPtr& a,
                                           const ItemPtr& b, float score, float tolerance,
                                           TangibleType type)
    : SolverConstraintImpl(Length, type, {a, b, length}, score, tolerance) {
    // The drawn length is kept as the value; a missing length gives 0.
    value = length ? length->floatIn() : 0;
    setCategory(Structural);
}

ItemPtr LengthConstraintImpl::computeItemOut() {
    if (!hasItems(3)) {
        nivu::reportBug("invalid item", "jni/../../../src/im/sketch/lengthconstraintimpl", 41);
        return nullptr;
    }
    const ItemPtr& a = mItems[0];
    const ItemPtr& b = mItems[1];
    const ItemPtr& length = mItems[2];
    // This case comes first, so a length that is already solved is still checked against its
    // points.
    if (a->hasOutput() && b->hasOutput())
        return decideByValue(length, pointDistance(a->pointOut(), b->pointOut()));
    if (!length->hasOutput() || (!a->hasOutput() && !b->hasOutput()))
        return nullptr;

    // The solved point becomes the centre and the open one receives the circle as a locus.
    const nivu::Point center = (a->hasOutput() ? a : b)->pointOut();
    return decideByLocus(a->hasOutput() ? b : a,
                         Intersection::createCircle(center.x(), center.y(), length->floatOut()));
}

bool LengthConstraintImpl::fixItemFromInput() {
    return hasItems(3) ? fixByPriority(mItems[2]) : fixNothing();
}

bool LengthConstraintImpl::matches(const SolverConstraintImpl& other,
                                   const ConstraintList& all) const {
    // The two points may be swapped, but the length must stay in its place.
    return SolverConstraintImpl::matches(other, all) &&
           (matchesItems(other, {0, 1, 2}) || matchesItems(other, {1, 0, 2}));
}

}  // namespace kx
