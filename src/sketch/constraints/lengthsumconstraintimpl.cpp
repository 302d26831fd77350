/*
 * Keeps two foci, a point and a length in step, so that the point's distances to the foci sum to
 * the length. One step works out whichever item is open from the other three: the length as a
 * number, the point as an ellipse, a focus as a circle round the point. With too little known,
 * nothing is decided.
 */
#include "sketch/constraints/lengthsumconstraintimpl.h"

#include "core/portable.h"
#include "sketch/constraints/measures.h"
#include "sketch/items/planegeometry.h"

namespace kx {

// The length is the first argument but the last item; the indices used below follow the item
// order.
LengthSumConstraintImpl::LengthSumConstraintImpl(const ItemPtr& length, const ItemPtr& firstFocus,
                                                 const ItemPtr& secondFocus, const ItemPtr& point,
                                                 float score, float tolerance)
    : SolverConstraintImpl(LengthSum, NoTangibleType, {firstFocus, secondFocus, point, length},
                           score, tolerance) {}

ItemPtr LengthSumConstraintImpl::computeItemOut() {
    if (!hasItems(4)) {
        nivu::reportBug("invalid item", "jni/../../../src/im/sketch/lengthsumconstraintimpl", 41);
        return nullptr;
    }
    const ItemPtr& first = mItems[0];
    const ItemPtr& second = mItems[1];
    const ItemPtr& point = mItems[2];
    const ItemPtr& length = mItems[3];
    const bool hasFoci = first->hasOutput() && second->hasOutput();

    // Tested before the length is looked at, so this branch also runs when all four items have an
    // output.
    if (hasFoci && point->hasOutput()) {
        return decideByValue(length, pointDistance(point->pointOut(), first->pointOut()) +
                                         pointDistance(point->pointOut(), second->pointOut()));
    }
    if (!length->hasOutput())
        return nullptr;
    if (hasFoci) {
        return decideByLocus(
            point, ellipseOfFoci(first->pointOut(), second->pointOut(), length->floatOut()));
    }
    // At least one focus is open from here on.
    if (point->hasOutput() && first->hasOutput())
        return placeFocus(second, first);
    if (point->hasOutput() && second->hasOutput())
        return placeFocus(first, second);
    return nullptr;
}

bool LengthSumConstraintImpl::fixItemFromInput() {
    return hasItems(4) ? fixByPriority(mItems[3]) : fixNothing();
}

bool LengthSumConstraintImpl::matches(const SolverConstraintImpl& other,
                                      const ConstraintList& all) const {
    // The foci may be swapped; the point and the length may not.
    return SolverConstraintImpl::matches(other, all) &&
           (matchesItems(other, {0, 1, 2, 3}) || matchesItems(other, {1, 0, 2, 3}));
}

ItemPtr LengthSumConstraintImpl::placeFocus(const ItemPtr& focus, const ItemPtr& knownFocus) {
    const nivu::Point point = mItems[2]->pointOut();
    const float sum = mItems[3]->floatOut();
    // With a sum of 10 and the known focus 4 away from the point, the other focus lies on a circle
    // of radius 6.
    const float rest = sum - pointDistance(point, knownFocus->pointOut());
    // The known focus uses up the whole sum, or coincides with the point.
    if (rest <= 0 || rest >= sum)
        return fail();
    return decideByLocus(focus, Intersection::createCircle(point.x(), point.y(), rest));
}

}  // namespace kx
