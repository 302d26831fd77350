/*
 * Translates shape kinds to and from their names and turns dots, lines and arcs into paths. One
 * table, indexed by the enum value, serves both directions of naming. The `toPath` methods put
 * arrow heads around the sampled curve, and the `shared` methods give an independent copy of the
 * record.
 */
#include "ink/shapedata.h"

#include <cmath>
#include <iterator>
#include <string_view>

namespace kx {

namespace {

// `label` is handed out, `engineLabel` is compared with the engine's text; they can differ, as in
// "mixed" and "mix".
struct ShapeName {
    const char* label;
    std::string_view engineLabel;
};

/// In the order of `ShapeData::Shapes`.
constexpr ShapeName shapeNames[] = {
    {"square", "square"},
    {"rectangle", "rectangle"},
    {"trapezoid", "trapezoid"},
    {"parallelogram", "parallelogram"},
    {"quadrilateral", "quadrilateral"},
    {"rhombus", "rhombus"},
    {"triangle", "triangle"},
    {"equilateralTriangle", "equilateral triangle"},
    {"isoscelesTriangle", "isosceles triangle"},
    {"rightTriangle", "right triangle"},
    {"rightIsoscelesTriangle", "right isosceles triangle"},
    {"polygon", "polygon"},
    {"polyline", "polyline"},
    {"circle", "circle"},
    {"ellipse", "ellipse"},
    {"line", "line"},
    {"dot", "dot"},
    {"arcOfEllipse", "arc of ellipse"},
    {"arcOfCircle", "arc of circle"},
    {"arrow", "arrow"},
    {"doubleArrow", "double arrow"},
    {"polylineArrow", "polyline arrow"},
    {"polylineDoubleArrow", "polyline double arrow"},
    {"curvedArrow", "curved arrow"},
    {"curvedDoubleArrow", "curved double arrow"},
    {"scratchout", "scratchout"},
    {"junk", "junk"},
    {"mixed", "mix"},
};
// A shape added without its row stops the build; the order of rows is not checked.
static_assert(std::size(shapeNames) == ShapeData::NoShape);

/// The arc's point at a polar angle.
nivu::Point arcPoint(const ArcData& arc, float angle) {
    // An arc with no sweep, whose first element is the point wanted.
    nivu::Path point;
    point.addSampledArc(arc.center(), arc.orientation(), arc.maxRadius(), arc.minRadius(), angle, 0,
                        0);
    return point.elementAt(0);
}

}  // namespace

nivu::String ShapeData::getShapeLabel() const {
    // Readers store any number as the shape.
    return shape >= 0 && shape < NoShape ? shapeNames[shape].label : "noShape";
}

void ShapeData::setShapeFromLabel(const char* engineLabel) {
    // Stays so for null and for a name that matches no row exactly.
    shape = NoShape;
    if (!engineLabel)
        return;
    for (int named = 0; named < NoShape; ++named) {
        if (shapeNames[named].engineLabel == engineLabel)
            shape = static_cast<Shapes>(named);
    }
}

nivu::SharedPtr<nivu::Data> ShapeData::shared() const {
    return std::make_shared<ShapeData>(*this);
}

nivu::SharedPtr<nivu::Data> DotData::shared() const {
    return std::make_shared<DotData>(*this);
}

// A single starting point, whatever the step.
nivu::Path DotData::toPath(float) const {
    nivu::Path path;
    path.startAt(dotPosition);
    return path;
}

nivu::SharedPtr<nivu::Data> LineData::shared() const {
    return std::make_shared<LineData>(*this);
}

nivu::Path LineData::toPath(float step) const {
    nivu::Path path;
    // The end that bears the head is passed first, then the end it points away from.
    if (p1ArrowHead)
        path.addArrowHead(firstEnd, secondEnd);
    path.addSampledLine(firstEnd, secondEnd, step);
    if (p2ArrowHead)
        path.addArrowHead(secondEnd, firstEnd);
    return path;
}

bool ArcData::isClosed() const {
    // 99 percent of a turn is enough, in either direction: 357 degrees is closed, 356 is not.
    return std::abs(sweep) >= 0.99f * nivu::geom::twoPI;
}

bool ArcData::isCircle() const {
    // An absolute tolerance: radii 50 and 50.005 make a circle, 50 and 50.02 don't.
    return std::abs(xRadius - yRadius) <= 0.01f;
}

nivu::SharedPtr<nivu::Data> ArcData::shared() const {
    return std::make_shared<ArcData>(*this);
}

nivu::Path ArcData::toPath(float step) const {
    nivu::Path path;
    // The head takes its direction from a point a little way along the arc: 6 degrees in for a
    // sweep of 64. `sweep` stands first so that the division is done in floats; 6 / 64 alone would
    // be 0.
    if (firstArrowHead)
        path.addArrowHead(arcPoint(*this, start), arcPoint(*this, start + sweep * 6 / 64));
    path.addSampledArc(ellipseCenter, xAxisAngle, xRadius, yRadius, start, sweep, step);
    // Likewise from the far end, with a point at 57 of 64 degrees.
    if (lastArrowHead)
        path.addArrowHead(arcPoint(*this, start + sweep), arcPoint(*this, start + sweep * 57 / 64));
    return path;
}

}  // namespace kx

namespace nivu {

// Set before any dynamic initialiser runs, so early readers find 10.
constinit std::atomic<float> PrimitiveData::DefaultSamplingStep{10};

}  // namespace nivu
