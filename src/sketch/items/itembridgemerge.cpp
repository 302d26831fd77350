// Which drawn primitives continue each other, and one bridge out of two solved ones.

#include <algorithm>
#include <cmath>

#include "ink/sketchstate.h"
#include "sketch/items/drawnpieces.h"
#include "sketch/items/itembridge.h"

namespace kx {

using namespace pieces;
using nivu::normalizedAngle;
using nivu::Point;
using nivu::geom::halfPI;
using nivu::geom::twoPI;
using PrimitiveInfo = ItemBridge::PrimitiveInfo;

namespace {

constexpr float slopePrecision = Item::SlopePrecision;

bool isSameLength(float a, float b) {
    return std::abs(a - b) < Item::LengthPrecision;
}

// Drawn primitives

PrimitiveInfo lineInfo(const Point& first, const Point& last) {
    // The frame is turned to the line's own direction, so both ends share one offset and the first
    // point's is enough. A line from (0, 2) to (5, 2) gets slope 0, start 0, end 5 and offset 2.
    PrimitiveInfo info;
    info.type = PrimitiveInfo::Line;
    info.firstPoint = first;
    info.lastPoint = last;
    info.slope = wrappedTowardsPi(directionAngle(first, last), slopePrecision);
    const Point turned = inTurnedFrame(first, info.slope);
    info.start = turned.x();
    info.offset = turned.y();
    info.end = inTurnedFrame(last, info.slope).x();
    return info;
}

PrimitiveInfo arcInfo(const ArcData& arc, const Point& first, const Point& last) {
    PrimitiveInfo info;
    info.type = PrimitiveInfo::Arc;
    info.firstPoint = first;
    info.lastPoint = last;
    info.start = arc.startAngle();
    info.end = addAngle(arc.startAngle(), arc.sweepAngle());
    info.slope = arc.sweepAngle();
    info.minRadius = arc.minRadius();
    info.maxRadius = arc.maxRadius();
    info.center = arc.center();
    info.arcCase = arc.sweepAngle() > 0 ? 2 : 1;
    return info;
}

// Type Other, the default, comes back for an empty path, for a first or last element that is not
// finite, and for an arc whose record yields no arc data. Such a primitive sorts after lines and
// arcs and is never merged.
PrimitiveInfo figureInfo(const InkItem& item) {
    const nivu::Path path = item.path();
    if (path.isEmpty() || !isFinite(path.elementAt(0)) || !isFinite(path.lastElement()))
        return PrimitiveInfo();
    if (item.is(InkItem::Line))
        return lineInfo(path.elementAt(0), path.lastElement());
    const std::optional<ArcData> arc =
        item.is(InkItem::Arc) ? arcOf(item.typeParams()) : std::nullopt;
    return arc ? arcInfo(*arc, path.elementAt(0), path.lastElement()) : PrimitiveInfo();
}

bool lineGoesBefore(const PrimitiveInfo& a, const PrimitiveInfo& b) {
    // Lines of one direction count as one run when they share an offset or when one ends where the
    // other begins. Within a run the start along the line decides, elsewhere the slope. Parallel
    // lines of exactly equal slope that are apart go before each other in neither direction.
    const bool onOneLine =
        std::abs(a.slope - b.slope) < slopePrecision &&
        (isSameLength(a.offset, b.offset) || isSamePoint(a.firstPoint, b.lastPoint) ||
         isSamePoint(b.firstPoint, a.lastPoint));
    return onOneLine ? a.start < b.start : a.slope < b.slope;
}

bool areOnOneCircle(const PrimitiveInfo& a, const PrimitiveInfo& b) {
    // Only the larger radius is compared, so this alone does not tell a circle from an ellipse;
    // arcContinues asks isOpenAndCircular for that.
    return isSamePoint(a.center, b.center) && isSameLength(a.maxRadius, b.maxRadius);
}

/// Arcs of one circle and one sense have no first: they stay in the order in which they come.
bool arcGoesBefore(const PrimitiveInfo& a, const PrimitiveInfo& b) {
    // The product is also 0 when one sweep is 0, so an empty arc goes along with either sense.
    const bool goRoundTogether = areOnOneCircle(a, b) && a.slope * b.slope >= 0;
    return !goRoundTogether && a.maxRadius < b.maxRadius;
}

// The order of the arguments matters: b has to begin where a ends. Two lines that merely share
// their first points do not continue each other.
bool lineContinues(const PrimitiveInfo& a, const PrimitiveInfo& b) {
    // The direction of a line that is much shorter than the other is known less well.
    constexpr float leastRatio = 0.01f, trustPerRatio = 10;
    const float lengthA = pointDistance(a.firstPoint, a.lastPoint);
    const float lengthB = pointDistance(b.firstPoint, b.lastPoint);
    // Two lines without length would make the ratio below 0 / 0. One alone gives ratio 0, which
    // leastRatio lifts to 0.01.
    if (lengthA == 0 && lengthB == 0)
        return false;
    const float shorter = std::min(lengthA, lengthB);
    const float ratio = shorter / std::max(lengthA, lengthB);
    // Full trust needs a ratio of at least 0.1. Lengths of 100 and 5 give ratio 0.05 and trust
    // 0.5, which doubles the allowed turn; at the floor of 0.01 it grows tenfold.
    const float trust = std::min(trustPerRatio * std::max(ratio, leastRatio), 1.0f);
    // Either end may lie beside the line by the length precision, which turns a tiny piece a lot.
    const float tolerance =
        std::max(slopePrecision / trust, 2 * Item::LengthPrecision / std::max(shorter, 1e-3f));
    return std::abs(a.slope - b.slope) < tolerance && isSamePoint(a.lastPoint, b.firstPoint);
}

bool isOpenAndCircular(const PrimitiveInfo& info) {
    // circularArc is given one radius only. The smaller one is put back afterwards, so that
    // isCircle judges the arc as it was drawn.
    ArcData arc = circularArc(info.center, info.maxRadius, info.start, info.slope);
    arc.setMinRadius(info.minRadius);
    return arc.isCircle() && !arc.isClosed();
}

bool arcContinues(const PrimitiveInfo& a, const PrimitiveInfo& b) {
    return areOnOneCircle(a, b) && std::abs(a.end - b.start) < slopePrecision &&
           (a.slope > 0) == (b.slope > 0) && isOpenAndCircular(a) && isOpenAndCircular(b);
}

// Solved lines

struct SolvedLine {
    float length() const { return pointDistance(from, to); }

