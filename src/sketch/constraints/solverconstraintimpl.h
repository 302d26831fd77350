#pragma once

// The base of every kind of constraint that the sketch solver can make hold.

#include <initializer_list>

#include "ink/constraintdata.h"
#include "sketch/items/item.h"

namespace geometry {
class GeometryParameters;
}

namespace kx {

class Constraint;
using ConstraintList = nivu::List<Constraint>;

/// The solver's side of a constraint: its record, the items that it ties, and the steps by which
/// it hands values from one item to the next. Owned by `Constraint` handles.
///
///   1. The solve loop calls `computeItemOut` on all that are undecided, until none makes progress.
///   2. It then has one of them call on the drawing, by `fixItemFromInput`, and begins again.
///   3. Those that hold draw their marks.
///
/// The loop ends because neither step reports progress that it has not made. In derived classes
/// `Slope` and `Length` name atomic types; the items are `kx::Slope` and `kx::Length`.
class SolverConstraintImpl : public ConstraintData {
public:
    SolverConstraintImpl(AtomicType atomicType, TangibleType tangibleType)
        : ConstraintData(atomicType, tangibleType) {}

    /// In an order that each kind defines.
    const ItemList& items() const { return mItems; }
    void setItems(const ItemList& items) { mItems = items; }
    bool hasOnlyFixedItems() const;
    bool hasSingleValuedItem() const;
    /// An item without a bridge shares none.
    bool sharesBridgeWith(const SolverConstraintImpl& other) const;
    bool sharesItemWith(const SolverConstraintImpl& other) const;

    /// One step of propagation, which sets the application state once that is decided. Gives the
    /// item that took an output or a locus, or whose agreement decided the state; else nothing.
    virtual ItemPtr computeItemOut() { return nullptr; }
    /// When propagation is stuck: whether an item took an output or a locus from the drawing.
    virtual bool fixItemFromInput() = 0;
    /// The marks on the solved drawing, as new ink. A mark whose place is not known is left out.
    /// The parameters may be null.
    virtual InkRange buildConstraintRepresentation(
        const ConstraintList& all, const geometry::GeometryParameters* parameters) const;
    /// Whether the other states the same. Here: whether it is of the same class.
    virtual bool matches(const SolverConstraintImpl& other, const ConstraintList& all) const;
    /// After a merge: exchanges the items of `replaced` bridges for those of the bridge that took
    /// their ink, and appends to `added` the constraints that tie new lengths to their points. An
    /// item without a counterpart stays, and with it the constraint on a bridge that is gone.
    virtual void replaceItems(const BridgeList& bridges, const BridgeList& replaced,
                              ConstraintList& added, const ConstraintList& all);
    virtual float threshold() const { return 0; }

    /// Of the kind, in at most 12 characters.
    virtual const char* name() const { return "Undefined"; }
    /// Kind, items and id; empty while the solver is not traced.
    nivu::String longName(bool padded) const;
    /// False when one is null.
    static bool greaterScoreThan(SolverConstraintImpl* const& a, SolverConstraintImpl* const& b);

    bool mInputExhausted = false;  ///< the last `fixItemFromInput` fixed nothing

protected:
    SolverConstraintImpl(AtomicType atomicType, TangibleType tangibleType, ItemList items,
                         float score, float tolerance);

    /// Whether there are `count` items, of which the first `pointCount` are points.
    bool hasItems(int count, int pointCount = 0) const;
    SketchPoint& pointAt(int index) const { return *mItems[index]->asPoint(); }
    /// Whether each item matches the one of the other that stands at the position given for it.
    bool matchesItems(const SolverConstraintImpl& other,
                      std::initializer_list<int> positions) const;

    // For `computeItemOut`.

    /// Applied, with the item as the step's result, when it took what it was handed; else neither.
    ItemPtr decide(bool taken, const ItemPtr& item);
    /// Not applied, and no result.
    ItemPtr fail() { return decide(false, nullptr); }
    ItemPtr decideByValue(const ItemPtr& item, float value);
    ItemPtr decideByLocus(const ItemPtr& point, const Intersection& locus);

    // For `fixItemFromInput`; all set `mInputExhausted` and return its opposite.

    bool fixNothing() { return noteFix(false); }
    bool fixFromDrawing(const ItemPtr& item);
    bool fixFromMeanDrawing(const ItemPtr& item, float value);
    bool fixFromMeanDrawing(const ItemPtr& point, const Intersection& locus);
    /// Asks only the item of the highest priority; `preferred` wins where weights are equal.
    bool fixByPriority(const ItemPtr& preferred);
    /// Asks the items in the order of their priority, until one takes what was drawn.
    bool fixAnyByPriority();

    ItemList mItems;

private:
    bool noteFix(bool fixed);
};

}  // namespace kx
