#pragma once

#include <atomic>
#include <ostream>

#include "hwr/enginecalls.h"
#include "hwr/recognizer.h"

namespace nivu {
class TRVEngine;
}

namespace kx {

class TRVSEEngine;

/// Finds the shapes in a drawing: sends its strokes to the engine's shape recogniser and makes
/// segments of the answer, a shape with its lines and arcs for each. Small strokes become dots
/// without the engine.
///
/// Shapes under the Frozen tag, and those that no longer consist of strokes, stay as they are.
class TRVSEShape : public virtual Recognizer {
public:
    explicit TRVSEShape(TRVSEEngine* engine);
    ~TRVSEShape() override;

    bool init() override;
    /// Takes shape knowledge and ignores all else.
    void attachResource(nivu::TRVResource* resource) override;
    void detachResources() override;
    /// No stroke gets lost: what the engine makes nothing of stays in the field without a shape.
    InkField recognize(const InkField& field) override;
    bool cancel() override;

    void setMode(Mode) override {}
    void setProgressCallback(ProgressCallback callback, void* user) override;
    /// Takes effect in `init`.
    void setCoordinateResolution(float resolution) override;

    Mode getMode() const override { return Shape; }
    nivu::TRVResource* getAlphabetKnowledge() const override { return nullptr; }

    // These take effect in the next `recognize`.
    /// Smaller strokes, in width and height, are dots. Scribbles may be twice as large.
    void setMinStrokeSize(float size) { mConfig.minStrokeSize = size; }
    /// An ellipse whose radii have a smaller ratio is a circle.
    void setEllipseRatio(float ratio) { mConfig.ellipseRatio = ratio; }
    void setDotRecognition(bool enabled) { mConfig.dotRecognition = enabled; }

    /// Gives whole coordinates, and angles in steps of 0.01.
    static inline bool roundOutput = false;

    friend std::ostream& operator<<(std::ostream& stream, const TRVSEShape& recognizer);

private:
    struct Config {
        nivu::List<nivu::TRVResource*> attachedResources;
        ProgressCallback progressCallback = nullptr;
        void* progressUserData = nullptr;
        float coordinateResolution = 0;
        float minStrokeSize = 0;
        float ellipseRatio = 0;
        bool dotRecognition = false;
    };

    _kxReference* handle() const;

    // Input
    void buildInput(const InkField& field);
    /// False when the engine did not take it.
    bool addStroke(const InkItem& item);
    /// The empty segment when the ink is no dot.
    Segment dotRecognition(const InkRange& ink) const;
    void clear();

    void recognizerRun();
    static kxProgressCallback notifyRecognizerProgressFunc;

    // Results; sources are objects of the engine
    InkField buildField(const InkField& input) const;
    Segment buildSegment(_kxReference* source) const;
    InkRange inkOf(_kxReference* source) const;
    Candidate buildCandidate(_kxReference* source, const InkRange& ink) const;
    /// With its data, of the kind that the source is.
    Candidate buildPrimitive(_kxReference* source) const;

    nivu::TRVEngine* const mEngine;  ///< outlives this
    Config mConfig;
    engineapi::Object mRecognizer;
    engineapi::Object mSecondProcessor;
    engineapi::Object mDocument;
    std::atomic<bool> mCancelRequested = false;
    int mRunCount = 0;

    // The input of the run that is going on
    nivu::List<InkItem> mSentStrokes;  ///< as the engine numbers them
    nivu::List<Segment> mDots;
};

/// The shape recogniser that the engine makes.
class TRVSEShapeRecognizer : public TRVSEShape, public virtual HandwritingRecognizer {
public:
    using TRVSEShape::TRVSEShape;
};

}  // namespace kx
