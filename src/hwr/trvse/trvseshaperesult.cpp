/*
 * Turns the engine's shape document into an InkField. buildField walks the document's segments;
 * for each, buildSegment collects the ink and reads the first candidate, whose lines and arcs
 * become primitives inside one Shape candidate. The engine names ink by position in mSentStrokes,
 * so that list must still be the one the document was made from. Input shapes that the engine is
 * not to replace go in front of the new ones, the dots and constraints behind. An engine object
 * that can't be read ends or shortens its list and leaves what was read before it.
 */
#include "core/portable.h"
#include "hwr/trvse/primitiveink.h"
#include "hwr/trvse/trvseshape.h"
#include "ink/shapedata.h"

namespace kx {
namespace {

using engineapi::call;
using engineapi::Object;
using engineapi::ShapeCandidateInterface;
using engineapi::ShapeDocumentInterface;
using engineapi::ShapeSegmentInterface;
namespace type = engineapi::type;

// The one decoration value that buildPrimitive turns into an arrow head; any other leaves that end
// plain.
constexpr int32_t arrowHead = 1;

/// The best reading of a shape, null when it has none.
Object firstCandidate(_kxReference* engine, _kxReference* source) {
    if (call<&ShapeSegmentInterface::candidateCount>(engine, source) == -1)
        return {};
    Object candidate(engine, call<&ShapeSegmentInterface::candidate>(engine, source, 0));
    // buildCandidate asks the result for label, scores and primitives, which are calls of a shape
    // candidate, so an object of another type counts as no reading.
    if (kxGetType(engine, candidate.get()) != type::shapeCandidate)
        return {};
    return candidate;
}

/// The ideal path of a line or an arc; empty for anything else.
nivu::Path pathOf(const nivu::Data* data, float step) {
    // A dynamic_cast of null gives null, so a primitive without data falls through to the empty
    // path too.
    if (const auto* line = dynamic_cast<const LineData*>(data))
        return line->toPath(step);
    if (const auto* arc = dynamic_cast<const ArcData*>(data))
        return arc->toPath(step);
    return {};
}

/// Gives each primitive its own part of the shape's ink.
void divideInk(const InkRange& shape, nivu::List<Segment>& primitives) {
    // The ideal paths are sampled three times as finely as the ink: a sampling step of 6 asks for
    // paths with a step of 2.
    const float step = shape.samplingStep() / 3;
    nivu::List<nivu::Path> paths;
    for (const Segment& primitive : primitives) {
        const nivu::SharedPtr<nivu::Data> data = primitive.selectedCandidate().typeParams();
        if (!data)
            nivu::reportAssertion("src/hwr/trvse/trvseshape", 815);
        // An empty path is appended as well. Skipping it would shift the later entries, and
        // primitives would receive each other's ink below.
        paths.append(pathOf(data.get(), step));
    }
    // The loop after this needs one range for each path, in the order of the paths.
    const nivu::List<InkRange> inks = matchShapePrimitivesInkRange(shape, paths);
    for (int i = 0; i < primitives.size(); ++i)
        primitives[i].setInkRange(inks[i]);
}

// The candidate has to be selected after it is appended: divideInk reads a primitive through
// selectedCandidate.
Segment segmentOf(const InkRange& ink, const Candidate& candidate) {
    Segment segment;
    segment.setInkRange(ink);
    segment.append(candidate);
    segment.selectLastCandidate();
    return segment;
}

// Rounds to the nearest multiple of the precision by adding half a step before the conversion to
// int. With precision 0.01, 1.237 gives 123.7 + 0.5 = 124.2, then 124, then 1.24. With roundOutput
// off the value passes unchanged.
float roundOutputWithPrecision(float value, float precision) {
    if (!TRVSEShape::roundOutput)
        return value;
    return precision * static_cast<float>(nivu::toInt(value / precision + 0.5f));
}
float rounded(float length) {
    return roundOutputWithPrecision(length, 1.0f);
}
// Angles keep two decimals, since rounding them to whole numbers as lengths are would turn the
// shape visibly.
float roundedAngle(float angle) {
    return roundOutputWithPrecision(angle, 0.01f);
}

LineData lineOf(const _kxShapeLine& record) {
    LineData line;
    line.setP1(rounded(record.first.x), rounded(record.first.y));
    line.setP2(rounded(record.last.x), rounded(record.last.y));
    return line;
}

// The first radius is taken as the smaller one without a comparison, so the record has to hold
// them in that order.
ArcData arcOf(const _kxShapeArc& record) {
    ArcData arc;
    arc.setCenter(rounded(record.center.x), rounded(record.center.y));
    arc.setMinRadius(rounded(record.firstRadius));
    arc.setMaxRadius(rounded(record.secondRadius));
    arc.setOrientation(roundedAngle(record.orientation));
    arc.setStartAngle(roundedAngle(record.startAngle));
    arc.setSweepAngle(roundedAngle(record.sweepAngle));
    return arc;
}

// The type and the class of the data have to agree. pathOf goes by the class alone, while readers
// of the candidate see the type.
Candidate primitiveWith(const nivu::PrimitiveData& data, Candidate::Type type) {
    Candidate primitive;
    primitive.setType(type);
    primitive.setTypeParams(data.shared());
    return primitive;
}

}  // namespace

// Builds the whole drawing anew: shapes kept from the input, shapes from the engine, dots,
// constraints. The ink of the top segment is then widened to take in strokes that ended up in none
// of these.
InkField TRVSEShape::buildField(const InkField& input) const {
    const InkRange frozen = input.tagRange(InkTag::Frozen);
    nivu::List<Segment> parts;
    for (const Segment& shape : input.segments(Candidate::Shape)) {
        // A shape of strokes is kept only if all its ink is frozen. One that is frozen in part is
        // dropped here, and its strokes come back through the engine's segments or through the ink
        // union below.
        if (!shape.is(InkItem::Stroke) || frozen.contains(shape.inkRange()))
            parts.append(shape);
    }
    // A negative count simply runs the loop zero times.
    const int32_t count = call<&ShapeDocumentInterface::segmentCount>(handle(), mDocument.get());
    for (int32_t i = 0; i < count; ++i) {
        const Object shape(handle(),
                           call<&ShapeDocumentInterface::segment>(handle(), mDocument.get(), i));
        if (!shape)
            break;
        parts.append(buildSegment(shape.get()));
    }
    parts.extend(mDots);
    parts.extend(input.segments(Candidate::Constraint));
    Candidate drawing;
    drawing.setType(Candidate::HorizontalPair);
    drawing.setSegments(parts);

    InkField result = InkField::fromCandidate(drawing);
    // Should the engine leave ink out, it stays with the drawing.
    nivu::List<InkRange> ink = {result.topLevelSegment().inkRange(), frozen};
    for (const InkItem& item : input.items()) {
        if (item.is(InkItem::Stroke))
            ink.append(item);
    }
    Segment whole = result.topLevelSegment();
    // Most strokes are already in the ink of the result; the union takes them in once more without
    // doubling them.
    whole.setInkRange(InkRange::unionOf(ink));
    result.setTopLevelSegment(whole);
    InkLayout layout;
    layout.setModifiers(InkLayout::Sketch);
    result.setInkLayout(layout);
    return result;
}

// The ink is worked out first because buildCandidate needs it too, to hand it on to the
// primitives.
Segment TRVSEShape::buildSegment(_kxReference* source) const {
    const InkRange ink = inkOf(source);
    return segmentOf(ink, buildCandidate(source, ink));
}

// Translates the engine's stroke numbers and point ranges back into our ink. Nothing is taken on
// trust: a range with a failed call or a stroke number outside mSentStrokes is skipped, and the
// others still count.
InkRange TRVSEShape::inkOf(_kxReference* source) const {
    constexpr int32_t mostRanges = 1 << 16;  // more make no sense, and would take long
    const int32_t count = call<&ShapeSegmentInterface::inkCount>(handle(), source);
    InkRange ink;
    for (int32_t i = 0; i < std::min(count, mostRanges); ++i) {
        _kxShapeInk range = {};
        if (!call<&ShapeSegmentInterface::ink>(handle(), source, i, &range) || range.stroke < 0 ||
            range.stroke >= mSentStrokes.size())
            continue;
        const InkItem& stroke = mSentStrokes[range.stroke];
        const IntegerRange points(nivu::toInt(range.firstPoint), nivu::toInt(range.lastPoint));
        // Points that the stroke doesn't have are cut off. A range from 40 to 60 on a stroke whose
        // points end at 49 becomes 40 to 49, and one from 60 to 70 is dropped.
        if (const IntegerRange known = points.intersected(stroke.allPoints()); !known.isEmpty())
            ink.append(ItemRange(stroke, known));
    }
    return ink;
}

Candidate TRVSEShape::buildCandidate(_kxReference* source, const InkRange& ink) const {
    Candidate shape;
    shape.setType(Candidate::Shape);
    const Object best = firstCandidate(handle(), source);
    // Without a reading the result is a Shape with no parts, so buildSegment still keeps the ink
    // in the drawing.
    if (!best)
        return shape;
    // The scores belong to the engine's candidate as a whole, so each primitive is given the same
    // two numbers as the shape.
    const auto setScores = [&](Candidate& candidate) {
        candidate.setResemblanceScore(
            call<&ShapeCandidateInterface::resemblanceScore>(handle(), best.get()));
        candidate.setNormalizedRecognitionScore(
            call<&ShapeCandidateInterface::recognitionScore>(handle(), best.get()));
    };
    if (const Object label(handle(), call<&ShapeCandidateInterface::label>(handle(), best.get()));
        label) {
        const nivu::String text = engineapi::readText([&](_kxString* target) {
            return call<&engineapi::ShapeStringInterface::text>(handle(), label.get(), nullptr,
                                                                target);
        });
        ShapeData data;
        data.setShapeFromLabel(text.c_str());
        shape.setTypeParams(data.shared());
        setScores(shape);
    }
    nivu::List<Segment> primitives;
    const int32_t count = call<&ShapeCandidateInterface::primitiveCount>(handle(), best.get());
    for (int32_t i = 0; i < count; ++i) {
        const Object part(handle(),
                          call<&ShapeCandidateInterface::primitive>(handle(), best.get(), i));
        if (!part)
            break;
        Candidate primitive = buildPrimitive(part.get());
        setScores(primitive);
        // For now each primitive holds the ink of the whole shape. That is right for a lone one,
        // such as a circle; with two or more, divideInk replaces it by their shares.
        primitives.append(segmentOf(ink, primitive));
    }
    if (primitives.size() > 1)
        divideInk(ink, primitives);
    shape.setSegments(primitives);
    return shape;
}

// Picks the record by the engine's type of the object. A type not listed, or a data call that
// fails, leaves the switch and gives a candidate with neither type nor data.
Candidate TRVSEShape::buildPrimitive(_kxReference* source) const {
    switch (kxGetType(handle(), source)) {
        case type::shapeLine: {
            _kxShapeLine record = {};
            if (!call<&engineapi::ShapeLineInterface::data>(handle(), source, &record))
                break;
            return primitiveWith(lineOf(record), Candidate::Line);
        }
        case type::decoratedShapeLine: {
            _kxDecoratedShapeLine record = {};
            if (!call<&engineapi::DecoratedShapeLineInterface::data>(handle(), source, &record))
                break;
            LineData line = lineOf(record.line);
            line.setP1ArrowHead(record.firstDecoration == arrowHead);
            line.setP2ArrowHead(record.lastDecoration == arrowHead);
            return primitiveWith(line, Candidate::Line);
        }
        case type::shapeArc: {
            _kxShapeArc record = {};
            if (!call<&engineapi::ShapeArcInterface::data>(handle(), source, &record))
                break;
            // An ellipse that is nearly round becomes a circle with the mean radius. With an
            // ellipseRatio of 1.2, radii 10 and 11 have the ratio 1.1 and both become 10.5; radii
            // 10 and 13 stay. This comes before arcOf, so that the mean is taken of unrounded
            // radii.
            if (record.secondRadius / record.firstRadius < mConfig.ellipseRatio)
                record.firstRadius = record.secondRadius =
                    (record.firstRadius + record.secondRadius) / 2;
            return primitiveWith(arcOf(record), Candidate::Arc);
        }
        case type::decoratedShapeArc: {
            _kxDecoratedShapeArc record = {};
            if (!call<&engineapi::DecoratedShapeArcInterface::data>(handle(), source, &record))
                break;
            ArcData arc = arcOf(record.arc);
            arc.setFirstArrowHead(record.firstDecoration == arrowHead);
            arc.setLastArrowHead(record.lastDecoration == arrowHead);
            return primitiveWith(arc, Candidate::Arc);
        }
        default:
            break;
    }
    return Candidate();
}

}  // namespace kx
