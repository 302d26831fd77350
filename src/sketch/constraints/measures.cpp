/*
 * Scores deviations and answers small geometric questions for the constraints, without any state
 * of its own. The searches for a nearest point start from a far limit and replace their result
 * just for a strictly smaller distance, so the first of equally near points wins and an empty path
 * leaves the initial point.
 */
#include "sketch/constraints/measures.h"

#include "sketch/items/itembridge.h"

namespace kx {
namespace {

float squaredNorm(const nivu::Point& vector) {
    return vector.x() * vector.x() + vector.y() * vector.y();
}

}  // namespace

float detectionScore(float deviation, float tolerance) {
    // With a tolerance of 4, a deviation of 2 scores 0.75 and one of 8 scores 0. A deviation of
    // exactly 4 scores 0.5, which isDetected does not accept.
    const float score = 1 - deviation / (2 * tolerance);
    // Under a negative tolerance the worst would score best.
    return score > 0 && tolerance > 0 ? score : 0;
}

bool isLine(const BridgePtr& bridge) {
    return bridge && bridge->isLine();
}

const Intersection* onlyLineOf(const SketchPoint& point) {
    const nivu::List<Intersection>& loci = point.intersectionFunctions();
    return loci.size() == 1 && loci.first().type == Intersection::Line ? &loci.first() : nullptr;
}

float nearerDirection(float drawn, float first, float second) {
    // Wrapping the difference makes 350 and 10 degrees lie 20 apart, not 340.
    const auto turnTo = [drawn](float to) { return std::abs(nivu::normalizedAngle(to - drawn)); };
    return turnTo(first) < turnTo(second) ? first : second;
}

nivu::Point movedAlong(const nivu::Point& point, float distance, float direction) {
    return point + fromTurnedFrame(nivu::Point(distance, 0), direction);
}

Intersection ellipseOfFoci(const nivu::Point& first, const nivu::Point& second, float majorAxis) {
    const nivu::Point center = nivu::Point::middle(first, second);
    const float axisRadius = majorAxis * 0.5f;
    // Foci 6 apart with an axis of 10 give 25 - 9 = 16, so a cross radius of 4.
    const float crossSquare = axisRadius * axisRadius - squaredNorm(first - second) * 0.25f;
    // Keeps the root from a negative number when the foci are too far apart.
    const float crossRadius = crossSquare < 0 ? 0 : std::sqrt(crossSquare);
    return Intersection::createEllipse(center.x(), center.y(), crossRadius, axisRadius,
                                       directionAngle(second, first));
}

nivu::Point inter(const nivu::Path& path, nivu::Point a, nivu::Point b) {
    nivu::Point foot;
    float least = farAway;
    for (const nivu::Point& point : path.points()) {
        const float square = squaredNorm(point - nearestPointOfSegment(point, a, b));
        if (square < least) {
            least = square;
            // Nearness is measured to the segment but the foot is taken on the unbounded line, so
            // it can lie beyond a or b.
            foot = nearestPointOfLine(point, a, b);
        }
    }
    return foot;
}

nivu::Point minDistance(const BridgePtr& bridge, const nivu::Path& path) {
    // A missing bridge counts as an empty path, for which the inner loop never runs.
    const nivu::Path drawn = bridge ? bridge->path() : nivu::Path();
    nivu::Point nearest;
    float least = farAway;
    for (const nivu::Point& point : path.points()) {
        for (const nivu::Point& candidate : drawn.points()) {
            const float distance = pointDistance(point, candidate);
            if (distance < least) {
                least = distance;
                nearest = candidate;
            }
        }
    }
    return nearest;
}

nivu::Point minDistance(const BridgePtr& bridge, const nivu::Point& point) {
    return minDistance(bridge, nivu::Path({point}));
}

}  // namespace kx
