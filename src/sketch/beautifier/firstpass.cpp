// Gathers what is to hold in the drawing, and solves it.

#include <optional>

#include "sketch/beautifier/displacement.h"
#include "sketch/beautifier/factories/explicitfactory.h"
#include "sketch/beautifier/factories/implicitfactory.h"
#include "sketch/beautifier/factories/impliedfactory.h"
#include "sketch/beautifier/solveloop.h"
#include "sketch/beautifier/stages.h"
#include "sketch/beautifier/unfreeze.h"
#include "sketch/beautifier/verification.h"

namespace kx {
namespace {

using Name = geometry::GeometryKeys;
using Names = geometry::GeometryParameters::ConstraintNames;

/// Right angles and equalities that settled ink merely happens to have do not bind it.
constexpr Names soughtInSettledInk = Name::PointJunction | Name::Connection | Name::CenterJunction |
                                     Name::Horizontal | Name::Vertical | Name::AngleAttraction |
                                     Name::Parallelism | Name::SubLengthEquality;

constexpr Names joints = Name::PointJunction | Name::CenterJunction | Name::Connection;
/// What is still sought in fresh ink, step by step, when more than that has spoilt it. From the
/// first step on, only joints tie it to settled ink: most harm is done for the sake of neighbours.
constexpr Names retreats[] = {~Names(),
                              joints | Name::Horizontal | Name::Vertical | Name::Perpendicularity,
                              joints, Name::PointJunction | Name::CenterJunction, Names()};

constexpr unsigned int allLogTypes = 0xFFFF;

/// What one attempt sets out to make hold, besides the requests that earlier runs have met.
struct Aims {
    ImplicitFactory::Params sought;
    // When false, stored requests that are still new are left out and the gesture is not looked
    // at.
    bool newRequests = true;
};

/// All that is to hold in a drawing.
struct ConstraintSystem {
    ConstraintList all;
    SplitConstraints split;  ///< implied constraints are among the `others`
    ConstraintList impliedSources;
};

ConstraintList detect(const BridgeList& bridges, const ImplicitFactory::Params& sought,
                      const nivu::TimeStamp& timeStamp) {
    const ConstraintList found = ImplicitFactory::createFromBridges(bridges, sought);
    // Detected constraints all get the stamp of the current run.
    for (const Constraint& constraint : found)
        constraint->timeStamp = timeStamp;
    return found;
}

ConstraintList united(const ConstraintList& explicitOnes, const ConstraintList& others,
                      const BridgeList& bridges) {
    return mergeJunctions(bridges, Constraint::mergeConstraints(explicitOnes, others), false);
}

/// What is joined to much is solved first.
void weighItems(const SplitConstraints& split, const BridgeList& bridges) {
    // Weights add up, so a point in two junctions gets the junction weight twice. Lines come last
    // because they take over the weight of their heavier end, which must be complete by then.
    for (const Constraint& junction : split.junctions) {
        for (const ItemPtr& point : junction->items())
            point->addWeight(Item::JunctionWeight);
    }
    for (const Constraint& connection : split.connections) {
        // Of a connection, an internal point gets the connection weight and a point elsewhere on
        // its bridge counts as in a junction.
        for (const ItemPtr& point : connection->items())
            point->addWeight(hasPosition(point, SketchPoint::Internal) ? Item::ConnectionWeight
                                                                       : Item::JunctionWeight);
    }
    for (const BridgePtr& bridge : bridges) {
        if (!bridge->isLine())
            continue;
        const float weight = std::max(beginPoint(bridge)->weight(), endPoint(bridge)->weight());
        bridge->slope->addWeight(weight);
        bridge->length->addWeight(weight);
    }
}

void stamp(const SplitConstraints& split, const nivu::TimeStamp& timeStamp) {
    for (const Constraint& constraint : split.others)
        constraint->timeStamp = timeStamp;
    // Requests from earlier runs keep their stamps, which leaves them distinguishable in time from
    // the new ones.
    for (const Constraint& constraint : split.explicitOnes) {
        if (constraint->isNew)
            constraint->timeStamp = timeStamp;
    }
}

/// Of explicit constraints that say the same, the last.
ConstraintList withoutRepeatedRequests(const SplitConstraints& split) {
    const ConstraintList& requests = split.explicitOnes;
    const ConstraintList context = concatenated(requests, split.others);
    ConstraintList kept;
    // Each request is compared with those after it and dropped if one matches. From A, B, A the
    // first A goes, and B and the second A remain in that order.
    for (auto request = requests.begin(); request != requests.end(); ++request) {
        const auto repeats = [&](const Constraint& later) {
            return request->matches(later, context);
        };
        if (std::none_of(request + 1, requests.end(), repeats))
            kept.append(*request);
    }
    return kept;
}

// Runs the implied factories one after another on the same split lists. Each appends the
// constraints it drew on to sources, and what they imply is collected in one list.
ConstraintList findImplied(ConstraintList& sources, const SplitConstraints& split,
                           const BridgeList& bridges) {
    // The names bind by position and so depend on the order of the members of SplitConstraints.
    const auto& [requests, others, junctions, connections] = split;
    const ConstraintList joints = concatenated(junctions, connections);
    // Needed just for the internal points of circles, to decide which circles are to be held by
    // pairs of points.
    const BridgeList frozen = Unfreeze::buildFrozenBridges(
        bridges, Unfreeze::buildExplicitBridges(requests, others, false));
    ConstraintList implied = ImpliedFactory::findAngleValueImpliedSolvingConstraints(
        sources, requests, others, junctions);
    implied.extend(ImpliedFactory::findLengthEqualityImpliedSolvingConstraints(sources, requests,
                                                                               others, joints));
    implied.extend(ImpliedFactory::findTriangleImpliedSolvingConstraints(sources, requests, others,
                                                                         junctions));
    // Has to follow the other three, because it reads the equalities they have already added to
    // the implied list.
    implied.extend(ImpliedFactory::findPolygonImpliedSolvingConstraints(sources, implied, requests,
                                                                        junctions));
    implied.extend(ImpliedFactory::findInternalBridgeImpliedSolvingConstraints(
        sources, bridges, requests, others, joints, frozen));
    return implied;
}

/// A length that is asked to equal another no longer equals those that it happened to.
ConstraintList withoutOverruledEqualities(const ConstraintList& constraints) {
    // If a new request sets a equal to b, an implicit equality between b and c is dropped, since
    // it would pull b back to its old length. Explicit equalities and implicit constraints of
    // other kinds stay.
    ItemList requested;
    for (const Constraint& equality : ofType(constraints, ConstraintData::LengthEquality)) {
        if (isExplicit(equality) && equality->isNew)
            requested.extend(equality->items());
    }
    return selected(constraints, [&](const Constraint& c) {
        return c->category != ConstraintData::Implicit ||
               c->tangibleType != ConstraintData::LengthEquality ||
               std::ranges::find_first_of(c->items(), requested) == c->items().end();
    });
}

void solveUnder(const Unfreeze& strategy) {
    // The strategy is applied before the constraints are reset and solved, and verification comes
    // last because it judges the solved values. The errors counted afterwards depend on it.
    strategy.apply();
    resetConstraintsForSolving(strategy.allConstraints);
    solveConstraints(strategy.allConstraints, strategy.bridges);
    verifyConstraints(strategy.allConstraints);
}

// Without a new request a single strategy is run. With one, four are tried from the same starting
// values. The drawing is left as the last trial solved it, and solveWithBestStrategy makes use of
// that.
nivu::List<Unfreeze> runTrials(const ConstraintSystem& system, const BridgeList& bridges,
                               const SolverSnapshot& snapshot) {
    const SplitConstraints& split = system.split;
    std::vector<Unfreeze::UnfreezeType> types = {Unfreeze::strokeOnly};
    // Left empty for a single trial, so that its solving is logged. Once filled, it mutes the log
    // until the function returns.
    std::optional<nivu::Log::Mute> silence;
    if (std::ranges::any_of(split.explicitOnes, isNewRequest)) {
        types = {Unfreeze::all, Unfreeze::allExplicit, Unfreeze::allExplicitWithExceptions,
                 Unfreeze::newExplicitOnly};
        silence.emplace(allLogTypes);
    }
    nivu::List<Unfreeze> trials;
    for (const Unfreeze::UnfreezeType type : types) {
        // The first trial already starts from the values in the snapshot; each later one has to
        // undo its predecessor.
        if (!trials.isEmpty())
            snapshot.restore();
        Unfreeze trial(type, bridges, system.all, split.explicitOnes, split.others, split.junctions,
                       split.connections, system.impliedSources);
        // Each trial is given what failed in the one before, so the order of the types affects the
        // outcome and not just the time taken.
        trial.build(trials.isEmpty() ? ConstraintList() : trials.last().failedConstraints);
        solveUnder(trial);
        trial.countErrors();
        trials.append(std::move(trial));
    }
    return trials;
}

// Builds up the system in stages: implicit constraints from the bridges, requests from the field
// and the gesture, removal of what the requests displace, and finally what follows from the rest.
// Later stages read the split lists that earlier ones leave, so the order is fixed.
ConstraintSystem gatherConstraints(const BridgeList& bridges, const InkField& field,
                                   const SketchGesture& gesture, const Aims& aims,
                                   const geometry::GeometryParameters& params,
                                   const nivu::TimeStamp& timeStamp) {
    sketchTrace() << "=====> Compute implicit constraints from bridges (first pass):";
    const ConstraintList detected = detect(bridges, aims.sought, timeStamp);

    sketchTrace() << "=====> Find explicit constraints from field:";
    const ConstraintList stored =
        selected(ExplicitFactory::createFromField(field.segments(Candidate::Constraint), bridges),
                 [&](const Constraint& c) {
                     // Without new requests, implicit constraints and requests met earlier still
                     // pass.
                     return aims.newRequests || !isExplicit(c) || !isNewRequest(c);
                 });
    const ConstraintList known = united(stored, detected, bridges);
    SplitConstraints split = splitConstraintLists(known);

    sketchTrace() << "=====> Compute explicit constraint from bridges and gesture:";
    // A copy, because the factory below reads the original list while the new requests are added
    // to this one.
    ConstraintList requests = split.explicitOnes;
    if (aims.newRequests)
        requests.extend(ExplicitFactory::createFromGesture(
            bridges, gesture.items, gesture.type, gesture.range, split.explicitOnes,
            split.junctions, split.connections, known, params));
    // A partial request stays just for the run in which it is new.
    requests = selected(requests, [](const Constraint& c) { return !c->partial || c->isNew; });

    sketchTrace() << "=====> Filter implicit constraints lists:";
    // The lists are split again, since the union may have merged junctions and the earlier split
    // no longer describes it.
    split = splitConstraintLists(
        united(requests, Constraint::removeConstraints(split.others, requests), bridges));
    // Done before the implied constraints exist, so just real junctions and connections count
    // towards the weights.
    weighItems(split, bridges);
    stamp(split, timeStamp);
    split.explicitOnes = withoutRepeatedRequests(split);

    sketchTrace() << "=====> Find implied solving constraints:";
    ConstraintList impliedSources;
    const ConstraintList implied = findImplied(impliedSources, split, bridges);

    sketchTrace() << "=====> Merge constraints lists:";
    // The implied constraints are added to the split as well as to the merged list, because each
    // trial receives both.
    split.others.extend(implied);
    return {
        withoutOverruledEqualities(Constraint::mergeConstraints(split.explicitOnes, split.others)),
        split, impliedSources};
}

/// The first, unless it throws the figure out of proportion and another does as well without.
const Unfreeze& bestOf(const nivu::List<Unfreeze>& ranked) {
    // Suppose the ranked trials have 1, 1 and 2 grave errors and the first is out of proportion.
    // The second wins if it is in proportion; the third cannot, as it has more errors. The list
    // must not be empty.
    const auto best = std::ranges::find_if(ranked, [&](const Unfreeze& trial) {
        return !trial.outOfProportion && trial.graveErrors() == ranked.first().graveErrors();
    });
    return best == ranked.end() ? ranked.first() : *best;
}

/// Solves the system under each freezing strategy that is due, and leaves it as the best did.
void solveWithBestStrategy(const ConstraintSystem& system, const BridgeList& bridges) {
    // Taken before the first trial, since each trial changes the items it solves.
    const SolverSnapshot snapshot(system.all, bridges);
    sketchTrace() << "=====> Unfreeze/Solve loop:";
    const nivu::List<Unfreeze> trials = runTrials(system, bridges, snapshot);
    // Sorting gives a separate list. The trials themselves stay in the order they were run, which
    // is needed below to know whose result is in place.
    const nivu::List<Unfreeze> ranked = trials.sort(Unfreeze::compare);
    sketchTrace() << "=====> Unfreeze/Solve sort:";
    traceEach(ranked);

    const Unfreeze& best = bestOf(ranked);
    // The types within a run are all different, so equal types mean the same trial. Its result is
    // still in the drawing and need not be solved again. A single trial always ends here.
    if (best.type == trials.last().type)
        return;
    // The best trial was overwritten by those after it, so it is repeated from the same starting
    // values, this time with the log no longer muted.
    snapshot.restore();
    sketchTrace() << "=====> Unfreeze/Solve best:";
    traceEach<Unfreeze>({best});
    solveUnder(best);
}

/// One attempt at a drawing.
struct Attempt {
    SolvedSketch sketch;
    ConstraintList requests;  ///< the new ones
    // Set when one of the explicit constraints is partial.
    bool hasFirstMark = false;
    bool hasStrayed = false;
    std::ptrdiff_t openJoints = 0;  ///< of fresh ink

