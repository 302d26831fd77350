#pragma once

#include "ink/tree/segment.h"
#include "sketch/beautifier/solverlists.h"
#include "sketch/parameters/geometryparameters.h"

namespace kx {

/// Makes the constraints that the user asks for: now with a gesture, or in an earlier run.
///
/// Parallels and equalities take two marks. The first gives a partial constraint, which waits in
/// the field for one run; the second finds it there and gives the complete one. What does not fit
/// the drawing gives no constraint.
class ExplicitFactory {
public:
    /// `explicitConstraints` is searched for a first mark, `allConstraints` for lengths that exist.
    static ConstraintList createFromGesture(
        const BridgeList& bridges, const nivu::List<InkItem>& gestureItems,
        ConstraintData::TangibleType gesture, const InkRange& gestureRange,
        const ConstraintList& explicitConstraints, const ConstraintList& junctions,
        const ConstraintList& connections, const ConstraintList& allConstraints,
        const geometry::GeometryParameters& params);
    /// Builds the explicit constraints of these segments anew, on the bridges that hold their ink.
    static ConstraintList createFromField(const nivu::List<Segment>& constraintSegments,
                                          const BridgeList& bridges);

    /// The first of the type; else empty.
    static Constraint findPartialConstraint(ConstraintData::TangibleType type,
                                            const ConstraintList& constraints);
    /// The bridges that have ink in the range.
    static BridgeList findItemBridgeInkRange(const BridgeList& bridges, const InkRange& range);
    /// All pairs of those.
    static nivu::List<BridgeList> findItemBridgePairs(const BridgeList& bridges,
                                                      const InkRange& range);

    /// What a loop in this box makes of two bridges: it joins ends, else centres, else connects.
    static ConstraintList createJunctionsFromGesture(const BridgePtr& a, const BridgePtr& b,
                                                     const nivu::Rect& box);
    /// Junctions of two ends first, and then the lower score. No strict order.
    static bool explicitExtremitiesJunctionFirst(const Constraint& a, const Constraint& b);
    /// Whether the first point was drawn nearer to the begin of its line than the second.
    static bool connectionSort(const ItemPtr& a, const ItemPtr& b);
    /// The ends of the part of a line that is nearest to the place; unchanged for what is no line.
    static void findSurroundingBridgePoints(const BridgePtr& line, const nivu::Point& place,
                                            ItemPtr& from, ItemPtr& to);
    /// The length between the line's points at two places; empty when it has none there. For a
    /// part that has no length yet, the constraint that ties a new one is appended to the list.
    static ItemPtr buildLengthForPoints(const BridgePtr& line, const nivu::Point& from,
                                        const nivu::Point& to, float drawnLength,
                                        const nivu::TimeStamp& timeStamp,
                                        ConstraintList& constraints);
    /// Makes the parts of two lines equal that are nearest to two places. The equality comes last.
    static ConstraintList createLengthEquality(const BridgePtr& line1, const BridgePtr& line2,
                                               const nivu::Point& place1, const nivu::Point& place2,
                                               const ConstraintList& known);

    /// A tolerance, in degrees, within which any two angles are alike.
    static constexpr float anyAngle = 360;
};

}  // namespace kx
