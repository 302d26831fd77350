#include "im/edit/scribble.h"

#include <algorithm>
#include <cmath>

#include "core/plane.h"
#include "im/edit/editgeometry.h"
#include "im/edit/editoracle.h"
#include "sketch/items/planegeometry.h"

namespace kx {

namespace {

/// What is a scribble by its shape is an even zigzag, or dense.
struct Thresholds {
    Ramp zigzag;
    Ramp density;
    Ramp directionChanges;
};

constexpr Ramp always = {-1, 0};

constexpr Thresholds thresholds[] = {
    // Text: a joined word is a zigzag of a kind, and hardly ever denser than 2.
    {{0.75f, 0.08f}, {2.5f, 1}, always},
    // Boxes: a letter that fills its box is more of a zigzag than most in a line. A scribble in a
    // box is short, and so less dense; it turns more often than any letter.
    {{0.85f, 0.05f}, {1.5f, 1}, {7, 0.5f}},
    // Calculation: symbols are like letters; see also `isScribbledSymbol`.
    {{0.75f, 0.08f}, {2.5f, 1}, always},
    // Sketch: polygons are zigzags too, and turn less often.
    {{0.78f, 0.05f}, {2.5f, 1}, {5, 0.5f}},
};

// In free text
constexpr float widestLetter = 2;   ///< in midline shifts
constexpr float largestDot = 0.5f;  ///< in midline shifts
constexpr float leastZigzag = 0.7f;
constexpr float densestOfLetters = 1.45f;
constexpr float densestOfUprightLetters = 1.95f;  ///< a narrow "m"
constexpr float densestOfAll = 2.5f;              ///< of letters that are written over once more
constexpr float leastUnevenM = 0.42f;
constexpr float leastStrike = 0.9f;
constexpr int leastPauseBeforeSignMs = 350;  ///< nobody writes one as quickly as another line

/// How often a stroke goes through the middle of its box, from one side to the other.
struct Passes {
    int count = 0;
    /// From 0, when they stand at even distances, to 1, when every second one goes back over the
    /// one before, as along the stems of an "m".
    float unevenness = 0;
};

using Coordinate = float (nivu::Point::*)() const;

Passes passesOf(const nivu::Path& stroke, Coordinate along, Coordinate across, float middle,
                float extent) {
    constexpr float undecided = 0.15f;  // on either side of the middle, as a share of the box
    Passes passes;
    float distances[] = {0, 0};  // taken in turns
    float lastPass = 0;
    const nivu::Point* last = nullptr;  // clearly on one side
    for (const nivu::Point& point : stroke.points()) {
        const float part = (point.*along)() - middle;
        if (std::abs(part) <= undecided * extent)
            continue;
        if (last && (part < 0) != ((last->*along)() < middle)) {
            const float pass = ((last->*across)() + (point.*across)()) / 2;
            if (passes.count > 0)
                distances[passes.count % 2] += std::abs(pass - lastPass);
            lastPass = pass;
            ++passes.count;
        }
        last = &point;
    }
    // Of an even number of passes there is one distance more of the one kind than of the other.
    const int steps = passes.count - 1;
    const float back = ratio(distances[0], static_cast<float>(steps / 2));
    const float ahead = ratio(distances[1], static_cast<float>(steps - steps / 2));
    passes.unevenness = ratio(std::abs(ahead - back), ahead + back);
    return passes;
}

/// Around the old letters that a stroke lies on, and does not only touch; null without any.
nivu::Rect lettersUnder(const nivu::Rect& stroke, const Letters& letters) {
    nivu::Rect under;
    for (const EditFeatures* letter : letters.list) {
        const nivu::Rect box = realInkBox(letter->segment);
        const float shared =
            std::min(box.getRight(), stroke.getRight()) - std::max(box.getLeft(), stroke.getLeft());
        if (box.intersects(stroke) && shared >= std::min(box.getWidth(), stroke.getWidth()) / 2)
            under = under.united(box);
    }
    return under;
}

/// Whether a stroke keeps to the old letters under it. A new letter is as wide as it will.
bool keepsTo(const Letters& letters, const nivu::Rect& stroke) {
    constexpr float narrowest = 0.9f, margin = 0.4f;  // in midline shifts
    const float width = lettersUnder(stroke, letters).getWidth();
    return stroke.getWidth() <=
           std::max(width, narrowest * letters.midlineShift) + margin * letters.midlineShift;
}

/// Whether a stroke with this box lies across the middle of the letter, and not only on its edge.
bool isCrossed(const EditFeatures& letter, const nivu::Rect& stroke) {
    constexpr float middlePart = 0.35f;  // of its height, up and down from its centre
    const nivu::Rect ink = realInkBox(letter.segment);
    const nivu::Point centre = ink.center();
    const float reach = middlePart * ink.getHeight();
    return stroke.getLeft() <= centre.x() && centre.x() <= stroke.getRight() &&
           stroke.getTop() - reach < centre.y() && centre.y() < stroke.getBottom() + reach;
}

nivu::List<nivu::Path> inkOf(const Letters& letters) {
    nivu::List<nivu::Path> ink;
    for (const EditFeatures* letter : letters.list)
        ink.extend(letter->segment.inkRange().extractPaths());
    return ink;
}

bool isNear(const nivu::Path& stroke, const nivu::Point& point, float reach) {
    for (int i = 1; i < stroke.elementCount(); ++i) {
        const nivu::Point nearest =
            nivu::nearestPointOfSegment(point, stroke.elementAt(i - 1), stroke.elementAt(i));
        if (nivu::pointDistance(point, nearest) < reach)
            return true;
    }
    return false;
}

/// Whether a stroke keeps to the ink of a letter, as the pen does that makes it bolder.
bool goesOverInk(const nivu::Path& stroke, const Letters& letters) {
    constexpr float reach = 0.15f;  // in midline shifts
    constexpr size_t sampleCount = 60;
    constexpr float leastOnInk = 0.9f;  // of the samples
    const nivu::Rect box = stroke.boundingRect();
    const auto isUnder = [&box](const EditFeatures* letter) { return isCrossed(*letter, box); };
    if (std::ranges::count_if(letters.list, isUnder) > 1)
        return false;
    const nivu::List<nivu::Path> ink = inkOf(letters);
    int onInk = 0;
    for (size_t i = 0; i < sampleCount; ++i) {
        const nivu::Point& point = stroke.points()[i * stroke.points().size() / sampleCount];
        onInk += std::ranges::any_of(ink, [&](const nivu::Path& path) {
            return isNear(path, point, reach * letters.midlineShift);
        });
    }
    return static_cast<float>(onInk) >= leastOnInk * sampleCount;
}

Passes uprightPassesOf(const EditFeatures& stroke) {
    const nivu::Rect box = inkBox(stroke.segment);
    return passesOf(firstPath(stroke.segment), &nivu::Point::y, &nivu::Point::x, box.center().y(),
                    box.getHeight());
}

Passes levelPassesOf(const EditFeatures& stroke) {
    const nivu::Rect box = inkBox(stroke.segment);
    return passesOf(firstPath(stroke.segment), &nivu::Point::x, &nivu::Point::y, box.center().x(),
                    box.getWidth());
}

/// Whether a stroke keeps inside the ink and hardly ever crosses it, as the pen does that fills an
/// outline.
bool fillsOutline(const EditFeatures& stroke, const Letters& letters) {
    const nivu::Rect box = inkBox(stroke.segment);
    if (!lettersUnder(box, letters).contains(box))
        return false;
    const nivu::Path path = firstPath(stroke.segment);
    int crossings = 0;
    for (const nivu::Path& ink : inkOf(letters))
        crossings += ink.intersections(path).size();
    return 2 * crossings < std::max(uprightPassesOf(stroke).count, levelPassesOf(stroke).count);
}

/// Whether a stroke reaches above the feet of the letters. A flourish under a name crosses tails.
bool reachesAboveFeet(const nivu::Rect& stroke, const Letters& letters) {
    constexpr float feet = 0.35f;  // in midline shifts
    return std::ranges::any_of(letters.list, [&](const EditFeatures* letter) {
        return isCrossed(*letter, stroke) &&
               stroke.getTop() < letter->segment.baseline() - feet * letters.midlineShift;
    });
}

/// Or as many as a "3" has, but straighter ones.
bool hasMorePassesThanALetter(const EditFeatures& stroke) {
    constexpr int passesOfJoinedM = 7;     // with the strokes that lead in and out
    constexpr int passesOf3 = 4;           // to and fro
    constexpr float straightest3 = 0.73f;  // of its scratch-out score
    const int levelPasses = levelPassesOf(stroke).count;
    return uprightPassesOf(stroke).count > passesOfJoinedM || levelPasses > passesOf3 ||
           (levelPasses == passesOf3 && stroke.scratchOutScore > straightest3);
}

/// Whether a stroke that is no wider than a letter goes through its middle more often than any, or
/// as often as an "m" but more evenly: on no more room than the letters that it scratches out, or
/// very straight.
bool isScribbledLetter(const EditFeatures& stroke, const Letters& letters) {
    constexpr int passesOfM = 5;
    constexpr float leastUneven = 0.25f;  // of joined letters; alone they are more so
    constexpr float straightestM = 0.78f, straightestJoinedM = 0.9f;  // of their scratch-out scores
    const nivu::Rect box = inkBox(stroke.segment);
    if (box.getWidth() > widestLetter * letters.midlineShift)
        return false;
    if (hasMorePassesThanALetter(stroke))
        return true;
    const Passes upright = uprightPassesOf(stroke);
    if (upright.count < passesOfM || upright.unevenness >= leastUneven)
        return false;
    return (stroke.scratchOutScore > straightestM && keepsTo(letters, box)) ||
           (stroke.scratchOutScore > straightestJoinedM && upright.count > passesOfM);
}

/// Whether a zigzag may be one of the letters "m", "w", "M" and "W", as wide as some write them.
/// One that goes up and down twice on the room of the old letters scratches them out.
bool isWideLetter(const EditFeatures& stroke, const Letters& letters) {
    constexpr int passesOfW = 4;
    constexpr float widestW = 3;  // in midline shifts
    const nivu::Rect box = inkBox(stroke.segment);
    const float width = box.getWidth();
    if (std::abs(stroke.mainOrientation) <= nivu::geom::quarterPI || width <= letters.midlineShift)
        return false;
    const Passes passes = uprightPassesOf(stroke);
    return passes.unevenness >= leastUnevenM ||
           (passes.count <= passesOfW && width < widestW * letters.midlineShift &&
            !keepsTo(letters, box));
}

std::int64_t pauseBetween(const InkItem& before, const InkItem& stroke) {
    return stroke.timeStamp() - before.timeStamp() - stroke.duration();
}

/// A scratch of four to six passes scores as a line too.
bool isLine(const EditFeatures& stroke) {
    return stroke.strikeThroughScore > leastStrike && stroke.scratchOutScore < leastZigzag;
}

/// What is written next in the place of an ideograph, or of a sign of a calculation, may as well
/// begin with a level stroke.
bool isStruckForSure(const EditFeatures& letter, WritingKind kind) {
    return isDigit(&letter) || (kind != WritingKind::Calculation &&
                                !labelOf(&letter).firstChar().isCJKFullSizeCharacter());
}

/// Whether two lines cross each other on several letters. Over a single one they are an "x".
bool isCross(const EditFeatures& line, const InkItem& next, const Letters& letters) {
    constexpr float widestX = 1.2f;      // in midline shifts
    constexpr float leastShared = 0.7f;  // of the common box, each way
    const nivu::Rect box = inkBox(line.segment), other = next.boundingRect();
    const nivu::Rect both = box.united(other);
    const auto falls = [](const nivu::Path& stroke) {
        const nivu::Point way = stroke.lastElement() - stroke.elementAt(0);
        return way.x() * way.y() > 0;
    };
    return both.getWidth() > widestX * letters.midlineShift &&
           std::min(box.getWidth(), other.getWidth()) > leastShared * both.getWidth() &&
           std::min(box.getHeight(), other.getHeight()) > leastShared * both.getHeight() &&
           isLine(measuredAlone(next)) && falls(firstPath(line.segment)) != falls(next.path()) &&
           std::ranges::count_if(letters.list, [&both](const EditFeatures* letter) {
               return isCrossed(*letter, both);
           }) > 1;
}

/// Whether a scratch goes over a line at once.
bool isScratchAfter(const EditFeatures& line, const InkItem& next, const Letters& letters) {
    const EditFeatures stroke = measuredAlone(next);
    return inkBox(line.segment).intersects(next.boundingRect()) && isScribble(stroke, letters) &&
           !mayBeNewWord(stroke, line.segment.items().last());
}

/// Whether a stroke stands upright on a bar or at its end, as the stem of a "t" or an "H" does.
bool isStemOn(const nivu::Rect& bar, const nivu::Rect& stroke, float midlineShift) {
    // In midline shifts
    constexpr float lowest = 1.2f, widest = 0.75f, leastAbove = 0.25f, gap = 0.15f;
    return stroke.getHeight() > lowest * midlineShift &&
           stroke.getWidth() < widest * midlineShift &&
           stroke.getTop() < bar.getTop() - leastAbove * midlineShift &&
           stroke.getBottom() > bar.getBottom() &&
           stroke.getRight() > bar.getLeft() - gap * midlineShift &&
           stroke.getLeft() < bar.getRight() + gap * midlineShift;
}

/// Whether ink goes to and fro as no symbol does, however small it is: one over an exponent is
/// small beside the other symbols.
bool isScribbledSymbol(const Segment& ink) {
    constexpr float leastZigzagOverSymbol = 0.6f;
    constexpr float densestOfSymbols = 1.45f;
    EditFeatures features(ink);
    features.computeEraseFeatures();
    return features.scratchOutScore > leastZigzagOverSymbol && features.density > densestOfSymbols;
}

/// A scribble goes straight to and fro, or is dense. So is a coil, but that gets ahead. A graph
/// does even more, and goes back only where the pen trembles.
float scribbleOnSketchRating(const EditFeatures& wet, const Thresholds& least) {
    constexpr float coilAdvance = 0.125f, graphAdvance = 0.2f;  // share of the length drawn
    const nivu::Path stroke = firstPath(wet.segment);
    const float advance = ratio(stroke.closingLength(), stroke.length());
    const int directionChanges =
        advance > graphAdvance
            ? EditFeatures::computeNumberOfDirectionChanges({fastPolyline(stroke)})
            : wet.directionChanges;
    return std::max(least.zigzag(wet.scratchOutScore),
                    advance > coilAdvance ? 0 : least.density(wet.density)) *
           least.directionChanges(static_cast<float>(directionChanges));
}

}  // namespace

float scribbleRating(const EditFeatures& wet) {
    const Thresholds& least = thresholds[static_cast<size_t>(wet.kind)];
    if (wet.kind == WritingKind::Sketch)
        return scribbleOnSketchRating(wet, least);
    if (wet.kind == WritingKind::Calculation && isScribbledSymbol(wet.segment))
        return 1;
    return std::max(least.zigzag(wet.scratchOutScore),
                    least.density(wet.density) *
                        least.directionChanges(static_cast<float>(wet.directionChanges)));
}

float missedScribbleRating(EditFeatures wet) {
    wet.computeEraseScores(wet.segment.inkRange().extractPaths(), wet.segment, -1,
                           wet.scratchOutScore, wet.strikeThroughScore);
    return scribbleRating(wet);
}

EditFeatures measuredAlone(const InkItem& stroke, WritingKind kind) {
    EditFeatures features(segmentOf({stroke}));
    features.kind = kind;
    features.computeEraseFeatures();
    return features;
}

bool isScribble(const EditFeatures& stroke, const Letters& letters) {
    const nivu::Rect box = inkBox(stroke.segment);
    const bool isUpright = std::abs(stroke.mainOrientation) > nivu::geom::quarterPI;
    const bool isNoLetter =
        box.getWidth() > widestLetter * letters.midlineShift ||
        stroke.density > (isUpright ? densestOfUprightLetters : densestOfLetters);
    if (std::max(box.getWidth(), box.getHeight()) < largestDot * letters.midlineShift)
        return false;
    return stroke.density > densestOfAll || isScribbledLetter(stroke, letters) ||
           (isNoLetter && stroke.scratchOutScore > leastZigzag && !isWideLetter(stroke, letters));
}

bool goesOnErasing(const EditFeatures& stroke, const Letters& letters) {
    return isScribble(stroke, letters) ||
           (stroke.strikeThroughScore > leastStrike &&
            inkBox(stroke.segment).getWidth() > widestLetter * letters.midlineShift);
}

bool mayBeNewWord(const EditFeatures& stroke, const InkItem& erasing) {
    constexpr int longestPauseMs = 450;  // of those who go on with their scratch
    return pauseBetween(erasing, stroke.segment.items().first()) > longestPauseMs &&
           std::abs(stroke.mainOrientation) > nivu::geom::quarterPI;
}

bool isScratchOut(const nivu::List<InkItem>& strokes, const Letters& letters) {
    const auto scratch = std::find_if(strokes.begin(), strokes.end(), [](const InkItem& stroke) {
        return !isLine(measuredAlone(stroke));
    });
    return scratch != strokes.end() && isScribble(measuredAlone(*scratch), letters) &&
           std::all_of(scratch + 1, strokes.end(), [=](const InkItem& stroke) {
               return goesOnErasing(measuredAlone(stroke), letters);
           });
}

bool isScratchOutOfNewWord(const nivu::List<InkItem>& strokes, const Letters& letters) {
    const nivu::Rect box = inkBox(segmentOf(strokes));
    if (lettersUnder(box, letters).isNull() || !reachesAboveFeet(box, letters))
        return false;
    const EditFeatures first = measuredAlone(strokes.first());
    return first.scratchOutScore > leastZigzag &&
           (box.getWidth() > letters.midlineShift || hasMorePassesThanALetter(first)) &&
           isScratchOut(strokes, letters) && !goesOverInk(firstPath(first.segment), letters) &&
           !fillsOutline(first, letters);
}

bool isStrike(const EditFeatures& stroke, const InkItem& next, const Letters& letters) {
    // In midline shifts
    constexpr float longestBar = 1.1f, longestBarOnStem = 1.8f;
    constexpr float lowestBarOnStem = 0.7f;  // above the baseline
    const nivu::Rect box = inkBox(stroke.segment);
    const auto isStruck = [&box](const EditFeatures* letter) { return isCrossed(*letter, box); };
    if (!isLine(stroke) || std::ranges::none_of(letters.list, isStruck))
        return false;
    if (stroke.kind == WritingKind::Text &&
        (isCross(stroke, next, letters) || isScratchAfter(stroke, next, letters)))
        return true;
    const bool hasStem = box.getWidth() < longestBarOnStem * letters.midlineShift &&
                         isStemOn(box, next.boundingRect(), letters.midlineShift);
    return box.getWidth() > 4 * box.getHeight() &&
           std::ranges::any_of(letters.list, [&](const EditFeatures* letter) {
               const bool isBar = hasStem && letter->segment.baseline() - box.center().y() >=
                                                 lowestBarOnStem * letters.midlineShift;
               return isStruck(letter) && isStruckForSure(*letter, stroke.kind) &&
                      box.getWidth() > longestBar * letter->segment.midlineShift() &&
                      (isDigit(letter) || !isBar);
           });
}

void judgeScratchOut(EditFeatures& wet, const Letters& letters) {
    const nivu::List<InkItem> strokes = wet.segment.items();
    const bool isOne = strokes.size() == 1;
    if (isOne ? isScribbledLetter(measuredAlone(strokes.first()), letters)
              : isScratchOut(strokes, letters))
        wet.scratchOutScore = 1;
    else if (isOne && !isScribble(wet, letters))
        wet.scratchOutScore = 0;
}

std::optional<Erasure> Erasure::by(const InkItem& stroke, const Letters& letters,
                                   WritingKind kind) {
    if (kind == WritingKind::Sketch)
        return {};
    Erasure erasure;
    erasure.isStrike = isLine(measuredAlone(stroke, kind));
    for (const EditFeatures* letter : letters.list)
        if (isCrossed(*letter, stroke.boundingRect()) && isStruckForSure(*letter, kind))
            erasure.letters.push_back(*letter);
    if (erasure.letters.empty())
        return {};
    erasure.midlineShift = letters.midlineShift;
    erasure.kind = kind;
    erasure.last = stroke;
    return erasure;
}

bool Erasure::goesOnWith(const InkItem& stroke, const std::vector<EditFeatures>& lettersLeft) {
    // Digits are narrow, and signs follow them.
    const bool isCalculation = kind == WritingKind::Calculation;
    const int longestPauseMs = isCalculation ? 1000 : 1200;
    // In midline shifts; the bar of a "T" lies higher.
    const float farthest = isCalculation ? 0.5f : 0.6f;
    // Of the longer one's width; a dash is shorter.
    constexpr float leastShared = 0.8f, leastSharedAtOnce = 0.7f;
    const std::int64_t pause = pauseBetween(last, stroke);
    if (pause < 0 || pause > longestPauseMs)
        return false;
    const bool isAtOnce = pause < leastPauseBeforeSignMs;
    const nivu::Rect before = last.boundingRect(), box = stroke.boundingRect();
    const float shared =
        std::min(before.getRight(), box.getRight()) - std::max(before.getLeft(), box.getLeft());
    const auto isHere = [&box](const EditFeatures& letter) { return isCrossed(letter, box); };
    if (shared < (isAtOnce && !isCalculation ? leastSharedAtOnce : leastShared) *
                     std::max(before.getWidth(), box.getWidth()) ||
        std::abs(before.center().y() - box.center().y()) > farthest * midlineShift ||
        std::ranges::any_of(lettersLeft, isHere) ||
        !isErasing(measuredAlone(stroke, kind), isAtOnce))
        return false;
    last = stroke;
    return true;
}

/// Where a letter or two were, a sign may come next.
bool Erasure::isErasing(const EditFeatures& stroke, bool isAtOnce) {
    constexpr float widestSign = 2;  // in midline shifts
    const bool isWide = last.boundingRect().getWidth() > widestSign * midlineShift;
    if (kind == WritingKind::Calculation)
        return scribbleRating(stroke) >= gestureFloor ||
               (isLine(stroke) && (isWide || isStrike || isAtOnce));
    nivu::List<EditFeatures*> erased;
    for (EditFeatures& letter : letters)
        erased.append(&letter);
    return (isScribble(stroke, {erased, midlineShift}) && !mayBeNewWord(stroke, last)) ||
           (isLine(stroke) && (isWide || isAtOnce));
}

}  // namespace kx
