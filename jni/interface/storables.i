// What lies on a page, as a renderer delegate gets it: strokes, arcs, lines and points.

%{
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"
%}

namespace nivu {

class IInkStorable {
public:
    nivu::String type() const;
    Path path(int samples = preset) const;
};

class Stroke : public IInkStorable {
public:
    Stroke(const Path &path, float width = preset);
    Stroke(const Stroke &other);

    long itemID() const;
    Path path(int samples = preset) const;
};

class ArcPrimitive : public IInkStorable {
public:
    ArcPrimitive(float centerX, float centerY, float maxRadius, float minRadius, float orientation,
                 float startAngle, float sweepAngle);
    ArcPrimitive(const ArcPrimitive &other);

    Point center() const;
    float maxRadius() const;
    float minRadius() const;
    float orientation() const;
    float startAngle() const;
    float sweepAngle() const;
    bool firstHasArrowHead() const;
    bool lastHasArrowHead() const;
    Path path(int samples = preset) const;
};

class LinePrimitive : public IInkStorable {
public:
    LinePrimitive(float x1, float y1, bool firstHasArrowHead, float x2, float y2,
                  bool lastHasArrowHead);
    LinePrimitive(const LinePrimitive &other);

    Point p1() const;
    Point p2() const;
    bool firstHasArrowHead() const;
    bool lastHasArrowHead() const;
    Path path(int samples = preset) const;
};

class PointPrimitive : public IInkStorable {
public:
    PointPrimitive(float x, float y);
    PointPrimitive(const PointPrimitive &other);

    Point point() const;
    Path path(int samples = preset) const;
};

}  // namespace nivu
