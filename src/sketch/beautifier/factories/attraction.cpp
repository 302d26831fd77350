// Junctions are found pair by pair, so one place of the drawing may be several points of a bridge.
// Left apart they would be solved apart; here they become one.

#include <unordered_map>

#include "sketch/beautifier/factories/implicitfactory.h"
#include "sketch/beautifier/factories/impliedfactory.h"

namespace kx {
namespace {

/// Lines that differ by more meet only once.
constexpr float attractionAngle = nivu::geom::PI * 5.0f / 180.0f;

bool isStraightWithSlope(const BridgePtr& bridge) {
    return bridge && bridge->slope && !bridge->isCircular() && !bridge->isElliptic();
}

/// Which points chains of junctions join to each other.
class JoinedPoints {
public:
    struct Group {
        ItemList points;
        BridgeSet bridges;
    };

    void join(const ItemPtr& a, const ItemPtr& b) {
        nivu::SharedPtr<Group> larger = groupOf(a), smaller = groupOf(b);
        if (larger == smaller)
            return;
        if (larger->points.size() < smaller->points.size())
            std::swap(larger, smaller);
        for (const ItemPtr& point : smaller->points)
            groups[point] = larger;
        larger->points.extend(smaller->points);
        larger->bridges.merge(smaller->bridges);
    }

    /// The point itself is among them.
    const Group& findJunctionJoinedItems(const ItemPtr& point) { return *groupOf(point); }

    /// Whether one end of the line is in each group. It then lies along what both are joined to:
    /// drawn into one point it would lose its direction, and come out anywhere.
    bool hasAnEndInEach(const BridgePtr& line, const Group& a, const Group& b) {
        const Group *begin = groupOf(beginPoint(line)).get(), *end = groupOf(endPoint(line)).get();
        return (begin == &a && end == &b) || (begin == &b && end == &a);
    }

private:
    const nivu::SharedPtr<Group>& groupOf(const ItemPtr& point) {
        nivu::SharedPtr<Group>& group = groups[point];
        if (!group)
            group = std::make_shared<Group>(
                Group{{point}, {point ? point->itemBridge() : BridgePtr()}});
        return group;
    }

    std::unordered_map<ItemPtr, nivu::SharedPtr<Group>> groups;
};

class Attraction {
public:
    Attraction(const ConstraintList& constraints, float tolerance) : tolerance(tolerance) {
        for (const Constraint& constraint : constraints) {
            for (const ItemPtr& item : constraint->items()) {
                if (item && item->asPoint())
                    holders[item].append(constraint);
            }
            if (constraint->atomicType == ConstraintData::Junction)
                joined.join(constraint->items().first(), constraint->items().last());
        }
    }

    void replaceBridgePoint(const BridgePtr& bridge, const ItemPtr& kept, const ItemPtr& dropped);
    /// Whether another pass is due.
    bool attractPointsOf(const BridgePtr& bridge);

private:
    bool attract(const BridgePtr& bridge, const ItemPtr& p, const ItemPtr& q);
    bool isSettled(const ItemPtr& point) const;

    const float tolerance;
    std::unordered_map<ItemPtr, ConstraintList> holders;  ///< of each point
    JoinedPoints joined;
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
    joined.join(kept, dropped);
}

/// Whether nothing holds the point but what earlier runs have solved.
bool Attraction::isSettled(const ItemPtr& point) const {
    const auto held = holders.find(point);
    return held == holders.end() || std::ranges::none_of(held->second, [](const Constraint& c) {
               return (isExplicit(c) && c->isNew) ||
                      std::ranges::any_of(c->items(), [](const ItemPtr& item) {
                          return item && item->itemBridge() && isFresh(item->itemBridge());
                      });
           });
}

bool Attraction::attract(const BridgePtr& bridge, const ItemPtr& p, const ItemPtr& q) {
    const float distance = pointDistance(p->pointIn(), q->pointIn());
    // What is settled is where it belongs: two places there are not one for being near.
    if (distance < tolerance && (distance < ImplicitFactory::attractionTolerance(false, true) ||
                                 isFresh(bridge) || !isSettled(p) || !isSettled(q)))
        return true;
    const JoinedPoints::Group& atP = joined.findJunctionJoinedItems(p);
    const JoinedPoints::Group& atQ = joined.findJunctionJoinedItems(q);
    if (&atP == &atQ)
        return true;
    if (!isStraightWithSlope(bridge) || joined.hasAnEndInEach(bridge, atP, atQ))
        return false;

    // Are both joined to one other line that is not parallel to theirs?
    return std::ranges::any_of(atP.bridges, [&](const BridgePtr& other) {
        return other != bridge && isStraightWithSlope(other) && atQ.bridges.contains(other) &&
               !joined.hasAnEndInEach(other, atP, atQ) &&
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
