/*
 * Keeps two points of different primitives in one place by exchanging their loci. Each solving
 * step passes one locus that the receiver lacks, together with its half-plane and any solved
 * position, until neither has news for the other or both are fixed and can be compared. When
 * solving needs a start from the drawing, the steadier point is fixed, or the first from the mean
 * of both if they weigh the same. The circle that marks the junction appears only once the first
 * point is solved.
 */
#include "sketch/constraints/junctionconstraintimpl.h"

#include <algorithm>

#include "core/portable.h"
#include "sketch/constraints/constraint.h"
#include "sketch/constraints/marks.h"
#include "sketch/constraints/measures.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

using namespace nivu::geom;

/// Of the length tolerance: how far apart two points may land when one takes the other's last
/// locus. A line that touches a circle places its point far less exactly than the length precision.
constexpr float landingShare = 0.1f;
// A radius of 14 shrinks to 10, which makes a connection look smaller than a junction.
constexpr float connectionMarkShare = 0.71428573f;  ///< of a junction's radius
constexpr int markSegments = 64;

/// The first locus of `source` that `receiver` does not have; null for none.
const Intersection* lackingLocus(const SketchPoint& source, const SketchPoint& receiver) {
    // Loci are compared by equality, and the order in which the source acquired them decides which
    // goes first.
    const nivu::List<Intersection>& known = receiver.intersectionFunctions();
    for (const Intersection& locus : source.intersectionFunctions()) {
        if (std::find(known.begin(), known.end(), locus) == known.end())
            return &locus;
    }
    return nullptr;
}

/// Dots, and after them closed curves, stay where they were drawn; the rest comes to them.
float steadiness(const BridgePtr& bridge) {
    // The values are added to the weight of a point: 2 units for a dot, 1 for a whole circle or
    // ellipse, 0 for the rest and for a point without a bridge.
    if (!bridge)
        return 0;
    if (bridge->isDot())
        return 2 * Item::PriorityWeight;
    return bridge->isCircle() || bridge->isEllipse() ? Item::PriorityWeight : 0;
}

// The slope runs from the beginning of the line to its end. Seen from the beginning it already
// points into the line; from any other position it has to be turned by half a turn.
float directionIntoLine(const SketchPoint& point, const ItemBridge& line) {
    return line.slope->floatIn() + (point.position() == SketchPoint::Begin ? 0 : PI);
}

}  // namespace

JunctionConstraintImpl::JunctionConstraintImpl(const ItemPtr& first, const ItemPtr& second,
                                               float score, float tolerance, TangibleType type)
    : SolverConstraintImpl(Junction, type, {first, second}, score, tolerance) {}

nivu::Point JunctionConstraintImpl::acuteAnglePoint() const {
    if (!hasItems(2, 2))
        return nivu::Point();
    const BridgePtr a = mItems[0]->itemBridge();
    const BridgePtr b = mItems[1]->itemBridge();
    const auto isWholeLine = [](const BridgePtr& x) { return isLine(x) && x->slope && x->length; };
    if (!isWholeLine(a) || !isWholeLine(b))
        return nivu::Point();

    const float intoA = directionIntoLine(pointAt(0), *a);
    // The mean of two angles can point away from the opening. For 170 and -170 degrees it is 0,
    // which is 170 off the first line; more than 90 means the wrong side, and the half turn gives
    // 180, the true bisector.
    float bisector = nivu::normalizedAngle((intoA + directionIntoLine(pointAt(1), *b)) * 0.5f);
    if (std::abs(nivu::normalizedAngle(bisector - intoA)) > halfPI)
        bisector = nivu::normalizedAngle(bisector + PI);
    const float distance = std::min(a->length->floatIn(), b->length->floatIn()) * 0.5f;
    return movedAlong(nivu::Point::middle(mItems[0]->pointIn(), mItems[1]->pointIn()), distance,
                      bisector);
}

ItemPtr JunctionConstraintImpl::computeItemOut() {
    if (!hasItems(2, 2))
        return nullptr;
    // With both points fixed no locus can help any more, and only the verdict remains: applied if
    // they coincide.
    if (hasOnlyFixedItems())
        return decide(isSamePoint(mItems[0]->pointOut(), mItems[1]->pointOut()), nullptr);

    // A first point that lies on a line receives before it gives.
    const int firstReceiver = isLine(mItems[0]->itemBridge()) ? 0 : 1;
    // At most one locus moves per call. The other direction gets its turn only when the first
    // receiver already knows all loci of its source.
    for (const int receiver : {firstReceiver, 1 - firstReceiver}) {
        const SketchPoint& source = pointAt(1 - receiver);
        if (const Intersection* locus = lackingLocus(source, pointAt(receiver)))
            return handOver(*locus, source, mItems[receiver]);
    }
    return nullptr;
}