    Point from;
    Point to;
    float direction;
};

// Reads solved positions, so the bridge must have its outputs; createMergedItemBridge checks that
// first. When both ends coincide they give no direction, and the solved slope stands in.
std::optional<SolvedLine> solvedLineOf(const ItemBridge& bridge) {
    const ItemPtr begin = bridge.point(SketchPoint::Begin, 0);
    const ItemPtr end = bridge.point(SketchPoint::End, 0);
    if (!begin || !end || !bridge.slope)
        return std::nullopt;
    const Point from = begin->pointOut(), to = end->pointOut();
    return SolvedLine{from, to, from == to ? bridge.slope->floatOut() : directionAngle(from, to)};
}

bool areCollinear(const SolvedLine& a, SolvedLine b) {
    // b is a copy, so turning it round leaves the caller's line alone. With a running towards 0
    // and b towards PI, the ends of b are swapped and both slopes can be compared directly.
    if (std::abs(normalizedAngle(a.direction - b.direction)) > halfPI)
        std::swap(b.from, b.to);
    const PrimitiveInfo infoA = lineInfo(a.from, a.to), infoB = lineInfo(b.from, b.to);
    if (std::abs(infoA.slope - infoB.slope) < slopePrecision &&
        isSameLength(infoA.offset, infoB.offset))
        return true;
    // Offsets are measured at the origin, and far from it the least turn sets them apart.
    const SolvedLine& longer = a.length() < b.length() ? b : a;
    const SolvedLine& shorter = a.length() < b.length() ? a : b;
    const auto liesOnLonger = [&](const Point& point) {
        return isSameLength(pointDistance(point, nearestPointOfLine(point, longer.from, longer.to)),
                            0);
    };
    // The swap above exchanged only the ends of b, not its direction, so the difference can still
    // be near half a turn; the fold takes that out.
    return std::abs(nivu::foldHalfTurn(a.direction - b.direction)) < slopePrecision &&
           liesOnLonger(shorter.from) && liesOnLonger(shorter.to);
}

bool leaveGap(const LineWalk& a, const LineWalk& b) {
    // At most one of the two differences is positive for walks that run forward. Stops from 0 to 5
    // and from 8 to 12 give max(-12, 3) = 3, a gap; an overlap gives a negative value. The negated
    // test makes a position that is not a number count as a gap.
    const float gap = std::max(a.stops.front().position - b.stops.back().position,
                               b.stops.front().position - a.stops.back().position);
    return !(gap < Item::LengthPrecision);
}

/// The first stop that lies beyond the position, by more than the precision.
template <class Stops>
auto stopBeyond(Stops& stops, float position) {
    // A binary search, so the stops must be in ascending order of position. Whoever inserts or
    // erases stops has to keep that order.
    return std::ranges::upper_bound(stops, position + Item::LengthPrecision, {},
                                    &LineStop::position);
}

/// Where a covered piece ended on the covering line, that line was cut only for its sake.
void dropCutFor(const LineStop& covered, std::vector<LineStop>& covering) {
    if (!covered.isJoint)
        return;
    // Only a stop that is no joint is erased, so a place where the covering line itself passes
    // from one piece to the next survives.
    const auto cut = std::ranges::find_if(covering, [&](const LineStop& stop) {
        return !stop.isJoint && isSameLength(stop.position, covered.position);
    });
    if (cut != covering.end())
        covering.erase(cut);
}

/// Keeps the arrow heads of a covered stop at their place, among the stops that cover it.
void keepHeads(const LineStop& covered, std::vector<LineStop>& covering) {
    // The stop just before this one is the last at or before the covered position. If there is
    // none, the covered stop lies ahead of the covering line and there is nothing to attach its
    // heads to.
    const auto beyond = stopBeyond(covering, covered.position);
    if (beyond == covering.begin() || (!covered.headBefore && !covered.headAfter))
        return;
    LineStop& before = *(beyond - 1);
    // A stop already stands here, so the heads are added to its own. It becomes a joint because
    // heads are kept per ink piece and a piece begins or ends only at a joint.
    if (isSameLength(before.position, covered.position)) {
        before.isJoint = true;
        before.headBefore |= covered.headBefore;
        before.headAfter |= covered.headAfter;
        return;
    }
    // With covering stops at 0 and 10 and a covered head at 4, a joint is put in at 4 that goes on
    // with the piece of the stop at 0. That piece must be read before the insertion, which may
    // move the stops and invalidate the reference.
    LineStop added = covered;
    added.isJoint = true;
    added.piece = before.piece;
    covering.insert(beyond, added);
}

/// The newer line whole, and of the older one what it leaves uncovered. The pieces are those of
/// both, covered or not.
LineWalk overlay(const LineWalk& older, LineWalk newer) {
    // The pieces of both walks end up in one list, the older first. With two older pieces, the
    // newer piece 0 becomes piece 2.
    for (LineStop& stop : newer.stops)
        stop.piece += static_cast<int>(older.pieces.size());
    // The older stops from `covered` up to, but not including, `uncovered` are replaced. Older
    // stops at 0, 4 and 10 under a newer line from 3 to 6 lose the 4, and the union has stops at
    // 0, 3, 6 and 10.
    const float coveredFrom = newer.stops.front().position - Item::LengthPrecision;
    const auto covered =
        std::ranges::upper_bound(older.stops, coveredFrom, {}, &LineStop::position);
    const auto uncovered = stopBeyond(older.stops, newer.stops.back().position);
    newer.stops.front().isJoint = newer.stops.back().isJoint = true;
    for (auto stop = covered; stop < uncovered; ++stop) {
        dropCutFor(*stop, newer.stops);
        keepHeads(*stop, newer.stops);
    }
    // A stop's piece is the ink from it to the next stop. Past the newer line's end the older ink
    // resumes, so that end takes the piece of the last older stop at or before it: in the example
    // above, the piece that began at 4.
    if (uncovered != older.stops.begin())
        newer.stops.back().piece = (uncovered - 1)->piece;

    LineWalk united{older.pieces, {older.stops.begin(), covered}};
    united.pieces.insert(united.pieces.end(), newer.pieces.begin(), newer.pieces.end());
    united.stops.insert(united.stops.end(), newer.stops.begin(), newer.stops.end());
    // The larger iterator is taken so that no older stop can enter the union twice, even if
    // `uncovered` came out ahead of `covered`.
    united.stops.insert(united.stops.end(), std::max(covered, uncovered), older.stops.end());
    // mergeLines relies on the first stop being a joint: it opens the first ink piece, whose heads
    // later stops add to.
    united.stops.front().isJoint = united.stops.back().isJoint = true;
    return united;
}

/// Hands the label of each wholly covered piece to the piece that covers it, if that has none.
void keepLabels(const LineWalk& older, LineWalk& united) {
    // Marks the pieces that still have ink in the union. The last stop starts no piece and is left
    // out. Indices of older pieces hold in both lists because overlay puts them first.
    std::vector<bool> isSeen(united.pieces.size());
    for (size_t i = 0; i + 1 < united.stops.size(); ++i)
        isSeen[united.stops[i].piece] = true;
    for (size_t i = 0; i + 1 < older.stops.size(); ++i) {
        const LineStop& stop = older.stops[i];
        const Record& label = older.pieces[stop.piece].record;
        if (isSeen[stop.piece] || !hasLabel(label))
            continue;
        // The clamp keeps the stop before `beyond` one that starts a piece, never the closing
        // stop. It needs at least two stops in the union.
        const auto beyond = std::clamp(stopBeyond(united.stops, stop.position),
                                       united.stops.begin() + 1, united.stops.end() - 1);
        Record& heir = united.pieces[(beyond - 1)->piece].record;
        // The first covered label along the line wins; later ones under the same piece are
        // dropped.
        if (hasLabel(heir))
            continue;
        // The label goes into a copy, since the record is shared with the bridge it came from. A
        // piece without a line record gets a fresh one.
        const auto* own = dynamic_cast<const LineData*>(heir.get());
        LineData labelled = own ? *own : LineData();
        takeLabel(labelled, label);
        heir = labelled.shared();
    }
}

// Solved arcs

/// An arc seen in the sense of growing angles.
struct Span {
    /// How far it is from this span's start to the other's.
    float leadOver(const Span& other) const { return positiveAngle(other.start - start); }
    // Without the shift, a span starting a hair before this one would seem almost a full turn
    // ahead. With tolerance 0.01, this from 1 over 1 and the other from 0.995 over 0.5, the left
    // side is 0.005 + 0.5, not about 6.78. The right side allows one tolerance for the shift and
    // one for the far end.
    bool holds(const Span& other, float tolerance) const {
        return positiveAngle(other.start - start + tolerance) + other.sweep <=
               sweep + 2 * tolerance;
    }
    bool leadsInto(const Span& other, float tolerance) const {
        return leadOver(other) <= sweep + tolerance;
    }
    bool isWhole() const { return sweep >= twoPI; }

