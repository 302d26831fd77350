#pragma once

#include <mutex>

#include "im/inputmethod.h"
#include "render/tools/pageinputdispatcher.h"

namespace nivu {
class IRendererDelegate;
}

namespace kx {

class Component;
class ComponentListener;

/// The driver behind a component: a dispatcher with a renderer of its own, the listener, and the
/// error of the configuration.
class ComponentPrivate : public nivu::PageInputDispatcher {
public:
    /// The facade is not owned.
    explicit ComponentPrivate(Component* component);

    void setComponentListener(ComponentListener* listener);
    ComponentListener* getComponentListener() const;
    void setRendererDelegate(nivu::IRendererDelegate* delegate);
    nivu::IRendererDelegate* getRendererDelegate() const;

    virtual void penAbort() {}

    /// Stores and reports the outcome of a configuration, unless an error is stored already.
    void notifyConfigured(InputMethod::Error error, const nivu::String& message);
    /// Keeps a lower code that is already stored.
    void setError(InputMethod::Error error, const nivu::String& message);
    /// Clears a stored code that is at least this one.
    void clearError(InputMethod::Error error);
    InputMethod::Error errorCode() const;
    nivu::String errorString() const;

protected:
    using StateLock = std::lock_guard<std::mutex>;

    Component* const mComponent;
    /// Guards the fields below, and what a derived driver says. Taken after the page's lock, and
    /// held across no callback and no wait.
    mutable std::mutex mStateMutex;

private:
    InputMethod::Error mErrorCode = InputMethod::Error::None;
    nivu::String mErrorMessage;
    ComponentListener* mListener = nullptr;
};

}  // namespace kx
