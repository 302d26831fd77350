#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// The second length is `value` times the first: equal lengths, equal radii and, against a length
/// of 1, a given length. Items: the two lengths.
class LengthRatioConstraintImpl : public SolverConstraintImpl {
public:
    LengthRatioConstraintImpl(const ItemPtr& first, const ItemPtr& second, float ratio, float score,
                              float tolerance, TangibleType type);

    /// Whether a length that is not single valued is that of a part of its line.
    bool hasSubLength() const;

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    /// A tick across each line, part of a line or circle.
    InkRange buildConstraintRepresentation(
        const ConstraintList& all, const geometry::GeometryParameters* parameters) const override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override;
};

}  // namespace kx
