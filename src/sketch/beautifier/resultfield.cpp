/*
 * Turns solved bridges and constraints into the ink field that a run hands back. buildResultField
 * first settles which constraints are new, then builds one shape segment from the primitives of
 * the bridges, then one segment for each constraint worth keeping. The shape segment must come
 * first, because it runs updatePrimitives on the bridges whose ink ranges the constraint segments
 * read afterwards. Each constraint's record is filled with measured values and points before its
 * marks are built as ink.
 */
#include "sketch/beautifier/stages.h"

namespace kx {
namespace {

/// The output of the first item that has one and is no fixed value.
void measureFirstFreeItem(const Constraint& constraint) {
    // The order of the items decides: the search stops at the first match. Without a match
    // measuredValue stays as it was.
    for (const ItemPtr& item : constraint->items()) {
        if (!item->singleValued && item->hasOutput()) {
            constraint->measuredValue = item->floatOut();
            return;
        }
    }
}

// Expects at least two items, as both are indexed without a check. An empty result tells the
// callers to leave measuredValue alone.
std::optional<float> slopeDifference(const Constraint& constraint) {
    const ItemList& slopes = constraint->items();
    if (!slopes[0]->hasOutput() || !slopes[1]->hasOutput())
        return std::nullopt;
    // The sign depends on the item order: outputs of 2.0 and 0.5 give 1.5, the reverse order gives
    // -1.5.
    return slopes[0]->floatOut() - slopes[1]->floatOut();
}

void measureAngle(const Constraint& angle, const ConstraintList& all) {
    if (const std::optional<float> difference = slopeDifference(angle))
        angle->measuredValue = nivu::foldHalfTurn(*difference);
    // Built here only to take the first path for the record, hence no parameters.
    // constraintSegment builds the marks again, with parameters, for the ink itself.
    const nivu::List<nivu::Path> marks =
        angle->buildConstraintRepresentation(all, nullptr).extractPaths();
    if (!marks.isEmpty())
        angle->gesturePath = marks.first();
}

void measureLengths(const Constraint& ratio, const ConstraintList& all) {
    measureFirstFreeItem(ratio);
    // One round for each of the two lengths. A length whose end points are not found or have no
    // output leaves its slots untouched, and the other is still noted.
    for (const size_t n : {0u, 1u}) {
        ItemPtr from, to;
        if (!Length::findPointsForLength(all, ratio->items().vector()[n], from, to) ||
            !from->hasOutput() || !to->hasOutput())
            continue;
        // Starts go into slots 0 and 1, ends into 2 and 3, so the second length (n = 1) occupies
        // slots 1 and 3.
        ratio->referencePoints[n] = from->pointOut();
        ratio->referencePoints[n + 2] = to->pointOut();
    }
}

void measureEqualAngles(const Constraint& equality) {
    // Each range is refreshed from the bridge at the same index; where bridgeAt finds none, the
    // old range stays.
    for (size_t n = 0; n < equality->itemRanges.size(); ++n) {
        if (const BridgePtr arm = bridgeAt(equality, static_cast<int>(n)))
            equality->itemRanges[n] = arm->inkRange;
    }
    // Unlike measureAngle, this stores the signed difference without folding it.
    if (const std::optional<float> difference = slopeDifference(equality))
        equality->measuredValue = *difference;
}

/// Notes in the record what the host shows of it, and what the next run needs to find it again.
void completeRecord(const Constraint& constraint, const ConstraintList& all) {
    switch (constraint->tangibleType) {
        case ConstraintData::PointJunction:
        case ConstraintData::Connection:
        case ConstraintData::CenterJunction:
            if (const ItemPtr& point = constraint->items().first(); point->hasOutput())
                constraint->gesturePoint = point->pointOut();
            break;
        case ConstraintData::Parallelism:
            measureFirstFreeItem(constraint);
            break;
        case ConstraintData::Perpendicularity:
        case ConstraintData::AngleValue:
            measureAngle(constraint, all);
            break;
        case ConstraintData::LengthEquality:
        case ConstraintData::LengthValue:
            measureLengths(constraint, all);
            break;
        case ConstraintData::AngleEquality:
            measureEqualAngles(constraint);
            break;
        default:
            break;
    }
}

/// Arcs get back the data that the host had put on those of the last run.
InkRange withHostData(const InkRange& marks, const Constraint& constraint) {
    if (!constraint->userParams || (constraint->tangibleType != ConstraintData::AngleEquality &&
                                    constraint->tangibleType != ConstraintData::AngleValue))
        return marks;
    // The range is rebuilt because the data is set on a copy of the item. A changed arc goes in as
    // a range of that copy, other marks go in as they were, and the order is kept.
    InkRange result;
    for (const ItemRange& mark : marks.ranges()) {
        InkItem item = mark.item();
        const bool isArc = dynamic_cast<const ArcData*>(item.typeParams().get());
        if (isArc)
            item.setUserParams(constraint->userParams, constraint->userParamsListener);
        result.append(isArc ? ItemRange(item) : mark);
    }
    return result;
}

/// Its ink is that of its marks and of all primitives that it concerns.
Segment constraintSegment(const Constraint& constraint, const ConstraintList& all,
                          geometry::GeometryParameters& params) {
    // Must precede the building of the marks, which then sees this run's values in the constraint.
    completeRecord(constraint, all);
    InkRange ink =
        withHostData(constraint->buildConstraintRepresentation(all, &params), constraint);
    // Keeps a bridge's ink from being added twice, for instance when two items of the constraint
    // are points of the same line. Items without a bridge add nothing.
    BridgeList concerned;
    for (const ItemPtr& item : constraint->items()) {
        if (const BridgePtr bridge = item->itemBridge(); bridge && !contains(concerned, bridge)) {
            concerned.append(bridge);
            ink.append(bridge->inkRange);
        }
    }
    Candidate candidate;
    candidate.setType(Candidate::Constraint);
    candidate.setTypeParams(constraint.sharedParams());
    return segmentWith(candidate, ink);
}

Segment shapeSegment(const BridgeList& bridges, const ConstraintList& constraints) {
    const ConstraintList joints = ofType(constraints, ConstraintData::Junction);
    nivu::List<Segment> primitives;
    for (const BridgePtr& bridge : bridges) {
        // Comes before the inner loop, which reads the bridge's ink items. One bridge may give
        // several primitives.
        bridge->updatePrimitives(joints);
        for (int i = 0; i < bridge->inkItems.size(); ++i)
            primitives.append(bridge->segmentAt(i));
    }
    Candidate shape;
    shape.setType(Candidate::Shape);
    shape.setTypeParams(ShapeData(ShapeData::Mixed).shared());
    shape.setResemblanceScore(1);
    shape.setNormalizedRecognitionScore(1);
    shape.setSegments(primitives);
    return segmentWith(shape, shape.inkRange());
}

}  // namespace

InkField buildResultField(const BridgeList& bridges, const ConstraintList& constraints,
                          geometry::GeometryParameters& params) {
    // Overwrites whatever isNew held, also the true set in runSecondPass: in the result a
    // constraint is new only if at least one of its items lies on a fresh bridge.
    for (const Constraint& constraint : constraints)
        constraint->isNew = std::ranges::any_of(
            constraint->items(), [](const ItemPtr& item) { return isFresh(item->itemBridge()); });

    nivu::List<Segment> parts = {shapeSegment(bridges, constraints)};
    for (const Constraint& constraint : constraints) {
        // Partial constraints are written whatever their state. Others are left out of the result
        // while they are NotApplied, with no more than a trace line.
        if (constraint->partial || constraint->applicationState != ConstraintData::NotApplied)
            parts.append(constraintSegment(constraint, constraints, params));
        else if (isSketchTraced())
            sketchTrace() << "=====> Build top level candidate: has NOT APPLIED constraints."
                          << constraint;
    }
    Candidate drawing;
    // valueConstraintFunc descends through candidates of this type alone, so the constraint
    // segments have to be direct parts of it to be reached later.
    drawing.setType(Candidate::HorizontalPair);
    drawing.setSegments(parts);
    return InkField::fromCandidate(drawing);
}

Segment segmentWith(const Candidate& candidate, const InkRange& ink) {
    Segment segment;
    segment.append(candidate);
    segment.selectLastCandidate();
    segment.setInkRange(ink);
    return segment;
}

}  // namespace kx
