#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// A length is the distance between two points. Items: the points, then the length.
class LengthConstraintImpl : public SolverConstraintImpl {
public:
    LengthConstraintImpl(const ItemPtr& length, const ItemPtr& a, const ItemPtr& b, float score,
                         float tolerance, TangibleType type);

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override { return "Length"; }
};

}  // namespace kx
