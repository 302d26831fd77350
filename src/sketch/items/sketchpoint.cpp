/*
 * Solves a point by collecting loci, half-planes and reference points, and recomputing the output
 * from all of them whenever a further locus arrives. A proposal is first added to the state, then
 * tested by tryComputeOut, and taken off again if no crossing survives, so a refused proposal
 * leaves the point as it was. The surviving crossings also pass the length and slope bounds of the
 * point's line, which can be checked only once the line's other end is solved. Backup and restore
 * copy this collected state as a whole.
 */
#include "sketch/items/sketchpoint.h"

#include <algorithm>
#include <cmath>

#include "core/portable.h"
#include "sketch/items/itembridge.h"

namespace kx {

using nivu::Point;
using nivu::String;
using nivu::geom::halfPI;
using nivu::geom::PI;
using Points = nivu::List<Point>;

namespace {

struct PositionName {
    const char* letter;
    const char* text;
};

// The texts are padded to six characters so that traces line up; the letter ends the drawId. A
// value that is not one of the single positions gets the question mark.
PositionName nameOf(SketchPoint::Position position) {
    switch (position) {
        case SketchPoint::Begin:
            return {"b", "begin "};
        case SketchPoint::Center:
            return {"c", "center"};
        case SketchPoint::Focal:
            return {"f", "focal "};
        case SketchPoint::Internal:
            return {"i", "intrn "};
        case SketchPoint::End:
            return {"e", "end   "};
    }
    return {"?", ""};
}

const char* nameOf(Intersection::Type type) {
    // Indexed by the type, so the order has to follow the enum from Line to Polyline.
    static constexpr const char* names[] = {"line", "circle", "ellipse", "polyline"};
    return type >= Intersection::Line && type <= Intersection::Polyline ? names[type] : "";
}

std::string textOf(const Point& point) {
    return String::sprintf("(%3.1f, %3.1f)", point.x(), point.y());
}

/// Traces what became of a proposal and returns `taken`. The locus and the remark may be null.
bool answer(bool taken, const SketchPoint& point, const Intersection* locus, const char* outcome,
            const String& reason, const char* verdict, const char* remark = nullptr) {
    // Leaves before any text is built, so that an untraced solve does not pay for it.
    if (!isSketchTraced())
        return taken;
    {
        InkDebug proposal(nivu::Log::Constraints);
        proposal << point.longName(true).c_str();
        if (locus)
            proposal << *locus;
        proposal << outcome << reason.c_str();
        if (remark)
            proposal << remark;
    }
    InkDebug(nivu::Log::Constraints) << point << verdict;
    return taken;
}

/// A line of which one end is solved, seen from its other end.
struct HeldLine {
    BridgePtr bridge;
    Point solvedEnd;
};

// Empty for a point that is no end of a line, and also while the other end has no output. The
// bound filters then let every candidate pass.
std::optional<HeldLine> heldLineOf(const SketchPoint& point) {
    if (point.position() != SketchPoint::Begin && point.position() != SketchPoint::End)
        return std::nullopt;
    const BridgePtr bridge = point.itemBridge();
    if (!bridge || !bridge->isLine())
        return std::nullopt;
    const ItemPtr other = bridge->point(
        point.position() == SketchPoint::Begin ? SketchPoint::End : SketchPoint::Begin, 0);
    if (!other || !other->hasOutput())
        return std::nullopt;
    return HeldLine{bridge, other->pointOut()};
}

// Keeps the order of the candidates, on which findClosestPoint relies when two are equally near.
template <class Test>
Points thoseThat(const Points& candidates, Test passes) {
    Points kept;
    for (const Point& candidate : candidates) {
        if (passes(candidate))
            kept.append(candidate);
    }
    return kept;
}

}  // namespace

SketchPoint::SketchPoint(const BridgePtr& bridge, Position position, const Point& drawn,
                         int extremityCount)
    : Item(bridge), extremityCount(extremityCount) {
    state.position = position;
    state.input = drawn;
}

// Callers should ask hasOutput() first. Should the report return, they get the stored output,
// which is `nowhere` until something sets it.
Point SketchPoint::pointOut() const {
    if (!hasOutput())
        nivu::reportBug("no point output", "src/im/sketch/sketchpoint", 96);
    return state.output;
}

bool SketchPoint::trySetIntersection(const Intersection& locus, const String& reason) {
    return tryLocus(locus, nullptr, reason);
}

bool SketchPoint::trySetIntersection(const Intersection& locus, const HalfPlane& side,
                                     const String& reason) {
    return tryLocusOnSide(locus, side, nullptr, reason);
}

bool SketchPoint::trySetIntersection(const Intersection& locus, const Point& reference,
                                     const String& reason) {
    return tryLocus(locus, &reference, reason);
}

bool SketchPoint::trySetIntersection(const Intersection& locus, const HalfPlane& side,
                                     const Point& reference, const String& reason) {
    return tryLocusOnSide(locus, side, &reference, reason);
}

// One call need not solve the point. Without loci, the first call only adds a line through the
// drawn point, and a second adds the line square to it; the two cross where the point was drawn.
bool SketchPoint::trySetFromInput(const String& reason) {
    if (hasOutput())
        return answer(false, *this, nullptr, "set value REJECTED from", reason,
                      "output already set");
    return trySetIntersection(createNewIntersectionFromInput(-halfPI), reason);
}

Intersection SketchPoint::createNewIntersectionFromInput(float angle) const {
    if (state.loci.size() != 1)
        return Intersection::createLineThrough(state.input, angle);
    const Intersection& locus = state.loci.first();
    // The line from the centre through the drawn point meets a circle at the place nearest to that
    // point and at the opposite one; findClosestPoint later picks between them.
    if (locus.type == Intersection::Circle || locus.type == Intersection::Ellipse)
        return Intersection::createLineThrough(state.input,
                                               directionAngle(locus.center(), state.input));

    const Intersection square = Intersection::createLineThrough(state.input, locus.angle + halfPI);
    if (state.halfPlanes.isEmpty())
        return square;
    const HalfPlane& side = state.halfPlanes.first();
    // The foot is where the point would land on its locus. If the first half-plane excludes it,
    // the square line would leave no valid crossing, so the locus made from that half-plane is
    // proposed instead.
    const Points foot = square.intersected(locus);
    return foot.isEmpty() || side.contains(foot.first()) ? square : side.createIntersection();
}

bool SketchPoint::tryComputeOut() {
    // Half-planes, length and slope each only remove crossings, so what is left satisfies all of
    // them.
    const Points candidates = filterPointsWithSlopeBounds(filterPointsWithLengthBounds(
        HalfPlane::filterPoints(Intersection::computeIntersections(state.loci), state.halfPlanes)));
    // Only the last reference steers the choice. Earlier ones stay in the list so that tryLocus
    // can drop a refused one and fall back on its predecessor.
    const Point best = findClosestPoint(
        state.references.isEmpty() ? state.input : state.references.last(), candidates);
    // Returning before the assignments keeps an earlier output valid when the new set of loci has
    // no crossing.
    if (best == nowhere)
        return false;
    state.output = best;
    outputSet = true;
    return true;
}

Points SketchPoint::filterPointsWithLengthBounds(const Points& candidates) const {
    const std::optional<HeldLine> line = heldLineOf(*this);
    if (!line || !line->bridge->length)
        return candidates;
    const Item& length = *line->bridge->length;
    const float precision = LengthPrecision;
    return thoseThat(candidates, [&](const Point& candidate) {
        const float distance = pointDistance(line->solvedEnd, candidate);
        // A line must not collapse into a point unless it was drawn that short. With a drawn
        // length of 40, a candidate on the solved end is dropped; with a drawn length of 0 it
        // stays.
        const bool vanishes =
            distance < precision && !(std::abs(distance - length.floatIn()) < precision);
        return !vanishes && length.fitsInBounds(distance);
    });
}

Points SketchPoint::filterPointsWithSlopeBounds(const Points& candidates) const {
    const std::optional<HeldLine> line = heldLineOf(*this);
    if (!line || !line->bridge->slope || !line->bridge->slope->bounded)
        return candidates;
    // The angle is measured from the candidate to the solved end, which for an End runs against
    // the sense used for a Begin. The half turn brings both to one sense; the sum may pass PI, as
    // the slope wraps it.
    const float turn = state.position == End ? PI : 0;
    return thoseThat(candidates, [&](const Point& candidate) {
        return line->bridge->slope->fitsInBounds(directionAngle(candidate, line->solvedEnd) + turn);
    });
}

Point SketchPoint::findClosestPoint(const Point& reference, const Points& candidates) {
    Point best = nowhere;
    float least = farAway;
    for (const Point& candidate : candidates) {
        const Point way = candidate - reference;
        const float squared = way.x() * way.x() + way.y() * way.y();
        // Strictly less, so the first of equally near candidates wins. A squared distance that is
        // NaN or overflows is not less either, and such a candidate is passed over.
        if (squared < least) {
            least = squared;
            best = candidate;
        }
    }
    return best;
}

bool SketchPoint::hasRotatedCoord(float angle, float& x, float& y) const {
    if (hasOutput()) {
        const Point turned = inTurnedFrame(state.output, angle);
        x = turned.x();
        y = turned.y();
        return true;
    }
    // Without an output only the first locus is consulted; x and y are left untouched when the
    // answer is false.
    if (state.loci.isEmpty() || state.loci.first().type != Intersection::Line)
        return false;

    constexpr float tolerance = SlopePrecision * 0.25f;
    const Intersection& line = state.loci.first();
    const auto runsAlong = [&](float direction) {
        return std::abs(line.angle - wrappedTowardsPi(direction, tolerance)) < tolerance;
    };
    if (!runsAlong(angle) && !runsAlong(angle + PI))
        return false;
    x = farAway;
    // Along the line y is constant in the turned frame. A frame turned the opposite way sees it on
    // the other side: for a line at angle 0 asked with PI, only the second test holds and y is
    // -offset.
    y = runsAlong(angle) ? line.offset : -line.offset;
    return true;
}

bool SketchPoint::hasHalfPlaneForIntersection(const Intersection& locus, HalfPlane& halfPlane,
                                              int n) const {
    if (locus.type != Intersection::Line)
        return false;
    for (const HalfPlane& side : state.halfPlanes) {
        // The count goes down only on a match, because && stops before it otherwise. With n = 1
        // the first match lowers it to 0 and the second one is returned.
        if (std::abs(lineAngle(side.angle) - lineAngle(locus.angle)) < SlopePrecision && n-- == 0) {
            halfPlane = side;
            return true;
        }
    }
    return false;
}

// Measures from the drawn position, not from the output; a null bridge gives false.
bool SketchPoint::isOn(const BridgePtr& bridge) const {
    constexpr float reach = 0.001f;
    return bridge && bridge->distanceToInputBridge(state.input) < reach;
}

// Bypasses loci and half-planes, so the output need not lie on them. The next successful
// tryComputeOut replaces it.
void SketchPoint::setOutFromIn() {
    state.output = state.input;
    outputSet = true;
}

// Holds one level: a second backup overwrites the first. The extremity count is not part of State
// and has to be saved beside it.
void SketchPoint::backup() {
    Item::backup();
    savedState = state;
    savedExtremityCount = extremityCount;
}

void SketchPoint::restore() {
    Item::restore();
    // Without an earlier backup only the base class restores. The saved copy is kept, so restoring
    // twice gives the same state.
    if (!savedState)
        return;
    state = *savedState;
    extremityCount = savedExtremityCount;
}

bool SketchPoint::matches(const Item& other) const {
    const SketchPoint* point = other.asPoint();
    // Two different objects match only with the same role and exactly equal drawn coordinates,
    // without a tolerance.
    return point == this || (point && state.position == point->state.position &&
                             state.input == point->state.input && Item::matches(other));
}

String SketchPoint::name(bool padded) const {
    return paddedName("Point item", padded);
}

String SketchPoint::drawId(bool padded) const {
    const String text = "p" + shortDrawId() + nameOf(state.position).letter;
    if (const BridgePtr owner = state.position == Internal ? itemBridge() : nullptr) {
        const ItemList internal = owner->points(Internal);
        // An internal point gets its index only if there are others to tell it from: the second of
        // three ends in "i1", a lone one in "i". When padded, a space takes the place of the
        // digit.
        const auto self = std::ranges::find(internal, this, &ItemPtr::get);
        if (internal.size() > (self == internal.end() ? 0 : 1))
            return text + std::to_string(self - internal.begin());
    }
    return padded ? text + " " : text;
}

bool SketchPoint::tryLocus(const Intersection& locus, const Point* reference,
                           const String& reason) {
    // A locus already held counts as success, but its reference is dropped and the output is not
    // recomputed.
    if (std::ranges::find(state.loci, locus) != state.loci.end())
        return answer(true, *this, &locus, "set from", reason, "is unchanged", "is already set");

    if (locus.isFinite() && (!reference || isFinite(*reference))) {
        if (reference)
            state.references.append(*reference);
        state.loci.append(locus);
        // One locus cannot fix a point, so the first is accepted without computing. Locus and
        // reference must already be in the state here, since tryComputeOut reads them from there.
        if (state.loci.size() == 1 || tryComputeOut())
            return answer(true, *this, &locus, "set from", reason, "has changed");
        state.loci.remove(state.loci.size() - 1);
        if (reference)
            state.references.remove(state.references.size() - 1);
    }
    return answer(false, *this, &locus, "REJECTED from", reason, "is unchanged");
}

bool SketchPoint::tryLocusOnSide(const Intersection& locus, const HalfPlane& side,
                                 const Point* reference, const String& reason) {
    const auto excludes = [&](const HalfPlane& known) { return !known.haveCommonPointsWith(side); };
    // For a locus that is already the only one, tryLocus answers true without testing any
    // crossing, so a side that contradicts a known one has to be refused here.
    const bool isOnlyLocus = state.loci.size() == 1 && state.loci.first() == locus;
    if (!side.isFinite() || (isOnlyLocus && std::ranges::any_of(state.halfPlanes, excludes)))
        return answer(false, *this, nullptr, "intersection REJECTED from", reason, "is unchanged");

    // Added before the locus is tried because tryComputeOut filters by it; removed again on
    // refusal.
    state.halfPlanes.append(side);
    if (tryLocus(locus, reference, reason))
        return true;
    state.halfPlanes.remove(state.halfPlanes.size() - 1);
    return false;
}

InkDebug operator<<(InkDebug debug, const SketchPoint& point) {
    debug.nospace();
    debug << point.longName(true).c_str() << " " << nameOf(point.position()).text
          << " in=" << textOf(point.pointIn())
          << " out=" << (point.hasOutput() ? textOf(point.pointOut()) : "none");
    if (point.extremityCount == 1)
        debug << " anchor";
    else if (point.extremityCount > 1)
        debug << " anchors=" << point.extremityCount;
    const char* separator = " inters=";
    for (const Intersection& locus : point.intersectionFunctions()) {
        debug << separator << nameOf(locus.type);
        separator = "+";
    }
    if (point.halfPlanesCount() > 0)
        debug << " " << point.halfPlanesCount() << " halfPlanes";
    debug.space();
    return debug;
}

}  // namespace kx
