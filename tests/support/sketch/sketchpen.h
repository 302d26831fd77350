#pragma once

#include <random>

#include "core/rect.h"
#include "support/pen.h"

namespace support {

/// Draws figures, and the marks that change them, as a person does. The same calls always give the
/// same strokes. Angles are in degrees and grow from x to y.
class SketchPen {
public:
    using Point = nivu::Point;

    /// Points stray by up to `shake` each way. The pen goes on by 3 pixels in `pointMs`.
    explicit SketchPen(float shake = 0.3F, uint32_t seed = 1, int64_t pointMs = 4)
        : shake(shake), pointMs(pointMs), random(seed) {}

    /// Time between the last stroke and the next. A mark that follows a shape within the freeze
    /// time-out, or within a second if that is less, is taken for more of the drawing.
    void wait(int64_t milliseconds) { time += milliseconds; }

    PenStroke through(const std::vector<Point>& corners);
    PenStroke polygon(std::vector<Point> corners);
    PenStroke arc(const Ellipse& ellipse, float start = 0, float sweep = 360);
    PenStroke circle(Point center, float radius);
    PenStroke dot(Point place);

    // A mark on a line or a circle lies at a place on it; it runs from there towards `along`.
    PenStroke tick(Point place, Point along, float length = 30);
    PenStroke chevron(Point place, Point along, float armLength = 24);
    // The arms of an angle lead from the vertex towards the two places.
    PenStroke corner(Point vertex, Point towards1, Point towards2, float size = 28);
    PenStroke angleArc(Point vertex, Point towards1, Point towards2, float radius = 35);
    PenStroke loop(Point center, float radius = 25);
    /// Quick passes to the left and right over the box. They erase what has about half of its own
    /// box in there.
    PenStroke scribble(const nivu::Rect& box, int pointsPerPass = 7);

private:
    /// Just these points, and the time that they take.
    PenStroke trace(const std::vector<Point>& points);
    float stray();

    float shake;
    int64_t pointMs;
    std::minstd_rand random;
    int64_t time = 0;
};

}  // namespace support
