// From the solved items of a bridge back to ink.

#include <algorithm>
#include <cmath>
#include <set>

#include "core/portable.h"
#include "sketch/items/drawnpieces.h"
#include "sketch/items/itembridge.h"

namespace kx {

using namespace pieces;
using nivu::normalizedAngle;
using nivu::Point;
using nivu::geom::halfPI;
using nivu::geom::PI;
using nivu::geom::twoPI;
using PointInfos = nivu::List<ItemBridge::PointInfo>;
/// Empty when the bridge lacks what is needed to write it.
using Ink = nivu::List<InkItem>;

namespace {

constexpr float angleRounding = 0.01f;  ///< far more than folding can change an angle by

// Roles

/// Makes sure that a point that has become an end counts as one, at the cost of the nearest
/// internal point that does.
template <class Iterator>
void countAsEnd(Iterator outermost, Iterator opposite) {
    if ((*outermost)->extremityCount != 0)
        return;
    (*outermost)->extremityCount = 1;
    // The search starts behind the outermost point and stops before the opposite one, so the other
    // end never pays. With no counted point in between, nothing is taken off and the total grows
    // by one.
    const auto former = std::find_if(outermost + 1, opposite,
                                     [](SketchPoint* point) { return point->extremityCount > 0; });
    if (former != opposite)
        --(*former)->extremityCount;
}

// Sorts the points along the solved slope, or the given one, and hands out the roles anew. If
// Begin lies at 0, End at 3 and an internal point at 5 along the line, the point at 5 becomes End
// and the one at 3 internal.
void correctLineEnds(const ItemBridge& line) {
    const ItemList points = line.points(SketchPoint::AnyPosition);
    if (points.size() <= 2 || !line.slope)
        return;
    const float direction =
        line.slope->hasOutput() ? line.slope->floatOut() : line.slope->floatIn();
    PointInfos places;
    for (const ItemPtr& point : points) {
        const Point at = point->hasOutput() ? point->pointOut() : point->pointIn();
        // The size before the append equals the point's index in the list; it travels through the
        // sort and leads back to the point below.
        places.append(ItemBridge::createLinePointInfo(at, direction, places.size()));
    }
    std::vector<SketchPoint*> inOrder;
    for (const ItemBridge::PointInfo& place : places.sort(ItemBridge::pointPosOrder)) {
        inOrder.push_back(points[place.index]->asPoint());
        inOrder.back()->setPosition(SketchPoint::Internal);
    }
    inOrder.front()->setPosition(SketchPoint::Begin);
    inOrder.back()->setPosition(SketchPoint::End);
    countAsEnd(inOrder.begin(), inOrder.end() - 1);
    countAsEnd(inOrder.rbegin(), inOrder.rend() - 1);
}

void passRole(SketchPoint& from, SketchPoint& to) {
    to.setPosition(from.position());
    ++to.extremityCount;
    from.setPosition(SketchPoint::Internal);
    if (from.extremityCount > 0)
        --from.extremityCount;
}

// Lets an internal point that lies outside the span take over the role of the nearer end. On an
// arc from 0 to 90 degrees, a point at 100 becomes End and the one at 90 internal. Center, begin
// and end alone make three points, so up to that count there is nothing to do.
void correctArcEnds(const ItemBridge& arc) {
    const ItemPtr center = arc.point(SketchPoint::Center, 0);
    ItemPtr begin = arc.point(SketchPoint::Begin, 0);
    ItemPtr end = arc.point(SketchPoint::End, 0);
    if (arc.pointItems.size() <= 3 || !isSolved(center) || !isSolved(begin) || !isSolved(end))
        return;
    const auto directionOf = [&](const ItemPtr& point) {
        return directionAngle(center->pointOut(), point->pointOut());
    };
    float start = 0, sweep = 0;
    arc.computeStartSweepAngle(start, sweep, closingTolerance);
    for (const ItemPtr& point : arc.points(SketchPoint::Internal)) {
        if (!isSolved(point) || isAngleInArc(directionOf(point), start, sweep))
            continue;
        const auto distanceTo = [&](const ItemPtr& other) {
            return angleDistance(directionOf(point), directionOf(other), angleRounding);
        };
        // A reference to the local begin or end, so the assignment below also updates what the
        // next point is measured against. A tie goes to the end.
        ItemPtr& nearer = distanceTo(begin) < distanceTo(end) ? begin : end;
        passRole(*nearer->asPoint(), *point->asPoint());
        nearer = point;
        // This looks the ends up by role, so it has to come after passRole. The span has now
        // changed, and a later point at 95 degrees in the example above lies inside it.
        arc.computeStartSweepAngle(start, sweep, closingTolerance);
    }
}

// New ink

enum class UserParams { Same, Derived };

/// The new item with the time span and the host's data of the drawn one.
InkItem inPlaceOf(const InkItem& source, InkItem item, UserParams userParams) {
    item.setDuration(source.duration());
    InkItemUserParamsListener* listener = source.userParamsListener();
    item.setUserParams(listener && userParams == UserParams::Derived
                           ? listener->createUserParamsFrom(source, item, 0, nivu::Transform())
                           : source.userParams(),
                       listener);
    return item;
}

InkItem arcInPlaceOf(const InkItem& source, const ArcData& arc, UserParams userParams) {
    return inPlaceOf(source, InkItem::createArc(arc.shared(), InkRange(), source.timeStamp()),
                     userParams);
}

// Gate for updatePrimitives: one NaN or infinity among the path points, or an arc whose parameters
// arcOf can't read, makes it drop the whole result.
bool isFiniteInk(const InkItem& item) {
    const nivu::Path path = item.path();
    const bool isSoundArc = !item.is(InkItem::Arc) || arcOf(item.typeParams());
    return isSoundArc && std::ranges::all_of(path.points(), nivu::isFinite);
}

Ink writeDot(const ItemBridge& bridge) {
    const ItemPtr center = bridge.point(SketchPoint::Center, 0);
    if (!isSolved(center))
        return Ink();
    DotData dot;
    if (const auto drawn = std::dynamic_pointer_cast<DotData>(bridge.primitiveDataAt(0)))
        dot.setType(drawn->type());
    dot.setPosition(center->pointOut());
    takeLabel(dot, givenRecord(bridge, 0));
    dot.displayValue = false;  // a dot has no value
    const InkItem& source = bridge.inkItems.first();
    return {
        inPlaceOf(source, InkItem::createDot(dot.shared(), source.timeStamp()), UserParams::Same)};
}

// Lines

bool canJoin(const InkItem& a, const InkItem& b) {
    return a.userParamsListener() && b.userParamsListener() &&
           a.userParamsListener()->createMergedUserParams(a, b);
}

/// A place where the written line begins, ends, or goes on with another drawn piece.
struct Station {
    LineStop stop;
    bool cuts;
};

/// The stops with what happens at each; those that coincide are one.
std::vector<Station> stationsOf(const LineWalk& walk, const nivu::List<Constraint>& constraints) {
    std::vector<Station> stations;
    // Counts the stops that are not internal. It is 1 between the two ends, where an internal
    // point may cut; before the first end it is 0 and past the second 2, and an internal point
    // there does not cut.
    int endsPassed = 0;
    for (size_t i = 0; i < walk.stops.size(); ++i) {
        const LineStop& stop = walk.stops[i];
        const bool isInternal = stop.point->asPoint()->position() == SketchPoint::Internal;
        endsPassed += isInternal ? 0 : 1;
        const bool isLast = i + 1 == walk.stops.size();
        // Asked only when neither i == 0 nor isLast holds, which is what makes stops[i - 1] valid
        // here. A joint goes uncut if no arrow head sits at it, the host can merge the data of
        // both pieces, and no junction or connection is found at the point.
        const auto joins = [&] {
            return stop.isJoint && !stop.headBefore && !stop.headAfter &&
                   canJoin(walk.pieces[walk.stops[i - 1].piece].item,
                           walk.pieces[stop.piece].item) &&
                   !ItemBridge::findJunctionOrConnectionAtPoint(stop.point, constraints);
        };
        Station station{stop, i == 0 || isLast || (isInternal && endsPassed == 1 && !joins())};

        // Keeps the last stop as a station of its own when everything before it fell together, so
        // that a line shrunk to a point still yields one stretch.
        const bool isAllThereIs = isLast && stations.size() == 1;
        if (i == 0 || isAllThereIs || !isSamePoint(stop.at, stations.back().stop.at)) {
            stations.push_back(station);
            continue;
        }
        // The merged station cuts if one of its stops does, and gathers their arrow heads. The
        // later piece replaces the earlier, since it is the one that goes on from here.
        Station& shared = stations.back();
        shared.cuts |= station.cuts;
        shared.stop.headBefore |= stop.headBefore;
        shared.stop.headAfter |= stop.headAfter;
        shared.stop.piece = stop.piece;
        if (isLast)
            shared.stop.at = stop.at;
    }
    return stations;
}

/// A line to be written: between two stations that cut, in place of one drawn piece.
struct Stretch {
    size_t from, to;
    int source;
};

/// Each stands for the last drawn piece in it. But where two would share a piece whose neighbour is
/// left over, the line was only cut anew: that neighbour lives on, with its label and its data.
std::vector<Stretch> stretchesOf(const std::vector<Station>& stations, int pieceCount) {
    std::vector<Stretch> stretches;
    for (size_t from = 0, to = 1; to < stations.size(); ++to) {
        // std::exchange hands over the old start and moves it on to the cut, so each stretch
        // begins where the one before ended. Cuts at stations 0, 2 and 3 give 0 to 2 and 2 to 3.
        if (stations[to].cuts)
            stretches.push_back({std::exchange(from, to), to, stations[to - 1].stop.piece});
    }
    for (size_t i = 0; i + 1 < stretches.size(); ++i) {
        int &first = stretches[i].source, &second = stretches[i + 1].source;
        const int before = i > 0 ? stretches[i - 1].source : -1;
        const int after = i + 2 < stretches.size() ? stretches[i + 2].source : pieceCount;
        // With two pieces and both sources 1, before is -1 and first drops to 0. With both sources
        // 0, second rises to 1, since after is 2. If neither neighbour is free, both keep the same
        // source, and writeLine asks for derived data for the second.
        if (first == second && before < first - 1)
            --first;
        else if (first == second && second + 1 < after)
            ++second;
    }
    return stretches;
}

LineData lineOf(const LineWalk& walk, const std::vector<Station>& stations,
                const Stretch& stretch) {
    const auto [from, to, source] = stretch;
    LineData line;
    line.setP1(stations[from].stop.at);
    line.setP2(stations[to].stop.at);
    for (size_t i = from; i < to; ++i) {
        line.setP1ArrowHead(line.p1HasArrowHead() || stations[i].stop.headAfter);
        line.setP2ArrowHead(line.p2HasArrowHead() || stations[i + 1].stop.headBefore);
    }
    // Also the pieces that have shrunk to nothing at its end.
    const int firstPiece = from == 0 ? 0 : stations[from].stop.piece;
    // A station carries the piece that goes on from it, so the stretch ends with the one before;
    // at the final station nothing follows and its own piece counts. The source can lie beyond
    // this, hence the maximum in the loop.
    const int lastPiece = stations[to].stop.piece - (to + 1 == stations.size() ? 0 : 1);
    std::vector<Record> joined;
    for (int piece = firstPiece; piece <= std::max(lastPiece, source); ++piece)
        joined.push_back(walk.pieces[piece].record);
    takeLabel(line, firstWithLabel(walk.pieces[source].record, joined));
    return line;
}

Ink writeLine(const ItemBridge& bridge, const nivu::List<Constraint>& constraints) {
    const std::optional<LineWalk> walk =
        isSolved(bridge.slope) ? walkAlong(bridge, bridge.slope->floatOut()) : std::nullopt;
    if (!walk)
        return Ink();
    const std::vector<Station> stations = stationsOf(*walk, constraints);
    Ink ink;
    // Only the first line from a source takes its user data as it is. Any further one asks for
    // derived data, so that a listener can tell the two apart.
    std::set<InkItem> usedSources;
    for (const Stretch& stretch : stretchesOf(stations, static_cast<int>(walk->pieces.size()))) {
        const InkItem& source = walk->pieces[stretch.source].item;
        const LineData line = lineOf(*walk, stations, stretch);
        ink.append(
            inPlaceOf(source, InkItem::createLine(line.shared(), source.timeStamp()),
                      usedSources.insert(source).second ? UserParams::Same : UserParams::Derived));
    }
    return ink;
}

// Ellipses

float gapBetween(float a, float b) {
    // Wrapped before the absolute value is taken: 3.1 and -3.1 are about 0.08 apart, not 6.2.
    return std::abs(normalizedAngle(a - b));
}

/// Gives the solved ellipse the span between its solved ends that is like the drawn one.
void fitSpan(ArcData& arc, const ArcData& drawn, const Point& begin, const Point& end) {
    // The angles of an elliptic arc count from its own axis, so the orientation is subtracted.
    // Whichever solved end lies nearer to the drawn start comes first, so begin and end may swap
    // here.
    const auto endAngles = [&](float orientation) {
        const float a = normalizedAngle(directionAngle(arc.center(), begin) - orientation);
        const float b = normalizedAngle(directionAngle(arc.center(), end) - orientation);
        const bool beginStarts =
            gapBetween(a, drawn.startAngle()) < gapBetween(b, drawn.startAngle());
        return beginStarts ? std::pair(a, b) : std::pair(b, a);
    };
    const auto misfit = [&](float orientation) {
        const auto [start, stop] = endAngles(orientation);
        return gapBetween(start, drawn.startAngle()) +
               gapBetween(stop, drawn.startAngle() + drawn.sweepAngle());
    };
    // An axis far from the drawn one was turned, or its foci have changed places.
    const float opposite = normalizedAngle(arc.orientation() + PI);
    // Turning the axis by PI leaves the ellipse itself unchanged but shifts both end angles. With
    // 0 drawn and 3.1 solved, the opposite is about -0.04; it is taken only if the ends then fit
    // better by more than the rounding.
    if (gapBetween(arc.orientation(), drawn.orientation()) > halfPI &&
        misfit(opposite) + angleRounding < misfit(arc.orientation()))
        arc.setOrientation(opposite);

    const auto [start, stop] = endAngles(arc.orientation());
    const float drawnTurn = std::abs(drawn.sweepAngle());
    float turn = turnBetween(start, stop, drawn.sweepAngle());
    // Ends that have slipped past each other do not turn the arc inside out.
    const float rest = twoPI - turn;
    if (std::abs(turn - drawnTurn) > PI && std::abs(rest - drawnTurn) < std::abs(turn - drawnTurn))
        turn = rest;
    arc.setStartAngle(start);
    arc.setSweepAngle(drawn.sweepAngle() < 0 ? -turn : turn);
}

ArcData ellipseOf(const Point& focus1, const Point& focus2, float majorAxis) {
    const double majorRadius = majorAxis * 0.5;
    const double reach =
        std::hypot(double{focus1.x()} - focus2.x(), double{focus1.y()} - focus2.y()) * 0.5;
    ArcData ellipse = circularArc(Point::middle(focus1, focus2), majorAxis * 0.5f, 0, twoPI);
    // Foci 6 apart and an axis of 10 give sqrt(25 - 9) = 4. Foci farther apart than the axis would
    // put a negative value under the root; the maximum turns that into a minor radius of 0 instead
    // of NaN.
    ellipse.setMinRadius(
        static_cast<float>(std::sqrt(std::max(majorRadius * majorRadius - reach * reach, 0.0))));
    ellipse.setOrientation(directionAngle(focus2, focus1));
    return ellipse;
}

Ink writeElliptic(const ItemBridge& bridge) {
    const ItemPtr focus1 = bridge.point(SketchPoint::Focal, 0);
    const ItemPtr focus2 = bridge.point(SketchPoint::Focal, 1);
    if (!isSolved(focus1) || !isSolved(focus2) || !isSolved(bridge.length))
        return Ink();
    ArcData arc = ellipseOf(focus1->pointOut(), focus2->pointOut(), bridge.length->floatOut());
    if (bridge.isArc()) {
        const ItemPtr begin = bridge.point(SketchPoint::Begin, 0);
        const ItemPtr end = bridge.point(SketchPoint::End, 0);
        const std::optional<ArcData> drawn = arcOf(bridge.primitiveDataAt(0));
        if (!isSolved(begin) || !isSolved(end) || !drawn)
            return Ink();
        fitSpan(arc, *drawn, begin->pointOut(), end->pointOut());
    }
    takeLabel(arc, givenRecord(bridge, 0));
    return {arcInPlaceOf(bridge.inkItems.first(), arc, UserParams::Same)};
}

// Circles

void traceAngles(float start, float sweep) {
    InkDebug(nivu::Log::Constraints) << "startAngle : " << start << "sweepAngle : " << sweep;
}

/// Where a whole circle begins: at the internal point nearest to the direction 0, or there.
float seamOf(const ItemList& internalPoints, const Point& center) {
    std::optional<float> seam;
    for (const ItemPtr& point : internalPoints) {
        const float angle = directionAngle(center, point->pointOut());
        if (!seam || std::abs(angle) < std::abs(*seam))
            seam = angle;
    }
    return seam.value_or(0);
}

/// The fractions of the sweep, from 0 on, between which the pieces lie; none is too short to see.
std::vector<float> cutsOf(const ArcData& whole, const ItemList& internalPoints) {
    // Starts with the end of the sweep, so places.back() exists even without internal points. A
    // point at fraction 0 adds no cut, since the first piece begins there anyway.
    std::vector<float> places = {1};
    for (const ItemPtr& point : internalPoints) {
        const ItemBridge::PointInfo place = ItemBridge::createArcPointInfo(
            point, whole.center(), whole.startAngle(), whole.sweepAngle(), 0);
        if (place.position > 0)
            places.push_back(place.position);
    }
    std::ranges::sort(places);

    const float wholeLength = std::abs(whole.sweepAngle()) * whole.maxRadius();
    const auto areApart = [&](float a, float b) {
        return (b - a) * wholeLength >= Item::LengthPrecision;
    };
    std::vector<float> cuts = {0};
    for (const float place : places) {
        // A place too close to the previous cut or to the end is dropped, and its piece merges
        // with a neighbour. The last place fails against itself, so it is added once, after the
        // loop.
        if (areApart(cuts.back(), place) && areApart(place, places.back()))
            cuts.push_back(place);
    }
    cuts.push_back(places.back());
    return cuts;
}

bool coversMiddle(const ArcData& arc, const ArcData& of) {
    return isAngleInArc(of.startAngle() + of.sweepAngle() / 2, arc.startAngle(), arc.sweepAngle());
}

/// A piece stands for the drawn arc that covers its middle, or else for the last one.
InkItem writeCircularPiece(const ItemBridge& bridge, const std::vector<ArcData>& drawn,
                           ArcData piece) {
    // Stopping before the last element makes a failed search point at the last arc. That needs at
    // least one drawn arc, which updatePrimitives ensures by turning away bridges without ink.
    const auto covering = std::find_if(drawn.begin(), drawn.end() - 1, [&](const ArcData& arc) {
        return coversMiddle(arc, piece);
    });
    const int source = static_cast<int>(covering - drawn.begin());
    std::vector<Record> joined;
    for (int i = 0; i < bridge.inkItems.size(); ++i) {
        if (coversMiddle(piece, drawn[i]))
            joined.push_back(givenRecord(bridge, i));
    }
    takeLabel(piece, firstWithLabel(givenRecord(bridge, source), joined));
    return arcInPlaceOf(bridge.inkItems[source], piece, UserParams::Derived);
}

/// The solved circle or arc, uncut.
std::optional<ArcData> solvedCircular(const ItemBridge& bridge, const ItemList& internalPoints) {
    const ItemPtr center = bridge.point(SketchPoint::Center, 0);
    if (!isSolved(center) || !isSolved(bridge.length))
        return std::nullopt;
    float start = 0, sweep = twoPI;
    if (bridge.isArc()) {
        const ItemPtr begin = bridge.point(SketchPoint::Begin, 0);
        if (!isSolved(begin) || !isSolved(bridge.point(SketchPoint::End, 0)))
            return std::nullopt;
        bridge.computeStartSweepAngle(start, sweep, closingTolerance);
        // Also when it is so nearly closed that it becomes a circle.
        start = directionAngle(center->pointOut(), begin->pointOut());
    } else {
        // The circle starts at an internal point if there is one, so a single point doesn't split
        // it in two. Without any, it starts at 0 and comes out as one piece.
        start = seamOf(internalPoints, center->pointOut());
        traceAngles(start, sweep);
    }
    return circularArc(center->pointOut(), bridge.length->floatOut(), start, sweep);
}

Ink writeCircular(const ItemBridge& bridge) {
    ItemList internalPoints;
    for (const ItemPtr& point : bridge.points(SketchPoint::Internal)) {
        if (isSolved(point))
            internalPoints.append(point);
    }
    const std::optional<ArcData> whole = solvedCircular(bridge, internalPoints);
    if (!whole)
        return Ink();
    std::vector<ArcData> drawn;
    // An unreadable record becomes a default arc rather than being skipped, so that drawn[i] still
    // belongs to inkItems[i].
    for (int i = 0; i < bridge.inkItems.size(); ++i)
        drawn.push_back(arcOf(bridge.primitiveDataAt(i)).value_or(ArcData()));

    const std::vector<float> cuts = cutsOf(*whole, internalPoints);
    Ink ink;
    for (size_t i = 1; i < cuts.size(); ++i) {
        ArcData piece = *whole;
        // With cuts 0, 0.25 and 1 on a full turn from 0, the pieces start at 0 and PI/2 and sweep
        // PI/2 and 3PI/2. A negative whole sweep gives negative pieces.
        piece.setStartAngle(
            normalizedAngle(whole->startAngle() + cuts[i - 1] * whole->sweepAngle()));
        piece.setSweepAngle((cuts[i] - cuts[i - 1]) * whole->sweepAngle());
        ink.append(writeCircularPiece(bridge, drawn, piece));
    }
    return ink;
}

/// The sweep from one solved end to the other, in the drawn sense.
float sweepBetween(float start, float stop, float drawnSweep) {
    float turn = turnBetween(start, stop, drawnSweep);
    // Between ends that coincide lies everything or nothing, and only the drawing can tell which.
    const bool endsMeet = std::min(turn, twoPI - turn) < Item::SlopePrecision;
    if (endsMeet && (turn > PI) != (std::abs(drawnSweep) > PI))
        turn = turn > PI ? 0 : twoPI;
    return drawnSweep < 0 ? -turn : turn;
}

}  // namespace

void ItemBridge::correctExtremities() {
    if (isLine())
        correctLineEnds(*this);
    else if (kind == Kind::CircularArc)
        correctArcEnds(*this);
}

// Replaces the ink by what the solved items describe, or leaves the bridge untouched. The writers
// read the old ink and records, so everything is written and checked before anything is cleared.
void ItemBridge::updatePrimitives(const nivu::List<Constraint>& constraints) {
    if (kind == Kind::None || inkItems.isEmpty()) {
        nivu::reportBug("invalid item bridge", "src/im/sketch/itembridge", 1661);
        return;
    }
    const Ink written = isDot()        ? writeDot(*this)
                        : isLine()     ? writeLine(*this, constraints)
                        : isCircular() ? writeCircular(*this)
                                       : writeElliptic(*this);
    // all_of holds for an empty list, so emptiness needs its own test; without it an unsolved
    // bridge would lose its ink.
    if (written.isEmpty() || !std::ranges::all_of(written, isFiniteInk))
        return;

    // Copied before the appends and put back after them, so that primitiveData goes on holding the
    // given records whatever the appends do to it.
    const nivu::List<Record> given = primitiveData;
    inkItems.clear();
    inkRange = InkRange();
    arrowHeads.clear();
    for (const InkItem& item : written)
        appendInk(item, nullptr);
    primitiveData = given;
}

// Takes the drawn start and sweep and replaces them with solved ones where it can. A circle, or a
// sweep within the tolerance of a full turn, becomes 0 and 2PI whatever its sense; with an
// unsolved center or end the drawn values stand.
void ItemBridge::computeStartSweepAngle(float& start, float& sweep, float tolerance) const {
    start = arcOf(primitiveDataAt(0)).value_or(ArcData()).startAngle();
    sweep = drawnSweep(*this);
    InkDebug(nivu::Log::Constraints)
        << "previousStartAngle : " << start << "previousSweepAngle : " << sweep;

    const ItemPtr center = point(SketchPoint::Center, 0);
    const ItemPtr begin = point(SketchPoint::Begin, 0);
    const ItemPtr end = point(SketchPoint::End, 0);
    if (isCircle() || std::abs(sweep) > twoPI - tolerance) {
        start = 0;
        sweep = twoPI;
    } else if (isSolved(center) && isSolved(begin) && isSolved(end)) {
        start = directionAngle(center->pointOut(), begin->pointOut());
        // The sweep passed in is still the drawn one; it gives the sense of turning and decides
        // between nothing and a full turn when the ends meet.
        sweep = sweepBetween(start, directionAngle(center->pointOut(), end->pointOut()), sweep);
    }
    traceAngles(start, sweep);
}

}  // namespace kx
