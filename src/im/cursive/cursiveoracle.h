#pragma once

#include "im/text/textoracle.h"

namespace kx {

/// Tells writing from gestures in free handwriting, and finds the line of each new stroke.
class CursiveOracle : public TextOracle {
public:
    CursiveOracle(const InputMethodConfig* config, EditListener* listener);

protected:
    void updateRatingsWithRelativeFeatures() override;
    void updateRatingsWithAbsoluteFeatures() override;
    void updateRatingsWithNumberOfIntersections(int count) override;
    void updateRatingsWithRatioOfInsideIntersectedBoundingRects(const nivu::Rect& inside,
                                                                float threshold) override;
    void updateRatingsConsideringTimeOuts(float threshold) override;
    /// New ink becomes words labelled U+FFFD, on the lines where it was written.
    void updateFieldForRecognition(int strokeCount) override;
    void updatePendingStrokeLines() override;
    std::vector<EditFeatures> extractCharacterFeaturesList(const InkField& field) const override;
    bool strokeAndWordIntersects(const InkItem& stroke, const Segment& word,
                                 float margin) const override;

    /// The same with a margin of 1.2 characters of the word.
    bool rangeAndWordIntersects(const InkRange& range, const Segment& word) const;
    /// The word without its strokes, which are added to the new ink.
    Segment removeStrokeItems(const Segment& word, InkRange& newInk) const;
    Segment buildWordSegment(const nivu::String& label, const InkRange& range) const;

    /// A stroke taller than this many guideline gaps is larger than the lines.
    float oversizeFactor;

private:
    class FieldWriter;

    /// Whether the lines are those that the text has, and nobody looks for others.
    static bool keepsLines(const InkLayout& layout);
};

}  // namespace kx
