#pragma once

#include <memory>

#include "im/inputmethod.h"

namespace nivu {
class IRendererDelegate;
}

namespace kx {

class ComponentListener;
class ComponentPrivate;

/// Interactive behaviour on one page: takes the application's pen events, has the page drawn
/// through a delegate, and reports to one listener.
class Component {
public:
    /// Takes the driver over.
    explicit Component(ComponentPrivate* driver);
    virtual ~Component();
    Component(const Component&) = delete;
    Component& operator=(const Component&) = delete;

    /// Not owned; null for none. A callback that has begun ends with the listener of before.
    void setComponentListener(ComponentListener* listener);
    ComponentListener* getComponentListener() const;
    /// Not owned. Only the one that is set when drawing starts is ever called.
    void setRendererDelegate(nivu::IRendererDelegate* delegate);
    nivu::IRendererDelegate* getRendererDelegate() const;

    // In pixels from the frame's top left corner.
    void penDown(float x, float y);
    void penMove(float x, float y);
    void penUp(float x, float y);
    void penAbort();

    /// Whether a configuration has ever failed.
    bool failed() const;
    InputMethod::Error errorCode() const;
    nivu::String errorString() const;
    static nivu::String errorCodeToString(InputMethod::Error error);

    // Called by the driver.
    void notifyConfigured(InputMethod::Error error);

protected:
    const std::unique_ptr<ComponentPrivate> d;
};

}  // namespace kx
