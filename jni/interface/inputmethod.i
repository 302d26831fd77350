// Live handwriting: the input method, and its two kinds for text.

%{
#include "hwr/factory.h"
#include "im/cursive/cursiveinputmethod.h"
#include "im/isolated/isolatedinputmethod.h"
#include "jni/proxylistener.h"
#include "jni/proxyuserparams.h"
%}

// How every kind of input method is made and deleted. Recognition ends with the original, so a
// copy keeps that from the collector.
%define %inputMethodLife(NAME)
%keepsOrigin(kx::NAME, InputMethod)
NAME();
NAME(const nivu::String &name);
NAME(const NAME &original);
%extend { ~NAME() { jni::deleteInputMethod($self); } }
%enddef

%listener(kx::InputMethodListener)
%valuesSpelledKx

namespace kx {

/// Reads handwriting while it is written, on a thread of its own: free, in boxes, or a calculation.
///
/// Set a listener, configure it and ask failed. Then pass the pen's events on: at each update,
/// field gives the text so far. One that has a listener is never collected: delete it.
///
/// These wait for the listener, so never call them while you hold a lock that it needs: delete,
/// setConfig, waitIdle and waitReco.
class InputMethod {
public:
    %enumeration(kx::InputMethod, Error,
        None = 0, EngineNotLoaded = 1, EngineNotInitialized = 2, NotConfigured = 4,
        UnsuitableConfiguration = 5, ResourceNotLoaded = 6, MissingAlphabetKnowledge = 7,
        UnsuitableAlphabetKnowledge = 8, MalformedInput = 9, ThreadNotStarted = 10)
    %enumeration(kx::InputMethod, Gesture,
        Space = 1, Backspace = 2, Return = 4, SingleTap = 8, Insert = 16, Join = 32, Erase = 64,
        Selection = 128, Overwrite = 256, Underline = 1024, Junction = 2048, Perpendicular = 4096,
        Parallel = 8192, Length = 16384, Angle = 32768, All = 65535)
    %enumeration(kx::InputMethod, GestureType,
        NotAGesture = 0, StrikeThrough = 1, ScratchOut = 2, VerticalCut = 4, VerticalCut2 = 8,
        JoinLink = 16, Selection = 32, Overwrite = 64, PigTail = 128, Backspace = 256, Space = 512,
        Return = 1024, Underline = 2048, Junction = 4096, Perpendicular = 8192, Parallel = 16384,
        Length = 32768, Angle = 65536)

    %inputMethodLife(InputMethod)

    %extend {
        void setListener(jobject javaSelf, kx::InputMethodListener *listener, jobject javaListener) {
            jni::setListener(*$self, javaSelf, listener, javaListener);
        }
        /// Returns when the listener has heard the outcome. The field is empty then: put back with
        /// setField what was written. No callback may call it, nor two threads at once.
        void setConfig(const kx::InputMethodConfig &config) { jni::setConfig(*$self, config); }
    }
    kx::InputMethodConfig config() const;
    nivu::String name() const;

    void penDown();
    void penMove(const nivu::Point &point);
    void penUp();
    %extend {
        void penUpWithUserParams(int userParams, kx::InkItemUserParamsListener *listener,
                                 jobject javaListener) {
            const auto object = jni::userParamsOfId(userParams);
            $self->penUp(object, jni::proxyOf(listener, javaListener));
        }
    }
    void penAbort();
    /// With times as System.currentTimeMillis() gives them, or gestures fail: see
    /// InkItem.createStroke.
    void addStroke(const kx::InkItem &stroke);
    /// Their times must be the same clock's.
    void addStrokes(const nivu::List<kx::InkItem> &strokes);
    /// The listener's flowSync tells when all strokes before this are done.
    void setFlowMarker(int marker);
    /// In a callback, strokes that came since it read the field are kept.
    void setField(const kx::InkField &field);
    kx::InkField field() const;
    bool contains(const nivu::Point &point) const;
    /// Waits until all is read and settled.
    void waitIdle();
    /// Waits for the next result only.
    void waitReco();

    /// Any of Gesture, added up.
    void enableGestures(int gestures);
    /// Any of Gesture, added up.
    void disableGestures(int gestures);
    %extend { int gestureSet() const { return $self->gestureSet().word(); } }
    /// Of the last gesture.
    GestureType gestureType() const;
    nivu::List<kx::InkItem> gestureStrokes() const;
    static nivu::String gestureName(Gesture gesture);
    static nivu::String gestureTypeName(GestureType type);

    bool failed() const;
    Error errorCode() const;
    nivu::String errorString() const;
    static nivu::String errorCodeToString(Error error);

    InkField defaultSpaceGesture(const InkField &field);
    InkField defaultBackspaceGesture(const InkField &field);
    InkField defaultReturnGesture(const InkField &field, const InkLocation &location);
    InkField defaultSingleTapGesture(const InkField &field, const InkLocation &location);
    InkField defaultInsertGesture(const InkField &field, const InkLocation &location,
                                  bool moveText = preset);
    InkField defaultJoinGesture(const InkField &field, const InkLocation &location,
                                float margin = preset);
    InkField defaultEraseGesture(const InkField &field, const InkRange &range,
                                 bool moveText = preset);
    InkField defaultOverwriteGesture(const InkField &field, const InkRange &range);
    InkField defaultSelectionGesture(const InkField &field, const InkRange &range);
    InkField defaultUnderlineGesture(const InkField &field, const InkRange &range);
    InkField defaultJunctionGesture(const InkField &field, const InkRange &range);
    InkField defaultPerpendicularGesture(const InkField &field, const InkRange &range);
    InkField defaultParallelGesture(const InkField &field, const InkRange &range);
    InkField defaultAngleGesture(const InkField &field, const InkRange &range);
    InkField defaultLengthEqualityGesture(const InkField &field, const InkRange &range);
};

/// Free handwriting: words and lines, joined or printed.
class CursiveInputMethod : public InputMethod {
public:
    %inputMethodLife(CursiveInputMethod)
};

/// One character in each guide box.
///
/// When it is configured, set a field of guide boxes, made by fromItemList, with a layout that has
/// the modifier Iso. Without that, what is written is dropped.
class IsolatedInputMethod : public InputMethod {
public:
    %inputMethodLife(IsolatedInputMethod)
};

}  // namespace kx

%valuesSpelledNivu

%inline %{
static void releaseEngine() { kx::StaticEngineFactory::releaseEngine(); }
%}
