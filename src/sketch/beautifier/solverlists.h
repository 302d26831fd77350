#pragma once

// What all stages of the beautifier ask of bridges, constraints and lists of them.

#include <algorithm>
#include <unordered_set>

#include "sketch/constraints/constraint.h"
#include "sketch/items/itembridge.h"

namespace kx {

using BridgeSet = std::unordered_set<BridgePtr>;

template <class T>
bool contains(const nivu::List<T>& list, const T& element) {
    return std::find(list.begin(), list.end(), element) != list.end();
}

template <class T, class Predicate>
nivu::List<T> selected(const nivu::List<T>& list, Predicate isWanted) {
    nivu::List<T> wanted;
    for (const T& element : list) {
        if (isWanted(element))
            wanted.append(element);
    }
    return wanted;
}

template <class T>
nivu::List<T> concatenated(nivu::List<T> first, const nivu::List<T>& second) {
    first.extend(second);
    return first;
}

inline BridgeSet setOf(const BridgeList& bridges) {
    return BridgeSet(bridges.begin(), bridges.end());
}

inline ConstraintList ofType(const ConstraintList& list, ConstraintData::TangibleType type) {
    return selected(list, [type](const Constraint& c) { return c->tangibleType == type; });
}

inline ConstraintList ofType(const ConstraintList& list, ConstraintData::AtomicType type) {
    return selected(list, [type](const Constraint& c) { return c->atomicType == type; });
}

/// Whether the bridge holds a pen stroke, and not only what an earlier run wrote.
inline bool isFresh(const BridgePtr& bridge) {
    return bridge && bridge->inkRange.has(InkItem::Stroke);
}

inline bool isExplicit(const Constraint& constraint) {
    return constraint->category == ConstraintData::Explicit;
}

inline bool isNotApplied(const Constraint& constraint) {
    return constraint->applicationState == ConstraintData::NotApplied;
}

inline bool isJunctionOrConnection(const Constraint& constraint) {
    return constraint->tangibleType == ConstraintData::PointJunction ||
           constraint->tangibleType == ConstraintData::Connection;
}

/// The bridge of the constraint's n-th item; empty when either is missing.
inline BridgePtr bridgeAt(const Constraint& constraint, int n) {
    const ItemList& items = constraint->items();
    return n >= 0 && n < items.size() && items[n] ? items[n]->itemBridge() : nullptr;
}

inline BridgePtr firstBridge(const Constraint& constraint) {
    return bridgeAt(constraint, 0);
}

inline BridgePtr lastBridge(const Constraint& constraint) {
    return bridgeAt(constraint, constraint->items().size() - 1);
}

/// Whether the constraint leads from one of the two bridges to the other. Nothing leads to an
/// empty bridge.
inline bool joins(const Constraint& constraint, const BridgePtr& a, const BridgePtr& b) {
    const BridgePtr first = firstBridge(constraint);
    if (!a || !b || (first != a && first != b))
        return false;
    return lastBridge(constraint) == (first == a ? b : a);
}

inline ItemPtr beginPoint(const BridgePtr& bridge) {
    return bridge->point(SketchPoint::Begin, 0);
}

inline ItemPtr endPoint(const BridgePtr& bridge) {
    return bridge->point(SketchPoint::End, 0);
}

/// Whether the item is a point with one of these roles.
inline bool hasPosition(const ItemPtr& item, SketchPoint::Positions positions) {
    const SketchPoint* const point = item->asPoint();
    return point && positions.has(point->position());
}

/// A new record of the solver's trace.
inline InkDebug sketchTrace() {
    return InkDebug(nivu::Log::Constraints);
}

/// One record for each element.
template <class T>
void traceEach(const nivu::List<T>& list) {
    if (!isSketchTraced())
        return;
    for (const T& element : list)
        sketchTrace() << element;
}

}  // namespace kx
