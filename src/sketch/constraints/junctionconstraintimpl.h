#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// Two points of different primitives lie in one place: each hands its loci to the other, one a
/// step. Items: the two points.
class JunctionConstraintImpl : public SolverConstraintImpl {
public:
    JunctionConstraintImpl(const ItemPtr& first, const ItemPtr& second, float score,
                           float tolerance, TangibleType type);

    /// A point on the bisector of the drawn angle between two joined lines, half the shorter one
    /// away from the junction; (0, 0) unless both are lines.
    nivu::Point acuteAnglePoint() const;

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    /// A circle around the point.
    InkRange buildConstraintRepresentation(
        const ConstraintList& all, const geometry::GeometryParameters* parameters) const override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override;

private:
    ItemPtr handOver(const Intersection& locus, const SketchPoint& source, const ItemPtr& receiver);
};

}  // namespace kx
