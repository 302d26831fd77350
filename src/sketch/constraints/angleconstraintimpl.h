#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// The first slope less the second is `value`: a horizontal, a vertical, parallels, a right angle
/// or a given one. Each slope is first turned by its orientation, in half turns, so that it is the
/// direction of the angle's arm. Items: the two slopes.
class AngleConstraintImpl : public SolverConstraintImpl {
public:
    AngleConstraintImpl(const ItemPtr& a, const ItemPtr& b, float value, float score,
                        float tolerance, TangibleType type);
    AngleConstraintImpl(const ItemPtr& a, const ItemPtr& b, const int* orientations, float value,
                        float score, float tolerance, TangibleType type);

    /// The orientation; 0 for a slope that there is not.
    int slopeDir(SlopeName slope) const;
    /// The difference that the two slopes must have without their orientations, wrapped.
    float orientedAngle() const;
    /// The direction of an arm, as drawn and as solved.
    float orientedFloatIn(SlopeName slope) const;
    float orientedFloatOut(SlopeName slope) const;

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    /// Dashes beyond the ends, an arrow head on each parallel, a corner or an arc.
    InkRange buildConstraintRepresentation(
        const ConstraintList& all, const geometry::GeometryParameters* parameters) const override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override;

private:
    std::array<int, 2> orientations = {0, 0};
};

}  // namespace kx
