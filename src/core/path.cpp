#include "core/path.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>
#include <optional>
#include <utility>

#include "core/plane.h"

namespace nivu {

namespace {

constexpr int maxSamples = 100000;

/// How many pieces of one step a length has; at least `least`, also for a senseless step.
int pieceCount(float length, float step, int least) {
    if (!std::isfinite(length) || !std::isfinite(step) || step <= 0)
        return least;
    return std::clamp(toInt(length / step + 0.5f), least, maxSamples);
}

/// Continues the path at the point, which is not repeated when the path ends there.
void linkTo(Path& path, const Point& point) {
    if (path.isEmpty() || path.lastElement() != point)
        path.lineTo(point);
}

void addArrowSides(Path& path, const Point& tip, const Point& directionPoint) {
    constexpr float sizeRatio = 0.1f;
    constexpr float cosine = 0.8660254f;  // of 30 degrees
    constexpr float sine = 0.5f;
    const Point way = directionPoint - tip;
    const Point d(way.x() * sizeRatio, way.y() * sizeRatio);
    path.lineTo(tip + Point(d.x() * cosine - d.y() * sine, d.y() * cosine + d.x() * sine));
    path.lineTo(tip + Point(d.x() * cosine + d.y() * sine, d.y() * cosine - d.x() * sine));
    path.lineTo(tip);
}

bool isBetween(float value, float a, float b) {
    return std::min(a, b) <= value && value <= std::max(a, b);
}

struct Segment {
    Point from;
    Point to;
};

/// Whether a coordinate lies on a segment's extent on one axis. The start belongs to it and the
/// end doesn't, so that a crossing in a common vertex counts once. No extent sets no limit.
bool isWithin(double value, double start, double end) {
    if (start == end)
        return true;
    return start < end ? start <= value && value < end : end < value && value <= start;
}

/// Whether the end point of a path touches a segment, whose coordinates must grow along it.
bool endTouches(const Point& end, const Segment& segment) {
    const Point& from = segment.from;
    const Point& to = segment.to;
    if ((end.x() - from.x()) * (to.y() - from.y()) != (end.y() - from.y()) * (to.x() - from.x()))
        return false;
    if (from.x() == to.x())
        return from.y() <= end.y() && end.y() < to.y();
    return from.x() <= end.x() && end.x() < to.x();
}

void widenTo(const Point& point, Point& low, Point& high) {
    low = Point(std::min(low.x(), point.x()), std::min(low.y(), point.y()));
    high = Point(std::max(high.x(), point.x()), std::max(high.y(), point.y()));
}

/// The segments between two points of a path, with the box around them.
struct Run {
    bool isApartFrom(const Run& other) const {
        return high.x() < other.low.x() || other.high.x() < low.x() || high.y() < other.low.y() ||
               other.high.y() < low.y();
    }

