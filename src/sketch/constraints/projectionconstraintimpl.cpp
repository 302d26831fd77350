/*
 * Relates two points, a length and a slope, and passes on whatever the known ones determine. When
 * all are fixed it checks them against each other; with length and slope known it moves a locus
 * from one point to the other; with one of the two known it finds the other from the gap between
 * parallel loci. When the solver has to settle something from the drawing instead, a missing value
 * is tried first and then the items by weight.
 */
#include "sketch/constraints/projectionconstraintimpl.h"

#include <cmath>

#include "core/portable.h"
#include "sketch/constraints/measures.h"
#include "sketch/items/sketchpoint.h"

namespace kx {
namespace {

using namespace nivu::geom;

/// The gap between two loci is measured at the origin, and holds for the whole page only when
/// their angles differ by less than this.
constexpr float parallelPrecision = 0.0001f;
/// A slope that is nearer than this to the direction of two parallels does not tell a length.
constexpr float leastCrossingAngle = 0.01f;

}  // namespace

ProjectionConstraintImpl::ProjectionConstraintImpl(const ItemPtr& length, const ItemPtr& slope,
                                                   const ItemPtr& a, const ItemPtr& b, float score,
                                                   float tolerance)
    : SolverConstraintImpl(Projection, NoTangibleType, {a, b, length, slope}, score, tolerance) {
    setCategory(Structural);
}

ItemPtr ProjectionConstraintImpl::computeItemOut() {
    // length() and slope() index the items directly, so this test must precede any use of them.
    if (!hasItems(4, 2)) {
        nivu::reportBug("invalid item", "src/im/sketch/projectionconstraintimpl", 48);
        return nullptr;
    }
    if (hasOnlyFixedItems()) {
        // The outcome is left in the application state; null is returned either way, as no item is
        // left to work out.
        checkWhole();
        return nullptr;
    }
    return length()->hasOutput() && slope()->hasOutput() ? carryLocus() : fitBetweenParallels();
}

bool ProjectionConstraintImpl::fixItemFromInput() {
    if (!hasItems(4, 2))
        return fixNothing();

    // From a known point, the one value that is missing leads to the other point.
    const bool hasSlope = slope()->hasOutput();
    const bool hasLength = length()->hasOutput();
    if ((mItems[0]->hasOutput() || mItems[1]->hasOutput()) && (hasSlope || hasLength) &&
        fixFromDrawing(hasSlope ? length() : slope()))
        return true;

    // These weights must not outlive the call, so the result is held in a variable until both are
    // reset. The early return above leaves before they are set.
    slope()->addTemporaryWeight(2 * Item::PriorityWeight);
    length()->addTemporaryWeight(Item::PriorityWeight);
    // When neither point outweighs the other, the first gets a locus drawn from both ends, so that
    // the drawing of the second counts as well.
    const bool fixed = hasSlope && hasLength && mItems[0]->weight() == mItems[1]->weight()
                           ? fixFromMeanDrawing(mItems[0], meanLocus())
                           : fixAnyByPriority();
    slope()->resetTemporaryWeight();
    length()->resetTemporaryWeight();
    return fixed;
}

bool ProjectionConstraintImpl::matches(const SolverConstraintImpl& other,
                                       const ConstraintList& all) const {
    // The two points may change places; length and slope are compared in their own.
    return SolverConstraintImpl::matches(other, all) &&
           (matchesItems(other, {0, 1, 2, 3}) || matchesItems(other, {1, 0, 2, 3}));
}

void ProjectionConstraintImpl::checkWhole() {
    const nivu::Point a = mItems[0]->pointOut();
    const nivu::Point b = mItems[1]->pointOut();
    const nivu::String reason = longName(false);
    // Both values are tried before the results are combined, so a length that does not hold does
    // not keep the slope from being tried.
    const bool lengthHolds = length()->trySetFloat(pointDistance(a, b), reason);
    const bool slopeHolds = slope()->trySetFloat(directionAngle(a, b), reason);
    applicationState = lengthHolds && slopeHolds ? Applied : NotApplied;
}

ItemPtr ProjectionConstraintImpl::carryLocus() {
    const nivu::List<Intersection>& lociA = pointAt(0).intersectionFunctions();
    const nivu::List<Intersection>& lociB = pointAt(1).intersectionFunctions();
    // Exactly one locus between the two points is required, which is also what makes first() valid
    // below.
    if (lociA.size() + lociB.size() != 1)
        return nullptr;

    const bool fromA = lociB.isEmpty();
    // From the second point back to the first the way is reversed. With slope 0 and length 5, a
    // locus of the second point moves 5 towards PI.
    const float direction = slope()->floatOut() + (fromA ? 0 : PI);
    const Intersection locus =
        (fromA ? lociA : lociB).first().translated(length()->floatOut(), direction);
    const ItemPtr& target = mItems[fromA ? 1 : 0];
    return goOnIf(target->trySetIntersection(locus, longName(false)), target);
}

ItemPtr ProjectionConstraintImpl::fitBetweenParallels() {
    const Intersection* a = onlyLineOf(pointAt(0));
    const Intersection* b = onlyLineOf(pointAt(1));
    // The null tests come first because the angles are read through the pointers. Returning null
    // here does not mark the constraint as failed.
    if (!a || !b || std::abs(a->angle - b->angle) >= parallelPrecision)
        return nullptr;
    const float gap = b->offset - a->offset;
    if (length()->hasOutput())
        return fitSlope(a->angle, gap);
    return slope()->hasOutput() ? fitLength(a->angle, gap) : nullptr;
}

// A line of known length between two parallels can lean either way. With lines at 0 degrees, a gap
// of 3 and a length of 6, the arcsine gives 30 degrees, so the candidates are 30 and 150; with a
// gap of -3 they are -30 and -150. The drawn slope decides between them.
ItemPtr ProjectionConstraintImpl::fitSlope(float linesAngle, float gap) {
    const float span = length()->floatOut();
    const float side = gap > 0 ? 1 : -1;
    // Rounding can push a gap equal to the length slightly past it, where the arcsine has no
    // value, so this case gets a right angle directly.
    const bool isSquare = std::abs(std::abs(gap) - span) < Item::LengthPrecision;
    // A length of 6 cannot bridge a gap of 8.
    if (!isSquare && std::abs(gap) >= span)
        return fail();

    const float toLines = isSquare ? side * halfPI : std::asin(gap / span);
    const float direction =
        nearerDirection(slope()->floatIn(), nivu::normalizedAngle(linesAngle + toLines),
                        nivu::normalizedAngle(linesAngle + side * PI - toLines));
    return goOnIf(slope()->trySetFloat(direction, longName(false)), slope());
}

ItemPtr ProjectionConstraintImpl::fitLength(float linesAngle, float gap) {
    const float direction = slope()->floatOut();
    // Close to parallel the sine below nears zero and the length would grow without bound. The
    // constraint stays open instead.
    if (std::abs(nivu::foldHalfTurn(lineAngle(direction) - linesAngle)) < leastCrossingAngle)
        return nullptr;
    // A gap of 3 crossed at 30 degrees gives 3 / 0.5 = 6. Gap and sine have the same sign when the
    // slope leads from the first line to the second, which makes the span positive.
    const float span = gap / std::sin(direction - linesAngle);
    return goOnIf(length()->trySetFloat(span, longName(false)), length());
}

Intersection ProjectionConstraintImpl::meanLocus() const {
    const float direction = slope()->floatOut();
    const Intersection throughA = pointAt(0).createNewIntersectionFromInput(direction);
    const Intersection mean = Intersection::createMeanIntersection(
        throughA, pointAt(1).createNewIntersectionFromInput(direction));
    const auto meanRunsAt = [&mean](float angle) {
        return std::abs(mean.angle - lineAngle(angle)) < Item::SlopePrecision;
    };
    // The mean runs square to the slope, halfway between the drawn ends, so the first point
    // belongs half a length behind it: 5 back for a length of 10.
    if (meanRunsAt(direction - halfPI))
        return mean.translated(-length()->floatOut() * 0.5f, direction);
    // A mean that runs along the slope holds both ends and needs no shift. For other angles the
    // first point's own locus is used.
    return meanRunsAt(direction) ? mean : throughA;
}

}  // namespace kx
