#pragma once

#include "im/inputmethod.h"

namespace kx {

/// The application's callbacks, made on the worker thread but for `configured`. No lock is held,
/// so a callback may call the input method, but not configure or delete it.
///
/// A gesture callback that is not overridden does the default edit.
class InputMethodListener {
public:
    virtual void configured(InputMethod* inputMethod, InputMethod::Error error);
    virtual void spaceGesture(InputMethod* inputMethod);
    virtual void backspaceGesture(InputMethod* inputMethod);
    virtual void returnGesture(InputMethod* inputMethod, const InkLocation& location);
    virtual void singleTapGesture(InputMethod* inputMethod, const InkLocation& location);
    virtual void insertGesture(InputMethod* inputMethod, const InkLocation& location);
    virtual void joinGesture(InputMethod* inputMethod, const InkLocation& location);
    virtual void eraseGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void overwriteGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void selectionGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void underlineGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void junctionGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void perpendicularGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void angleGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void parallelGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void lengthGesture(InputMethod* inputMethod, const InkRange& range);
    virtual void progress(InputMethod* inputMethod, int done, int total);
    virtual void update(InputMethod* inputMethod);
    virtual void flowSync(InputMethod* inputMethod, int marker);

protected:
    ~InputMethodListener() = default;  // never deleted through this interface
};

}  // namespace kx
