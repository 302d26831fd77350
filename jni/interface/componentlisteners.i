// The bases of a component's listeners, and the records of its items.

%{
#include "component/geometry/geometrycomponentlistener.h"
%}

%doesNothing(void kx::ComponentListener::configured)
%doesNothing(void kx::ComponentListener::update)

namespace kx {

class Component;

/// Hears of a component: of its configuration on the caller's thread, and when its page was written
/// anew. No callback may configure or delete the component.
class ComponentListener {
public:
    ComponentListener();
    ComponentListener(const ComponentListener &other);

    void configured(kx::Component *component, kx::InputMethod::Error error);
    void update(kx::Component *component);
};

%typemap(check) void *context %{
  if (!$1) {
    throwJavaException(jenv, jni::NullPointerException, "null context");
    return $null;
  }
%}
kx::Segment setItemInfoFunc(int depth, const kx::Segment &segment, void *context);

}  // namespace kx

namespace geometry {

/// Hears of the selection too, on the thread that changes it.
class GeometryComponentListener : public kx::ComponentListener {
public:
    GeometryComponentListener();
    GeometryComponentListener(const GeometryComponentListener &other);
    %proxycode %{
  /** The middle is in page units; the type is a GeometryComponent.GeometryItemType. */
  public void selected(GeometryComponent component, Point middle, long itemID, int type) {}

  public void deselected(GeometryComponent component, long itemID, int type) {}
%}
};

class ItemInfo {
public:
    ItemInfo();
    ItemInfo(const nivu::String &label, bool displayValue);
    ItemInfo(const ItemInfo &other);

    nivu::String getLabel() const;
    bool getDisplayValue() const;
    bool valid() const;
};

/// In page units, or the degrees of an angle mark. The unit's label is not read.
class ItemLength {
public:
    ItemLength();
    ItemLength(float value, const nivu::String &unitLabel);
    ItemLength(const ItemLength &other);

    float getValue() const;
    nivu::String getUnitLabel() const;
    bool valid() const;
};

}  // namespace geometry
