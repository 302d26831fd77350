/*
 * Builds ink fields by hand from exact figures and lets the formatter beautify, mark and constrain
 * them, without an input method. Figures become typed primitives, these are grouped into a shape,
 * and the shape is appended to the parts of the top-level segment. The free functions return a
 * changed copy of the field, while Drawing keeps one field, replaces it at each step and returns
 * itself, so that steps can be chained. Places on the page stand for primitives: primitiveAt()
 * picks the nearest one, so the order of the steps decides what a place refers to.
 */
#include "support/sketch/sketchfield.h"

#include "sketch/beautifier/stages.h"
#include "sketch/items/planegeometry.h"
#include "support/sketch/figures.h"

namespace support::sketch {
namespace {

using kx::Candidate;
using kx::ConstraintData;
using kx::InkField;
using kx::InkItem;
using kx::InkRange;
using kx::Segment;

// A stroke lasts 300 ms and follows the one before after 700 ms, so strokes end one second apart.
constexpr std::int64_t strokeMs = 300;
constexpr std::int64_t pauseMs = 700;

Segment shapeOf(const nivu::List<Segment>& primitives) {
    Candidate shape;
    shape.setType(Candidate::Shape);
    shape.setSegments(primitives);
    // The shape covers just the ink of its primitives.
    return kx::segmentWith(shape, shape.inkRange());
}

InkField withParts(const InkField& field, const nivu::List<Segment>& parts) {
    Candidate drawing;
    drawing.setType(Candidate::HorizontalPair);
    drawing.setSegments(parts);
    // Only the top-level segment is replaced; whatever else the field carries stays as in the
    // copy.
    InkField result = field;
    result.setTopLevelSegment(kx::segmentWith(drawing, drawing.inkRange()));
    return result;
}

InkItem writtenItem(const Figure& figure, nivu::TimeStamp start, nivu::TimeStamp end) {
    if (std::dynamic_pointer_cast<kx::DotData>(figure))
        return InkItem::createDot(figure, start, end);
    if (std::dynamic_pointer_cast<kx::LineData>(figure))
        return InkItem::createLine(figure, start, end);
    // What is neither dot nor line is taken for an arc.
    return InkItem::createArc(figure, {}, start, end);
}

/// With a step of its own: the process-wide one is that of whichever page was beautified last.
InkItem drawnItem(const Figure& figure, nivu::TimeStamp start, nivu::TimeStamp end) {
    constexpr float step = 4;
    if (const auto dot = std::dynamic_pointer_cast<kx::DotData>(figure))
        return InkItem::createStroke(dot->toPath(step), start, end);
    if (const auto line = std::dynamic_pointer_cast<kx::LineData>(figure))
        return InkItem::createStroke(line->toPath(step), start, end);
    // The cast to a reference throws for a figure that is no arc, where the pointer casts above
    // merely give null.
    return InkItem::createStroke(dynamic_cast<kx::ArcData&>(*figure).toPath(step), start, end);
}

InkField withFigures(const InkField& field, const Figures& figures, decltype(drawnItem) itemOf) {
    // Starts from the youngest primitive already there, so that new figures are always younger. In
    // an empty field the first stroke runs from 700 to 1000 ms and the second from 1700 to 2000
    // ms.
    nivu::TimeStamp time(std::int64_t{0});
    for (const Segment& primitive : primitivesOf(field))
        time = std::max(time, primitive.timeStamp());
    nivu::List<Segment> primitives;
    for (const Figure& figure : figures) {
        time = time.shifted(pauseMs + strokeMs);
        primitives.append(primitiveSegment(figure, itemOf(figure, time.shifted(-strokeMs), time)));
    }
    // All figures of one call form a single new shape beside the earlier parts.
    return withSegment(field, shapeOf(primitives));
}

float distanceTo(const Segment& primitive, Point place) {
    // Remains the result for a primitive whose ink has no path points.
    float nearest = kx::farAway;
    for (const nivu::Path& path : primitive.inkRange().extractPaths()) {
        for (int i = 0; i < path.elementCount(); ++i) {
            // For the first element both ends of the segment are that element, so a path of a
            // single point still has a distance.
            const Point foot = nivu::nearestPointOfSegment(
                place, path.elementAt(std::max(i - 1, 0)), path.elementAt(i));
            nearest = std::min(nearest, nivu::pointDistance(place, foot));
        }
    }
    return nearest;
}

/// Across the primitive, a little aslant.
nivu::Path strokeAcross(const Segment& primitive, Point place) {
    const auto line =
        std::dynamic_pointer_cast<kx::LineData>(primitive.selectedCandidate().typeParams());
    // Arcs and dots have no direction of their own here and are crossed as if they were
    // horizontal.
    const float direction = line ? nivu::directionAngle(line->p1(), line->p2()) : 0;
    // Half the stroke goes 5 along the line and 12 across it, so the whole is 26 long with the
    // place at its middle.
    const Point half = kx::fromTurnedFrame({5, 12}, direction);
    return nivu::Path({place - half, place + half});
}

}  // namespace

Figure dot(Point place) {
    const auto data = std::make_shared<kx::DotData>();
    data->setPosition(place);
    return data;
}

Figure line(Point from, Point to) {
    return std::make_shared<kx::LineData>(figures::line(from, to));
}

Figure circle(Point center, float radius) {
    return ellipse(center, radius, radius);
}

Figure arc(Point center, float radius, float start, float sweep) {
    return ellipse(center, radius, radius, 0, start, sweep);
}

Figure ellipse(Point center, float radiusX, float radiusY, float turned, float start, float sweep) {
    // The angles arrive in degrees, also by way of arc(), and are turned into radians only here.
    return std::make_shared<kx::ArcData>(figures::ellipse(center, radiusX, radiusY, radians(turned),
                                                          radians(start), radians(sweep)));
}

Figures polygon(const std::vector<Point>& corners) {
    Figures sides;
    for (size_t i = 0; i < corners.size(); ++i)
        sides.push_back(line(corners[i], corners[(i + 1) % corners.size()]));
    return sides;
}

Segment primitiveSegment(const Figure& figure, const InkRange& ink) {
    Candidate primitive;
    primitive.setType(std::dynamic_pointer_cast<kx::DotData>(figure)   ? Candidate::Dot
                      : std::dynamic_pointer_cast<kx::ArcData>(figure) ? Candidate::Arc
                                                                       : Candidate::Line);
    primitive.setTypeParams(figure);
    return kx::segmentWith(primitive, ink);
}

InkField withSegment(const InkField& field, const Segment& segment) {
    // Takes the present parts over and adds the new one at the end, so earlier shapes and
    // constraints stay.
    nivu::List<Segment> parts = field.topLevelSegment().selectedCandidate().segments();
    parts.append(segment);
    return withParts(field, parts);
}

InkField withFresh(const InkField& field, const Figures& figures) {
    // The segments already know their figures, but their ink is still raw strokes, as before
    // beautifying.
    return withFigures(field, figures, drawnItem);
}

InkField withSettled(const InkField& field, const Figures& figures) {
    // The ink consists of finished dots, lines and arcs, as if it had been beautified earlier.
    return withFigures(field, figures, writtenItem);
}

InkField withRecord(const InkField& field, const ConstraintData& record, const InkRange& ink) {
    Candidate constraint;
    constraint.setType(Candidate::Constraint);
    // The ink range tells which items the constraint belongs to, so callers pass the ink of the
    // primitives concerned.
    constraint.setTypeParams(record.shared());
    return withSegment(field, kx::segmentWith(constraint, ink));
}

nivu::List<Segment> primitivesOf(const InkField& field) {
    return field.topLevelSegment().segmentsOfType(Candidate::Dot, Candidate::Line, Candidate::Arc);
}

Segment primitiveAt(const InkField& field, Point place) {
    const nivu::List<Segment> all = primitivesOf(field);
    // Guards the dereference below, since an empty list has no smallest element. Callers then get
    // a default segment.
    if (all.isEmpty())
        return {};
    return *std::ranges::min_element(all, {},
                                     [&](const Segment& one) { return distanceTo(one, place); });
}

Drawing& Drawing::draw(const Figures& figures) {
    field = withFresh(field, figures);
    return beautify();
}

Drawing& Drawing::beautify() {
    field = kx::SketchFormatter::fontifyShapesField(field, params);
    return *this;
}

Drawing& Drawing::erase(Point place) {
    // Taken before the field changes, as the ink range is what identifies the primitive in the
    // loop.
    const InkRange erased = primitiveAt(field, place).inkRange();
    nivu::List<Segment> kept;
    for (const Segment& primitive : primitivesOf(field)) {
        if (primitive.inkRange() != erased)
            kept.append(primitive);
    }
    // The primitives left over are joined into one shape, even if they came from several draws.
    // Constraints are all carried over, including those on the erased primitive, and beautify()
    // then works on the result.
    nivu::List<Segment> parts = {shapeOf(kept)};
    parts.extend(field.segments(Candidate::Constraint));
    // Has to replace the parts; withSegment() would add to them and keep the erased primitive.
    field = withParts(field, parts);
    return beautify();
}

Drawing& Drawing::loop(Point center, float radius) {
    InkRange touched;
    for (const Segment& primitive : primitivesOf(field)) {
        const auto arc =
            std::dynamic_pointer_cast<kx::ArcData>(primitive.selectedCandidate().typeParams());
        // An arc is also caught by its center: a circle of radius 50 around the loop's middle has
        // its outline 50 away, yet a loop of radius 10 touches it.
        if (distanceTo(primitive, center) < radius ||
            (arc && nivu::pointDistance(arc->center(), center) < radius))
            touched.append(primitive.inkRange());
    }
    nivu::Path path;
    path.addSampledArc(center, 0, radius, radius, 0, nivu::geom::twoPI, 24);
    return mark(ConstraintData::PointJunction, path, touched);
}

Drawing& Drawing::tick(Point place) {
    const Segment primitive = primitiveAt(field, place);
    return mark(ConstraintData::LengthEquality, strokeAcross(primitive, place),
                primitive.inkRange());
}

Drawing& Drawing::chevron(Point place) {
    const Segment primitive = primitiveAt(field, place);
    return mark(ConstraintData::Parallelism, strokeAcross(primitive, place), primitive.inkRange());
}

Drawing& Drawing::rightAngle(Point vertex, Point towards1, Point towards2) {
    return markAngle(ConstraintData::Perpendicularity, vertex, towards1, towards2);
}

Drawing& Drawing::angleMark(Point vertex, Point towards1, Point towards2) {
    return markAngle(ConstraintData::AngleEquality, vertex, towards1, towards2);
}

Drawing& Drawing::setLength(Point place, float length) {
    ConstraintData record(ConstraintData::LengthRatio, ConstraintData::LengthValue);
    record.value = length;
    record.setExplicit(true);
    record.isNew = true;
    record.gesturePoint = record.anchorPoint = place;
    // No gesture is drawn here. The record is put on the nearest primitive directly, marked as new
    // and explicit, and the beautifying that follows has to apply it.
    field = withRecord(field, record, primitiveAt(field, place).inkRange());
    return beautify();
}

Drawing& Drawing::setAngle(Point vertex, Point towards1, Point towards2, float degrees) {
    // The mark must come first, because the call that sets the value names no vertex and can only
    // go by what the field holds.
    angleMark(vertex, towards1, towards2);
    field = kx::SketchFormatter::setAngleValueConstraint(field, degrees);
    return beautify();
}

Drawing& Drawing::mark(ConstraintData::TangibleType type, const nivu::Path& path,
                       const InkRange& touched) {
    // The formatter takes the gesture's type and the touched ink as given, so nothing has to be
    // recognised from the path. The marks do not call beautify() afterwards, unlike draw() and
    // erase().
    field = kx::SketchFormatter::fontifyApplyGesture(field, params, {InkItem::createStroke(path)},
                                                     type, touched);
    return *this;
}

Drawing& Drawing::markAngle(ConstraintData::TangibleType type, Point vertex, Point towards1,
                            Point towards2) {
    // At most 25, and at most 0.7 of the shorter leg, so that the arc meets both legs before their
    // ends. Legs of 20 and 100 give the smallest of 25, 14 and 70, which is 14.
    const float radius = std::min({25.0f, 0.7f * nivu::pointDistance(vertex, towards1),
                                   0.7f * nivu::pointDistance(vertex, towards2)});
    const float start = nivu::directionAngle(vertex, towards1);
    nivu::Path path;
    path.addSampledArc(vertex, 0, radius, radius, start,
                       nivu::normalizedAngle(nivu::directionAngle(vertex, towards2) - start), 12);
    // The arc starts on the first leg and ends on the second, so the primitives nearest to its two
    // ends are the legs to be constrained.
    return mark(type, path,
                primitiveAt(field, path.elementAt(0))
                    .inkRange()
                    .united(primitiveAt(field, path.lastElement()).inkRange()));
}

}  // namespace support::sketch
