/*
 * Builds the ink marks of one constraint and reads the solved values that place them. Paths,
 * dashes and arcs all end in one append step, which drops what cannot be drawn, so callers need
 * not check their coordinates first. The readers turn a missing bridge, item or output into an
 * empty optional, and build on one another from single values up to whole lines and their
 * crossing.
 */
#include "sketch/constraints/marks.h"

#include <algorithm>

#include "sketch/constraints/measures.h"
#include "sketch/items/drawnpieces.h"
#include "sketch/items/itembridge.h"
#include "sketch/parameters/geometryparameters.h"
#include "sketch/parameters/geometryuserparams.h"

namespace kx {

void Marks::add(const nivu::Path& path, const BridgePtr& bridge) {
    if (bridge)
        append(InkItem::createConstraint(constraint.shared(), path, bridge->inkRange.timeStamp()));
}

void Marks::addDashes(const nivu::Point& from, float direction, float step,
                      const BridgePtr& bridge) {
    // With a step of 10 the dashes run from 10 to 20 and from 30 to 40 along the direction.
    for (const float steps : {1.0f, 3.0f}) {
        add(nivu::Path({movedAlong(from, steps * step, direction),
                        movedAlong(from, (steps + 1) * step, direction)}),
            bridge);
    }
}

void Marks::addArc(const nivu::Point& center, float radius, float from, float to,
                   const BridgePtr& bridge) {
    // The time stamp below is read through the bridge, so this test has to come first.
    if (!bridge)
        return;
    // The sweep is wrapped: from 170 to -170 degrees the difference is -340, which becomes a turn
    // of 20.
    const ArcData arc = pieces::circularArc(center, radius, from, nivu::normalizedAngle(to - from));
    InkItem mark = InkItem::createArc(arc.shared(), InkRange(), bridge->inkRange.timeStamp());
    // The item starts out as an arc and keeps that record; just its type is changed.
    mark.setType(InkItem::Constraint);

    const auto userParams = std::make_shared<geometry::GeometryUserParams>();
    userParams->setType(geometry::GeometryUserParams::ConstraintItem);
    mark.setUserParams(userParams, nullptr);
    append(mark);
}

void Marks::append(const InkItem& mark) {
    const nivu::Path path = mark.path();
    const auto isSound = [](const nivu::Point& point) { return isFinite(point); };
    // The test for emptiness is needed because all_of holds for an empty path.
    if (!path.isEmpty() && std::all_of(path.points().begin(), path.points().end(), isSound))
        marks.append(ItemRange(mark), 0);
}

float markSize(const geometry::GeometryParameters* parameters,
               geometry::GeometryKeys::FloatParameter key, float fallback) {
    return parameters ? parameters->value(key) : fallback;
}

float dashStep(const geometry::GeometryParameters* parameters) {
    constexpr float twoThirds = 0.6666667f;
    // A setting of 15 gives a step of 10, the same as without parameters.
    return parameters ? parameters->value(geometry::GeometryKeys::ParallelMarkSize) * twoThirds
                      : 10;
}

std::optional<float> solvedValue(const ItemPtr& item) {
    return item && item->hasOutput() ? std::optional(item->floatOut()) : std::nullopt;
}

std::optional<nivu::Point> solvedPoint(const ItemPtr& item) {
    return item && item->hasOutput() ? std::optional(item->pointOut()) : std::nullopt;
}

std::optional<float> solvedSlope(const BridgePtr& bridge) {
    return bridge ? solvedValue(bridge->slope) : std::nullopt;
}

std::optional<SolvedLine> solvedLine(const BridgePtr& bridge) {
    if (!bridge)
        return std::nullopt;
    const auto begin = solvedPoint(bridge->point(SketchPoint::Begin, 0));
    const auto end = solvedPoint(bridge->point(SketchPoint::End, 0));
    // One solved end is not enough to give a line.
    return begin && end ? std::optional(SolvedLine{*begin, *end}) : std::nullopt;
}

std::optional<nivu::Point> cornerOf(const SolvedLine& a, const SolvedLine& b) {
    // Lines that were solved as parallels are so only up to rounding, and cross anywhere.
    const float between =
        nivu::foldHalfTurn(directionAngle(a.begin, a.end) - directionAngle(b.begin, b.end));
    const nivu::Point corner = linesCrossing(a.begin, a.end, b.begin, b.end);
    // The fold lets lines that run in opposite directions count as parallel too: 10 and 190
    // degrees differ by a half turn, which folds to zero.
    if (std::abs(between) < Item::SlopePrecision || corner == nowhere)
        return std::nullopt;
    return corner;
}

}  // namespace kx
