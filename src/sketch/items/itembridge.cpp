/*
 * Turns drawn ink into the items that the solver works on, and keeps both together.
 * `createItemBridge` records the ink and then builds points, slope and length from it;
 * `addPrimitive` lets a further line or circular arc continue the figure and replaces its end
 * point. Queries select points by position, measure distances to the drawn or solved figure, and
 * place points along a line or an arc. Items are made with `shared_from_this`, so a shared pointer
 * must own the bridge before they are built.
 */
#include "sketch/items/itembridge.h"

#include <algorithm>
#include <cmath>

#include "core/portable.h"
#include "ink/inkdump.h"
#include "ink/sketchstate.h"
#include "ink/tree/segment.h"
#include "sketch/constraints/constraint.h"
#include "sketch/items/drawnpieces.h"

namespace kx {

using nivu::Point;
using nivu::geom::PI;
using nivu::geom::twoPI;
using pieces::Record;

namespace {

template <class Figure>
bool is(const Record& record) {
    // An empty record is of no figure, as the cast of a null pointer gives null.
    return dynamic_cast<const Figure*>(record.get()) != nullptr;
}

/// The record that gives an item's figure.
const Record& figureOf(const InkItem& item, const Record& given) {
    // For dots, lines and arcs the item's own record comes first, and the given one only fills in.
    // The result may refer to `given`, so it must be read before that is moved away.
    const bool isPrimitive =
        item.is(InkItem::Dot) || item.is(InkItem::Line) || item.is(InkItem::Arc);
    return isPrimitive && item.typeParams() ? item.typeParams() : given;
}

bool hasUsableEnds(const nivu::Path& path) {
    // One test covers both ends, since a NaN or infinite coordinate makes the distance NaN or
    // infinite as well.
    return !path.isEmpty() && std::isfinite(pointDistance(path.elementAt(0), path.lastElement()));
}

bool isSelected(const ItemPtr& item, SketchPoint::Positions mask) {
    const SketchPoint* point = item ? item->asPoint() : nullptr;
    return point && mask.has(point->position());
}

/// Reads the drawn or the solved values of a bridge; what is missing reads as NaN.
struct Measure {
    Point point(SketchPoint::Position position, int n = 0) const {
        const ItemPtr item = bridge.point(position, n);
        if (!item || (solved && !item->hasOutput()))
            return Point(NAN, NAN);
        return solved ? item->pointOut() : item->pointIn();
    }

    float length() const {
        if (!bridge.length || (solved && !bridge.length->hasOutput()))
            return NAN;
        return solved ? bridge.length->floatOut() : bridge.length->floatIn();
    }

    bool isBesideArc(const Point& p) const {
        const Point center = bridge.isCircular() ? point(SketchPoint::Center)
                                                 : Point::middle(point(SketchPoint::Focal, 0),
                                                                 point(SketchPoint::Focal, 1));
        const Point begin = point(SketchPoint::Begin), end = point(SketchPoint::End);
        // Without both ends there is no sweep to compare with, so every point counts as beside the
        // arc.
        if (!isFinite(begin) || !isFinite(end))
            return true;
        const float start = directionAngle(center, begin);
        const float sense = pieces::drawnSweep(bridge);
        const float turn = pieces::turnBetween(start, directionAngle(center, end), sense);
        // The turn is measured without a sign in the drawn sense, and gets its sign back here for
        // arcs that run the negative way.
        return !isAngleInArc(directionAngle(center, p), start, sense < 0 ? -turn : turn);
    }

    float distanceToFigure(const Point& p) const {
        if (bridge.isDot())
            return pointDistance(p, point(SketchPoint::Center));
        if (bridge.isLine())
            return pointDistance(
                p, nearestPointOfSegment(p, point(SketchPoint::Begin), point(SketchPoint::End)));
        // An arc is measured only for its drawn values and only within its sweep; elsewhere it
        // counts as out of reach.
        if (bridge.isArc() && (solved || isBesideArc(p)))
            return farAway;
        if (bridge.isCircular())
            return std::abs(pointDistance(p, point(SketchPoint::Center)) - length());
        // On an ellipse, the distances to the foci add up to `length`. With foci at (-3, 0) and
        // (3, 0) and length 10, the point (7, 0) gives 4 + 10 = 14 and so a distance of 2. That is
        // exact on the long axis and an estimate elsewhere.
        const float viaPoint = pointDistance(p, point(SketchPoint::Focal, 0)) +
                               pointDistance(p, point(SketchPoint::Focal, 1));
        return std::abs(viaPoint - length()) * 0.5f;
    }

