#pragma once

#include <array>

#include "sketch/beautifier/solverlists.h"

namespace kx {

/// One way to choose which bridges stay as they were drawn while the others are solved, and how
/// well that went.
///
///   1. `build` chooses the frozen bridges, and `apply` fixes their items.
///   2. The constraints are solved.
///   3. `countErrors` rates the outcome, and `compare` tells the better of two.
class Unfreeze {
public:
    /// What is free to move besides fresh ink.
    enum UnfreezeType : int {
        strokeOnly = 0,
        all,
        allExplicit,  ///< the bridges of all requests in the figures that a new request touches
        allExplicitWithExceptions,
        newExplicitOnly,
        /// Also the bridges of what was not applied; with N more, those within N junctions.
        newExplicitWithNotAppliedLevelN
    };

    Unfreeze(UnfreezeType type, const BridgeList& bridges, const ConstraintList& allConstraints,
             const ConstraintList& explicitConstraints, const ConstraintList& implicitConstraints,
             const ConstraintList& junctions, const ConstraintList& connections,
             const ConstraintList& impliedSolvedConstraints);

    void build(const ConstraintList& notApplied);
    void apply() const;
    void countErrors();
    /// The counts that decide before all else, the gravest first.
    std::array<int, 4> graveErrors() const {
        return {junctionErrors, connectionErrors, explicitErrors, internalErrors};
    }
    /// Whether the first is strictly better.
    static bool compare(const Unfreeze& a, const Unfreeze& b);

    /// Of the constraints and their items.
    static void backup(const ConstraintList& constraints);
    static void restore(const ConstraintList& constraints);

    /// Those of the new complete requests and, unless `newOnly`, of the other requests in their
    /// figures. A bridge may be there several times.
    static BridgeList buildExplicitBridges(const ConstraintList& explicitConstraints,
                                           const ConstraintList& implicitConstraints, bool newOnly);
    /// Those that are neither fresh nor explicit.
    static BridgeList buildFrozenBridges(const BridgeList& bridges,
                                         const BridgeList& explicitBridges);
    /// The same, but what must give way to a request of its kind is free too, and what had better
    /// stay is frozen.
    static BridgeList unfreezeExceptions(const ConstraintList& impliedSolvedConstraints,
                                         const BridgeList& bridges,
                                         const BridgeList& explicitBridges,
                                         const ConstraintList& allConstraints,
                                         const ConstraintList& explicitConstraints,
                                         const ConstraintList& junctions,
                                         const ConstraintList& connections);
    /// The first that leads from one bridge to the other; else empty.
    static Constraint searchJunction(const BridgePtr& a, const BridgePtr& b,
                                     const ConstraintList& constraints);
    /// The others at the junction's points.
    static ConstraintList searchCommonJunctions(const Constraint& junction,
                                                const ConstraintList& constraints);
    static BridgeList getBridgesConnectedToPoint(const ItemPtr& point,
                                                 const ConstraintList& constraints);

    UnfreezeType type;
    BridgeList bridges;
    ConstraintList allConstraints;
    ConstraintList implicitConstraints;  ///< with the implied ones
    ConstraintList explicitConstraints;
    ConstraintList junctions;
    ConstraintList connections;
    ConstraintList impliedSolvedConstraints;  ///< those from which implied ones follow
    ConstraintList failedConstraints;
    BridgeList frozenBridges;
    int explicitErrors = 0;
    int implicitErrors = 0;
    int internalErrors = 0;
    int horizontalVerticalErrors = 0;
    int junctionErrors = 0;
    int connectionErrors = 0;
    float geometricDifference = 0;  ///< how far all points have moved together
    bool outOfProportion = false;   ///< a point has moved farther than its figure is large
};

/// The bridges at the other ends of a bridge's connections.
BridgeList getConnectedBridges(const BridgePtr& bridge, const ConstraintList& constraints);

/// Whether an explicit constraint is new and complete: only for such may settled ink move.
inline bool isNewRequest(const Constraint& constraint) {
    return constraint->isNew && !constraint->partial;
}

InkDebug operator<<(InkDebug debug, const Unfreeze& trial);

/// All that a solve changes, so that each trial begins where the first did.
class SolverSnapshot {
public:
    SolverSnapshot(const ConstraintList& constraints, const BridgeList& bridges);

    void restore() const;

private:
    ConstraintList constraints;
    std::vector<bool> inputExhausted;  ///< by constraint
    BridgeList bridges;
    nivu::List<ItemList> points;  ///< by bridge
};

}  // namespace kx
