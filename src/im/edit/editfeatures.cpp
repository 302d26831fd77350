/*
 * Measures ink so that gestures can be told from writing. Construction fills in missing guide
 * lines, because the rectangle helpers rely on the segment's baseline and midline shift. The
 * absolute features then start with length, density and straightness, which are kept once
 * computed, and go on to the shape and gesture scores; a shorter route computes only what erasing
 * needs. Separate helpers clip the ink to a rectangle and measure how much of its width or height
 * the clipped parts cover.
 */
#include "im/edit/editfeatures.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <utility>

#include "core/log.h"
#include "core/plane.h"
#include "core/portable.h"
#include "im/edit/editgeometry.h"

namespace kx {

namespace {

/// What the height of a character's ink says about the lines it stands on, by its shape.
struct CharacterShape {
    const char* characters;
    float midlineShift;  ///< per height of the ink
    float baseline;      ///< below the top of the ink, per height
};

constexpr float ascenderRatio = 5.5f * 0.125f;
constexpr float capitalRatio = 4.1f / 5;

/// Any character of a label decides, the first shape first.
constexpr CharacterShape characterShapes[] = {
    {"acemnorsuvwxz+=*:", 1, 1},
    {"bdfhikléèêà()", ascenderRatio, 1},
    {"tABCDEFGHIJKLMNOPQRSTUVWXYZ!()", capitalRatio, 1},
    {"gjpqypç;", ascenderRatio, ascenderRatio},
    {".,_", 2, 1},
};
constexpr CharacterShape otherCharacter = {"", 0.5f, 1};

// The order of the table matters for mixed labels: "the" matches the first shape through its 'e',
// although 't' and 'h' belong to later ones, so the full ink height is taken as the midline shift.
const CharacterShape& shapeOf(const nivu::String& label) {
    for (const CharacterShape& shape : characterShapes) {
        if (label.containsOneCharOf(shape.characters))
            return shape;
    }
    return otherCharacter;
}

/// How much flatter the ink is than a square of that side; 0 when it is not.
float flatness(float height, float side) {
    // A height of 2 against a side of 10 gives 0.8. Ink as high as the side or higher would go
    // negative and is held at 0.
    return side == 0 ? 0 : std::max(0.f, 1 - height / side);
}

nivu::List<nivu::Point> rectBorderCrossings(const nivu::Rect& rect, const nivu::Point& p,
                                            const nivu::Point& q) {
    nivu::List<nivu::Point> crossings;
    // Boxes that do not meet cannot cross, so the four side tests are skipped.
    if (std::max(p.x(), q.x()) < rect.getLeft() || std::min(p.x(), q.x()) > rect.getRight() ||
        std::max(p.y(), q.y()) < rect.getTop() || std::min(p.y(), q.y()) > rect.getBottom())
        return crossings;
    const nivu::Point corners[] = {rect.topLeft(), rect.topRight(), rect.bottomRight(),
                                   rect.bottomLeft(), rect.topLeft()};
    // The first corner is repeated at the end of the array so that the fourth side closes the
    // rectangle. Crossings come in the order top, right, bottom, left, not in the order met from
    // `p` to `q`.
    for (int i = 0; i < 4; ++i) {
        if (const auto crossing = nivu::segmentCrossing(p, q, corners[i], corners[i + 1]))
            crossings.append(*crossing);
    }
    return crossings;
}

// Expects a point already known to be inside: each coordinate is compared alone, so a distant
// point level with an edge would match too.
bool isOnBorder(const nivu::Rect& rect, const nivu::Point& inside) {
    return inside.x() == rect.getLeft() || inside.x() == rect.getRight() ||
           inside.y() == rect.getTop() || inside.y() == rect.getBottom();
}

/// Where a part begins whose first point inside is `point`.
nivu::Point entryPoint(const nivu::Rect& rect, const nivu::Point& outside,
                       const nivu::Point& point) {
    if (isOnBorder(rect, point))
        return point;
    const nivu::List<nivu::Point> crossings = rectBorderCrossings(rect, outside, point);
    if (crossings.isEmpty())
        return point;
    // A segment from outside to a point within the border should cross at one place. Equal
    // crossings, as at a corner, are accepted; differing ones are reported, and the first is used
    // all the same.
    if (crossings.first() != crossings.last())
        nivu::reportAssertion("src/im/editfeatures", 78);
    return crossings.first();
}

/// The parts of a path inside a rectangle. One that comes in from outside begins on the border and
/// goes on with the second point inside.
nivu::List<nivu::Path> partsInside(const nivu::Path& path, const nivu::Rect& rect) {
    nivu::List<nivu::Path> parts;
    nivu::Path part;  // empty while the path runs outside
    for (int i = 0; i < path.elementCount(); ++i) {
        const nivu::Point& point = path.elementAt(i);
        // The first point is its own predecessor, so nothing is taken to lead into it.
        const nivu::Point& previous = path.elementAt(std::max(i - 1, 0));
        if (!rect.contains(point)) {
            const bool leaves = !part.isEmpty();
            const nivu::List<nivu::Point> crossings = rectBorderCrossings(rect, previous, point);
            // A part that leaves needs just one crossing to end it. When both points are outside,
            // all crossings are kept, so a fast stroke through the rectangle still counts: from
            // (-5, 5) to (15, 5) across a box of 0 to 10 the part joins (10, 5) and (0, 5).
            for (const nivu::Point& crossing : leaves ? crossings.mid(0, 1) : crossings)
                part.lineTo(crossing);
            // The exchange leaves an empty path behind, which marks the ink as outside until it
            // enters again.
            if (!part.isEmpty())
                parts.append(std::exchange(part, nivu::Path()));
        } else if (!part.isEmpty()) {
            part.lineTo(point);
        } else {
            part.startAt(i == 0 ? point : entryPoint(rect, previous, point));
            // No later point will extend this part, so the last one is added here; otherwise a
            // part that enters on the last point would consist of its entry alone.
            if (i == path.elementCount() - 1)
                part.lineTo(point);
        }
    }
    if (!part.isEmpty())
        parts.append(part);
    return parts;
}

/// How much of an axis the parts cover together, in whole units; each covers at least one.
float coveredExtent(const nivu::List<nivu::Path>& parts, float (nivu::Rect::*start)() const,
                    float (nivu::Rect::*extent)() const) {
    nivu::List<IntegerRange> covered;
    for (const nivu::Path& part : parts) {
        const nivu::Rect box = part.boundingRect();
        const float from = (box.*start)();
        // An upright line has no width and a level one no height; the minimum of one unit keeps
        // them from vanishing.
        const float to = from + std::max((box.*extent)(), 1.f);
        // Uniting the ranges counts shared stretches once: parts from 2 to 6 and from 4 to 9 cover
        // 7 units, not 9.
        covered = IntegerRange(nivu::toInt(from), nivu::toInt(to)).unitedTo(covered);
    }
    std::int64_t units = 0;
    for (const IntegerRange& range : covered)
        units += std::int64_t{range.end()} - range.begin();
    return static_cast<float>(units);
}

/// The last point that the ink reaches within `length` when it starts at an end of the path.
int lastPointWithin(float length, const nivu::Path& path, int start, int step) {
    // Walks from point to point without interpolating, so the result is an existing index. With
    // points 10 apart and a length of 25, it stops two steps from the start.
    float walked = 0;
    int reached = start;
    for (int next = start + step; next >= 0 && next < path.elementCount(); next += step) {
        walked += (path.elementAt(next) - path.elementAt(reached)).norm();
        if (walked > length)
            break;
        reached = next;
    }
    return reached;
}

}  // namespace

EditFeatures::EditFeatures(const Segment& segment) : EditFeatures(segment, Segment(), false, -1) {}

EditFeatures::EditFeatures(const Segment& segment, const Segment& wordSegment, bool spaceBefore,
                           int lineIndex)
    : segment(segment), wordSegment(wordSegment), spaceBefore(spaceBefore), lineIndex(lineIndex) {
    fixSegmentGuideLines();
}

void EditFeatures::fixSegmentGuideLines() {
    const bool hasBaseline = segment.baseline() != Segment::baselineUndefined;
    const bool hasMidline = segment.midlineShift() != Segment::midlineShiftUndefined;
    const bool hasSkew = segment.baselineSkew() != Segment::baselineSkewUndefined;
    if (hasBaseline && hasMidline && hasSkew)
        return;
    const nivu::Rect box = inkBox(segment);
    // Without an ink box there is nothing to estimate from, and the missing guide lines stay
    // undefined.
    if (box.isNull())
        return;
    // The label is consulted only when neither height is known; with one of them given, the
    // neutral shape supplies the other. For a "g" with its top at 100 and a height of 40, the
    // baseline becomes 100 + 0.6875 * 40 = 127.5 and the midline shift 27.5.
    const CharacterShape& shape =
        hasBaseline || hasMidline ? otherCharacter : shapeOf(segment.selectedCandidate().label());
    if (!hasBaseline)
        segment.setBaseline(box.getTop() + shape.baseline * box.getHeight());
    if (!hasMidline)
        segment.setMidlineShift(shape.midlineShift * box.getHeight());
    if (!hasSkew)
        segment.setBaselineSkew(0);
}

void EditFeatures::computeAbsoluteFeatures(float midlineShift) {
    const nivu::List<nivu::Path> paths = segment.inkRange().extractPaths();
    const Candidate reading = segment.selectedCandidate();
    const nivu::Rect box = inkBox(segment);
    // Has to come before the pigtail score, which takes the length computed here.
    computeAbsoluteFeaturesSub(paths);
    directionChanges = computeNumberOfDirectionChanges(paths);
    resemblance = reading.resemblanceScore();
    computeEraseScores(paths, segment, midlineShift, scratchOutScore, strikeThroughScore);
    pigTailScore = computePigTailScore(length, paths);
    orientation = computeOrientation(paths);
    boxStraightness = flatness(box.getHeight(), box.getWidth());
    // Measured against two midline shifts: ink 10 high with a shift of 20 gives 1 - 10 / 40 =
    // 0.75. An unknown shift falls back to a side of 1, so ink one unit high or more scores 0.
    lineFlatness = flatness(box.getHeight(), midlineShift == -1 ? 1 : 2 * midlineShift);
    perpendicularScore = computePerpendicularScore(paths);
    angleScore = computeAngleScore(paths);
    arrowScore = computeArrowScore(paths, arrowDirection);
    lengthScore = computeLengthScore(paths, lengthDirection);

    const nivu::String label = reading.label();
    nivu::logFmt(nivu::Log::InputMethods,
                 "Absolute Feat '%s' at %3.2f : Length=%3.2f Density=%3.2f Straightness=%3.2f "
                 "BoxStr = %3.2f DirChanges=%d ScratchOut=%3.2f StrikeThrough=%3.2f "
                 "PigTail=%3.2f\n",
                 label.c_str(), resemblance, length, density, straightness, boxStraightness,
                 directionChanges, scratchOutScore, strikeThroughScore, pigTailScore);
    nivu::logFmt(nivu::Log::Inputs,
                 "Absolute Feat '%s' at %3.2f details : Skew=%3.2f Baseline=%3.2f "
                 "MidlineShift=%3.2f\n",
                 label.c_str(), resemblance, segment.baselineSkew(), segment.baseline(),
                 segment.midlineShift());
}

void EditFeatures::computeAbsoluteFeaturesSub(const nivu::List<nivu::Path>& paths) {
    // A length other than 0 marks these three measures as done, so a later call keeps them even if
    // it passes other paths.
    if (length != 0)
        return;
    length = ratio(computeLength(paths), 1);  // 0 for ink that ends nowhere
    density = computeDensity(length, paths);
    straightness = computeStraightness(length, segment);
}

void EditFeatures::computeEraseFeatures() {
    const nivu::List<nivu::Path> paths = segment.inkRange().extractPaths();
    computeAbsoluteFeaturesSub(paths);
    // Passes -1 for the line height, so these scores can differ from those of the full
    // computation, which uses the field's mean.
    computeEraseScores(paths, segment, -1, scratchOutScore, strikeThroughScore);
}

nivu::Rect EditFeatures::getMidCharRect() const {
    return adjustedToSegMidHeight(inkBox(segment), segment);
}

nivu::List<nivu::Path> EditFeatures::insideSubPathList(const nivu::Rect& rect) const {
    nivu::List<nivu::Path> parts;
    // Comparing the boxes first avoids extracting and clipping paths that cannot reach the
    // rectangle.
    if (!inkBox(segment).intersects(rect))
        return parts;
    for (const nivu::Path& path : segment.inkRange().extractPaths())
        parts.extend(partsInside(path, rect));
    return parts;
}

float EditFeatures::insideWidth(const nivu::Rect& rect) const {
    const float covered =
        coveredExtent(insideSubPathList(rect), &nivu::Rect::getX, &nivu::Rect::getWidth);
    // Whole units and the one-unit minimum can exceed a narrow rectangle: a dot counts 1 even
    // where the width is 0.5.
    return std::min(covered, rect.getWidth());
}

float EditFeatures::insideHeight(const nivu::Rect& rect) const {
    const float covered =
        coveredExtent(insideSubPathList(rect), &nivu::Rect::getY, &nivu::Rect::getHeight);
    return std::min(covered, rect.getHeight());
}

// Replaces the width but keeps the centre: a rectangle centred on 50 with a midline shift of 20
// runs from 40 to 60, whether it was wider or narrower before.
nivu::Rect EditFeatures::adjustedToSegMidWidth(const nivu::Rect& rect, const Segment& segment) {
    const float width = segment.midlineShift();
    return nivu::Rect(rect.center().x() - width / 2, rect.getY(), width, rect.getHeight());
}

// Ignores the rectangle's own vertical position; the result spans the band from the midline down
// to the baseline.
nivu::Rect EditFeatures::adjustedToSegMidHeight(const nivu::Rect& rect, const Segment& segment) {
    const float height = segment.midlineShift();
    return nivu::Rect(rect.getX(), segment.baseline() - height, rect.getWidth(), height);
}

// Unlike the adjusting version this never shrinks the rectangle, since each side moves outwards or
// stays.
nivu::Rect EditFeatures::extendedToSegMidWidth(const nivu::Rect& rect, const Segment& segment) {
    const nivu::Rect middle = adjustedToSegMidWidth(rect, segment);
    const float left = std::min(rect.getLeft(), middle.getLeft());
    const float right = std::max(rect.getRight(), middle.getRight());
    return nivu::Rect(left, rect.getY(), right - left, rect.getHeight());
}

nivu::Rect EditFeatures::extendedToSegMidHeight(const nivu::Rect& rect, const Segment& segment) {
    const float top = std::min(segment.baseline() - segment.midlineShift(), rect.getTop());
    const float bottom = std::max(rect.getBottom(), segment.baseline());
    return nivu::Rect(rect.getX(), top, rect.getWidth(), bottom - top);
}

// Walks from the nearer end to save steps, which also changes the rounding. With points at 0, 10,
// 20, 30 and 40, a length of 15 gives index 1, the point before it, while 25 walks back 15 from
// the end and gives index 3, the point after it.
int EditFeatures::indexAtLength(float length, float totalLength, const nivu::Path& path) {
    const int last = path.elementCount() - 1;
    if (length >= totalLength)
        return last;
    if (length <= totalLength / 2)
        return lastPointWithin(length, path, 0, 1);
    return lastPointWithin(totalLength - length, path, last, -1);
}

float EditFeatures::computeLength(const nivu::List<nivu::Path>& paths) {
    float length = 0;
    for (const nivu::Path& path : paths)
        length += path.length();
    return length;
}

float EditFeatures::computeDensity(float length, const nivu::List<nivu::Path>& paths) {
    float closing = 0;
    float hulls = 0;
    for (const nivu::Path& path : paths) {
        closing += path.closingLength();
        hulls += path.convexHull().length();
    }
    // Sums are divided rather than averaging per stroke, so long strokes weigh more. Ink that runs
    // over itself adds length without widening its hull and raises the result.
    return ratio(length + closing, hulls);
}

int EditFeatures::computeNumberOfDirectionChanges(const nivu::List<nivu::Path>& paths) {
    int changes = 0;
    // Direction and last position carry over from stroke to stroke, so a jump back between strokes
    // counts as well. Since rightwards is assumed at first, ink that begins leftwards has one
    // change at once; x values 0, 5, 3, 4 give two.
    bool rightwards = true;
    std::optional<float> previous;
    for (const nivu::Path& path : paths) {
        for (const nivu::Point& point : path.points()) {
            const float before = previous.value_or(point.x());
            if (rightwards ? point.x() < before : point.x() > before) {
                rightwards = !rightwards;
                ++changes;
            }
            previous = point.x();
        }
    }
    return changes;
}

int EditFeatures::computeOrientation(const nivu::List<nivu::Path>& paths) {
    if (paths.size() != 1 || paths.first().isEmpty())
        return NoOrientation;
    const nivu::Point way = paths.first().lastElement() - paths.first().elementAt(0);
    // Only the two ends matter, not the way between them. Equal shares count as vertical, so a way
    // of (5, 5) is TopToBottomStroke.
    if (std::abs(way.y()) < std::abs(way.x()))
        return way.x() > 0 ? LeftToRightStroke : RightToLeftStroke;
    return way.y() > 0 ? TopToBottomStroke : BottomToTopStroke;
}

float EditFeatures::computeStraightness(float length, const Segment& segment) {
    const nivu::Rect box = inkBox(segment);
    // Compares the box diagonal with the ink's length: a straight line comes to 1, while 100 units
    // of ink in a box of 30 by 40 give 50 / 100 = 0.5.
    return ratio(nivu::Point(box.getWidth(), box.getHeight()).norm(), length);
}

// Member pointers let the same index pick a gesture's rating on whichever word is at hand, so
// reordering entries would attach ratings to the wrong decisions. `additionalRating` is not among
// them.
const std::array<float EditFeatures::*, 13> EditFeatures::ratings = {
    &EditFeatures::strikeThroughRating, &EditFeatures::scratchOutRating,
    &EditFeatures::verticalCutRating,   &EditFeatures::joinLinkRating,
    &EditFeatures::selectionRating,     &EditFeatures::overwriteRating,
    &EditFeatures::pigTailRating,       &EditFeatures::underlineRating,
    &EditFeatures::junctionRating,      &EditFeatures::perpendicularRating,
    &EditFeatures::parallelRating,      &EditFeatures::lengthRating,
    &EditFeatures::angleRating};

}  // namespace kx
