#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// The second point is the first, moved by a length along a slope. Carries a locus from one end of
/// a line to the other, fits the line between two parallels, and is applied only when all of it
/// holds. Items: the two points, the length, the slope.
class ProjectionConstraintImpl : public SolverConstraintImpl {
public:
    ProjectionConstraintImpl(const ItemPtr& length, const ItemPtr& slope, const ItemPtr& a,
                             const ItemPtr& b, float score, float tolerance);

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override { return "Projection"; }

private:
    const ItemPtr& length() const { return mItems[2]; }
    const ItemPtr& slope() const { return mItems[3]; }

    void checkWhole();
    ItemPtr carryLocus();
    ItemPtr fitBetweenParallels();
    /// `gap` is the way from the line of the first point to that of the second, across them.
    ItemPtr fitSlope(float linesAngle, float gap);
    ItemPtr fitLength(float linesAngle, float gap);
    /// The item, and the state stays open, when it took what it was handed; else not applied.
    ItemPtr goOnIf(bool taken, const ItemPtr& item) { return taken ? item : fail(); }
    /// A locus for the first point by which the line comes to lie in the middle of its drawing.
    Intersection meanLocus() const;
};

}  // namespace kx
