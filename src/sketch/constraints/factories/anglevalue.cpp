// What makes a given angle solvable between two lines whose far ends A and C are held: its vertex
// B lies on the circle through A and C from which their chord is seen under that angle.

#include <cmath>

#include "sketch/constraints/boundedvalueconstraintimpl.h"
#include "sketch/constraints/constraint.h"
#include "sketch/constraints/factories/helperitems.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"
#include "sketch/constraints/measures.h"
#include "sketch/constraints/slopeconstraintimpl.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

using namespace nivu::geom;

constexpr auto none = ConstraintData::NoTangibleType;

Constraint lengthBetween(const ItemPtr& length, const ItemPtr& a, const ItemPtr& b) {
    return Constraint::make<LengthConstraintImpl>(length, a, b, 1.0f, 0.0f, none);
}

Constraint slopeBetween(const ItemPtr& slope, const ItemPtr& from, const ItemPtr& to) {
    return Constraint::make<SlopeConstraintImpl>(slope, from, to, 1.0f, 0.0f, none);
}

// The second length is ratio times the first: a first length of 10 with a ratio of 0.5 holds the
// second at 5.
Constraint ratioOf(const ItemPtr& first, const ItemPtr& second, float ratio) {
    return Constraint::make<LengthRatioConstraintImpl>(first, second, ratio, 1.0f, 0.0f, none);
}

ItemPtr helperPoint(const char* label, const nivu::Point& position) {
    return labelledItem<SketchPoint>(label, nullptr, SketchPoint::Internal, position, 0);
}

bool isOnLine(const ItemPtr& point) {
    const BridgePtr bridge = point ? point->itemBridge() : nullptr;
    return isLine(bridge) && bridge->slope;
}

// The angle must stay clear of 0 and of a half turn, where the sine that divides the chord
// vanishes, and A and C must be apart for the chord to have a direction. The null checks come
// first because the distance reads both points.
bool isConstructible(const ItemPtr& a, const ItemPtr& b, const ItemPtr& c, float angle) {
    return b && isOnLine(a) && isOnLine(c) && angle > Item::SlopePrecision &&
           angle < PI - Item::SlopePrecision &&
           pointDistance(a->pointIn(), c->pointIn()) >= Item::LengthPrecision;
}

/// The two angles at the chord share what the angle at the vertex leaves of a half turn.
Constraint boundsAtChord(const ItemPtr& chordSlope, int chordTurns, const ItemPtr& end,
                         float angle) {
    const BridgePtr line = end->itemBridge();
    // One half turn is added when the end is not its line's begin, so that the line is taken as
    // leaving the chord's end.
    const int lineTurns = line->point(SketchPoint::Begin, 0) == end ? 0 : 1;
    return Constraint::createAngleBoundsForSlopes(chordSlope, line->slope, chordTurns, lineTurns,
                                                  PI - angle);
}

