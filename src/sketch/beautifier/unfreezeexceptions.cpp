// What has to give way to a new request, by the kind of the request.

#include "sketch/beautifier/connectivity.h"
#include "sketch/beautifier/sketchformatter.h"
#include "sketch/beautifier/unfreeze.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"

namespace kx {
namespace {

bool hasSubLength(const Constraint& constraint) {
    const auto* ratio = constraint.implementation<LengthRatioConstraintImpl>();
    return ratio && ratio->hasSubLength();
}

/// How much of a closed figure a request on two of its sides decides.
int loopWeight(ConstraintData::TangibleType type, bool inTriangle) {
    // releaseOverdeterminedPolygons sums these weights and compares them with the number of sides.
    // Two parallelisms in a four-sided loop give 2 + 2 = 4 and release it, while two
    // perpendicularities there give 1 + 1 = 2 and do not. In a triangle one angle and one length
    // already give 2 + 1 = 3.
    switch (type) {
        case ConstraintData::Parallelism:
        case ConstraintData::LengthEquality:
            return 2;
        case ConstraintData::Perpendicularity:
        case ConstraintData::AngleValue:
            return inTriangle ? 2 : 1;
        case ConstraintData::LengthValue:
            return 1;
        default:
            return 0;
    }
}

// Gathers, over several calls, the bridges that must stay movable. The calls only add to the two
// sets and do not read them, so the order in which requests are handled does not change the
// result.
class Exceptions {
public:
    Exceptions(const ConstraintList& all, const ConstraintList& explicitOnes,
               const ConstraintList& junctions, const ConstraintList& connections)
        : all(all),
          explicitOnes(explicitOnes),
          junctions(junctions),
          connections(connections),
          allJoints(all),
          corners(junctions) {}

    void makeRoomFor(const Constraint& request, bool hasImplied);
    void releaseOverdeterminedPolygons(const BridgeList& bridges);
    /// The dots that fresh ink is joined to.
    BridgeSet tiedDots() const;

    BridgeSet released;
    BridgeSet anchoredLines;  ///< their measured part slides along them

private:
    void release(const BridgeList& bridges) { released.insert(bridges.begin(), bridges.end()); }
    void releaseNeighbourhood(const Constraint& request);
    void releaseCorner(const Constraint& request);
    void releaseMeasuredPart(const Constraint& request);
    void releaseEqualParts(const Constraint& request);

