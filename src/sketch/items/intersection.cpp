/*
 * Stores the lines, circles and ellipses on which a point may lie, finds where they cross, and
 * filters points by half-planes. The create functions bring lines into one normal form and keep
 * radii at 1 or more, which the crossing formulas build on. `intersected` picks a routine by the
 * two types, and `computeIntersections` keeps the points that every pair confirms. Pairs of an
 * ellipse with a circle or another ellipse cross sampled outlines; the other pairs use formulas in
 * double precision, through `Exact` and `Frame`, and round at the end.
 */
#include "sketch/items/intersection.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/portable.h"
#include "ink/shapedata.h"
#include "sketch/items/item.h"
#include "sketch/items/planegeometry.h"

namespace kx {

using nivu::normalizedAngle;
using nivu::Point;
using nivu::geom::halfPI;
using nivu::geom::PI;
using nivu::geom::twoPI;
using Points = Intersection::Points;

namespace {

constexpr float leastRadius = 1;
constexpr float ellipsesSamplingStep = 2;
/// Two crossings nearer than this part of the radius nearly touch.
constexpr double touchingChord = 1.0 / 500;

/// A point in double precision: in floats, crossings miss their loci by more than the precision.
struct Exact {
    Exact(double x, double y) : x(x), y(y) {}
    explicit Exact(const Point& point) : x(point.x()), y(point.y()) {}

    Exact operator+(const Exact& other) const { return {x + other.x, y + other.y}; }
    Exact operator-(const Exact& other) const { return {x - other.x, y - other.y}; }
    Point rounded() const { return Point(static_cast<float>(x), static_cast<float>(y)); }

    double x;
    double y;
};

/// A frame that is turned about the origin.
class Frame {
public:
    // As a float, a quarter turn is slightly off, and its cosine in double precision is about
    // -4e-8. Forcing 0 keeps vertical lines from leaning.
    explicit Frame(float angle)
        : cosine(angle == halfPI ? 0 : std::cos(double{angle})), sine(std::sin(double{angle})) {}
    /// Whose x axis points along a vector that has a length.
    explicit Frame(const Exact& axis)
        : cosine(axis.x / std::hypot(axis.x, axis.y)), sine(axis.y / std::hypot(axis.x, axis.y)) {}

