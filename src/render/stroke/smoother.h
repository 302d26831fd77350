#pragma once

#include <vector>

#include "core/point.h"
#include "document/storable/pipelineelement.h"

/// The control values of one coordinate of a cubic Bezier curve.
struct CubicBezier {
    float p0 = 0, p1 = 0, p2 = 0, p3 = 0;

    /// Splits in the middle of the parameter.
    void divide(CubicBezier& left, CubicBezier& right) const;
};

/// a + b t + c t² + d t³
struct CubicPolynomial {
    float a = 0, b = 0, c = 0, d = 0;

    /// The curve for t from 0 to h.
    void convertToBezier(CubicBezier& bezier, float h) const;
};

/// From the point P to the segment AB.
float computePointSegmentSquaredDistance(float px, float py, float ax, float ay, float bx,
                                         float by);

/// Fits a smoothing cubic spline (Reinsch's) to the whole stroke and sends it on as short straight
/// pieces. The curve passes near the points, not through them, and the less near the longer the
/// stroke is. Up to three points, and points that no spline fits, go on as they are.
class Smoother : public IPipelineElement {
public:
    void setSmoothing(float value) { smoothing = value; }
    /// How far the straight pieces may lie from the curve.
    void setApproximation(float tolerance) { toleranceSquared = tolerance * tolerance; }
    /// At first every point is followed by a `send`. Behind an element that replays whole strokes
    /// and then sends, that is work for nothing.
    void setSendsAfterEachPoint(bool sends) { sendsAfterEachPoint = sends; }

    void reserve(unsigned int pointCount) override;
    void cancel(unsigned int pointCount) override;
    void clear() override;
    void moveTo(float x, float y, float width) override;
    void lineTo(float x, float y, float width) override;
    void send() override;

    // The steps of `send`.

    /// False with fewer than three points, and when the spline is not finite.
    bool solve();
    bool interpolate();
    void interpolateBezierCurve(const CubicBezier& x, const CubicBezier& y, float startWidth,
                                float endWidth);

private:
    /// A row of L D Lᵀ: D's entry, and L's one and two places left of the diagonal.
    struct FactorRow {
        float pivot = 0, first = 0, second = 0;
    };

    bool factorize(float lambda);
    bool fit(float nivu::pt3::*coordinate, float lambda,
             std::vector<CubicPolynomial>& pieces) const;
    void flatten(const CubicBezier& x, const CubicBezier& y, float startWidth, float endWidth,
                 int depth);

    float smoothing = 0.5f;
    float toleranceSquared = 0.015625f;
    bool sendsAfterEachPoint = true;
    std::vector<nivu::pt3> points;

    // Work space, kept from one solve to the next
    std::vector<FactorRow> factorRows;
    std::vector<CubicPolynomial> polyX, polyY;
};
