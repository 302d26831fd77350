/*
 * Solves one slope of two angles whose sizes stand in a fixed ratio, once enough of the other
 * slopes have outputs. computeItemOut first tries the plain case of three known arms, then the
 * cases where both angles share lines and fewer slopes suffice. Which lines are shared, and
 * whether the arms on them point alike, is read from the drawn slopes, whereas the new direction
 * is calculated from solved ones. Each case returns a proposal with the item's own slope, its
 * orientation already taken off, and decideByValue turns that into the result.
 */
#include "sketch/constraints/angleratioconstraintimpl.h"

#include <cmath>

#include "core/portable.h"
#include "sketch/constraints/measures.h"

namespace kx {
namespace {

using namespace nivu::geom;

// Two different slope items count as one line when they belong to the same bridge. Items without a
// bridge are not taken as shared unless they are the same item.
bool shareLine(const ItemPtr& a, const ItemPtr& b) {
    if (!a || !b)
        return false;
    if (a == b)
        return true;
    const BridgePtr line = a->itemBridge();
    return line && line == b->itemBridge();
}

/// How the arms point that two angles side by side have on one line.
struct SharedArms {
    // Both calls write to the same two flags, which start as false. One shared pair may set `same`
    // and the other `opposite`, and hasCrux looks for exactly that combination.
    SharedArms(const ItemPtr& slope0, const ItemPtr& slope1, const ItemPtr& slope2,
               const ItemPtr& slope3, const int* orientations) {
        AngleRatioConstraintImpl::detectCommonSlope(slope0, slope3, orientations[0],
                                                    orientations[3], same, opposite);
        AngleRatioConstraintImpl::detectCommonSlope(slope1, slope2, orientations[1],
                                                    orientations[2], same, opposite);
    }

