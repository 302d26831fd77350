/*
 * Judges a beautified field by what it holds: the pieces of each figure are gathered into a Whole,
 * the reported constraints are measured against these, and what does not hold is written as text.
 * A constraint is checked against the wholes whose ink lies entirely within its own. Its error is
 * counted in margins, so that one comparison with 1 serves lengths and angles alike, and farAway
 * stands in where a measurement is impossible. The other functions list, count or name the records
 * of a field, or compare positions in two fields. No state is kept between calls.
 */
#include "support/sketch/sketchjudge.h"

#include <algorithm>
#include <functional>
#include <sstream>

#include "core/log.h"
#include "sketch/items/planegeometry.h"
#include "support/sketch/sketchfield.h"

namespace support::sketch {
namespace {

using kx::ArcData;
using kx::Candidate;
using kx::ConstraintData;
using kx::farAway;
using kx::InkField;
using kx::InkItem;
using kx::LineData;
using kx::Segment;
using nivu::pointDistance;

// Indexed by the value of the tangible type, so the order has to follow that enumeration.
// NoTangibleType has no name here; both places that look one up have dropped such records before.
constexpr const char* typeNames[] = {"junction",      "connection", "center",      "horizontal",
                                     "vertical",      "attraction", "parallel",    "right angle",
                                     "equal lengths", "length",     "equal radii", "equal angles",
                                     "angle",         "equal parts"};

// Null when the selected candidate has no record or one of another class. The pointer owns nothing
// and is good only while the record lives.
template <class Data>
const Data* recordOf(const Segment& segment) {
    return dynamic_cast<const Data*>(segment.selectedCandidate().typeParams().get());
}

template <class Data>
std::vector<Data> recordsOf(const InkField& field, Candidate::Type type) {
    std::vector<Data> records;
    for (const Segment& segment : field.segments(type)) {
        if (const Data* record = recordOf<Data>(segment))
            records.push_back(*record);
    }
    return records;
}

/// The ends of a line or an arc, centre and foci of an arc, or a dot.
std::vector<Point> pointsOf(const nivu::Data* data) {
    if (const auto* line = dynamic_cast<const LineData*>(data))
        return {line->p1(), line->p2()};
    if (const auto* dot = dynamic_cast<const kx::DotData*>(data))
        return {dot->position()};
    const auto* arc = dynamic_cast<const ArcData*>(data);
    if (!arc)
        return {};
    nivu::Path ends;
    ends.addSampledArc(arc->center(), arc->orientation(), arc->maxRadius(), arc->minRadius(),
                       arc->startAngle(), arc->sweepAngle(), 1);
    const auto foci =
        kx::ellipseFoci(arc->center(), arc->orientation(), arc->maxRadius(), arc->minRadius());
    // Callers rely on this order: distanceTo takes the foci at 1 and 2, and fixedPointsOf keeps
    // the first three.
    return {arc->center(), foci[0], foci[1], ends.elementAt(0), ends.lastElement()};
}

float distanceToNearest(const std::vector<Point>& points, Point place) {
    float nearest = farAway;
    for (const Point& point : points)
        nearest = std::min(nearest, pointDistance(point, place));
    return nearest;
}

/// The angle between the two of the lines on which the ends of a mark lie, on the mark's side.
float markedDegrees(const nivu::Path& mark, const std::vector<Whole>& lines) {
    // Tries the pairs of different lines and keeps the one that the two ends of the mark miss by
    // the least total distance. With fewer than two lines the result is farAway.
    float leastMisfit = farAway, degrees = farAway;
    for (const Whole& a : lines) {
        for (const Whole& b : lines) {
            const Point onA = nivu::nearestPointOfLine(mark.elementAt(0), a.from, a.to);
            const Point onB = nivu::nearestPointOfLine(mark.lastElement(), b.from, b.to);
            const float misfit =
                pointDistance(onA, mark.elementAt(0)) + pointDistance(onB, mark.lastElement());
            if (&a == &b || misfit >= leastMisfit)
                continue;
            leastMisfit = misfit;
            // Measuring from the crossing towards the places next to the mark's ends tells an
            // angle from its supplement: for lines that cross at 60 degrees, a mark on the wide
            // side gives 120.
            degrees = degreesAt(kx::linesCrossing(a.from, a.to, b.from, b.to), onA, onB);
        }
    }
    return degrees;
}

// Takes radians and gives degrees. Which end of a line is `from` depends on the order of its
// points, so half turns are folded away first.
float degreesOff(float angle) {
    return std::abs(kx::toDegrees(nivu::foldHalfTurn(angle)));
}

/// By how many margins the constraint is off; up to 1 it holds.
float errorOf(const Segment& segment, const std::vector<Whole>& wholes, Margins margins) {
    // The caller has made sure that the record exists and that `wholes` is not empty.
    const ConstraintData& record = *recordOf<ConstraintData>(segment);
    const nivu::List<nivu::Path> marks =
        segment.inkRange().filtered(InkItem::Constraint).extractPaths();
    const Whole &a = wholes.front(), &b = wholes.back();
    // Reference points 0 and 2 bound the first length, 1 and 3 the second. A length counts only if
    // one and the same whole passes both of its points within the margin. Otherwise the result is
    // farAway for n = 0 and half of that for n = 1, so that two missing lengths do not cancel out
    // as equal.
    const auto lengthAt = [&](size_t n) {
        const Point from = record.referencePoints[n], to = record.referencePoints[n + 2];
        const auto hasBoth = [&](const Whole& line) {
            return std::max(line.distanceTo(from), line.distanceTo(to)) <= margins.length;
        };
        return std::ranges::any_of(wholes, hasBoth) ? pointDistance(from, to) : farAway / (n + 1);
    };
    const bool isPair = wholes.size() == 2;
    switch (record.tangibleType) {
        case ConstraintData::PointJunction:
        case ConstraintData::Connection:
        case ConstraintData::CenterJunction:
            return !isPair ? farAway
                           : std::max(a.distanceTo(record.gesturePoint),
                                      b.distanceTo(record.gesturePoint)) /
                                 margins.length;
        case ConstraintData::Horizontal:
            return degreesOff(a.direction()) / margins.degrees;
        case ConstraintData::Vertical:
            return degreesOff(a.direction() - nivu::geom::halfPI) / margins.degrees;
        case ConstraintData::Parallelism:
            return !isPair ? farAway : degreesOff(a.direction() - b.direction()) / margins.degrees;
        case ConstraintData::Perpendicularity:
            // Needs no test for a pair: one line alone has a difference of zero, which is 90
            // degrees off, or 180 margins of the default size.
            return degreesOff(a.direction() - b.direction() - nivu::geom::halfPI) / margins.degrees;
        case ConstraintData::LengthEquality:
            return std::abs(lengthAt(0) - lengthAt(1)) / margins.length;
        case ConstraintData::LengthValue:
            return std::abs(lengthAt(1) - record.value) / margins.length;
        case ConstraintData::RadiusEquality:
            return !isPair || !a.curve || !b.curve
                       ? farAway
                       : std::abs(a.curve->maxRadius() - b.curve->maxRadius()) / margins.length;
        case ConstraintData::AngleEquality:
            // Each of the two angles may be off by one margin, so their difference may be twice
            // that.
            return marks.size() != 2 ? farAway
                                     : std::abs(markedDegrees(marks[0], wholes) -
                                                markedDegrees(marks[1], wholes)) /
                                           (2 * margins.degrees);
        case ConstraintData::AngleValue:
            // The record holds radians, whereas the mark is measured in degrees.
            return marks.isEmpty()
                       ? farAway
                       : std::abs(markedDegrees(marks[0], wholes) - kx::toDegrees(record.value)) /
                             margins.degrees;
        default:
            // Types without a case above are not measured and count as holding.
            return 0;
    }
}

bool isVisible(const ConstraintData& record) {
    return record.tangibleType != ConstraintData::NoTangibleType;
}

// For a closed curve the two ends give way to one point, the long radius away from the centre
// along x, which moves only with the centre or the size.
std::vector<Point> fixedPointsOf(const InkField& field) {
    std::vector<Point> points;
    for (const Segment& primitive : primitivesOf(field)) {
        std::vector<Point> own = pointsOf(primitive.selectedCandidate().typeParams().get());
        // A closed curve may begin anywhere.
        if (const auto* arc = recordOf<ArcData>(primitive); arc && arc->isClosed())
            own = {own[0], own[1], own[2], arc->center() + Point(arc->maxRadius(), 0)};
        std::ranges::copy(own, std::back_inserter(points));
    }
    return points;
}

}  // namespace

Whole::Whole(const Segment& segment) : ink(segment.inkRange()) {
    for (const InkItem& item : segment.items()) {
        std::ranges::copy(pointsOf(item.typeParams().get()), std::back_inserter(points));
        // The last item decides, and a line or a dot leaves null. The pointer leads into that
        // item's record and does not keep it alive.
        curve = dynamic_cast<const ArcData*>(item.typeParams().get());
    }
    from = to = points.empty() ? Point() : points.front();
    // The pieces may come in any order, so the ends are found as the widest pair. A lone dot
    // leaves `from` equal to `to`.
    for (const Point& a : points) {
        for (const Point& b : points) {
            if (pointDistance(a, b) > pointDistance(from, to))
                std::tie(from, to) = std::pair(a, b);
        }
    }
}

float Whole::kink() const {
    float widest = 0;
    for (const Point& point : curve ? std::vector<Point>() : points)
        widest = std::max(widest, pointDistance(point, nivu::nearestPointOfLine(point, from, to)));
    return widest;
}

float Whole::distanceTo(Point place) const {
    const float toPoint = distanceToNearest(points, place);
    if (!curve || curve->isCircle())
        return toPoint;
    // On an ellipse the distances to the foci add up to twice the long radius. With radii 5 and 3
    // the foci are 4 from the centre, and an end of the short axis gives 5 + 5 = 10, so 10 / 2 - 5
    // = 0. Away from the curve this is an estimate.
    const float sum = pointDistance(place, points[1]) + pointDistance(place, points[2]);
    return std::min(toPoint, std::abs(sum / 2 - curve->maxRadius()));
}

/// Each whole has a constraint that says only that it exists.
std::vector<Whole> wholesOf(const InkField& field) {
    std::vector<Whole> wholes;
    for (const Segment& segment : field.segments(Candidate::Constraint)) {
        const auto* record = recordOf<ConstraintData>(segment);
        // The same ink yields one whole even if several existence constraints name it, since
        // errorOf goes by the number of wholes.
        if (record && record->atomicType == ConstraintData::Existence &&
            std::ranges::count(wholes, segment.inkRange(), &Whole::ink) == 0)
            wholes.emplace_back(segment);
    }
    return wholes;
}

std::string brokenPromises(const InkField& field, Margins margins) {
    std::ostringstream broken;
    for (const InkItem& item : field.items()) {
        const nivu::Path path = item.path();
        if (!std::ranges::all_of(path.points(), nivu::isFinite))
            broken << "ink of type " << item.type() << " is not finite\n";
    }
    const std::vector<Whole> all = wholesOf(field);
    for (const Whole& whole : all) {
        if (whole.kink() > margins.length)
            broken << "the line from " << whole.from << " has a kink\n";
    }
    for (const Segment& segment : field.segments(Candidate::Constraint)) {
        const auto* record = recordOf<ConstraintData>(segment);
        if (!record || record->partial || !isVisible(*record))
            continue;
        std::vector<Whole> wholes;
        std::ranges::copy_if(all, std::back_inserter(wholes), [&](const Whole& whole) {
            return segment.inkRange().contains(whole.ink);
        });
        const float error = wholes.empty() ? farAway : errorOf(segment, wholes, margins);
        // Written as a negation so that an error that is not a number is reported too; `error > 1`
        // would let it pass.
        if (!(error <= 1))
            broken << typeNames[record->tangibleType] << " is off by " << error << " margins at "
                   << segment.inkRange().barycenter() << '\n';
    }
    return broken.str();
}

std::vector<ConstraintData> reported(const InkField& field) {
    std::vector<ConstraintData> records = recordsOf<ConstraintData>(field, Candidate::Constraint);
    std::erase_if(records, std::not_fn(isVisible));
    return records;
}

int countOf(const InkField& field, ConstraintData::TangibleType type) {
    return static_cast<int>(std::ranges::count_if(reported(field), [&](const ConstraintData& c) {
        return c.tangibleType == type && !c.partial;
    }));
}

std::string requestsOf(const InkField& field) {
    std::vector<ConstraintData> records = reported(field);
    // The sort is stable, so requests of the same type stay in the order of the field.
    std::ranges::stable_sort(records, {}, &ConstraintData::tangibleType);
    std::string text;
    for (const ConstraintData& record : records) {
        if (record.category == ConstraintData::Explicit)
            text += std::string(text.empty() ? "" : ", ") + (record.partial ? "first " : "") +
                    typeNames[record.tangibleType];
    }
    return text;
}

std::vector<LineData> linesOf(const InkField& field) {
    return recordsOf<LineData>(field, Candidate::Line);
}

std::vector<ArcData> arcsOf(const InkField& field) {
    return recordsOf<ArcData>(field, Candidate::Arc);
}

float lengthOf(const LineData& line) {
    return pointDistance(line.p1(), line.p2());
}

float degreesAt(Point vertex, Point towards1, Point towards2) {
    // Directions of 170 and -170 degrees differ by 340, which the normalisation turns into 20, the
    // short way round.
    return std::abs(kx::toDegrees(nivu::normalizedAngle(nivu::directionAngle(vertex, towards1) -
                                                        nivu::directionAngle(vertex, towards2))));
}

// Looks from `before` to `after` only: points that are new do not count, and one that has vanished
// is measured to whatever is nearest now. With no points before the result is 0; with points
// before but none after it is farAway.
float largestMove(const InkField& before, const InkField& after) {
    const std::vector<Point> now = fixedPointsOf(after);
    float largest = 0;
    for (const Point& point : fixedPointsOf(before))
        largest = std::max(largest, distanceToNearest(now, point));
    return largest;
}

}  // namespace support::sketch
