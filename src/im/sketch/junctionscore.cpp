// A loop as a junction mark.

#include <algorithm>

#include "im/edit/editgeometry.h"
#include "im/edit/editoracle.h"
#include "im/sketch/markscores.h"
#include "im/sketch/pathcoverage.h"
#include "sketch/constraints/constraint.h"
#include "sketch/items/item.h"
#include "sketch/items/planegeometry.h"

namespace kx {
namespace {

using Points = nivu::List<nivu::Point>;

/// What a primitive offers to a loop, besides its ends.
struct PrimitiveItem {
    bool closed = false;
    float size = 0;
    Points foci;  ///< of a circle, its centre
};

/// How the loop takes hold of all primitives together.
struct Catch {
    int bothEndsInside = 0;       ///< of lines, arcs and dots
    bool holdsWholeLine = false;  ///< or a whole arc
    int oneEndInside = 0;
    int crossings = 0;  ///< of paths that run through the loop
    int fociInside = 0;
    float largestSize = 0;  ///< of all primitives, caught or not
    Points junctionPoints;  ///< what lies inside, and the middles of what runs through
    Points endsOutside;     ///< of lines and arcs with one end inside
    Points missedEnds;      ///< of lines and arcs that end just outside
    nivu::List<nivu::Path> markedPaths;
};

/// Of at least one.
nivu::Point meanPoint(const Points& points) {
    nivu::Point sum;
    for (const nivu::Point& point : points)
        sum = sum + point;
    const auto count = static_cast<float>(points.size());
    return {sum.x() / count, sum.y() / count};
}

Points uniquePoints(const Points& points) {
    const float precision = Item::LengthPrecision;
    Points kept;
    for (const nivu::Point& point : points) {
        if (std::ranges::none_of(
                kept, [&](const nivu::Point& one) { return one.almostEquals(point, precision); }))
            kept.append(point);
    }
    return kept;
}

PrimitiveItem itemOf(const MarkScene::Primitive& primitive) {
    if (primitive.isRaw)
        return {};
    PrimitiveItem item;
    item.size = primitive.firstPath().length();
    const ArcData* const arc = primitive.arc.get();
    if (!arc)
        return item;
    item.closed = arc->isClosed();
    if (arc->sweepAngle() > nivu::geom::PI)
        item.size = 3 * arc->maxRadius();
    if (arc->isCircle()) {
        item.foci = {arc->center()};
    } else {
        const auto [first, second] =
            ellipseFoci(arc->center(), arc->orientation(), arc->maxRadius(), arc->minRadius());
        item.foci = {first, second};
    }
    return item;
}

Points surrounded(const MarkScene& scene, const Points& points) {
    Points inside;
    for (const nivu::Point& point : points) {
        if (scene.strokeBox.contains(point) && scene.stroke.surrounds(point))
            inside.append(point);
    }
    return inside;
}

/// Whether the point lies beside the middle of the loop.
bool isAside(const MarkScene& scene, const nivu::Point& point) {
    constexpr float middleShare = 0.75f;  // of its radius
    const nivu::Rect& box = scene.strokeBox;
    return pointDistance(point, box.center()) >=
           middleShare * (box.getWidth() + box.getHeight()) / 4;
}

float distanceFromLoop(const MarkScene& scene, const nivu::Point& point) {
    return nivu::Path({point}).minDistance(scene.stroke);
}

/// Those ends of a line or an arc that lie at the loop, inside or outside.
Points endsAtLoop(const MarkScene& scene, const nivu::Path& path) {
    Points ends;
    for (const nivu::Point& end : {path.elementAt(0), path.lastElement()}) {
        if (distanceFromLoop(scene, end) < Constraint::LengthTolerance)
            ends.append(end);
    }
    return ends;
}

/// A line that ends at the loop doesn't, even if the loop cuts off its end.
void catchIfRunningThrough(const MarkScene& scene, const nivu::Path& path, Catch& caught) {
    const Points crossings = scene.stroke.intersections(path);
    if (crossings.size() < 2 ||
        (isAside(scene, meanPoint(crossings)) && !endsAtLoop(scene, path).isEmpty()))
        return;
    ++caught.crossings;
    caught.junctionPoints.append(meanPoint(crossings));
    caught.markedPaths.append(path);
}

/// By its foci if possible, else by its ends, else by its body.
void classify(const MarkScene& scene, const MarkScene::Primitive& primitive, Catch& caught) {
    const PrimitiveItem item = itemOf(primitive);
    const nivu::Path path = primitive.firstPath();
    caught.largestSize = std::max(caught.largestSize, item.size);
    if (const Points foci = surrounded(scene, item.foci); !foci.isEmpty()) {
        caught.fociInside += foci.size();
        caught.junctionPoints.extend(foci);
        caught.markedPaths.append(path);
        return;
    }
    if (item.closed) {
        for (const nivu::Path& piece : primitive.paths)
            catchIfRunningThrough(scene, piece, caught);
        return;
    }
    if (path.isEmpty())
        return;
    const Points ends = surrounded(scene, {path.elementAt(0), path.lastElement()});
    if (ends.isEmpty()) {
        caught.missedEnds.extend(endsAtLoop(scene, path));
        return catchIfRunningThrough(scene, path, caught);
    }
    ++(ends.size() == 2 ? caught.bothEndsInside : caught.oneEndInside);
    caught.holdsWholeLine |= ends.size() == 2 && path.elementCount() > 1;
    if (ends.size() == 1)
        caught.endsOutside.append(ends[0] == path.elementAt(0) ? path.lastElement()
                                                               : path.elementAt(0));
    caught.junctionPoints.extend(ends);
    caught.markedPaths.append(path);
}

bool hasSomethingToJoin(const Catch& caught) {
    const int both = caught.bothEndsInside, one = caught.oneEndInside, ends = both + one;
    if (caught.crossings == 0)
        return ends + caught.fociInside >= 2;
    if (caught.fociInside > 0)
        return ends == 0;
    if (ends == 0)
        return caught.crossings >= 2;
    const bool isRoundAFigure = caught.crossings == 1 && both >= 1 && (one > both || both > 3);
    return !isRoundAFigure;
}

/// Whether the loop holds nothing, and what runs through it does so beside its middle: it is
/// inscribed there.
bool onlyGrazes(const MarkScene& scene, const Catch& caught) {
    if (caught.bothEndsInside + caught.oneEndInside + caught.fociInside > 0)
        return false;
    return std::ranges::count_if(caught.junctionPoints, [&](const nivu::Point& point) {
               return !isAside(scene, point);
           }) < 2;
}

/// How far beyond the point the loop passes, seen from its own middle; at most `farthest`.
float clearanceOf(const MarkScene& scene, const nivu::Point& point, float farthest) {
    const nivu::Point middle = scene.strokeBox.center(), way = point - middle;
    const float stretch = ratio(farthest, pointDistance(point, middle));
    const nivu::Path wayOut({point, point + nivu::Point(stretch * way.x(), stretch * way.y())});
    float clearance = farthest;
    for (const nivu::Point& crossing : scene.stroke.intersections(wayOut))
        clearance = std::min(clearance, pointDistance(point, crossing));
    return clearance;
}

/// How far the points reach from their middle.
float reachOf(const Points& points) {
    const nivu::Point middle = meanPoint(points);
    float reach = 0;
    for (const nivu::Point& point : points)
        reach = std::max(reach, pointDistance(point, middle));
    return reach;
}

/// Whether the ends inside stand side by side, as those of a cone or a cylinder do on its base.
/// Joined they would lay its sides on each other.
bool areSideBySide(const Catch& caught) {
    constexpr float leastSpread = 1.5f;
    return caught.endsOutside.size() > 1 &&
           reachOf(caught.endsOutside) <= leastSpread * reachOf(caught.junctionPoints);
}

/// Whether two lines alone end inside, and one goes on where the other came from: so do the wires
/// on both sides of a lamp.
bool isInOneLine(const MarkScene& scene, const Catch& caught) {
    constexpr float leastCosine = 0.9f;
    if (caught.endsOutside.size() != 2)
        return false;
    const nivu::Point middle = scene.strokeBox.center();
    const nivu::Point a = caught.endsOutside[0] - middle, b = caught.endsOutside[1] - middle;
    return -(a.x() * b.x() + a.y() * b.y()) >
           leastCosine * pointDistance(a, {}) * pointDistance(b, {});
}

/// How far the loop must pass beyond loose ends on the average, so as not to be drawn from end to
/// end. Round a small gap it is there to close it, and the more so at a corner.
float leastClearance(const MarkScene& scene, const Catch& caught) {
    const float share = isInOneLine(scene, caught) ? 0.3f : 0.2f;
    const float radius = scene.markSize() / 2, tolerance = Constraint::LengthTolerance;
    return std::clamp(share * (radius - tolerance), 0.0f, tolerance);
}

/// Whether the loop leaves out ends that lie at it, and holds the others hardly better: so does a
/// circle on whose rim the lines of a sun or a mind map end.
bool runsAlongEnds(const MarkScene& scene, const Catch& caught) {
    constexpr float leastDepth = 0.25f;  // of the radius, on the average
    if (caught.missedEnds.isEmpty())
        return false;
    float depth = 0;
    for (const nivu::Point& end : caught.junctionPoints)
        depth += distanceFromLoop(scene, end);
    for (const nivu::Point& end : caught.missedEnds)
        depth -= distanceFromLoop(scene, end);
    const auto count = static_cast<float>(caught.junctionPoints.size() + caught.missedEnds.size());
    return depth < leastDepth * count * scene.markSize() / 2;
}

/// Whether the loop is a shape of its own: round a whole figure, from end to end of what is there
/// already, or as large as no mark is, unless that is thrown round loose ends and holds nothing
/// else.
bool isFigure(const MarkScene& scene, const Catch& caught) {
    constexpr float touchShare = 0.4f;  // of the clearance
    constexpr float largestMark = 8;    // in radii that a mark has by itself
    const float size = scene.markSize();
    const bool isLarge =
        size > largestMark * scene.params.value(geometry::GeometryKeys::JunctionMarkRadius);
    if (caught.crossings + caught.fociInside > 0)
        return isLarge;
    if ((isLarge && caught.bothEndsInside > 0) ||
        (caught.holdsWholeLine && caught.oneEndInside == 0) || runsAlongEnds(scene, caught))
        return true;
    const Points& ends = caught.junctionPoints;
    const float precision = Item::LengthPrecision;
    if (std::ranges::all_of(
            ends, [&](const nivu::Point& end) { return end.almostEquals(ends[0], precision); }))
        return isLarge || isAside(scene, ends[0]);  // a small square in a corner holds it so
    if (areSideBySide(caught))
        return true;
    // Hands that draw a curve from end to end err both ways, and touch one at least. Those that go
    // round the ends err outwards.
    const float clearance = leastClearance(scene, caught);
    float sum = 0, least = clearance;
    for (const nivu::Point& end : ends) {
        const float beyond = clearanceOf(scene, end, 2 * clearance);
        sum += beyond;
        least = std::min(least, beyond);
    }
    return least < touchShare * clearance || sum < clearance * static_cast<float>(ends.size());
}

/// The share of all points of the drawing that the loop surrounds.
float surroundedShare(const MarkScene& scene) {
    int covered = 0, total = 0;
    for (const MarkScene::Primitive& primitive : scene.primitives) {
        const nivu::Path path = primitive.firstPath();
        PathCoverage coverage(path);
        coverage.cover(scene.strokeBox,
                       [&](const nivu::Point& point) { return scene.stroke.surrounds(point); });
        covered += coverage.coveredCount();
        total += path.elementCount();
    }
    return static_cast<float>(covered) / static_cast<float>(total);
}

/// What the length of the loop is measured by: the way round the points, but at least most of the
/// size of the largest primitive.
float referencePerimeter(const Points& points, float largestSize) {
    const nivu::Path hull = nivu::Path(points.vector()).convexHull();
    const auto corners = static_cast<float>(hull.elementCount());
    const float perimeter = hull.isEmpty() ? 0 : (corners + 1) / corners * hull.length();
    return perimeter < largestSize ? perimeter + 0.9f * (largestSize - perimeter) : perimeter;
}

float loopScore(const MarkScene& scene, const Catch& caught) {
    const float leavesEnough = EditOracle::rate(1 - surroundedShare(scene), 0.3f, 0.05f);
    if (leavesEnough == 0)
        return 0;
    const Points points = uniquePoints(caught.junctionPoints);
    const float hullLength = scene.stroke.convexHull().length();
    const float closure = std::min(scene.stroke.length() / hullLength, 1.0f);
    // Round what meets already, a larger loop is more likely a circle.
    const float largestRatio = caught.crossings == 0 && points.size() == 1 ? 0.6f : 1.6f;
    const float sizeRatio = hullLength / referencePerimeter(points, caught.largestSize);
    return leavesEnough * EditOracle::rate(closure, 0.9f, 0.05f) *
           EditOracle::rate(-sizeRatio, -largestRatio, 0.05f);
}

/// With one point more in each step, where a curve through all points passes.
nivu::Path refined(const nivu::Path& stroke) {
    const int last = stroke.elementCount() - 1;
    nivu::Path curve;
    curve.startAt(stroke.elementAt(0));
    for (int i = 0; i < last; ++i) {
        const nivu::Point from = stroke.elementAt(i), to = stroke.elementAt(i + 1);
        const nivu::Point around =
            stroke.elementAt(std::max(i - 1, 0)) + stroke.elementAt(std::min(i + 2, last));
        curve.lineTo((9 * (from.x() + to.x()) - around.x()) / 16,
                     (9 * (from.y() + to.y()) - around.y()) / 16);
        curve.lineTo(to);
    }
    return curve;
}

/// The way that the hand took, of at least two points. A quick pen tells so few that the straight
/// lines between them cut off what lies just inside a loop.
nivu::Path rounded(nivu::Path stroke) {
    constexpr int enoughPoints = 40;
    while (stroke.elementCount() < enoughPoints)
        stroke = refined(stroke);
    return stroke;
}

bool hasEnoughBends(const nivu::Path& stroke) {
    return stroke.getCoarsePolyline(polylineTolerance(), 3, 1.15f, 10).elementCount() > 4;
}

}  // namespace

void computeApplyRelativeJunctionScore(const MarkScene& told) {
    if (!told.isOneStroke || told.primitives.size() < 2 || !hasEnoughBends(told.stroke))
        return;
    MarkScene scene = told;
    scene.stroke = rounded(told.stroke);
    scene.strokeBox = scene.stroke.boundingRect();
    Catch caught;
    for (const MarkScene::Primitive& primitive : scene.primitives)
        classify(scene, primitive, caught);
    const bool isMark =
        hasSomethingToJoin(caught) && !onlyGrazes(scene, caught) && !isFigure(scene, caught);
    scene.assign(&EditFeatures::junctionRating,
                 "Junction = ", isMark ? loopScore(scene, caught) : 0, caught.markedPaths);
}

}  // namespace kx
