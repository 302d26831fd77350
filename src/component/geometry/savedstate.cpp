/*
 * Writes an undo stack to an archive and reads it back as count, steps and index, an order that
 * both directions must share. Reading checks the whole state before it builds a stack, so a caller
 * gets all of it or nothing. In between, each explicit constraint of each step is looked at, and
 * the gesture places in its record are worked out anew from the marks and lines of its segment.
 * Lengths are matched by trying pairs of line ends, angles through the arms of their arcs.
 */
#include "component/geometry/savedstate.h"

#include <array>

#include "component/geometry/fieldparts.h"
#include "component/geometry/geometrylog.h"
#include "sketch/items/planegeometry.h"

namespace geometry {

namespace {

using kx::ConstraintData;
using kx::InkItem;
using nivu::Point;
using nivu::pointDistance;
using Items = nivu::List<InkItem>;
using Span = std::array<Point, 2>;

// This is the centre of the bounding box, which for an arc is not the centre of its circle.
Point middleOf(const InkItem& mark) {
    return mark.path().boundingRect().center();
}

std::vector<Point> endsOfAll(const Items& lines) {
    std::vector<Point> ends;
    for (const InkItem& line : lines) {
        for (const Point& end : endsOf(line))
            ends.push_back(end);
    }
    return ends;
}

/// The two of the points for which the misfit is least.
template <class Misfit>
Span bestSpan(const std::vector<Point>& points, Misfit misfitOf) {
    // With fewer than two points, or if no misfit is below farAway, the result is a pair of
    // noPoint. Among equals the first pair found stays.
    Span best = {ConstraintData::noPoint, ConstraintData::noPoint};
    float least = kx::farAway;
    for (std::size_t a = 0; a < points.size(); ++a) {
        for (std::size_t b = a + 1; b < points.size(); ++b) {
            const Span span = {points[a], points[b]};
            if (const float misfit = misfitOf(span); misfit < least) {
                least = misfit;
                best = span;
            }
        }
    }
    return best;
}

/// The part of a line that has the tick in its middle. Two that cross there are told apart by
/// which was taken.
Span spanAround(const InkItem& tick, float length, const std::vector<Point>& ends,
                const std::optional<Span>& taken) {
    // For a tick at (5,0), length 10 and ends at x = 0, 10 and 20, the misfits are 0 for 0–10, 15
    // for 0–20 and 10 for 10–20, so 0–10 wins. The ends may belong to different lines.
    const Point middle = middleOf(tick);
    return bestSpan(ends, [&](const Span& span) {
        // bestSpan takes only what is below farAway, so this rules out the taken span, whichever
        // way round its ends are.
        if (taken && std::ranges::is_permutation(span, *taken))
            return kx::farAway;
        return pointDistance(Point::middle(span[0], span[1]), middle) +
               std::abs(pointDistance(span[0], span[1]) - length);
    });
}

void restoreAngle(ConstraintData& record, const Items& marks, const Items& lines) {
    record.gesturePath = marks.first().path();
    record.gesturePoint = middleOf(marks.first());
    if (record.tangibleType != ConstraintData::AngleEquality || lines.isEmpty())
        return;
    // The count runs on over both marks, so the arms of the second follow those of the first: with
    // two arms each, they fill 0 and 1, then 2 and 3.
    std::size_t arm = 0;
    for (const InkItem& mark : {marks.first(), marks.last()}) {
        const auto* arc = dynamic_cast<const kx::ArcData*>(mark.typeParams().get());
        if (!arc)
            return;
        for (const InkItem& line : armsOf(mark, arc->center(), lines))
            record.itemRanges[arm++] = line;
    }
}

void restoreLengths(ConstraintData& record, const Items& ticks, const Items& lines) {
    const std::vector<Point> ends = endsOfAll(lines);
    Span first, second;
    if (record.partial) {
        // The negative distance makes the farthest pair the best: ends at 0, 4 and 10 give -4, -10
        // and -6, so 0 and 10 are taken.
        first = second = bestSpan(ends, [](const Span& s) { return -pointDistance(s[0], s[1]); });
    } else {
        first = second = spanAround(ticks.first(), record.measuredValue, ends, std::nullopt);
        if (record.tangibleType == ConstraintData::LengthEquality)
            second = spanAround(ticks.last(), record.measuredValue, ends, first);
    }
    record.gesturePoint = middleOf(ticks.last());
    // The two spans are interleaved: A–B and C–D are stored as A, C, B, D. For a single length
    // both spans are the same.
    record.referencePoints = {first[0], second[0], first[1], second[1]};
}

/// The beautifier finds what the user asked for again by places that an archive does not keep.
/// The marks show where they were.
void restorePlaces(const kx::Segment& constraint) {
    const auto record = recordOf<ConstraintData>(constraint);
    if (!record || record->category != ConstraintData::Explicit)
        return;
    // The helpers below call first() and last() on the marks, so there must be at least one.
    const Items marks = itemsOf(constraint, InkItem::Constraint);
    if (marks.isEmpty())
        return;
    switch (record->tangibleType) {
        case ConstraintData::PointJunction:
        case ConstraintData::Connection:
        case ConstraintData::CenterJunction:
            record->gesturePoint = middleOf(marks.first());
            break;
        case ConstraintData::Perpendicularity:
        case ConstraintData::AngleEquality:
        case ConstraintData::AngleValue:
            restoreAngle(*record, marks, itemsOf(constraint, InkItem::Line));
            break;
        case ConstraintData::LengthEquality:
        case ConstraintData::LengthValue:
            restoreLengths(*record, marks, itemsOf(constraint, InkItem::Line));
            break;
        default:
            break;
    }
}

std::nullopt_t refused(const char* reason) {
    driverLog("setState : refused :", reason);
    return std::nullopt;
}

}  // namespace

void writeState(kx::Archive& archive, const UndoStack& stack) {
    std::int32_t count = stack.size(), index = stack.index();
    archive.transfer(count);
    int position = 0;
    // Each step is copied because transfer works in both directions and takes something it could
    // also fill.
    for (kx::InkField step : stack.steps()) {
        driverLog(" store undo: ", position++);
        archive.transfer(step);
    }
    archive.transfer(index);
}

std::optional<UndoStack> readState(kx::Archive& archive) {
    if (!archive.isReading())
        return refused("the archive is one for writing");
    std::int32_t count = 0, index = -1;
    std::vector<kx::InkField> steps;
    archive.transfer(count);
    // A failure ends the loop, so a damaged count does not keep it adding steps. A count below one
    // reads none.
    for (int position = 0; position < count && !archive.failed(); ++position) {
        driverLog(" read undo step: ", position);
        archive.transfer(steps.emplace_back());
    }
    archive.transfer(index);
    if (archive.failed())
        return refused("the archive is damaged");
    // With three steps, -1 to 2 are accepted and 3 is refused. -1 means that no step is current,
    // and is the one index that fits an empty stack.
    if (index < -1 || index >= static_cast<int>(steps.size()))
        return refused("there is no step of the stored index");

    for (const kx::InkField& step : steps) {
        for (const kx::Segment& constraint : step.segments(kx::Candidate::Constraint))
            restorePlaces(constraint);
    }
    return UndoStack(std::move(steps), index);
}

}  // namespace geometry
