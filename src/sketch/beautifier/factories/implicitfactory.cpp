/*
 * Decides how loose a match may be and which bridges can be skipped before a costlier comparison.
 * Tolerances follow from two flags, fresh ink and second pass. The pruning tests answer true for
 * "skip" and work on lengths, on distances, or on maps that the caller has filled beforehand.
 * Nothing is remembered between calls, so the answers are only as current as the maps passed in.
 */
#include "sketch/beautifier/factories/implicitfactory.h"

#include <span>

namespace kx {
namespace {

constexpr float looseDegrees = 5.0f;
constexpr float tightDegrees = 0.1f;
constexpr float leastLengthRatio = 0.3f;

// The second pass wins: there even fresh ink gets the tight values.
bool isLoose(bool fresh, bool secondPass) {
    return fresh && !secondPass;
}

template <class Map>
const typename Map::mapped_type& entryOf(const Map& map, const BridgePtr& bridge) {
    // The result is a reference, so the empty fallback has to outlive the call. Using find()
    // leaves the map unchanged when the bridge is missing.
    static const typename Map::mapped_type none;
    const auto entry = map.find(bridge);
    return entry == map.end() ? none : entry->second;
}

// An arc of length 10 reaches 10, any other bridge of that length 20. The length is read
// unchecked, so callers must test it first.
float reachOf(const ItemBridge& bridge) {
    return bridge.length->floatIn() * (bridge.isArc() ? 1.0f : 2.0f);
}

bool hasPointsNearerThan(std::span<const nivu::Point> a, std::span<const nivu::Point> b,
                         float distance) {
    for (const nivu::Point& p : a) {
        for (const nivu::Point& q : b) {
            const nivu::Point way = q - p;
            // Squares are compared to spare the root. A pair exactly at the distance doesn't count
            // as nearer.
            if (way.x() * way.x() + way.y() * way.y() < distance * distance)
                return true;
        }
    }
    return false;
}

std::span<const nivu::Point> innerPoints(const nivu::Path& path) {
    // Needs at least two points, or the size would wrap around; bridgesPrunedByDistance asks for
    // more than two elements first.
    return std::span(path.points()).subspan(1, path.points().size() - 2);
}

bool areBoxesApart(const nivu::Rect& a, const nivu::Rect& b, float distance) {
    // Each difference is the gap on one side, negative where there is none. Boxes from 0 to 10 and
    // from 25 to 30 in x are 15 apart. The widest gap is never more than the true distance between
    // the boxes.
    return std::max({a.getLeft() - b.getRight(), b.getLeft() - a.getRight(),
                     a.getTop() - b.getBottom(), b.getTop() - a.getBottom()}) > distance;
}

}  // namespace

float ImplicitFactory::attractionTolerance(bool fresh, bool secondPass) {
    return (isLoose(fresh, secondPass) ? 1.5f : 0.01f) * Constraint::LengthTolerance;
}

float ImplicitFactory::lengthTolerance(bool fresh, bool secondPass) {
    return isLoose(fresh, secondPass) ? Constraint::LengthTolerance : Item::LengthPrecision;
}

float ImplicitFactory::angleTolerance(bool fresh, bool secondPass) {
    return isLoose(fresh, secondPass) ? looseDegrees : tightDegrees;
}

bool ImplicitFactory::searchEnabled(geometry::GeometryKeys::ConstraintName name,
                                    const Params& params, bool fresh) {
    return (fresh ? params.freshNames : params.settledNames).has(name);
}

bool ImplicitFactory::bridgesPrunedByLength(const BridgePtr& a, const BridgePtr& b) {
    if (!a->length || !b->length)
        return true;
    // The braces choose the overload that returns values; with two plain arguments minmax would
    // return references, which temporaries wouldn't outlive.
    const auto [shorter, longer] = std::minmax({a->length->floatIn(), b->length->floatIn()});
    // The 0.1 avoids a division by zero when both lengths are 0. Lengths 3 and 10 give 3 / 10.1,
    // about 0.297, and are pruned; 4 and 10 give about 0.396 and stay.
    return shorter / (longer + 0.1f) < leastLengthRatio;
}

bool ImplicitFactory::bridgesPrunedByDistance(const BridgePtr& a, const BridgePtr& b) {
    if (!a->length || !b->length)
        return true;
    // The larger reach counts for both, so a small bridge near a big one stays.
    const float reach = std::max(reachOf(*a), reachOf(*b));
    // Boxes are compared first, so that paths are fetched only for pairs that pass.
    if (areBoxesApart(a->inkRange.boundingRect(), b->inkRange.boundingRect(), reach))
        return true;
    const nivu::Path first = a->path(), second = b->path();
    if (first.isEmpty() || second.isEmpty())
        return true;
    const nivu::Point firstEnds[] = {first.elementAt(0), first.lastElement()};
    const nivu::Point secondEnds[] = {second.elementAt(0), second.lastElement()};
    if (hasPointsNearerThan(firstEnds, secondEnds, reach))
        return false;
    // Ends are compared with ends and inner points with inner points. A path of two elements or
    // fewer has no inner points, so its ends alone decide.
    return first.elementCount() <= 2 || second.elementCount() <= 2 ||
           !hasPointsNearerThan(innerPoints(first), innerPoints(second), reach);
}

bool ImplicitFactory::bridgesPrunedByCrossing(const BridgePtr& a, const BridgePtr& b,
                                              const PolylineMap& polylines) {
    return entryOf(polylines, a).intersections(entryOf(polylines, b)).isEmpty();
}

bool ImplicitFactory::bridgesPrunedByConnections(const BridgePtr& a, const BridgePtr& b,
                                                 const BridgeMap& joined) {
    // Looks only from a to b; a swapped pair gets the same answer only if the map holds both
    // directions.
    return !entryOf(joined, a).contains(b);
}

bool ImplicitFactory::anglesBridgesPrunedByConnections(const BridgePtr& b1, const BridgePtr& b2,
                                                       const BridgePtr& b3, const BridgePtr& b4,
                                                       const BridgeMap& joined,
                                                       const BridgeMap& loops) {
    const auto reachesSecondAngle = [&](const BridgePtr& bridge) {
        const BridgeSet& figure = entryOf(joined, bridge);
        return figure.contains(b3) && figure.contains(b4);
    };
    // Here only a shared line keeps the pair: the angles of p with q and of q with r stay, those
    // of p with q and of r with s are dropped.
    if (reachesSecondAngle(b1) && reachesSecondAngle(b2))
        return b1 != b3 && b1 != b4 && b2 != b3 && b2 != b4;
    // One line that is on no loop is enough to keep the comparison.
    return isOnLoop(b1, loops) && isOnLoop(b2, loops) && isOnLoop(b3, loops) && isOnLoop(b4, loops);
}

bool ImplicitFactory::isOnLoop(const BridgePtr& bridge, const BridgeMap& loops) {
    // A missing entry has size 0, so such a bridge is on no loop.
    return entryOf(loops, bridge).size() > 2;
}

bool ImplicitFactory::perpendicularityOnJunctionOrConnection(const Constraint& joint,
                                                             const ConstraintList& constraints) {
    if (!isJunctionOrConnection(joint))
        return false;
    const BridgePtr a = firstBridge(joint), b = lastBridge(joint);
    return std::ranges::any_of(constraints, [&](const Constraint& c) {
        return c->tangibleType == ConstraintData::Perpendicularity && joins(c, a, b);
    });
}

}  // namespace kx
