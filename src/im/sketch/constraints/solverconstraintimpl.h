#pragma once

#include "im/sketch/items/item.h"
#include "ink/constraintdata.h"

namespace geometry {
class GeometryParameters;
}

namespace kx {

class Constraint;

/// The solver's side of a constraint: its record, the items that it ties, and the steps by which
/// it hands values from one item to the next. Owned by `Constraint` handles.
class SolverConstraintImpl : public ConstraintData {
public:
    SolverConstraintImpl(AtomicType atomicType, TangibleType tangibleType)
        : ConstraintData(atomicType, tangibleType) {}

    /// In an order that each kind defines.
    const ItemList& items() const { return mItems; }
    void setItems(const ItemList& items) { mItems = items; }

    /// One step of propagation: the item that took something, or nothing.
    virtual ItemPtr computeItemOut() { return nullptr; }
    /// When propagation is stuck: fixes one item from the drawing, if it can.
    virtual bool fixItemFromInput() = 0;
    virtual const char* name() const { return "Undefined"; }

    bool mInputExhausted = false;  ///< the last `fixItemFromInput` fixed nothing

protected:
    ItemList mItems;
};

}  // namespace kx
