#pragma once

#include "core/path.h"

namespace kx {

// Angles are wrapped into (-PI, PI] and rounded to 1e-7.

float pointDistance(const nivu::Point& a, const nivu::Point& b);
/// Brings an angle into (-PI/2, PI/2] by half turns: the direction of a line, whichever way drawn.
float foldHalfTurn(float angle);
float segmentDirection(const nivu::Point& a, const nivu::Point& b);
/// PI for a straight line through b, near 0 where the ink turns back.
float vertexAngle(const nivu::Point& a, const nivu::Point& b, const nivu::Point& c);
/// Where the segments p1p2 and p3p4 cross; both coordinates the largest float when they do not.
nivu::Point segmentCrossing(const nivu::Point& p1, const nivu::Point& p2, const nivu::Point& p3,
                            const nivu::Point& p4);
nivu::List<nivu::Point> rectBorderCrossings(const nivu::Rect& rect, const nivu::Point& p,
                                            const nivu::Point& q);

}  // namespace kx
