/*
 * Compares constraints and combines lists of them. The list operations all rest on `matches`, and
 * keep the order of the lists that they are given. Their results hold handles that share the
 * implementations of the inputs, so a change made through one list shows in the others.
 */
#include "im/sketch/constraints/constraint.h"

#include <algorithm>

namespace kx {
namespace {

/// The first of the list that says that it matches the constraint; null for none.
const Constraint* firstMatchOf(const Constraint& constraint, const ConstraintList& list) {
    const ConstraintList none;
    for (const Constraint& candidate : list) {
        // The candidate is asked, not the constraint, and it is given an empty list as context.
        if (candidate.matches(constraint, none))
            return &candidate;
    }
    return nullptr;
}

}  // namespace

int Constraint::sortCategory() const {
    if (impl->atomicType == ConstraintData::BoundedValue)
        return ConstraintData::Explicit;
    // An explicit junction falls through and stays explicit.
    if (impl->atomicType == ConstraintData::Junction && impl->category != ConstraintData::Explicit)
        return ConstraintData::Structural;
    return impl->category;
}

float Constraint::weight() const {
    float sum = 0;
    // Empty items count as 0.
    for (const ItemPtr& item : impl->items())
        sum += item ? item->weight() : 0;
    return sum;
}

bool Constraint::matches(const Constraint& other, const ConstraintList& all) const {
    // Also true for two empty handles; beyond this line both must be set.
    if (impl == other.impl)
        return true;
    // The implementation is asked last, so it can rely on equal types and item counts.
    return impl->atomicType == other->atomicType && impl->items().size() == other->items().size() &&
           impl->matches(*other, all);
}

ConstraintList Constraint::filterConstraints(const ConstraintList& a, const ConstraintList& b) {
    ConstraintList result;
    for (const Constraint& constraint : a) {
        if (const Constraint* match = firstMatchOf(constraint, b)) {
            // Writes through the shared handle: the constraint in `a` takes the time stamp of its
            // first match in `b`.
            constraint->timeStamp = (*match)->timeStamp;
            result.append(constraint);
        }
    }
    return result;
}

ConstraintList Constraint::removeConstraints(const ConstraintList& a, const ConstraintList& b) {
    ConstraintList result;
    for (const Constraint& constraint : a) {
        if (!firstMatchOf(constraint, b))
            result.append(constraint);
    }
    return result;
}

ConstraintList Constraint::mergeConstraints(const ConstraintList& a, const ConstraintList& b) {
    const ConstraintList none;
    ConstraintList result = a;
    for (const Constraint& constraint : b) {
        const auto isMatched = [&](const Constraint& kept) {
            return constraint.matches(kept, none);
        };
        // Structural ones are added even when matched. The others are compared with `a`, not with
        // the growing result, so two alike in `b` are both added if `a` has no match.
        if (constraint->category == ConstraintData::Structural ||
            std::none_of(a.begin(), a.end(), isMatched))
            result.append(constraint);
    }
    return result;
}

InkDebug operator<<(InkDebug debug, const Constraint& constraint) {
    debug.nospace();
    // Must come first, since all below dereferences the handle.
    if (!constraint) {
        debug << "Empty constraint";
    } else {
        const auto word = [](bool isTrue, const char* text) { return isTrue ? text : ""; };
        debug << constraint->longName(true).c_str()
              << word(constraint->category == ConstraintData::Explicit, " explicit")
              << word(constraint->category == ConstraintData::Implied, " implied")
              << word(constraint->isNew, " new") << word(constraint->partial, " partial")
              << nivu::String::sprintf(" score=%3.2f", constraint->score)
              << word(constraint->applicationState == ConstraintData::Applied, " [applied]")
              << word(constraint->applicationState == ConstraintData::NotApplied, " [NOT applied]");
    }
    debug.space();
    return debug;
}

}  // namespace kx
