// What the gestures do to a drawing.

#include "im/sketch/sketchprivate.h"
#include "ink/shapedata.h"
#include "sketch/beautifier/sketchformatter.h"

namespace kx {
namespace {

void calculateKeptPrimitives(const InkField& field, const InkRange& erased,
                             nivu::List<Segment>& kept) {
    for (const Segment& primitive :
         field.topLevelSegment().segmentsOfType(Candidate::Dot, Candidate::Line, Candidate::Arc)) {
        // One touch is enough: a primitive that shares ink with the erased range is dropped whole,
        // not cut.
        if (!primitive.inkRange().intersects(erased))
            kept.append(primitive);
    }
}

/// By their marks alone: the beautifier drops those that have lost a primitive.
void calculateKeptConstraints(const InkField& field, const InkRange& erased,
                              nivu::List<Segment>& kept) {
    for (const Segment& constraint : field.segments(Candidate::Constraint)) {
        // The filter leaves just the marks in the comparison, so erasing other ink of the segment
        // does not drop the constraint here.
        if (!constraint.inkRange().filtered(InkItem::Constraint).intersects(erased))
            kept.append(constraint);
    }
}

// Both scores are 1 because the parts were recognised earlier and are only being regrouped.
Candidate certainCandidate(Candidate::Type type, const nivu::List<Segment>& parts) {
    Candidate candidate;
    candidate.setType(type);
    candidate.setResemblanceScore(1);
    candidate.setNormalizedRecognitionScore(1);
    candidate.setSegments(parts);
    return candidate;
}

}  // namespace

// Rebuilds the field from what survives instead of cutting ink out of it. The kept primitives go
// into one mixed shape, the kept constraints follow it, and together they make a new field. Erase
// one of three lines, and the shape holds the other two; when no primitive survives, the shape is
// still made, with no parts.
InkField SketchPrivate::defaultEraseGesture(const InkField& field, const InkRange& range, bool) {
    nivu::List<Segment> primitives;
    calculateKeptPrimitives(field, range, primitives);
    Candidate shape = certainCandidate(Candidate::Shape, primitives);
    shape.setTypeParams(ShapeData(ShapeData::Mixed).shared());
    nivu::List<Segment> parts = {Segment::fromCandidate(shape)};
    calculateKeptConstraints(field, range, parts);

    InkField kept = InkField::fromCandidate(certainCandidate(Candidate::HorizontalPair, parts));
    // The new field is built from the kept parts, so the strokes that still wait have to be
    // carried over separately.
    kept.setPendingStrokes(field.pendingStrokes());
    // No strokes, no constraint type and an empty range: erasing asks the formatter for no new
    // constraint.
    return SketchFormatter::fontifyApplyGesture(kept, geometryParameters(), {},
                                                ConstraintData::NoTangibleType, {});
}

InkField SketchPrivate::defaultJunctionGesture(const InkField& field, const InkRange& range) {
    return constrained(field, ConstraintData::PointJunction, range);
}

InkField SketchPrivate::defaultPerpendicularGesture(const InkField& field, const InkRange& range) {
    return constrained(field, ConstraintData::Perpendicularity, range);
}

InkField SketchPrivate::defaultAngleGesture(const InkField& field, const InkRange& range) {
    return constrained(field, ConstraintData::AngleEquality, range);
}

InkField SketchPrivate::defaultParallelGesture(const InkField& field, const InkRange& range) {
    return constrained(field, ConstraintData::Parallelism, range);
}

InkField SketchPrivate::defaultLengthEqualityGesture(const InkField& field, const InkRange& range) {
    return constrained(field, ConstraintData::LengthEquality, range);
}

// Unlike erasing, this passes the field on unchanged, together with the strokes of the gesture.
// The gestures that use it differ only in the constraint type they name.
InkField SketchPrivate::constrained(const InkField& field, ConstraintData::TangibleType type,
                                    const InkRange& range) const {
    return SketchFormatter::fontifyApplyGesture(field, geometryParameters(), gestureStrokes(), type,
                                                range);
}

}  // namespace kx
