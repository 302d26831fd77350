#pragma once

#include <atomic>
#include <typeinfo>
#include <utility>

#include "sketch/constraints/solverconstraintimpl.h"

namespace kx {

class Segment;

/// A handle on a constraint; copies share it, and const ones write through to it too. Only the
/// printer, `implementation` and the test for emptiness take an empty handle.
///
/// The factories look at what was drawn, never at outputs. A deviation d against a tolerance t
/// scores 1 - d / 2t, and a constraint is made for a score above a half: when d is below t.
/// Tolerances of directions are in degrees, angles in radians. Bridges of the wrong kind give
/// nothing.
class Constraint {
public:
    using TangibleType = ConstraintData::TangibleType;

    /// How far apart drawn points and lengths may be to count as one; each solving run sets it.
    static inline constinit std::atomic<float> LengthTolerance{10.0f};

    Constraint() = default;
    /// Takes over an implementation that was just made.
    explicit Constraint(SolverConstraintImpl* implementation) : impl(implementation) {}
    template <class T, class... Arguments>
    static Constraint make(Arguments&&... arguments) {
        return Constraint(new T(std::forward<Arguments>(arguments)...));
    }

    explicit operator bool() const { return impl != nullptr; }
    SolverConstraintImpl* operator->() const { return impl.get(); }
    SolverConstraintImpl& operator*() const { return *impl; }
    /// Null unless it is of exactly this class.
    template <class T>
    const T* implementation() const {
        const SolverConstraintImpl* held = impl.get();
        return held && typeid(*held) == typeid(T) ? static_cast<const T*>(held) : nullptr;
    }
    /// By id.
    bool operator==(const Constraint& other) const { return impl->id == other->id; }

    /// The category, but bounds count as explicit and junctions as explicit or structural.
    int sortCategory() const;
    /// The sum of what the items weigh now.
    float weight() const;
    /// Keeps that sum in the record.
    void computeWeight() const { impl->weight = weight(); }
    /// Whether both state the same; `all` tells which points a length lies between.
    bool matches(const Constraint& other, const ConstraintList& all) const;
    bool sharesBridgeWith(const Constraint& other) const { return impl->sharesBridgeWith(*other); }
    bool sharesItemWith(const Constraint& other) const { return impl->sharesItemWith(*other); }
    /// A copy of the record alone, for an ink field.
    nivu::SharedPtr<nivu::Data> sharedParams() const { return impl->shared(); }
    void setGesturePath(const nivu::Path& path) const { impl->gesturePath = path; }

    // Lists. They keep their order.

    /// Those of a that have a match in b; each takes the time stamp of its first match.
    static ConstraintList filterConstraints(const ConstraintList& a, const ConstraintList& b);
    /// Those of a that have no match in b.
    static ConstraintList removeConstraints(const ConstraintList& a, const ConstraintList& b);
    /// All of a, then those of b that are structural or have no match in a.
    static ConstraintList mergeConstraints(const ConstraintList& a, const ConstraintList& b);

    // Factories by tangible type; a type that a form does not know gives nothing.

    /// Junctions and connections, parallels, right angles, equal lengths and radii; without a
    /// type, the existence of the first bridge's items. `area` may be null.
    static ConstraintList create(TangibleType type, const BridgePtr& first, const BridgePtr& second,
                                 float tolerance, const nivu::Rect* area);
    /// Horizontals, verticals and angle attractions by their tolerance, length values by theirs.
    static ConstraintList create(TangibleType type, const BridgePtr& bridge, float number);
    /// Rebuilds the constraint that a segment's record describes, on the first and the last of
    /// the bridges. Not angle equalities and angle values, which need their marks.
    static ConstraintList create(const Segment& segment, const BridgeList& bridges);

    // What holds within one primitive.

    /// One for each item, so that the drawing decides what nothing else does.
    static ConstraintList createExistence(const BridgePtr& bridge);
    /// What ties its points to its slope and length, then the existence of all of them.
    static ConstraintList createInternalBridgeConstraints(const BridgePtr& bridge);

    // Points. With an `area`, only those that were drawn in it; a bridge does not meet itself.

    /// Between points that both bridges have: `CenterJunction` joins centres, `PointJunction`
    /// all other pairs, and dots.
    static ConstraintList createTangibleJunction(const BridgePtr& first, const BridgePtr& second,
                                                 float tolerance, const nivu::Rect* area,
                                                 TangibleType type);
    /// The first bridge's points on the second's body, the same the other way, then crossings.
    /// Adds an internal point to a bridge for every meeting on its body.
    static ConstraintList createTangibleConnection(const BridgePtr& first, const BridgePtr& second,
                                                   float tolerance, const nivu::Rect* area);
    /// Adds an internal point to both bridges for every crossing that is not at an end.
    static ConstraintList createTangibleCrossingConnection(const BridgePtr& first,
                                                           const BridgePtr& second, float tolerance,
                                                           const nivu::Rect* area);
    /// Appends to the three lists.
    static void computeTangibleJunctionsAndScores(const BridgePtr& first, const BridgePtr& second,
                                                  float tolerance, ItemList& firstPoints,
                                                  ItemList& secondPoints, nivu::List<float>& scores,
                                                  TangibleType type);
    /// Fills the two lists anew, with the points of `bridge` that lie near `body`.
    static void computeTangibleConnectionsAndScores(const BridgePtr& bridge, const BridgePtr& body,
                                                    float tolerance, ItemList& points,
                                                    nivu::List<float>& scores);

