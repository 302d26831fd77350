#pragma once

// The graph that junctions and connections make of the bridges, and the upkeep of their lists.

#include <unordered_map>

#include "sketch/beautifier/solverlists.h"

namespace kx {

/// The junctions and connections of a list by bridge, for whoever has many questions about them.
/// The answers are those of `SketchFormatter::getJoinedBridges` and `getLoopJoinedBridges`.
class JointGraph {
public:
    explicit JointGraph(const ConstraintList& constraints);

    BridgeList joinedBridges(const BridgePtr& start, int depth) const;
    BridgeList loopBridges(const BridgePtr& start, int depth) const;

private:
    struct Joint {
        Constraint constraint;
        BridgePtr first;
        BridgePtr last;
    };
    using JointNumbers = std::vector<size_t>;

    const JointNumbers& jointsOf(const BridgePtr& bridge) const;
    /// The junctions at the begin, then those at the end; none unless both ends have one.
    JointNumbers endJunctions(const BridgePtr& bridge) const;
    /// The bridges of the joints that were not met before, each once; from now on they are met.
    BridgeList advance(const JointNumbers& over, BridgeSet& met) const;
    bool closesLoop(const BridgeList& frontier, std::unordered_set<size_t>& walked) const;

    std::vector<Joint> joints;
    std::unordered_map<BridgePtr, JointNumbers> jointsByBridge;
};

/// A list of constraints, sorted out. Junctions and connections are in two of the lists.
struct SplitConstraints {
    ConstraintList explicitOnes;
    ConstraintList others;
    ConstraintList junctions;
    ConstraintList connections;
};

SplitConstraints splitConstraintLists(const ConstraintList& all);

/// Unites the points of a bridge that stand for one place, and returns the list without the
/// junctions that have become doubles. Junctions at one point share being explicit and new.
ConstraintList mergeJunctions(const BridgeList& bridges, const ConstraintList& constraints,
                              bool secondPass);

/// A box around the drawn figure of a bridge with all its points; of an arc the whole curve.
class DrawnExtent {
public:
    explicit DrawnExtent(const ItemBridge& bridge);

    /// False only when no two points of the figures are nearer to each other than the distance.
    bool mayReach(const DrawnExtent& other, float distance) const {
        return left - other.right <= distance && other.left - right <= distance &&
               top - other.bottom <= distance && other.top - bottom <= distance;
    }

private:
    void takeIn(const nivu::Point& center, float radius);

    float left = farAway;
    float top = farAway;
    float right = -farAway;
    float bottom = -farAway;
};

}  // namespace kx
