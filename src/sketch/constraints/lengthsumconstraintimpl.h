#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// A point lies on an ellipse: its distances to the foci add up to the major axis. Items: the two
/// foci, the point, the length.
class LengthSumConstraintImpl : public SolverConstraintImpl {
public:
    LengthSumConstraintImpl(const ItemPtr& length, const ItemPtr& firstFocus,
                            const ItemPtr& secondFocus, const ItemPtr& point, float score,
                            float tolerance);

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override { return "LengthSum"; }

private:
    ItemPtr placeFocus(const ItemPtr& focus, const ItemPtr& knownFocus);
};

}  // namespace kx