    // Without requests nothing has failed, and a first mark prevents the verdict, so an unfinished
    // request is not given up.
    bool failsAllRequests() const {
        return !requests.isEmpty() && !hasFirstMark && std::ranges::all_of(requests, isNotApplied);
    }
    bool isBetterThan(const Attempt& other) const {
        // Pairs are compared member by member, so staying in place comes first: an attempt with
        // five open joints that has not strayed beats one with none that has. Equal attempts are
        // not better.
        return std::pair(hasStrayed, openJoints) < std::pair(other.hasStrayed, other.openJoints);
    }
};

bool isOpenOnFreshInk(const Constraint& c) {
    // Open means a joint that solving did not bring about. It is enough that one of its two
    // bridges is fresh; joints among settled ink do not count.
    return isJunctionOrConnection(c) && isNotApplied(c) &&
           (isFresh(firstBridge(c)) || isFresh(lastBridge(c)));
}

// One complete run: bridges are built anew from the field, constraints gathered and solved, and
// the result judged. The field itself is constant, so attempts with other aims can follow.
Attempt attempt(const InkField& field, const SketchGesture& gesture, const Aims& aims,
                const geometry::GeometryParameters& params, const nivu::TimeStamp& timeStamp) {
    sketchTrace() << "=====> Solver bridges:";
    const BridgeList bridges = buildBridges(field);
    traceEach(bridges);
    const ConstraintSystem system =
        gatherConstraints(bridges, field, gesture, aims, params, timeStamp);
    solveWithBestStrategy(system, bridges);

    const ConstraintList& explicitOnes = system.split.explicitOnes;
    // The values are listed in the order of the members of Attempt. They are read after solving,
    // since whether a constraint is applied, and whether ink has strayed, is not known before.
    return {{bridges, system.all},
            selected(explicitOnes, isNewRequest),
            std::ranges::any_of(explicitOnes, [](const Constraint& c) { return c->partial; }),
            hasFreshInkStrayed(bridges),
            std::ranges::count_if(system.all, isOpenOnFreshInk)};
}

}  // namespace

// Makes a first attempt with all requests, and another without the new ones if none of them could
// be met. If no new requests remain, it then seeks less and less in fresh ink until the result is
// good enough, keeping the best. At most seven attempts are made.
SolvedSketch runFirstPass(const InkField& field, const SketchGesture& gesture,
                          const geometry::GeometryParameters& params,
                          const nivu::TimeStamp& timeStamp) {
    const Names names = params.implicitDetected();
    Aims aims = {{names & soughtInSettledInk, names, false}};
    Attempt best = attempt(field, gesture, aims, params, timeStamp);
    if (best.failsAllRequests()) {
        // The aims keep this setting, so the retreats below do not bring the failed requests back.
        aims.newRequests = false;
        best = attempt(field, gesture, aims, params, timeStamp);
    }
    // Once a new request is met, or just begun, the result stands; the retreats below are for runs
    // without one.
    if (!best.requests.isEmpty())
        return best.sketch;

    // If nothing has strayed but two joints are open, the first three steps may be tried, as they
    // still include connections. The fourth does not, and the loop ends there. If ink has strayed,
    // it may go on to the last step, which seeks nothing.
    for (const Names& retreat : retreats) {
        // Joints are given up to keep the ink where it was drawn, never to have fewer that fail.
        if (!best.hasStrayed && (best.openJoints == 0 || !retreat.has(Name::Connection)))
            break;
        // Each step is taken from the full set of names, not from the step before. The first
        // excludes none, so what it changes is the comparison with settled ink.
        aims.sought.freshNames = names & retreat;
        aims.sought.comparesWithSettled = false;
        Attempt next = attempt(field, gesture, aims, params, timeStamp);
        // A tie keeps the earlier attempt, which sought more.
        if (next.isBetterThan(best))
            best = std::move(next);
    }
    return best.sketch;
}

}  // namespace kx
