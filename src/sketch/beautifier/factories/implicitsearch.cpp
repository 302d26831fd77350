// The four searches of the implicit factory.

#include "sketch/beautifier/connectivity.h"
#include "sketch/beautifier/factories/implicitfactory.h"
#include "sketch/beautifier/factories/impliedfactory.h"
#include "sketch/beautifier/sketchformatter.h"

namespace kx {
namespace {

using Name = geometry::GeometryKeys;
using Params = ImplicitFactory::Params;
using BridgeMap = ImplicitFactory::BridgeMap;

// How closely the polylines follow the ink by which crossings are told.
constexpr float polylineScale = 0.8f;
constexpr float polylineThreshold = 4.0f;

/// What is sought, and how loosely, in one combination of bridges.
struct Search {
    // Held by reference, so a search must not outlive its params.
    const Params& params;
    bool fresh;

    bool wants(Name::ConstraintName name) const {
        return ImplicitFactory::searchEnabled(name, params, fresh);
    }
    float attraction() const {
        return ImplicitFactory::attractionTolerance(fresh, params.secondPass);
    }
    float length() const { return ImplicitFactory::lengthTolerance(fresh, params.secondPass); }
    float angle() const { return ImplicitFactory::angleTolerance(fresh, params.secondPass); }
};

/// A pair counts as fresh when one of the two is, or a bridge that was drawn between them.
template <class Visit>
void forEachPair(const BridgeList& bridges, const Params& params, Visit visit) {
    // Worked out once per bridge, as the loops below read them for each pair: 100 bridges make
    // 4950 pairs. The indices must mean the same bridges as those of bridges.vector().
    std::vector<bool> fresh;
    std::vector<DrawnExtent> extents;
    for (const BridgePtr& bridge : bridges) {
        fresh.push_back(isFresh(bridge));
        extents.emplace_back(*bridge);
    }
    for (size_t i = 0; i < fresh.size(); ++i) {
        // Starts anew for each first bridge, so that freshness gathered in one row doesn't leak
        // into the next.
        Search search = {params, fresh[i]};
        for (size_t j = i + 1; j < fresh.size(); ++j) {
            // Stays set once a fresh bridge is met. If only the second of three bridges is fresh,
            // the first and third still count as a fresh pair, so the order of the list affects
            // names and tolerances.
            search.fresh = search.fresh || fresh[j];
            // Reach is handed on rather than used to skip the pair, since bridges far from
            // touching may still be compared. The attraction is read after the update of
            // freshness, which it depends on.
            visit(bridges.vector()[i], bridges.vector()[j], search,
                  extents[i].mayReach(extents[j], search.attraction()));
        }
    }
}

// Walks the graph once per bridge, so that the tests on pairs and quadruplets need only lookups.
BridgeMap joinedMap(const JointGraph& graph, const BridgeList& bridges, int depth) {
    BridgeMap joined;
    for (const BridgePtr& bridge : bridges)
        joined[bridge] = setOf(graph.joinedBridges(bridge, depth));
    return joined;
}

BridgeMap loopMap(const JointGraph& graph, const BridgeList& bridges) {
    BridgeMap loops;
    for (const BridgePtr& bridge : bridges)
        loops[bridge] = setOf(graph.loopBridges(bridge, SketchFormatter::anyDepth));
    return loops;
}

// One internal point is enough to count as cut. Such lines take no part in length equality between
// pairs.
bool isCutLine(const BridgePtr& bridge) {
    return bridge->isLine() && bridge->point(SketchPoint::Internal, 0);
}

/// Says which relations are worth a look in a pair.
class PairGates {
public:
    // Closed by default, so an empty Open refuses both relations.
    struct Open {
        bool equality = false;
        bool parallel = false;
    };

    // The graph is read only during construction and not kept, so a temporary will do. The maps
    // show the joints of that moment and don't follow later additions to the result.
    PairGates(const JointGraph& graph, const BridgeList& bridges)
        : oneStep(joinedMap(graph, bridges, 1)),
          twoSteps(joinedMap(graph, bridges, 2)),
          loops(loopMap(graph, bridges)) {
        for (const BridgePtr& bridge : bridges) {
            // Crossings are only asked about for two lines, so other bridges need no polyline.
            if (bridge->isLine())
                polylines[bridge] = bridge->path().getFastPolylineOptimal(
                    polylineScale * SketchFormatter::Scale, polylineThreshold);
        }
    }

