/*
 * Finds which bridges hang together through junctions and connections and which of them close a
 * loop, and keeps the constraint lists in order. `JointGraph` files the joints by bridge once,
 * when it is built, and answers by walking outward one ring of bridges at a time; a joint added to
 * the list later is not seen. `mergeJunctions` changes the constraints it is given, not just the
 * list it returns, so a graph built before it may be out of date.
 */
#include "sketch/beautifier/connectivity.h"

#include <algorithm>
#include <iterator>

#include "sketch/beautifier/factories/implicitfactory.h"
#include "sketch/beautifier/factories/impliedfactory.h"
#include "sketch/beautifier/sketchformatter.h"

namespace kx {
namespace {

void shareFlags(const Constraint& a, const Constraint& b) {
    // Both flags only spread: if either constraint is explicit or new, both become so, and neither
    // flag is withdrawn.
    if (isExplicit(a) || isExplicit(b)) {
        a->setExplicit(true);
        b->setExplicit(true);
    }
    a->isNew = b->isNew = a->isNew || b->isNew;
}

}  // namespace

JointGraph::JointGraph(const ConstraintList& constraints) {
    for (const Constraint& constraint : constraints) {
        if (!isJunctionOrConnection(constraint))
            continue;
        Joint joint = {constraint, firstBridge(constraint), lastBridge(constraint)};
        if (!joint.first || !joint.last)
            continue;
        jointsByBridge[joint.first].push_back(joints.size());
        // A joint from a bridge to itself is filed once, or it would count twice among the joints
        // of that bridge.
        if (joint.last != joint.first)
            jointsByBridge[joint.last].push_back(joints.size());
        joints.push_back(std::move(joint));
    }
}

BridgeList JointGraph::joinedBridges(const BridgePtr& start, int depth) const {
    BridgeList frontier = {start};
    BridgeList found = frontier;
    BridgeSet met = {start};
    // In a chain A, B, C, D, depth 2 from A gives A, B, C; depth 0 gives the start alone.
    for (int steps = 0; steps < depth && !frontier.isEmpty(); ++steps) {
        JointNumbers over;
        for (const BridgePtr& bridge : frontier)
            over.insert(over.end(), jointsOf(bridge).begin(), jointsOf(bridge).end());
        frontier = advance(over, met);
        found.extend(frontier);
    }
    return found;
}

BridgeList JointGraph::loopBridges(const BridgePtr& start, int depth) const {
    BridgeList frontier = {start};
    BridgeList found = frontier;
    BridgeSet met = {start};
    std::unordered_set<size_t> walked;
    int steps = 0;
    // In a square A, B, C, D, the first step from A reaches B and D, which no junction joins. The
    // second reaches C with both its ends walked, and the result is A, B, D, C: by distance, not
    // around the loop. As the test comes after the step, up to `depth` + 1 steps are made.
    do {
        JointNumbers over;
        for (const BridgePtr& bridge : frontier) {
            const JointNumbers atEnds = endJunctions(bridge);
            over.insert(over.end(), atEnds.begin(), atEnds.end());
        }
        walked.insert(over.begin(), over.end());
        frontier = advance(over, met);
        found.extend(frontier);
        if (closesLoop(frontier, walked))
            return found;
    } while (steps++ < depth && !frontier.isEmpty());
    return {};
}

const JointGraph::JointNumbers& JointGraph::jointsOf(const BridgePtr& bridge) const {
    // Shared by all bridges without joints, so the returned reference stays valid and two calls
    // give iterators of one container.
    static const JointNumbers none;
    const auto entry = jointsByBridge.find(bridge);
    return entry == jointsByBridge.end() ? none : entry->second;
}

JointGraph::JointNumbers JointGraph::endJunctions(const BridgePtr& bridge) const {
    JointNumbers atBegin, atEnd;
    for (const size_t number : jointsOf(bridge)) {
        const Constraint& joint = joints[number].constraint;
        if (joint->tangibleType != ConstraintData::PointJunction)
            continue;
        // A junction that holds both ends of the bridge counts for the begin alone.
        if (contains(joint->items(), beginPoint(bridge)))
            atBegin.push_back(number);
        else if (contains(joint->items(), endPoint(bridge)))
            atEnd.push_back(number);
    }
    if (atBegin.empty() || atEnd.empty())
        return {};
    std::ranges::copy(atEnd, std::back_inserter(atBegin));
    return atBegin;
}

BridgeList JointGraph::advance(const JointNumbers& over, BridgeSet& met) const {
    BridgeList reached;
    for (const size_t number : over) {
        for (const BridgePtr* bridge : {&joints[number].first, &joints[number].last}) {
            // A joint does not tell from which side it was reached, so both bridges are tried; the
            // near one is already in `met` and drops out.
            if (met.insert(*bridge).second)
                reached.append(*bridge);
        }
    }
    return reached;
}

/// Either one bridge was reached from both sides, or two that one junction joins to each other.
bool JointGraph::closesLoop(const BridgeList& frontier, std::unordered_set<size_t>& walked) const {
    // An empty frontier ends here too, so `first()` and `last()` below have a bridge to return.
    if (frontier.size() != 1 && frontier.size() != 2)
        return false;
    if (frontier.size() == 2) {
        JointNumbers between;
        for (const size_t number : jointsOf(frontier[0])) {
            const Constraint& joint = joints[number].constraint;
            if (joint->tangibleType == ConstraintData::PointJunction &&
                joins(joint, frontier[0], frontier[1]))
                between.push_back(number);
        }
        if (between.size() != 1)
            return false;
        // In a triangle the first step from A reaches B and C together. The junction between them
        // has not been walked yet, but it is what closes the loop.
        walked.insert(between.front());
    }
    const auto hasTwoWalkedEnds = [&](const BridgePtr& bridge) {
        const JointNumbers atEnds = endJunctions(bridge);
        // Exactly one junction at each end. Where a third bridge is joined to an end as well,
        // there are more, and the loop is not accepted.
        return atEnds.size() == 2 && walked.contains(atEnds[0]) && walked.contains(atEnds[1]);
    };
    return hasTwoWalkedEnds(frontier.first()) && hasTwoWalkedEnds(frontier.last());
}

ConstraintList SketchFormatter::getBridgesJunction(const BridgePtr& a, const BridgePtr& b,
                                                   const ConstraintList& constraints) {
    return selected(constraints, [&](const Constraint& c) { return joins(c, a, b); });
}

BridgeList SketchFormatter::getJoinedBridges(const BridgePtr& start,
                                             const ConstraintList& constraints, int depth) {
    return JointGraph(constraints).joinedBridges(start, depth);
}

BridgeList SketchFormatter::getLoopJoinedBridges(const BridgePtr& start,
                                                 const ConstraintList& constraints, int depth) {
    return JointGraph(constraints).loopBridges(start, depth);
}

BridgeList SketchFormatter::getConstraintLoopBridges(const BridgeList& bridges,
                                                     const ConstraintList& constraints) {
    if (bridges.isEmpty())
        return {};
    const JointGraph graph(constraints);
    const BridgeList loop = graph.loopBridges(bridges.first(), anyDepth);
    const BridgeSet members = setOf(loop);
    // Compared as sets, because the order found depends on the start. Two sides of a square are
    // enough to get all four, but one bridge outside the loop makes the answer empty.
    const auto hasThisLoop = [&](const BridgePtr& bridge) {
        return setOf(graph.loopBridges(bridge, anyDepth)) == members;
    };
    if (loop.isEmpty() || !std::ranges::all_of(bridges, hasThisLoop))
        return {};
    sketchTrace() << "Loop detected with " << loop.size() << " bridges";
    return loop;
}

SplitConstraints splitConstraintLists(const ConstraintList& all) {
    SplitConstraints split;
    for (const Constraint& constraint : all)
        (isExplicit(constraint) ? split.explicitOnes : split.others).append(constraint);
    split.junctions = ofType(all, ConstraintData::PointJunction);
    split.connections = ofType(all, ConstraintData::Connection);
    return split;
}

ConstraintList mergeJunctions(const BridgeList& bridges, const ConstraintList& constraints,
                              bool secondPass) {
    // Has to come first: it replaces points in the items of the constraints, and only then do
    // junctions that were made at separate points share one or match.
    ImpliedFactory::computeConnectionAttraction(
        bridges, constraints, ImplicitFactory::attractionTolerance(true, secondPass));

    // Only junctions that have a bridge in common can share a point or match.
    const ConstraintList junctions = ofType(constraints, ConstraintData::Junction);
    std::unordered_map<BridgePtr, std::vector<int>> numbersByBridge;
    for (int i = 0; i < junctions.size(); ++i) {
        // `i` rises, so each list is sorted, as `set_union` requires.
        numbersByBridge[firstBridge(junctions[i])].push_back(i);
        numbersByBridge[lastBridge(junctions[i])].push_back(i);
    }
    std::unordered_set<std::int32_t> doubles;
    for (int i = 0; i < junctions.size(); ++i) {
        const Constraint& earlier = junctions[i];
        std::vector<int> neighbours;
        std::ranges::set_union(numbersByBridge[firstBridge(earlier)],
                               numbersByBridge[lastBridge(earlier)],
                               std::back_inserter(neighbours));
        for (const int j : neighbours) {
            const Constraint& later = junctions[j];
            // Skips pairs already compared from the other side. A constraint that is listed twice
            // must not count as its own double, since removal goes by id and would take both
            // entries.
            if (j <= i || later == earlier)
                continue;
            if (later.sharesItemWith(earlier))
                shareFlags(earlier, later);
            if (!later.matches(earlier, {}))
                continue;
            // The earlier junction is the one that stays, so it takes over being a point junction
            // before the later is dropped.
            if (later->tangibleType == ConstraintData::PointJunction)
                earlier->tangibleType = ConstraintData::PointJunction;
            doubles.insert(later->id);
        }
    }
    return selected(constraints, [&](const Constraint& c) { return !doubles.contains(c->id); });
}

DrawnExtent::DrawnExtent(const ItemBridge& bridge) {
    for (const ItemPtr& point : bridge.pointItems)
        takeIn(point->pointIn(), 0);
    const ItemPtr center = bridge.point(SketchPoint::Center, 0);
    const ItemList foci = bridge.points(SketchPoint::Focal);
    // With a centre, the length serves as radius. With foci it is halved around their middle: foci
    // at x = 0 and 6 with length 10 give -2 to 8, before the margin.
    if (center && bridge.length)
        takeIn(center->pointIn(), bridge.length->floatIn());
    else if (!foci.isEmpty() && bridge.length)
        takeIn(nivu::Point::middle(foci.first()->pointIn(), foci.last()->pointIn()),
               bridge.length->floatIn() / 2);
}

void DrawnExtent::takeIn(const nivu::Point& center, float radius) {
    // The margin widens the box on every side, so that rounding cannot make `mayReach` deny a
    // contact. The sides start out inverted, so the first point sets all four.
    const float reach = radius + Item::LengthPrecision;
    left = std::min(left, center.x() - reach);
    top = std::min(top, center.y() - reach);
    right = std::max(right, center.x() + reach);
    bottom = std::max(bottom, center.y() + reach);
}

}  // namespace kx
