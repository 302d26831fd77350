#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// An item must have an output: the drawing gives it when nothing else does. Items: that one.
class ExistenceConstraintImpl : public SolverConstraintImpl {
public:
    ExistenceConstraintImpl(const ItemPtr& item, TangibleType type);

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    /// None.
    InkRange buildConstraintRepresentation(
        const ConstraintList& all, const geometry::GeometryParameters* parameters) const override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override { return "Existence"; }
};

}  // namespace kx