    Open comparisons(const BridgePtr& a, const BridgePtr& b, const Search& search) const {
        // Bridges this closely joined are compared in both ways, whatever their lengths and
        // distance.
        if (!ImplicitFactory::bridgesPrunedByConnections(a, b, twoSteps))
            return {true, true};
        // The loop lookup comes first because the distance test may have to fetch both paths and
        // compare their points.
        if ((ImplicitFactory::isOnLoop(a, loops) && ImplicitFactory::isOnLoop(b, loops)) ||
            ImplicitFactory::bridgesPrunedByDistance(a, b))
            return {};
        // For unjoined neighbours equality is open, but parallelism also needs fresh ink or the
        // second pass, and similar lengths. Lengths 2 and 10 give a ratio of about 0.2, below the
        // least of 0.3, so only equality is open.
        return {true, (search.fresh || search.params.secondPass) &&
                          !ImplicitFactory::bridgesPrunedByLength(a, b)};
    }

    // Direct joints count even when the pair is out of reach. Crossings are looked for only within
    // reach, which spares most of the work of intersecting polylines.
    bool areTouching(const BridgePtr& a, const BridgePtr& b, bool inReach) const {
        return !ImplicitFactory::bridgesPrunedByConnections(a, b, oneStep) ||
               (inReach && !ImplicitFactory::bridgesPrunedByCrossing(a, b, polylines));
    }

private:
    BridgeMap oneStep;
    BridgeMap twoSteps;
    BridgeMap loops;
    ImplicitFactory::PolylineMap polylines;
};

/// A junction that is no right angle, as an angle to compare with others.
struct Corner {
    BridgePtr first;
    BridgePtr second;
    bool fresh;
    // Has no points when cornerMark finds no junction implementation.
    nivu::Path mark;

