/*
 * Scores what freshly drawn ink may mean as an editing or sketching gesture, from scratching out
 * and striking through to arrows, angles and flat strokes to either side. The sketch marks are
 * judged by the few corners left once the stroke is reduced to a polyline. The erase scores go
 * further: the strokes are joined, cut into stretches, given a main slope and sorted by Zigzag
 * into passes along and across it. Ink that does not fit a mark scores 0.
 */
#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "core/plane.h"
#include "im/edit/editfeatures.h"
#include "im/edit/editgeometry.h"
#include "ink/inkdebug.h"
#include "sketch/items/planegeometry.h"

namespace kx {

namespace {

using nivu::geom::halfPI;
using nivu::geom::PI;
using nivu::geom::quarterPI;

constexpr float polylineThreshold = 4;

/// Only the ink of a sketch is measured in the unit of the last one that was solved.
nivu::Path polylineOf(const nivu::Path& ink, WritingKind kind) {
    constexpr float tolerance = 0.8f;
    return kind == WritingKind::Sketch ? fastPolyline(ink)
                                       : ink.getFastPolylineOptimal(tolerance, polylineThreshold);
}

/// For the marks on a sketch.
nivu::Path coarsePolylineOf(const nivu::Path& stroke, float factor, int passes) {
    return stroke.getCoarsePolyline(polylineTolerance(), polylineThreshold, factor, passes);
}

float square(float value) {
    return value * value;
}

/// 1 for a right angle at the vertex, 0 for a straight line.
float squareness(const nivu::Point& before, const nivu::Point& vertex, const nivu::Point& after) {
    // Only the distance from a straight line counts, on either side: 45 and 135 degrees both give
    // 0.5. A stroke that doubles back on itself, at an angle of 0, also gives 0.
    return std::abs(nivu::foldHalfTurn(nivu::vertexAngle(before, vertex, after))) / halfPI;
}

/// Which way an arrow points, from the directions of its arms at the tip. The negated mean and not
/// the opposite of it: sketches compare it with negated directions of lines.
float pointingOf(float arm1, float arm2) {
    return -(arm1 + arm2) / 2;
}

/// One path through all strokes, whose first point stands twice when there are several.
nivu::Path joined(const nivu::List<nivu::Path>& strokes) {
    if (strokes.size() == 1)
        return strokes.first();
    std::vector<nivu::Point> points;
    for (const nivu::Path& stroke : strokes) {
        if (points.empty() && !stroke.isEmpty())
            points.push_back(stroke.elementAt(0));
        points.insert(points.end(), stroke.points().begin(), stroke.points().end());
    }
    return nivu::Path(std::move(points));
}

/// For a polyline of at most three points.
float bentness(const nivu::Path& polyline) {
    if (polyline.elementCount() < 3)
        return 0;
    const nivu::Point a = polyline.elementAt(1) - polyline.elementAt(0);
    const nivu::Point b = polyline.elementAt(2) - polyline.elementAt(1);
    // Dividing by the square of the longer side makes the result independent of size and keeps it
    // within 0.5. Sides (10, 0) and (0, 10) span a triangle of 50, which over 100 gives 0.5.
    const float triangle = std::abs(a.x() * b.y() - a.y() * b.x()) / 2;
    const float longer = std::max(a.norm(), b.norm());
    return ratio(triangle, square(longer));
}

struct Stretch {
    float length;
    float direction;
};

std::vector<Stretch> stretchesOf(const nivu::Path& polyline) {
    std::vector<Stretch> stretches;
    for (int i = 1; i < polyline.elementCount(); ++i) {
        const nivu::Point& from = polyline.elementAt(i - 1);
        const nivu::Point& to = polyline.elementAt(i);
        stretches.push_back({pointDistance(from, to), directionAngle(from, to)});
    }
    return stretches;
}

/// The mean slope, longer stretches counting for more.
float meanSlope(const std::vector<Stretch>& stretches) {
    float mean = 0;
    float weight = 0;
    for (const Stretch& stretch : stretches) {
        const float slope = nivu::foldHalfTurn(stretch.direction);
        // Slopes of 80 and -80 degrees lie 20 apart, not 160. Turning the mean from 80 to -100
        // lets equal lengths average to -90, the vertical; without this step they would average to
        // 0, the horizontal.
        if (std::abs(mean - slope) >= halfPI)  // nearer by the other way round
            mean = nivu::normalizedAngle(mean + PI);
        const float sum = weight + stretch.length;
        mean = nivu::foldHalfTurn(ratio(weight * mean + stretch.length * slope, sum));
        weight = sum;
    }
    return mean;
}

/// How far the stretches stray from the slope: 0 for parallel ones, 1 for right angles.
float spread(const std::vector<Stretch>& stretches, float slope) {
    float squares = 0;
    float weight = 0;
    for (const Stretch& stretch : stretches) {
        // Folding makes a run back along the slope count as no deviation. Three stretches along
        // the slope and one of the same length square to it give sqrt(1 / 4) = 0.5, the limit used
        // in computeEraseScores.
        const float deviation = nivu::foldHalfTurn(stretch.direction - slope);
        squares += stretch.length * square(deviation);
        weight += stretch.length;
    }
    return std::sqrt(ratio(squares, weight)) / halfPI;
}

/// Passes are stretches in a row that run the same way.
struct Passes {
    int count = 0;
    float total = 0;
    float longest = 0;

