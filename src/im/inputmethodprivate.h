#pragma once

#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

#include "im/edit/editlistener.h"
#include "im/inputmethodrecognizer.h"
#include "im/sequencer.h"

// What stands behind the facade of every input method.

namespace kx {

class InputMethodThread;

/// A host's hook to watch the state changes.
class InputMethodPrivateListener {
public:
    virtual void stateChange(Sequencer::SequencerState before, Sequencer::SequencerState now,
                             const ProcessingInfo& info) = 0;

protected:
    ~InputMethodPrivateListener() = default;
};

/// The driver behind an input method: collects pen points, connects sequencer, oracle, recogniser
/// and worker thread, and reports to the facade.
///
/// Locks, in the order in which they are taken: the order mutex, then the sequencer's or the
/// mailbox's or the wait mutex or the state mutex, and after that one the oracle's. Under the pen's
/// no other is taken. None is held during a callback of the application or while a thread is
/// joined.
class InputMethodPrivate : public SequencerListener,
                           public EditListener,
                           public InputMethodRecognizerListener {
public:
    /// The facade, which is told of everything, is not owned.
    InputMethodPrivate(const nivu::String& name, InputMethod* inputMethod);
    virtual ~InputMethodPrivate();
    InputMethodPrivate(const InputMethodPrivate&) = delete;
    InputMethodPrivate& operator=(const InputMethodPrivate&) = delete;

    /// The common step: deletes the old components, stores and checks the configuration. A derived
    /// driver calls it first; unless it failed, it then makes and initialises its recogniser and
    /// completes the step with its oracle.
    virtual void setConfig(const InputMethodConfig& config);
    /// Stops the worker when its facade goes while copies of the facade live on.
    void facadeGone(const InputMethod* facade);

    void penDown();
    void penMove(const nivu::Point& point);
    void penAbort();
    void penUp(nivu::SharedPtr<InkItemUserParams> userParams,
               InkItemUserParamsListener* userParamsListener);
    void addStroke(const InkItem& stroke);
    void addStrokes(const nivu::List<InkItem>& strokes);
    void setFlowMarker(int marker);
    void setField(const InkField& field);
    InkField field() const;
    /// Puts the changed field, unless it shall be checked and does not suit. Nothing is lost that
    /// is put or written meanwhile: the change is then made again.
    void edit(const std::function<InkField(const InkField&)>& change, bool checked = false);
    void enableGestures(nivu::Flags<InputMethod::Gesture> gestures);
    void disableGestures(nivu::Flags<InputMethod::Gesture> gestures);
    nivu::Flags<InputMethod::Gesture> gesturesEnabled() const;
    InputMethod::GestureType gestureType() const;
    nivu::List<InkItem> gestureStrokes() const;
    void waitIdle();
    void waitReco();
    void setListener(InputMethodPrivateListener* listener) { this->listener = listener; }

    InputMethod::Error errorCode() const;
    nivu::String errorMessage() const;
    const nivu::String& id() const { return name; }
    InputMethodConfig currentConfig() const;

    // The edits of gestures for which no listener is set: each reads the field and puts it back.
    void defaultSpaceGesture();
    void defaultBackspaceGesture();
    void defaultReturnGesture(const InkLocation& location);
    void defaultSingleTapGesture(const InkLocation& location);
    void defaultInsertGesture(const InkLocation& location);
    void defaultJoinGesture(const InkLocation& location);
    void defaultEraseGesture(const InkRange& range);
    void defaultOverwriteGesture(const InkRange& range);
    void defaultSelectionGesture(const InkRange& range);
    void defaultUnderlineGesture(const InkRange& range);
    void defaultJunctionGesture(const InkRange& range);
    void defaultPerpendicularGesture(const InkRange& range);
    void defaultAngleGesture(const InkRange& range);
    void defaultParallelGesture(const InkRange& range);
    void defaultLengthEqualityGesture(const InkRange& range);

    // The edits themselves, on the worker thread or the application's. A kind of input method that
    // has no use for a gesture leaves the field as it is.
    virtual InkField defaultSpaceGesture(const InkField& field) { return field; }
    virtual InkField defaultBackspaceGesture(const InkField& field) { return field; }
    virtual InkField defaultReturnGesture(const InkField& field, const InkLocation&) {
        return field;
    }
    virtual InkField defaultSingleTapGesture(const InkField& field, const InkLocation&) {
        return field;
    }
    virtual InkField defaultInsertGesture(const InkField& field, const InkLocation&, bool) {
        return field;
    }
    virtual InkField defaultJoinGesture(const InkField& field, const InkLocation&, float) {
        return field;
    }
    virtual InkField defaultEraseGesture(const InkField& field, const InkRange&, bool) {
        return field;
    }
    virtual InkField defaultOverwriteGesture(const InkField& field, const InkRange&) {
        return field;
    }
    virtual InkField defaultSelectionGesture(const InkField& field, const InkRange&) {
        return field;
    }
    virtual InkField defaultUnderlineGesture(const InkField& field, const InkRange&) {
        return field;
    }
    virtual InkField defaultJunctionGesture(const InkField& field, const InkRange&) {
        return field;
    }
    virtual InkField defaultPerpendicularGesture(const InkField& field, const InkRange&) {
        return field;
    }
    virtual InkField defaultAngleGesture(const InkField& field, const InkRange&) { return field; }
    virtual InkField defaultParallelGesture(const InkField& field, const InkRange&) {
        return field;
    }
    virtual InkField defaultLengthEqualityGesture(const InkField& field, const InkRange&) {
        return field;
    }
    /// Whether the field suits the input method; stores an error when it does not.
    virtual bool validate(const InkField& field) = 0;

    void sequencerConfigured(Sequencer* sequencer, InputMethod::Error error,
                             const nivu::String& message) override;
    void sequencerTagsUpdate(const InkField& field, bool forced) override;
    void sequencerTagsDispatch(const nivu::List<InkItem>& strokes) override;
    void sequencerScheduleTagsUpdate(int milliseconds) override;
    void sequencerPauseTagsUpdate(int milliseconds) override;
    void sequencerResumeTagsUpdate() override;
    void sequencerCancelRecoUpdate() override;
    void sequencerCancelTaggingTimers() override;
    void sequencerUpdate(bool idle) override;
    void sequencerStateChange(Sequencer::SequencerState before, Sequencer::SequencerState now,
                              const ProcessingInfo& info) override;

    void oracleConfigured(EditOracle* oracle, InputMethod::Error error,
                          const nivu::String& message) override;
    void oracleTagsUpdate(const InkField& field, int pendingStrokeCount, int retagDelayMs) override;
    void oracleAppend(const InkField& field) override;
    void oracleGesture(const InkField& field, const nivu::String& label,
                       const InkLocation& location) override;
    void oracleSingleTap(const InkField& field, const InkLocation& location) override;
    void oracleInsert(const InkField& field, const InkLocation& location) override;
    void oracleJoin(const InkField& field, const InkLocation& location) override;
    void oracleErase(const InkField& field, const InkRange& range) override;
    void oracleOverwrite(const InkField& field, const InkRange& range) override;
    void oracleSelection(const InkField& field, const InkRange& range) override;
    void oracleUnderline(const InkField& field, const InkRange& range) override;
    void oracleJunction(const InkField& field, const InkRange& range) override;
    void oraclePerpendicular(const InkField& field, const InkRange& range) override;
    void oracleAngle(const InkField& field, const InkRange& range) override;
    void oracleParallel(const InkField& field, const InkRange& range) override;
    void oracleLength(const InkField& field, const InkRange& range) override;
    void oracleDelay(int milliseconds) override;
    void oracleTimeout() override;
    void oracleFlowSync(int marker) override;

    void recognizerConfigured(InputMethodRecognizer* recognizer, InputMethod::Error error,
                              const nivu::String& message) override;
    void recognizerProgress(int done, int total) override;
    void recognizerResult(const InkField& merged) override;

protected:
    /// Keeps a lower code that is already stored.
    void setError(InputMethod::Error error, const nivu::String& message);
    /// Clears a stored code that is at least this one.
    void clearError(InputMethod::Error error);
    /// The one way to the application's `configured`: once in a configuration step, with the first
    /// failure or, when the last component is there, with success.
    void notifyConfigured(InputMethod::Error error, const nivu::String& message);
    /// Whether this configuration step has failed. Errors of other operations do not count.
    bool configurationFailed() const { return configuration == Configuration::Failed; }
    /// Initialises the oracle, which it takes over, and the sequencer, and starts the worker unless
    /// something failed; that is logged, behind the prefix if one is given.
    void completeConfiguration(std::unique_ptr<EditOracle> newOracle,
                               const char* logPrefix = nullptr);
    /// For the derived destructor: the worker must end while the driver is whole.
    void deleteComponents();
    /// False when ignored; without a sequencer an error is stored as well.
    bool sequencerRequest(UpdateRequest* request);
    /// False without a worker, and on its own thread.
    bool canWaitForWorker() const;

    nivu::String name;
    InputMethod* inputMethod;
    InputMethodConfig config;  ///< oracle and recogniser read it while the worker runs

    std::unique_ptr<Sequencer> sequencer;
    std::unique_ptr<InputMethodRecognizer> recognizer;
    std::unique_ptr<EditOracle> oracle;
    std::unique_ptr<InputMethodThread> thread;

private:
    enum class Configuration { Open, Failed, Done };

    /// What a request has for the application, which hears of it once the order mutex is free.
    struct News {
        struct StateChange {
            Sequencer::SequencerState before, now;
            ProcessingInfo info;
        };
        bool update = false;
        bool idle = false;  ///< of the update
        std::optional<StateChange> stateChange;
    };

    /// Whether there is a sequencer and it accepted the request.
    bool process(UpdateRequest* request);
    /// Hands the request to the sequencer, releases the order mutex, then calls the application.
    bool processAndUnlock(UpdateRequest* request, std::unique_lock<std::mutex> order);
    /// The answer to a request for the field; an idle, empty one without a sequencer. Under the
    /// order mutex.
    UpdateRequest fieldState() const;
    /// Drops the report of a step that something newer has overtaken.
    void reportTagging(UpdateRequest request);
    bool takeResult(const InkField& field);
    void finishChecking();
    template <class... Argument>
    void reportGesture(const InkField& field, void (InputMethod::*notify)(const Argument&...),
                       const Argument&... argument);
    /// Whether the application may put the field.
    bool accepts(const InkField& field);
    /// With the strokes that came since the application first read the field in this same callback:
    /// its answer may be to that, and putting it back must not lose them. Under the order mutex.
    InkField withUnseenStrokes(const InkField& field);
    /// Before each callback.
    void forgetSeenStrokes();
    /// False when the field is not the first one any more.
    bool replace(const InkField& before, const InkField& after);
    bool isConfigured() const;
    bool mustWaitForIdle() const;
    bool mustWaitForReco() const;
    void waitWhile(bool (InputMethodPrivate::*isBusy)() const, const unsigned int& counter);
    /// After an update, or when there is no worker any more.
    void wakeWaiting(bool idle);

    Configuration configuration = Configuration::Open;

    /// Held over a request and all that it posts to the worker, so that its mailbox, which keeps
    /// the last task only, sees them in the order of the state changes.
    mutable std::mutex orderMutex;
    bool taggingScheduled = false;  ///< under the order mutex
    News news;                      ///< of the request under way; under the order mutex
    /// The strokes that waited when the callback under way first read the field, and those that it
    /// put itself. Only the worker touches them.
    mutable std::optional<nivu::List<InkItem>> seenInCallback;

    /// Guards the three fields below, and where configuration and oracle are replaced.
    mutable std::mutex stateMutex;
    InputMethod::Error storedError = InputMethod::Error::None;
    nivu::String storedMessage;
    nivu::Flags<InputMethod::Gesture> enabledGestures;

    std::mutex waitMutex;  ///< guards the flag and the two counters below
    std::condition_variable updated;
    bool updating = false;  ///< an update is due, or the listener is still in it
    unsigned int updates = 0;
    unsigned int idleUpdates = 0;

    InputMethodPrivateListener* listener = nullptr;

    std::mutex penMutex;  ///< guards the stroke being written: the two fields below
    nivu::Path penPath;
    nivu::TimeStamp penDownTime{0};
};

std::ostream& operator<<(std::ostream& stream, const InputMethodPrivate& driver);

}  // namespace kx
