// The marks of constraints on directions and angles.

#include <cmath>

#include "sketch/constraints/angleconstraintimpl.h"
#include "sketch/constraints/angleratioconstraintimpl.h"
#include "sketch/constraints/marks.h"
#include "sketch/constraints/measures.h"

namespace kx {
namespace {

using namespace nivu::geom;
using geometry::GeometryKeys;
using geometry::GeometryParameters;

// Both kinds of angle constraint take their base radius from here, so a given angle and one of an
// equal pair get arcs of the same size.
float arcRadius(const GeometryParameters* parameters) {
    return markSize(parameters, GeometryKeys::AngleMarkRadius, 42);
}

/// The arc between the arms `first` and `second` of either kind of angle constraint.
template <class Impl>
void addAngleArc(Marks& marks, const Impl& angle, ConstraintData::SlopeName first,
                 ConstraintData::SlopeName second, float radius) {
    const ItemList& slopes = angle.items();
    const auto a = solvedLine(slopes[first]->itemBridge());
    const auto b = solvedLine(slopes[second]->itemBridge());
    // The arc needs a solved line under both arms and an output in both slopes, because
    // orientedFloatOut reads the outputs. Until then nothing is drawn for this angle, and the
    // caller goes on with whatever marks it already has.
    if (!a || !b || !slopes[first]->hasOutput() || !slopes[second]->hasOutput())
        return;
    if (const auto corner = cornerOf(*a, *b)) {
        marks.addArc(*corner, radius, angle.orientedFloatOut(first), angle.orientedFloatOut(second),
                     slopes[0]->itemBridge());
    }
}

/// Beyond both ends of a line that runs along the axis of this direction.
void addDashesAtEnds(Marks& marks, const BridgePtr& bridge, float axis, float step) {
    const auto line = solvedLine(bridge);
    if (!line)
        return;
    // In the turned frame x is the position along the axis, so the end with the smaller x gets the
    // dashes that step backwards. With axis 0, a line drawn from x = 10 to x = 0 runs back: its
    // end gets -step and its begin gets +step, and both rows lead away from the line whichever way
    // it was drawn.
    const bool runsBack = inTurnedFrame(line->begin, axis).x() > inTurnedFrame(line->end, axis).x();
    marks.addDashes(runsBack ? line->end : line->begin, axis, -step, bridge);
    marks.addDashes(runsBack ? line->begin : line->end, axis, step, bridge);
}

// Depths are measured backwards from the tip along the direction. For size 10 the barbs lie 16
// behind the tip and 7 to either side, and the notch lies 16 - 5 = 11 behind it on the centre
// line.
nivu::Path arrowHead(const nivu::Point& tip, float direction, float size) {
    const float barbDepth = 1.6f * size;
    const float notchDepth = 0.5f * size;
    const float halfWidth = 0.7f * size;
    const auto behindTip = [&](float depth, float across) {
        return tip - fromTurnedFrame(nivu::Point(depth, across), direction);
    };
    nivu::Path head({behindTip(barbDepth, halfWidth), tip, behindTip(barbDepth, -halfWidth),
                     behindTip(barbDepth - notchDepth, 0)});
    head.close();
    return head;
}

/// On the middle of each line. All point to the right or, on verticals, to the top.
void addArrowHeads(Marks& marks, const ItemList& slopes, float size) {
    constexpr float nearlyVertical = 0.01f;
    const auto slope = solvedSlope(slopes[0]->itemBridge());
    if (!slope)
        return;
    // One direction, taken from the first slope, serves all the heads, so they agree even when the
    // parallels were drawn in opposite senses. Folding removes the sense of the first line too.
    float direction = nivu::foldHalfTurn(*slope);
    // Near the vertical, tiny differences in slope could flip the head between up and down.
    // Anything within 0.01 radians of halfPI is therefore set to exactly -halfPI.
    if (std::abs(direction - halfPI) < nearlyVertical)
        direction = -halfPI;
    for (const ItemPtr& item : slopes) {
        const BridgePtr bridge = item->itemBridge();
        if (const auto line = solvedLine(bridge))
            marks.add(arrowHead(line->middle(), direction, size), bridge);
    }
}

/// One side of a right-angle mark, as a vector from the corner: to where the user put the mark or,
/// for an angle that was found, to the greater part of the line.
nivu::Point sideOfCorner(const nivu::Point& corner, const SolvedLine& line, int orientation,
                         bool isExplicit, float size) {
    constexpr float shortestArm = 0.01f;
    // Orientation 0 means that the arm runs towards the line's end; otherwise it runs towards its
    // begin.
    const nivu::Point& ahead = orientation == 0 ? line.end : line.begin;
    const nivu::Point& behind = orientation == 0 ? line.begin : line.end;
    nivu::Point arm = (isExplicit ? ahead : line.middle()) - corner;
    // When the chosen point falls on the corner, the vector has no usable direction and the
    // division by its length below would fail, so the other end of the line gives the direction.
    if (arm.norm() < shortestArm)
        arm = behind - corner;
    // Scales the arm to length `size`: an arm of (30, 40) has length 50 and becomes (9.6, 12.8)
    // for size 16.
    return nivu::Point(arm.x() * size / arm.norm(), arm.y() * size / arm.norm());
}

void addRightAngle(Marks& marks, const AngleConstraintImpl& angle, float size) {
    const BridgePtr bridge = angle.items()[0]->itemBridge();
    const auto a = solvedLine(bridge);
    const auto b = solvedLine(angle.items()[1]->itemBridge());
    // The conditional keeps cornerOf from dereferencing a line that is not solved; a missing line
    // and a missing corner then leave by the same return.
    const auto corner = a && b ? cornerOf(*a, *b) : std::nullopt;
    if (!corner)
        return;
    const bool isExplicit = angle.category == ConstraintData::Explicit;
    const nivu::Point sideA =
        sideOfCorner(*corner, *a, angle.slopeDir(ConstraintData::Slope0), isExplicit, size);
    const nivu::Point sideB =
        sideOfCorner(*corner, *b, angle.slopeDir(ConstraintData::Slope1), isExplicit, size);
    // Three points make an open path: out along one arm, across to the opposite point of the
    // square, and back to the other arm. The corner itself is left out, as the lines already meet
    // there.
    marks.add(nivu::Path({*corner + sideA, *corner + sideA + sideB, *corner + sideB}), bridge);
}

}  // namespace

InkRange AngleConstraintImpl::buildConstraintRepresentation(
    const ConstraintList&, const GeometryParameters* parameters) const {
    // The cases below dereference the items without testing them, so this check has to come first.
    if (!hasItems(2))
        return InkRange();
    Marks marks(*this);
    switch (tangibleType) {
        case Horizontal:
            addDashesAtEnds(marks, mItems[0]->itemBridge(), 0, dashStep(parameters));
            break;
        case Vertical:
            addDashesAtEnds(marks, mItems[0]->itemBridge(), halfPI, dashStep(parameters));
            break;
        case Parallelism:
            addArrowHeads(marks, mItems, markSize(parameters, GeometryKeys::ParallelMarkSize, 15));
            break;
        case Perpendicularity:
            addRightAngle(marks, *this,
                          markSize(parameters, GeometryKeys::PerpendicularMarkSize, 16));
            break;
        case AngleValue:
            addAngleArc(marks, *this, Slope0, Slope1, arcRadius(parameters));
            break;
        // A type without a mark of its own leaves `marks` empty, and its range is returned like
        // that of the others.
        default:
            break;
    }
    return marks.range();
}

InkRange AngleRatioConstraintImpl::buildConstraintRepresentation(
    const ConstraintList&, const GeometryParameters* parameters) const {
    if (tangibleType != AngleEquality || !hasItems(4))
        return InkRange();
    Marks marks(*this);
    float radius = arcRadius(parameters);
    addAngleArc(marks, *this, Slope0, Slope1, radius);
    // While the constraint is partial only the first angle gets its arc, so this return must stay
    // ahead of the code that reads the second pair of slopes.
    if (partial)
        return marks.range();

    // Two arcs that meet on a shared arm would look like one.
    if (hasBisectrix(mItems[0], mItems[1], mItems[2], mItems[3], orientations.data()))
        radius += markSize(parameters, GeometryKeys::AngleMarkSpacing, 2.8f);
    // Only the second arc grows. If the sizes come out as 42 and 2.8, the first arc has radius 42
    // and the second 44.8. Whether the angles share an arm is judged from the drawn slopes, while
    // the arcs themselves follow the solved ones.
    addAngleArc(marks, *this, Slope2, Slope3, radius);
    return marks.range();
}

}  // namespace kx
