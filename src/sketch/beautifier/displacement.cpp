#include "sketch/beautifier/displacement.h"

#include "sketch/beautifier/factories/implicitfactory.h"

namespace kx {
namespace {

/// Of an end, a dot or the centre of a circle. Cuts slide, and the centre of a flat arc goes far,
/// with little to be seen of it.
float largestMoveOf(const ItemBridge& bridge) {
    const SketchPoint::Positions visible =
        bridge.isLine() || bridge.isArc() ? SketchPoint::Extremities : SketchPoint::Center;
    float largest = 0;
    for (const ItemPtr& point : bridge.points(visible)) {
        if (point->hasOutput())
            largest = std::max(largest, pointDistance(point->pointIn(), point->pointOut()));
    }
    return largest;
}

float largestMoveOf(const BridgeList& bridges) {
    float largest = 0;
    for (const BridgePtr& bridge : bridges)
        largest = std::max(largest, largestMoveOf(*bridge));
    return largest;
}

float longestDrawn(const BridgeList& bridges) {
    float longest = 0;
    for (const BridgePtr& bridge : bridges)
        longest = std::max(longest, bridge->length ? bridge->length->floatIn() : 0);
    return longest;
}

}  // namespace

bool hasFreshInkStrayed(const BridgeList& solved) {
    const BridgeList fresh = selected(solved, isFresh);
    // A point may be drawn to another and turned with its line.
    const float turn = ImplicitFactory::angleTolerance(true, false) * nivu::geom::PI / 180;
    const float correction =
        ImplicitFactory::attractionTolerance(true, false) + turn * longestDrawn(fresh);
    return !fresh.isEmpty() && largestMoveOf(solved) > correction;
}

bool isOutOfProportion(const BridgeList& solved) {
    const BridgeList moved = selected(solved, [](const BridgePtr& bridge) {
        return largestMoveOf(*bridge) >= Item::LengthPrecision;
    });
    return largestMoveOf(moved) > longestDrawn(moved);
}

}  // namespace kx
