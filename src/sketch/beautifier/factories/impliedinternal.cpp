// What keeps the internal points of lines, circles and ellipses on them.

#include "sketch/beautifier/factories/impliedfactory.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/constraints/lengthsumconstraintimpl.h"
#include "sketch/constraints/projectionconstraintimpl.h"
#include "sketch/constraints/slopeconstraintimpl.h"

namespace kx {
namespace {

constexpr float pairSlopeTolerance = 10.0f;
/// Three points place a circle, and each pair of them costs nine constraints.
constexpr int mostHeldPoints = 8;

/// Empty when there is none.
Constraint firstHolder(const ConstraintList& constraints, const ItemPtr& item) {
    // Several constraints may hold the item. The first in list order wins, so the order in which a
    // caller builds the list matters.
    const auto holder = std::ranges::find_if(
        constraints, [&](const Constraint& c) { return contains(c->items(), item); });
    return holder == constraints.end() ? Constraint() : *holder;
}

/// Any two points of a line lie in its direction from each other.
ConstraintList linePointTies(const BridgePtr& line, const ConstraintList& lengthTies) {
    const ItemList& points = line->pointItems;
    // Picked once per line, before the pairs are walked, so that a length belonging to another
    // bridge is not projected onto this slope.
    const ConstraintList ownLengths =
        selected(lengthTies, [&](const Constraint& c) { return firstBridge(c) == line; });
    ConstraintList ties;
    for (int i = 0; i < points.size(); ++i) {
        for (int j = i + 1; j < points.size(); ++j) {
            ItemPtr from = points[i], to = points[j];
            // Points in the same place have no direction between them that could be compared with
            // the slope.
            if (isSamePoint(from->pointIn(), to->pointIn()))
                continue;
            // The pair is put in the order that follows the slope of the line. With a slope of 0
            // and a drawn direction of π the turn is half a circle, more than a quarter, so the
            // two change places; with a direction of 0.1 they stay.
            const float turn =
                line->slope->floatIn() - directionAngle(from->pointIn(), to->pointIn());
            if (std::abs(nivu::normalizedAngle(turn)) > nivu::geom::halfPI)
                std::swap(from, to);
            // Tested after the swap, so it is the pair that runs from Begin to End along the slope
            // that gets no tie here.
            if (hasPosition(from, SketchPoint::Begin) && hasPosition(to, SketchPoint::End))
                continue;
            ties.append(Constraint::make<SlopeConstraintImpl>(
                line->slope, from, to, 1, pairSlopeTolerance, ConstraintData::NoTangibleType));
            // The length item starts out empty for each pair and is filled by the search. Without
            // a length between these two points, the slope tie stands alone.
            if (ItemPtr length; Length::findLengthForPoints(ownLengths, from, to, length))
                ties.append(Constraint::make<ProjectionConstraintImpl>(
                    length, line->slope, from, to, 1, Constraint::LengthTolerance));
        }
    }
    return ties;
}

/// Keeps a connected point on its circle or ellipse.
Constraint curvePointTie(const BridgePtr& curve, const ItemPtr& point,
                         const Constraint& connection) {
    Constraint tie;
    // One distance from the centre fits all points of a circle. An ellipse has no such distance:
    // there the sum of the distances to both focal points stays constant, so both are passed.
    if (curve->isCircular())
        tie = Constraint::make<LengthConstraintImpl>(
            curve->length, curve->point(SketchPoint::Center, 0), point, connection->score,
            connection->tolerance, ConstraintData::NoTangibleType);
    else
        tie = Constraint::make<LengthSumConstraintImpl>(
            curve->length, curve->point(SketchPoint::Focal, 0), curve->point(SketchPoint::Focal, 1),
            point, connection->score, connection->tolerance);
    if (isExplicit(connection))
        tie->setImplied(true);
    tie->timeStamp = connection->timeStamp;
    return tie;
}

/// Where a circle merely crosses something, it is held least.
ItemList firmestOf(ItemList held, const ConstraintList& joints) {
    if (held.size() <= mostHeldPoints)
        return held;
    // A joint is judged by its first and last items. It is firm unless both are internal points,
    // as they are at a crossing.
    const ConstraintList firmJoints = selected(joints, [](const Constraint& joint) {
        return !hasPosition(joint->items().first(), SketchPoint::Internal) ||
               !hasPosition(joint->items().last(), SketchPoint::Internal);
    });
    // Points with a firm joint move to the front and each group keeps its order, so the cut below
    // drops mere crossings first. Of ten points with six firm ones, those six and the first two
    // others remain.
    std::ranges::stable_partition(
        held, [&](const ItemPtr& point) { return bool(firstHolder(firmJoints, point)); });
    // Eight points make 28 pairs, which is 252 constraints at nine a pair; ten would make 45 pairs
    // and 405.
    return held.mid(0, mostHeldPoints);
}

}  // namespace

// Ties are returned, while the constraints they derive from are appended to impliedSources. Lines
// get slope and projection ties between their points, circles and ellipses a tie for each
// connected internal point, and circles also the relations between pairs of held points.
ConstraintList ImpliedFactory::findInternalBridgeImpliedSolvingConstraints(
    ConstraintList& impliedSources, const BridgeList& bridges,
    const ConstraintList& explicitConstraints, const ConstraintList& implicitConstraints,
    const ConstraintList& junctionsAndConnections, const BridgeList& frozenBridges) {
    // Explicit constraints are put ahead of implicit ones because firstHolder settles for the
    // first match.
    const ConstraintList pool = concatenated(explicitConstraints, implicitConstraints);
    const ConstraintList slopeTies = ofType(pool, ConstraintData::Slope);
    const ConstraintList lengthTies = ofType(pool, ConstraintData::Length);
    const ConstraintList connections = ofType(pool, ConstraintData::Connection);
    ConstraintList result;
    for (const BridgePtr& bridge : bridges) {
        if (bridge->isLine()) {
            // The slope constraint counts as a source even for a line with two points, for which
            // no ties are made.
            if (const Constraint source = firstHolder(slopeTies, bridge->slope))
                impliedSources.append(source);
            if (bridge->pointItems.size() > 2)
                result.extend(linePointTies(bridge, lengthTies));
            continue;
        }
        if (!bridge->isCircular() && !bridge->isElliptic())
            continue;
        for (const ItemPtr& point : bridge->points(SketchPoint::Internal)) {
            if (const Constraint connection = firstHolder(connections, point)) {
                impliedSources.append(connection);
                result.append(curvePointTie(bridge, point, connection));
            }
        }
        if (bridge->isCircular())
            result.extend(findInternalCircleImpliedSolvingSub(bridge, junctionsAndConnections,
                                                              frozenBridges));
    }
    return result;
}

// Two points of a circle are equally far from its centre, so each pair forms an isosceles triangle
// with it. The centre is passed as both joints, which keeps each pair at nine constraints. Fewer
// than two held points give nothing.
ConstraintList ImpliedFactory::findInternalCircleImpliedSolvingSub(
    const BridgePtr& circle, const ConstraintList& junctionsAndConnections,
    const BridgeList& frozenBridges) {
    const ItemPtr center = circle->point(SketchPoint::Center, 0);
    const auto isHeld = [&](const ItemPtr& point) {
        // The empty constraint means that no joint is left out of account, unlike in the search
        // for a held far end, which discounts the joint it starts from.
        return itemIsNewCircularBridge(point, frozenBridges) &&
               itemIsPartOfOtherJunctionOrConnection(point, {}, junctionsAndConnections);
    };
    const ItemList held = firmestOf(
        selected(circle->points(SketchPoint::Extremities | SketchPoint::Internal), isHeld),
        junctionsAndConnections);
    ConstraintList result;
    for (int i = 0; i < held.size(); ++i) {
        for (int j = i + 1; j < held.size(); ++j)
            result.extend(
                createLengthEqualityJunctionImpliedConstraints(held[i], held[j], center, center));
    }
    return result;
}

}  // namespace kx
