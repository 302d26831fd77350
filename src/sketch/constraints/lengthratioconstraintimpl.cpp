/*
 * Holds the second length at a fixed multiple of the first and draws the ticks that show it.
 * Solving carries a known length across in either direction; if neither is known, the first is
 * fixed from the drawing and the second follows from it in a later step. The items are bare
 * lengths, so drawing and matching have to search the list of all constraints for the points each
 * length lies between. The tangible type selects the marks: ticks on two lines, on one line of
 * given length, or on two circles.
 */
#include "sketch/constraints/lengthratioconstraintimpl.h"

#include <algorithm>
#include <array>

#include "core/portable.h"
#include "sketch/constraints/marks.h"
#include "sketch/constraints/measures.h"
#include "sketch/items/itembridge.h"

namespace kx {
namespace {

using namespace nivu::geom;
using geometry::GeometryKeys;

/// The two points that a length lies between; empty ones when no constraint ties it to any.
struct Span {
    // A length knows its value but not its points; these are found through the constraints in the
    // list, which must therefore include the ones that tie this length.
    Span(const ItemPtr& length, const ConstraintList& all) {
        isFound = Length::findPointsForLength(all, length, first, second);
    }

    // Both ends must be solved, otherwise there is no middle and no tick is drawn there.
    std::optional<nivu::Point> solvedMiddle() const {
        const auto a = solvedPoint(first);
        const auto b = solvedPoint(second);
        return a && b ? std::optional(nivu::Point::middle(*a, *b)) : std::nullopt;
    }

    ItemPtr first;
    ItemPtr second;
    bool isFound = false;
};

// The four ends come in the order of the lengths. Two halves of one line share their middle point,
// which then appears twice.
std::array<ItemPtr, 4> endsOfBoth(const ItemList& lengths, const ConstraintList& all) {
    const Span a(lengths[0], all);
    const Span b(lengths[1], all);
    return {a.first, a.second, b.first, b.second};
}

/// The ticks of one constraint.
class Ticks {
public:
    // The angle parameter is given in degrees: 45 * halfPI / 90 is a quarter of PI, the same tilt
    // that is used without parameters.
    Ticks(const SolverConstraintImpl& constraint, const geometry::GeometryParameters* parameters)
        : constraint(constraint),
          marks(constraint),
          halfLength(markSize(parameters, GeometryKeys::LengthMarkSize, 18)),
          tilt(parameters ? markSize(parameters, GeometryKeys::LengthMarkAngle, 0) * halfPI / 90
                          : quarterPI) {}

    InkRange onEqualLines(const ConstraintList& all) {
        const Span spans[] = {Span(constraint.items()[0], all), Span(constraint.items()[1], all)};
        // Both spans are checked before the first tick is added, so an equality is never marked on
        // one line only for lack of a span.
        if (!spans[0].isFound || !spans[1].isFound)
            return reportNoSpan();
        for (const int k : {0, 1}) {
            const BridgePtr line = constraint.items()[k]->itemBridge();
            // A partial constraint is marked where the user's gesture was, others at the middle of
            // the solved span.
            if (constraint.partial)
                addLikeGesture(line);
            else
                addAcross(spans[k], line);
        }
        return marks.range();
    }

    InkRange onLineOfGivenLength(const ConstraintList& all) {
        // The first item is the fixed length of 1, which lies between no points. Only the second
        // has a span, while the bridge of the first is the line itself.
        const Span span(constraint.items()[1], all);
        if (!span.isFound)
            return reportNoSpan();
        addAcross(span, constraint.items()[0]->itemBridge());
        return marks.range();
    }

    /// The second tick runs the other way, so that it is an item of its own on the same circle.
    InkRange onEqualCircles() {
        for (const int k : {0, 1}) {
            const BridgePtr circle = constraint.items()[k]->itemBridge();
            // A circle without a bridge, centre or solved radius is skipped, and the other one
            // still gets its tick.
            if (!circle)
                continue;
            const auto center = solvedPoint(circle->point(SketchPoint::Center, 0));
            const auto radius = solvedValue(circle->length);
            if (center && radius) {
                const nivu::Point top = *center - nivu::Point(0, *radius);
                marks.add(tickPath(top, k == 0 ? halfLength : -halfLength, tilt), circle);
            }
        }
        return marks.range();
    }

private:
    static nivu::Path tickPath(const nivu::Point& center, float halfLength, float direction) {
        return nivu::Path({movedAlong(center, -halfLength, direction),
                           movedAlong(center, halfLength, direction)});
    }

    // The direction runs from the first to the last element of the path, so bends in a hand-drawn
    // stroke do not matter. An empty path counts as direction 0.
    static float directionOf(const nivu::Path& path) {
        return path.isEmpty() ? 0 : directionAngle(path.elementAt(0), path.lastElement());
    }

    static InkRange reportNoSpan() {
        InkDebug(nivu::Log::Setup) << "Error looking for extremities in length ratio constraint";
        return InkRange();
    }

    void addAcross(const Span& span, const BridgePtr& line) {
        // The tick needs the solved slope as well, because its tilt is measured from the line and
        // not from the page.
        const auto middle = span.solvedMiddle();
        const auto slope = solvedSlope(line);
        if (middle && slope)
            marks.add(tickPath(*middle, halfLength, *slope + tilt), line);
    }

