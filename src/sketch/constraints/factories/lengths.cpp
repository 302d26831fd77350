// Equal lengths, equal radii, halved lines and given lengths.

#include <cmath>

#include "core/portable.h"
#include "sketch/constraints/constraint.h"
#include "sketch/constraints/factories/helperitems.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"
#include "sketch/constraints/measures.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

void reportInvalidItem(int line) {
    nivu::reportBug("invalid item", "jni/../../../src/im/sketch/constraint", line);
}

// Shared by lines and circles. An empty item is reported under the number of the calling method;
// two lengths that differ too much are an ordinary outcome and give an empty list silently.
ConstraintList equalityOf(const ItemPtr& a, const ItemPtr& b, float tolerance,
                          ConstraintData::TangibleType type, int reportedLine) {
    if (!a || !b) {
        reportInvalidItem(reportedLine);
        return {};
    }
    const float score = Constraint::computeTangibleLengthEqualityScore(a, b, tolerance);
    if (!isDetected(score))
        return {};
    return {Constraint::make<LengthRatioConstraintImpl>(a, b, 1.0f, score, tolerance, type)};
}

// The halves are new lengths of the same bridge, beside its own length. Each is tied to its two
// points, and the ratio of 1 makes them equal. A line drawn 80 long gets two lengths that start at
// 40.
ConstraintList equalHalves(const BridgePtr& line, const ItemPtr& from, const ItemPtr& middle,
                           const ItemPtr& to) {
    constexpr auto none = ConstraintData::NoTangibleType;
    const float half = line->length->floatIn() * 0.5f;
    const ItemPtr first = std::make_shared<Length>(line, half);
    const ItemPtr second = std::make_shared<Length>(line, half);
    const ConstraintList halves = {
        Constraint::make<LengthConstraintImpl>(first, from, middle, 1.0f, 0.0f, none),
        Constraint::make<LengthConstraintImpl>(second, middle, to, 1.0f, 0.0f, none),
        Constraint::make<LengthRatioConstraintImpl>(first, second, 1.0f, 1.0f, 0.0f,
                                                    ConstraintData::LengthEquality)};
    // The ratio must stay last in the list, as it is the one that receives the drawn ends of both
    // halves.
    halves.last()->referencePoints = {from->pointIn(), middle->pointIn(), middle->pointIn(),
                                      to->pointIn()};
    return halves;
}

}  // namespace

ConstraintList Constraint::createTangibleLengthEquality(const BridgePtr& first,
                                                        const BridgePtr& second, float tolerance) {
    if (!isLine(first) || !isLine(second))
        return {};
    return equalityOf(first->length, second->length, tolerance, ConstraintData::LengthEquality,
                      1092);
}

ConstraintList Constraint::createTangibleRadiusEquality(const BridgePtr& first,
                                                        const BridgePtr& second, float tolerance) {
    if (!first || !second || !first->isCircle() || !second->isCircle())
        return {};
    return equalityOf(first->length, second->length, tolerance, ConstraintData::RadiusEquality,
                      1116);
}

ConstraintList Constraint::createTangibleSubLengthEquality(const BridgePtr& bridge,
                                                           float tolerance) {
    if (!isLine(bridge))
        return {};
    const ItemPtr from = bridge->point(SketchPoint::Extremities, 0);
    const ItemPtr to = bridge->point(SketchPoint::Extremities, 1);
    if (!from || !to || !bridge->length)
        return {};

    const nivu::Point middle = nivu::Point::middle(from->pointIn(), to->pointIn());
    ConstraintList result;
    // Only internal points that the line already has are candidates, so connections must have been
    // created before. Each one near the drawn middle brings three constraints of its own.
    for (const ItemPtr& point : bridge->points(SketchPoint::Internal)) {
        if (isDetected(detectionScore(pointDistance(middle, point->pointIn()), tolerance)))
            result.extend(equalHalves(bridge, from, point, to));
    }
    return result;
}

ConstraintList Constraint::createTangibleLengthValue(const BridgePtr& bridge, float value,
                                                     nivu::Point gesturePoint) {
    if (!isLine(bridge))
        return {};
    if (!bridge->length) {
        reportInvalidItem(1530);
        return {};
    }
    // The given value is expressed as a ratio to a length of 1 that is solved from the start. For
    // a value of 50 the solver computes 50 * 1 and hands that to the length of the line.
    const Constraint constraint = make<LengthRatioConstraintImpl>(
        fixedLength(bridge, 1), bridge->length, value, 1.0f, 1.0f, ConstraintData::LengthValue);
    constraint->gesturePoint = gesturePoint;
    return {constraint};
}

// Compares the drawn lengths, so the score does not change while solving. An empty item is
// reported and scores 0.
float Constraint::computeTangibleLengthEqualityScore(const ItemPtr& a, const ItemPtr& b,
                                                     float tolerance) {
    if (!a || !b) {
        reportInvalidItem(1070);
        return 0;
    }
    return detectionScore(std::abs(a->floatIn() - b->floatIn()), tolerance);
}

}  // namespace kx
