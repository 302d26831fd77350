/*
 * Collects a stroke and, on `send`, replaces it with a flattened smoothing spline, x and y each
 * being a function of the same evenly spaced parameter. `solve` factorizes one matrix for both
 * coordinates and fits each into its own row of cubic pieces. `interpolate` turns the pieces into
 * Bezier curves, which `flatten` halves until they are nearly straight. When the fit fails, the
 * collected points go on instead.
 */
#include "render/stroke/smoother.h"

#include <algorithm>
#include <cmath>

#include "render/stroke/strokepoints.h"

using nivu::halfway;

namespace {

/// How far the spline's parameter goes from one point to the next.
constexpr float spacing = 0.5f;
constexpr std::size_t fewestSmoothedPoints = 4;
/// A piece as large as a page needs 7; pieces far out among the floats are never flat.
constexpr int maxFlatteningDepth = 10;

CubicBezier bezierOf(const CubicPolynomial& piece) {
    CubicBezier bezier;
    piece.convertToBezier(bezier, spacing);
    return bezier;
}

bool isFinite(const CubicBezier& curve) {
    return std::isfinite(curve.p0) && std::isfinite(curve.p1) && std::isfinite(curve.p2) &&
           std::isfinite(curve.p3);
}

}  // namespace

// De Casteljau's construction at one half. Control values 0, 0, 8, 8 split into 0, 0, 2, 4 and 4,
// 6, 8, 8.
void CubicBezier::divide(CubicBezier& left, CubicBezier& right) const {
    // The values are copied first, so `left` or `right` may be this very curve.
    const auto [start, control1, control2, end] = *this;
    const float leftControl = halfway(start, control1), rightControl = halfway(control2, end);
    const float between = halfway(control1, control2);
    const float leftInner = halfway(leftControl, between);
    const float rightInner = halfway(between, rightControl);
    const float middle = halfway(leftInner, rightInner);
    left = {start, leftControl, leftInner, middle};
    right = {middle, rightInner, rightControl, end};
}

void CubicPolynomial::convertToBezier(CubicBezier& bezier, float h) const {
    // With h = 0.5, the polynomial 12 t² becomes 0, 0, 1, 3; the last value is the polynomial at
    // h.
    bezier = {a, a + h * b / 3, a + (2 * b + c * h) * h / 3, a + ((d * h + c) * h + b) * h};
}

float computePointSegmentSquaredDistance(float px, float py, float ax, float ay, float bx,
                                         float by) {
    const float alongX = bx - ax, alongY = by - ay;
    const float offX = px - ax, offY = py - ay;
    const float dot = alongX * offX + alongY * offY;
    // The nearest point is A. A segment of no length ends here as well, since its dot product is
    // 0.
    if (dot <= 0)
        return offX * offX + offY * offY;
    const float squaredLength = alongX * alongX + alongY * alongY;
    if (dot >= squaredLength)
        return (px - bx) * (px - bx) + (py - by) * (py - by);
    // Here the dot product lies between 0 and the squared length, so the divisor is above zero.
    // For P (2, 3) and the segment from (0, 0) to (4, 0), the cross product is -12 and the result
    // 144 / 16 = 9.
    const float cross = offX * alongY - offY * alongX;
    return cross * cross / squaredLength;
}

void Smoother::reserve(unsigned int pointCount) {
    points.reserve(pointCount);
}

void Smoother::cancel(unsigned int pointCount) {
    points.resize(points.size() - std::min<std::size_t>(points.size(), pointCount));
    // Sends even when sending after each point is off, so that the next element gets the shortened
    // stroke.
    send();
}

void Smoother::clear() {
    points.clear();
}

void Smoother::moveTo(float x, float y, float width) {
    points.assign(1, {x, y, width});
    if (sendsAfterEachPoint)
        send();
}

void Smoother::lineTo(float x, float y, float width) {
    if (points.empty())
        moveTo(x, y, width);
    nivu::appendIfMoved(points, {x, y, width});
    if (sendsAfterEachPoint)
        send();
}

void Smoother::send() {
    if (!next)
        return;
    next->clear();
    // `interpolate` emits nothing until `solve` has succeeded, so after a failure no half of a
    // curve precedes the plain points.
    const bool smoothed = points.size() >= fewestSmoothedPoints && interpolate();
    if (!smoothed && !points.empty()) {
        next->clear();
        next->reserve(static_cast<unsigned int>(points.size()));
        nivu::passOn(points, *next);
    }
    next->send();
}

bool Smoother::solve() {
    if (points.size() < 3)
        return false;
    // Grows with the number of points: 128 points at a smoothing of 0.5 give 0.5 * 64 / 1280 =
    // 0.025.
    const float lambda = smoothing * (static_cast<float>(points.size()) * smoothing) / 1280;
    // The factorization has to come first, as both fits read `factorRows`.
    return factorize(lambda) && fit(&nivu::pt3::x, lambda, polyX) &&
           fit(&nivu::pt3::y, lambda, polyY);
}

bool Smoother::interpolate() {
    if (!next || !solve())
        return false;
    next->clear();
    // Starts at the smoothed point, which may lie off the first one collected. Widths are not
    // smoothed, only spread evenly along each piece.
    next->moveTo(polyX[0].a, polyY[0].a, points[0].w);
    for (std::size_t i = 0; i + 1 < points.size(); ++i)
        interpolateBezierCurve(bezierOf(polyX[i]), bezierOf(polyY[i]), points[i].w,
                               points[i + 1].w);
    return true;
}

