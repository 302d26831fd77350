/*
 * Turns figures and marks into pen strokes: each method works out an ideal path, and trace() adds
 * the shake and the times. The clock and the random numbers run on from stroke to stroke, so the
 * order of the calls affects the result. Marks are laid out in a frame turned towards a second
 * place, which lets them follow a line of any direction.
 */
#include "support/sketch/sketchpen.h"

#include "core/path.h"
#include "sketch/items/planegeometry.h"

namespace support {
namespace {

using nivu::Point;

constexpr float pointGap = 3;
constexpr int64_t strokeGapMs = 60;

/// `forward` from a place towards another, and `aside` from that way.
Point offset(Point place, Point towards, float forward, float aside = 0) {
    return place + kx::fromTurnedFrame({forward, aside}, nivu::directionAngle(place, towards));
}

}  // namespace

// Needs at least one corner; a single one gives a stroke of one point.
PenStroke SketchPen::through(const std::vector<Point>& corners) {
    nivu::Path path;
    path.startAt(corners.front());
    for (size_t i = 1; i < corners.size(); ++i)
        path.addSampledLine(corners[i - 1], corners[i], pointGap);
    return trace(path.points());
}

PenStroke SketchPen::polygon(std::vector<Point> corners) {
    corners.push_back(corners.front());
    return through(corners);
}

PenStroke SketchPen::arc(const Ellipse& ellipse, float start, float sweep) {
    constexpr float radian = nivu::geom::PI / 180;
    nivu::Path path;
    path.addSampledArc({ellipse.x, ellipse.y}, ellipse.turned * radian, ellipse.radiusX,
                       ellipse.radiusY, start * radian, sweep * radian, pointGap);
    return trace(path.points());
}

PenStroke SketchPen::circle(Point center, float radius) {
    return arc({center.x(), center.y(), radius, radius});
}

PenStroke SketchPen::dot(Point place) {
    return trace({place - Point(1, 1), place, place + Point(1, 1)});
}

PenStroke SketchPen::tick(Point place, Point along, float length) {
    // A length of 30 runs from 3 ahead and 15 to one side to 3 behind and 15 to the other, so the
    // tick crosses its line at a slight slant.
    const float slant = length / 10;
    return through(
        {offset(place, along, slant, -length / 2), offset(place, along, -slant, length / 2)});
}

PenStroke SketchPen::chevron(Point place, Point along, float armLength) {
    // Each arm is the diagonal of a square with this side: for an arm of 24 the side is about 17,
    // and the tip lies half of that ahead of the place.
    const float side = armLength / std::sqrt(2.0F);
    return through({offset(place, along, -side / 2, -side), offset(place, along, side / 2),
                    offset(place, along, -side / 2, side)});
}

PenStroke SketchPen::corner(Point vertex, Point towards1, Point towards2, float size) {
    const Point first = offset(vertex, towards1, size), last = offset(vertex, towards2, size);
    // The middle point completes the parallelogram of the two arms, which is a square at a right
    // angle.
    return through({first, first + last - vertex, last});
}

PenStroke SketchPen::angleArc(Point vertex, Point towards1, Point towards2, float radius) {
    const float start = nivu::directionAngle(vertex, towards1);
    // Normalised so that the arc takes the short way between the arms, whichever is named first.
    const float sweep = nivu::normalizedAngle(nivu::directionAngle(vertex, towards2) - start);
    return arc({vertex.x(), vertex.y(), radius, radius}, kx::toDegrees(start),
               kx::toDegrees(sweep));
}

PenStroke SketchPen::loop(Point center, float radius) {
    // Five degrees more than a full turn, so the end overlaps the start.
    return arc({center.x(), center.y(), radius, radius}, -100, -365);
}

PenStroke SketchPen::scribble(const nivu::Rect& box, int pointsPerPass) {
    constexpr int passes = 8;
    nivu::Path path;
    path.startAt(box.topLeft());
    for (int i = 1; i <= passes; ++i) {
        // Odd passes end on the right and even ones on the left, each an eighth of the height
        // further down.
        const Point turn(i % 2 == 0 ? box.getLeft() : box.getRight(),
                         box.getTop() + box.getHeight() * static_cast<float>(i) / passes);
        path.addSampledLine(path.lastElement(), turn, pointsPerPass + 1);
    }
    return trace(path.points());
}

PenStroke SketchPen::trace(const std::vector<Point>& points) {
    PenStroke stroke;
    for (const Point& point : points) {
        stroke.push_back({point.x() + stray(), point.y() + stray(), time});
        time += pointMs;
    }
    // The pause follows each stroke, so the next one starts later even without wait().
    time += strokeGapMs;
    return stroke;
}

float SketchPen::stray() {
    // Maps the generator's range to about -shake to +shake. Each point draws twice, first for x
    // and then for y.
    return (2 * static_cast<float>(random()) / static_cast<float>(random.max()) - 1) * shake;
}

}  // namespace support
