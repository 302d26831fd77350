#pragma once

#include <vector>

#include "core/point.h"
#include "document/storable/pipelineelement.h"
#include "hwr/engineapi.h"

/// A smoother that lays curve pieces along the stroke and has the engine's path interpolator
/// flatten them. It does nothing before `send`; without an interpolator the points go on unchanged.
class SDKSmoother : public IPipelineElement {
public:
    /// Starts the documents' engine when that is not running yet.
    SDKSmoother();

    void reserve(unsigned int pointCount) override { points.reserve(pointCount); }
    void cancel(unsigned int) override {}
    void clear() override { points.clear(); }
    void moveTo(float x, float y, float width) override { points.assign(1, {x, y, width}); }
    void lineTo(float x, float y, float width) override;
    void send() override;

    // What the interpolator calls back. `t` falls from 1 at the start of piece `index` to 0.

    virtual void sendMoveTo(float x, float y);
    virtual void sendLineTo(float x, float y, int index, float t) = 0;

protected:
    /// One path of the interpolator, which calls back while pieces are added.
    class Curve;

    virtual std::size_t fewestSmoothedPoints() const = 0;
    virtual void addPieces(Curve& curve) = 0;

    std::vector<nivu::pt3> points;

private:
    _kxReference* const engine;
};

/// Runs straight to the middle of the first two points, from each middle to the next with the
/// point between them as control point, and straight from the last middle to the end.
class QuadSmoother : public SDKSmoother {
public:
    void sendLineTo(float x, float y, int index, float t) override;
    /// Emits ten points of the current piece, without the interpolator.
    void quadTo();

private:
    std::size_t fewestSmoothedPoints() const override { return 2; }
    void addPieces(Curve& curve) override;

    nivu::pt3 pieceStart, control, pieceEnd;
};

/// Runs through every point, in the direction from the point before to the point after.
class CatmullRomSmoother : public SDKSmoother {
public:
    void sendLineTo(float x, float y, int index, float t) override;

private:
    std::size_t fewestSmoothedPoints() const override { return 3; }
    void addPieces(Curve& curve) override;
};
