// Where two drawn primitives meet: in points of both, in a point on the other's body, or crossing.

#include <algorithm>
#include <cmath>
#include <optional>

#include "sketch/constraints/constraint.h"
#include "sketch/constraints/junctionconstraintimpl.h"
#include "sketch/constraints/measures.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

// Callers dereference both bridges after this test, and a bridge is never joined to itself.
bool areTwo(const BridgePtr& first, const BridgePtr& second) {
    return first && second && first != second;
}

// No area means no restriction: every point counts as inside.
bool isIn(const nivu::Rect* area, const nivu::Point& point) {
    return !area || area->contains(point);
}

// The item must be a point, since the result of asPoint is dereferenced unchecked.
bool isAt(SketchPoint::Position position, const ItemPtr& point) {
    return point->asPoint()->position() == position;
}

/// Nobody sees a focus. It is joined where it stands clear of the outline, which an end beside it
/// would mean instead, where a loop was drawn round it, and to what lies on it already.
bool mayJoin(const ItemPtr& point, float distance, float tolerance, const nivu::Rect* area) {
    // Points other than foci pass at once, and so does a focus when an area is given or when it
    // practically coincides with its partner already.
    if (!isAt(SketchPoint::Focal, point) || area || distance < 0.01f * Constraint::LengthTolerance)
        return true;
    const BridgePtr ellipse = point->itemBridge();
    const ItemList foci = ellipse->points(SketchPoint::Focal);
    const float between = pointDistance(foci.first()->pointIn(), foci.last()->pointIn());
    // The length of an ellipse is the sum of the distances to its foci, so half of what exceeds
    // their separation is the gap between a focus and the nearer tip. With length 100 and foci 60
    // apart the gap is 20, and the focus may join only while the tolerance is below 10.
    return (ellipse->length->floatIn() - between) / 2 > 2 * tolerance;
}

struct PointPair {
    nivu::Point first;
    nivu::Point second;
};

/// The two ends or the two foci, as drawn.
std::optional<PointPair> drawnPair(const ItemBridge& bridge, SketchPoint::Positions mask) {
    const ItemPtr first = bridge.point(mask, 0);
    const ItemPtr second = bridge.point(mask, 1);
    // A bridge that lacks either point has no pair, and callers then treat its locus or body as
    // unknown.
    if (!first || !second)
        return std::nullopt;
    return PointPair{first->pointIn(), second->pointIn()};
}

/// The whole line, circle or ellipse of which the drawn primitive is a part.
std::optional<Intersection> drawnLocus(const ItemBridge& bridge) {
    // A primitive whose points or length are missing yields no locus, and callers skip it. The
    // locus comes from the drawn values, not from solved ones.
    if (bridge.isLine()) {
        if (const auto ends = drawnPair(bridge, SketchPoint::Extremities))
            return Intersection::createLine(ends->first, ends->second);
    } else if (bridge.isCircular() && bridge.length) {
        if (const ItemPtr center = bridge.point(SketchPoint::Center, 0)) {
            return Intersection::createCircle(center->pointIn().x(), center->pointIn().y(),
                                              bridge.length->floatIn());
        }
    } else if (bridge.isElliptic() && bridge.length) {
        if (const auto foci = drawnPair(bridge, SketchPoint::Focal))
            return ellipseOfFoci(foci->first, foci->second, bridge.length->floatIn());
    }
    return std::nullopt;
}

/// Where the ray from the centre through the point meets the curve.
nivu::Point footOnCurve(const Intersection& curve, const nivu::Point& point) {
    // The centre gives the ray no direction, so the point itself comes back as its own foot.
    // isBesideEllipse relies on knowing this.
    if (isSamePoint(point, curve.center()))
        return point;
    const Intersection::Points crossings =
        curve.intersected(Intersection::createLine(curve.center(), point));
    if (crossings.isEmpty())
        return point;
    // The line through the centre crosses the curve on both sides, and the side of the point is
    // wanted. With radius 10 and a point 7 right of the centre, the crossings lie 3 and 17 away,
    // and the first of these is taken. On an ellipse this foot is generally not the nearest point
    // of the outline.
    const bool isFirstNearer =
        pointDistance(crossings.first(), point) < pointDistance(crossings.last(), point);
    return isFirstNearer ? crossings.first() : crossings.last();
}

std::optional<nivu::Point> footOn(const ItemBridge& body, const nivu::Point& point) {
    // A line is taken as the segment between its drawn ends, a curve as its whole locus, whatever
    // part of it was drawn.
    if (body.isLine()) {
        if (const auto ends = drawnPair(body, SketchPoint::Extremities))
            return nearestPointOfSegment(point, ends->first, ends->second);
    } else if (const auto curve = drawnLocus(body)) {
        return footOnCurve(*curve, point);
    }
    return std::nullopt;
}