    // Lengths.

    static ConstraintList createTangibleLengthEquality(const BridgePtr& first,
                                                       const BridgePtr& second, float tolerance);
    /// Of full circles.
    static ConstraintList createTangibleRadiusEquality(const BridgePtr& first,
                                                       const BridgePtr& second, float tolerance);
    /// For each internal point near the middle of a line: its two parts, then their equality.
    static ConstraintList createTangibleSubLengthEquality(const BridgePtr& bridge, float tolerance);
    static ConstraintList createTangibleLengthValue(const BridgePtr& bridge, float value,
                                                    nivu::Point gesturePoint);
    static float computeTangibleLengthEqualityScore(const ItemPtr& a, const ItemPtr& b,
                                                    float tolerance);

    // Directions. From a tolerance of 90 degrees on, a line may get one for each of its senses.

    static ConstraintList createTangibleHorizontal(const BridgePtr& bridge, float tolerance);
    static ConstraintList createTangibleVertical(const BridgePtr& bridge, float tolerance);
    static ConstraintList createTangibleParallelism(const BridgePtr& first, const BridgePtr& second,
                                                    float tolerance);
    static ConstraintList createTangiblePerpendicularity(const BridgePtr& first,
                                                         const BridgePtr& second, float tolerance);
    /// Draws the ends and the sweep of an open circular arc to multiples of 45 degrees.
    static ConstraintList createTangibleAngleAttraction(const BridgePtr& bridge, float tolerance);
    /// The slope a less the slope b is `value`, each turned by its orientation in half turns.
    /// Empty when they were not drawn so.
    static Constraint createSlopeAngleDifferenceConstraint(const ItemPtr& a, const ItemPtr& b,
                                                           const int* orientations, float value,
                                                           float tolerance, TangibleType type);
    static Constraint createSlopeAngleDifferenceConstraint(const ItemPtr& a, const ItemPtr& b,
                                                           float value, float tolerance,
                                                           TangibleType type);
    static float computeSlopeAngleDifferenceScore(const ItemPtr& a, const ItemPtr& b,
                                                  const int* orientations, float value,
                                                  float tolerance);

    // Angles, each given by two lines and a mark between its arms. The two slopes of an angle may
    // stand in the constraint in either order.

    /// Unless the angle is a right one, the mark must nearly reach both lines.
    static ConstraintList createTangibleAngleValueOrPerpendicularity(const BridgePtr& first,
                                                                     const BridgePtr& second,
                                                                     nivu::Point gesturePoint,
                                                                     const nivu::Path& mark,
                                                                     float value, float tolerance);
    static ConstraintList createTangibleAngleEqualityConstraint(
        const BridgePtr& bridge1, const BridgePtr& bridge2, const BridgePtr& bridge3,
        const BridgePtr& bridge4, const nivu::Path& mark1, const nivu::Path& mark2, float tolerance,
        bool keepTolerance);
    /// The first angle is `ratio` times the second; empty for a straight angle. With equal marks
    /// only the first is known: it stands for both, and the record gets its vertex. Angles that
    /// share an arm have twice the tolerance, unless `keepTolerance`.
    static Constraint createAngleRatioConstraint(const BridgePtr& bridge1, const BridgePtr& bridge2,
                                                 const BridgePtr& bridge3, const BridgePtr& bridge4,
                                                 const nivu::Path& mark1, const nivu::Path& mark2,
                                                 float ratio, float tolerance, TangibleType type,
                                                 bool keepTolerance);

    // Constructions that make an angle solvable.

    /// Puts the vertex on the circle from which the far ends of its two lines are seen under the
    /// angle. Nothing for an angle near 0 or a half turn, or for far ends that coincide.
    static ConstraintList createAngleValueJunctionImpliedConstraints(const ItemPtr& firstEnd,
                                                                     const ItemPtr& secondEnd,
                                                                     const ItemPtr& vertex,
                                                                     const ItemPtr& otherVertex,
                                                                     float angle);
    /// Keeps the angle between two slopes, each turned by so many half turns, on its drawn side
    /// and a tenth of a degree away from 0 and from `angle`. Empty when a slope is missing.
    static Constraint createAngleBoundsForSlopes(const ItemPtr& slope1, const ItemPtr& slope2,
                                                 int turns1, int turns2, float angle);
    /// Of the two directions square to a-c, the one nearer to that from d to b.
    static float getACPerpendicular(nivu::Point a, nivu::Point b, nivu::Point c, nivu::Point d);

private:
    nivu::SharedPtr<SolverConstraintImpl> impl;
};

InkDebug operator<<(InkDebug debug, const Constraint& constraint);

}  // namespace kx