    // References, not copies: the caller's lists must outlive this object.
    const ConstraintList &all, &explicitOnes, &junctions, &connections;
    const JointGraph allJoints;
    const JointGraph corners;
};

// hasImplied tells that the request is among the implied solved constraints. It is then given less
// room: a plain length or a parallelism releases nothing, a plain length equality just the lines
// at its corner. A perpendicularity has no case here and can release bridges only through the
// polygon weights.
void Exceptions::makeRoomFor(const Constraint& request, bool hasImplied) {
    switch (request->tangibleType) {
        case ConstraintData::LengthValue:
            if (hasSubLength(request))
                releaseMeasuredPart(request);
            else if (!hasImplied)
                releaseNeighbourhood(request);
            break;
        case ConstraintData::LengthEquality:
            if (hasSubLength(request))
                releaseEqualParts(request);
            else if (hasImplied)
                releaseCorner(request);
            else
                releaseNeighbourhood(request);
            break;
        case ConstraintData::Parallelism:
            if (!hasImplied)
                releaseNeighbourhood(request);
            break;
        case ConstraintData::AngleValue:
            releaseCorner(request);
            break;
        default:
            break;
    }
}

void Exceptions::releaseNeighbourhood(const Constraint& request) {
    for (const BridgePtr& bridge : {firstBridge(request), lastBridge(request)})
        release(allJoints.joinedBridges(bridge, 1));
}

// Finds the junction of the two sides, then releases both bridges of the other junctions that
// share an item with it. With a request on A and B, a junction of B and C through the same point
// item releases B and C. Without a junction between the sides nothing happens.
void Exceptions::releaseCorner(const Constraint& request) {
    const Constraint corner =
        Unfreeze::searchJunction(firstBridge(request), lastBridge(request), junctions);
    if (!corner)
        return;
    for (const Constraint& other : Unfreeze::searchCommonJunctions(corner, junctions))
        release({firstBridge(other), lastBridge(other)});
}

// The measured length is the last item of the request. If its two end points cannot be found, or
// the first belongs to no bridge, nothing is released.
void Exceptions::releaseMeasuredPart(const Constraint& request) {
    ItemPtr from, to;
    if (!Length::findPointsForLength(all, request->items().last(), from, to) || !from->itemBridge())
        return;
    const BridgePtr line = from->itemBridge();
    const BridgeList atFrom = Unfreeze::getBridgesConnectedToPoint(from, connections);
    const BridgeList atTo = Unfreeze::getBridgesConnectedToPoint(to, connections);
    release(atFrom);
    release(atTo);
    // With bridges connected at both ends, those can move and the line itself may stay. With one
    // end connected and an internal point at index 1 on the line, the bridges joined by junctions
    // at the unconnected end give way as well, and the line is not anchored.
    if (!atFrom.isEmpty() && !atTo.isEmpty())
        anchoredLines.insert(line);
    else if (atFrom.isEmpty() != atTo.isEmpty() && line->point(SketchPoint::Internal, 1))
        release(Unfreeze::getBridgesConnectedToPoint(atFrom.isEmpty() ? from : to, junctions));
}

void Exceptions::releaseEqualParts(const Constraint& request) {
    const ItemList& parts = request->items();
    const BridgePtr line = firstBridge(request), otherLine = lastBridge(request);
    // An explicit length value on either part rules out the sliding below; the junction neighbours
    // of the line give way instead.
    const bool isValued = std::ranges::any_of(explicitOnes, [&](const Constraint& c) {
        return c->tangibleType == ConstraintData::LengthValue && contains(parts, c->items().last());
    });
    if (line != otherLine || isValued) {
        release(corners.joinedBridges(line, 1));
        release(corners.joinedBridges(otherLine, 1));
        return;
    }
    if (connections.isEmpty())
        return;

    // The line stays, and what is connected to the ends of its two parts slides along it.
    BridgeList sliding;
    // The points of both parts are gathered before anything is released, so a part whose ends
    // cannot be found leaves both sets untouched.
    for (const ItemPtr& part : parts) {
        ItemPtr from, to;
        if (!Length::findPointsForLength(all, part, from, to))
            return;
        sliding.extend(Unfreeze::getBridgesConnectedToPoint(from, connections));
        sliding.extend(Unfreeze::getBridgesConnectedToPoint(to, connections));
    }
    anchoredLines.insert(line);
    release(sliding);
    // If a sliding bridge lies in a loop with the line, the whole loop is released, the line
    // included. The bridge's own connections are released in either case.
    for (const BridgePtr& bridge : sliding) {
        const BridgeList loop = corners.loopBridges(bridge, SketchFormatter::anyDepth);
        if (contains(loop, line))
            release(loop);
        release(getConnectedBridges(bridge, connections));
    }
}

// Weighs the explicit requests that lie wholly within a loop against its number of sides. Older
// requests count as well as new ones. A bridge already found in one loop does not start another
// search, and an empty loop releases an empty list.
void Exceptions::releaseOverdeterminedPolygons(const BridgeList& bridges) {
    BridgeSet seen;
    for (const BridgePtr& bridge : bridges) {
        if (seen.contains(bridge))
            continue;
        const BridgeList loop = corners.loopBridges(bridge, SketchFormatter::anyDepth);
        int weight = 0;
        for (const Constraint& c : explicitOnes) {
            if (!c->partial && contains(loop, firstBridge(c)) && contains(loop, lastBridge(c)))
                weight += loopWeight(c->tangibleType, loop.size() == 3);
        }
        if (weight >= loop.size())
            release(loop);
        seen.insert(loop.begin(), loop.end());
    }
}

BridgeSet Exceptions::tiedDots() const {
    BridgeSet dots;
    for (const Constraint& joint : concatenated(connections, junctions)) {
        const BridgePtr first = firstBridge(joint), last = lastBridge(joint);
        if (first && first->isDot() && isFresh(last))
            dots.insert(first);
        if (last && last->isDot() && isFresh(first))
            dots.insert(last);
    }
    return dots;
}

}  // namespace

// Picks from bridges those that need not give way. The requests and the polygons fill the sets
// that the filter at the end reads, so the filter has to come last.
BridgeList Unfreeze::unfreezeExceptions(const ConstraintList& impliedSolvedConstraints,
                                        const BridgeList& bridges,
                                        const BridgeList& explicitBridges,
                                        const ConstraintList& allConstraints,
                                        const ConstraintList& explicitConstraints,
                                        const ConstraintList& junctions,
                                        const ConstraintList& connections) {
    Exceptions exceptions(allConstraints, explicitConstraints, junctions, connections);
    for (const Constraint& request : selected(explicitConstraints, isNewRequest))
        exceptions.makeRoomFor(request, contains(impliedSolvedConstraints, request));
    exceptions.releaseOverdeterminedPolygons(bridges);

    const BridgeSet tiedDots = exceptions.tiedDots();
    const BridgeSet requested = setOf(explicitBridges);
    // A dot is decided by its ties alone. Another bridge is kept if it is neither fresh nor
    // released and no request names it; anchoring lifts just the last of these, so a line both
    // anchored and released is still left out.
    return selected(bridges, [&](const BridgePtr& bridge) {
        if (bridge->isDot())
            return tiedDots.contains(bridge);
        const bool followsRequest =
            requested.contains(bridge) && !exceptions.anchoredLines.contains(bridge);
        return !isFresh(bridge) && !followsRequest && !exceptions.released.contains(bridge);
    });
}

Constraint Unfreeze::searchJunction(const BridgePtr& a, const BridgePtr& b,
                                    const ConstraintList& constraints) {
    const ConstraintList between = SketchFormatter::getBridgesJunction(a, b, constraints);
    return between.isEmpty() ? Constraint() : between.first();
}

ConstraintList Unfreeze::searchCommonJunctions(const Constraint& junction,
                                               const ConstraintList& constraints) {
    return selected(constraints, [&](const Constraint& other) {
        return other != junction && other.sharesItemWith(junction);
    });
}

// The point is compared by identity, so another point item at the same place does not count. A
// null item, or one that is not a point, gives an empty list.
BridgeList Unfreeze::getBridgesConnectedToPoint(const ItemPtr& point,
                                                const ConstraintList& constraints) {
    BridgeList connected;
    if (!point || !point->asPoint())
        return connected;
    for (const Constraint& joint : constraints) {
        if (joint->items().first() == point)
            connected.append(lastBridge(joint));
        else if (joint->items().last() == point)
            connected.append(firstBridge(joint));
    }
    return connected;
}

// Works on whole bridges, where getBridgesConnectedToPoint works on one point. A connection with a
// missing bridge at either end is skipped, so the result holds no null.
BridgeList getConnectedBridges(const BridgePtr& bridge, const ConstraintList& constraints) {
    BridgeList connected;
    for (const Constraint& connection : ofType(constraints, ConstraintData::Connection)) {
        const BridgePtr first = firstBridge(connection), last = lastBridge(connection);
        if (first && last && (first == bridge || last == bridge))
            connected.append(first == bridge ? last : first);
    }
    return connected;
}

}  // namespace kx
