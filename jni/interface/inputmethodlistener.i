// The base of the application's listeners. Its methods do what an input method does without a
// listener, so a gesture that is not overridden does its edit.

%{
#include "jni/proxylistener.h"

using PlainListener = jni::PlainInputMethodListener;
%}

%nullText(kx::InputMethod *edited, "kx::InputMethod const & reference is null")

%define %gesture(NAME)
void NAME(kx::InputMethod *edited) { PlainListener::shared().NAME(edited); }
%enddef
%define %gestureAt(NAME)
void NAME(kx::InputMethod *edited, const kx::InkLocation &location) {
    PlainListener::shared().NAME(edited, location);
}
%enddef
%define %gestureOver(NAME)
void NAME(kx::InputMethod *edited, const kx::InkRange &range) {
    PlainListener::shared().NAME(edited, range);
}
%enddef

namespace kx {

/// Hears of an input method, on that one's thread; of its configuration on the caller's.
///
/// A gesture does its usual edit unless its method is overridden; the one here does it too. No
/// callback may configure or delete the input method.
class InputMethodListener {
public:
    %extend {
        InputMethodListener() { return new PlainListener; }
        InputMethodListener(const kx::InputMethodListener &other) { return new PlainListener; }
        ~InputMethodListener() { delete static_cast<PlainListener *>($self); }

        void configured(kx::InputMethod *inputMethod, kx::InputMethod::Error error) {
            PlainListener::shared().configured(inputMethod, error);
        }
        %gesture(spaceGesture)
        %gesture(backspaceGesture)
        %gestureAt(returnGesture)
        %gestureAt(singleTapGesture)
        %gestureAt(insertGesture)
        %gestureAt(joinGesture)
        %gestureOver(eraseGesture)
        %gestureOver(overwriteGesture)
        %gestureOver(selectionGesture)
        %gestureOver(underlineGesture)
        // Java is not told of the next six.
        /// Never called.
        %gestureOver(junctionGesture)
        /// Never called.
        %gestureOver(perpendicularGesture)
        /// Never called.
        %gestureOver(angleGesture)
        /// Never called.
        %gestureOver(parallelGesture)
        /// Never called.
        %gestureOver(lengthGesture)
        /// Never called.
        void progress(kx::InputMethod *inputMethod, int done, int total) {
            PlainListener::shared().progress(inputMethod, done, total);
        }
        void update(kx::InputMethod *inputMethod) { PlainListener::shared().update(inputMethod); }
        void flowSync(kx::InputMethod *inputMethod, int marker) {
            PlainListener::shared().flowSync(inputMethod, marker);
        }
    }
};

}  // namespace kx
