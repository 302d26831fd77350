#pragma once

#include <memory>

#include "im/inputmethod.h"

namespace kx {

class Component;
class ComponentListener;

/// The private part of a listener. It has no behaviour.
class ComponentPrivateListener {
public:
    explicit ComponentPrivateListener(ComponentListener* listener) : listener(listener) {}
    virtual ~ComponentPrivateListener() = default;

    ComponentListener* const listener;
};

/// The application's callbacks. No lock is held, so a callback may call the component, but not
/// configure or delete it.
class ComponentListener {
public:
    ComponentListener() : d(std::make_unique<ComponentPrivateListener>(this)) {}
    /// A copy has a private part of its own.
    ComponentListener(const ComponentListener&) : ComponentListener() {}
    ComponentListener& operator=(const ComponentListener&) { return *this; }
    virtual ~ComponentListener() = default;

    /// On the thread that configures, before it is done. Silent after the first failure.
    virtual void configured(Component* /*component*/, InputMethod::Error /*error*/) {}
    /// The page was written anew: by the component's worker, or by the thread that changed how it
    /// is displayed. Label what is new in here: it then belongs to the same undo step. A later label
    /// is a step of its own, and if each undo brought one, no undo would get past it.
    virtual void update(Component* /*component*/) {}

private:
    const std::unique_ptr<ComponentPrivateListener> d;
};

}  // namespace kx
