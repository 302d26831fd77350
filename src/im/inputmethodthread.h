#pragma once

#include <condition_variable>
#include <mutex>
#include <thread>
#include <vector>

#include "ink/field/inkfield.h"

namespace kx {

class EditListener;
class EditOracle;
class InputMethodRecognizer;

/// The worker of one input method, with a mailbox for one task; its timed wait is the tagging
/// timer. Posting never waits for the worker.
class InputMethodThread {
public:
    enum Task {
        NoTask = 0,
        StopTask,
        TagTask,
        DispatchTask,
        RecognizeTask,
        PauseTask,
        TimeoutTask,
        ResumeTask,
        StartTimerTask,
        CancelTimersTask,
        CancelRecoTask
    };

    /// Neither is owned; both outlive the running thread.
    InputMethodThread(const nivu::String& name, EditOracle* oracle,
                      InputMethodRecognizer* recognizer);
    ~InputMethodThread();
    InputMethodThread(const InputMethodThread&) = delete;
    InputMethodThread& operator=(const InputMethodThread&) = delete;

    void startThread();
    /// Stops and joins. May be called again; on the worker itself, which can't wait for its own
    /// end, it throws `std::system_error` and changes nothing.
    void endThread();
    /// False on the worker itself, and when there is none.
    bool canBeWaitedFor() const;
    /// Whether the calling thread works for that driver; false for null.
    static bool isWorkerOf(const EditListener* driver);

    /// A forced step tags the strokes of the interrupted one again, where the new field has them.
    void tag(const InkField& field, bool forced);
    void dispatch(const nivu::List<InkItem>& strokes);
    /// Ignored when the worker is superseded.
    void recognize(const InkField& field);
    void pause(int milliseconds);
    void resume();
    void startTimer(int milliseconds);
    void cancelTimers();
    void cancelReco();

    /// Whether a stop or a tagging step waits: then nobody waits for what the worker does now.
    bool isSuperseded() const;

protected:
    // The loop in steps, on the worker thread.
    void waitForTask();
    /// False after a stop.
    bool handleTask();
    bool hasTask() const;
    void postTimeout();
    void postStop();

    int waitMs = 0;  ///< how long to wait for the next task; 0: without end

private:
    void eventLoop();
    void tagField(InkField field);
    nivu::List<InkItem> withoutReported(const nivu::List<InkItem>& items) const;
    void recognizeField(const InkField& field);
    void reportTags();

    void postPeriod(Task task, int milliseconds);
    // Under the lock. A stop is never replaced, nor a tagging step by a timer.
    void post(Task task);
    void setTask(Task task);

    nivu::String name;
    EditOracle* oracle;
    InputMethodRecognizer* recognizer;

    mutable std::mutex mutex;  ///< guards the mailbox below; no other lock is taken under it
    std::condition_variable posted;
    std::condition_variable stopped;
    Task task = NoTask;
    int periodMs = 0;
    InkField field;  ///< posted last, taken or not
    nivu::List<InkItem> dispatchList;
    bool running = false;

    struct ReportedMarker : InkItem {
        explicit ReportedMarker(const InkItem& marker) : InkItem(marker) {}
        /// Whether somebody has it who may bring it again: the sequencer until the step is done,
        /// or an application with a field that it will put back.
        bool mayComeAgain() const { return !nivu::isOnlyOwner(data); }
    };
    std::vector<ReportedMarker> reportedMarkers;  ///< worker only

    std::thread thread;
};

}  // namespace kx
