#pragma once

#include <mutex>

#include "im/inputmethod.h"

// The state machine that decides when an input method tags, waits and recognises.

namespace kx {

class SequencerListener;

/// One request to the sequencer. The caller owns it; answers are written into it.
struct UpdateRequest {
    enum Type {
        InvalidRequest = 0,
        Stop,
        Start,
        PenDown,
        PenAbort,
        PenUp,
        FieldGet,
        FieldPut,
        TaggingPause,
        TaggingTimeout,
        TaggingDone,
        RecoDone,
        CheckingDone
    };

    Type type = InvalidRequest;
    int pauseMs = 0;
    nivu::List<InkItem> strokes;
    InkField field;  ///< in, or out for `FieldGet`
    bool idle = false;
    int dispatchedCount = 0;  ///< strokes that the oracle reports with its field
    int retagDelayMs = 0;     ///< 0: no tagging again
};

/// Counts that go with the change from tagging to recognition.
struct ProcessingInfo {
    int segmentItemCount = 0;
    int pendingStrokeCount = 0;
    int recognitionStrokeCount = 0;
};

/// The state machine that puts what the application does and what the worker finds in one order,
/// and keeps the current field. One request at a time; the listener is called after unlocking.
class Sequencer {
public:
    enum SequencerState { Stopped = 0, Idle, Recognizing, CheckingListener, Paused, Tagging };
    enum Notification {
        TagsUpdate = 1,
        TagsDispatch = 2,
        PauseTagsUpdate = 4,
        ResumeTagsUpdate = 8,
        CancelRecoUpdate = 16,
        ScheduleTagsUpdate = 32,
        CancelTaggingTimers = 64,
        Update = 128,
        IdleUpdate = 256,
        StateChange = 512,
        Ignored = 1024,
        ForcedTagsUpdate = 2048
    };

    /// The listener is not owned.
    explicit Sequencer(SequencerListener* listener);
    Sequencer(const Sequencer&) = delete;
    Sequencer& operator=(const Sequencer&) = delete;

    void init();
    /// False when the state ignores the request.
    bool processRequest(UpdateRequest* request);

private:
    struct SequencerData {
        SequencerState state = Stopped;
        bool penDown = false;
        nivu::List<InkItem> busyStrokes;  ///< arrived while the worker was busy
        InkField field;

        /// With `keep`, the flow markers that still wait go on waiting.
        void setField(const InkField& field, bool keep);
        void extendPendingStrokes(const nivu::List<InkItem>& strokes);
    };

    /// What one request leads to: told to the listener after unlocking.
    struct Outcome {
        nivu::Flags<Notification> raised;
        SequencerState before = Stopped;
        SequencerState now = Stopped;
        InkField field;
        int scheduleMs = 0;
        int pauseMs = 0;
        nivu::List<InkItem> dispatched;
        ProcessingInfo info;
    };

    bool isExpected(UpdateRequest::Type type) const;
    void apply(UpdateRequest& request, Outcome& outcome);
    void notify(Outcome& outcome) const;

    // What each request does, under the lock.
    void start(Outcome& outcome);
    void stop(Outcome& outcome);
    void penDown(Outcome& outcome);
    void penAbort(Outcome& outcome);
    void penUp(const nivu::List<InkItem>& strokes, Outcome& outcome);
    void getField(UpdateRequest& request) const;
    void putField(const InkField& field, Outcome& outcome);
    void taggingPause(int milliseconds, Outcome& outcome);
    void taggingTimeout(Outcome& outcome);
    void taggingDone(const UpdateRequest& request, Outcome& outcome);
    void recoDone(InkField field, Outcome& outcome);
    void checkingDone(Outcome& outcome);

    void setState(SequencerState state, Outcome& outcome);
    void startTagging(Outcome& outcome);
    /// Idle, until the pen goes up.
    void waitForPen(Outcome& outcome);

    SequencerData data;
    SequencerListener* listener;
    std::mutex mutex;  ///< guards `data`
};

class SequencerListener {
public:
    virtual void sequencerConfigured(Sequencer* sequencer, InputMethod::Error error,
                                     const nivu::String& message) = 0;
    virtual void sequencerTagsUpdate(const InkField& field, bool forced) = 0;
    virtual void sequencerTagsDispatch(const nivu::List<InkItem>& strokes) = 0;
    virtual void sequencerScheduleTagsUpdate(int milliseconds) = 0;
    virtual void sequencerPauseTagsUpdate(int milliseconds) = 0;
    virtual void sequencerResumeTagsUpdate() = 0;
    virtual void sequencerCancelRecoUpdate() = 0;
    virtual void sequencerCancelTaggingTimers() = 0;
    virtual void sequencerUpdate(bool idle) = 0;
    virtual void sequencerStateChange(Sequencer::SequencerState before,
                                      Sequencer::SequencerState now,
                                      const ProcessingInfo& info) = 0;

protected:
    ~SequencerListener() = default;
};

}  // namespace kx
