// Given and equal angles, each pointed out by a mark between two lines.

#include <cmath>
#include <optional>
#include <utility>

#include "sketch/constraints/angleratioconstraintimpl.h"
#include "sketch/constraints/constraint.h"
#include "sketch/constraints/measures.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

using namespace nivu::geom;

/// By how much of its length a mark may fall short of the two lines.
constexpr float markStretch = 0.8f;

struct DrawnLine {
    ItemPtr slope;
    nivu::Point begin;
    nivu::Point end;
};

// Gives nothing for a null bridge, a missing slope or a missing end, so callers test one optional
// instead of each pointer.
std::optional<DrawnLine> drawnLine(const BridgePtr& bridge) {
    if (!bridge || !bridge->slope)
        return std::nullopt;
    const ItemPtr begin = bridge->point(SketchPoint::Begin, 0);
    const ItemPtr end = bridge->point(SketchPoint::End, 0);
    if (!begin || !end)
        return std::nullopt;
    return DrawnLine{bridge->slope, begin->pointIn(), end->pointIn()};
}

/// -1 when the marked arm runs from the vertex against the line's direction, else 0.
int orientationOfArm(const DrawnLine& line, const nivu::Point& vertex, const nivu::Path& mark) {
    // With no vertex both arms get -1, and the two half turns cancel out in measureAngle's
    // difference.
    if (vertex == nowhere)
        return -1;
    const nivu::Point along = line.end - line.begin;
    const nivu::Point toVertex = vertex - line.begin;
    // The dot product is positive when the vertex lies on the end's side of the begin. Take a line
    // from (0, 0) to (10, 0) with its vertex at (8, 0): a mark crossing at (5, 0) is nearer the
    // begin, 5 < 8, so the arm runs backwards and the result is -1. A mark crossing at (9, 0) lies
    // past the vertex and gives 0.
    const bool isVertexAhead = along.x() * toVertex.x() + along.y() * toVertex.y() > 0;
    const float toMark = pointDistance(line.begin, inter(mark, line.begin, line.end));
    return isVertexAhead && toMark < toVertex.norm() ? -1 : 0;
}

/// The second arm, turned on by `size`, is the first.
struct MarkedAngle {
    std::array<ItemPtr, 2> slopes;
    // Half turns to add to the slope of the same index, 0 or -1, so that it points from the vertex
    // along the marked arm.
    std::array<int, 2> orientations = {0, 0};
    float size = 0;  ///< from 0 to a half turn
    nivu::Point vertex;

    bool isStraight() const { return std::abs(size - PI) < Item::SlopePrecision; }
};

std::optional<MarkedAngle> measureAngle(const BridgePtr& first, const BridgePtr& second,
                                        const nivu::Path& mark) {
    const auto a = drawnLine(first);
    const auto b = drawnLine(second);
    if (!a || !b)
        return std::nullopt;

    MarkedAngle angle;
    angle.slopes = {a->slope, b->slope};
    angle.vertex = linesCrossing(a->begin, a->end, b->begin, b->end);
    angle.orientations = {orientationOfArm(*a, angle.vertex, mark),
                          orientationOfArm(*b, angle.vertex, mark)};
    // Each slope is first turned to point along its marked arm. Slopes of 30 and 100 degrees
    // without turns give -70, so the arms are swapped and the size is 70; with the first arm
    // turned by -1 the difference is -250, normalized to 110, and the order stays.
    angle.size = nivu::normalizedAngle((a->slope->floatIn() + halfTurns(angle.orientations[0])) -
                                       (b->slope->floatIn() + halfTurns(angle.orientations[1])));
    if (angle.size < 0) {
        // Slopes and orientations must be swapped together, or a half turn would land on the wrong
        // slope.
        std::swap(angle.slopes[0], angle.slopes[1]);
        std::swap(angle.orientations[0], angle.orientations[1]);
        angle.size = -angle.size;
    }
    return angle;
}