    void add(float length) {
        ++count;
        total += length;
        longest = std::max(longest, length);
    }
    float mean() const { return ratio(total, static_cast<float>(count)); }
};

/// The ink as passes along its main slope, forward and backward, and across it.
class Zigzag {
public:
    Zigzag(const std::vector<Stretch>& stretches, float slope, int strokeCount)
        : slope(slope), strokeCount(strokeCount) {
        const float tolerance = strokeCount == 1 ? quarterPI : quarterPI / 2;
        Passes* way = nullptr;
        float length = 0;
        for (const Stretch& stretch : stretches) {
            const float deviation = std::abs(nivu::normalizedAngle(stretch.direction - slope));
            Passes* const next = deviation < tolerance        ? &forward
                                 : deviation > PI - tolerance ? &backward
                                                              : &across;
            // Stretches in a row of the same class are summed and booked as one pass when the
            // class changes: 5 and 7 forward, then 10 backward, make passes of 12 and 10. On the
            // first stretch way is still null and addPass ignores the call.
            if (next != way)
                addPass(way, std::exchange(length, 0.f));
            way = next;
            length += stretch.length;
        }
        // No change of class follows the last pass, so it has to be booked here.
        addPass(way, length);
    }

    /// Whether the ink goes to and fro often and evenly enough.
    bool scratchesOut() const {
        // There must be three more passes than strokes, so a single stroke needs 4 and three
        // strokes need 6. The braces choose the std::minmax that returns values; the one for two
        // references would leave the names below bound to dead temporaries of mean().
        const auto [fewer, more] = std::minmax({forward.count, backward.count});
        if (fewer < 2 || more - fewer > 3 || fewer + more < strokeCount + 3)
            return false;
        const auto [shorter, longer] = std::minmax({forward.mean(), backward.mean()});
        // The counts tested above guarantee at least four lengths; median needs one, since it
        // dereferences the middle element.
        const float typical = median();
        return longer <= 4 * shorter && across.total <= 1.5f * typical &&
               across.longest <= 0.75f * typical && longest() <= 4 * typical;
    }