ConstraintList inscribedAngle(const ItemPtr& a, const ItemPtr& b, const ItemPtr& c, float angle) {
    const nivu::Point drawnA = a->pointIn();
    const nivu::Point drawnC = c->pointIn();
    const nivu::Point drawnMiddle = nivu::Point::middle(drawnA, drawnC);
    const float drawnChord = pointDistance(drawnA, drawnC);
    // By the law of sines the radius is the chord over twice the sine: a chord of 10 seen under 30
    // degrees gives 10 / (2 * 0.5) = 10.
    const float drawnRadius = drawnChord / (2 * std::sin(angle));

    const ItemPtr chord = labelledItem<Length>("AC", nullptr, drawnChord);
    const ItemPtr radius = labelledItem<Length>("AO", nullptr, drawnRadius);
    const ItemPtr chordSlope = labelledItem<Slope>("AC", nullptr, directionAngle(drawnA, drawnC));
    const ItemPtr halfChord = labelledItem<Length>("AM", nullptr, 0.5f * drawnChord);
    const ItemPtr middle = helperPoint("Ma", drawnMiddle);
    ConstraintList result = {
        lengthBetween(chord, a, c),          ratioOf(chord, radius, drawnRadius / drawnChord),
        slopeBetween(chordSlope, a, c),      ratioOf(halfChord, chord, 2),
        lengthBetween(halfChord, a, middle), lengthBetween(halfChord, middle, c),
        slopeBetween(chordSlope, a, middle), slopeBetween(chordSlope, middle, c)};

    ItemPtr center = middle;
    // Under a right angle the chord is a diameter, so its middle already is the centre and needs
    // no further lengths.
    if (!isRightAngle(angle)) {
        const float towardsB =
            Constraint::getACPerpendicular(drawnA, b->pointIn(), drawnC, drawnMiddle);
        // The sign of the cosine picks the side. With a chord of 10, 30 degrees put the centre
        // 8.66 from the middle on B's side; 120 degrees give a radius of 5.77 and a distance of
        // -2.89, so the centre falls on the far side.
        center =
            helperPoint("Oa", movedAlong(drawnMiddle, drawnRadius * std::cos(angle), towardsB));
        result.extend({lengthBetween(radius, center, a), lengthBetween(radius, center, c)});
    }
    // The radius puts B on the circle; the bounds, taken from A towards C and from C towards A,
    // keep it on the side of the chord where it was drawn.
    result.extend({lengthBetween(radius, center, b), boundsAtChord(chordSlope, 0, a, angle),
                   boundsAtChord(chordSlope, 1, c, angle)});
    return result;
}

}  // namespace

ConstraintList Constraint::createAngleValueJunctionImpliedConstraints(const ItemPtr& firstEnd,
                                                                      const ItemPtr& secondEnd,
                                                                      const ItemPtr& vertex,
                                                                      const ItemPtr&, float angle) {
    InkDebug(nivu::Log::Constraints) << "=====> Creating angle value implied solving:";
    if (!isConstructible(firstEnd, vertex, secondEnd, angle))
        return {};
    const ConstraintList result = inscribedAngle(firstEnd, vertex, secondEnd, angle);
    for (const Constraint& constraint : result) {
        constraint->setImplied(true);
        if (isSketchTraced())
            InkDebug(nivu::Log::Constraints) << constraint;
    }
    return result;
}

Constraint Constraint::createAngleBoundsForSlopes(const ItemPtr& slope1, const ItemPtr& slope2,
                                                  int turns1, int turns2, float angle) {
    if (!slope1 || !slope2)
        return Constraint();
    const float drawn = nivu::normalizedAngle((slope1->floatIn() + halfTurns(turns1)) -
                                              (slope2->floatIn() + halfTurns(turns2)));
    const bool isFirstAhead = drawn >= 0;
    // The bounds apply to the bare slopes, so the base takes the half turns out again. With turns1
    // 1, turns2 0, a limit of 120 degrees and a drawn angle of 50, the bare difference is -130,
    // which lies between -180 and -60, narrowed by the margin at both ends.
    const float base = halfTurns(isFirstAhead ? turns2 - turns1 : turns1 - turns2);
    return make<BoundedValueConstraintImpl>(isFirstAhead ? slope1 : slope2,
                                            isFirstAhead ? slope2 : slope1, base + boundsMargin,
                                            base + angle - boundsMargin);
}

// Of the two directions at right angles to AC, takes the one nearer to the way from D to B. With A
// (0, 0), C (10, 0), D (5, 0) and B (6, 4), that way is at about 76 degrees, so the result is 90
// and not -90.
float Constraint::getACPerpendicular(nivu::Point a, nivu::Point b, nivu::Point c, nivu::Point d) {
    const float chord = directionAngle(a, c);
    return nivu::normalizedAngle(
        nearerDirection(directionAngle(d, b), chord - halfPI, chord + halfPI));
}

}  // namespace kx
