/*
 * Looks for further constraints once the first pass has solved the drawing. Bridges that shrank to
 * nothing are dropped or replaced by a line, and bridges that now coincide are merged. Explicit
 * constraints are then moved onto the survivors, and implicit ones are searched for anew and
 * solved. Those that were applied or had a near-perfect score join the constraint list. The steps
 * hand on two lists, the removed bridges and the unions, and both bridges and constraints are
 * changed in place for the caller.
 */
#include "sketch/beautifier/factories/implicitfactory.h"
#include "sketch/beautifier/solveloop.h"
#include "sketch/beautifier/stages.h"
#include "sketch/beautifier/verification.h"

namespace kx {
namespace {

/// What was found with a higher score needs no solving.
constexpr float exactScore = 0.99f;

// A bridge without a length item never counts as collapsed.
bool hasNoLength(const BridgePtr& bridge) {
    if (!bridge->length)
        return false;
    // A line is tested by its end points too, since its length is an item with an output of its
    // own.
    return std::abs(bridge->length->floatOut()) < Item::LengthPrecision ||
           (bridge->isLine() &&
            isSamePoint(beginPoint(bridge)->pointOut(), endPoint(bridge)->pointOut()));
}

// Expects an elliptic bridge to have a length and two focal points, which are read unchecked. The
// length output is the whole major axis: with 10 and foci 8 apart, the halves are 5 and 4, so the
// minor half axis is 3 and the ellipse stays. With foci 10 apart it is 0, which is flat.
bool isFlatEllipse(const BridgePtr& bridge) {
    if (!bridge->isElliptic())
        return false;
    const ItemList foci = bridge->points(SketchPoint::Focal);
    const float major = bridge->length->floatOut() / 2;
    const float focal = pointDistance(foci[0]->pointOut(), foci[1]->pointOut()) / 2;
    // Rounding can make the difference slightly negative. Without the clamp the root would be NaN,
    // the comparison false, and a flat ellipse would be kept.
    return std::sqrt(std::max(major * major - focal * focal, 0.0f)) < Item::LengthPrecision;
}

/// The solved line from one focus to the other; empty when they are one point.
BridgePtr lineThroughFoci(const ItemBridge& ellipse) {
    // In a flat ellipse the foci lie practically at the ends of the major axis, so this line
    // covers what is left of the figure. It takes over the user parameters of the first ink item
    // and the draw id.
    const ItemList foci = ellipse.points(SketchPoint::Focal);
    LineData data;
    data.setP1(foci[0]->pointOut());
    data.setP2(foci[1]->pointOut());
    if (isSamePoint(data.p1(), data.p2()))
        return nullptr;
    InkItem item = InkItem::createLine(data.shared(), ellipse.inkRange.timeStamp());
    const InkItem& drawn = ellipse.inkItems.first();
    item.setUserParams(drawn.userParams(), drawn.userParamsListener());
    const BridgePtr line = ItemBridge::createItemBridge(item, data.shared(), ellipse.drawId);
    // The line is made after runSecondPass has copied outputs to inputs and has not been through
    // the solver, so its outputs are filled from its inputs here.
    line->setOutFromIn();
    return line;
}

BridgeList withoutCollapsed(const BridgeList& bridges, BridgeList& removed) {
    BridgeList kept;
    for (const BridgePtr& bridge : bridges) {
        if (hasNoLength(bridge)) {
            removed.append(bridge);
        } else if (isFlatEllipse(bridge)) {
            // The ellipse counts as removed even when a line replaces it, so that rehome treats
            // its constraints like those of other lost bridges.
            removed.append(bridge);
            if (const BridgePtr line = lineThroughFoci(*bridge))
                kept.append(line);
        } else {
            kept.append(bridge);
        }
    }
    return kept;
}

/// Returns the bridges that came of merging. Each keeps the ink of its sources in its range: by
/// that their constraints find it.
BridgeList mergeBridges(BridgeList& bridges, BridgeList& removed) {
    // A union that merges again stays listed beside its successor: if A and B give M, and M and C
    // give N, the list holds both M and N, while M is also in removed. Users of the list must
    // expect bridges that are gone.
    BridgeList unions;
    const float lengthTolerance = ImplicitFactory::lengthTolerance(true, false);
    // The tolerance comes in degrees and is needed in radians: 180 would become PI.
    const float angleTolerance =
        ImplicitFactory::angleTolerance(true, false) * nivu::geom::PI / 180;
    // Runs parallel to the bridges by index. Each replacement or removal below has to be made in
    // both lists, or the extents would describe the wrong bridges.
    nivu::List<DrawnExtent> extents;
    for (const BridgePtr& bridge : bridges)
        extents.append(DrawnExtent(*bridge));
    for (int i = 0; i < bridges.size(); ++i) {
        for (int j = i + 1; j < bridges.size(); ++j) {
            if (!extents[i].mayReach(extents[j], lengthTolerance))
                continue;
            const BridgePtr merged = ItemBridge::createMergedItemBridge(
                bridges[i], bridges[j], lengthTolerance, angleTolerance);
            if (!merged)
                continue;
            for (const BridgePtr& source : {bridges[i], bridges[j]}) {
                // The merged bridge may be one of the two sources itself; it must not be listed as
                // removed then.
                if (source == merged)
                    continue;
                merged->inkRange.append(source->inkRange);
                removed.append(source);
            }
            unions.append(merged);
            bridges[i] = merged;
            extents[i] = DrawnExtent(*merged);
            bridges.remove(j);
            extents.remove(j);
            // The loop's increment makes the next j equal to i + 1. If bridges 0 and 3 merge, the
            // search goes on with 0 and 1. It ends because each merge shortens the list by one.
            j = i;  // it may now reach those that were passed
        }
    }
    return unions;
}

/// Whether merging has made one of the two things that the constraint relates.
bool relatesOneThing(const Constraint& constraint, const ConstraintList& all) {
    const ItemList& items = constraint->items();
    // Items 0 and 1 form one pair, items 2 and 3 the other. If either pair has become a single
    // item, the ratio says nothing more.
    if (constraint->atomicType == ConstraintData::AngleRatio)
        return items[0] == items[1] || items[2] == items[3];
    if (constraint->tangibleType == ConstraintData::LengthEquality) {
        ItemPtr from1, to1, from2, to2;
        // The ends are compared as unordered pairs, so a length from P to Q equals one from Q to
        // P. If the ends of either length can't be found, the plain item comparison below decides.
        if (Length::findPointsForLength(all, items[0], from1, to1) &&
            Length::findPointsForLength(all, items[1], from2, to2))
            return std::minmax(from1, to1) == std::minmax(from2, to2);
    }
    return items.size() == 2 && items[0] == items[1];
}

/// A merged line need not have the cuts of its sources. It gets back those at which a bridge that
/// stays is joined to it, so that what was asked for there can follow.
void keepJoinedCuts(const BridgeList& unions, const BridgeList& removed,
                    const ConstraintList& constraints) {
    const BridgeSet gone = setOf(removed);
    for (const Constraint& joint : ofType(constraints, ConstraintData::Junction)) {
        const bool firstIsGone = gone.contains(firstBridge(joint));
        const ItemPtr& cut = firstIsGone ? joint->items().first() : joint->items().last();
        // Exactly one side of the joint must be gone. Only then is the cut chosen above really the
        // one on the lost bridge, with the other side staying.
        if (firstIsGone == gone.contains(lastBridge(joint)) ||
            !hasPosition(cut, SketchPoint::Internal))
            continue;
        // runSecondPass has already copied outputs to inputs, so this is the solved place.
        const nivu::Point place = cut->pointIn();
        for (const BridgePtr& heir : unions) {
            // The heir is recognised by the ink it shares with the cut's old bridge. It gets no
            // second point where it already has one, and the negated comparison also skips a NaN
            // distance.
            if (!heir->isLine() || !heir->inkRange.intersects(cut->itemBridge()->inkRange) ||
                heir->point(place, false) ||
                !(heir->distanceToInputBridge(place) < Item::LengthPrecision))
                continue;
            const auto point = std::make_shared<SketchPoint>(heir, SketchPoint::Internal, place, 0);
            point->setOutFromIn();
            heir->addPoint(point);
        }
    }
}

/// What was joined to both of two merged bridges is now joined twice.
ConstraintList withoutDoubledJoints(const ConstraintList& constraints) {
    // Only explicit junctions are compared with each other, and the first of equal ones wins.
    // Everything else passes through in its order.
    ConstraintList kept, requested;
    for (const Constraint& c : constraints) {
        if (isExplicit(c) && c->atomicType == ConstraintData::Junction) {
            const auto isSame = [&](const Constraint& other) { return c.matches(other, {}); };
            if (std::ranges::any_of(requested, isSame))
                continue;
            requested.append(c);
        }
        kept.append(c);
    }
    return kept;
}

/// Moves the explicit constraints onto the bridges that took the place of theirs, and drops all
/// that can't follow. Returns the constraints that the move needs.
ConstraintList rehome(ConstraintList& constraints, const BridgeList& bridges,
                      const BridgeList& removed) {
    ConstraintList needed;
    if (removed.isEmpty())
        return needed;
    // Implicit constraints are not moved. Those on a lost bridge fall to the filter below, and
    // detectAgain searches afresh.
    for (const Constraint& request : selected(constraints, isExplicit))
        request->replaceItems(bridges, removed, needed, constraints);
    // The lookup of a length's end points needs the constraints that the move has just added,
    // which are not yet in the caller's list.
    const ConstraintList all = concatenated(constraints, needed);
    const BridgeSet gone = setOf(removed);
    constraints = selected(constraints, [&](const Constraint& c) {
        const auto isGone = [&](const ItemPtr& item) { return gone.contains(item->itemBridge()); };
        // Partial constraints are spared the test for relating one thing, but not the test for
        // items on lost bridges.
        return std::ranges::none_of(c->items(), isGone) && (c->partial || !relatesOneThing(c, all));
    });
    constraints = withoutDoubledJoints(constraints);
    return needed;
}

ConstraintList detectAgain(const BridgeList& bridges, const geometry::GeometryParameters& params) {
    const auto names = params.implicitDetected();
    return mergeJunctions(bridges,
                          ImplicitFactory::createFromBridges(bridges, {names, names, true}), true);
}

/// Where two figures crossed before they became one, there is no reason to cut that one.
void removeIdleCuts(const BridgeList& unions, const ConstraintList& constraints) {
    for (const BridgePtr& bridge : unions) {
        for (const ItemPtr& point : bridge->points(SketchPoint::Internal)) {
            // A cut stays if a junction uses it, or if a length on a line does. One with a nonzero
            // extremityCount stays in any case.
            const auto needsPoint = [&](const Constraint& c) {
                const bool measuresPart =
                    c->atomicType == ConstraintData::Length && bridge->isLine();
                return (c->atomicType == ConstraintData::Junction || measuresPart) &&
                       contains(c->items(), point);
            };
            if (point->asPoint()->extremityCount == 0 &&
                std::ranges::none_of(constraints, needsPoint))
                bridge->removePoint(point);
        }
    }
}

void traceAccepted(const Constraint& constraint) {
    if (!isSketchTraced())
        return;
    sketchTrace() << constraint;
    for (const ItemPtr& item : constraint->items())
        sketchTrace() << "..." << item;
}

}  // namespace

void runSecondPass(BridgeList& bridges, ConstraintList& constraints,
                   const geometry::GeometryParameters& params, const nivu::TimeStamp& timeStamp) {
    sketchTrace() << "";
    sketchTrace() << traceRule();
    sketchTrace() << "=====> Compute implicit constraints (second pass):";
    // From here on the first pass's results are the starting point: the search, the merging and
    // the next solve begin at the solved positions.
    for (const BridgePtr& bridge : bridges)
        bridge->setInFromOut();
    BridgeList removed;
    bridges = withoutCollapsed(bridges, removed);
    const BridgeList unions = mergeBridges(bridges, removed);

    // Has to run before rehome, so that the cuts exist on the merged lines when constraints look
    // for their new items.
    keepJoinedCuts(unions, removed, constraints);
    ConstraintList found = rehome(constraints, bridges, removed);
    found.extend(detectAgain(bridges, params));
    found = Constraint::removeConstraints(found, constraints);
    for (const Constraint& constraint : found) {
        constraint->timeStamp = timeStamp;
        constraint->isNew = true;
    }
    solveConstraints(found, bridges);

    sketchTrace() << "=====> Filter constraints (second pass):";
    for (const Constraint& constraint : found) {
        // A score of 0.995 gets a constraint accepted even if the solver did not apply it; exactly
        // 0.99 does not.
        if (constraint->applicationState != ConstraintData::Applied &&
            !(constraint->score > exactScore))
            continue;
        // Also set for those accepted by score alone, since buildResultField leaves out
        // constraints that are NotApplied.
        constraint->applicationState = ConstraintData::Applied;
        constraints.append(constraint);
        traceAccepted(constraint);
    }
    // Waits until the accepted constraints are in the list, otherwise cuts used only by newly
    // found junctions would be removed.
    removeIdleCuts(unions, constraints);
    // The search went by the solved slopes and lengths, which a failed solve leaves untrue.
    verifyConstraints(constraints);
    sketchTrace() << "=====> Solver bridges (second pass):";
    traceEach(bridges);
}

}  // namespace kx
