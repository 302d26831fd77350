// Which points a loop joins, and which part of a line a tick means.

#include "sketch/beautifier/factories/explicitfactory.h"
#include "sketch/beautifier/factories/implicitfactory.h"
#include "sketch/constraints/lengthconstraintimpl.h"
#include "sketch/constraints/lengthratioconstraintimpl.h"

namespace kx {
namespace {

// Both points have to be ends. An end that meets the inside of another line does not count, nor
// does a junction with another number of points.
bool isExtremityJunction(const Constraint& junction) {
    const ItemList& points = junction->items();
    return points.size() == 2 && hasPosition(points[0], SketchPoint::Extremities) &&
           hasPosition(points[1], SketchPoint::Extremities);
}

}  // namespace

// Tries three kinds in turn, and a later kind only when the earlier one found nothing.
ConstraintList ExplicitFactory::createJunctionsFromGesture(const BridgePtr& a, const BridgePtr& b,
                                                           const nivu::Rect& box) {
    const auto find = [&](ConstraintData::TangibleType type) {
        // The longer side of the box is the reach of the search: a loop 30 wide and 12 high looks
        // with 30.
        return Constraint::create(type, a, b, std::max(box.getWidth(), box.getHeight()), &box);
    };
    // At most one joint of points survives, so a loop around several of them still asks for one.
    // The two kinds below keep all that is found.
    ConstraintList found =
        find(ConstraintData::PointJunction).sort(explicitExtremitiesJunctionFirst).mid(0, 1);
    if (found.isEmpty())
        found = find(ConstraintData::CenterJunction);
    if (found.isEmpty())
        found = find(ConstraintData::Connection);
    for (const Constraint& junction : found) {
        junction->setExplicit(true);
        // Replaces the size of the box, which was meant for the search alone.
        junction->tolerance = ImplicitFactory::attractionTolerance(true, false);
    }
    return found;
}

bool ExplicitFactory::explicitExtremitiesJunctionFirst(const Constraint& a, const Constraint& b) {
    // The kind outweighs the score: a joint of two ends with score 5 comes before another joint
    // with score 1.
    if (isExtremityJunction(a) != isExtremityJunction(b))
        return isExtremityJunction(a);
    return a->score <= b->score;
}

// Both distances start at the begin of the first point's line, so the two points must lie on the
// same line. A point without a line gives false.
bool ExplicitFactory::connectionSort(const ItemPtr& a, const ItemPtr& b) {
    const BridgePtr line = a->itemBridge();
    const ItemPtr begin = line ? beginPoint(line) : nullptr;
    return begin && pointDistance(begin->pointIn(), a->pointIn()) <
                        pointDistance(begin->pointIn(), b->pointIn());
}

// Walks from the begin to the end and measures each stretch between neighbouring points. With
// points at 0, 4 and 10, a place beside 6 gives 4 and 10. Callers pass empty pointers and read a
// pointer that is still empty as "no line".
void ExplicitFactory::findSurroundingBridgePoints(const BridgePtr& line, const nivu::Point& place,
                                                  ItemPtr& from, ItemPtr& to) {
    if (!line->isLine())
        return;
    ItemList ahead = line->points(SketchPoint::Internal);
    ahead.append(endPoint(line));
    ItemPtr previous = beginPoint(line);
    float nearest = farAway;
    for (const ItemPtr& point : ahead.sort(connectionSort)) {
        const float distance = pointDistance(
            place, nearestPointOfSegment(place, previous->pointIn(), point->pointIn()));
        // On a tie the stretch nearer to the begin stays, as for a place exactly at 4 in that
        // example.
        if (distance < nearest) {
            nearest = distance;
            from = previous;
            to = point;
        }
        previous = point;
    }
}

ItemPtr ExplicitFactory::buildLengthForPoints(const BridgePtr& line, const nivu::Point& from,
                                              const nivu::Point& to, float drawnLength,
                                              const nivu::TimeStamp& timeStamp,
                                              ConstraintList& constraints) {
    const ItemPtr a = line->point(from, false), b = line->point(to, false);
    if (!line->isLine() || !a || !b || a == b)
        return nullptr;
    // Looked up first, so that a part which already has a length is not given a second one.
    if (ItemPtr known; Length::findLengthForPoints(constraints, a, b, known))
        return known;
    // The whole line has its own length item, which needs no tie.
    if (hasPosition(a, SketchPoint::Extremities) && hasPosition(b, SketchPoint::Extremities))
        return line->length;
    const ItemPtr length = std::make_shared<Length>(line, drawnLength);
    const Constraint tie =
        Constraint::make<LengthConstraintImpl>(length, a, b, 1, 0, ConstraintData::NoTangibleType);
    tie->timeStamp = timeStamp;
    // The tie goes into the list that is searched above, so a later call with the same list can
    // find this length again.
    constraints.append(tie);
    return length;
}

ConstraintList ExplicitFactory::createLengthEquality(const BridgePtr& line1, const BridgePtr& line2,
                                                     const nivu::Point& place1,
                                                     const nivu::Point& place2,
                                                     const ConstraintList& known) {
    ItemPtr from1, to1, from2, to2;
    findSurroundingBridgePoints(line1, place1, from1, to1);
    findSurroundingBridgePoints(line2, place2, from2, to2);
    // Two parts of one line may be made equal, but not a part with itself.
    if (!from1 || !from2 || (from1 == from2 && to1 == to2))
        return {};

    // A working copy: new ties go behind the known constraints, and when a length fails they
    // vanish with it.
    ConstraintList all = known;
    const auto lengthOfPart = [&](const BridgePtr& line, const ItemPtr& from, const ItemPtr& to) {
        return buildLengthForPoints(line, from->pointIn(), to->pointIn(),
                                    pointDistance(from->pointIn(), to->pointIn()),
                                    nivu::TimeStamp(), all);
    };
    const ItemPtr length1 = lengthOfPart(line1, from1, to1);
    const ItemPtr length2 = lengthOfPart(line2, from2, to2);
    if (!length1 || !length2)
        return {};
    const Constraint equality = Constraint::make<LengthRatioConstraintImpl>(
        length1, length2, 1, 1, 0, ConstraintData::LengthEquality);
    equality->gesturePoint = place2;
    // Both begins, then both ends: the part at n runs from entry n to entry n + 2, which is how
    // the rebuilding from the field reads them.
    equality->referencePoints = {from1->pointIn(), from2->pointIn(), to1->pointIn(),
                                 to2->pointIn()};
    all.append(equality);
    // Cuts off what was known, which works because entries are only appended. With 7 known, two
    // ties and the equality, the last 3 are returned.
    return all.mid(known.size());
}

}  // namespace kx