    /// Where the user drew the mark, and leaning to the same side.
    void addLikeGesture(const BridgePtr& line) {
        const auto slope = solvedSlope(line);
        if (!slope)
            return;
        const float drawn = directionOf(constraint.gesturePath);
        const auto deviation = [drawn](const nivu::Path& tick) {
            const float direction = directionOf(tick);
            return std::min(std::abs(drawn - direction), std::abs(drawn - turnedBy(direction, 1)));
        };
        // Both leanings are built, and the one closer to the drawn stroke is kept. On a line at
        // slope 0 with a tilt of 45 degrees, a stroke drawn at 50 deviates by 5 from the forward
        // tick, so that one wins. Equal deviations go to the backward tick.
        const nivu::Path forward = tickPath(constraint.gesturePoint, halfLength, *slope + tilt);
        const nivu::Path backward = tickPath(constraint.gesturePoint, halfLength, *slope - tilt);
        marks.add(deviation(forward) < deviation(backward) ? forward : backward, line);
    }

    const SolverConstraintImpl& constraint;
    Marks marks;
    float halfLength;
    float tilt;
};

}  // namespace

LengthRatioConstraintImpl::LengthRatioConstraintImpl(const ItemPtr& first, const ItemPtr& second,
                                                     float ratio, float score, float tolerance,
                                                     TangibleType type)
    : SolverConstraintImpl(LengthRatio, type, {first, second}, score, tolerance) {
    // The ratio means second = ratio * first. It must not be 0 where the first length is derived
    // from the second, since that divides by it.
    value = ratio;
}

// True if a length is not the own length of its bridge, as with the halves of a line.
// Single-valued lengths are passed over: the fixed length of 1 also differs from the length of its
// bridge without being a part of it.
bool LengthRatioConstraintImpl::hasSubLength() const {
    return std::any_of(mItems.begin(), mItems.end(), [](const ItemPtr& length) {
        const BridgePtr bridge = length && !length->singleValued ? length->itemBridge() : nullptr;
        return bridge && bridge->length != length;
    });
}

ItemPtr LengthRatioConstraintImpl::computeItemOut() {
    if (!hasItems(2)) {
        nivu::reportBug("invalid item", "jni/../../../src/im/sketch/lengthratioconstraintimpl",
                        214);
        return nullptr;
    }
    // If both are solved, the first leads and the second is judged against it.
    const bool fromFirst = mItems[0]->hasOutput();
    if (!fromFirst && !mItems[1]->hasOutput())
        return nullptr;
    const float known = mItems[fromFirst ? 0 : 1]->floatOut();
    // A length of practically 0 fails the constraint, since every ratio would hold between two
    // vanished lengths.
    if (std::abs(known) < Item::LengthPrecision)
        return fail();
    // With a ratio of 2, a first length of 30 gives 60 for the second, and a second length of 60
    // gives 30 for the first.
    return decideByValue(mItems[fromFirst ? 1 : 0], (fromFirst ? value : 1 / value) * known);
}

bool LengthRatioConstraintImpl::fixItemFromInput() {
    if (!hasItems(2))
        return fixNothing();
    // A length that can take only one value must keep it, so it is fixed as it is and never
    // averaged with the other.
    for (const ItemPtr& length : mItems) {
        if (length->singleValued)
            return fixFromDrawing(length);
    }
    // The second drawing is converted to the scale of the first before averaging. With a ratio of
    // 2 and lengths drawn as 28 and 64, the mean of 28 and 32 is 30, and the second then solves to
    // 60.
    const float mean = (mItems[0]->floatIn() + mItems[1]->floatIn() / value) * 0.5f;
    return fixFromMeanDrawing(mItems[0], mean);
}

InkRange LengthRatioConstraintImpl::buildConstraintRepresentation(
    const ConstraintList& all, const geometry::GeometryParameters* parameters) const {
    if (!hasItems(2))
        return InkRange();
    Ticks ticks(*this, parameters);
    switch (tangibleType) {
        case LengthEquality:
            return ticks.onEqualLines(all);
        case LengthValue:
            return ticks.onLineOfGivenLength(all);
        case RadiusEquality:
            return ticks.onEqualCircles();
        default:
            // Ratios of any other type hold without being shown.
            return InkRange();
    }
}

bool LengthRatioConstraintImpl::matches(const SolverConstraintImpl& other,
                                        const ConstraintList& all) const {
    if (this == &other)
        return true;
    if (tangibleType != other.tangibleType || !SolverConstraintImpl::matches(other, all))
        return false;
    // The same relation can be written both ways: a ratio of 2 from a to b equals one of 0.5 from
    // b to a. The values are compared exactly, without tolerance.
    if (!(other.value == value && matchesItems(other, {0, 1})) &&
        !(other.value == 1 / value && matchesItems(other, {1, 0})))
        return false;
    // For partial constraints the matching lengths suffice, and their ends are not compared.
    if (partial || other.partial)
        return true;

    // Parts of one line may be equally long, and yet be other parts.
    const auto ends = endsOfBoth(mItems, all);
    const auto otherEnds = endsOfBoth(other.items(), all);
    // Each end of the other constraint must occur among the ends of this one, in any order. Ends
    // that are empty on both sides compare equal, as for the fixed length of 1, which has no
    // points.
    return std::all_of(otherEnds.begin(), otherEnds.end(), [&ends](const ItemPtr& point) {
        return std::find(ends.begin(), ends.end(), point) != ends.end();
    });
}

const char* LengthRatioConstraintImpl::name() const {
    switch (tangibleType) {
        case LengthEquality:
            return "LengthEqual.";
        case LengthValue:
            return "LengthValue";
        case RadiusEquality:
            return "RadiusEqual.";
        default:
            return "LengthRatio";
    }
}

}  // namespace kx