    /// Whether the ink is one long pass or a few.
    bool strikesThrough(float lineHeight) const {
        constexpr float steepestSlope = PI / 6;  // for one or two passes
        const int count = forward.count + backward.count;
        // One or two passes must lie within 30 degrees of the horizontal; from three on the slope
        // is free. At a line height of 20 the longest pass must reach 40, and the ink across may
        // total 4.
        return std::max(forward.count, backward.count) <= 3 && count >= strokeCount &&
               across.total <= 0.2f * lineHeight &&
               (count > 2 || std::abs(slope) <= steepestSlope) && longest() >= 2 * lineHeight;
    }

private:
    void addPass(Passes* way, float length) {
        if (!way)
            return;
        way->add(length);
        if (way != &across)
            lengths.push_back(length);
    }
    float longest() const { return std::max(forward.longest, backward.longest); }
    float median() const {
        std::vector<float> sorted = lengths;
        const auto middle = sorted.begin() + static_cast<std::ptrdiff_t>(sorted.size() / 2);
        std::nth_element(sorted.begin(), middle, sorted.end());
        return *middle;
    }

    float slope;
    int strokeCount;
    Passes forward, backward, across;
    std::vector<float> lengths;  ///< of the passes along the slope
};

/// How far right of its start a flat straight stroke ends, when the ink is just that; else 0.
float flatStrokeReach(const Segment& segment) {
    const nivu::List<nivu::Path> paths = segment.inkRange().extractPaths();
    if (segment.inkRange().rangeCount() > 1 || paths.size() != 1)
        return 0;
    const nivu::Path& stroke = paths.first();
    const nivu::Rect box = stroke.boundingRect();
    // At a height of 30 a width of 90 is refused, as the box must be more than three times as wide
    // as high. The sign of the reach tells left from right, so 0 is a no for both callers.
    if (EditFeatures::computeStraightness(stroke.length(), segment) <= 0.9f ||
        3 * box.getHeight() >= box.getWidth())
        return 0;
    return stroke.lastElement().x() - stroke.elementAt(0).x();
}

}  // namespace

// Both scores are reset first, so an early return reports no erasure. A polyline of two or three
// points can only be a strike; longer ones go through the stretches and Zigzag, and only then is
// mainOrientation written. A midlineShift of -1 means that the height of the line is unknown.
void EditFeatures::computeEraseScores(const nivu::List<nivu::Path>& paths, const Segment& wet,
                                      float midlineShift, float& scratchOut, float& strikeThrough) {
    scratchOut = 0;
    strikeThrough = 0;
    if (paths.isEmpty())
        return;
    const nivu::Path path = joined(paths);
    const nivu::Path polyline = polylineOf(path, kind);
    if (!std::isfinite(polyline.length()))
        return;
    if (polyline.elementCount() <= 3) {
        // Of a small "x" or "k" only a line may be left.
        if (polyline.length() < 0.6f * path.length())
            return;
        // Since bentness stays within 0.5, ink that gets here scores at least 0.5: 1 when
        // straight, 0.5 for a right angle with equal sides.
        strikeThrough = std::max(0.f, 1 - bentness(polyline));
        return;
    }
    const std::vector<Stretch> stretches = stretchesOf(polyline);
    mainOrientation = meanSlope(stretches);
    const float disorder = spread(stretches, mainOrientation);
    const Zigzag zigzag(stretches, mainOrientation, paths.size());
    const bool isLineKnown = midlineShift != -1;
    if (zigzag.scratchesOut()) {
        // Large ink is forgiven more disorder. At a disorder of 0.3, ink of four times the line's
        // shift gives 1 - 0.3 / 2 = 0.85, and ink of a quarter of it 1 - 0.3 / 0.5 = 0.4.
        const float relativeSize = isLineKnown ? ratio(wet.midlineShift(), midlineShift) : 1;
        scratchOut = 1 - ratio(disorder > 0.5f ? 1 : disorder, std::sqrt(relativeSize));
    }
    // Not an alternative to scratching out: two passes each way can meet both tests and set both
    // scores.
    if (zigzag.strikesThrough(isLineKnown ? midlineShift : 1) && disorder <= 0.5f)
        strikeThrough = 1 - disorder;
}

// Multiplies the share of turns above the start, the share of turns in the prevailing direction
// and the part of a full loop completed. Half a loop, turning one way throughout with 9 of 12
// turns above, scores 0.75 * 1 * 0.5 = 0.375. When no turn was counted, ratio makes the shares 0.
float EditFeatures::computePigTailScore(float length, const nivu::List<nivu::Path>& paths) {
    if (paths.size() != 1 || paths.first().elementCount() < 3)
        return 0;
    const nivu::Path& stroke = paths.first();
    const nivu::Point& start = stroke.elementAt(0);
    const nivu::Point& end = stroke.lastElement();
    if (end.x() < start.x() || end.y() > start.y())
        return 0;

    constexpr float tolerance = PI / 18;
    const float leastStep = length / 32;  // shorter ones turn with the pixels of the device
    const int last = stroke.elementCount() - 1;
    const int first = indexAtLength(0.125f * length, length, stroke);
    const int beforeLast = indexAtLength(0.875f * length, length, stroke);
    int count = 0, clockwise = 0, counterClockwise = 0, above = 0;
    float turns = 0;
    nivu::Point a = start;
    nivu::Point b = stroke.elementAt(first);
    for (int i = first + 1; i <= last; ++i) {
        const nivu::Point& c = stroke.elementAt(i);
        if ((i > beforeLast && i != last) || pointDistance(b, c) <= leastStep)
            continue;
        if (a != b) {  // without a way to b there is no turn at b
            const float angle = nivu::vertexAngle(a, b, c);
            // A straight line has a vertex angle of half a turn, so this yields the signed change
            // of direction: 170 degrees becomes 10 and -170 becomes -10.
            const float turn = angle > 0 ? PI - angle : -(PI + angle);
            turns += turn;
            ++count;
            // Turns within 10 degrees count for both directions, so nearly straight steps do not
            // lower the share of the prevailing one.
            clockwise += turn <= tolerance;
            counterClockwise += turn >= -tolerance;
            above += c.y() <= start.y();
        }
        a = b;
        b = c;
    }
    const float loops = std::abs(turns / nivu::geom::twoPI);
    InkDebug(nivu::Log::Inputs) << "Pig tail details :"
                                << "(" << first << beforeLast << last + 1 << ")"
                                << "CW=" << clockwise << "CCW=" << counterClockwise << "above"
                                << above << "count" << count << "loops" << loops;
    const auto share = [count](int part) {
        return ratio(static_cast<float>(part), static_cast<float>(count));
    };
    return share(above) * share(std::max(clockwise, counterClockwise)) * std::min(loops, 1.f);
}

float EditFeatures::computeArrowScore(const nivu::List<nivu::Path>& paths, float& direction) {
    if (paths.size() != 1)
        return 0;
    const std::vector<nivu::Point> p = coarsePolylineOf(paths.first(), 1.15f, 10).points();
    if (p.size() == 3) {
        direction = pointingOf(directionAngle(p[1], p[0]), directionAngle(p[1], p[2]));
        return squareness(p[0], p[1], p[2]);
    }
    if (p.size() != 4)
        return 0;
    // One of the three segments is short and no arm.
    const float first = pointDistance(p[0], p[1]);
    const float middle = pointDistance(p[1], p[2]);
    const float last = pointDistance(p[2], p[3]);
    const float whole = first + middle + last;
    // The order of the tests decides when two segments are short: the earlier one is dropped. A
    // dropped piece of a tenth of the whole costs a tenth of the score. Where no form fits,
    // direction keeps the caller's value.
    if (first < whole / 3) {
        direction = pointingOf(directionAngle(p[2], p[1]), directionAngle(p[2], p[3]));
        return (1 - first / whole) * squareness(p[1], p[2], p[3]);
    }
    if (middle < whole / 3) {
        direction = pointingOf(directionAngle(p[1], p[0]), directionAngle(p[2], p[3]));
        return (1 - middle / whole) * squareness(p[0], p[1], p[3]);
    }
    if (last < whole / 3) {
        direction = pointingOf(directionAngle(p[1], p[0]), directionAngle(p[1], p[2]));
        return (1 - last / whole) * squareness(p[0], p[1], p[2]);
    }
    return 0;
}

float EditFeatures::computeAngleScore(const nivu::List<nivu::Path>& paths) {
    if (paths.size() != 1)
        return 0;
    const nivu::Path& stroke = paths.first();
    nivu::Path polyline = fastPolyline(stroke);
    if (polyline.elementCount() > 3)
        polyline = coarsePolylineOf(stroke, 1.2f, 12);
    float score = 0;
    // A stroke reduced to a straight line can still score by its slight bow: ink 2 percent longer
    // than the diagonal of its box gives about 0.5.
    if (polyline.elementCount() == 2 && stroke.length() > 0) {
        const nivu::Rect box = stroke.boundingRect();
        const float straightness =
            nivu::Point(box.getWidth(), box.getHeight()).norm() / stroke.length();
        score = (1 - straightness) / 0.04f;
    } else if (polyline.elementCount() == 3) {
        const float angle =
            nivu::vertexAngle(polyline.elementAt(0), polyline.elementAt(1), polyline.elementAt(2));
        // Squaring drops the sign and favours wide angles: 90 degrees gives 0.44, and from 135 on
        // the cap below applies.
        score = square(angle / (halfPI + quarterPI));
    }
    return std::min(score, 1.f);
}

float EditFeatures::computePerpendicularScore(const nivu::List<nivu::Path>& paths) {
    if (paths.size() != 1)
        return 0;
    const nivu::Path& stroke = paths.first();
    const std::vector<nivu::Point> p = fastPolyline(stroke).points();
    float score = 0;
    if (p.size() == 3) {
        const auto [shorter, longer] =
            std::minmax({pointDistance(p[0], p[1]), pointDistance(p[1], p[2])});
        // Arms are even enough from a ratio of 0.4 on. Arms of 10 and 50 have 0.2, which halves
        // the score, and the final squaring makes that a quarter.
        const float evenness = std::min(ratio(shorter, longer) / 0.4f, 1.f);
        score = evenness * squareness(p[0], p[1], p[2]) / 0.9f;
    } else if (p.size() == 4) {
        const auto [shortest, longest] = std::minmax(
            {pointDistance(p[0], p[1]), pointDistance(p[1], p[2]), pointDistance(p[2], p[3])});
        const float third = stroke.length() / 3;
        const std::vector<nivu::Point> k = coarsePolylineOf(stroke, 1.2f, 10).points();
        // Accepts a corner with a small extra piece: at a length of 300, the longest segment must
        // exceed 120, the shortest stay below 40, and the coarser polyline must keep a single
        // corner.
        if (longest > 1.2f * third && shortest < third / 2.5f && k.size() == 3)
            score = squareness(k[0], k[1], k[2]);
    }
    return std::min(square(score), 1.f);
}

float EditFeatures::computeLengthScore(const nivu::List<nivu::Path>& paths, float& direction) {
    direction = 0;
    if (paths.size() != 1)
        return 0;
    const std::vector<nivu::Point> p = coarsePolylineOf(paths.first(), 1.1f, 10).points();
    if (p.size() != 2 && p.size() != 3)
        return 0;
    // Runs from the end of the stroke back to its start. A bend lowers the score: a corner of 150
    // degrees gives (150 / 180) squared, about 0.69.
    direction = directionAngle(p.back(), p.front());
    return p.size() == 2 ? 1 : square(nivu::vertexAngle(p[0], p[1], p[2]) / PI);
}

bool EditFeatures::isGestureLeft() const {
    return flatStrokeReach(segment) < 0;
}

bool EditFeatures::isGestureRight() const {
    return flatStrokeReach(segment) > 0;
}

}  // namespace kx
