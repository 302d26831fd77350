// The path interpolator: turns curve pieces into points. All threads share it, so what it must
// remember is in the caller's path record.

#include <algorithm>
#include <cfloat>
#include <cmath>

#include "module.h"

namespace kelantor {

namespace {

using engineapi::Environment;
using engineapi::LinearPath;

constexpr int maxPointsPerPiece = 1024;

struct Vector {
    double x, y;

    Vector operator+(const Vector& other) const { return {x + other.x, y + other.y}; }
    Vector operator-(const Vector& other) const { return {x - other.x, y - other.y}; }
    Vector operator*(double factor) const { return {x * factor, y * factor}; }
    double dot(const Vector& other) const { return x * other.x + y * other.y; }
    double length() const { return std::sqrt(dot(*this)); }
};

struct Cubic {
    Vector start, first, second, end;

    Vector at(double u) const {
        const double v = 1 - u;
        return start * (v * v * v) + first * (3 * v * v * u) + second * (3 * v * u * u) +
               end * (u * u * u);
    }

    // The foot on the chord is clamped to its ends: for a chord from (0, 0) to (10, 0), the point
    // (13, 4) gets 1.3, clamped to 1, and so the distance 5. When both ends coincide, it is the
    // distance from start.
    double distanceFromChord(const Vector& point) const {
        const Vector chord = end - start, offset = point - start;
        const double squaredLength = chord.dot(chord);
        const double along = squaredLength > 0 ? offset.dot(chord) / squaredLength : 0;
        return (offset - chord * std::clamp(along, 0.0, 1.0)).length();
    }

    /// Into how many equal steps of the parameter it must be cut. A chord over a step h is at most
    /// h² / 8 times the largest second derivative away from the curve.
    int stepsWithin(double tolerance) const {
        // A cubic stays within the hull of its four points, so control points this close to the
        // chord keep the whole curve that close.
        if (distanceFromChord(first) <= tolerance && distanceFromChord(second) <= tolerance)
            return 1;
        // The second derivative is linear in u, so it is largest at one of the two ends.
        const double bend = 6 * std::max((start - first * 2 + second).length(),
                                         (first - second * 2 + end).length());
        // With h = 1 / steps this solves h² / 8 * bend <= tolerance: bend 600 and tolerance 0.75
        // give 10 steps.
        const double steps = std::ceil(std::sqrt(bend / (8 * tolerance)));
        // The negated comparison also catches NaN, as from a negative tolerance.
        if (!std::isfinite(bend) || !(steps >= 1))
            return 1;
        // Limited before the cast, since a tolerance of 0 can give infinity, which no int can
        // hold.
        return static_cast<int>(std::min<double>(steps, maxPointsPerPiece));
    }
};

void addPiece(Environment* environment, LinearPath* path, const Cubic& piece, bool isStraight) {
    if (!path || !path->callbacks)
        return;
    // Counted before the callbacks, so a piece that they break off still uses up its index.
    const int32_t index = path->pieceCount++;
    const auto lineTo = [&](const Vector& point, double t) {
        return path->callbacks->lineTo(environment, path->user, static_cast<float>(point.x),
                                       static_cast<float>(point.y), index, static_cast<float>(t));
    };
    if (index == 0 &&
        !path->callbacks->moveTo(environment, path->user, static_cast<float>(piece.start.x),
                                 static_cast<float>(piece.start.y)))
        return;

    const int steps = isStraight ? 1 : piece.stepsWithin(path->tolerance);
    for (int step = 1; step < steps; ++step) {
        const double u = static_cast<double>(step) / steps;
        const Vector point = piece.at(u);
        // Casting a double beyond the range of float is undefined, so such points are left out.
        // NaN fails the comparison too.
        const bool fitsFloats = std::abs(point.x) <= FLT_MAX && std::abs(point.y) <= FLT_MAX;
        if (fitsFloats && !lineTo(point, 1 - u))
            return;
    }
    // The end is passed as it was given, not calculated by at(). The parameter has counted down to
    // 0 here.
    lineTo(piece.end, 0);
}

// A count of 0 is what makes addPiece send moveTo before the next piece.
void start(Environment*, LinearPath* path) {
    if (path)
        path->pieceCount = 0;
}

void line(Environment* environment, LinearPath* path, float x0, float y0, float x1, float y1) {
    addPiece(environment, path, {{x0, y0}, {x0, y0}, {x1, y1}, {x1, y1}}, true);
}

void cubic(Environment* environment, LinearPath* path, float x0, float y0, float x1, float y1,
           float firstX, float firstY, float secondX, float secondY) {
    addPiece(environment, path, {{x0, y0}, {firstX, firstY}, {secondX, secondY}, {x1, y1}}, false);
}

void quadratic(Environment* environment, LinearPath* path, float x0, float y0, float x1, float y1,
               float controlX, float controlY) {
    // The same curve as a cubic has its control points two thirds of the way from the ends to the
    // control: (0, 0) and (6, 0) with control (3, 3) give (2, 2) and (4, 2).
    const Vector from{x0, y0}, to{x1, y1}, control{controlX, controlY};
    const auto towardsControl = [&](const Vector& end) {
        return end + (control - end) * (2.0 / 3);
    };
    addPiece(environment, path, {from, towardsControl(from), towardsControl(to), to}, false);
}

constexpr engineapi::InterpolatorOperations operations = {start, line, cubic, quadratic};
constexpr engineapi::InterpolatorInterface interpolatorInterface = {.operations = &operations};

constexpr InterfaceEntry interfaces[] = {
    {engineapi::InterpolatorInterface::number, &interpolatorInterface,
     [](const Object&) { return false; }},
};

}  // namespace

extern const Module interpolatorModule = {{}, interfaces};

}  // namespace kelantor