void Smoother::interpolateBezierCurve(const CubicBezier& x, const CubicBezier& y, float startWidth,
                                      float endWidth) {
    if (next)
        flatten(x, y, startWidth, endWidth, 0);
}

/// The matrix is R + 6 λ QᵀQ, with R the natural spline's and Q the second differences. All points
/// are spaced alike, so each of its five diagonals has one value, for x as for y.
bool Smoother::factorize(float lambda) {
    // For a lambda of 0.025 the stiffness is 0.6, and the diagonals are 5.6, -1.9 and 0.6.
    const float stiffness = 6 * lambda / (spacing * spacing);
    const float diagonal = 4 * spacing + 6 * stiffness;
    const float firstOff = spacing - 4 * stiffness;
    const float secondOff = stiffness;

    factorRows.resize(points.size() - 2);
    // Their zeros stand for the rows that do not exist above the first two.
    FactorRow above, twoAbove;
    for (std::size_t i = 0; i < factorRows.size(); ++i) {
        FactorRow row;
        if (i >= 2)
            row.second = secondOff / twoAbove.pivot;
        if (i >= 1)
            row.first = (firstOff - row.second * twoAbove.pivot * above.first) / above.pivot;
        // With the diagonals 5.6 and -1.9, the first pivot is 5.6 and the second 5.6 - 1.9² / 5.6,
        // about 4.96.
        row.pivot = diagonal - row.first * row.first * above.pivot -
                    row.second * row.second * twoAbove.pivot;
        // Later steps divide by the pivot. One that is not a number passes this test, and the
        // finite check in `fit` stops it.
        if (row.pivot == 0)
            return false;
        twoAbove = above;
        factorRows[i] = above = row;
    }
    return true;
}

/// Row i of the system is about the inner point i + 1; c is 0 at both ends.
bool Smoother::fit(float nivu::pt3::*coordinate, float lambda,
                   std::vector<CubicPolynomial>& pieces) const {
    const std::size_t count = points.size(), rows = factorRows.size();
    const auto value = [&](std::size_t i) { return points[i].*coordinate; };
    // Also sets c to 0 at both ends, which the loops below read but do not write.
    pieces.assign(count, {});

    // Down through L
    for (std::size_t i = 0; i < rows; ++i) {
        // Three times the change of slope: values 0, 1, 4 have slopes 2 and 6, so the bend is 12.
        // Evenly spaced values on a line give 0.
        const float bend =
            3 * ((value(i + 2) - value(i + 1)) / spacing - (value(i + 1) - value(i)) / spacing);
        pieces[i + 1].c = bend - factorRows[i].first * pieces[i].c -
                          (i >= 1 ? factorRows[i].second * pieces[i - 1].c : 0);
    }
    // Back through D and Lᵀ
    for (std::size_t i = rows; i-- > 0;) {
        float& c = pieces[i + 1].c;
        c /= factorRows[i].pivot;
        if (i + 1 < rows)
            c -= factorRows[i + 1].first * pieces[i + 2].c;
        if (i + 2 < rows)
            c -= factorRows[i + 2].second * pieces[i + 3].c;
    }
    // The smoothed points
    for (std::size_t i = 0; i < count; ++i) {
        const float before = i > 0 ? pieces[i - 1].c - pieces[i].c : 0;
        const float after = i + 1 < count ? pieces[i + 1].c - pieces[i].c : 0;
        // The sum is the second difference of c, with one side only at the ends. For c of 0, 3, 0
        // and a lambda of 0.025, the middle value rises by 0.05 * 6 / 0.5 = 0.6. With a lambda of
        // 0 the points stay put.
        pieces[i].a = value(i) - 2 * lambda * (before + after) / spacing;
    }
    // The pieces between them
    for (std::size_t i = 0; i + 1 < count; ++i) {
        CubicPolynomial& piece = pieces[i];
        const CubicPolynomial& following = pieces[i + 1];
        // Chosen with d so that the piece ends at the next smoothed value with the next c. The
        // last entry therefore only supplies its a and c and is no piece itself.
        piece.b = (following.a - piece.a) / spacing - spacing * (2 * piece.c + following.c) / 3;
        piece.d = (following.c - piece.c) / (3 * spacing);
        // Tests the Bezier values because those are what `flatten` works on; finite coefficients
        // could still overflow in the conversion.
        if (!isFinite(bezierOf(piece)))
            return false;
    }
    return true;
}

void Smoother::flatten(const CubicBezier& x, const CubicBezier& y, float startWidth, float endWidth,
                       int depth) {
    const auto isNearChord = [&](float px, float py) {
        return computePointSegmentSquaredDistance(px, py, x.p0, y.p0, x.p3, y.p3) <
               toleranceSquared;
    };
    // A Bezier curve stays in the hull of its control points, so when both inner ones are near the
    // chord the whole curve is. The depth limit caps a piece at 1024 lines. Only the end is
    // emitted, as the start went out before.
    if (depth == maxFlatteningDepth || (isNearChord(x.p1, y.p1) && isNearChord(x.p2, y.p2)))
        return next->lineTo(x.p3, y.p3, endWidth);

    CubicBezier leftX, rightX, leftY, rightY;
    x.divide(leftX, rightX);
    y.divide(leftY, rightY);
    const float middleWidth = halfway(startWidth, endWidth);
    // The left half goes first, so the points leave in stroke order.
    flatten(leftX, leftY, startWidth, middleWidth, depth + 1);
    flatten(rightX, rightY, middleWidth, endWidth, depth + 1);
}
