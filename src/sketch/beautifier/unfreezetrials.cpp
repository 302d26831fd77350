// One trial of a freezing strategy: from the snapshot to its rank.

#include <tuple>

#include "sketch/beautifier/displacement.h"
#include "sketch/beautifier/unfreeze.h"

namespace kx {
namespace {

/// A point gains one locus each time it is asked, and needs two.
constexpr int mostFreezingSteps = 3;

void freeze(Item& item) {
    static const nivu::String reason = "drawing (freezing)";
    for (int step = 0; step < mostFreezingSteps && !item.hasOutput(); ++step) {
        if (!item.trySetFromInput(reason))
            return;
    }
}

// A joint marked as applied still counts as open if its ends lie apart. The outputs are tested
// first because the points are read from them.
bool isOpen(const Constraint& joint) {
    const ItemPtr &a = joint->items().first(), &b = joint->items().last();
    return isNotApplied(joint) || !a->hasOutput() || !b->hasOutput() ||
           !isSamePoint(a->pointOut(), b->pointOut());
}

bool isHorizontalOrVertical(const Constraint& constraint) {
    return constraint->tangibleType == ConstraintData::Horizontal ||
           constraint->tangibleType == ConstraintData::Vertical;
}

// Adds up how far the points moved from where they were drawn: two points moved by 3 and 4 give 7.
// A point shared by several constraints is counted once, through seen. One point without output
// makes the whole result farAway, since a partial sum would understate the movement.
float distanceMoved(const ConstraintList& constraints) {
    std::unordered_set<const Item*> seen;
    float sum = 0;
    for (const Constraint& constraint : constraints) {
        for (const ItemPtr& item : constraint->items()) {
            if (!item->asPoint() || !seen.insert(item.get()).second)
                continue;
            if (!item->hasOutput())
                return farAway;
            sum += pointDistance(item->pointOut(), item->pointIn());
        }
    }
    return sum;
}

// The labels are indexed by the enum value, so their order must follow UnfreezeType; a value
// outside the table gives an empty label.
const char* labelOf(Unfreeze::UnfreezeType type) {
    constexpr const char* labels[] = {"strokeOnly:",      "all:",
                                      "allExplicit:",     "allExplicitWithExceptions:",
                                      "newExplicitOnly:", "newExplicitWithNotAppliedLevelN:"};
    return type >= 0 && type < std::ssize(labels) ? labels[type] : "";
}

}  // namespace

// Fixes the items of the frozen bridges to their drawn input. Internal points are passed over and
// get no output here.
void Unfreeze::apply() const {
    for (const BridgePtr& bridge : frozenBridges) {
        for (const ItemPtr& item : bridge->items()) {
            if (!hasPosition(item, SketchPoint::Internal))
                freeze(*item);
        }
    }
}

// Needs a solved drawing. It adds to the counters and to failedConstraints without clearing them,
// so a second call would count the same failures twice. The separate passes list failed junctions
// first, then connections, then the rest, with horizontals and verticals last.
void Unfreeze::countErrors() {
    const auto count = [this](int& errors, const Constraint& failed) {
        ++errors;
        failedConstraints.append(failed);
    };
    for (const Constraint& c : allConstraints) {
        if (c->tangibleType == ConstraintData::PointJunction && isOpen(c))
            count(junctionErrors, c);
    }
    for (const Constraint& c : allConstraints) {
        if (c->tangibleType == ConstraintData::Connection && isOpen(c))
            count(connectionErrors, c);
    }
    const ConstraintList notApplied = selected(allConstraints, isNotApplied);
    for (const Constraint& c : notApplied) {
        if (isJunctionOrConnection(c) || isHorizontalOrVertical(c))
            continue;
        if (c->category == ConstraintData::Structural)
            count(internalErrors, c);
        else
            count(isExplicit(c) ? explicitErrors : implicitErrors, c);
    }
    for (const Constraint& c : selected(notApplied, isHorizontalOrVertical))
        count(horizontalVerticalErrors, c);
    geometricDifference = distanceMoved(allConstraints);
    outOfProportion = isOutOfProportion(bridges);
}

// True if a ranks before b. A later rule counts only where the earlier ones do not decide.
// countErrors must have run on both trials, as it fills in what is compared here.
bool Unfreeze::compare(const Unfreeze& a, const Unfreeze& b) {
    if (a.graveErrors() != b.graveErrors())
        return a.graveErrors() < b.graveErrors();
    // A rectangle or a parallelogram stays one, though more has to move for that.
    const auto lostParallels = [](const Unfreeze& trial) {
        return ofType(trial.failedConstraints, ConstraintData::Parallelism).size();
    };
    if (lostParallels(a) != lostParallels(b))
        return lostParallels(a) < lostParallels(b);
    // To let everything move is the last resort.
    if ((a.type == all && b.type > all) || (a.type > all && b.type == all))
        return b.type == all;
    // Tuples compare from left to right. The number of frozen bridges is negated so that more of
    // them ranks first: 5 against 3 becomes -5 < -3. The distance decides only when the other
    // three are equal.
    const auto blemishes = [](const Unfreeze& trial) {
        return std::tuple(trial.horizontalVerticalErrors, trial.implicitErrors,
                          -trial.frozenBridges.size(), trial.geometricDifference);
    };
    return blemishes(a) < blemishes(b);
}

void Unfreeze::backup(const ConstraintList& constraints) {
    for (const Constraint& constraint : constraints) {
        constraint->backup();
        for (const ItemPtr& item : constraint->items())
            item->backup();
    }
}

void Unfreeze::restore(const ConstraintList& constraints) {
    for (const Constraint& constraint : constraints) {
        constraint->restore();
        for (const ItemPtr& item : constraint->items())
            item->restore();
    }
}

InkDebug operator<<(InkDebug debug, const Unfreeze& trial) {
    debug.nospace();
    debug << labelOf(trial.type) << " junc err(" << trial.junctionErrors << ") conn err("
          << trial.connectionErrors << ") expl err(" << trial.explicitErrors << ") h/v err("
          << trial.horizontalVerticalErrors << ") inte err(" << trial.internalErrors
          << ") impl err(" << trial.implicitErrors << ") froz count(" << trial.frozenBridges.size()
          << ") geom diff(" << trial.geometricDifference << ")";
    return debug;
}

// Besides the constraints and their items this saves the items of the bridges, which need not be
// in any constraint. The exhausted flags and the point lists are kept separately, in the order of
// the two lists.
SolverSnapshot::SolverSnapshot(const ConstraintList& constraints, const BridgeList& bridges)
    : constraints(constraints), bridges(bridges) {
    Unfreeze::backup(constraints);
    for (const Constraint& constraint : constraints)
        inputExhausted.push_back(constraint->mInputExhausted);
    for (const BridgePtr& bridge : bridges) {
        points.append(bridge->pointItems);
        for (const ItemPtr& item : bridge->items())
            item->backup();
    }
}

// Flags and point lists are put back by index, so both lists must have the length and order they
// had when saved. The flags are written after the constraints are restored, so the saved value is
// the one that stands.
void SolverSnapshot::restore() const {
    Unfreeze::restore(constraints);
    for (int i = 0; i < constraints.size(); ++i)
        constraints[i]->mInputExhausted = inputExhausted[static_cast<size_t>(i)];
    for (int i = 0; i < bridges.size(); ++i) {
        bridges[i]->pointItems = points[i];
        for (const ItemPtr& item : bridges[i]->items())
            item->restore();
    }
}

}  // namespace kx
