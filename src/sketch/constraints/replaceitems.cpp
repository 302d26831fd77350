// How a constraint follows its primitives when they are merged into a new one.

#include <algorithm>
#include <cmath>

#include "sketch/constraints/constraint.h"
#include "sketch/constraints/factories/helperitems.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

template <class T>
bool contains(const nivu::List<T>& list, const T& element) {
    return std::find(list.begin(), list.end(), element) != list.end();
}

/// The first of the bridges that has some of the old one's ink; empty for none.
BridgePtr heirOf(const ItemBridge& old, const BridgeList& bridges) {
    const auto heir = std::find_if(bridges.begin(), bridges.end(), [&old](const BridgePtr& bridge) {
        // Null entries in the list are skipped.
        return bridge && bridge->inkRange.intersects(old.inkRange);
    });
    return heir == bridges.end() ? nullptr : *heir;
}

// The counterparts of items on the heir of their bridge; empty where there is none.

ItemPtr slopeOn(const ItemBridge& heir, const Item& slope) {
    // Drawn slopes are compared as directions, not as lines: an heir that runs the opposite way
    // differs by a half turn and gives no counterpart.
    const bool isKept =
        heir.slope && std::abs(nivu::normalizedAngle(slope.floatIn() - heir.slope->floatIn())) <
                          Item::SlopePrecision;
    return isKept ? heir.slope : nullptr;
}

ItemPtr pointOn(const ItemBridge& heir, const Item& point) {
    // Points are matched by where they were drawn, not by where they were solved. The loop does
    // not stop at a match, so the last of several coinciding points is taken.
    ItemPtr last;
    for (const ItemPtr& candidate : heir.pointItems) {
        if (isSamePoint(candidate->pointIn(), point.pointIn()))
            last = candidate;
    }
    return last;
}

bool isInternal(const ItemPtr& point) {
    return point->asPoint() && point->asPoint()->position() == SketchPoint::Internal;
}

bool isJoinedToRemainingBridge(const ItemPtr& point, const BridgeList& replaced,
                               const ConstraintList& all) {
    // An item on a bridge that is itself being replaced does not count, so a junction among merged
    // pieces alone does not hold the point.
    const auto remains = [&replaced](const ItemPtr& item) {
        return item && !contains(replaced, item->itemBridge());
    };
    return std::any_of(all.begin(), all.end(), [&](const Constraint& constraint) {
        const ItemList& joined = constraint->items();
        return constraint->atomicType == ConstraintData::Junction && contains(joined, point) &&
               std::any_of(joined.begin(), joined.end(), remains);
    });
}

/// Appends to `added` what ties the new length to its points.
ItemPtr lengthOn(const BridgePtr& heir, const ItemPtr& length, const BridgeList& replaced,
                 ConstraintList& added, const ConstraintList& all) {
    // A single valued length is carried over by its number alone, without looking for end points.
    if (length->singleValued)
        return fixedLength(heir, length->floatIn());

    ItemPtr from;
    ItemPtr to;
    if (!Length::findPointsForLength(all, length, from, to) || !from || !to)
        return nullptr;
    const ItemPtr newFrom = pointOn(*heir, *from);
    const ItemPtr newTo = pointOn(*heir, *to);
    if (!newFrom || !newTo)
        return nullptr;

    // Nothing shows any more where a length ended that only met the next piece there.
    const auto vanishes = [&](const ItemPtr& end, const ItemPtr& newEnd) {
        // When two strokes are merged end to end, the end where they met becomes an internal point
        // of the heir. It still serves as an end if a junction ties it to a bridge that stays.
        return isInternal(newEnd) && !isInternal(end) &&
               !isJoinedToRemainingBridge(end, replaced, all);
    };
    if (vanishes(from, newFrom) || vanishes(to, newTo))
        return nullptr;

    const ItemPtr newLength = std::make_shared<Length>(heir, length->floatIn());
    // Appended after every check has passed, so a null result leaves `added` as it was.
    added.append(Constraint::make<LengthConstraintImpl>(newLength, newFrom, newTo, 1.0f, 0.0f,
                                                        ConstraintData::NoTangibleType));
    return newLength;
}

}  // namespace

// Each item is looked up by itself and exchanged in place, so a constraint can end up with some
// items on an heir and others where they were.
void SolverConstraintImpl::replaceItems(const BridgeList& bridges, const BridgeList& replaced,
                                        ConstraintList& added, const ConstraintList& all) {
    for (ItemPtr& item : mItems) {
        const BridgePtr old = item ? item->itemBridge() : nullptr;
        const BridgePtr heir = old && contains(replaced, old) ? heirOf(*old, bridges) : nullptr;
        if (!heir)
            continue;

        ItemPtr counterpart;
        // A slope is recognised by being the old bridge's own slope item, while lengths and points
        // are told by their type. What fits none of these stays unchanged.
        if (item == old->slope)
            counterpart = slopeOn(*heir, *item);
        else if (dynamic_cast<const kx::Length*>(item.get()))
            counterpart = lengthOn(heir, item, replaced, added, all);
        else if (item->asPoint())
            counterpart = pointOn(*heir, *item);
        // Without a counterpart the constraint keeps its old item, which still belongs to the
        // replaced bridge.
        if (counterpart)
            item = counterpart;
    }
}

}  // namespace kx
