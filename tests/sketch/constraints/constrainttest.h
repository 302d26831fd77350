#pragma once

// What the tests of constraints share.

#include <gtest/gtest.h>

#include "sketch/constraints/measures.h"
#include "support/sketch/bridgeddrawing.h"

namespace constrainttest {

using namespace kx;
using namespace support;
using nivu::Path;
using nivu::Point;
using Type = ConstraintData;

inline testing::AssertionResult isNear(const Point& actual, const Point& expected,
                                       float tolerance = 0.03f) {
    if (pointDistance(actual, expected) < tolerance)
        return testing::AssertionSuccess();
    return testing::AssertionFailure() << actual.x() << ", " << actual.y() << " is not at "
                                       << expected.x() << ", " << expected.y();
}

/// The solved angle at a vertex, in degrees and without a sign.
inline float cornerAt(const ItemPtr& before, const ItemPtr& vertex, const ItemPtr& after) {
    return std::abs(
        toDegrees(nivu::vertexAngle(before->pointOut(), vertex->pointOut(), after->pointOut())));
}

/// A line between two points, drawn from either.
struct Side {
    Side(BridgedDrawing& drawing, Point a, Point b, bool isReversed)
        : line(isReversed ? drawing.line(b, a) : drawing.line(a, b)),
          from(isReversed ? endOf(line) : beginOf(line)),
          to(isReversed ? beginOf(line) : endOf(line)) {}

    BridgePtr line;
    ItemPtr from;
    ItemPtr to;
};

/// A stroke across the angle at the vertex, from one arm to the other.
inline Path angleMark(Point a, Point vertex, Point c) {
    return Path({movedAlong(vertex, 30, directionAngle(vertex, a)),
                 movedAlong(vertex, 30, directionAngle(vertex, c))});
}

}  // namespace constrainttest
