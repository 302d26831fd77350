#pragma once

#include <array>

#include "ink/field/inklayout.h"
#include "ink/tree/segment.h"

namespace kx {

/// What there is to tell gestures from differs from one to the other.
enum class WritingKind { Text, Boxes, Calculation, Sketch };

/// Measures of one piece of ink: of the wet ink itself, or of a recognised word or character and
/// how the wet ink lies against it. Lengths are in ink units, angles in radians; shares and scores
/// run from 0 to 1, and a share of nothing is 0.
class EditFeatures {
public:
    /// Stroke orientation codes.
    enum Orientation {
        NoOrientation = 0,
        LeftToRightStroke,
        RightToLeftStroke,
        TopToBottomStroke,
        BottomToTopStroke
    };

    explicit EditFeatures(const Segment& segment);
    EditFeatures(const Segment& segment, const Segment& wordSegment, bool spaceBefore,
                 int lineIndex);

    void fixSegmentGuideLines();
    /// `midlineShift` is the mean of the field, -1 when no line height is known, here and below.
    void computeAbsoluteFeatures(float midlineShift);
    void computeAbsoluteFeaturesSub(const nivu::List<nivu::Path>& paths);
    /// The few of them that tell whether the ink erases, whatever stands beside it.
    void computeEraseFeatures();
    nivu::Rect getMidCharRect() const;
    nivu::List<nivu::Path> insideSubPathList(const nivu::Rect& rect) const;
    float insideWidth(const nivu::Rect& rect) const;
    float insideHeight(const nivu::Rect& rect) const;

    static nivu::Rect adjustedToSegMidWidth(const nivu::Rect& rect, const Segment& segment);
    static nivu::Rect adjustedToSegMidHeight(const nivu::Rect& rect, const Segment& segment);
    static nivu::Rect extendedToSegMidWidth(const nivu::Rect& rect, const Segment& segment);
    static nivu::Rect extendedToSegMidHeight(const nivu::Rect& rect, const Segment& segment);
    static int indexAtLength(float length, float totalLength, const nivu::Path& path);
    static float computeLength(const nivu::List<nivu::Path>& paths);
    static float computeDensity(float length, const nivu::List<nivu::Path>& paths);
    static int computeNumberOfDirectionChanges(const nivu::List<nivu::Path>& paths);
    static int computeOrientation(const nivu::List<nivu::Path>& paths);
    static float computeStraightness(float length, const Segment& segment);

    // Wet ink against a dry word, the wet one first. The margin takes no part.
    static bool wetInkIsAfterDryInk(const Segment& wet, const Segment& dry,
                                    InkLayout::Direction direction, float margin);
    static bool wetInkIsOnADifferentLineFromDryInk(const Segment& wet, const Segment& dry,
                                                   bool wide);
    static bool wetInkIsOnAStrictDifferentLineFromDryInk(const Segment& wet, const Segment& dry);
    static bool inksAreCloseInTime(const Segment& wet, const Segment& dry, int milliseconds);
    static bool wetInkOverlapsDryInk(const Segment& wet, const Segment& dry, bool wide, bool shape);

    /// On a dry word's features.
    void computeRelativeFeatures(const EditFeatures& wet, bool withIntersections);
    void computeIntersections(const EditFeatures& wet);
    /// On the wet ink's features; stores what it finds on one of the two words, either may be null.
    void computeInBetweenFeatures(EditFeatures* before, EditFeatures* after, float midlineShift,
                                  bool narrowTop, bool deepBottom) const;

    // Gesture scores of the wet ink.
    void computeEraseScores(const nivu::List<nivu::Path>& paths, const Segment& wet,
                            float midlineShift, float& scratchOut, float& strikeThrough);
    static float computePigTailScore(float length, const nivu::List<nivu::Path>& paths);
    static float computeArrowScore(const nivu::List<nivu::Path>& paths, float& direction);
    static float computeAngleScore(const nivu::List<nivu::Path>& paths);
    static float computePerpendicularScore(const nivu::List<nivu::Path>& paths);
    static float computeLengthScore(const nivu::List<nivu::Path>& paths, float& direction);
    bool isGestureLeft() const;
    bool isGestureRight() const;

    Segment segment;      ///< the ink described
    Segment wordSegment;  ///< the word that holds it
    bool spaceBefore = false;
    int lineIndex = -1;
    WritingKind kind = WritingKind::Text;

    float length = 0;
    float density = 0;
    float straightness = 0;
    float boxStraightness = 0;
    float lineFlatness = 0;
    int directionChanges = 0;
    float resemblance = 0;
    float scratchOutScore = 0;
    float strikeThroughScore = 0;
    float mainOrientation = 0;
    int orientation = NoOrientation;

    // How much of this word's width the wet ink runs over within a zone of the word. Between the
    // midline and the baseline is its middle band.
    float HSR = 0;   ///< from its top, or the midline, down to the baseline: where it is struck out
    float BHSR = 0;  ///< its own height: where a character in a box is struck out
    float EXHSR = 0;  ///< its middle band, and a midline shift above and below: what is in reach
    float UHSR = 0;   ///< from the baseline to two midline shifts below it: where it is underlined
    float RHSR = 0;   ///< as `HSR`, but a share of the wet ink's width; typeset characters only
    // How much of the word's own box the wet ink covers:
    float VSR = 0;  ///< of its height
    float MSR = 0;  ///< of its width or its height, whichever is more
    float CV = 0;   ///< of its area, with the wet ink's box
    float MCV = 0;  ///< `CV`, or a like share of the wet ink's box: one may replace the other
    float pigTailScore = 0;
    // The wet ink against the gap beside this word.
    float upcutR = 0, undcutR = 0, undjoinR = 0, undCV = 0;
    bool space = false;
    bool differentBaseline = false;
    bool touchesMidBand = false;
    int NI = 0;             ///< crossings with the wet ink
    nivu::Rect insideRect;  ///< of this word's ink inside the wet ink's box

    float perpendicularScore = 0;
    float angleScore = 0;
    float arrowScore = 0;
    float arrowDirection = 0;
    float lengthScore = 0;
    float lengthDirection = 0;

    // What the oracles make of it, one for each gesture.
    float strikeThroughRating = 0;
    float scratchOutRating = 0;
    float verticalCutRating = 0;
    float joinLinkRating = 0;
    float selectionRating = 0;
    float overwriteRating = 0;
    float pigTailRating = 0;
    float underlineRating = 0;
    float junctionRating = 0;
    float perpendicularRating = 0;
    float parallelRating = 0;
    float lengthRating = 0;
    float angleRating = 0;
    float additionalRating = 0;

    /// The first thirteen ratings in the order above, which is that of the decisions.
    static const std::array<float EditFeatures::*, 13> ratings;
};

/// The rating from which on a gesture counts.
inline constexpr float gestureFloor = 0.2f;

/// Empty for none.
inline nivu::String labelOf(const EditFeatures* word) {
    return word ? word->segment.selectedCandidate().label() : nivu::String();
}

inline bool isDigit(const EditFeatures* word) {
    return labelOf(word).containsOneCharOf("0123456789");
}

}  // namespace kx