bool JunctionConstraintImpl::fixItemFromInput() {
    if (!hasItems(2, 2))
        return fixNothing();
    const ItemPtr& a = mItems[0];
    const ItemPtr& b = mItems[1];
    // The weights must be raised before they are compared below. They decide which point keeps its
    // drawn place: a dot outweighs the end of a line by two units if the points weigh the same
    // otherwise.
    for (const ItemPtr& point : mItems)
        point->addTemporaryWeight(steadiness(point->itemBridge()));

    // Neither point is preferred, so the first is fixed from the mean of both drawings. The second
    // follows later, when the loci are handed over.
    if (a->weight() == b->weight()) {
        fixFromMeanDrawing(a, Intersection::createMeanIntersection(
                                  pointAt(0).createNewIntersectionFromInput(-halfPI),
                                  pointAt(1).createNewIntersectionFromInput(-halfPI)));
    } else {
        fixFromDrawing(Item::hasPriority(b, a) ? b : a);
    }

    // The extra weight holds for this choice only; left in place it would influence other
    // constraints on the same points.
    for (const ItemPtr& point : mItems)
        point->resetTemporaryWeight();
    return !mInputExhausted;
}

InkRange JunctionConstraintImpl::buildConstraintRepresentation(
    const ConstraintList&, const geometry::GeometryParameters* parameters) const {
    if (mItems.isEmpty() || !mItems[0] || !mItems[0]->asPoint()) {
        nivu::reportBug("invalid item", "jni/../../../src/im/sketch/junctionconstraintimpl", 42);
        return InkRange();
    }
    const std::optional<nivu::Point> center = solvedPoint(mItems[0]);
    if (!center)
        return InkRange();

    float radius = markSize(parameters, geometry::GeometryKeys::JunctionMarkRadius, 14);
    // Every type other than the two junctions gets the smaller circle.
    if (tangibleType != PointJunction && tangibleType != CenterJunction)
        radius *= connectionMarkShare;
    nivu::Path circle;
    circle.addSampledArc(*center, 0, radius, radius, 0, twoPI, markSegments);
    Marks marks(*this);
    marks.add(circle, mItems[0]->itemBridge());
    return marks.range();
}

bool JunctionConstraintImpl::matches(const SolverConstraintImpl& other,
                                     const ConstraintList& all) const {
    // The order of the two points carries no meaning, so both assignments are tried.
    return SolverConstraintImpl::matches(other, all) &&
           (matchesItems(other, {0, 1}) || matchesItems(other, {1, 0}));
}

const char* JunctionConstraintImpl::name() const {
    return tangibleType == Connection ? "Connection" : "Junction";
}

ItemPtr JunctionConstraintImpl::handOver(const Intersection& locus, const SketchPoint& source,
                                         const ItemPtr& receiver) {
    SketchPoint& point = *receiver->asPoint();
    const nivu::String reason = longName(false);
    HalfPlane side;
    // A locus may come with the half-plane that selects one of several crossings. It is passed on
    // with the locus, otherwise the receiver could settle on a crossing that the source has ruled
    // out.
    const bool hasSide = source.hasHalfPlaneForIntersection(locus, side, 0);
    bool taken = false;
    // A source that is already solved also gives its position, so that the receiver can use it
    // along with the locus.
    if (source.hasOutput()) {
        taken = hasSide ? point.trySetIntersection(locus, side, source.pointOut(), reason)
                        : point.trySetIntersection(locus, source.pointOut(), reason);
    } else {
        taken = hasSide ? point.trySetIntersection(locus, side, reason)
                        : point.trySetIntersection(locus, reason);
    }
    if (!taken)
        return fail();

    // A verdict is possible only once both points are fixed. Until then the state is left alone
    // and later steps continue the exchange.
    if (hasOnlyFixedItems()) {
        // The receiver may have landed elsewhere, by a locus of its own that the source misses.
        const float reach = landingShare * Constraint::LengthTolerance;
        // The reach is a tenth of the length tolerance: if that were 20, points up to about 2
        // apart would still count as together.
        const bool together = point.pointOut().almostEquals(source.pointOut(), reach);
        applicationState = together ? Applied : NotApplied;
    }
    return receiver;
}

}  // namespace kx