    float distanceTo(const Point& p) const {
        const float distance = distanceToFigure(p);
        // Missing values arrive here as NaN, which would make comparisons of distances
        // meaningless.
        return std::isfinite(distance) ? distance : farAway;
    }

    const ItemBridge& bridge;
    bool solved;
};

/// Null for a bridge of no kind.
const char* kindLabel(const ItemBridge& bridge) {
    if (bridge.isDot())
        return "Dot bridge   ";
    if (bridge.isLine())
        return "Line bridge  ";
    if (bridge.isArc())
        return "Arc bridge   ";
    if (bridge.isEllipse())
        return "Elips bridge ";
    return bridge.isCircle() ? "Circl bridge " : nullptr;
}

}  // namespace

ItemBridge::ItemBridge() : id(SketchState::globalID++) {}

BridgePtr ItemBridge::createItemBridge(const InkItem& item, Record data, int index) {
    const BridgePtr bridge = std::make_shared<ItemBridge>();
    // The ink goes in first because `buildItems` reads the first ink item and its record. When
    // that ink is unusable, the bridge is still returned, but without items.
    bridge->appendInk(item, std::move(data));
    bridge->drawId = bridge->drawIndex = index;
    bridge->buildItems();
    return bridge;
}

bool ItemBridge::addPrimitive(const InkItem& item, Record data, int index) {
    const nivu::Path drawn = item.path();
    if (!hasUsableEnds(drawn))
        return false;
    const Record& figure = figureOf(item, data);
    const std::optional<ArcData> arc = pieces::arcOf(figure);
    // Both continuations make their checks before their first change, so a refusal leaves the
    // bridge as it was. Only the last point of the new ink is passed on; whether the pieces belong
    // together is for the caller to know.
    const bool taken = arc ? continueArc(*arc, drawn.lastElement())
                           : is<LineData>(figure) && continueLine(drawn.lastElement());
    if (!taken)
        return false;
    // `figure` may refer to `data`, which is therefore moved only after its last use.
    appendInk(item, std::move(data));
    drawIndex = std::min(drawIndex, index);
    return true;
}

void ItemBridge::removePoint(const ItemPtr& point) {
    pointItems.remove(static_cast<int>(std::ranges::find(pointItems, point) - pointItems.begin()));
}

Record ItemBridge::primitiveDataAt(int index) const {
    if (index < 0 || index >= inkItems.size())
        return nullptr;
    return figureOf(inkItems[index], pieces::givenRecord(*this, index));
}

nivu::Path ItemBridge::path() const {
    nivu::Path joined = inkItems.isEmpty() ? nivu::Path() : inkItems.first().path();
    for (int i = 1; i < inkItems.size(); ++i) {
        const nivu::Path further = inkItems[i].path();
        // The first point of each further item is included, so a gap between two items becomes a
        // straight line.
        for (const Point& point : further.points())
            joined.lineTo(point);
    }
    return joined;
}

Segment ItemBridge::segmentAt(int index) const {
    Segment segment;
    if (index < 0 || index >= inkItems.size())
        return segment;
    const Record figure = primitiveDataAt(index);
    Candidate candidate;
    // Whatever is neither a dot nor a line becomes an arc, including full circles and ellipses.
    candidate.setType(is<DotData>(figure)    ? Candidate::Dot
                      : is<LineData>(figure) ? Candidate::Line
                                             : Candidate::Arc);
    candidate.setTypeParams(figure);
    segment.append(candidate);
    segment.selectLastCandidate();
    segment.setInkRange(InkRange(inkItems[index]));
    return segment;
}

ItemList ItemBridge::points(SketchPoint::Positions mask) const {
    ItemList selected;
    selected.reserve(pointItems.size());
    for (const ItemPtr& item : pointItems) {
        if (isSelected(item, mask))
            selected.append(item);
    }
    return selected;
}

ItemPtr ItemBridge::point(SketchPoint::Positions mask, int n) const {
    for (const ItemPtr& item : pointItems) {
        // The count goes down only for points that match the mask, so n = 1 with Focal gives the
        // second focal point. A negative n finds nothing.
        if (isSelected(item, mask) && n-- == 0)
            return item;
    }
    return nullptr;
}

ItemPtr ItemBridge::point(const Point& position, bool useOutput) const {
    for (const ItemPtr& item : pointItems) {
        // The choice is made for each point: one without an output is compared by its drawn
        // position even when outputs are asked for.
        if (isSamePoint(useOutput && item->hasOutput() ? item->pointOut() : item->pointIn(),
                        position))
            return item;
    }
    return nullptr;
}

ItemList ItemBridge::items() const {
    ItemList all = pointItems;
    if (slope)
        all.append(slope);
    if (length)
        all.append(length);
    return all;
}

bool ItemBridge::hasOutput() const {
    // A missing slope or length does not count against the bridge, so one without any items has
    // its output too.
    return (!slope || slope->hasOutput()) && (!length || length->hasOutput()) &&
           std::ranges::all_of(pointItems, pieces::isSolved);
}

void ItemBridge::setOutFromIn() {
    if (hasOutput())
        return;
    for (const ItemPtr& item : items())
        item->setOutFromIn();
}

void ItemBridge::setInFromOut() {
    // All or nothing, so that the drawn values never become a mixture of solved and unsolved ones.
    if (!hasOutput())
        return;
    for (const ItemPtr& item : items())
        item->setInFromOut();
}

float ItemBridge::distanceToInputBridge(const Point& point) const {
    return Measure{*this, false}.distanceTo(point);
}

float ItemBridge::distanceToOutputBridge(const Point& point) const {
    return Measure{*this, true}.distanceTo(point);
}

nivu::String ItemBridge::drawIdStr(bool padded) const {
    return nivu::String::sprintf(padded ? " %02d  " : "%02d", drawId);
}

ItemBridge::PointInfo ItemBridge::createLinePointInfo(const Point& point, float slope, int index) {
    return {index, inTurnedFrame(point, slope).x()};
}

ItemBridge::PointInfo ItemBridge::createArcPointInfo(const ItemPtr& point, Point center,
                                                     float startAngle, float sweepAngle,
                                                     int index) {
    // Places run from 0 at the beginning to 1 at the end. Points of other kinds, such as a centre,
    // get -1.
    if (isSelected(point, SketchPoint::Begin))
        return {index, 0};
    if (isSelected(point, SketchPoint::End))
        return {index, 1};
    if (!isSelected(point, SketchPoint::Internal))
        return {index, -1};

    const float span = std::abs(sweepAngle);
    const float turn =
        pieces::turnBetween(startAngle, directionAngle(center, point->pointOut()), sweepAngle);
    // A point less than half the slope precision before the start measures as nearly a full turn,
    // and is put at 0 instead of past the end. Otherwise, 45 degrees into a sweep of 90 gives 0.5,
    // and an empty sweep gives 1 without dividing by it.
    const bool isJustBeforeStart = turn >= span && twoPI - turn < Item::SlopePrecision / 2;
    const float fraction = isJustBeforeStart ? 0 : span > 0 ? turn / span : 1;
    if (fraction >= 1)
        nivu::reportAssertion("src/im/sketch/itembridge", 1218);
    return {index, fraction};
}

nivu::List<ItemBridge::PointInfo> ItemBridge::createArcPointInfos(const ItemList& points,
                                                                  const Point& center, int arcCase,
                                                                  int first, float shift) {
    constexpr int risingCase = 3, fallingCase = 4;
    nivu::List<PointInfo> places;
    for (int i = std::max(first, 0); i < points.size(); ++i) {
        float angle = nivu::normalizedAngle(directionAngle(center, points[i]->pointOut()));
        // Places hold shifted angles, so the shift is taken off again before comparing. In the
        // rising case, a first angle of 170 degrees turns a later -170 into 190; in the falling
        // case, -170 turns a later 170 into -190. Each angle is compared with the first one, not
        // with its neighbour.
        const float firstAngle = places.isEmpty() ? angle : places.first().position - shift;
        if (arcCase == risingCase && firstAngle > angle)
            angle += twoPI;
        else if (arcCase == fallingCase && firstAngle < angle)
            angle -= twoPI;
        places.append({i, angle + shift});
    }
    return places;
}

bool ItemBridge::findJunctionOrConnectionAtPoint(const ItemPtr& point,
                                                 const nivu::List<Constraint>& constraints) {
    return std::ranges::any_of(constraints, [&](const Constraint& constraint) {
        return constraint && constraint->atomicType == ConstraintData::Junction &&
               std::ranges::count(constraint->items(), point) > 0;
    });
}

void ItemBridge::appendInk(const InkItem& item, Record data) {
    // Only lines add an entry, so in a bridge of lines the arrow heads have the same indices as
    // the ink. The record is read here, before it is moved below.
    if (const auto* line = dynamic_cast<const LineData*>(figureOf(item, data).get()))
        arrowHeads.append({line->p1HasArrowHead(), line->p2HasArrowHead()});
    inkItems.append(item);
    inkRange.append(InkRange(item));
    primitiveData.append(std::move(data));
}

void ItemBridge::addNewPoint(SketchPoint::Position position, const Point& drawn,
                             int extremityCount) {
    addPoint(std::make_shared<SketchPoint>(shared_from_this(), position, drawn, extremityCount));
}

void ItemBridge::measureLine() {
    const Point from = point(SketchPoint::Begin, 0)->pointIn();
    const Point to = point(SketchPoint::End, 0)->pointIn();
    // Slope and length are replaced by new items instead of being changed, so whoever still holds
    // the old ones does not see the new values. Both end points must exist by now.
    slope = std::make_shared<Slope>(shared_from_this(), directionAngle(from, to));
    length = std::make_shared<Length>(shared_from_this(), pointDistance(from, to));
}

void ItemBridge::buildItems() {
    const Record figure = primitiveDataAt(0);
    if (!is<DotData>(figure) && !is<LineData>(figure) && !is<ArcData>(figure)) {
        nivu::reportBug("cand.typeParams() must be LineData or ArcData or Ellipse",
                        "src/im/sketch/itembridge", 100);
        return;
    }
    const nivu::Path drawn = inkItems.first().path();
    if (!hasUsableEnds(drawn))
        return;

    if (is<DotData>(figure)) {
        kind = Kind::Dot;
        addNewPoint(SketchPoint::Center, drawn.elementAt(0), 0);
    } else if (is<LineData>(figure)) {
        kind = Kind::Line;
        addNewPoint(SketchPoint::Begin, drawn.elementAt(0), 1);
        addNewPoint(SketchPoint::End, drawn.lastElement(), 1);
        measureLine();
    } else if (const std::optional<ArcData> arc = pieces::arcOf(figure)) {
        buildArcItems(*arc, drawn);
    }
}

void ItemBridge::buildArcItems(const ArcData& arc, const nivu::Path& drawn) {
    const auto [focus1, focus2] =
        ellipseFoci(arc.center(), arc.orientation(), arc.maxRadius(), arc.minRadius());
    // Checked before the first point is added, so that an unusable arc leaves no half-built
    // bridge.
    if (!isFinite(focus1) || !isFinite(focus2))
        return;
    if (!arc.isClosed()) {
        addNewPoint(SketchPoint::Begin, drawn.elementAt(0), 1);
        addNewPoint(SketchPoint::End, drawn.lastElement(), 1);
    }
    if (arc.isCircle()) {
        kind = arc.isClosed() ? Kind::Circle : Kind::CircularArc;
        addNewPoint(SketchPoint::Center, arc.center(), 0);
        // For a circle the length is the radius, but for an ellipse below it is the long diameter,
        // which is the sum of distances that `distanceToFigure` expects. Radii of 5 and 4 give a
        // length of 10.
        length = std::make_shared<Length>(shared_from_this(), arc.maxRadius());
    } else {
        kind = arc.isClosed() ? Kind::Ellipse : Kind::EllipticArc;
        addNewPoint(SketchPoint::Focal, focus1, 0);
        addNewPoint(SketchPoint::Focal, focus2, 0);
        slope = std::make_shared<Slope>(shared_from_this(), directionAngle(focus2, focus1));
        length = std::make_shared<Length>(shared_from_this(), 2 * arc.maxRadius());
    }
}

bool ItemBridge::continueLine(const Point& to) {
    const ItemPtr end = point(SketchPoint::End, 0);
    if (!isLine() || !end || !point(SketchPoint::Begin, 0))
        return false;
    // The old end becomes an inner point and the new one goes last, which keeps the points in
    // drawing order. A line from (0, 0) to (4, 0) continued to (4, 3) gets an inner point at (4,
    // 0) and a length of 5.
    removePoint(end);
    addNewPoint(SketchPoint::Internal, end->pointIn(), 1);
    addNewPoint(SketchPoint::End, to, 1);
    measureLine();
    return true;
}

bool ItemBridge::continueArc(const ArcData& arc, const Point& to) {
    const ItemPtr begin = point(SketchPoint::Begin, 0);
    const float sweepSoFar = pieces::drawnSweep(*this);
    // Both arcs must turn the same way, or the sum of their sweeps would not be the turn of the
    // joined arc.
    if (kind != Kind::CircularArc || !begin || !arc.isCircle() || arc.isClosed() ||
        (sweepSoFar > 0) != (arc.sweepAngle() > 0))
        return false;

    removePoint(point(SketchPoint::End, 0));
    const float turn = std::abs(sweepSoFar + arc.sweepAngle());
    // The ends of very short arcs meet too.
    const bool endsMeet = turn > PI && isSamePoint(begin->pointIn(), to);
    // Sweeps of 200 and 159.9 degrees add up to 359.9, which is within the slope precision of a
    // full turn, so the arc closes. A circle has no ends, so the beginning goes as well. The
    // length stays the radius of the first arc.
    if (endsMeet || turn > twoPI - Item::SlopePrecision) {
        removePoint(begin);
        kind = Kind::Circle;
    } else {
        addNewPoint(SketchPoint::End, to, 1);
    }
    return true;
}

InkDebug operator<<(InkDebug debug, const BridgePtr& bridge) {
    if (!bridge)
        return debug << "Empty item";
    const char* label = kindLabel(*bridge);
    if (!label)
        return debug;

    // Remembered because the text below is written without spaces, and the caller's setting is put
    // back at the end.
    const bool wasSpacing = debug.isSpacing();
    debug.nospace();
    debug << label << bridge->drawIdStr(true).c_str() << " "
          << nivu::String::sprintf("(#%04d)", bridge->id) << " of " << bridge->inkRange;
    if (bridge->isLine())
        debug << " ts " << bridge->inkRange.timeStamp() << ":";
    else
        debug << " :";
    newDebugLine(debug);
    // The mask selects only items that are points, so `asPoint` gives no null here.
    for (const ItemPtr& point : bridge->points(SketchPoint::AnyPosition))
        newDebugLine(debug << *point->asPoint());
    const auto printNumber = [&debug](const ItemPtr& item) {
        if (const auto* number = dynamic_cast<const FloatItem*>(item.get()))
            newDebugLine(debug << *number);
    };
    if (bridge->isLine())
        printNumber(bridge->slope);
    // Circles and ellipses print neither slope nor length, only their points.
    if (bridge->isLine() || bridge->isArc())
        printNumber(bridge->length);
    if (!wasSpacing)
        debug.nospace();
    else if (!debug.isSpacing())
        debug.space();
    return debug;
}

}  // namespace kx

kx::InkDebug newDebugLine(kx::InkDebug debug) {
    debug << "\n";
    if (nivu::Log::isTimingsEnabled())
        debug << nivu::TimeStamp();
    return debug;
}
