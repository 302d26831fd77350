#pragma once

#include <atomic>
#include <memory>
#include <mutex>
#include <optional>
#include <vector>

#include "hwr/recognizer.h"
#include "im/edit/editcontext.h"
#include "im/edit/editlistener.h"
#include "im/edit/scribble.h"

namespace kx {

/// Decides what new ink is: writing to be recognised, the beginning of something to wait for, or a
/// gesture. The worker thread runs its tasks; the accessors of the last gesture and of the gesture
/// set may be called from any thread.
class EditOracle {
public:
    /// What the context's `decision` holds; the first thirteen are indexes of
    /// `EditFeatures::ratings`.
    enum Decision {
        StrikeThrough = 0,
        ScratchOut,
        VerticalCut,
        JoinLink,
        Selection,
        Overwrite,
        PigTail,
        Underline,
        Junction,
        Perpendicular,
        Parallel,
        Length,
        Angle,
        NoGesture = 14,
        Append,
        TextGesture,
        SingleTap,
        Delay,
        NoStrokes,
        SpaceInsert,
        ForcedBackspace
    };

    /// Both outlive the oracle.
    EditOracle(const InputMethodConfig* config, EditListener* listener);
    virtual ~EditOracle();
    EditOracle(const EditOracle&) = delete;
    EditOracle& operator=(const EditOracle&) = delete;

    virtual bool init();

    // The worker's tasks, virtual so that a scripted oracle can stand in.

    /// Builds a new context for the field and decides, unless it must wait.
    virtual void processTagTask(const InkField& field);
    /// Decides now, after a wait or without one.
    virtual void processResumeTask();
    /// Tells the listener to carry the decision out; the strokes came in while it was taken.
    virtual void processDispatchTask(const nivu::List<InkItem>& strokes);
    /// Reports the tags, or the wait.
    virtual void notifyTagsOrDelay();

    InputMethod::GestureType gestureType() const;
    nivu::List<InkItem> gestureStrokes() const;
    nivu::Flags<InputMethod::Gesture> gesturesEnabled() const { return enabledGestures.load(); }
    void setGesturesEnabled(nivu::Flags<InputMethod::Gesture> gestures) {
        enabledGestures.store(gestures);
    }
    void setAlphabetKnowledge(nivu::TRVResource* resource) { alphabetKnowledge = resource; }
    EditListener* editListener() const { return listener; }

    /// A ramp from 0 at centre - halfWidth to 1 at centre + halfWidth.
    static float rate(float x, float centre, float halfWidth);

protected:
    // What the kind of input method adds to the rules. The context is there in all of them.
    virtual void updateRatingsWithRelativeFeatures() = 0;
    virtual void updateRatingsWithAbsoluteFeatures() = 0;
    virtual void updateRatingsWithNumberOfIntersections(int count) = 0;
    virtual void updateRatingsWithRatioOfInsideIntersectedBoundingRects(const nivu::Rect& inside,
                                                                        float threshold) = 0;
    virtual void updateRatingsConsideringTimeOuts(float threshold) = 0;
    /// Writes the field to be recognised into `gestureField`; `strokeCount` wet strokes are
    /// appended, -1 for all.
    virtual void updateFieldForRecognition(int strokeCount) = 0;
    virtual void updateFieldTags(int strokeCount) = 0;
    virtual void updatePendingStrokeLines() = 0;
    /// One per dry word, in field order.
    virtual std::vector<EditFeatures> extractCharacterFeaturesList(const InkField& field) const = 0;

    /// What is left of the delay after the item's last point; not above 0 when it has passed.
    virtual int remainingDelay(const InkItem& item, int delay) const;
    /// The line value of a pending stroke of the context's field.
    float pendingStrokeLine(int index) const;
    virtual nivu::Flags<InputMethod::Gesture> updateGestureSet(const InkField& field) const;
    void updateRatingsWithGestureSet();
    /// Takes the first pending strokes out of the field as the gesture that they are.
    void updateFieldForEdition(int strokeCount);
    /// Reads the strokes as far as it takes to tell gestures from writing, and leaves what it read
    /// with the wet ink.
    nivu::String preRecognize(bool gestureMode, const nivu::List<InkItem>& strokes,
                              bool arrowMode) const;
    void updateContextWithGesturePreReco(EditContext* context) const;
    void updateRatingsWithStrokeShape();
    void updateRatingsWithSurrounding(const nivu::Path& firstPath);
    void updateRatingsWithGesturePriority();
    bool strokeMayBeUnderline(EditContext* context) const;
    /// The line height is 0 when none is known.
    bool checkIfStrokeIsSingleTap(Segment topLevelSegment, nivu::Rect strokeBox,
                                  float lineHeight) const;
    /// Where text goes in, or words join, beside the wet ink.
    InkLocation getInBetweenInkLocation(EditContext* context) const;
    void printDebugFeatures(EditContext* context, const char* title) const;

    const InputMethodConfig* config;
    int editDelay;     ///< ms for which new ink continues the ink before it
    int gestureDelay;  ///< ms to wait after the last stroke before a gesture is decided
    // Set by the derived classes.
    WritingKind kind = WritingKind::Text;
    bool freeWriting = false;
    bool boxedWriting = false;
    bool symbolWriting = false;
    bool processingOverwrite = false;
    EditListener* listener;
    std::unique_ptr<EditContext> context;    ///< of the last decision
    std::unique_ptr<Recognizer> recognizer;  ///< for the first look; made by the derived class
    nivu::TRVResource* alphabetKnowledge = nullptr;  ///< not owned
    std::atomic<nivu::Flags<InputMethod::Gesture>> enabledGestures{InputMethod::Gesture::All};
    bool joinedEngine = false;  ///< this object counts as a user of the shared engine

private:
    struct WetInk;

    void makeContext(const InkField& field);
    void decideOnPendingStrokes();
    void considerScratchOut(const WetInk& wet, bool underlineMode);
    WetInk wetInk(const nivu::List<EditFeatures*>& words) const;
    void decideOnWetInk(const WetInk& wet, bool underlineMode, bool isRead);
    void decideOnQuickGesture(const WetInk& wet);
    /// Not above 0 when nothing is left of the delay, or when other strokes wait already.
    int timeToWait(const WetInk& wet, int delay) const;
    void wait(int milliseconds, const WetInk& wet, const char* reason);
    void waitOrResume(const WetInk& wet, int delay);
    void appendStrokes(int count, const char* reason);
    void appendAllButLast(const WetInk& wet);
    void dropStrokes(int count);

    void rateGestures();
    int chooseDecision(float bestRating, int bestDecision) const;
    void carryOut(const EditFeatures* bestWord);
    void takeRange(const InkRange& range, int strokeCount);
    void takeLocation(const char* name, InputMethod::GestureType type);
    void takeTextGesture();
    void takeBackspace();
    void appendWetInk();
    InkRange sweptInk() const;
    InkRange overwrittenInk() const;
    InkLocation returnLocation() const;
    int wetStrokeCount() const;
    void publishGesture();

    std::optional<Erasure> lastErasure;

    /// Guards the two fields below, by which other threads learn of the last gesture.
    mutable std::mutex lastGestureMutex;
    InputMethod::GestureType lastGestureType = InputMethod::GestureType::NotAGesture;
    nivu::List<InkItem> lastGestureStrokes;
};

/// A threshold that is not sharp, as `EditOracle::rate` has it.
struct Ramp {
    float centre, halfWidth;

    float operator()(float value) const { return EditOracle::rate(value, centre, halfWidth); }
};

std::ostream& operator<<(std::ostream& stream, const EditOracle& oracle);

}  // namespace kx
