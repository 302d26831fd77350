#pragma once

#include "document/storable/inkstorable.h"

/// The storables of exact geometry: arcs, lines and points.
namespace nivu {

class ArcPrimitivePrivate : public IInkStorablePrivate {
public:
    ArcPrimitivePrivate(float centerX, float centerY, float maxRadius, float minRadius,
                        float orientation, float startAngle, float sweepAngle, long itemID);
    /// From an arc of the engine, with the id that it has in the ink.
    ArcPrimitivePrivate(_kxReference* engine, _kxReference* ink, _kxReference* item);

    String type() const override { return "ArcPrimitive"; }
    _kxReference* createEngineInkStroke(_kxReference* engine) const override;

    const _kxArcInitializer& record() const { return values; }

private:
    _kxArcInitializer values = {{}, 0, 0, nullptr, unit};
};

/// An arc of an ellipse. Angles are radians; the orientation is that of the major axis.
class ArcPrimitive : public IInkStorable {
public:
    ArcPrimitive(float centerX, float centerY, float maxRadius, float minRadius, float orientation,
                 float startAngle, float sweepAngle);
    explicit ArcPrimitive(ArcPrimitivePrivate* part) : IInkStorable(part) {}
    /// Keeps the item id.
    ArcPrimitive(const ArcPrimitive& other);
    ArcPrimitive& operator=(const ArcPrimitive&) = default;

    Point center() const { return {record().arc.center.x, record().arc.center.y}; }
    float maxRadius() const { return record().arc.majorRadius; }
    float minRadius() const { return record().arc.minorRadius; }
    float orientation() const { return record().arc.orientation; }
    float startAngle() const { return record().arc.startAngle; }
    float sweepAngle() const { return record().arc.sweepAngle; }
    bool firstHasArrowHead() const;
    bool lastHasArrowHead() const;

    /// `samples` + 1 points; -1 means 64.
    Path path(int samples = -1) const override;

private:
    const _kxArcInitializer& record() const { return part<ArcPrimitivePrivate>().record(); }
};

class LinePrimitivePrivate : public IInkStorablePrivate {
public:
    LinePrimitivePrivate(float x1, float y1, bool firstHasArrowHead, float x2, float y2,
                         bool lastHasArrowHead, long itemID);
    /// From a line of the engine; its id is not read.
    LinePrimitivePrivate(_kxReference* engine, _kxReference* item);

    String type() const override { return "LinePrimitive"; }
    _kxReference* createEngineInkStroke(_kxReference* engine) const override;

    const _kxLineInitializer& record() const { return values; }

private:
    _kxLineInitializer values = {{}, 0, 0, nullptr, unit};
};

class LinePrimitive : public IInkStorable {
public:
    LinePrimitive(float x1, float y1, bool firstHasArrowHead, float x2, float y2,
                  bool lastHasArrowHead);
    explicit LinePrimitive(LinePrimitivePrivate* part) : IInkStorable(part) {}
    /// Keeps the item id.
    LinePrimitive(const LinePrimitive& other);
    LinePrimitive& operator=(const LinePrimitive&) = default;

    Point p1() const { return {record().line.first.x, record().line.first.y}; }
    Point p2() const { return {record().line.last.x, record().line.last.y}; }
    bool firstHasArrowHead() const;
    bool lastHasArrowHead() const;

    /// `samples` points, at least the two ends; without the arrow heads.
    Path path(int samples = -1) const override;

private:
    const _kxLineInitializer& record() const { return part<LinePrimitivePrivate>().record(); }
};

class PointPrimitivePrivate : public IInkStorablePrivate {
public:
    PointPrimitivePrivate(float x, float y, long itemID)
        : IInkStorablePrivate(itemID), position{x, y} {}
    /// From a point of the engine; its id is not read.
    PointPrimitivePrivate(_kxReference* engine, _kxReference* item);

    String type() const override { return "PointPrimitive"; }
    _kxReference* createEngineInkStroke(_kxReference* engine) const override;

    Point point() const { return {position.x, position.y}; }

private:
    _kxPoint position = {};
};

class PointPrimitive : public IInkStorable {
public:
    PointPrimitive(float x, float y) : IInkStorable(new PointPrimitivePrivate(x, y, -1)) {}
    explicit PointPrimitive(PointPrimitivePrivate* part) : IInkStorable(part) {}
    /// Does not keep the item id.
    PointPrimitive(const PointPrimitive& other)
        : PointPrimitive(other.point().x(), other.point().y()) {}
    PointPrimitive& operator=(const PointPrimitive&) = default;

    Point point() const { return part<PointPrimitivePrivate>().point(); }
    Path path(int samples = -1) const override;
};

}  // namespace nivu