/// Each line is taken in one piece: a mark can slip through between two of its samples. The mark is
/// simplified: where the pen rests, at its ends, its own points tell no direction.
bool reachesBoth(const nivu::Path& mark, const BridgePtr& first, const BridgePtr& second) {
    const nivu::Path stretched = fastPolyline(mark).stretch(markStretch);
    const auto reaches = [&](const std::optional<DrawnLine>& line) {
        // Only the drawn piece between the two ends counts, not the line's extension, and a
        // missing line is not reached.
        return line && !nivu::Path({line->begin, line->end}).intersections(stretched).isEmpty();
    };
    return reaches(drawnLine(first)) && reaches(drawnLine(second));
}

}  // namespace

ConstraintList Constraint::createTangibleAngleValueOrPerpendicularity(
    const BridgePtr& first, const BridgePtr& second, nivu::Point, const nivu::Path& mark,
    float value, float tolerance) {
    if (!isLine(first) || !isLine(second))
        return {};
    const bool isRight = isRightAngle(value);
    // A right angle skips the reach test; other values need the mark to meet both lines.
    if (!isRight && !reachesBoth(mark, first, second))
        return {};
    const auto angle = measureAngle(first, second, mark);
    if (!angle)
        return {};
    // The measured size serves only to order and turn the arms: the constraint holds the given
    // value, in radians, while the tolerance is in degrees. As the drawn difference is already
    // made non-negative, one order of the slopes is enough.
    const Constraint constraint = createSlopeAngleDifferenceConstraint(
        angle->slopes[0], angle->slopes[1], angle->orientations.data(), value, tolerance,
        isRight ? ConstraintData::Perpendicularity : ConstraintData::AngleValue);
    return constraint ? ConstraintList{constraint} : ConstraintList();
}

ConstraintList Constraint::createTangibleAngleEqualityConstraint(
    const BridgePtr& bridge1, const BridgePtr& bridge2, const BridgePtr& bridge3,
    const BridgePtr& bridge4, const nivu::Path& mark1, const nivu::Path& mark2, float tolerance,
    bool keepTolerance) {
    if (!isLine(bridge1) || !isLine(bridge2) || !isLine(bridge3) || !isLine(bridge4))
        return {};
    const Constraint constraint =
        createAngleRatioConstraint(bridge1, bridge2, bridge3, bridge4, mark1, mark2, 1, tolerance,
                                   ConstraintData::AngleEquality, keepTolerance);
    return constraint ? ConstraintList{constraint} : ConstraintList();
}

Constraint Constraint::createAngleRatioConstraint(
    const BridgePtr& bridge1, const BridgePtr& bridge2, const BridgePtr& bridge3,
    const BridgePtr& bridge4, const nivu::Path& mark1, const nivu::Path& mark2, float ratio,
    float tolerance, TangibleType type, bool keepTolerance) {
    const auto first = measureAngle(bridge1, bridge2, mark1);
    if (!first || first->isStraight())
        return Constraint();
    const bool hasOneMark = mark1 == mark2;
    std::optional<MarkedAngle> second = MarkedAngle();
    if (hasOneMark)
        second->slopes = first->slopes;
    else
        second = measureAngle(bridge3, bridge4, mark2);
    if (!second || second->isStraight())
        return Constraint();

    const auto& [slope0, slope1] = first->slopes;
    const auto& [slope2, slope3] = second->slopes;
    const int orientations[] = {first->orientations[0], first->orientations[1],
                                second->orientations[0], second->orientations[1]};
    // The error of a shared arm counts in both angles.
    if (!hasOneMark && !keepTolerance &&
        AngleRatioConstraintImpl::hasBisectrix(slope0, slope1, slope2, slope3, orientations))
        tolerance *= 2;
    // Sizes are in radians and the tolerance in degrees, hence the conversion. Angles of 40 and 43
    // degrees deviate by 3; a tolerance of 2 becomes 4 when an arm is shared, and the widened
    // value is also the one passed on to the constraint.
    const float score = detectionScore(toDegrees(std::abs(first->size - second->size)), tolerance);
    if (!isDetected(score))
        return Constraint();

    const Constraint constraint = make<AngleRatioConstraintImpl>(
        slope0, slope1, slope2, slope3, orientations, ratio, score, tolerance, type);
    if (hasOneMark)
        constraint->anchorPoint = first->vertex;
    return constraint;
}

}  // namespace kx
