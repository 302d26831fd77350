#include "sketch/beautifier/factories/implicitfactory.h"
#include "sketch/beautifier/stages.h"
#include "sketch/parameters/geometryuserparams.h"

namespace kx {
namespace {

using geometry::GeometryUserParams;

/// The ink from whose first point the arc's path is to start and at whose last it is to end. Not
/// that of several strokes which began or ended elsewhere than the arc does.
InkRange inkForEnds(const ArcData& arc, const InkRange& drawn) {
    const nivu::List<nivu::Path> strokes = drawn.extractPaths();
    if (strokes.size() < 2)
        return drawn;
    nivu::Path ends;
    ends.addSampledArc(arc.center(), arc.orientation(), arc.maxRadius(), arc.minRadius(),
                       arc.startAngle(), arc.sweepAngle(), 1);
    const float reach = ImplicitFactory::attractionTolerance(true, false);
    const bool fits = pointDistance(strokes.first().elementAt(0), ends.elementAt(0)) <= reach &&
                      pointDistance(strokes.last().lastElement(), ends.lastElement()) <= reach;
    return fits ? drawn : InkRange();
}

/// A stroke, by which the primitive is known as fresh; only a whole ellipse becomes an arc item.
/// Empty when the record is not that of such a primitive.
InkItem idealItem(const Segment& segment) {
    const Candidate primitive = segment.selectedCandidate();
    const nivu::SharedPtr<nivu::Data>& data = primitive.typeParams();
    const nivu::TimeStamp end = segment.timeStamp();
    const nivu::TimeStamp start = end.shifted(-static_cast<std::int64_t>(segment.duration()));
    InkItem item;
    if (primitive.type() == Candidate::Dot) {
        item = InkItem::createDot(data, start, end);
    } else if (primitive.type() == Candidate::Line) {
        item = InkItem::createLine(data, start, end);
    } else if (const auto* arc = dynamic_cast<const ArcData*>(data.get())) {
        item = InkItem::createArc(data, inkForEnds(*arc, segment.inkRange()), start, end);
        if (arc->isClosed() && !arc->isCircle())
            return item;
    }
    return InkItem::createStroke(item.path(), start, end);
}

/// The first primitive of a stroke keeps its data, and so its place on the page. The others are
/// new there.
void inheritUserParams(InkItem& item, const InkItem& drawn, TakenUserParams& taken) {
    nivu::SharedPtr<InkItemUserParams> params = drawn.userParams();
    InkItemUserParamsListener* const listener = drawn.userParamsListener();
    if (!params)
        return;
    if (auto* const geometric = dynamic_cast<GeometryUserParams*>(params.get())) {
        if (taken.insert(geometric).second || !geometric->getSplited())
            geometric->setSplited(true);
        else if (listener)
            params = listener->createUserParamsFrom(drawn, item, 0, nivu::Transform());
        else
            params = std::make_shared<GeometryUserParams>(*geometric, GeometryUserParams::noItemID);
    }
    item.setUserParams(params, listener);
}

}  // namespace

TakenUserParams userParamsOfBeautifiedInk(const InkField& field) {
    TakenUserParams taken;
    for (const InkItem& item : field.topLevelSegment().items()) {
        if (!item.is(InkItem::Stroke))
            taken.insert(item.userParams().get());
    }
    return taken;
}

Segment fontifyShapeSegment(int, const Segment& segment, void* context) {
    const Candidate selected = segment.selectedCandidate();
    const Candidate::Type type = selected.type();
    if (type == Candidate::Constraint)
        return segment;
    if (type != Candidate::Dot && type != Candidate::Line && type != Candidate::Arc)
        return recurseOnSelectedBranch(segment, fontifyShapeSegment, context);

    const InkRange ink = segment.inkRange();
    const nivu::List<InkItem> drawn = segment.items();
    if (drawn.isEmpty() || ink.has(InkItem::Dot) || ink.has(InkItem::Line) || ink.has(InkItem::Arc))
        return segment;
    InkItem item = idealItem(segment);
    if (item.isEmpty())
        return segment;
    inheritUserParams(item, drawn.first(), *static_cast<TakenUserParams*>(context));
    return segmentWith(selected, item);
}

}  // namespace kx
