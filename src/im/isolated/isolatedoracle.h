#pragma once

#include "im/text/textoracle.h"

namespace kx {

/// Tells writing from gestures in a row of guide boxes, and finds the box of each new stroke.
class IsolatedOracle : public TextOracle {
public:
    IsolatedOracle(const InputMethodConfig* config, EditListener* listener);

protected:
    void updateRatingsWithRelativeFeatures() override;
    void updateRatingsWithAbsoluteFeatures() override;
    void updateRatingsWithNumberOfIntersections(int) override {}
    void updateRatingsWithRatioOfInsideIntersectedBoundingRects(const nivu::Rect&, float) override {
    }
    void updateRatingsConsideringTimeOuts(float threshold) override;
    /// A stroke goes on with the character of the newest box, or begins a new one in place of what
    /// the box held. Either is labelled U+FFFD. Boxes left out before it become spaces; a stroke
    /// outside all boxes is dropped.
    void updateFieldForRecognition(int strokeCount) override;
    void updatePendingStrokeLines() override;
    std::vector<EditFeatures> extractCharacterFeaturesList(const InkField& field) const override;
    bool strokeAndWordIntersects(const InkItem& stroke, const Segment& word,
                                 float margin) const override;

    /// The box written in last, the first one when there is no writing; -1 without boxes.
    int newestBoxIndex(const nivu::List<Segment>& boxes) const;
    /// The box around the stroke, else the nearest above or below it, else one that it touches,
    /// else the next on its right; -1 for none.
    int closestBoxIndex(const nivu::List<Segment>& boxes, const InkItem& stroke) const;

private:
    struct Boxes;

    void write(const InkItem& stroke, Boxes& boxes) const;
    bool continuesCharacter(const InkItem& stroke, const InkRange& character) const;
};

}  // namespace kx
