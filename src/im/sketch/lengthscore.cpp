// The marks that cross one primitive: a tick for its length, a chevron for its direction.

#include <algorithm>

#include "im/edit/editoracle.h"
#include "im/sketch/markscores.h"
#include "sketch/constraints/constraint.h"
#include "sketch/items/planegeometry.h"

namespace kx {
namespace {

using geometry::GeometryKeys;

/// A path that the stroke crosses, and the first place where it does.
struct Crossed {
    nivu::Path path;
    nivu::Point place;
};

enum class Times { Once, AtLeastOnce };

std::vector<Crossed> crossedPaths(const nivu::List<nivu::Path>& paths, const nivu::Path& stroke,
                                  Times times) {
    std::vector<Crossed> crossed;
    for (const nivu::Path& path : paths) {
        const nivu::List<nivu::Point> places = path.intersections(stroke);
        if (places.size() == 1 || (places.size() > 1 && times == Times::AtLeastOnce))
            crossed.push_back({path, places.first()});
    }
    return crossed;
}

/// 0 at the ends of the path, a half in its middle.
float placeOnPath(const Crossed& crossed) {
    const nivu::Path& path = crossed.path;
    return std::min(pointDistance(crossed.place, path.elementAt(0)),
                    pointDistance(crossed.place, path.lastElement())) /
           path.length();
}

/// The same along the chord of the tick.
float placeOnTick(const nivu::Path& tick, const nivu::Point& place) {
    const float chord = tick.closingLength();
    const float beyond = pointDistance(place, tick.lastElement());
    return std::min(beyond, chord - beyond) / chord;
}

/// Whether the point lies at something else than the crossed path.
bool liesElsewhere(const MarkScene& scene, const Crossed& crossed, const nivu::Point& point) {
    const nivu::Path there({point});
    return std::ranges::any_of(scene.primitives, [&](const MarkScene::Primitive& primitive) {
        return std::ranges::any_of(primitive.paths, [&](const nivu::Path& path) {
            return path != crossed.path && there.minDistance(path) < Constraint::LengthTolerance;
        });
    });
}

/// Whether the stroke crosses the loose end of a line, and so is a part of the figure there.
bool capsEnd(const MarkScene& scene, const Crossed& crossed) {
    const auto isLooseHere = [&](const nivu::Point& end) {
        return pointDistance(end, crossed.place) < Constraint::LengthTolerance &&
               !liesElsewhere(scene, crossed, end);
    };
    return isLooseHere(crossed.path.elementAt(0)) || isLooseHere(crossed.path.lastElement());
}

/// Whether the stroke is a line of the figure: one that sets out from the crossed path, or connects
/// what lies on both sides.
bool isLineOfFigure(const MarkScene& scene, const Crossed& crossed, float onTick) {
    // Hands err as far beyond the path with a short stroke as with a long one: what they may is a
    // share of all that the stroke is longer than the shortest tick.
    constexpr float erringShare = 0.17f, connectingShare = 0.2f;
    constexpr float shortestTick = 0.7f;  // in smallest shapes
    const nivu::Path& stroke = scene.stroke;
    const float length = stroke.closingLength();
    const float surplus = length - shortestTick * scene.params.value(GeometryKeys::MinStrokeSize);
    if (onTick * length < erringShare * surplus)
        return true;
    const auto [near, far] = std::minmax(
        stroke.elementAt(0), stroke.lastElement(), [&](const nivu::Point& a, const nivu::Point& b) {
            return pointDistance(a, crossed.place) < pointDistance(b, crossed.place);
        });
    return liesElsewhere(scene, crossed, far) &&
           (onTick < connectingShare || liesElsewhere(scene, crossed, near));
}

bool hasSizeOfTick(const MarkScene& scene) {
    const float smallestShape = scene.params.value(GeometryKeys::MinStrokeSize);
    const float size = std::max(scene.strokeBox.getWidth(), scene.strokeBox.getHeight());
    return size >= 0.5f * smallestShape && size <= 3.18f * smallestShape;
}

/// 1 for a tick that is turned from the path, where it crosses it, by 45 degrees or more.
float steepness(const MarkScene& scene, const nivu::Path& path) {
    const nivu::Rect& box = scene.strokeBox;
    const float margin = 0.35f * std::max(box.getWidth(), box.getHeight());
    const nivu::List<nivu::Path> near =
        path.clipped(box.adjusted(-margin, -margin, margin, margin));
    if (near.isEmpty())
        return 0;
    const float direction = directionAngle(near.first().elementAt(0), near.first().lastElement());
    return std::min(std::abs(direction - scene.wet.lengthDirection) / nivu::geom::quarterPI, 1.0f);
}

/// 1 for a chevron that points along the line, either way; below 0 beyond a quarter turn.
float alignment(const nivu::Path& line, float arrowDirection) {
    const nivu::Point &from = line.elementAt(0), &to = line.lastElement();
    // The direction of an arrow is a negated one.
    const float deviation = std::min(std::abs(-directionAngle(from, to) - arrowDirection),
                                     std::abs(-directionAngle(to, from) - arrowDirection));
    return 1 - deviation / nivu::geom::halfPI;
}

bool isNearMiddle(const nivu::Rect& box, const nivu::Path& line) {
    return pointDistance(box.center(), line.boundingRect().center()) <= 0.25f * line.length();
}

/// Without the points that repeat and tremble where the pen lingers.
std::vector<nivu::Point> pointsUnderWay(const nivu::Path& stroke) {
    const float leastStep = stroke.length() / 32;
    std::vector<nivu::Point> points;
    for (const nivu::Point& point : stroke.points()) {
        if (points.empty() || pointDistance(points.back(), point) > leastStep)
            points.push_back(point);
    }
    return points;
}

bool halvesCross(const nivu::Path& stroke) {
    const std::vector<nivu::Point> points = pointsUnderWay(stroke);
    if (points.size() <= 4)
        return false;
    const auto middle = points.begin() + std::ssize(points) / 2;
    const nivu::Path first(std::vector(points.begin(), middle));
    const nivu::Path second(std::vector(middle + 1, points.end()));
    return !first.intersections(second).isEmpty();
}

}  // namespace

void computeApplyRelativeLengthScore(const MarkScene& scene) {
    if (!scene.isOneStroke || !hasSizeOfTick(scene))
        return;
    const std::vector<Crossed> open = crossedPaths(scene.openPaths, scene.stroke, Times::Once);
    const std::vector<Crossed> circles = crossedPaths(scene.circlePaths, scene.stroke, Times::Once);
    if (open.size() + circles.size() != 1)
        return;
    const Crossed& crossed = open.empty() ? circles.front() : open.front();
    const float onTick = placeOnTick(scene.stroke, crossed.place);
    if (isLineOfFigure(scene, crossed, onTick) || (circles.empty() && capsEnd(scene, crossed)))
        return;
    const float position = open.empty()
                               ? 4 * onTick * onTick
                               : (1.6f * onTick + 0.2f) * (1.2f * placeOnPath(crossed) + 0.4f);
    const float score = finiteScore(position * steepness(scene, crossed.path));
    if (score == 0)
        return;
    const float largest = 4 * scene.params.value(GeometryKeys::LengthMarkSize);
    scene.assign(&EditFeatures::lengthRating,
                 "Length = ", score * sizeAttenuation(scene.markSize(), largest), {crossed.path});
}

void computeApplyRelativeParallelScore(const MarkScene& scene) {
    if (!scene.isOneStroke)
        return;
    const std::vector<Crossed> all =
        crossedPaths(scene.openPaths, scene.stroke, Times::AtLeastOnce);
    if (all.size() != 1)
        return;
    const Crossed& crossed = all.front();
    const nivu::Path line = fastPolyline(crossed.path);
    if (line.elementCount() != 2 || !isNearMiddle(scene.strokeBox, line) ||
        isHeadAt(scene.stroke, line.elementAt(0)) || isHeadAt(scene.stroke, line.lastElement()))
        return;
    const float shortness =
        EditOracle::rate(-scene.stroke.length() / crossed.path.length(), -1, 0.05f);
    const float score = finiteScore(alignment(line, scene.wet.arrowDirection) *
                                    (1.4f * placeOnPath(crossed) + 0.3f) * shortness);
    if (score == 0 || halvesCross(scene.stroke))
        return;
    const float largest = 4 * scene.params.value(GeometryKeys::ParallelMarkSize);
    scene.assign(&EditFeatures::parallelRating,
                 "Parallel = ", score * sizeAttenuation(scene.markSize(), largest), {crossed.path});
}

}  // namespace kx
