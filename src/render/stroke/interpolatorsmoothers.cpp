/*
 * Smooths a stroke's points into a curve and passes it on as short lines. `send` lets the
 * subclass's `addPieces` describe the curve piece by piece to the engine's interpolator, which
 * calls back with points along it; `sendMoveTo` and `sendLineTo` add the widths, which the
 * interpolator isn't given, and hand them to `next`. `QuadSmoother` curves between the middles of
 * neighbouring points, `CatmullRomSmoother` runs through the points themselves. With too few
 * points, or without the interpolator, the points are passed on unsmoothed.
 */
#include "render/stroke/interpolatorsmoothers.h"

#include <algorithm>

#include "hwr/documentengine.h"
#include "render/stroke/strokepoints.h"

using nivu::pt3;

namespace {

constexpr double flatteningTolerance = 0.001;

constexpr engineapi::LinearPathCallbacks smootherCallbacks = {
    .moveTo =
        [](engineapi::Environment*, void* smoother, float x, float y) {
            static_cast<SDKSmoother*>(smoother)->sendMoveTo(x, y);
            return 1;
        },
    .lineTo =
        [](engineapi::Environment*, void* smoother, float x, float y, int32_t index, float t) {
            static_cast<SDKSmoother*>(smoother)->sendLineTo(x, y, index, t);
            return 1;
        },
};

const engineapi::InterpolatorOperations* interpolatorOf(_kxReference* engine) {
    using engineapi::InterpolatorInterface;
    const auto* table = static_cast<const InterpolatorInterface*>(
        kxGetInterface(engine, InterpolatorInterface::number));
    return table ? table->operations : nullptr;
}

pt3 middleOf(const pt3& a, const pt3& b) {
    return {nivu::halfway(a.x, b.x), nivu::halfway(a.y, b.y), nivu::halfway(a.w, b.w)};
}

/// The control point beside `point`, for a curve that heads there as from `from` to `to`.
pt3 controlPoint(const pt3& point, const pt3& from, const pt3& to) {
    // A Catmull-Rom tangent is half the way between the neighbours, and a Bézier handle a third of
    // the tangent, hence a sixth. With neighbours at x 0 and 12, a point at 6 gets its control
    // point at 8.
    return {point.x + (to.x - from.x) / 6, point.y + (to.y - from.y) / 6, point.w};
}

}  // namespace

class SDKSmoother::Curve {
public:
    Curve(const engineapi::InterpolatorOperations& operations, SDKSmoother& smoother)
        : operations(operations),
          environment(engineapi::environmentOf(smoother.engine)),
          path{&smootherCallbacks, &smoother, flatteningTolerance, 0} {
        operations.start(environment, &path);
    }

    void line(const pt3& from, const pt3& to) {
        operations.line(environment, &path, from.x, from.y, to.x, to.y);
    }
    void quadratic(const pt3& from, const pt3& to, const pt3& control) {
        operations.quadratic(environment, &path, from.x, from.y, to.x, to.y, control.x, control.y);
    }
    void cubic(const pt3& from, const pt3& to, const pt3& first, const pt3& second) {
        operations.cubic(environment, &path, from.x, from.y, to.x, to.y, first.x, first.y, second.x,
                         second.y);
    }

private:
    const engineapi::InterpolatorOperations& operations;
    engineapi::Environment* const environment;
    engineapi::LinearPath path;
};

SDKSmoother::SDKSmoother() : engine(nivu::EngineFactory::instance()->handle()) {}

void SDKSmoother::lineTo(float x, float y, float width) {
    nivu::appendIfMoved(points, {x, y, width});
}

void SDKSmoother::send() {
    if (points.empty() || !next)
        return;
    const auto* interpolator =
        points.size() >= fewestSmoothedPoints() ? interpolatorOf(engine) : nullptr;
    if (interpolator) {
        // The curve's lines are appended, so what an earlier `send` left has to go first.
        next->clear();
        Curve curve(*interpolator, *this);
        addPieces(curve);
    } else {
        nivu::passOn(points, *next);
    }
    next->send();
}

void SDKSmoother::sendMoveTo(float x, float y) {
    if (next && !points.empty())
        next->moveTo(x, y, points[0].w);
}

void QuadSmoother::sendLineTo(float x, float y, int, float t) {
    // Here `t` is 1 at the start of the piece and 0 at its end: widths 2 and 4 with `t` 0.25 give
    // 3.5.
    if (next)
        next->lineTo(x, y, t * pieceStart.w + (1 - t) * pieceEnd.w);
}

void QuadSmoother::quadTo() {
    constexpr float quadStep = 0.1f;
    for (float t = 0; next && t < 1; t += quadStep) {
        const auto along = [&](float pt3::*value) {
            return (1 - t) * (1 - t) * pieceStart.*value + 2 * t * (1 - t) * control.*value +
                   t * t * pieceEnd.*value;
        };
        next->lineTo(along(&pt3::x), along(&pt3::y), along(&pt3::w));
    }
}

void QuadSmoother::addPieces(Curve& curve) {
    // Needs two points at least. (0,0), (4,0), (4,4) become a line to (2,0), a curve to (4,2) with
    // control (4,0), and a line to (4,4). The fields are set before each call, since `sendLineTo`
    // takes the widths from them.
    pieceStart = points[0];
    control = points[1];
    pieceEnd = middleOf(pieceStart, control);
    curve.line(pieceStart, pieceEnd);
    for (std::size_t i = 2; i < points.size(); ++i) {
        pieceStart = pieceEnd;
        pieceEnd = middleOf(control, points[i]);
        curve.quadratic(pieceStart, pieceEnd, control);
        control = points[i];
    }
    pieceStart = pieceEnd;
    pieceEnd = points.back();
    curve.line(pieceStart, pieceEnd);
}

void CatmullRomSmoother::sendLineTo(float x, float y, int index, float t) {
    if (!next || points.empty())
        return;
    // The index of a piece is that of its first point. A negative one counts as 0, as it would
    // become huge when unsigned; from the last point on there is no next width to blend with.
    const auto start = static_cast<std::size_t>(std::max(index, 0));
    const bool isLast = start + 1 >= points.size();
    next->lineTo(x, y,
                 isLast ? points.back().w : t * points[start].w + (1 - t) * points[start + 1].w);
}

void CatmullRomSmoother::addPieces(Curve& curve) {
    for (std::size_t i = 1; i < points.size(); ++i) {
        const pt3 &from = points[i - 1], &to = points[i];
        // The first and the last piece lack a neighbour; their own end point stands in, so the
        // curve sets out straight toward the second point.
        const pt3& before = i > 1 ? points[i - 2] : from;
        const pt3& after = i + 1 < points.size() ? points[i + 1] : to;
        curve.cubic(from, to, controlPoint(from, before, to), controlPoint(to, after, from));
    }
}
