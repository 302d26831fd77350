#pragma once

#include "sketch/beautifier/solverlists.h"

namespace kx {

/// Adds what follows by elementary geometry from the constraints that there are.
///
/// Propagation settles one item at a time, and can't place the apex of a triangle from "these two
/// sides are equal". Told that the apex lies above the middle of the base, it can.
///
/// Each search returns new constraints, and appends those that they follow from to
/// `impliedSources`.
class ImpliedFactory {
public:
    /// The vertex of a given angle lies on a circle through the far ends of its arms.
    static ConstraintList findAngleValueImpliedSolvingConstraints(
        ConstraintList& impliedSources, const ConstraintList& explicitConstraints,
        const ConstraintList& implicitConstraints, const ConstraintList& junctions);
    /// Equal lines meet on the perpendicular bisector of their far ends.
    static ConstraintList findLengthEqualityImpliedSolvingConstraints(
        ConstraintList& impliedSources, const ConstraintList& explicitConstraints,
        const ConstraintList& implicitConstraints, const ConstraintList& junctionsAndConnections);
    /// Base angles, and bounds that keep a triangle from turning over.
    static ConstraintList findTriangleImpliedSolvingConstraints(
        ConstraintList& impliedSources, const ConstraintList& explicitConstraints,
        const ConstraintList& implicitConstraints, const ConstraintList& junctions);
    /// The angles of triangles whose shape is settled.
    static ConstraintList findPolygonImpliedSolvingConstraints(
        ConstraintList& impliedSources, const ConstraintList& impliedConstraints,
        const ConstraintList& explicitConstraints, const ConstraintList& junctions);
    /// Internal points lie on their lines, circles and ellipses.
    static ConstraintList findInternalBridgeImpliedSolvingConstraints(
        ConstraintList& impliedSources, const BridgeList& bridges,
        const ConstraintList& explicitConstraints, const ConstraintList& implicitConstraints,
        const ConstraintList& junctionsAndConnections, const BridgeList& frozenBridges);
    /// The centre of a circle lies on the bisector of any two points at which it is held.
    static ConstraintList findInternalCircleImpliedSolvingSub(
        const BridgePtr& circle, const ConstraintList& junctionsAndConnections,
        const BridgeList& frozenBridges);

    /// Unites the points of a bridge that stand for one place: those nearer to each other than
    /// the tolerance, and those that junctions lead together. The constraints follow.
    static void computeConnectionAttraction(const BridgeList& bridges,
                                            const ConstraintList& constraints, float tolerance);

    // What the searches share.

    static bool containsConstraintID(const Constraint& constraint, const ConstraintList& list);
    static bool itemIsNewCircularBridge(const ItemPtr& item, const BridgeList& frozenBridges);
    /// `except` may be empty.
    static bool itemIsPartOfOtherJunctionOrConnection(const ItemPtr& item, const Constraint& except,
                                                      const ConstraintList& list);
    /// Keeps the angle at a junction on its drawn side, above 0 and below the given angle.
    static Constraint createAngleBoundsForJunction(const Constraint& junction, float angle);
    /// The same for two slopes, each turned by so many half turns.
    static Constraint createAngleBoundsForSlopes(const ItemPtr& slope1, const ItemPtr& slope2,
                                                 int turns1, int turns2, float angle);
    /// A mark of one point inside the angle of two joined lines.
    static nivu::Path cornerMark(const Constraint& junction);
    /// Makes each a millisecond older than the one before, and the first than its source.
    static void stampBefore(const Constraint& source, const ConstraintList& implied);
    /// Marks them as implied, and traces them.
    static void markImplied(const ConstraintList& implied);
};

/// The points of a junction or connection, first the one that lies on the bridge.
std::pair<ItemPtr, ItemPtr> jointPointsFrom(const Constraint& joint, const BridgePtr& bridge);
/// The angle at a junction, without sign, when its first slope less its second has this value.
float orientedAngleValue(float value, const Constraint& junction);

/// Puts the points of a joint on the perpendicular bisector of a and b; they may be one item.
ConstraintList createLengthEqualityJunctionImpliedConstraints(ItemPtr a, ItemPtr b, ItemPtr joint1,
                                                              ItemPtr joint2);

/// Whether the list joins the two.
bool isTriangle(const BridgePtr& a, const BridgePtr& b, const ConstraintList& list);
/// The corners that are not found stay as they are.
void findTriangleJunctions(const BridgePtr& a, const BridgePtr& b, const BridgePtr& c,
                           Constraint& ab, Constraint& ac, Constraint& bc,
                           const ConstraintList& list);
/// The line that closes a triangle with the two; else empty.
BridgePtr findThirdBridgeIfInTriangle(const BridgePtr& a, const BridgePtr& b,
                                      const ConstraintList& list);

/// Three lines and the junctions at their corners, numbered by the sides that meet there.
struct SketchTriangle {
    BridgePtr side1, side2, side3;
    Constraint corner12, corner13, corner23;

    /// Of these sides; nothing unless all three corners are there.
    static std::optional<SketchTriangle> of(const BridgePtr& side1, const BridgePtr& side2,
                                            const BridgePtr& side3,
                                            const ConstraintList& junctions);
    /// The one whose first two sides a constraint relates.
    static std::optional<SketchTriangle> around(const Constraint& constraint,
                                                const ConstraintList& junctions);
    /// The angle between the first two sides that an angle constraint on them asks for.
    float apexAngle(const Constraint& angle) const;
};

/// Whether an angle ratio makes the two corners at the ends of one side equal.
bool isEqualityOverOneSide(const Constraint& constraint);

}  // namespace kx
