#pragma once

#include "im/edit/editoracle.h"

namespace kx {

/// Tells writing from gestures on the single symbols of a calculation, and freezes them by age.
class CalcOracle : public EditOracle {
public:
    CalcOracle(const InputMethodConfig* config, EditListener* listener);

    /// Not owned. Without one, `init` reports a missing resource.
    void setGrammar(nivu::TRVResource* resource) { grammar = resource; }
    bool init() override;

protected:
    void updateRatingsWithRelativeFeatures() override;
    void updateRatingsWithAbsoluteFeatures() override;
    /// What erases or overwrites a symbol must cross its ink.
    void updateRatingsWithNumberOfIntersections(int) override;
    /// What erases must be centred on the ink that it covers.
    void updateRatingsWithRatioOfInsideIntersectedBoundingRects(const nivu::Rect& inside,
                                                                float) override;
    void updateRatingsConsideringTimeOuts(float threshold) override;
    /// The new strokes become one symbol "#", which the recogniser takes apart.
    void updateFieldForRecognition(int strokeCount) override;
    void updateFieldTags(int strokeCount) override;
    void updatePendingStrokeLines() override;
    /// The symbols but for the result, of which only the value of a written "?" can be corrected;
    /// a typeset name gives one entry for each letter.
    std::vector<EditFeatures> extractCharacterFeaturesList(const InkField& field) const override;

    /// By their boxes; the stroke's is widened by the margin on every side.
    bool strokeAndSymbolIntersects(const InkItem& stroke, const Segment& symbol,
                                   float margin) const;

private:
    nivu::TRVResource* grammar = nullptr;
};

}  // namespace kx
