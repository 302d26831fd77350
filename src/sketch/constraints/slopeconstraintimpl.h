#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// A slope is the direction from one point to another. Items: the points, then the slope.
class SlopeConstraintImpl : public SolverConstraintImpl {
public:
    SlopeConstraintImpl(const ItemPtr& slope, const ItemPtr& a, const ItemPtr& b, float score,
                        float tolerance, TangibleType type);

    /// Part of a step, for a point p whose only locus is a line: when q lies on that line too, sets
    /// the slope and gives it; else bounds it to the side on which q lies. The slope runs from p
    /// to q unless `reversed`.
    ItemPtr computeSlopeBounds(const SketchPoint* p, const SketchPoint* q, bool reversed);

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    /// For an angle attraction, two dashes that go on beyond the second point.
    InkRange buildConstraintRepresentation(
        const ConstraintList& all, const geometry::GeometryParameters* parameters) const override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override { return "Slope"; }

    bool skipAlignedFix = false;  ///< two points on one line locus do not give the slope

private:
    const ItemPtr& slope() const { return mItems[2]; }
    ItemPtr placeOnRay();
};

}  // namespace kx