    /// Two lines make one angle, also when a short one is joined at both its ends.
    bool hasLinesOf(const Corner& other) const {
        // Sorting each pair makes p with q equal to q with p. The sorted pairs refer to the
        // members of both corners, which outlive the comparison.
        return std::minmax(first, second) == std::minmax(other.first, other.second);
    }
};

/// Lines that count as parallel make no corner: a line that is drawn over again and again would
/// have thousands of pairs of them, all equal.
std::vector<Corner> cornersOf(const ConstraintList& constraints, const Params& params) {
    // Picked out once, so that the test on each junction doesn't run through the whole list.
    const ConstraintList rightAngles = ofType(constraints, ConstraintData::Perpendicularity);
    std::vector<Corner> corners;
    for (const Constraint& junction : ofType(constraints, ConstraintData::PointJunction)) {
        const BridgePtr first = firstBridge(junction), second = lastBridge(junction);
        // Both slopes are read below, so both bridges must exist and be lines.
        if (!first || !second || !first->isLine() || !second->isLine())
            continue;
        const Search search = {params, isFresh(first) || isFresh(second)};
        const float bend = nivu::foldHalfTurn(first->slope->floatIn() - second->slope->floatIn());
        // The tolerance tells parallel lines from corners. A bend of 3 degrees is dropped for
        // fresh ink in the first pass, where the limit is 5, and kept for settled ink, where it is
        // 0.1. Right angles are left out because they are equal to each other already.
        if (std::abs(toDegrees(bend)) >= search.angle() &&
            !ImplicitFactory::perpendicularityOnJunctionOrConnection(junction, rightAngles))
            corners.push_back({first, second, search.fresh, ImpliedFactory::cornerMark(junction)});
    }
    return corners;
}

}  // namespace

// The order matters. The later searches read the joints that the first one puts into the result,
// and the last also reads the perpendicularities found among pairs, to leave out right angles.
ConstraintList ImplicitFactory::createFromBridges(const BridgeList& bridges, const Params& params) {
    ConstraintList result;
    addJunctionsAndCieFromBridges(result, bridges, params);
    addFromSingleBridges(result, bridges, params);
    addFromPairsOfBridges(result, bridges, params);
    addFromQuadrupletsOfBridges(result, bridges, params);
    return result;
}

void ImplicitFactory::addJunctionsAndCieFromBridges(ConstraintList& result,
                                                    const BridgeList& bridges,
                                                    const Params& params) {
    const auto visit = [&](const BridgePtr& a, const BridgePtr& b, const Search& search,
                           bool inReach) {
        if (!inReach)
            return;
        const auto add = [&](Name::ConstraintName name, ConstraintData::TangibleType type) {
            if (search.wants(name))
                result.extend(Constraint::create(type, a, b, search.attraction(), nullptr));
        };
        // Only two circular bridges are joined by their centres; a circle and a line go to the
        // other branch. A connection is sought in both cases.
        if (a->isCircular() && b->isCircular())
            add(Name::CenterJunction, ConstraintData::CenterJunction);
        else
            add(Name::PointJunction, ConstraintData::PointJunction);
        add(Name::Connection, ConstraintData::Connection);
    };
    forEachPair(bridges, params, visit);
    // Has to wait until all pairs are done, since it reads the result. The two flags ask for the
    // tight tolerance, a hundredth of the length tolerance, whatever the params say.
    ImpliedFactory::computeConnectionAttraction(bridges, result, attractionTolerance(true, true));
}

void ImplicitFactory::addFromSingleBridges(ConstraintList& result, const BridgeList& bridges,
                                           const Params& params) {
    // Built before the loop starts to extend the result.
    const JointGraph graph(result);
    for (const BridgePtr& bridge : bridges) {
        // Added whatever names are sought and however old the ink is.
        result.extend(Constraint::createInternalBridgeConstraints(bridge));
        const Search alone = {params, isFresh(bridge)};
        const auto add = [&](Name::ConstraintName name, ConstraintData::TangibleType type) {
            if (alone.wants(name))
                result.extend(Constraint::create(type, bridge, alone.angle()));
        };
        add(Name::Horizontal, ConstraintData::Horizontal);
        add(Name::Vertical, ConstraintData::Vertical);
        add(Name::AngleAttraction, ConstraintData::AngleAttraction);

        // Here the directly joined bridges decide on freshness, so a settled line with a fresh
        // neighbour is searched with the names and the attraction for fresh ink.
        const Search joined = {params,
                               std::ranges::any_of(graph.joinedBridges(bridge, 1), isFresh)};
        if (joined.wants(Name::SubLengthEquality))
            result.extend(Constraint::createTangibleSubLengthEquality(bridge, joined.attraction()));
    }
}

void ImplicitFactory::addFromPairsOfBridges(ConstraintList& result, const BridgeList& bridges,
                                            const Params& params) {
    // Filled before the first pair, so relations found on the way don't change which bridges count
    // as joined.
    const PairGates gates(JointGraph(result), bridges);
    const auto visit = [&](const BridgePtr& a, const BridgePtr& b, const Search& search,
                           bool inReach) {
        const bool areLines = a->isLine() && b->isLine();
        // A mixed pair, such as a line and a circle, has nothing to compare. Without
        // comparesWithSettled, a fresh and a settled bridge are skipped too, even for
        // perpendicularity, while two of the same age go on.
        if ((!areLines && !(a->isCircle() && b->isCircle())) ||
            (!params.comparesWithSettled && isFresh(a) != isFresh(b)))
            return;
        const auto add = [&](ConstraintData::TangibleType type, float tolerance) {
            result.extend(Constraint::create(type, a, b, tolerance, nullptr));
        };
        const bool lengths = search.wants(Name::LengthEquality);
        const bool radii = search.wants(Name::RadiusEquality);
        const bool parallels = search.wants(Name::Parallelism);
        // The gates can be costly to ask, so they are left alone unless one of the three relations
        // is sought.
        const PairGates::Open open =
            lengths || radii || parallels ? gates.comparisons(a, b, search) : PairGates::Open();
        if (lengths && open.equality && !isCutLine(a) && !isCutLine(b))
            add(ConstraintData::LengthEquality, search.length());
        if (radii && open.equality)
            add(ConstraintData::RadiusEquality, search.length());
        if (parallels && open.parallel)
            add(ConstraintData::Parallelism, search.angle());
        // Needs lines that are joined or cross, and doesn't depend on the gates above: two lines
        // on loops may be closed to comparison and still be made perpendicular.
        if (areLines && search.wants(Name::Perpendicularity) && gates.areTouching(a, b, inReach))
            add(ConstraintData::Perpendicularity, search.angle());
    };
    forEachPair(bridges, params, visit);
}

void ImplicitFactory::addFromQuadrupletsOfBridges(ConstraintList& result, const BridgeList& bridges,
                                                  const Params& params) {
    // Saves building the maps when neither list has the name. Which of the lists applies is known
    // only for each pair of corners, and is asked again below.
    if (!(params.freshNames | params.settledNames).has(Name::AngleEquality))
        return;
    const JointGraph graph(result);
    // Any depth takes in the whole connected figure, where the pairs look one or two steps far.
    const BridgeMap joined = joinedMap(graph, bridges, SketchFormatter::anyDepth);
    const BridgeMap loops = loopMap(graph, bridges);
    // A list of its own, so the result can grow in the loops below without upsetting them.
    const std::vector<Corner> corners = cornersOf(result, params);
    for (auto a = corners.begin(); a != corners.end(); ++a) {
        // Starting after a visits each pair of corners once and never compares a corner with
        // itself.
        for (auto b = a + 1; b != corners.end(); ++b) {
            const Search search = {params, a->fresh || b->fresh};
            // The cheap tests stand first; the map lookups run only for pairs that pass them.
            if (search.wants(Name::AngleEquality) && !a->hasLinesOf(*b) &&
                (params.comparesWithSettled || a->fresh == b->fresh) &&
                !anglesBridgesPrunedByConnections(a->first, a->second, b->first, b->second, joined,
                                                  loops))
                result.extend(Constraint::createTangibleAngleEqualityConstraint(
                    a->first, a->second, b->first, b->second, a->mark, b->mark, search.angle(),
                    false));
        }
    }
}

}  // namespace kx