    bool same = false;
    bool opposite = false;
};

/// The direction or its opposite, whichever is nearer to what was drawn.
float senseAsDrawn(const Item& slope, float direction) {
    // Slopes that differ by half a turn describe the same line, so the drawing picks between them.
    // If the line was drawn at 0.1 and the calculation gives PI + 0.12, the result is 0.12.
    return nearerDirection(slope.floatIn(), nivu::normalizedAngle(direction),
                           turnedBy(direction, 1));
}

}  // namespace

// `orientations` must point to at least four ints. They are copied, so the caller's array need not
// outlive the call.
AngleRatioConstraintImpl::AngleRatioConstraintImpl(const ItemPtr& slope0, const ItemPtr& slope1,
                                                   const ItemPtr& slope2, const ItemPtr& slope3,
                                                   const int* orientations, float ratio,
                                                   float score, float tolerance, TangibleType type)
    : SolverConstraintImpl(AngleRatio, type, {slope0, slope1, slope2, slope3}, score, tolerance),
      orientations{orientations[0], orientations[1], orientations[2], orientations[3]} {
    value = ratio;
}

int AngleRatioConstraintImpl::slopeDir(SlopeName slope) const {
    return slope < NoSlope ? orientations[slope] : 0;
}

float AngleRatioConstraintImpl::orientedFloatIn(SlopeName slope) const {
    return turnedBy(mItems[slope]->floatIn(), slopeDir(slope));
}

float AngleRatioConstraintImpl::orientedFloatOut(SlopeName slope) const {
    return turnedBy(mItems[slope]->floatOut(), slopeDir(slope));
}

bool AngleRatioConstraintImpl::detectCommonSlope(SlopeName a, SlopeName b, SlopeName& same,
                                                 SlopeName& opposite, SlopeName& other1,
                                                 SlopeName& other2) const {
    // When the lines differ, the four output arguments keep their old values, so a caller can try
    // several pairs in turn with the same variables.
    if (!shareLine(mItems[a], mItems[b]))
        return false;
    const bool pointAlike =
        std::abs(orientedFloatIn(a) - orientedFloatIn(b)) < Item::SlopePrecision;
    (pointAlike ? same : opposite) = a;
    // Expects a to be Slope0 or Slope1 and b to be Slope2 or Slope3. For a = Slope0 and b = Slope3
    // the remaining arms are Slope1 and Slope2.
    other1 = a == Slope0 ? Slope1 : Slope0;
    other2 = b == Slope2 ? Slope3 : Slope2;
    return true;
}

bool AngleRatioConstraintImpl::detectCommonSlope(const ItemPtr& a, const ItemPtr& b,
                                                 int orientationA, int orientationB, bool& same,
                                                 bool& opposite) {
    if (!shareLine(a, b))
        return false;
    // For a slope item shared by both angles the drawn values cancel and only the orientations
    // count: 1 and 1 leave 0, which is `same`, while 0 and 1 leave half a turn, which is
    // `opposite`.
    const float between =
        (a->floatIn() + halfTurns(orientationA)) - (b->floatIn() + halfTurns(orientationB));
    (std::abs(between) < Item::SlopePrecision ? same : opposite) = true;
    return true;
}

bool AngleRatioConstraintImpl::hasBisectrix(const ItemPtr& slope0, const ItemPtr& slope1,
                                            const ItemPtr& slope2, const ItemPtr& slope3,
                                            const int* orientations) {
    return SharedArms(slope0, slope1, slope2, slope3, orientations).same;
}

bool AngleRatioConstraintImpl::hasSharedPolySide(const ItemPtr& slope0, const ItemPtr& slope1,
                                                 const ItemPtr& slope2, const ItemPtr& slope3,
                                                 const int* orientations) {
    return SharedArms(slope0, slope1, slope2, slope3, orientations).opposite;
}

bool AngleRatioConstraintImpl::hasSharedPolySide() const {
    return hasItems(4) &&
           hasSharedPolySide(mItems[0], mItems[1], mItems[2], mItems[3], orientations.data());
}

bool AngleRatioConstraintImpl::hasCrux(const ItemPtr& slope0, const ItemPtr& slope1,
                                       const ItemPtr& slope2, const ItemPtr& slope3,
                                       const int* orientations) {
    const SharedArms arms(slope0, slope1, slope2, slope3, orientations);
    return arms.same && arms.opposite;
}

ItemPtr AngleRatioConstraintImpl::computeItemOut() {
    if (!hasItems(4)) {
        nivu::reportBug("invalid item", "jni/../../../src/im/sketch/angleratioconstraintimpl", 220);
        return nullptr;
    }
    // Three known arms settle the fourth whether or not lines are shared, so this comes first. The
    // crossing is tested before the outer arms because there both pairs of arms share lines, and
    // no arm is left outside.
    std::optional<Proposal> proposal = fromThreeArms();
    if (!proposal) {
        const bool isCrux =
            hasCrux(mItems[0], mItems[1], mItems[2], mItems[3], orientations.data());
        proposal = isCrux ? fromCrossingLine() : fromOuterArms();
    }
    return proposal ? decideByValue(mItems[proposal->slope], proposal->value) : nullptr;
}

bool AngleRatioConstraintImpl::fixItemFromInput() {
    return hasItems(4) ? fixAnyByPriority() : fixNothing();
}

bool AngleRatioConstraintImpl::matches(const SolverConstraintImpl& other,
                                       const ConstraintList& all) const {
    if (this == &other)
        return true;
    // Exchanging the arms within both angles at once, as {1, 0, 3, 2} does, negates both
    // differences and so keeps their ratio.
    return SolverConstraintImpl::matches(other, all) &&
           std::abs(value - other.value) < Item::SlopePrecision &&
           (matchesItems(other, {0, 1, 2, 3}) || matchesItems(other, {1, 0, 3, 2}) ||
            matchesItems(other, {2, 3, 0, 1}) || matchesItems(other, {3, 2, 1, 0}));
}

const char* AngleRatioConstraintImpl::name() const {
    return "AngleRatio";
}

auto AngleRatioConstraintImpl::pointing(SlopeName slope, float direction) const -> Proposal {
    // The item stores the slope of its line, not the direction of the arm, so the orientation is
    // subtracted again. With orientation 1, a direction of PI + 0.5 becomes a slope of 0.5.
    return {slope, direction - halfTurns(orientations[slope])};
}

auto AngleRatioConstraintImpl::fromThreeArms() const -> std::optional<Proposal> {
    if (isKnown(Slope0) && isKnown(Slope1) && (isKnown(Slope2) || isKnown(Slope3))) {
        // Solves s0 - s1 = value * (s2 - s3) for the missing arm of the second angle. With s0 =
        // 1.2, s1 = 0.2 and value 2 the second angle is 0.5, so s2 = 2.0 gives s3 = 1.5.
        const float second = (orientedFloatOut(Slope0) - orientedFloatOut(Slope1)) / value;
        return isKnown(Slope2) ? pointing(Slope3, orientedFloatOut(Slope2) - second)
                               : pointing(Slope2, second + orientedFloatOut(Slope3));
    }
    if (isKnown(Slope2) && isKnown(Slope3) && (isKnown(Slope0) || isKnown(Slope1))) {
        // The same equation the other way round: a second angle of 0.5 and value 2 make the first
        // 1.0, so s0 = 1.2 gives s1 = 0.2.
        const float first = (orientedFloatOut(Slope2) - orientedFloatOut(Slope3)) * value;
        return isKnown(Slope0) ? pointing(Slope1, orientedFloatOut(Slope0) - first)
                               : pointing(Slope0, first + orientedFloatOut(Slope1));
    }
    return std::nullopt;
}

/// The line that both angles share, from the two arms that they do not.
auto AngleRatioConstraintImpl::fromOuterArms() const -> std::optional<Proposal> {
    SlopeName same = NoSlope;
    SlopeName opposite = NoSlope;
    SlopeName outer1 = NoSlope;
    SlopeName outer2 = NoSlope;
    const auto share = [&](SlopeName a, SlopeName b) {
        return detectCommonSlope(a, b, same, opposite, outer1, outer2);
    };
    // The short circuits matter: testing stops at the first pair that shares a line, so `same`,
    // `opposite` and the outer arms all describe that one pair. Adjacent angles lie on either side
    // of the shared line; nested ones have it as their first arm in both or their second arm in
    // both.
    const bool isAdjacent = share(Slope0, Slope3) || share(Slope1, Slope2);
    const bool isNested = !isAdjacent && (share(Slope0, Slope2) || share(Slope1, Slope3));
    if ((!isAdjacent && !isNested) || !isKnown(outer1) || !isKnown(outer2))
        return std::nullopt;

    const float ratio = value;
    const float x = orientedFloatOut(outer1);
    const float y = orientedFloatOut(outer2);
    if (same != NoSlope) {
        // If the outer arms coincide, the adjacent formula would put the shared arm on top of them
        // and close both angles to zero.
        if (std::abs(x - y) < Item::SlopePrecision)
            return std::nullopt;
        // Adjacent angles give x - s = ratio * (s - y) for the shared direction s: x = 0, y = 0.9
        // and ratio 2 give s = 0.6. Nested ones give x - s = ratio * (y - s), whose divisor 1 -
        // ratio vanishes at ratio 1; that case takes the mean of x and y instead.
        const float direction =
            isNested && ratio != 1 ? (x - ratio * y) / (1 - ratio) : (x + ratio * y) / (ratio + 1);
        // An average of wrapped directions can come out half a turn off. For x = 3.0, y = -3.0 and
        // ratio 1 it is 0 although the arm between them points to PI, so the drawn arm decides.
        const bool isTurnedRound =
            std::abs(nivu::normalizedAngle(direction - orientedFloatIn(same))) > halfPI;
        return pointing(same, isTurnedRound ? direction + PI : direction);
    }
    if (isAdjacent) {
        // The second angle sees the shared line from its other end, hence the PI. For a triangle
        // with equal base angles, x = 1 and y = PI - 1 give a base of direction 0. A full turn
        // more in x or y would shift this by half a turn at ratio 1, which senseAsDrawn undoes.
        const Proposal side = pointing(opposite, (x + ratio * (y - PI)) / (ratio + 1));
        return Proposal{opposite, senseAsDrawn(*mItems[opposite], side.value)};
    }
    // With equal nested angles the shared direction cancels out of the equation, so the outer arms
    // say nothing about it.
    if (ratio == 1)
        return std::nullopt;
    return pointing(opposite, (x - ratio * (y - PI)) / (1 - ratio));
}

/// Neighbours at a crossing are equal only as right angles.
auto AngleRatioConstraintImpl::fromCrossingLine() const -> std::optional<Proposal> {
    if (!isKnown(Slope0) && !isKnown(Slope1))
        return std::nullopt;
    // At a crossing, slopes 0 and 1 lie on the two different lines, so one follows from the other:
    // a known 0.3 puts the target at 0.3 + halfPI or half a turn from it. The target's orientation
    // can be ignored, because senseAsDrawn chooses between those two anyway.
    const SlopeName source = isKnown(Slope0) ? Slope0 : Slope1;
    const SlopeName target = isKnown(Slope0) ? Slope1 : Slope0;
    return Proposal{target, senseAsDrawn(*mItems[target], orientedFloatOut(source) + halfPI)};
}

}  // namespace kx
