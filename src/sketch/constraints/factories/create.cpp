// The factories by tangible type, and constraints rebuilt from their stored records.

#include "ink/tree/segment.h"
#include "sketch/constraints/constraint.h"

namespace kx {
namespace {

// Looks for the constraint anew between the given bridges instead of trusting the record, so the
// result can be empty when they no longer fit. Types not listed here give an empty list.
ConstraintList findAgain(const ConstraintData& stored, const BridgePtr& first,
                         const BridgePtr& second) {
    switch (stored.tangibleType) {
        case ConstraintData::Parallelism:
        case ConstraintData::LengthEquality:
        case ConstraintData::RadiusEquality:
            // One primitive stands for both only while the second mark is still to come.
            if (first == second && !stored.partial)
                return {};
            [[fallthrough]];
        case ConstraintData::PointJunction:
        case ConstraintData::Connection:
        case ConstraintData::CenterJunction:
        case ConstraintData::Perpendicularity:
            return Constraint::create(stored.tangibleType, first, second, stored.tolerance,
                                      nullptr);
        case ConstraintData::Horizontal:
        case ConstraintData::Vertical:
            return Constraint::create(stored.tangibleType, first, stored.tolerance);
        case ConstraintData::LengthValue:
            return Constraint::createTangibleLengthValue(first, stored.value, stored.gesturePoint);
        default:
            return {};
    }
}

// Puts the stored state over what the factory has just set, so that a rebuilt constraint goes on
// with its former category, state, value and gesture. Items, score and tolerance are left as the
// factory made them.
void stamp(ConstraintData& rebuilt, const ConstraintData& stored) {
    rebuilt.setExplicit(stored.category == ConstraintData::Explicit);
    rebuilt.applicationState = stored.applicationState;
    rebuilt.partial = stored.partial;
    rebuilt.isNew = stored.isNew;
    rebuilt.value = stored.value;
    rebuilt.gesturePoint = stored.gesturePoint;
    rebuilt.gesturePath = stored.gesturePath;
    rebuilt.anchorPoint = stored.anchorPoint;
}

}  // namespace

// The area only reaches junctions and connections, and an existence needs just the first
// primitive. Types outside this switch give an empty list rather than an error.
ConstraintList Constraint::create(TangibleType type, const BridgePtr& first,
                                  const BridgePtr& second, float tolerance,
                                  const nivu::Rect* area) {
    switch (type) {
        case ConstraintData::PointJunction:
        case ConstraintData::CenterJunction:
            return createTangibleJunction(first, second, tolerance, area, type);
        case ConstraintData::Connection:
            return createTangibleConnection(first, second, tolerance, area);
        case ConstraintData::Parallelism:
            return createTangibleParallelism(first, second, tolerance);
        case ConstraintData::Perpendicularity:
            return createTangiblePerpendicularity(first, second, tolerance);
        case ConstraintData::LengthEquality:
            return createTangibleLengthEquality(first, second, tolerance);
        case ConstraintData::RadiusEquality:
            return createTangibleRadiusEquality(first, second, tolerance);
        case ConstraintData::NoTangibleType:
            return createExistence(first);
        default:
            return {};
    }
}

// The number changes meaning with the type: a tolerance for directions and attractions, but the
// length itself for a length value, which here has no gesture point.
ConstraintList Constraint::create(TangibleType type, const BridgePtr& bridge, float number) {
    switch (type) {
        case ConstraintData::Horizontal:
            return createTangibleHorizontal(bridge, number);
        case ConstraintData::Vertical:
            return createTangibleVertical(bridge, number);
        case ConstraintData::AngleAttraction:
            return createTangibleAngleAttraction(bridge, number);
        case ConstraintData::LengthValue:
            return createTangibleLengthValue(bridge, number, ConstraintData::noPoint);
        default:
            return {};
    }
}

ConstraintList Constraint::create(const Segment& segment, const BridgeList& bridges) {
    // The cast gives null when the candidate's parameters are not a constraint record. The
    // emptiness test must come before first() and last() are read.
    const auto stored =
        std::dynamic_pointer_cast<ConstraintData>(segment.selectedCandidate().typeParams());
    if (!stored || bridges.isEmpty())
        return {};
    // With a single bridge, first and last are the same one, which is how a partial parallelism or
    // equality reaches findAgain with both arguments equal.
    const ConstraintList rebuilt = findAgain(*stored, bridges.first(), bridges.last());
    // One record can yield several constraints, and each receives the same stored state.
    for (const Constraint& constraint : rebuilt)
        stamp(*constraint, *stored);
    return rebuilt;
}

}  // namespace kx