/// The whole inside of a flat ellipse is near its outline, and its centre has no nearest point
/// there.
bool isBesideEllipse(const ItemBridge& body, const nivu::Point& point, const nivu::Point& foot,
                     float tolerance) {
    if (!body.isElliptic())
        return false;
    const auto foci = drawnPair(body, SketchPoint::Focal);
    // The distance is tested again because the foot along the ray can be farther off than the
    // nearest point of the body that got the point selected. The centre needs its own test: its
    // foot is the centre itself, at distance 0, which would pass as a perfect hit.
    return pointDistance(point, foot) >= tolerance ||
           (foci && isSamePoint(point, nivu::Point::middle(foci->first, foci->second)));
}

/// Whether the point is the far end of a line that meets the other at an angle, as a barb does its
/// arrow. Laid on the other line it would be gone.
bool isFarEndOfBarb(const ItemBridge& bridge, const ItemBridge& body, const nivu::Point& end) {
    constexpr float sharpestAngle = 8 * nivu::geom::PI / 180;
    const auto ends = drawnPair(bridge, SketchPoint::Extremities);
    // Slopes are compared modulo half a turn, since the direction in which either line was drawn
    // does not matter. Lines below twice the length tolerance, or nearly parallel to the body, do
    // not count as barbs.
    if (!bridge.isLine() || !body.isLine() || !ends ||
        bridge.length->floatIn() < 2 * Constraint::LengthTolerance ||
        std::abs(nivu::foldHalfTurn(bridge.slope->floatIn() - body.slope->floatIn())) <
            sharpestAngle)
        return false;
    // Both ends of a short barb can be within tolerance of the body. The end in question is the
    // far one when the other end is nearer, and only the nearer end should be laid on the body.
    const nivu::Point& other = isSamePoint(end, ends->first) ? ends->second : ends->first;
    return body.distanceToInputBridge(other) < body.distanceToInputBridge(end);
}

// This changes the bridge: every call adds a further point, even where one exists already. Call it
// only once a constraint is certain to use the point.
ItemPtr addInternalPoint(const BridgePtr& bridge, const nivu::Point& position) {
    const ItemPtr point = std::make_shared<SketchPoint>(bridge, SketchPoint::Internal, position, 0);
    bridge->addPoint(point);
    return point;
}

/// The points of one bridge on the body of the other.
ConstraintList connectionsOnto(const BridgePtr& body, const BridgePtr& bridge, float tolerance,
                               const nivu::Rect* area) {
    // A dot has no body to lie on; it meets others through junctions of points.
    if (body->isDot())
        return {};
    ItemList points;
    nivu::List<float> scores;
    Constraint::computeTangibleConnectionsAndScores(bridge, body, tolerance, points, scores);

    ConstraintList result;
    for (int i = 0; i < points.size(); ++i) {
        const nivu::Point drawn = points[i]->pointIn();
        // All conditions must hold before anything is added to the body. With an area given, the
        // user has pointed at the place, so the test for barbs is left out.
        if (!isDetected(scores[i]) || !isIn(area, drawn) ||
            !mayJoin(points[i], body->distanceToInputBridge(drawn), tolerance, area) ||
            (!area && isFarEndOfBarb(*bridge, *body, drawn)))
            continue;
        const auto foot = footOn(*body, drawn);
        // The internal point is created only in here, after the last test, so that rejected
        // candidates leave no stray points on the body.
        if (foot && !isBesideEllipse(*body, drawn, *foot, tolerance)) {
            result.append(Constraint::make<JunctionConstraintImpl>(
                points[i], addInternalPoint(body, *foot), scores[i], tolerance,
                ConstraintData::Connection));
        }
    }
    return result;
}

/// Whether a point of the bridge's locus lies on what was drawn of it, and not at an end.
bool isWithinBody(const ItemBridge& bridge, const nivu::Point& point) {
    // Ends are excluded because connectionsOnto already offers them as points on the other body. A
    // bridge without two ends, such as a circle, is judged by distance alone.
    const auto ends = drawnPair(bridge, SketchPoint::Extremities);
    if (ends && (isSamePoint(point, ends->first) || isSamePoint(point, ends->second)))
        return false;
    // The crossing was computed from the complete loci, so it may lie on the extension of a line
    // or on the missing part of an arc. Such a crossing is far from the drawn body and is refused
    // here.
    return std::abs(bridge.distanceToInputBridge(point)) < Item::LengthPrecision;
}

}  // namespace

ConstraintList Constraint::createTangibleJunction(const BridgePtr& first, const BridgePtr& second,
                                                  float tolerance, const nivu::Rect* area,
                                                  TangibleType type) {
    if (!areTwo(first, second))
        return {};
    ItemList firstPoints;
    ItemList secondPoints;
    nivu::List<float> scores;
    computeTangibleJunctionsAndScores(first, second, tolerance, firstPoints, secondPoints, scores,
                                      type);

    ConstraintList result;
    // The three lists run in parallel: index i names one pair of points and its score.
    for (int i = 0; i < scores.size(); ++i) {
        const ItemPtr& p = firstPoints[i];
        const ItemPtr& q = secondPoints[i];
        const float distance = pointDistance(p->pointIn(), q->pointIn());
        // Both points must lie in the area, and each is asked separately whether it may join, as
        // either can be a focus with an ellipse of its own.
        if (isDetected(scores[i]) && isIn(area, p->pointIn()) && isIn(area, q->pointIn()) &&
            mayJoin(p, distance, tolerance, area) && mayJoin(q, distance, tolerance, area))
            result.append(make<JunctionConstraintImpl>(p, q, scores[i], tolerance, type));
    }
    return result;
}

