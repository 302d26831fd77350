#include "im/edit/scribble.h"

#include <algorithm>
#include <cmath>

#include "core/plane.h"
#include "im/edit/editgeometry.h"
#include "im/edit/editoracle.h"
#include "sketch/items/planegeometry.h"

namespace kx {

namespace {

/// From 0 below to 1 above, as `EditOracle::rate` has it.
struct Ramp {
    float centre, halfWidth;

    float operator()(float value) const { return EditOracle::rate(value, centre, halfWidth); }
};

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
constexpr float densestOfUprightLetters = 1.8f;  ///< "m"
constexpr float densestOfAll = 2.5f;             ///< of letters that are written over once more
constexpr float leastStrike = 0.9f;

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

float scribbleRating(const EditFeatures& wet, WritingKind kind) {
    const Thresholds& least = thresholds[static_cast<size_t>(kind)];
    if (kind == WritingKind::Sketch)
        return scribbleOnSketchRating(wet, least);
    if (kind == WritingKind::Calculation && isScribbledSymbol(wet.segment))
        return 1;
    return std::max(least.zigzag(wet.scratchOutScore),
                    least.density(wet.density) *
                        least.directionChanges(static_cast<float>(wet.directionChanges)));
}

float missedScribbleRating(EditFeatures wet) {
    wet.computeEraseScores(wet.segment.inkRange().extractPaths(), wet.segment, -1,
                           wet.scratchOutScore, wet.strikeThroughScore);
    return scribbleRating(wet, WritingKind::Sketch);
}

EditFeatures measuredAlone(const InkItem& stroke) {
    EditFeatures features(segmentOf({stroke}));
    features.computeEraseFeatures();
    return features;
}

bool isScribble(const EditFeatures& stroke, float midlineShift) {
    const nivu::Rect box = inkBox(stroke.segment);
    const bool isUpright = std::abs(stroke.mainOrientation) > nivu::geom::quarterPI;
    const bool isNoLetter =
        box.getWidth() > widestLetter * midlineShift ||
        stroke.density > (isUpright ? densestOfUprightLetters : densestOfLetters);
    const bool isDot = std::max(box.getWidth(), box.getHeight()) < largestDot * midlineShift;
    return !isDot &&
           ((isNoLetter && stroke.scratchOutScore > leastZigzag) || stroke.density > densestOfAll);
}

bool goesOnErasing(const EditFeatures& stroke, float midlineShift) {
    return isScribble(stroke, midlineShift) ||
           (stroke.strikeThroughScore > leastStrike &&
            inkBox(stroke.segment).getWidth() > widestLetter * midlineShift);
}

bool isScratchOut(const nivu::List<InkItem>& strokes, float midlineShift) {
    return !strokes.isEmpty() && isScribble(measuredAlone(strokes.first()), midlineShift) &&
           std::all_of(strokes.begin() + 1, strokes.end(), [=](const InkItem& stroke) {
               return goesOnErasing(measuredAlone(stroke), midlineShift);
           });
}

bool isScratchOutOfNewWord(const nivu::List<InkItem>& strokes, float midlineShift) {
    return inkBox(segmentOf(strokes)).getWidth() > midlineShift &&
           measuredAlone(strokes.first()).scratchOutScore > leastZigzag &&
           isScratchOut(strokes, midlineShift);
}

void judgeScratchOut(EditFeatures& wet, float midlineShift) {
    const nivu::List<InkItem> strokes = wet.segment.items();
    if (strokes.size() > 1 && isScratchOut(strokes, midlineShift))
        wet.scratchOutScore = 1;
    else if (strokes.size() == 1 && !isScribble(wet, midlineShift))
        wet.scratchOutScore = 0;
}

}  // namespace kx
