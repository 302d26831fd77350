#pragma once

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

/// The first angle is `value` times the second. Items: the slopes of the first angle's two arms,
/// then those of the second's; each is turned by its orientation, in half turns, so that it points
/// away from the vertex. The angles may share lines, and then fewer than three slopes decide.
class AngleRatioConstraintImpl : public SolverConstraintImpl {
public:
    AngleRatioConstraintImpl(const ItemPtr& slope0, const ItemPtr& slope1, const ItemPtr& slope2,
                             const ItemPtr& slope3, const int* orientations, float ratio,
                             float score, float tolerance, TangibleType type);

    /// The orientation; 0 for a slope that there is not.
    int slopeDir(SlopeName slope) const;
    /// The direction of an arm, as drawn and as solved.
    float orientedFloatIn(SlopeName slope) const;
    float orientedFloatOut(SlopeName slope) const;

    /// Whether arm a of the first angle and arm b of the second lie on one line. If so, a is
    /// stored in `same` or in `opposite`, as they point, and the two other arms in the others.
    bool detectCommonSlope(SlopeName a, SlopeName b, SlopeName& same, SlopeName& opposite,
                           SlopeName& other1, SlopeName& other2) const;
    /// Likewise for two slopes with their orientations; a flag is set, never cleared.
    static bool detectCommonSlope(const ItemPtr& a, const ItemPtr& b, int orientationA,
                                  int orientationB, bool& same, bool& opposite);

    // Angles side by side, whose arms 0 and 3 or 1 and 2 lie on one line.

    /// Those arms point the same way.
    static bool hasBisectrix(const ItemPtr& slope0, const ItemPtr& slope1, const ItemPtr& slope2,
                             const ItemPtr& slope3, const int* orientations);
    /// They point opposite ways, as from the two ends of a side of a polygon.
    static bool hasSharedPolySide(const ItemPtr& slope0, const ItemPtr& slope1,
                                  const ItemPtr& slope2, const ItemPtr& slope3,
                                  const int* orientations);
    bool hasSharedPolySide() const;
    /// Both: the angles are neighbours at the crossing of two lines.
    static bool hasCrux(const ItemPtr& slope0, const ItemPtr& slope1, const ItemPtr& slope2,
                        const ItemPtr& slope3, const int* orientations);

    ItemPtr computeItemOut() override;
    bool fixItemFromInput() override;
    /// For an equality, an arc in each angle; in the first alone while it is partial.
    InkRange buildConstraintRepresentation(
        const ConstraintList& all, const geometry::GeometryParameters* parameters) const override;
    bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const override;
    const char* name() const override;

private:
    struct Proposal {
        SlopeName slope;
        float value;
    };

    bool isKnown(SlopeName slope) const { return mItems[slope]->hasOutput(); }
    /// The proposal that makes an arm point in the direction.
    Proposal pointing(SlopeName slope, float direction) const;
    std::optional<Proposal> fromThreeArms() const;
    std::optional<Proposal> fromOuterArms() const;
    std::optional<Proposal> fromCrossingLine() const;

    std::array<int, 4> orientations;
};

}  // namespace kx
