/*
 * Gives constraint kinds their common tools for reading items, comparing constraints and handing
 * out values. Propagation ends in decide, which turns an item's yes or no into the application
 * state and the step's result. Fixes from the drawing go through learns and noteFix instead, which
 * count only a real gain in knowledge and record it in mInputExhausted. The two differ on purpose:
 * agreement with a known value is enough to apply a constraint, but not to report a fix.
 */
#include "sketch/constraints/solverconstraintimpl.h"

#include <algorithm>
#include <typeinfo>
#include <utility>

#include "sketch/items/sketchpoint.h"

namespace kx {
namespace {

const nivu::String& drawing() {
    static const nivu::String reason("drawing");
    return reason;
}

const nivu::String& meanDrawing() {
    static const nivu::String reason("mean drawing");
    return reason;
}

/// Changes whenever the item takes an output or a locus.
std::pair<bool, int> knowledgeOf(const Item& item) {
    // The number of loci matters only for points; for other items just the output can change the
    // pair.
    const SketchPoint* point = item.asPoint();
    return {item.hasOutput(), point ? point->intersectionFunctions().size() : 0};
}

/// Items also say yes to what they knew already, which is no progress.
template <class Attempt>
bool learns(const ItemPtr& item, Attempt attempt) {
    if (!item)
        return false;
    // A point that goes from one locus to two changes from (false, 1) to (false, 2) and has learnt
    // something. A solved item that merely confirms its value keeps its pair, so the attempt
    // counts as a failure and the solver does not go round again for nothing.
    const auto before = knowledgeOf(*item);
    return attempt() && knowledgeOf(*item) != before;
}

}  // namespace

SolverConstraintImpl::SolverConstraintImpl(AtomicType atomicType, TangibleType tangibleType,
                                           ItemList items, float score, float tolerance)
    : ConstraintData(atomicType, tangibleType), mItems(std::move(items)) {
    this->score = score;
    this->tolerance = tolerance;
}

bool SolverConstraintImpl::hasOnlyFixedItems() const {
    // A null item makes this false, while an empty list makes it true.
    return std::all_of(mItems.begin(), mItems.end(),
                       [](const ItemPtr& item) { return item && item->hasOutput(); });
}

bool SolverConstraintImpl::hasSingleValuedItem() const {
    return std::any_of(mItems.begin(), mItems.end(),
                       [](const ItemPtr& item) { return item && item->singleValued; });
}

bool SolverConstraintImpl::sharesBridgeWith(const SolverConstraintImpl& other) const {
    for (const ItemPtr& item : mItems) {
        const BridgePtr bridge = item ? item->itemBridge() : nullptr;
        const auto isOnBridge = [&bridge](const ItemPtr& otherItem) {
            return otherItem && otherItem->itemBridge() == bridge;
        };
        // The test for a bridge comes first, as two items without one would otherwise compare
        // equal.
        if (bridge && std::any_of(other.mItems.begin(), other.mItems.end(), isOnBridge))
            return true;
    }
    return false;
}

bool SolverConstraintImpl::sharesItemWith(const SolverConstraintImpl& other) const {
    return std::find_first_of(mItems.begin(), mItems.end(), other.mItems.begin(),
                              other.mItems.end()) != mItems.end();
}

InkRange SolverConstraintImpl::buildConstraintRepresentation(
    const ConstraintList&, const geometry::GeometryParameters*) const {
    return InkRange();
}

bool SolverConstraintImpl::matches(const SolverConstraintImpl& other, const ConstraintList&) const {
    // Compares the dynamic classes exactly, so a derived kind does not match its base.
    return typeid(*this) == typeid(other);
}

nivu::String SolverConstraintImpl::longName(bool padded) const {
    // Names are also built as the reason for each proposal, so the work is spared while nobody
    // reads them.
    if (!isSketchTraced())
        return nivu::String();
    std::string ids;
    for (const ItemPtr& item : mItems) {
        // Compares addresses, not items, so that an item listed twice still gets its separator.
        if (&item != &mItems.first())
            ids += '-';
        ids += item ? item->drawId(false).c_str() : "??";
    }
    // Padding lines up the columns of a trace; an id of 12 is written as #0012 in both forms.
    return nivu::String::sprintf(padded ? "%-12s %-19s (#%04d)" : "%s %s (#%04d)", name(),
                                 ids.c_str(), id);
}

bool SolverConstraintImpl::greaterScoreThan(SolverConstraintImpl* const& a,
                                            SolverConstraintImpl* const& b) {
    return a && b && a->score > b->score;
}

bool SolverConstraintImpl::hasItems(int count, int pointCount) const {
    // The count must be exact: a longer list is refused as well.
    if (mItems.size() != count)
        return false;
    for (int i = 0; i < count; ++i) {
        if (!mItems[i] || (i < pointCount && !mItems[i]->asPoint()))
            return false;
    }
    return true;
}

bool SolverConstraintImpl::matchesItems(const SolverConstraintImpl& other,
                                        std::initializer_list<int> positions) const {
    const int count = static_cast<int>(positions.size());
    if (mItems.size() < count || other.mItems.size() != mItems.size())
        return false;
    // Positions {1, 0} compare our first item with the other's second and our second with its
    // first; a third item is not looked at. The positions must lie within the other's list, as
    // they are not checked.
    for (int i = 0; i < count; ++i) {
        if (!mItems[i] || !mItems[i]->matches(other.mItems[positions.begin()[i]]))
            return false;
    }
    return true;
}

ItemPtr SolverConstraintImpl::decide(bool taken, const ItemPtr& item) {
    // Also overwrites an earlier state, so the last decision of a step is the one that stands.
    applicationState = taken ? Applied : NotApplied;
    return taken ? item : nullptr;
}

ItemPtr SolverConstraintImpl::decideByValue(const ItemPtr& item, float value) {
    // An item that already has this value agrees, which applies the constraint without changing
    // the item.
    return decide(item->trySetFloat(value, longName(false)), item);
}

ItemPtr SolverConstraintImpl::decideByLocus(const ItemPtr& point, const Intersection& locus) {
    return decide(point->trySetIntersection(locus, longName(false)), point);
}

bool SolverConstraintImpl::fixFromDrawing(const ItemPtr& item) {
    // A null item is allowed here, since learns answers false for it before the attempt runs.
    return noteFix(learns(item, [&] { return item->trySetFromInput(drawing()); }));
}

bool SolverConstraintImpl::fixFromMeanDrawing(const ItemPtr& item, float value) {
    return noteFix(learns(item, [&] { return item->trySetFloat(value, meanDrawing()); }));
}

bool SolverConstraintImpl::fixFromMeanDrawing(const ItemPtr& point, const Intersection& locus) {
    return noteFix(learns(point, [&] { return point->trySetIntersection(locus, meanDrawing()); }));
}

bool SolverConstraintImpl::fixByPriority(const ItemPtr& preferred) {
    // The extra weight breaks ties in favour of the preferred item and is taken off before the
    // fix, so later comparisons do not see it. The preferred item must not be null and the list
    // must not be empty, because the result of min_element is dereferenced at once.
    preferred->addTemporaryWeight(Item::PriorityWeight);
    const ItemPtr& first = *std::min_element(mItems.begin(), mItems.end(), Item::hasPriority);
    preferred->resetTemporaryWeight();
    return fixFromDrawing(first);
}

bool SolverConstraintImpl::fixAnyByPriority() {
    const ItemList ordered = mItems.sort(Item::hasPriority);
    // Stops at the first item that learns something, so at most one is fixed per call and the
    // others can still be reached by propagation. The flag keeps the answer of the last item
    // asked.
    return std::any_of(ordered.begin(), ordered.end(),
                       [this](const ItemPtr& item) { return fixFromDrawing(item); });
}

bool SolverConstraintImpl::noteFix(bool fixed) {
    mInputExhausted = !fixed;
    return fixed;
}

}  // namespace kx
