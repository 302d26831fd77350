#pragma once

#include <optional>
#include <vector>

#include "core/copyonwrite.h"
#include "core/list.h"
#include "core/rect.h"

// Polylines: the points of every stroke and shape, and their geometry.

namespace nivu {

struct PathData {
    std::vector<Point> points;
};

/// A polyline with shared copy-on-write points; closed when its last point repeats the first.
/// Angles are in radians, lengths in the unit of the points.
class Path {
public:
    Path() : data(emptyData()) {}
    explicit Path(std::vector<Point> points);

    // Points to add come by value: they may lie in this very path.

    /// Drops what is there and begins anew.
    void startAt(Point point);
    void startAt(float x, float y) { startAt(Point(x, y)); }
    void lineTo(Point point);
    void lineTo(float x, float y) { lineTo(Point(x, y)); }
    void close();
    void clear();
    void reserve(int elementCount);
    void detach() { detachPayload(data); }

    bool isEmpty() const { return data->points.empty(); }
    int elementCount() const { return static_cast<int>(data->points.size()); }
    /// The index must lie within the path.
    const Point& elementAt(int index) const { return data->points[static_cast<size_t>(index)]; }
    const Point& lastElement() const { return data->points.back(); }
    const std::vector<Point>& points() const { return data->points; }

    bool isClosed() const;
    float length() const;
    float closingLength() const;
    Rect boundingRect() const;
    /// Whether segments of the path lie on all four sides of the point.
    bool surrounds(const Point& point) const;
    /// Whether a point of the path lies in the rectangle.
    bool intersects(const Rect& rect) const;
    /// Between points, not segments; the largest float when either path is empty.
    float minDistance(const Path& other) const;
    List<Point> intersections(const Path& other) const;

    void addArrowHead(Point tip, Point directionPoint);
    /// Adds `count` evenly spaced points from a to b: at least 2, at most 100,000, as for arcs.
    void addSampledLine(Point a, Point b, int count);
    void addSampledLine(Point a, Point b, float step);
    /// Adds `count` + 1 points of an elliptic arc.
    void addSampledArc(Point center, float orientation, float radius1, float radius2,
                       float startAngle, float sweepAngle, int count);
    void addSampledArc(Point center, float orientation, float radius1, float radius2,
                       float startAngle, float sweepAngle, float step);
    /// Both end segments lengthened by half of length · factor.
    Path stretch(float factor) const;
    /// The pieces inside the rectangle, each with the first point after it.
    List<Path> clipped(const Rect& rect) const;
    Path convexHull() const;

    // Simplification of open strokes. The scale, a length of the caller's unit, is above 0.

    /// What removing c would cost, whose neighbours are a and b.
    static float getOptimalPointRemovalCost(Point a, Point b, Point c);
    /// The indexes of the points that remain: `count` of them, or with -1 those whose removal
    /// costs more than threshold · scale.
    List<int> getOptimalOpenStrokePivots(float scale, int count, float threshold) const;
    Path getFastPolylineOptimal(float scale, float threshold) const;
    /// Up to `passes` simplifications, the threshold growing by `factor` each time.
    Path getCoarsePolyline(float scale, float threshold, float factor, int passes) const;

    std::uint64_t hashCode() const;
    bool sharesDataWith(const Path& other) const { return data == other.data; }
    friend bool operator==(const Path& a, const Path& b) {
        return a.data == b.data || a.data->points == b.data->points;
    }

    static const SharedPtr<PathData>& emptyData() { return emptyPayload<PathData>(); }

private:
    SharedPtr<PathData> data;
};

template <class T>
struct PathHash {
    std::uint64_t operator()(const T& path) const { return path.hashCode(); }
};

/// Where two segments cross, if they do. The start of a segment belongs to it and its end doesn't,
/// so that a crossing in a common vertex of a polyline counts once.
std::optional<Point> segmentCrossing(const Point& from1, const Point& to1, const Point& from2,
                                     const Point& to2);

/// Appends an arrow head with its tip, always linked to the tip first.
void drawLineArrow(Path& path, Point tip, Point directionPoint);

}  // namespace nivu
