#pragma once

#include <boost/thread/condition_variable.hpp>
#include <boost/thread/mutex.hpp>
#include <boost/thread/thread.hpp>

#include "ink/inkfield.h"

namespace kx {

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
    /// Stops and joins; not from the worker itself. May be called again.
    void endThread();

    /// A forced step tags the strokes of the interrupted one again.
    void tag(const InkField& field, bool forced);
    void dispatch(const nivu::List<InkItem>& strokes);
    void recognize(const InkField& field);
    void pause(int milliseconds);
    void resume();
    void startTimer(int milliseconds);
    void cancelTimers();
    void cancelReco();

    /// Whether a stop or a tagging step waits, which makes the present step's report stale.
    bool isSuperseded() const;

private:
    void eventLoop();
    bool setTask(Task task);

    nivu::String name;
    EditOracle* oracle;
    InputMethodRecognizer* recognizer;

    mutable boost::mutex mutex;  ///< guards the mailbox below; no other lock is taken under it
    boost::condition_variable condition;
    Task task = NoTask;
    int periodMs = 0;
    InkField field;
    nivu::List<InkItem> dispatchList;

    boost::thread thread;
};

}  // namespace kx