    int first;
    int last;
    Point low;
    Point high;
};

std::vector<Run> runsOf(const Path& path) {
    constexpr int segmentsPerRun = 16;
    std::vector<Run> runs;
    for (int first = 0; first + 1 < path.elementCount(); first += segmentsPerRun) {
        Run run{first, std::min(first + segmentsPerRun, path.elementCount() - 1),
                path.elementAt(first), path.elementAt(first)};
        for (int i = first + 1; i <= run.last; ++i)
            widenTo(path.elementAt(i), run.low, run.high);
        runs.push_back(run);
    }
    return runs;
}

/// `end` moved away from its neighbour; it stays where they coincide.
Point movedAway(const Point& end, const Point& neighbour, float distance) {
    const Point way = neighbour - end;
    const float norm = way.norm();
    if (norm == 0)
        return end;
    return end - Point(way.x() * distance / norm, way.y() * distance / norm);
}

/// Above 0 for a turn from the x axis towards the y axis. Exact for coordinates of like size.
double turn(const Point& a, const Point& b, const Point& c) {
    const double ax = a.x(), ay = a.y();
    return (b.x() - ax) * (c.y() - ay) - (b.y() - ay) * (c.x() - ax);
}

/// Appends the hull's side from the first to the last of the sorted points, without the last.
template <class Iterator>
void addHullChain(std::vector<Point>& hull, Iterator begin, Iterator end) {
    const size_t start = hull.size();
    for (Iterator point = begin; point != end; ++point) {
        while (hull.size() >= start + 2 && turn(*(hull.end() - 2), hull.back(), *point) <= 0)
            hull.pop_back();
        hull.push_back(*point);
    }
    hull.pop_back();
}

}  // namespace

Path::Path(std::vector<Point> points) : Path() {
    if (!points.empty())
        data = std::make_shared<PathData>(PathData{std::move(points)});
}

void Path::startAt(Point point) {
    clear();
    lineTo(point);
}

void Path::lineTo(Point point) {
    detach();
    data->points.push_back(point);
}

void Path::close() {
    if (!isEmpty() && !isClosed())
        lineTo(elementAt(0));
}

void Path::clear() {
    if (isOnlyOwner(data))
        data->points.clear();
    else
        data = emptyData();
}

void Path::reserve(int elementCount) {
    detach();
    data->points.reserve(static_cast<size_t>(std::max(elementCount, 0)));
}

bool Path::isClosed() const {
    return !isEmpty() && elementAt(0) == lastElement();
}

float Path::length() const {
    float total = 0;
    for (size_t i = 1; i < points().size(); ++i) {
        const Point way = points()[i] - points()[i - 1];
        const double squared = way.x() * way.x() + way.y() * way.y();
        total = static_cast<float>(total + std::sqrt(squared));
    }
    return total;
}

float Path::closingLength() const {
    return isEmpty() ? 0 : (elementAt(0) - lastElement()).norm();
}

Rect Path::boundingRect() const {
    if (isEmpty())
        return Rect();
    Point low = elementAt(0);
    Point high = low;
    for (const Point& point : points())
        widenTo(point, low, high);
    return Rect(low.x(), low.y(), high.x() - low.x(), high.y() - low.y());
}

bool Path::surrounds(const Point& point) const {
    if (isEmpty())
        return false;
    bool below = false, above = false, left = false, right = false;
    Point from = elementAt(0);
    // A segment counts for one side only, the first that it can serve.
    for (int i = 1; i <= elementCount(); ++i) {
        const Point to = elementAt(i % elementCount());
        const bool spansX = isBetween(point.x(), from.x(), to.x());
        const bool spansY = isBetween(point.y(), from.y(), to.y());
        if (!below && spansX && point.y() <= std::min(from.y(), to.y()))
            below = true;
        else if (!above && spansX && point.y() >= std::max(from.y(), to.y()))
            above = true;
        else if (!left && spansY && point.x() >= std::max(from.x(), to.x()))
            left = true;
        else if (!right && spansY && point.x() <= std::min(from.x(), to.x()))
            right = true;
        if (below && above && left && right)
            return true;
        from = to;
    }
    return false;
}

bool Path::intersects(const Rect& rect) const {
    return std::any_of(points().begin(), points().end(),
                       [&rect](const Point& point) { return rect.contains(point); });
}

float Path::minDistance(const Path& other) const {
    float least = std::numeric_limits<float>::max();
    for (const Point& a : points())
        for (const Point& b : other.points())
            least = std::min(least, (a - b).norm());
    return least;
}

List<Point> Path::intersections(const Path& other) const {
    List<Point> found;
    const auto cross = [&](int i, int j) {
        const Segment a{elementAt(i - 1), elementAt(i)};
        const Segment b{other.elementAt(j - 1), other.elementAt(j)};
        if (const std::optional<Point> point = segmentCrossing(a.from, a.to, b.from, b.to))
            found.append(*point);
        else if (j == other.elementCount() - 1 && endTouches(b.to, a))
            found.append(b.to);
        else if (i == elementCount() - 1 && endTouches(a.to, b))
            found.append(a.to);
    };
    const std::vector<Run> otherRuns = runsOf(other);
    std::vector<Run> nearRuns;
    for (const Run& run : runsOf(*this)) {
        nearRuns.clear();
        std::copy_if(otherRuns.begin(), otherRuns.end(), std::back_inserter(nearRuns),
                     [&run](const Run& otherRun) { return !run.isApartFrom(otherRun); });
        for (int i = run.first + 1; i <= run.last; ++i)
            for (const Run& nearRun : nearRuns)
                for (int j = nearRun.first + 1; j <= nearRun.last; ++j)
                    cross(i, j);
    }
    return found;
}

void Path::addArrowHead(Point tip, Point directionPoint) {
    linkTo(*this, tip);
    addArrowSides(*this, tip, directionPoint);
}

void Path::addSampledLine(Point a, Point b, int count) {
    const int pieces = std::clamp(count, 2, maxSamples) - 1;
    const Point way = b - a;
    linkTo(*this, a);
    for (int i = 1; i < pieces; ++i) {
        const float part = static_cast<float>(i) / static_cast<float>(pieces);
        lineTo(a + Point(way.x() * part, way.y() * part));
    }
    lineTo(b);
}

void Path::addSampledLine(Point a, Point b, float step) {
    addSampledLine(a, b, pieceCount((b - a).norm(), step, 1) + 1);
}

void Path::addSampledArc(Point center, float orientation, float radius1, float radius2,
                         float startAngle, float sweepAngle, int count) {
    count = std::min(count, maxSamples);
    const double angleStep = double{sweepAngle} / std::max(count, 1);
    for (int i = 0; i <= count; ++i) {
        // Not summed step by step: the end would move each time that an arc is made from its path.
        const float angle = static_cast<float>(startAngle + angleStep * i);
        const float cosine = std::cos(angle);
        const float sine = std::sin(angle);
        const float a = radius2 * cosine;
        const float b = radius1 * sine;
        const float divisor = std::sqrt(a * a + b * b);
        const float radius = divisor == 0 ? 0 : radius1 * radius2 / divisor;
        linkTo(*this, center + Point(radius * cosine, radius * sine).rotated(-orientation));
    }
}

void Path::addSampledArc(Point center, float orientation, float radius1, float radius2,
                         float startAngle, float sweepAngle, float step) {
    Path measured;
    measured.addSampledArc(center, orientation, radius1, radius2, startAngle, sweepAngle, 64);
    addSampledArc(center, orientation, radius1, radius2, startAngle, sweepAngle,
                  pieceCount(measured.length(), step, 8));
}

Path Path::stretch(float factor) const {
    if (elementCount() < 2)
        return *this;
    const float distance = length() * factor * 0.5f;
    std::vector<Point> stretched = points();
    stretched.front() = movedAway(elementAt(0), elementAt(1), distance);
    stretched.back() = movedAway(lastElement(), elementAt(elementCount() - 2), distance);
    return Path(std::move(stretched));
}

List<Path> Path::clipped(const Rect& rect) const {
    List<Path> pieces;
    Path piece;
    for (const Point& point : points()) {
        const bool isInside = rect.contains(point);
        if (isInside || !piece.isEmpty())
            piece.lineTo(point);
        if (!isInside && !piece.isEmpty())
            pieces.append(std::exchange(piece, Path()));
    }
    if (!piece.isEmpty())
        pieces.append(piece);
    return pieces;
}

Path Path::convexHull() const {
    std::vector<Point> sorted;
    std::copy_if(points().begin(), points().end(), std::back_inserter(sorted), isFinite);
    std::sort(sorted.begin(), sorted.end(), [](const Point& a, const Point& b) {
        return a.x() < b.x() || (a.x() == b.x() && a.y() < b.y());
    });
    sorted.erase(std::unique(sorted.begin(), sorted.end()), sorted.end());
    if (sorted.size() < 2)
        return Path(std::move(sorted));

    std::vector<Point> hull;
    addHullChain(hull, sorted.begin(), sorted.end());
    addHullChain(hull, sorted.rbegin(), sorted.rend());
    hull.push_back(hull.front());
    return Path(std::move(hull));
}

std::uint64_t Path::hashCode() const {
    HashFold hash;
    for (const Point& point : points())
        hash.add(point.hashCode());
    return hash.value();
}

std::optional<Point> segmentCrossing(const Point& from1, const Point& to1, const Point& from2,
                                     const Point& to2) {
    const double x1 = from1.x(), y1 = from1.y(), x2 = to1.x(), y2 = to1.y();
    const double x3 = from2.x(), y3 = from2.y(), x4 = to2.x(), y4 = to2.y();
    const double determinant = (x1 - x2) * (y3 - y4) - (y1 - y2) * (x3 - x4);
    if (determinant == 0)
        return std::nullopt;
    const double cross1 = x1 * y2 - y1 * x2;
    const double cross2 = x3 * y4 - y3 * x4;
    const double x = ((x3 - x4) * cross1 - (x1 - x2) * cross2) / determinant;
    const double y = ((y3 - y4) * cross1 - (y1 - y2) * cross2) / determinant;
    if (!isWithin(x, x1, x2) || !isWithin(x, x3, x4) || !isWithin(y, y1, y2) ||
        !isWithin(y, y3, y4))
        return std::nullopt;
    return Point(static_cast<float>(x), static_cast<float>(y));
}

void drawLineArrow(Path& path, Point tip, Point directionPoint) {
    path.lineTo(tip);
    addArrowSides(path, tip, directionPoint);
}

}  // namespace nivu
