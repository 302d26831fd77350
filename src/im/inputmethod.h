#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "im/inputmethodconfig.h"
#include "ink/field/inkfield.h"

namespace kx {

class InputMethodListener;
class InputMethodPrivate;

/// Takes pen events and strokes, on any thread, and keeps the recognised field.
///
/// Copies share one driver; the last one deletes it. Callbacks come from the facade that made the
/// driver: once it is gone, its copies can still read, but nothing is recognised any more. Without
/// a driver every operation does nothing and gives an empty result.
class InputMethod {
public:
    /// A lower code hides a higher one.
    enum class Error {
        None = 0,
        EngineNotLoaded = 1,
        EngineNotInitialized = 2,
        NotConfigured = 4,
        UnsuitableConfiguration = 5,
        ResourceNotLoaded = 6,
        MissingAlphabetKnowledge = 7,
        UnsuitableAlphabetKnowledge = 8,
        MalformedInput = 9,
        ThreadNotStarted = 10
    };
    /// What can be switched on and off, and has a callback.
    enum class Gesture : unsigned int {
        Space = 1,
        Backspace = 2,
        Return = 4,
        SingleTap = 8,
        Insert = 16,
        Join = 32,
        Erase = 64,
        Selection = 128,
        Overwrite = 256,
        Unnamed = 512,  ///< read in the oracle's decisions only
        Underline = 1024,
        Junction = 2048,
        Perpendicular = 4096,
        Parallel = 8192,
        Length = 16384,
        Angle = 32768,
        All = 65535
    };
    /// The shape of the last gesture.
    enum class GestureType {
        NotAGesture = 0,
        StrikeThrough = 1,
        ScratchOut = 2,
        VerticalCut = 4,
        VerticalCut2 = 8,
        JoinLink = 16,
        Selection = 32,
        Overwrite = 64,
        PigTail = 128,
        Backspace = 256,
        Space = 512,
        Return = 1024,
        Underline = 2048,
        Junction = 4096,
        Perpendicular = 8192,
        Parallel = 16384,
        Length = 32768,
        Angle = 65536
    };

    /// A facade without a driver.
    InputMethod() = default;
    /// The same: only a driver keeps a name.
    explicit InputMethod(const nivu::String& /*name*/) {}
    InputMethod(const InputMethod& other) : d(other.d), listener(other.listener.load()) {}
    InputMethod& operator=(const InputMethod&) = delete;
    virtual ~InputMethod();

    /// Replaces the worker and empties the field; the outcome reaches the listener's `configured`
    /// before this returns. Not on two threads at once, nor in a callback.
    void setConfig(const InputMethodConfig& config);
    InputMethodConfig config() const;
    nivu::String name() const;
    /// Not owned. Null: no notifications, and gestures do their default edits. A callback that has
    /// begun ends with the listener of before.
    void setListener(InputMethodListener* listener) { this->listener = listener; }

    void penDown();
    void penMove(const nivu::Point& point);
    void penAbort();
    void penUp();
    void penUp(nivu::SharedPtr<InkItemUserParams> userParams,
               InkItemUserParamsListener* userParamsListener);
    /// With times of the wall clock, or gestures fail: see `InkItem::createStroke`.
    void addStroke(const InkItem& stroke);
    void addStrokes(const nivu::List<InkItem>& strokes);
    /// Comes back through the listener's `flowSync` once the strokes before it are done.
    void setFlowMarker(int marker);
    /// In a callback of the worker, strokes that came since it read the field are kept.
    void setField(const InkField& field);
    InkField field() const;
    /// Reads the field and puts it changed. What is written or put meanwhile is not lost, as it
    /// would be between the two operations above: the change is then made again.
    void editField(const std::function<InkField(const InkField&)>& change);

    void enableGestures(nivu::Flags<Gesture> gestures);
    void disableGestures(nivu::Flags<Gesture> gestures);
    nivu::Flags<Gesture> gestureSet() const;
    GestureType gestureType() const;
    nivu::List<InkItem> gestureStrokes() const;

    /// Block until nothing is left to do, and until the next recognition result; both also until a
    /// pen that is down goes up. In a callback, which they would wait for, they return at once.
    void waitIdle();
    void waitReco();

    bool contains(const nivu::Point& point) const;
    bool failed() const;
    Error errorCode() const;
    nivu::String errorString() const;
    static nivu::String errorCodeToString(Error error);
    static nivu::String gestureName(Gesture gesture);
    static nivu::String gestureTypeName(GestureType type);

    // The edits that gestures do by default: each returns the edited field.
    virtual InkField defaultSpaceGesture(const InkField& field);
    virtual InkField defaultBackspaceGesture(const InkField& field);
    virtual InkField defaultReturnGesture(const InkField& field, const InkLocation& location);
    virtual InkField defaultSingleTapGesture(const InkField& field, const InkLocation& location);
    virtual InkField defaultInsertGesture(const InkField& field, const InkLocation& location,
                                          bool moveText = true);
    virtual InkField defaultJoinGesture(const InkField& field, const InkLocation& location,
                                        float margin = 0);
    virtual InkField defaultEraseGesture(const InkField& field, const InkRange& range,
                                         bool moveText = true);
    virtual InkField defaultOverwriteGesture(const InkField& field, const InkRange& range);
    virtual InkField defaultSelectionGesture(const InkField& field, const InkRange& range);
    virtual InkField defaultUnderlineGesture(const InkField& field, const InkRange& range);
    virtual InkField defaultJunctionGesture(const InkField& field, const InkRange& range);
    virtual InkField defaultPerpendicularGesture(const InkField& field, const InkRange& range);
    virtual InkField defaultParallelGesture(const InkField& field, const InkRange& range);
    virtual InkField defaultAngleGesture(const InkField& field, const InkRange& range);
    virtual InkField defaultLengthEqualityGesture(const InkField& field, const InkRange& range);

    // For the Java binding, which refuses what a callback must not do.
    /// The same for all copies; null without a driver.
    const InputMethodPrivate* driver() const { return d.get(); }
    bool isCalledByItsWorker() const;

    // Called by the driver; without a listener the gestures do their default edits.
    void notifyConfigured(Error error);
    void notifyProgress(int done, int total);
    void notifyUpdate();
    void notifyFlowSync(int marker);
    void notifySpaceGesture();
    void notifyBackspaceGesture();
    void notifyReturnGesture(const InkLocation& location);
    void notifySingleTapGesture(const InkLocation& location);
    void notifyInsertGesture(const InkLocation& location);
    void notifyJoinGesture(const InkLocation& location);
    void notifyEraseGesture(const InkRange& range);
    void notifyOverwriteGesture(const InkRange& range);
    void notifySelectionGesture(const InkRange& range);
    void notifyUnderlineGesture(const InkRange& range);
    void notifyJunctionGesture(const InkRange& range);
    void notifyPerpendicularGesture(const InkRange& range);
    void notifyAngleGesture(const InkRange& range);
    void notifyParallelGesture(const InkRange& range);
    void notifyLengthGesture(const InkRange& range);

protected:
    /// For the derived destructor: ends the callbacks while the facade is whole.
    void releaseDriver();

    std::shared_ptr<InputMethodPrivate> d;  ///< made by the derived class
    std::atomic<InputMethodListener*> listener{nullptr};
};

}  // namespace kx