    // Turns by minus the angle, so that all points of a line at that angle get the same y. At a
    // quarter turn, (3, 4) reads as (4, -3), so the vertical line x = 3 has the offset -3.
    Exact into(const Exact& p) const {
        return {p.x * cosine + p.y * sine, p.y * cosine - p.x * sine};
    }
    Exact outOf(const Exact& p) const {
        return {p.x * cosine - p.y * sine, p.y * cosine + p.x * sine};
    }

private:
    double cosine;
    double sine;
};

/// Half the chord that lies at a distance from a circle's centre.
double halfChord(double radius, double distance) {
    // This product loses less to rounding than a difference of squares when the distance is close
    // to the radius. Radius 5 at distance 3 gives sqrt(2 * 8) = 4. A distance beyond the radius
    // would give NaN.
    return std::sqrt((radius - distance) * (radius + distance));
}

void assertThat(bool holds, int line) {
    if (!holds)
        nivu::reportAssertion("src/im/sketch/intersection", line);
}

Intersection meanLine(const Intersection& a, Intersection b) {
    // Two steep lines may be stored as running opposite ways.
    if (std::abs(a.angle - b.angle) > halfPI) {
        // Half a turn more and a negated offset describe the same line. For 89 and -89 degrees, b
        // becomes 91 and the mean 90, where the stored values would average to a horizontal line.
        b.angle += a.angle > b.angle ? PI : -PI;
        b.offset = -b.offset;
    }
    return Intersection::createLine((a.angle + b.angle) * 0.5f, (a.offset + b.offset) * 0.5f);
}

/// The known points that are also among the crossings, each once, in the crossings' order.
Points confirmed(Points known, const Points& crossings) {
    Points kept;
    for (const Point& crossing : crossings) {
        Points others;
        for (const Point& point : known)
            (isSamePoint(point, crossing) ? kept : others).append(point);
        // A matched point leaves the known ones, so a later crossing cannot add it twice. It keeps
        // its own coordinates, not those of the crossing.
        known = std::move(others);
    }
    return kept;
}

}  // namespace

Intersection Intersection::createLine(float angle, float offset) {
    Intersection line;
    line.type = Line;
    line.angle = lineAngle(angle);
    // When `lineAngle` has reversed the direction, the frame's y axis is reversed too, and the
    // offset must change sign: 180 degrees with offset 2 is stored as 0 degrees with offset -2.
    const bool keepsDirection = std::abs(normalizedAngle(angle - line.angle)) < halfPI;
    line.offset = keepsDirection ? offset : -offset;
    return line;
}

Intersection Intersection::createLineThrough(const Point& point, float angle) {
    // The angle is snapped before the offset is measured, so the line still passes through the
    // point. The other order would shift steep lines that lie far from the origin.
    const float stored = lineAngle(normalizedAngle(angle));
    return createLine(stored, Frame(stored).into(Exact(point)).rounded().y());
}

Intersection Intersection::createLine(const Point& p1, const Point& p2) {
    return createLineThrough(p1, nivu::isFinite(p2) ? directionAngle(p1, p2) : NAN);
}

Intersection Intersection::createCircle(float centerX, float centerY, float radius) {
    // The ellipse radii are filled in too, because `computeSamples` reads them for circles as
    // well.
    Intersection circle = createEllipse(centerX, centerY, radius, radius, 0);
    circle.type = Circle;
    circle.radius = circle.axisRadius;
    return circle;
}

Intersection Intersection::createEllipse(float centerX, float centerY, float crossRadius,
                                         float axisRadius, float axisAngle) {
    Intersection ellipse;
    ellipse.type = Ellipse;
    ellipse.centerX = centerX;
    ellipse.centerY = centerY;
    // With the radius as first argument, `std::max` passes a NaN on, and `isFinite` can still find
    // it. Swapped arguments would turn it into 1.
    ellipse.crossRadius = std::max(crossRadius, leastRadius);
    ellipse.axisRadius = std::max(axisRadius, leastRadius);
    ellipse.axisAngle = normalizedAngle(axisAngle);
    return ellipse;
}

Intersection Intersection::createMeanIntersection(const Intersection& a, const Intersection& b) {
    if (a.type != b.type)
        return a;
    if (a.type == Line)
        return meanLine(a, b);
    Intersection mean = a;
    for (const auto field :
         {&Intersection::radius, &Intersection::centerX, &Intersection::centerY,
          &Intersection::crossRadius, &Intersection::axisRadius, &Intersection::axisAngle})
        mean.*field = (a.*field + b.*field) * 0.5f;
    return mean;
}

bool Intersection::operator==(const Intersection& other) const {
    const float precision = Item::LengthPrecision;
    const auto sameLength = [precision](float a, float b) { return std::abs(a - b) < precision; };
    const auto sameAngle = [](float a, float b) { return std::abs(a - b) < Item::SlopePrecision; };
    return type == other.type && sameAngle(angle, other.angle) &&
           sameLength(offset, other.offset) && sameLength(centerX, other.centerX) &&
           sameLength(centerY, other.centerY) && sameLength(radius, other.radius) &&
           sameLength(crossRadius, other.crossRadius) && sameLength(axisRadius, other.axisRadius) &&
           sameAngle(axisAngle, other.axisAngle);
}

bool Intersection::isFinite() const {
    const float fields[] = {angle,   offset,      radius,     centerX,
                            centerY, crossRadius, axisRadius, axisAngle};
    return std::ranges::all_of(fields, [](float field) { return std::isfinite(field); });
}

Point Intersection::findClosestPoint(const Point& point) const {
    if (type == Line) {
        const Frame frame(angle);
        return frame.outOf({frame.into(Exact(point)).x, offset}).rounded();
    }
    if (type != Circle)
        return Point();
    const Exact middle(center());
    // At the centre there is no direction to normalise, and the division by zero would give NaN,
    // so the point at angle 0 is taken.
    const Frame radial = point == center() ? Frame(0.0f) : Frame(Exact(point) - middle);
    return (middle + radial.outOf({radius, 0})).rounded();
}

Intersection Intersection::translated(float distance, float direction) const {
    // Only the part of the shift across the line counts: a horizontal line moved by 10 at 90
    // degrees gains 10 in offset, at 0 degrees nothing.
    if (type == Line)
        return createLine(
            angle, offset + static_cast<float>(distance * std::sin(double{direction - angle})));
    Intersection moved = *this;
    if (type == Circle || type == Ellipse) {
        const Point to = (Exact(center()) + Frame(direction).outOf({distance, 0})).rounded();
        moved.centerX = to.x();
        moved.centerY = to.y();
    }
    return moved;
}

nivu::Path Intersection::computeSamples(float step) const {
    assertThat(type != Line, 152);
    nivu::Path outline;
    outline.addSampledArc(center(), axisAngle, axisRadius, crossRadius, 0, twoPI, step);
    return outline;
}

Points Intersection::intersected(const Intersection& other) const {
    using Crossing = Points (*)(const Intersection&, const Intersection&);
    // Rows and columns follow the values Line = 0, Circle = 1 and Ellipse = 2 of `Type`, so both
    // must change together.
    static constexpr Crossing byTypes[3][3] = {
        {computeLinesIntersections, computeLineCircleIntersections,
         computeLineEllipseIntersections},
        {computeCircleLineIntersections, computeCirclesIntersections,
         computeCircleEllipseIntersections},
        {computeEllipseLineIntersections, computeEllipseCircleIntersections,
         computeEllipsesIntersections}};
    // None (-1) and Polyline (3) lie outside the table and must be refused before the lookup.
    const auto canCross = [](const Intersection& locus) {
        return locus.type >= Line && locus.type <= Ellipse && locus.isFinite();
    };
    return canCross(*this) && canCross(other) ? byTypes[type][other.type](*this, other) : Points();
}

Points Intersection::computeIntersections(const nivu::List<Intersection>& loci) {
    if (loci.size() < 2)
        return Points();
    // Later pairs can only remove points from this set. Three loci are compared as (1, 0), (2, 0),
    // (2, 1). A repeated line or circle empties the result, because coinciding loci report no
    // crossings.
    Points common = loci[1].intersected(loci[0]);
    for (int i = 2; i < loci.size(); ++i)
        for (int j = 0; j < i && !common.isEmpty(); ++j)
            common = confirmed(std::move(common), loci[i].intersected(loci[j]));
    return common;
}

Points Intersection::computeLinesIntersections(const Intersection& a, const Intersection& b) {
    if (std::abs(a.angle - b.angle) < Item::SlopePrecision)
        return Points();
    // Walk along a from its foot until the offset of b is reached.
    const Frame frameA(a.angle), frameB(b.angle);
    // Both values are y coordinates in the frame of b. For the lines y = 2 and x = 3, the offset
    // of b is -3, the foot lies at 0 and each step adds -1, so (-3 - 0) / -1 = 3 steps lead to (3,
    // 2).
    const double offsetAtFoot = frameB.into(frameA.outOf({0, a.offset})).y;
    const double offsetPerStep = frameB.into(frameA.outOf({1, 0})).y;
    if (offsetPerStep == 0)
        return {nowhere};
    return {frameA.outOf({(b.offset - offsetAtFoot) / offsetPerStep, a.offset}).rounded()};
}

Points Intersection::computeLineCircleIntersections(const Intersection& line,
                                                    const Intersection& circle) {
    const Frame frame(line.angle);
    const Exact middle = frame.into(Exact(circle.center()));
    const auto onLine = [&](double along) {
        return frame.outOf({middle.x + along, line.offset}).rounded();
    };
    const double distance = std::abs(line.offset - middle.y);
    // The negated comparison also catches NaN. A line that just touches ends here as well, so a
    // single result does not prove that the point lies on the circle.
    if (!(distance < circle.radius))
        return Item::LengthPrecision == 0 ? Points() : Points{onLine(0)};

    // Radius 5 about the origin and the line y = 3 give a half chord of 4, hence (4, 3) and (-4,
    // 3). For radius 100, chords shorter than 0.2 also get their middle.
    const double half = halfChord(circle.radius, distance);
    Points crossings{onLine(half), onLine(-half)};
    if (2 * half < circle.radius * touchingChord)
        crossings.append(onLine(0));
    return crossings;
}

Points Intersection::computeCircleLineIntersections(const Intersection& circle,
                                                    const Intersection& line) {
    return computeLineCircleIntersections(line, circle);
}

Points Intersection::computeLineEllipseIntersections(const Intersection& line,
                                                     const Intersection& ellipse) {
    // Squeezed along its axis, the ellipse is a circle about the origin.
    const Frame axes(ellipse.axisAngle), lineFrame(line.angle);
    const Exact middle(ellipse.center());
    // A cross radius of 2 and an axis radius of 4 give 0.5, which brings the end of the axis from
    // 4 to 2. The least radius keeps the divisor above zero.
    const double squeeze = double{ellipse.crossRadius} / ellipse.axisRadius;
    const auto squeezed = [&](const Exact& vector) {
        const Exact turned = axes.into(vector);
        return Exact(turned.x * squeeze, turned.y);
    };
    // Squeezing changes the direction and length of the line's unit vector, so the frame is built
    // anew from the result. `across` is then the signed distance of the squeezed line from the
    // centre.
    const Frame squeezedLine(squeezed(lineFrame.outOf({1, 0})));
    const double across = squeezedLine.into(squeezed(lineFrame.outOf({0, line.offset}) - middle)).y;
    if (!(std::abs(across) < ellipse.crossRadius))
        return Points();

    const auto onLine = [&](double along) {
        const Exact onCircle = squeezedLine.outOf({along, across});
        return (middle + axes.outOf({onCircle.x / squeeze, onCircle.y})).rounded();
    };
    const double half = halfChord(ellipse.crossRadius, across);
    return {onLine(half), onLine(-half)};
}

Points Intersection::computeEllipseLineIntersections(const Intersection& ellipse,
                                                     const Intersection& line) {
    return computeLineEllipseIntersections(line, ellipse);
}

Points Intersection::computeCirclesIntersections(const Intersection& a, const Intersection& b) {
    assertThat(a.type == Circle, 445);
    assertThat(b.type == Circle, 446);
    // Equal centres leave no direction for the frame. The exact comparison matters at a precision
    // of 0, where no difference is small enough for `isSamePoint`.
    if (a.center() == b.center() || isSamePoint(a.center(), b.center()))
        return Points();

    const Exact origin(a.center());
    const Exact way = Exact(b.center()) - origin;
    const Frame frame(way);
    const double distance = std::hypot(way.x, way.y), r1 = a.radius, r2 = b.radius;
    // How far the chord through both crossings lies from the centre of a. Radii of 5 with centres
    // 6 apart give (25 + 36 - 25) / 12 = 3, and a squared half chord of 25 - 9 = 16, so the
    // crossings are 4 to either side.
    const double along = (r1 * r1 + distance * distance - r2 * r2) / (2 * distance);
    const double squaredHalf = r1 * r1 - along * along;
    const auto onChord = [&](double across) {
        return (origin + frame.outOf({along, across})).rounded();
    };
    // Comes before the sign check because circles that barely miss each other give a slightly
    // negative value, and still count as touching in one point.
    if (std::abs(squaredHalf) < Item::LengthPrecision)
        return {onChord(0)};
    if (!(squaredHalf > 0))
        return Points();
    return {onChord(std::sqrt(squaredHalf)), onChord(-std::sqrt(squaredHalf))};
}

Points Intersection::computeCircleEllipseIntersections(const Intersection& circle,
                                                       const Intersection& ellipse) {
    assertThat(circle.type == Circle, 488);
    assertThat(ellipse.type == Ellipse, 489);
    return computeSamplesIntersections(circle, ellipse, nivu::PrimitiveData::DefaultSamplingStep);
}

Points Intersection::computeEllipseCircleIntersections(const Intersection& ellipse,
                                                       const Intersection& circle) {
    return computeCircleEllipseIntersections(circle, ellipse);
}

Points Intersection::computeEllipsesIntersections(const Intersection& a, const Intersection& b) {
    assertThat(a.type == Ellipse, 504);
    assertThat(b.type == Ellipse, 505);
    // Equal ellipses share their whole outline, so there are no separate crossings to find.
    if (a.crossRadius == b.crossRadius && a.axisRadius == b.axisRadius &&
        a.axisAngle == b.axisAngle && a.center() == b.center())
        return Points();
    return computeSamplesIntersections(a, b, ellipsesSamplingStep);
}

Points Intersection::computeSamplesIntersections(const Intersection& a, const Intersection& b,
                                                 float step) {
    const nivu::Path outlineA = a.computeSamples(step);
    const nivu::Path outlineB = b.computeSamples(step);
    if (!outlineA.boundingRect().intersects(outlineB.boundingRect()))
        return Points();
    return outlineA.intersections(outlineB);
}

bool HalfPlane::isFinite() const {
    return std::isfinite(angle) && std::isfinite(offset);
}

bool HalfPlane::contains(const Point& point) const {
    const double depth = Frame(angle).into(Exact(point)).x - offset;
    // The first test keeps the boundary inside even at a precision of 0. For x >= 3 and a
    // precision of 0.02, x = 2.99 is contained and x = 2.9 is not.
    return depth >= 0 || -depth < Item::LengthPrecision;
}

bool HalfPlane::haveCommonPointsWith(const HalfPlane& other) const {
    constexpr float roundingOfAngles = 1e-5f;
    // Only half-planes with opposite normals can be apart, and then one boundary point decides.
    // For x >= 3 and x <= 5, the latter with angle PI and offset -5, the point (3, 0) has a depth
    // of 2 in the other, so they overlap.
    const bool faceEachOther = std::abs(std::abs(angle - other.angle) - PI) < roundingOfAngles;
    return !faceEachOther || other.contains(Frame(angle).outOf({offset, 0}).rounded());
}

Intersection HalfPlane::createIntersection() const {
    // The boundary runs a quarter turn ahead of the normal: x >= 3 gives the vertical line with
    // offset -3.
    return Intersection::createLine(normalizedAngle(angle + halfPI), -offset);
}

Points HalfPlane::filterPoints(const Points& points, const nivu::List<HalfPlane>& halfPlanes) {
    Points kept;
    for (const Point& point : points) {
        if (std::ranges::all_of(halfPlanes,
                                [&](const HalfPlane& side) { return side.contains(point); }))
            kept.append(point);
    }
    return kept;
}

float lineAngle(float direction) {
    if (!std::isfinite(direction))
        return direction;  // for whoever is handed the line to refuse
    // Tested before folding, so that both sides of the vertical agree: 89.9 and -89.9 degrees both
    // become 90 instead of staying almost half a turn apart.
    const bool isVertical = std::abs(std::abs(direction) - halfPI) < Item::SlopePrecision;
    return isVertical ? halfPI : nivu::foldHalfTurn(direction);
}

InkDebug operator<<(InkDebug debug, const Intersection::Type& type) {
    static constexpr const char* names[] = {"None", "Line", "Circle", "Ellipse", "Polyline"};
    // Keeps the index inside the table, which starts at None = -1; unknown values print as None.
    const bool hasName = type >= Intersection::None && type <= Intersection::Polyline;
    return debug << names[hasName ? type + 1 : 0] << " inter";
}

InkDebug operator<<(InkDebug debug, const Intersection& locus) {
    debug << locus.type;
    if (locus.type == Intersection::Line)
        debug << nivu::String::sprintf(" (s=%3.2f o=%3.1f)", toDegrees(locus.angle), locus.offset);
    else if (locus.type == Intersection::Circle)
        debug << nivu::String::sprintf(" (c=(%3.1f, %3.1f) r=%3.1f)", locus.centerX, locus.centerY,
                                       locus.radius);
    return debug;
}

}  // namespace kx