ConstraintList Constraint::createTangibleConnection(const BridgePtr& first, const BridgePtr& second,
                                                    float tolerance, const nivu::Rect* area) {
    if (!areTwo(first, second))
        return {};
    // Points of each bridge are tried on the body of the other, then the crossings. The internal
    // points that the first pass adds do not become candidates in the second, because the scoring
    // skips them. Both bridges may have gained points afterwards.
    ConstraintList result = connectionsOnto(second, first, tolerance, area);
    result.extend(connectionsOnto(first, second, tolerance, area));
    result.extend(createTangibleCrossingConnection(first, second, tolerance, area));
    return result;
}

ConstraintList Constraint::createTangibleCrossingConnection(const BridgePtr& first,
                                                            const BridgePtr& second,
                                                            float tolerance,
                                                            const nivu::Rect* area) {
    if (!areTwo(first, second))
        return {};
    const auto firstLocus = drawnLocus(*first);
    const auto secondLocus = drawnLocus(*second);
    // Without both loci there is nothing to intersect; a bridge that lost an end or its centre
    // simply has no crossing.
    if (!firstLocus || !secondLocus)
        return {};

    ConstraintList result;
    for (const nivu::Point& crossing :
         Intersection::computeIntersections({*firstLocus, *secondLocus})) {
        if (!isIn(area, crossing) || !isWithinBody(*first, crossing) ||
            !isWithinBody(*second, crossing))
            continue;
        // Each bridge gets a point of its own at the crossing, and the junction holds the two
        // together while solving. The score is 1 because the crossing is exact: there is no drawn
        // gap to judge.
        const ItemPtr onFirst = addInternalPoint(first, crossing);
        const ItemPtr onSecond = addInternalPoint(second, crossing);
        result.append(make<JunctionConstraintImpl>(onFirst, onSecond, 1.0f, tolerance,
                                                   ConstraintData::Connection));
    }
    return result;
}

void Constraint::computeTangibleJunctionsAndScores(const BridgePtr& first, const BridgePtr& second,
                                                   float tolerance, ItemList& firstPoints,
                                                   ItemList& secondPoints,
                                                   nivu::List<float>& scores, TangibleType type) {
    // Results are appended and the lists are not cleared, unlike in
    // computeTangibleConnectionsAndScores, so the caller passes empty lists or accepts what is in
    // them.
    if (!first || !second)
        return;
    // A pair of centres counts as a point junction only if one of the bridges is a dot.
    // CenterJunction accepts nothing but pairs of centres, and other types accept every pair.
    const auto isOfType = [&](const ItemPtr& p, const ItemPtr& q) {
        const bool areCenters = isAt(SketchPoint::Center, p) && isAt(SketchPoint::Center, q);
        if (type == ConstraintData::PointJunction)
            return !areCenters || first->isDot() || second->isDot();
        return areCenters || type != ConstraintData::CenterJunction;
    };
    for (const ItemPtr& p : first->pointItems) {
        // Internal points were placed by earlier connections or crossings and were not drawn as
        // ends or centres, so they start no junctions.
        if (isAt(SketchPoint::Internal, p))
            continue;
        for (const ItemPtr& q : second->pointItems) {
            if (isAt(SketchPoint::Internal, q) || !isOfType(p, q))
                continue;
            const float distance = pointDistance(p->pointIn(), q->pointIn());
            // The limit is exclusive. One point may appear in several pairs if it is near several
            // points of the other bridge.
            if (distance < tolerance) {
                firstPoints.append(p);
                secondPoints.append(q);
                scores.append(detectionScore(distance, tolerance));
            }
        }
    }
}

void Constraint::computeTangibleConnectionsAndScores(const BridgePtr& bridge, const BridgePtr& body,
                                                     float tolerance, ItemList& points,
                                                     nivu::List<float>& scores) {
    // Clearing comes before the test for missing bridges, so the caller gets empty lists in that
    // case too and never stale ones.
    points.clear();
    scores.clear();
    if (!bridge || !body)
        return;
    for (const ItemPtr& point : bridge->pointItems) {
        if (isAt(SketchPoint::Internal, point))
            continue;
        // The distance is measured to what was drawn of the body, not to its complete locus.
        const float distance = body->distanceToInputBridge(point->pointIn());
        if (distance < tolerance) {
            points.append(point);
            scores.append(detectionScore(distance, tolerance));
        }
    }
}

}  // namespace kx
