#pragma once

#include <memory>
#include <vector>

#include "im/edit/editfeatures.h"
#include "im/inputmethod.h"

namespace kx {

/// All that an oracle knows while it decides what one piece of new ("wet") ink means for the
/// recognised ("dry") words.
class EditContext {
public:
    EditContext(const InkField& field, InkLayout::Direction direction);
    EditContext(const EditContext&) = delete;
    EditContext& operator=(const EditContext&) = delete;

    /// Ignores an undefined shift.
    void addMidlineShift(float shift);
    /// -1 when no line height is known.
    float getMeanMidlineShift() const;
    /// The start of the wet ink, which must be there, minus that many ms: ink before it is old for
    /// this decision.
    nivu::TimeStamp getEditionTimeout(int milliseconds) const;
    /// The dry words that the wet ink may act on.
    nivu::List<EditFeatures*> getImpactedFeaturesList() const;

    InkLayout::Direction direction;
    InkField field;         ///< under decision, without flow markers
    InkField tagsField;     ///< reported with the tags
    InkField gestureField;  ///< goes out with the decision
    InkRange gestureRange;
    nivu::List<InkItem> editionItems;  ///< the strokes that are the gesture
    InkLocation gestureLocation;
    int delay = 0;  ///< ms until the decision is taken again
    nivu::String gestureText;
    int decision = 14;  ///< an `EditOracle::Decision`
    InputMethod::GestureType gestureType = InputMethod::GestureType::NotAGesture;
    int tagsDelay = 0;
    bool pendingLinesFlag = false;

    std::unique_ptr<EditFeatures> wetFeatures;
    std::vector<EditFeatures> dryWords;  ///< in field order

    // Views into the dry words; null when there is none.
    EditFeatures* previousWord = nullptr;
    EditFeatures* nextWord = nullptr;
    EditFeatures* closestWord = nullptr;
    nivu::List<EditFeatures*> overlappedWords;
    nivu::List<EditFeatures*> otherWords;

    bool mayStartNewLine = false;
    bool appendType = false;
    bool scratchesOut = false;                     ///< as no letter would
    nivu::Flags<InputMethod::Gesture> gestureSet;  ///< what may be recognised here
    nivu::List<float> pendingStrokeLines;  ///< one per pending stroke; equal values are one line
    nivu::List<InkRange> lineRanges;
    float midlineShiftSum = 0;
    int midlineShiftCount = 0;

    // What the first look at the wet ink found.
    bool spaceGesture = false;
    bool backspaceGesture = false;
    bool returnGesture = false;
    bool forwardStroke = false;
    bool backwardStroke = false;
    bool singleTap = false;
    bool longStroke = false;
};

}  // namespace kx
