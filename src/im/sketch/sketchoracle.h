#pragma once

#include "im/edit/editoracle.h"
#include "im/sketch/sketchsettings.h"

namespace kx {

/// Tells marks and scribbles on a drawing from new shapes, by geometry alone and one stroke at a
/// time, and freezes each shape one time-out after it was drawn.
///
/// Its "words" are the beautified dots, lines and arcs, and the marks of explicit constraints.
class SketchOracle : public EditOracle {
public:
    /// All three outlive the oracle.
    SketchOracle(const InputMethodConfig* config, EditListener* listener,
                 const SketchSettings* settings);

    /// Needs no alphabet knowledge.
    bool init() override;
    void processTagTask(const InkField& field) override;
    void processDispatchTask(const nivu::List<InkItem>& strokes) override;
    /// Judges first what waits behind a scribble that was dropped: often the next try.
    void notifyTagsOrDelay() override;

    /// The record of the segment's first item if that is a line or an arc, else its reading's.
    static nivu::SharedPtr<nivu::Data> getPrimitiveData(const Segment& segment);

protected:
    nivu::Flags<InputMethod::Gesture> updateGestureSet(const InkField& field) const override;
    int remainingDelay(const InkItem& item, int delay) const override;
    void updatePendingStrokeLines() override;
    std::vector<EditFeatures> extractCharacterFeaturesList(const InkField& field) const override;
    void updateFieldForRecognition(int strokeCount) override;
    void updateFieldTags(int strokeCount) override;

    /// Where the stroke lies: as each of the marks, and as a scribble.
    void updateRatingsWithRelativeFeatures() override;
    /// A scribble must cross a line and go to and fro over an arc, or else cover them.
    void updateRatingsWithNumberOfIntersections(int) override;
    /// What the stroke looks like; scales the ratings of the two above.
    void updateRatingsWithAbsoluteFeatures() override;
    void updateRatingsWithRatioOfInsideIntersectedBoundingRects(const nivu::Rect&, float) override {
    }
    void updateRatingsConsideringTimeOuts(float) override {}

private:
    const SketchSettings* settings;
    bool hasUnjudgedStrokes = false;  ///< behind a dropped scribble
};

}  // namespace kx
