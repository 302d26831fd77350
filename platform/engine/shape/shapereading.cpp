#include "shape/shapereading.h"

#include <array>
#include <limits>
#include <numbers>
#include <optional>

namespace kelantor {

namespace {

constexpr float pi = std::numbers::pi_v<float>;
constexpr int32_t arrowHead = 1;

/// How far points are from a shape.
struct Deviation {
    float mean = 0;
    float largest = 0;
};

template <class Distance>
Deviation deviationOf(std::span<const Point> points, Distance distance) {
    Deviation deviation;
    for (const Point point : points) {
        const float strayed = distance(point);
        deviation.mean += strayed / static_cast<float>(points.size());
        deviation.largest = std::max(deviation.largest, strayed);
    }
    return deviation;
}

Point turned(Point point, float angle) {
    const float cosine = std::cos(angle), sine = std::sin(angle);
    return {point.x * cosine - point.y * sine, point.x * sine + point.y * cosine};
}

/// In the frame of the ellipse that the arc is a part of.
Point placeIn(const _kxShapeArc& arc, Point point) {
    return turned({point.x - arc.center.x, point.y - arc.center.y}, -arc.orientation);
}

Deviation deviationFrom(const _kxShapeArc& arc, std::span<const Point> points) {
    return deviationOf(points, [&](Point point) {
        const Point place = placeIn(arc, point);
        const float scale = std::hypot(place.x / arc.secondRadius, place.y / arc.firstRadius);
        return scale > 0 ? std::hypot(place.x, place.y) * std::abs(1 - 1 / scale) : arc.firstRadius;
    });
}

bool hasEqualRadii(const _kxShapeArc& arc, const ShapeKnowledge& knowledge) {
    return arc.firstRadius >= (1 - knowledge["length-tolerance"]) * arc.secondRadius;
}

/// The sides between the corners.
std::vector<_kxShapeLine> sidesOf(const Outline& outline) {
    const Stroke& corners = outline.corners;
    std::vector<_kxShapeLine> sides;
    for (size_t i = 1; i < corners.size(); ++i)
        sides.push_back({corners[i - 1], corners[i]});
    if (outline.isClosed && corners.size() > 2)
        sides.push_back({corners.back(), corners.front()});
    return sides;
}

Deviation deviationFrom(std::span<const _kxShapeLine> sides, std::span<const Point> points) {
    return deviationOf(points, [&](Point point) {
        float nearest = std::numeric_limits<float>::max();
        for (const _kxShapeLine& side : sides)
            nearest = std::min(nearest, distance(point, side.first, side.last));
        return nearest;
    });
}

/// The ellipse around a closed outline, through its first point.
_kxShapeArc ellipseAround(std::span<const Point> points) {
    Point mean = {};
    for (const Point point : points) {
        mean.x += point.x / static_cast<float>(points.size());
        mean.y += point.y / static_cast<float>(points.size());
    }
    float xx = 0, xy = 0, yy = 0;
    for (const Point point : points) {
        const float x = point.x - mean.x, y = point.y - mean.y;
        xx += x * x;
        xy += x * y;
        yy += y * y;
    }
    _kxShapeArc ellipse = {};
    ellipse.orientation = std::atan2(2 * xy, xx - yy) / 2;
    ellipse.sweepAngle = 2 * pi;
    Box box;
    for (const Point point : points)
        box.include(turned(point, -ellipse.orientation));
    ellipse.center = turned(box.center(), ellipse.orientation);
    ellipse.firstRadius = std::min(box.width(), box.height()) / 2;
    ellipse.secondRadius = box.size() / 2;
    const Point first = placeIn(ellipse, points.front());
    ellipse.startAngle = std::atan2(first.y, first.x);
    return ellipse;
}

/// The arc from the first of the points over the others to the last.
_kxShapeArc spanning(_kxShapeArc arc, std::span<const Point> points) {
    const auto angleOf = [&](Point point) {
        const Point place = placeIn(arc, point);
        return std::atan2(place.y, place.x);
    };
    arc.startAngle = angleOf(points.front());
    for (size_t i = 1; i < points.size(); ++i)
        arc.sweepAngle += std::remainder(angleOf(points[i]) - angleOf(points[i - 1]), 2 * pi);
    return arc;
}

/// The arc of the circle that is nearest to the points; its radius is 0 for a straight line.
_kxShapeArc arcAlong(std::span<const Point> points) {
    // Least squares of x² + y² = a x + b y + c, with the origin in the middle of the points
    const Point origin = boxOf(points).center();
    const double count = static_cast<double>(points.size());
    double x = 0, y = 0, xx = 0, xy = 0, yy = 0, xz = 0, yz = 0, z = 0;
    for (const Point point : points) {
        const double px = point.x - origin.x, py = point.y - origin.y, square = px * px + py * py;
        x += px / count;
        y += py / count;
        z += square / count;
        xx += px * px / count;
        xy += px * py / count;
        yy += py * py / count;
        xz += px * square / count;
        yz += py * square / count;
    }
    xx -= x * x;
    xy -= x * y;
    yy -= y * y;
    xz -= x * z;
    yz -= y * z;
    const double determinant = xx * yy - xy * xy;
    if (determinant <= 1e-9 * (xx + yy) * (xx + yy))
        return {};
    const double centerX = (xz * yy - yz * xy) / determinant / 2;
    const double centerY = (yz * xx - xz * xy) / determinant / 2;
    const double radius =
        std::sqrt(z - 2 * (centerX * x + centerY * y) + centerX * centerX + centerY * centerY);
    _kxShapeArc arc = {};
    arc.center = {origin.x + static_cast<float>(centerX), origin.y + static_cast<float>(centerY)};
    arc.firstRadius = arc.secondRadius = static_cast<float>(radius);
    return spanning(arc, points);
}

/// a to e of the curve a x² + b x y + c y² + d x + e y = 1 that is nearest to the points, in least
/// squares. Not finite when they do not tell.
std::array<double, 5> conicAlong(std::span<const Point> points, Point origin) {
    constexpr size_t count = 5;
    double equations[count][count + 1] = {};
    for (const Point point : points) {
        const double x = point.x - origin.x, y = point.y - origin.y;
        const double terms[count + 1] = {x * x, x * y, y * y, x, y, 1};
        for (size_t row = 0; row < count; ++row)
            for (size_t column = 0; column <= count; ++column)
                equations[row][column] += terms[row] * terms[column];
    }
    for (size_t pivot = 0; pivot < count; ++pivot) {
        for (size_t row = 0; row < count; ++row) {
            const double factor = equations[row][pivot] / equations[pivot][pivot];
            for (size_t column = 0; row != pivot && column <= count; ++column)
                equations[row][column] -= factor * equations[pivot][column];
        }
    }
    std::array<double, count> conic;
    for (size_t row = 0; row < count; ++row)
        conic[row] = equations[row][count] / equations[row][row];
    return conic;
}

/// The arc of the ellipse that is nearest to the points, if that is what they lie along.
std::optional<_kxShapeArc> ellipticArcAlong(std::span<const Point> points) {
    const Point origin = boxOf(points).center();
    const auto [a, b, c, d, e] = conicAlong(points, origin);
    const double determinant = 4 * a * c - b * b;
    if (!(a > 0 && determinant > 0))
        return {};
    const double x = (b * e - 2 * c * d) / determinant, y = (b * d - 2 * a * e) / determinant;
    const double level = 1 - (d * x + e * y) / 2, spread = std::hypot(a - c, b);
    _kxShapeArc arc = {};
    arc.center = {origin.x + static_cast<float>(x), origin.y + static_cast<float>(y)};
    arc.firstRadius = static_cast<float>(std::sqrt(2 * level / (a + c + spread)));
    arc.secondRadius = static_cast<float>(std::sqrt(2 * level / (a + c - spread)));
    arc.orientation = static_cast<float>(std::atan2(-b, c - a) / 2);
    return spanning(arc, points);
}

/// The box of a shaky outline is too large for it, and the nearest curve may lose its way.
_kxShapeArc closedArcAlong(std::span<const Point> points) {
    const _kxShapeArc around = ellipseAround(points);
    std::optional<_kxShapeArc> nearest = ellipticArcAlong(points);
    if (!nearest || !(deviationFrom(*nearest, points).mean < deviationFrom(around, points).mean))
        return around;
    nearest->sweepAngle = 2 * pi;
    return *nearest;
}

/// Of a circle, unless an ellipse fits far better and about half of it or more is there: less of it
/// could be a part of many.
_kxShapeArc openArcAlong(std::span<const Point> points, const ShapeKnowledge& knowledge) {
    constexpr float leastSweep = 0.9F * pi, betterFit = 0.5F;
    const _kxShapeArc circular = arcAlong(points);
    const std::optional<_kxShapeArc> elliptic = ellipticArcAlong(points);
    const bool isElliptic =
        elliptic && std::abs(elliptic->sweepAngle) >= leastSweep &&
        !hasEqualRadii(*elliptic, knowledge) &&
        deviationFrom(*elliptic, points).mean < betterFit * deviationFrom(circular, points).mean;
    return isElliptic ? *elliptic : circular;
}

float scoreOf(const Deviation& deviation, const Outline& outline) {
    constexpr float weight = 5;
    const float size = outline.size();
    return size > 0 ? std::max(1 - weight * deviation.mean / size, 0.F) : 1;
}

/// Labels of an open shape without, with one and with two arrow heads.
using OpenLabels = std::array<const char*, 3>;

std::string labelOf(const Outline& outline, const OpenLabels& labels) {
    return labels[outline.hasFirstArrowHead + outline.hasLastArrowHead];
}

/// How long the way along the points is, in lengths of the arc beside it.
float detourFrom(const _kxShapeArc& arc, std::span<const Point> points) {
    Stroke beside;
    for (const Point point : points) {
        const Point place = placeIn(arc, point);
        const float scale = std::hypot(place.x / arc.secondRadius, place.y / arc.firstRadius);
        beside.push_back(scale > 0 ? Point{place.x / scale, place.y / scale} : place);
    }
    return lengthOf(points) / lengthOf(beside);
}

/// Whether the arc fits better than the sides do, and the outline has no teeth: those of a star, a
/// gear or a jagged balloon make its way longer.
bool isSmooth(const Outline& outline, const _kxShapeArc& arc, const Deviation& fromArc,
              const Deviation& fromSides) {
    constexpr float longestWay = 1.1F, longestCorneredWay = 1.05F;
    const bool fitsBetter = fromArc.mean < fromSides.mean;
    if (!outline.isClosed)
        return fitsBetter;
    // Told in few points, a quick circle has sides. Only a figure with teeth has as many.
    constexpr size_t mostCorners = 8;
    const float way = detourFrom(arc, outline.points);
    return (fitsBetter && way < longestWay) ||
           (outline.corners.size() > mostCorners && way < longestCorneredWay);
}

/// Nothing when the outline is not round.
std::optional<ShapeReading> readRound(const Outline& outline, const Deviation& fromSides,
                                      const ShapeKnowledge& knowledge) {
    _kxShapeArc arc =
        outline.isClosed ? closedArcAlong(outline.points) : openArcAlong(outline.points, knowledge);
    const Deviation deviation = deviationFrom(arc, outline.points);
    const bool isRound = arc.firstRadius > 0 &&
                         deviation.largest <= knowledge["roundness"] * outline.size() &&
                         isSmooth(outline, arc, deviation, fromSides);
    if (!isRound)
        return {};
    const bool isCircle = hasEqualRadii(arc, knowledge);
    if (isCircle) {
        arc.firstRadius = arc.secondRadius = (arc.firstRadius + arc.secondRadius) / 2;
        arc.startAngle += std::exchange(arc.orientation, 0.F);
    }
    const bool isWhole = std::abs(arc.sweepAngle) >= 2 * pi;
    if (isWhole)
        arc.sweepAngle = 2 * pi;
    const int32_t first = outline.hasFirstArrowHead ? arrowHead : 0;
    const int32_t last = outline.hasLastArrowHead ? arrowHead : 0;
    return ShapeReading{ShapeReading::Round,
                        !isWhole ? labelOf(outline, {isCircle ? "arc of circle" : "arc of ellipse",
                                                     "curved arrow", "curved double arrow"})
                        : isCircle ? "circle"
                                   : "ellipse",
                        scoreOf(deviation, outline),
                        {_kxDecoratedShapeArc{arc, first, last}}};
}

/// The angle between two sides, 0 to 90 degrees.
float angleBetween(const _kxShapeLine& a, const _kxShapeLine& b) {
    const Point u = {a.last.x - a.first.x, a.last.y - a.first.y};
    const Point v = {b.last.x - b.first.x, b.last.y - b.first.y};
    return std::atan2(std::abs(u.x * v.y - u.y * v.x), std::abs(u.x * v.x + u.y * v.y)) * 180 / pi;
}

/// What its sides and angles make of a closed outline.
std::string polygonLabel(std::span<const _kxShapeLine> sides, const ShapeKnowledge& knowledge) {
    const auto lengthOf = [&](size_t i) { return distance(sides[i].first, sides[i].last); };
    const auto areEqual = [&](size_t i, size_t k) {
        const auto [shorter, longer] = std::minmax({lengthOf(i), lengthOf(k)});
        return shorter >= (1 - knowledge["length-tolerance"]) * longer;
    };
    const auto areRight = [&](size_t i, size_t k) {
        return angleBetween(sides[i], sides[k]) >= 90 - knowledge["angle-tolerance"];
    };
    const auto areParallel = [&](size_t i, size_t k) {
        return angleBetween(sides[i], sides[k]) <= knowledge["angle-tolerance"];
    };
    if (sides.size() == 3) {
        const int equal = areEqual(0, 1) + areEqual(1, 2) + areEqual(2, 0);
        for (size_t i = 0; i < 3; ++i) {
            if (const size_t next = (i + 1) % 3; areRight(i, next))
                return areEqual(i, next) ? "right isosceles triangle" : "right triangle";
        }
        return equal == 3 ? "equilateral triangle" : equal > 0 ? "isosceles triangle" : "triangle";
    }
    if (sides.size() == 4) {
        const bool areAllEqual = areEqual(0, 1) && areEqual(1, 2) && areEqual(2, 3);
        if (areRight(0, 1) && areRight(1, 2) && areRight(2, 3) && areRight(3, 0))
            return areAllEqual ? "square" : "rectangle";
        const int parallel = areParallel(0, 2) + areParallel(1, 3);
        if (parallel == 2)
            return areAllEqual ? "rhombus" : "parallelogram";
        return parallel == 1 ? "trapezoid" : "quadrilateral";
    }
    return "polygon";
}

}  // namespace

ShapeReading readShape(const Outline& outline, const ShapeKnowledge& knowledge) {
    const std::vector<_kxShapeLine> sides = sidesOf(outline);
    const Deviation deviation = deviationFrom(sides, outline.points);
    if (sides.size() > 1) {
        if (auto round = readRound(outline, deviation, knowledge))
            return *round;
    }
    ShapeReading reading = {ShapeReading::Cornered, {}, scoreOf(deviation, outline), {}};
    for (const _kxShapeLine& side : sides)
        reading.primitives.push_back(_kxDecoratedShapeLine{side, 0, 0});
    if (outline.hasFirstArrowHead)
        std::get<_kxDecoratedShapeLine>(reading.primitives.front()).firstDecoration = arrowHead;
    if (outline.hasLastArrowHead)
        std::get<_kxDecoratedShapeLine>(reading.primitives.back()).lastDecoration = arrowHead;

    if (static_cast<float>(sides.size()) > knowledge["most-sides"]) {
        reading.kind = ShapeReading::Junk;
        reading.label = "junk";
        reading.score = 0;
    } else if (outline.size() == 0) {
        reading.kind = ShapeReading::Straight;
        reading.label = "dot";
    } else if (sides.size() == 1) {
        reading.kind = ShapeReading::Straight;
        reading.label = labelOf(outline, {"line", "arrow", "double arrow"});
    } else if (outline.isClosed) {
        reading.label = polygonLabel(sides, knowledge);
    } else {
        reading.label = labelOf(outline, {"polyline", "polyline arrow", "polyline double arrow"});
    }
    return reading;
}

}  // namespace kelantor
