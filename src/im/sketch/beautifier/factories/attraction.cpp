// Junctions are found pair by pair, so one place of the drawing may be several points of a bridge.
// Left apart they would be solved apart; here they become one.

#include <optional>
#include <unordered_map>

#include "im/sketch/beautifier/factories/impliedfactory.h"

namespace kx {
namespace {

/// Lines that differ by more meet only once.
constexpr float attractionAngle = nivu::geom::PI * 5.0f / 180.0f;

bool isStraightWithSlope(const BridgePtr& bridge) {
    return bridge && bridge->slope && !bridge->isCircular() && !bridge->isElliptic();
}

/// Whether one end of the line is in each list. It then lies along what both are joined to: drawn
/// into one point it would lose its direction, and come out anywhere.
bool hasAnEndInEach(const BridgePtr& line, const ItemList& a, const ItemList& b) {
    const ItemPtr begin = beginPoint(line), end = endPoint(line);
    return (contains(a, begin) && contains(b, end)) || (contains(a, end) && contains(b, begin));
}

class Attraction {
public:
    Attraction(const ConstraintList& constraints, float tolerance) : tolerance(tolerance) {
        for (const Constraint& constraint : constraints) {
            for (const ItemPtr& item : constraint->items()) {
                if (item && item->asPoint())
                    holders[item].append(constraint);
            }
        }
    }

    void replaceBridgePoint(const BridgePtr& bridge, const ItemPtr& kept, const ItemPtr& dropped);
    /// Whether another pass is due.
    bool attractPointsOf(const BridgePtr& bridge);

private:
    const ItemList& findJunctionJoinedItems(const ItemPtr& point);
    bool attract(const BridgePtr& bridge, const ItemPtr& p, const ItemPtr& q);

    const float tolerance;
    std::unordered_map<ItemPtr, ConstraintList> holders;  ///< of each point
    std::unordered_map<ItemPtr, ItemList> joinedItems;    ///< until the next merge
};

void Attraction::replaceBridgePoint(const BridgePtr& bridge, const ItemPtr& kept,
                                    const ItemPtr& dropped) {
    if (isSketchTraced())
        sketchTrace() << "Replacing" << dropped->longName(false).c_str() << "by"
                      << kept->longName(false).c_str();
    for (const Constraint& holder : std::exchange(holders[dropped], {})) {
        ItemList items = holder->items();
        *std::ranges::find(items, dropped) = kept;
        holder->setItems(items);
        holders[kept].append(holder);
    }
    kept->asPoint()->extremityCount += dropped->asPoint()->extremityCount;
    bridge->removePoint(dropped);
    if (!joinedItems.empty())
        joinedItems = {};
}

/// What chains of junctions lead to; the point itself is among it once it has a junction.
const ItemList& Attraction::findJunctionJoinedItems(const ItemPtr& point) {
    const auto [entry, isNew] = joinedItems.try_emplace(point);
    ItemList& joined = entry->second;
    if (!isNew)
        return joined;
    for (int next = -1; next < joined.size(); ++next) {
        const ItemPtr from = next < 0 ? point : joined[next];
        for (const Constraint& holder : holders[from]) {
            if (holder->atomicType != ConstraintData::Junction)
                continue;
            const ItemList& ends = holder->items();
            const ItemPtr& other = ends.first() == from ? ends.last() : ends.first();
            if (!contains(joined, other))
                joined.append(other);
        }
    }
    return joined;
}

bool Attraction::attract(const BridgePtr& bridge, const ItemPtr& p, const ItemPtr& q) {
    if (pointDistance(p->pointIn(), q->pointIn()) < tolerance)
        return true;
    const ItemList& joinedToP = findJunctionJoinedItems(p);
    const ItemList& joinedToQ = findJunctionJoinedItems(q);
    if (std::ranges::find_first_of(joinedToP, joinedToQ) != joinedToP.end())
        return true;
    if (!isStraightWithSlope(bridge) || hasAnEndInEach(bridge, joinedToP, joinedToQ))
        return false;

    // Are both joined to one other line that is not parallel to theirs?
    return std::ranges::any_of(joinedToP, [&](const ItemPtr& item) {
        const BridgePtr other = item->itemBridge();
        const auto liesOnOther = [&](const ItemPtr& point) { return point->itemBridge() == other; };
        return other != bridge && isStraightWithSlope(other) &&
               std::ranges::any_of(joinedToQ, liesOnOther) &&
               !hasAnEndInEach(other, joinedToP, joinedToQ) &&
               std::abs(nivu::foldHalfTurn(other->slope->floatIn() - bridge->slope->floatIn())) >
                   attractionAngle;
    });
}

bool Attraction::attractPointsOf(const BridgePtr& bridge) {
    bool changed = false;
    ItemList points = bridge->points(SketchPoint::Begin | SketchPoint::Internal | SketchPoint::End);
    for (int i = 0; i + 1 < points.size(); ++i) {
        const ItemPtr p = points[i];
        const bool pIsExtremity = hasPosition(p, SketchPoint::Extremities);
        for (int j = i + 1; j < points.size(); ++j) {
            const ItemPtr q = points[j];
            const bool qIsExtremity = hasPosition(q, SketchPoint::Extremities);
            if ((pIsExtremity && qIsExtremity) || !attract(bridge, p, q))
                continue;
            if (qIsExtremity) {
                replaceBridgePoint(bridge, q, p);
                break;
            }
            replaceBridgePoint(bridge, p, q);
            points.remove(j--);
            changed = true;
        }
    }
    return changed;
}

/// What one gesture has joined to the body of a bridge meets there in one point.
void uniteNewExplicitPoints(Attraction& attraction, const BridgeList& bridges,
                            const ConstraintList& constraints) {
    const ConstraintList requested = selected(constraints, [](const Constraint& c) {
        return c->atomicType == ConstraintData::Junction && isExplicit(c) && c->isNew;
    });
    for (const BridgePtr& bridge : bridges) {
        ItemList points;
        for (const Constraint& junction : requested) {
            for (const ItemPtr& point : junction->items()) {
                if (point->itemBridge() == bridge && hasPosition(point, SketchPoint::Internal) &&
                    !contains(points, point))
                    points.append(point);
            }
        }
        for (int i = 0; i < points.size(); ++i) {
            for (int j = i + 1; j < points.size(); ++j)
                attraction.replaceBridgePoint(bridge, points[i], points[j]);
        }
    }
}

}  // namespace

void ImpliedFactory::computeConnectionAttraction(const BridgeList& bridges,
                                                 const ConstraintList& constraints,
                                                 float tolerance) {
    Attraction attraction(constraints, tolerance);
    uniteNewExplicitPoints(attraction, bridges, constraints);
    for (bool changed = true; changed;) {
        changed = false;
        for (const BridgePtr& bridge : bridges)
            changed |= attraction.attractPointsOf(bridge);
    }
}

}  // namespace kx
