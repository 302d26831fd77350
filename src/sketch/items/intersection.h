#pragma once

#include "core/list.h"
#include "core/path.h"
#include "core/plane.h"
#include "ink/inkdebug.h"

namespace kx {

/// A locus: the line, circle or ellipse on which a constraint wants a point to lie.
///
/// Loci are compared and crossed within `Item::SlopePrecision` and `Item::LengthPrecision`.
/// Fields that a type does not use are 0.
class Intersection {
public:
    enum Type : int { None = -1, Line, Circle, Ellipse, Polyline };
    using Points = nivu::List<nivu::Point>;

    /// The points whose y is `offset` in the frame turned by `angle`. A direction within the slope
    /// precision of the vertical becomes vertical, about the origin.
    static Intersection createLine(float angle, float offset);
    /// The line through a point: a nearly vertical one becomes vertical about that point.
    static Intersection createLineThrough(const nivu::Point& point, float angle);
    static Intersection createLine(const nivu::Point& p1, const nivu::Point& p2);
    /// Radii below 1 become 1.
    static Intersection createCircle(float centerX, float centerY, float radius);
    static Intersection createEllipse(float centerX, float centerY, float crossRadius,
                                      float axisRadius, float axisAngle);
    /// Halfway between two loci of one type; else the first.
    static Intersection createMeanIntersection(const Intersection& a, const Intersection& b);

    bool operator==(const Intersection& other) const;
    bool isFinite() const;
    nivu::Point center() const { return nivu::Point(centerX, centerY); }
    /// On a line or a circle; (0, 0) for other types.
    nivu::Point findClosestPoint(const nivu::Point& point) const;
    Intersection translated(float distance, float direction) const;
    /// The outline of a circle or an ellipse.
    nivu::Path computeSamples(float step) const;

    /// The points that both have in common; none when one is no line, circle or ellipse.
    Points intersected(const Intersection& other) const;
    /// The crossings of the first two loci that are crossings of every other pair too.
    static Points computeIntersections(const nivu::List<Intersection>& loci);

    /// None for parallels, also when they coincide.
    static Points computeLinesIntersections(const Intersection& a, const Intersection& b);
    /// A line that misses the circle gives its point nearest to it; one that nearly touches it
    /// gives the middle of its two crossings as a third.
    static Points computeLineCircleIntersections(const Intersection& line,
                                                 const Intersection& circle);
    static Points computeCircleLineIntersections(const Intersection& circle,
                                                 const Intersection& line);
    /// None for a line that only touches.
    static Points computeLineEllipseIntersections(const Intersection& line,
                                                  const Intersection& ellipse);
    static Points computeEllipseLineIntersections(const Intersection& ellipse,
                                                  const Intersection& line);
    static Points computeCirclesIntersections(const Intersection& a, const Intersection& b);
    // These cross sampled outlines, and may be further off than the length precision.
    static Points computeCircleEllipseIntersections(const Intersection& circle,
                                                    const Intersection& ellipse);
    static Points computeEllipseCircleIntersections(const Intersection& ellipse,
                                                    const Intersection& circle);
    static Points computeEllipsesIntersections(const Intersection& a, const Intersection& b);
    static Points computeSamplesIntersections(const Intersection& a, const Intersection& b,
                                              float step);

    Type type = None;
    float angle = 0;   ///< of a line, in (-halfPI, halfPI]
    float offset = 0;  ///< of a line: the y of its points in the frame turned by its angle
    float radius = 0;  ///< of a circle
    float centerX = 0;
    float centerY = 0;
    float crossRadius = 0;  ///< across the axis; a circle has its radius here too
    float axisRadius = 0;   ///< along the axis; a circle has its radius here too
    float axisAngle = 0;    ///< of an ellipse, in (-PI, PI]
};

/// One side of a line: the points whose x is at least `offset` in the frame turned by `angle`.
class HalfPlane {
public:
    HalfPlane() = default;
    HalfPlane(float angle, float offset) : angle(nivu::normalizedAngle(angle)), offset(offset) {}

    bool operator==(const HalfPlane& other) const = default;
    bool isFinite() const;
    /// Also what lies outside by less than the length precision.
    bool contains(const nivu::Point& point) const;
    bool haveCommonPointsWith(const HalfPlane& other) const;
    /// The boundary.
    Intersection createIntersection() const;
    /// The points that every half-plane contains, in their order.
    static nivu::List<nivu::Point> filterPoints(const nivu::List<nivu::Point>& points,
                                                const nivu::List<HalfPlane>& halfPlanes);

    float angle = 0;  ///< of the normal that points inwards, in (-PI, PI]
    float offset = 0;
};

/// The angle that a line locus of this direction has: in (-halfPI, halfPI], and exactly halfPI
/// within the slope precision of the vertical.
float lineAngle(float direction);

InkDebug operator<<(InkDebug debug, const Intersection::Type& type);
InkDebug operator<<(InkDebug debug, const Intersection& locus);

}  // namespace kx
