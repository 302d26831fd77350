#pragma once

#include <atomic>

#include "core/path.h"
#include "core/sharedptr.h"
#include "core/string.h"

// The records that recognised shapes, dots, lines and arcs travel in.

namespace kx {

/// What kind of shape a candidate is.
class ShapeData : public nivu::Data {
public:
    enum Shapes : int {
        Square = 0,
        Rectangle,
        Trapezoid,
        Parallelogram,
        Quadrilateral,
        Rhombus,
        Triangle,
        EquilateralTriangle,
        IsoscelesTriangle,
        RightTriangle,
        RightIsoscelesTriangle,
        Polygon,
        Polyline,
        Circle,
        Ellipse,
        Line,
        Dot,
        ArcOfEllipse,
        ArcOfCircle,
        Arrow,
        DoubleArrow,
        PolylineArrow,
        PolylineDoubleArrow,
        CurvedArrow,
        CurvedDoubleArrow,
        Scratchout,
        Junk,
        Mixed,
        NoShape
    };

    ShapeData() = default;
    explicit ShapeData(Shapes shape) : shape(shape) {}

    Shapes getShape() const { return shape; }
    void setShape(Shapes shape) { this->shape = shape; }
    nivu::String getShapeLabel() const;
    /// From the recognition engine's name of the shape.
    void setShapeFromLabel(const char* engineLabel);
    nivu::SharedPtr<nivu::Data> shared() const;

private:
    Shapes shape = NoShape;
};

}  // namespace kx

namespace nivu {

/// What the application attached to a drawn primitive.
class PrimitiveData : public Data {
public:
    virtual SharedPtr<Data> shared() const = 0;

    String label;
    bool displayValue = false;  ///< the item's value is shown with its label
    bool valid = false;         ///< item information was attached

    /// The step with which ink items are built from primitives; each sketch run sets it.
    static std::atomic<float> DefaultSamplingStep;
};

}  // namespace nivu

namespace kx {

class DotData : public nivu::PrimitiveData {
public:
    enum Type : int { DrawnDot = 0, RecognisedDot = 1 };

    Type type() const { return dotType; }
    void setType(Type type) { dotType = type; }
    nivu::Point position() const { return dotPosition; }
    void setPosition(const nivu::Point& position) { dotPosition = position; }

    nivu::SharedPtr<nivu::Data> shared() const override;
    nivu::Path toPath(float step) const;

private:
    Type dotType = DrawnDot;
    nivu::Point dotPosition;
};

class LineData : public nivu::PrimitiveData {
public:
    nivu::Point p1() const { return firstEnd; }
    nivu::Point p2() const { return secondEnd; }
    bool p1HasArrowHead() const { return p1ArrowHead; }
    bool p2HasArrowHead() const { return p2ArrowHead; }
    void setP1(const nivu::Point& point) { firstEnd = point; }
    void setP1(float x, float y) { setP1(nivu::Point(x, y)); }
    void setP2(const nivu::Point& point) { secondEnd = point; }
    void setP2(float x, float y) { setP2(nivu::Point(x, y)); }
    void setP1ArrowHead(bool arrowHead) { p1ArrowHead = arrowHead; }
    void setP2ArrowHead(bool arrowHead) { p2ArrowHead = arrowHead; }

    nivu::SharedPtr<nivu::Data> shared() const override;
    /// Without a sampling step above 0, just the two ends.
    nivu::Path toPath(float step) const;

private:
    nivu::Point firstEnd;
    nivu::Point secondEnd;
    bool p1ArrowHead = false;
    bool p2ArrowHead = false;
};

/// A piece of an ellipse. Start and sweep are polar angles in the ellipse's own frame, whose x axis
/// points along `orientation`.
class ArcData : public nivu::PrimitiveData {
public:
    nivu::Point center() const { return ellipseCenter; }
    float maxRadius() const { return xRadius; }
    float minRadius() const { return yRadius; }
    float orientation() const { return xAxisAngle; }
    float startAngle() const { return start; }
    float sweepAngle() const { return sweep; }
    bool firstHasArrowHead() const { return firstArrowHead; }
    bool lastHasArrowHead() const { return lastArrowHead; }
    void setCenter(const nivu::Point& center) { ellipseCenter = center; }
    void setCenter(float x, float y) { setCenter(nivu::Point(x, y)); }
    void setMaxRadius(float radius) { xRadius = radius; }
    void setMinRadius(float radius) { yRadius = radius; }
    void setOrientation(float angle) { xAxisAngle = angle; }
    void setStartAngle(float angle) { start = angle; }
    void setSweepAngle(float angle) { sweep = angle; }
    void setFirstArrowHead(bool arrowHead) { firstArrowHead = arrowHead; }
    void setLastArrowHead(bool arrowHead) { lastArrowHead = arrowHead; }

    bool isClosed() const;
    bool isCircle() const;
    nivu::SharedPtr<nivu::Data> shared() const override;
    nivu::Path toPath(float step) const;

private:
    nivu::Point ellipseCenter;
    float xRadius = 0;
    float yRadius = 0;
    float xAxisAngle = 0;
    float start = 0;
    float sweep = 0;
    bool firstArrowHead = false;
    bool lastArrowHead = false;
};

}  // namespace kx
