#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// The first of two slopes or lengths, less the second, stays within bounds. It only narrows the
/// bounds of one when the other is known, and takes nothing from the drawing.
class BoundedValueConstraintImpl : public SolverConstraintImpl {
public:
    BoundedValueConstraintImpl(const ItemPtr& a, const ItemPtr& b, float lower, float upper);

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override { return "Bounded"; }

private:
    float lower;
    float upper;
};

}  // namespace kx
