/*
 * Chooses which bridges stay put during a trial solve. `build` collects the bridges that may move,
 * from the new requests and, depending on the type, from their figures or from constraints that
 * failed before; the settled bridges that remain are frozen. Fresh ink is not frozen by
 * `buildFrozenBridges`, whatever the type.
 */
#include "sketch/beautifier/unfreeze.h"

#include "sketch/beautifier/connectivity.h"
#include "sketch/beautifier/sketchformatter.h"

namespace kx {
namespace {

// Lists a bridge once for each of its items, so it may be there repeatedly.
BridgeList bridgesOf(const Constraint& constraint) {
    BridgeList bridges;
    for (int i = 0; i < constraint->items().size(); ++i) {
        if (const BridgePtr bridge = bridgeAt(constraint, i))
            bridges.append(bridge);
    }
    return bridges;
}

}  // namespace

// The explicit list comes before the implicit one here, unlike in the members; both have the same
// type, so a swap would compile.
Unfreeze::Unfreeze(UnfreezeType type, const BridgeList& bridges,
                   const ConstraintList& allConstraints, const ConstraintList& explicitConstraints,
                   const ConstraintList& implicitConstraints, const ConstraintList& junctions,
                   const ConstraintList& connections,
                   const ConstraintList& impliedSolvedConstraints)
    : type(type),
      bridges(bridges),
      allConstraints(allConstraints),
      implicitConstraints(implicitConstraints),
      explicitConstraints(explicitConstraints),
      junctions(junctions),
      connections(connections),
      impliedSolvedConstraints(impliedSolvedConstraints) {}

// The comparisons rely on the numeric order of `UnfreezeType`. With `all` nothing is chosen, and
// `frozenBridges` stays as it was.
void Unfreeze::build(const ConstraintList& notApplied) {
    if (type == all)
        return;
    BridgeList free;
    if (type != strokeOnly)
        free =
            buildExplicitBridges(explicitConstraints, implicitConstraints, type >= newExplicitOnly);
    if (type >= newExplicitWithNotAppliedLevelN) {
        const JointGraph graph(junctions);
        for (const Constraint& failed : notApplied) {
            // The distance above the base value is the depth: the base itself gives 0, and two
            // more give 2. The graph holds junctions alone, so connections do not lead further.
            for (const BridgePtr& bridge : bridgesOf(failed))
                free.extend(graph.joinedBridges(bridge, type - newExplicitWithNotAppliedLevelN));
        }
    }
    frozenBridges =
        type == allExplicitWithExceptions
            ? unfreezeExceptions(impliedSolvedConstraints, bridges, free, allConstraints,
                                 explicitConstraints, junctions, connections)
            : buildFrozenBridges(bridges, free);
}

BridgeList Unfreeze::buildExplicitBridges(const ConstraintList& explicitConstraints,
                                          const ConstraintList& implicitConstraints, bool newOnly) {
    // Without a new complete request no bridge is freed, not even those of older requests.
    const ConstraintList requests = selected(explicitConstraints, isNewRequest);
    if (requests.isEmpty())
        return {};
    const JointGraph graph(concatenated(implicitConstraints, explicitConstraints));
    BridgeList result;
    for (const Constraint& request : requests) {
        const BridgeList own = bridgesOf(request);
        result.extend(own);
        if (newOnly)
            continue;
        // All that hangs together with the request through implicit or explicit joints. Another
        // complete request that touches it at one bridge contributes all its bridges, even those
        // outside.
        BridgeSet figure;
        for (const BridgePtr& bridge : own)
            figure.merge(setOf(graph.joinedBridges(bridge, SketchFormatter::anyDepth)));
        for (const Constraint& other : explicitConstraints) {
            if (other == request || other->partial)
                continue;
            const BridgeList others = bridgesOf(other);
            if (std::ranges::any_of(others, [&](const BridgePtr& b) { return figure.contains(b); }))
                result.extend(others);
        }
    }
    return result;
}

BridgeList Unfreeze::buildFrozenBridges(const BridgeList& bridges,
                                        const BridgeList& explicitBridges) {
    // A set, so repeated bridges do no harm; the result keeps the order of `bridges`.
    const BridgeSet free = setOf(explicitBridges);
    return selected(bridges, [&](const BridgePtr& b) { return !isFresh(b) && !free.contains(b); });
}

}  // namespace kx
