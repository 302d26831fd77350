/*
 * Treats an item's having an output as the whole condition: it is met once the item has one, and
 * fixing from the input takes the item from the drawing.
 */
#include "sketch/constraints/existenceconstraintimpl.h"

#include "core/portable.h"

namespace kx {

ExistenceConstraintImpl::ExistenceConstraintImpl(const ItemPtr& item, TangibleType type)
    : SolverConstraintImpl(Existence, type, {item}, 1, 0) {}

// Nothing is computed here, so the result is null either way; at most the state moves to Applied.
ItemPtr ExistenceConstraintImpl::computeItemOut() {
    if (hasItems(1) && mItems[0]->hasOutput())
        applicationState = Applied;
    return nullptr;
}

bool ExistenceConstraintImpl::fixItemFromInput() {
    return hasItems(1) ? fixFromDrawing(mItems[0]) : fixNothing();
}

InkRange ExistenceConstraintImpl::buildConstraintRepresentation(
    const ConstraintList&, const geometry::GeometryParameters*) const {
    if (!hasItems(1))
        nivu::reportBug("invalid item", "jni/../../../src/im/sketch/existenceconstraintimpl", 26);
    return InkRange();
}

bool ExistenceConstraintImpl::matches(const SolverConstraintImpl& other,
                                      const ConstraintList& all) const {
    return SolverConstraintImpl::matches(other, all) && matchesItems(other, {0});
}

}  // namespace kx
