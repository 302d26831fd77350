/*
 * Prepares what was drawn for being written back onto solved geometry. Arc records are brought
 * into one normal form, labels are carried from record to record, and walkAlong lays the pieces of
 * a line and its solved points out in one direction. For that it first turns pieces and arrow
 * heads to fit the direction, then sorts the points, and at last dealPieces assigns the pieces and
 * heads to them; the last step relies on both orders being the same.
 */
#include "sketch/items/drawnpieces.h"

#include <algorithm>
#include <cmath>

namespace kx::pieces {

using nivu::normalizedAngle;
using nivu::geom::halfPI;

namespace {

std::vector<LineStop> sortedStops(const ItemBridge& line, float direction) {
    nivu::List<ItemBridge::PointInfo> places;
    for (int i = 0; i < line.pointItems.size(); ++i) {
        const ItemPtr& point = line.pointItems[i];
        // The index i goes along with the position, so that the point can be found again after
        // sorting.
        if (isSolved(point) && point->asPoint())
            places.append(ItemBridge::createLinePointInfo(point->pointOut(), direction, i));
    }
    std::vector<LineStop> stops;
    for (const ItemBridge::PointInfo& place : places.sort(ItemBridge::pointPosOrder)) {
        const ItemPtr& point = line.pointItems[place.index];
        stops.push_back({point, point->pointOut(), place.position});
    }
    return stops;
}

/// Counts the ends of pieces along the stops, and leaves the arrow heads where it passes them.
void dealPieces(std::vector<LineStop>& stops, const std::vector<ItemBridge::ArrowHeads>& heads) {
    const int count = static_cast<int>(heads.size());
    // Starts before the first piece, so that the first end met opens piece 0. With two pieces and
    // extremity counts 1, 0, 1, 1, the stops get pieces 0, 0, 1 and 1: the second lies inside
    // piece 0, and the last runs on to 2 and is clamped. There must be at least one piece, or the
    // clamp would have no valid range.
    int piece = -1;
    for (LineStop& stop : stops) {
        const int ends = stop.point->asPoint()->extremityCount;
        stop.isJoint = ends != 0;
        // Whatever the counts say, the last stop and no other ends the last piece.
        const int reached = &stop == &stops.back() ? count : std::min(piece + ends, count - 1);
        // Each step passes the boundary between a piece and the next: the end of the one arrives
        // at this stop, the beginning of the other leaves it. The guards cover the boundaries
        // before the first piece and after the last.
        for (; piece < reached; ++piece) {
            stop.headBefore |= piece >= 0 && heads[piece].atEnd;
            stop.headAfter |= piece + 1 < count && heads[piece + 1].atBegin;
        }
        stop.piece = std::clamp(piece, 0, count - 1);
    }
}

}  // namespace

std::optional<ArcData> arcOf(const Record& record) {
    const auto* given = dynamic_cast<const ArcData*>(record.get());
    // The negated comparisons also turn away NaN, which a plain test for negative radii would let
    // through. One sum is enough to test the rest, since a NaN or infinite term leaves it not
    // finite.
    if (!given || !isFinite(given->center()) || !(given->maxRadius() >= 0) ||
        !(given->minRadius() >= 0) ||
        !std::isfinite(given->maxRadius() + given->minRadius() + given->orientation() +
                       given->startAngle() + given->sweepAngle()))
        return std::nullopt;

    ArcData arc = *given;
    // Turning the axis one way and the start angle the other leaves the drawn curve where it is.
    const auto turnAxis = [&arc](float turn) {
        arc.setOrientation(normalizedAngle(arc.orientation() + turn));
        arc.setStartAngle(normalizedAngle(arc.startAngle() - turn));
    };
    // Radii 2 and 5 with orientation and start 0 become 5 and 2 with orientation PI/2 and start
    // -PI/2, which begins at the same place. The radii are read from the given record, because the
    // first setter has already overwritten the copy.
    if (arc.minRadius() > arc.maxRadius()) {
        arc.setMaxRadius(given->minRadius());
        arc.setMinRadius(given->maxRadius());
        turnAxis(halfPI);
    }
    // On a circle the orientation only shifts the start: 0.3 with a start of 0.2 becomes 0 with a
    // start of 0.5.
    if (arc.isCircle() && arc.orientation() != 0)
        turnAxis(-arc.orientation());
    return arc;
}

ArcData circularArc(const nivu::Point& center, float radius, float start, float sweep) {
    ArcData arc;
    arc.setCenter(center);
    arc.setMaxRadius(radius);
    arc.setMinRadius(radius);
    arc.setStartAngle(start);
    arc.setSweepAngle(sweep);
    return arc;
}

float drawnSweep(const ItemBridge& bridge) {
    float sum = 0;
    for (int i = 0; i < bridge.inkItems.size(); ++i) {
        // Sweeps in opposite senses cancel: 1.0 and -0.25 give 0.75. Other primitives add nothing.
        if (const auto* arc = dynamic_cast<const ArcData*>(bridge.primitiveDataAt(i).get()))
            sum += arc->sweepAngle();
    }
    return sum;
}

float turnBetween(float from, float to, float sweep) {
    // From 0.2 to 0.5 the turn is 0.3 for a positive sweep; for a negative one it is -0.3 made
    // positive, the long way round. A sweep of zero counts as positive.
    return positiveAngle(sweep < 0 ? from - to : to - from);
}

Record givenRecord(const ItemBridge& bridge, int index) {
    return index >= 0 && index < bridge.primitiveData.size() ? bridge.primitiveData[index]
                                                             : nullptr;
}

bool hasLabel(const Record& record) {
    const auto* primitive = dynamic_cast<const nivu::PrimitiveData*>(record.get());
    return primitive && !primitive->label.isEmpty();
}

Record firstWithLabel(const Record& chosen, const std::vector<Record>& others) {
    const auto other = std::ranges::find_if(others, hasLabel);
    // Others are tried in list order. When none has a label the chosen record is returned, even if
    // it is empty.
    return hasLabel(chosen) || other == others.end() ? chosen : *other;
}

void takeLabel(nivu::PrimitiveData& primitive, const Record& from) {
    if (const auto* source = dynamic_cast<const nivu::PrimitiveData*>(from.get())) {
        primitive.label = source->label;
        primitive.displayValue = source->displayValue;
    }
    // Set even when there was no record to take a label from.
    primitive.valid = true;
}

std::optional<LineWalk> walkAlong(const ItemBridge& line, float direction) {
    const ItemPtr begin = line.point(SketchPoint::Begin, 0);
    const ItemPtr end = line.point(SketchPoint::End, 0);
    if (!isSolved(begin) || !isSolved(end) || line.inkItems.isEmpty())
        return std::nullopt;

    LineWalk walk;
    for (int i = 0; i < line.inkItems.size(); ++i)
        walk.pieces.push_back({line.inkItems[i], givenRecord(line, i)});
    std::vector<ItemBridge::ArrowHeads> heads = line.arrowHeads.vector();
    // Brings the copy to one entry per piece, as dealPieces takes the number of pieces from it.
    heads.resize(walk.pieces.size());
    // A negative x means that the line was drawn against the wanted direction. Reversing the order
    // is not enough then: each piece is also passed from its end to its beginning, so its two
    // heads change places.
    if (inTurnedFrame(end->pointOut() - begin->pointOut(), direction).x() < 0) {
        std::ranges::reverse(walk.pieces);
        std::ranges::reverse(heads);
        for (ItemBridge::ArrowHeads& head : heads)
            std::swap(head.atBegin, head.atEnd);
    }
    walk.stops = sortedStops(line, direction);
    dealPieces(walk.stops, heads);
    return walk;
}

}  // namespace kx::pieces
