/*
 * Compares constraints and combines lists of them, and prints a constraint for debugging.
 * Filtering, removing and merging all index one list by bridge through MatchCandidates, then walk
 * the other and compare each constraint with its own group only. The resulting lists hold handles
 * on the same constraints as the inputs, so a change made through one shows in the others.
 */
#include "sketch/constraints/constraint.h"

#include <algorithm>
#include <unordered_map>

namespace kx {
namespace {

/// A list by bridge: only constraints on the same bridges can match.
class MatchCandidates {
public:
    explicit MatchCandidates(const ConstraintList& list) {
        for (const Constraint& constraint : list)
            byBridge[keyOf(constraint)].append(constraint);
    }

    /// In the order of the list.
    const ConstraintList& of(const Constraint& constraint) { return byBridge[keyOf(constraint)]; }

    /// The first that says that it matches the constraint; null for none.
    const Constraint* firstMatchOf(const Constraint& constraint) {
        // The comparison gets an empty list, so an implementation that looks up related
        // constraints in it finds none.
        const ConstraintList none;
        for (const Constraint& candidate : of(constraint)) {
            if (candidate.matches(constraint, none))
                return &candidate;
        }
        return nullptr;
    }

private:
    /// One of its bridges, the same in whatever order its items stand.
    static BridgePtr keyOf(const Constraint& constraint) {
        // Taking the greatest bridge makes the key independent of the order of the items: bridges
        // A < B give B for both (A, B) and (B, A). Unrelated constraints may share a key, so this
        // only narrows the search and `matches` still decides.
        BridgePtr key;
        for (const ItemPtr& item : constraint->items())
            key = std::max(key, item ? item->itemBridge() : nullptr);
        return key;
    }

    // `of` looks up with operator[], which adds an empty list for an unknown key. Lookups
    // therefore change the map and cannot be const.
    std::unordered_map<BridgePtr, ConstraintList> byBridge;
};

}  // namespace

int Constraint::sortCategory() const {
    if (impl->atomicType == ConstraintData::BoundedValue)
        return ConstraintData::Explicit;
    // An implied junction sorts as structural, but the category in its record stays as it is.
    if (impl->atomicType == ConstraintData::Junction && impl->category != ConstraintData::Explicit)
        return ConstraintData::Structural;
    return impl->category;
}

float Constraint::weight() const {
    float sum = 0;
    // Missing items count as 0.
    for (const ItemPtr& item : impl->items())
        sum += item ? item->weight() : 0;
    return sum;
}

bool Constraint::matches(const Constraint& other, const ConstraintList& all) const {
    if (impl == other.impl)
        return true;
    // Type and item count are compared before the virtual call because implementations rely on
    // them: BoundedValueConstraintImpl, for one, casts the other constraint to its own class.
    return impl->atomicType == other->atomicType && impl->items().size() == other->items().size() &&
           impl->matches(*other, all);
}

ConstraintList Constraint::filterConstraints(const ConstraintList& a, const ConstraintList& b) {
    MatchCandidates candidates(b);
    ConstraintList result;
    for (const Constraint& constraint : a) {
        if (const Constraint* match = candidates.firstMatchOf(constraint)) {
            // Writes through the shared handle, so the constraint in `a` gets the new time stamp
            // as well.
            constraint->timeStamp = (*match)->timeStamp;
            result.append(constraint);
        }
    }
    return result;
}

ConstraintList Constraint::removeConstraints(const ConstraintList& a, const ConstraintList& b) {
    MatchCandidates candidates(b);
    ConstraintList result;
    for (const Constraint& constraint : a) {
        if (!candidates.firstMatchOf(constraint))
            result.append(constraint);
    }
    return result;
}

ConstraintList Constraint::mergeConstraints(const ConstraintList& a, const ConstraintList& b) {
    const ConstraintList none;
    // The index covers `a` alone and does not grow with the result. Two constraints of `b` that
    // match each other are thus both appended when `a` has no match for them.
    MatchCandidates candidates(a);
    ConstraintList result = a;
    for (const Constraint& constraint : b) {
        const auto isMatched = [&](const Constraint& kept) {
            return constraint.matches(kept, none);
        };
        // Structural constraints skip the search and are appended even if `a` already holds an
        // equal one.
        if (constraint->category == ConstraintData::Structural ||
            std::ranges::none_of(candidates.of(constraint), isMatched))
            result.append(constraint);
    }
    return result;
}

InkDebug operator<<(InkDebug debug, const Constraint& constraint) {
    debug.nospace();
    // An empty handle must be caught here, since every line of the other branch dereferences it.
    if (!constraint) {
        debug << "Empty constraint";
    } else {
        // A flag that is not set prints as an empty string, and an application state other than
        // the two named below prints nothing.
        const auto word = [](bool isTrue, const char* text) { return isTrue ? text : ""; };
        debug << constraint->longName(true).c_str()
              << word(constraint->category == ConstraintData::Explicit, " explicit")
              << word(constraint->category == ConstraintData::Implied, " implied")
              << word(constraint->isNew, " new") << word(constraint->partial, " partial")
              << nivu::String::sprintf(" score=%3.2f", constraint->score)
              << word(constraint->applicationState == ConstraintData::Applied, " [applied]")
              << word(constraint->applicationState == ConstraintData::NotApplied, " [NOT applied]");
    }
    // Turns automatic spacing back on, after it was switched off at the top so that the parts
    // could bring their own blanks.
    debug.space();
    return debug;
}

}  // namespace kx
