#pragma once

// The natives of a component that do more than call it. It has one proxy of each kind for life.

#include <jni.h>

#include "component/componentlistener.h"
#include "component/geometry/geometrycomponent.h"
#include "sketch/parameters/geometryuserparams.h"

namespace jni {

/// The same address, counted.
kx::Component* copyComponent(const kx::Component& component);
void setListener(kx::Component& component, jobject javaComponent,
                 const kx::ComponentListener* listener, jobject javaListener);
void setDelegate(kx::Component& component, jobject javaComponent,
                 const nivu::IRendererDelegate* delegate, jobject javaDelegate);
/// Whether the calling thread is inside a call of its delegate.
bool isInDelegate(const kx::Component& component);

// These two throw when they come from a callback, where they would wait for themselves.
void setConfig(geometry::GeometryComponent& component, const kx::InputMethodConfig& config);
/// Of any kind; takes null.
void deleteComponent(kx::Component* component);

/// Takes the id over. Without a listener the object is dropped.
void penUp(geometry::GeometryComponent& component, int userParamsId,
           geometry::GeometryUserParamsListener* listener, jobject javaListener, float x, float y);
/// The restored items get a plain listener of the given one's class, which outlives them. Throws
/// when the archive can't be read and when the component has no page.
void setState(geometry::GeometryComponent& component, const kx::Archive& state,
              const kx::InkItemUserParamsListener* listener);

}  // namespace jni
