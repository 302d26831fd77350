/*
 * Turns arcs, lines and points into engine items and back, and samples them as polylines. Arcs and
 * lines keep the engine's initializer record as their value, so reading fills that record and
 * writing hands it over as it stands. A point keeps only its position and builds a record for each
 * write.
 */
#include "document/storable/primitives.h"

#include "hwr/enginecalls.h"

namespace nivu {

using namespace engineapi;

namespace {

// Written for the ends of a line and compared in the getters. Another value read from the engine
// counts as no arrow head there, but stays in the record and is written back unchanged.
constexpr uint32_t arrowHead = 1;
constexpr int defaultArcSamples = 64;

// A template because arcs and lines have different record types that share these two field names.
template <class Record>
void readDecorations(Reference engine, Reference item, Record& record) {
    record.firstDecoration = call<&PrimitiveInterface::firstDecoration>(engine, item);
    record.lastDecoration = call<&PrimitiveInterface::lastDecoration>(engine, item);
}

}  // namespace

// Arcs

ArcPrimitivePrivate::ArcPrimitivePrivate(float centerX, float centerY, float maxRadius,
                                         float minRadius, float orientation, float startAngle,
                                         float sweepAngle, long itemID)
    : IInkStorablePrivate(itemID) {
    // Sets the geometry alone. The decorations keep their initial 0, so an arc made from numbers
    // has no arrow heads, and one read from the engine may have them.
    values.arc = {{centerX, centerY}, maxRadius, minRadius, orientation, startAngle, sweepAngle};
}

ArcPrimitivePrivate::ArcPrimitivePrivate(Reference engine, Reference ink, Reference item)
    : IInkStorablePrivate(engine, ink, item) {
    // Fills the geometry part of the record, hence the size of `values.arc` and not of `values`;
    // the decorations need calls of their own.
    call<&PrimitiveInterface::data>(engine, item, &values.arc, sizeof values.arc);
    readDecorations(engine, item, values);
}

Reference ArcPrimitivePrivate::createEngineInkStroke(Reference engine) const {
    return kxCreateObjectEx(engine, type::arcPrimitive, &values, sizeof values);
}

ArcPrimitive::ArcPrimitive(float centerX, float centerY, float maxRadius, float minRadius,
                           float orientation, float startAngle, float sweepAngle)
    : IInkStorable(new ArcPrimitivePrivate(centerX, centerY, maxRadius, minRadius, orientation,
                                           startAngle, sweepAngle, -1)) {}

// Duplicates the private part, which carries the id, the geometry and the decorations along. The
// copy has a part of its own, whereas an assignment shares it.
ArcPrimitive::ArcPrimitive(const ArcPrimitive& other)
    : IInkStorable(new ArcPrimitivePrivate(other.part<ArcPrimitivePrivate>())) {}

bool ArcPrimitive::firstHasArrowHead() const {
    return record().firstDecoration == arrowHead;
}

bool ArcPrimitive::lastHasArrowHead() const {
    return record().lastDecoration == arrowHead;
}

Path ArcPrimitive::path(int samples) const {
    Path sampled;
    // Only -1 is replaced by the default; other counts are passed on as given.
    sampled.addSampledArc(center(), orientation(), maxRadius(), minRadius(), startAngle(),
                          sweepAngle(), samples == -1 ? defaultArcSamples : samples);
    return sampled;
}

// Lines

LinePrimitivePrivate::LinePrimitivePrivate(float x1, float y1, bool firstHasArrowHead, float x2,
                                           float y2, bool lastHasArrowHead, long itemID)
    : IInkStorablePrivate(itemID) {
    // A line from (0, 0) with an arrow head to (5, 0) without one gives first (0, 0), last (5, 0),
    // firstDecoration 1 and lastDecoration 0.
    values.line = {{x1, y1}, {x2, y2}};
    values.firstDecoration = firstHasArrowHead ? arrowHead : 0;
    values.lastDecoration = lastHasArrowHead ? arrowHead : 0;
}

LinePrimitivePrivate::LinePrimitivePrivate(Reference engine, Reference item)
    : IInkStorablePrivate(-1) {
    call<&PrimitiveInterface::data>(engine, item, &values.line, sizeof values.line);
    readDecorations(engine, item, values);
}

Reference LinePrimitivePrivate::createEngineInkStroke(Reference engine) const {
    return kxCreateObjectEx(engine, type::linePrimitive, &values, sizeof values);
}

LinePrimitive::LinePrimitive(float x1, float y1, bool firstHasArrowHead, float x2, float y2,
                             bool lastHasArrowHead)
    : IInkStorable(
          new LinePrimitivePrivate(x1, y1, firstHasArrowHead, x2, y2, lastHasArrowHead, -1)) {}

LinePrimitive::LinePrimitive(const LinePrimitive& other)
    : IInkStorable(new LinePrimitivePrivate(other.part<LinePrimitivePrivate>())) {}

bool LinePrimitive::firstHasArrowHead() const {
    return record().firstDecoration == arrowHead;
}

bool LinePrimitive::lastHasArrowHead() const {
    return record().lastDecoration == arrowHead;
}

Path LinePrimitive::path(int samples) const {
    Path sampled;
    // Unlike for arcs, -1 is not replaced here but reaches addSampledLine as it is.
    sampled.addSampledLine(p1(), p2(), samples);
    return sampled;
}

// Points

PointPrimitivePrivate::PointPrimitivePrivate(Reference engine, Reference item)
    : IInkStorablePrivate(-1) {
    call<&PrimitiveInterface::data>(engine, item, &position, sizeof position);
}

Reference PointPrimitivePrivate::createEngineInkStroke(Reference engine) const {
    const _kxPointInitializer record = {position, nullptr, unit};
    return kxCreateObjectEx(engine, type::pointPrimitive, &record, sizeof record);
}

// The sample count has no effect: the path is the one point.
Path PointPrimitive::path(int) const {
    return Path(std::vector<Point>{point()});
}

}  // namespace nivu