    float start = 0;
    // A default span is a whole circle, whose `from` and `to` mean nothing.
    float sweep = twoPI;
    Point from;
    Point to;
};

std::optional<Span> spanOf(const ItemBridge& bridge, float tolerance) {
    float start = 0, sweep = 0;
    bridge.computeStartSweepAngle(start, sweep, tolerance);
    // Decided before the ends are looked up, because a closed figure may have no begin and end
    // points.
    if (std::abs(sweep) >= twoPI)
        return Span();
    const ItemPtr begin = bridge.point(SketchPoint::Begin, 0);
    const ItemPtr end = bridge.point(SketchPoint::End, 0);
    if (!begin || !end)
        return std::nullopt;
    // An arc of falling angles is read backwards. Start 1 and sweep -0.5 become start 0.5 and
    // sweep 0.5, and the ends change places with them.
    if (sweep < 0)
        return Span{normalizedAngle(start + sweep), -sweep, end->pointOut(), begin->pointOut()};
    return Span{start, sweep, begin->pointOut(), end->pointOut()};
}

/// The one of two bridges that stays. Without a label of its own it takes that of the other.
BridgePtr heirOf(const BridgePtr& heir, const BridgePtr& other) {
    const Record label = firstWithLabel(nullptr, other->primitiveData.vector());
    if (label && !std::ranges::any_of(heir->primitiveData, hasLabel)) {
        const Record labelled =
            dynamic_cast<const nivu::PrimitiveData&>(*heir->primitiveDataAt(0)).shared();
        takeLabel(dynamic_cast<nivu::PrimitiveData&>(*labelled), label);
        heir->primitiveData[0] = labelled;
    }
    return heir;
}

/// Of two spans of which neither holds the other; nothing when they do not meet.
std::optional<Span> unionOf(const Span& a, const Span& b, float tolerance) {
    // When each leads into the other, they close the circle: from 0 over 4 and from 3 over 4
    // overlap at both ends. This reading holds only because the caller has already dealt with one
    // span holding the other.
    const bool aLeads = a.leadsInto(b, tolerance), bLeads = b.leadsInto(a, tolerance);
    if (aLeads == bLeads)
        return aLeads ? std::optional(Span()) : std::nullopt;
    const Span& first = aLeads ? a : b;
    const Span& second = aLeads ? b : a;
    // A span from 0 over 2 and one from 1.5 over 2 unite to a sweep of 1.5 + 2 = 3.5, from the
    // first one's start to the second one's end.
    return Span{first.start, first.leadOver(second) + second.sweep, first.from, second.to};
}

}  // namespace

PrimitiveInfo ItemBridge::createPrimitiveInfo(const InkItem& item, int index) {
    // The count also rises for an arc that figureInfo turns down, and again on every further call
    // for the same item.
    if (item.is(InkItem::Arc))
        ++SketchState::globalID;  // ids in traces and stored constraints count one for each arc
    PrimitiveInfo info = figureInfo(item);
    // Index and time are set for primitives of type Other as well; primitiveInfoMergingOrder sorts
    // those by time.
    info.index = index;
    info.timeStamp = item.timeStamp();
    return info;
}

bool ItemBridge::primitiveInfoMergingOrder(const PrimitiveInfo& a, const PrimitiveInfo& b) {
    if (a.type != b.type)
        return a.type < b.type;
    if (a.type == PrimitiveInfo::Line)
        return lineGoesBefore(a, b);
    return a.type == PrimitiveInfo::Arc ? arcGoesBefore(a, b) : a.timeStamp < b.timeStamp;
}

bool ItemBridge::canMerge(const PrimitiveInfo& a, const PrimitiveInfo& b) {
    if (a.type != b.type)
        return false;
    return a.type == PrimitiveInfo::Line ? lineContinues(a, b)
                                         : a.type == PrimitiveInfo::Arc && arcContinues(a, b);
}

bool ItemBridge::wasDrawnBefore(const BridgePtr& a, const BridgePtr& b) {
    // Equal times are settled by the first ink point, then by the draw index. If all three agree,
    // neither was drawn before the other.
    const nivu::TimeStamp timeA = a->inkRange.timeStamp(), timeB = b->inkRange.timeStamp();
    if (timeA != timeB)
        return timeA < timeB;
    const int pointA = a->inkRange.begin().point(), pointB = b->inkRange.begin().point();
    return pointA != pointB ? pointA < pointB : a->drawIndex < b->drawIndex;
}

BridgePtr ItemBridge::createMergedItemBridge(const BridgePtr& a, const BridgePtr& b,
                                             float lengthTolerance, float angleTolerance) {
    if (!a || !b || !a->hasOutput() || !b->hasOutput())
        return nullptr;
    if (a->isLine() && b->isLine())
        return mergeLines(*a, *b);
    if (a->isCircular() && b->isCircular())
        return mergeArcs(a, b, lengthTolerance, angleTolerance);
    return nullptr;
}

BridgePtr ItemBridge::mergeLines(const ItemBridge& a, const ItemBridge& b) {
    const std::optional<SolvedLine> lineA = solvedLineOf(a), lineB = solvedLineOf(b);
    if (!lineA || !lineB || !areCollinear(*lineA, *lineB))
        return nullptr;
    // On equal times b counts as the older one, so a is laid over it.
    const bool aIsOlder = a.inkRange.timeStamp() < b.inkRange.timeStamp();
    // Both walks use the older line's direction, which makes their positions comparable and lets
    // the merged line run the way the older one did.
    const float direction = (aIsOlder ? lineA : lineB)->direction;
    const std::optional<LineWalk> older = walkAlong(aIsOlder ? a : b, direction);
    const std::optional<LineWalk> newer = walkAlong(aIsOlder ? b : a, direction);
    if (!older || !newer || leaveGap(*older, *newer))
        return nullptr;
    LineWalk united = overlay(*older, *newer);
    keepLabels(*older, united);

    const BridgePtr merged = std::make_shared<ItemBridge>();
    merged->kind = Kind::Line;
    nivu::List<ArrowHeads> heads;
    for (const LineStop& stop : united.stops) {
        const bool isFirst = &stop == &united.stops.front(), isLast = &stop == &united.stops.back();
        merged->addNewPoint(isFirst  ? SketchPoint::Begin
                            : isLast ? SketchPoint::End
                                     : SketchPoint::Internal,
                            stop.at, stop.isJoint ? 1 : 0);
        // The head before a stop belongs to the ink that ends there. It must be noted before the
        // next piece is appended, while that ink is still the last in the list.
        if (!isFirst)
            heads.last().atEnd |= stop.headBefore;
        // Each joint but the last opens one ink piece; stops that are no joints only add a point
        // within it.
        if (stop.isJoint && !isLast) {
            merged->appendInk(united.pieces[stop.piece].item, united.pieces[stop.piece].record);
            heads.append({stop.headAfter, false});
        }
    }
    merged->arrowHeads = heads;
    merged->measureLine();
    merged->drawId = (aIsOlder ? a : b).drawId;
    // The points were made from solved positions. Copying them to the outputs makes the new bridge
    // a solved one, so it can itself be merged again.
    merged->setOutFromIn();
    return merged;
}

BridgePtr ItemBridge::mergeArcs(const BridgePtr& a, const BridgePtr& b, float lengthTolerance,
                                float angleTolerance) {
    const ItemPtr centerA = a->point(SketchPoint::Center, 0);
    const ItemPtr centerB = b->point(SketchPoint::Center, 0);
    // The ink of a is required because the user parameters of the new arc are taken from its first
    // item.
    if (!centerA || !centerB || !a->length || !b->length || a->inkItems.isEmpty())
        return nullptr;
    const Point center = centerA->pointOut();
    const float radius = a->length->floatOut();
    // Centre and radius of the result are those of a, so swapping the arguments can shift it
    // within the tolerances. The negated comparison also turns down a radius that is not a number.
    if (!isSamePoint(center, centerB->pointOut()) ||
        !(std::abs(radius - b->length->floatOut()) < lengthTolerance))
        return nullptr;

    const std::optional<Span> spanA = spanOf(*a, angleTolerance),
                              spanB = spanOf(*b, angleTolerance);
    if (!spanA || !spanB)
        return nullptr;
    if (spanA->isWhole() || spanB->isWhole())
        return spanA->isWhole() ? heirOf(a, b) : heirOf(b, a);
    // If each holds the other within the tolerance, the larger sweep stays; on equal sweeps it is
    // b.
    if (spanA->holds(*spanB, angleTolerance) || spanB->holds(*spanA, angleTolerance))
        return spanA->sweep > spanB->sweep ? heirOf(a, b) : heirOf(b, a);
    const std::optional<Span> united = unionOf(*spanA, *spanB, angleTolerance);
    if (!united)
        return nullptr;

    // Spans run in the sense of growing angles, so the united arc has a positive sweep even when
    // both arcs were drawn the other way.
    ArcData arc = circularArc(center, radius, united->start, united->sweep);
    nivu::List<Record> given = a->primitiveData;
    given.extend(b->primitiveData);
    takeLabel(arc, firstWithLabel(givenRecord(*a, 0), given.vector()));
    InkItem item = InkItem::createArc(arc.shared(), InkRange(), a->inkRange.timeStamp());
    item.setUserParams(a->inkItems.first().userParams(), a->inkItems.first().userParamsListener());

    const BridgePtr merged = std::make_shared<ItemBridge>();
    merged->kind = united->isWhole() ? Kind::Circle : Kind::CircularArc;
    merged->appendInk(item, item.typeParams());
    // Two arcs that close the circle lose their ends: the result then has only its centre as a
    // point.
    if (!united->isWhole()) {
        merged->addNewPoint(SketchPoint::Begin, united->from, 0);
        merged->addNewPoint(SketchPoint::End, united->to, 0);
    }
    merged->addNewPoint(SketchPoint::Center, center, 0);
    merged->length = std::make_shared<Length>(merged, radius);
    merged->drawId = a->drawId;
    merged->setOutFromIn();
    return merged;
}

}  // namespace kx
