/*
 * Holds the difference of two items within a range by passing bounds from whichever has an output
 * to the other.
 */
#include "sketch/constraints/boundedvalueconstraintimpl.h"

#include <cmath>

namespace kx {

BoundedValueConstraintImpl::BoundedValueConstraintImpl(const ItemPtr& a, const ItemPtr& b,
                                                       float lower, float upper)
    : SolverConstraintImpl(BoundedValue, NoTangibleType, {a, b}, 1, 0), lower(lower), upper(upper) {
    // Since fixItemFromInput has nothing to fix, the input counts as used up from the start.
    mInputExhausted = true;
}

ItemPtr BoundedValueConstraintImpl::computeItemOut() {
    if (!hasItems(2))
        return nullptr;
    Item& a = *mItems[0];
    Item& b = *mItems[1];
    // From lower <= a - b <= upper follows a - upper <= b <= a - lower, so the limits change
    // places. With a = 5 and limits 1 and 2, b lies between 3 and 4.
    if (a.hasOutput())
        return decide(b.setBounds(a.floatOut() - upper, a.floatOut() - lower), nullptr);
    if (b.hasOutput())
        return decide(a.setBounds(b.floatOut() + lower, b.floatOut() + upper), nullptr);
    return nullptr;
}

bool BoundedValueConstraintImpl::fixItemFromInput() {
    return fixNothing();
}

bool BoundedValueConstraintImpl::matches(const SolverConstraintImpl& other,
                                         const ConstraintList& all) const {
    if (this == &other)
        return true;
    if (!SolverConstraintImpl::matches(other, all))
        return false;
    const auto& bounded = static_cast<const BoundedValueConstraintImpl&>(other);
    const auto hasBounds = [&bounded](float from, float to) {
        return std::abs(bounded.lower - from) < Item::SlopePrecision &&
               std::abs(bounded.upper - to) < Item::SlopePrecision;
    };
    // With the items exchanged the difference changes sign: limits 1 and 2 match -2 and -1.
    return (hasBounds(lower, upper) && matchesItems(other, {0, 1})) ||
           (hasBounds(-upper, -lower) && matchesItems(other, {1, 0}));
}

}  // namespace kx
