// Gathers what is to hold in the drawing, and solves it.

#include <optional>

#include "im/sketch/beautifier/factories/explicitfactory.h"
#include "im/sketch/beautifier/factories/implicitfactory.h"
#include "im/sketch/beautifier/factories/impliedfactory.h"
#include "im/sketch/beautifier/solveloop.h"
#include "im/sketch/beautifier/stages.h"
#include "im/sketch/beautifier/unfreeze.h"
#include "im/sketch/beautifier/verification.h"

namespace kx {
namespace {

using Name = geometry::GeometryKeys;

/// Right angles and equalities that settled ink merely happens to have do not bind it.
constexpr geometry::GeometryParameters::ConstraintNames soughtInSettledInk =
    Name::PointJunction | Name::Connection | Name::CenterJunction | Name::Horizontal |
    Name::Vertical | Name::AngleAttraction | Name::Parallelism | Name::SubLengthEquality;

// The lower sixteen bits set; the trials mute the log with it.
constexpr unsigned int allLogTypes = 0xFFFF;

ConstraintList detect(const BridgeList& bridges, const geometry::GeometryParameters& params,
                      const nivu::TimeStamp& timeStamp) {
    const auto names = params.implicitDetected();
    // Two sets of names go in: the reduced one for settled ink, and all that the parameters ask
    // for.
    const ConstraintList found =
        ImplicitFactory::createFromBridges(bridges, {names & soughtInSettledInk, names, false});
    for (const Constraint& constraint : found)
        constraint->timeStamp = timeStamp;
    return found;
}

// Merging can bring together junctions from both lists, so they are merged once more over the
// bridges.
ConstraintList united(const ConstraintList& explicitOnes, const ConstraintList& others,
                      const BridgeList& bridges) {
    return mergeJunctions(bridges, Constraint::mergeConstraints(explicitOnes, others), false);
}

/// What is joined to much is solved first.
void weighItems(const SplitConstraints& split, const BridgeList& bridges) {
    // Weights add up, so a point gains once for each junction or connection it takes part in.
    for (const Constraint& junction : split.junctions) {
        for (const ItemPtr& point : junction->items())
            point->addWeight(Item::JunctionWeight);
    }
    for (const Constraint& connection : split.connections) {
        for (const ItemPtr& point : connection->items())
            point->addWeight(hasPosition(point, SketchPoint::Internal) ? Item::ConnectionWeight
                                                                       : Item::JunctionWeight);
    }
    // Runs after both loops above, because a line takes the heavier of its ends: ends that weigh 3
    // and 1 add 3 to its slope and to its length.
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
    // Explicit constraints from earlier keep the time they have; only those of this gesture get
    // the new one.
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
    for (auto request = requests.begin(); request != requests.end(); ++request) {
        // Each request is compared only with those after it, so of A, B and a repeat of A, the
        // first A goes and the order of the rest stays. The last has nothing after it and is kept.
        const auto repeats = [&](const Constraint& later) {
            return request->matches(later, context);
        };
        if (std::none_of(request + 1, requests.end(), repeats))
            kept.append(*request);
    }
    return kept;
}

// The sources are an output as well: every finder below is handed the same list, which the caller
// passes on to the trials.
ConstraintList findImplied(ConstraintList& sources, const SplitConstraints& split,
                           const BridgeList& bridges) {
    // Bound by position, so the names here must follow the order of the members of
    // SplitConstraints.
    const auto& [requests, others, junctions, connections] = split;
    const ConstraintList joints = concatenated(junctions, connections);
    const BridgeList frozen = Unfreeze::buildFrozenBridges(
        bridges, Unfreeze::buildExplicitBridges(requests, others, false));
    ConstraintList implied = ImpliedFactory::findAngleValueImpliedSolvingConstraints(
        sources, requests, others, junctions);
    implied.extend(ImpliedFactory::findLengthEqualityImpliedSolvingConstraints(sources, requests,
                                                                               others, joints));
    implied.extend(ImpliedFactory::findTriangleImpliedSolvingConstraints(sources, requests, others,
                                                                         junctions));
    // Also takes what has been found so far, so it must come after the angle, length and triangle
    // finders.
    implied.extend(ImpliedFactory::findPolygonImpliedSolvingConstraints(sources, implied, requests,
                                                                        junctions));
    implied.extend(ImpliedFactory::findInternalBridgeImpliedSolvingConstraints(
        sources, bridges, requests, others, joints, frozen));
    return implied;
}

/// A length that is asked to equal another no longer equals those that it happened to.
ConstraintList withoutOverruledEqualities(const ConstraintList& constraints) {
    // First the items of all new requests are collected, then implicit equalities that touch one
    // of them are dropped. If AB = CD is requested, an implicit AB = EF goes, while EF = GH stays.
    // Explicit equalities stay in either case.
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

// The order matters: the strategy decides what may move before the constraints are reset and
// solved, and verification looks at the solved drawing. The strategy itself is const, but the
// bridges it works on are shared and change.
void solveUnder(const Unfreeze& strategy) {
    strategy.apply();
    resetConstraintsForSolving(strategy.allConstraints);
    solveConstraints(strategy.allConstraints, strategy.bridges);
    verifyConstraints(strategy.allConstraints);
}

// Without a new request there is one trial; with one there are four, each starting from the same
// drawing. On return the bridges hold the solution of the last trial, which the caller relies on.
nivu::List<Unfreeze> runTrials(const ConstraintSystem& system, const BridgeList& bridges,
                               const SolverSnapshot& snapshot) {
    const SplitConstraints& split = system.split;
    std::vector<Unfreeze::UnfreezeType> types = {Unfreeze::strokeOnly};
    std::optional<nivu::Log::Mute> silence;
    if (std::ranges::any_of(split.explicitOnes, isNewRequest)) {
        types = {Unfreeze::all, Unfreeze::allExplicit, Unfreeze::allExplicitWithExceptions,
                 Unfreeze::newExplicitOnly};
        // The mute lasts until this function returns, so it covers every trial.
        silence.emplace(allLogTypes);
    }
    nivu::List<Unfreeze> trials;
    for (const Unfreeze::UnfreezeType type : types) {
        // The first trial starts from the drawing as the snapshot found it; later ones must first
        // undo what the trial before them solved.
        if (!trials.isEmpty())
            snapshot.restore();
        Unfreeze trial(type, bridges, system.all, split.explicitOnes, split.others, split.junctions,
                       split.connections, system.impliedSources);
        // Each trial learns which constraints failed in the one before it, so the order of the
        // types affects the outcome.
        trial.build(trials.isEmpty() ? ConstraintList() : trials.last().failedConstraints);
        solveUnder(trial);
        trial.countErrors();
        trials.append(std::move(trial));
    }
    return trials;
}

/// The first, unless it throws the figure out of proportion and another does as well without.
const Unfreeze& bestOf(const nivu::List<Unfreeze>& ranked) {
    // With grave errors of 1, 1 and 2 and the first out of proportion, the second wins if it is in
    // proportion. If only the third is, the first stays, as more errors are too high a price. The
    // list must not be empty, and the result refers into it.
    const auto best = std::ranges::find_if(ranked, [&](const Unfreeze& trial) {
        return !trial.outOfProportion && trial.graveErrors() == ranked.first().graveErrors();
    });
    return best == ranked.end() ? ranked.first() : *best;
}

}  // namespace

ConstraintSystem gatherConstraints(const BridgeList& bridges, const InkField& field,
                                   const SketchGesture& gesture,
                                   const geometry::GeometryParameters& params,
                                   const nivu::TimeStamp& timeStamp) {
    sketchTrace() << "=====> Compute implicit constraints from bridges (first pass):";
    const ConstraintList detected = detect(bridges, params, timeStamp);

    sketchTrace() << "=====> Find explicit constraints from field:";
    // Constraints stored in the field are read against the same bridges, and go first in the merge
    // with the detected ones.
    const ConstraintList stored =
        ExplicitFactory::createFromField(field.segments(Candidate::Constraint), bridges);
    const ConstraintList known = united(stored, detected, bridges);
    SplitConstraints split = splitConstraintLists(known);

    sketchTrace() << "=====> Compute explicit constraint from bridges and gesture:";
    ConstraintList requests = split.explicitOnes;
    // The gesture is read with everything known so far, so it must come after the first merge and
    // split.
    requests.extend(ExplicitFactory::createFromGesture(
        bridges, gesture.items, gesture.type, gesture.range, split.explicitOnes, split.junctions,
        split.connections, known, params));
    // A partial constraint stays only if this gesture has just made it.
    requests = selected(requests, [](const Constraint& c) { return !c->partial || c->isNew; });

    sketchTrace() << "=====> Filter implicit constraints lists:";
    // Others that the requests make needless are removed before merging. The lists are then split
    // afresh, because the junctions and connections found earlier do not include those of the
    // gesture.
    split = splitConstraintLists(
        united(requests, Constraint::removeConstraints(split.others, requests), bridges));
    weighItems(split, bridges);
    stamp(split, timeStamp);
    // From here on the implied constraints are sought for one request of each kind, not for its
    // repeats.
    split.explicitOnes = withoutRepeatedRequests(split);

    sketchTrace() << "=====> Find implied solving constraints:";
    ConstraintList impliedSources;
    const ConstraintList implied = findImplied(impliedSources, split, bridges);

    sketchTrace() << "=====> Merge constraints lists:";
    // Joined only after weighing and stamping, so implied constraints add no weight and do not get
    // the time stamp here.
    split.others.extend(implied);
    return {
        withoutOverruledEqualities(Constraint::mergeConstraints(split.explicitOnes, split.others)),
        split, impliedSources};
}

void solveWithBestStrategy(const ConstraintSystem& system, const BridgeList& bridges) {
    // Must be taken before the first trial, since solving changes the bridges.
    const SolverSnapshot snapshot(system.all, bridges);
    sketchTrace() << "=====> Unfreeze/Solve loop:";
    const nivu::List<Unfreeze> trials = runTrials(system, bridges, snapshot);
    // A sorted copy; the trials keep the order in which they ran, which is needed below to tell
    // whose solution the bridges hold.
    const nivu::List<Unfreeze> ranked = trials.sort(Unfreeze::compare);
    sketchTrace() << "=====> Unfreeze/Solve sort:";
    traceEach(ranked);

    const Unfreeze& best = bestOf(ranked);
    // The last trial's solution is still in the bridges, so if it is the best there is nothing to
    // redo. Each type runs once, so comparing types is enough. A single trial ends here too.
    if (best.type == trials.last().type)
        return;
    // Solving again must start from the same drawing as the trial did, or it could end up
    // elsewhere.
    snapshot.restore();
    sketchTrace() << "=====> Unfreeze/Solve best:";
    traceEach<Unfreeze>({best});
    solveUnder(best);
}

}  // namespace kx
