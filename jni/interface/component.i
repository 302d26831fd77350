// Sketching on a page.

%{
#include <cstddef>

#include "jni/componentnatives.h"

static_assert(offsetof(nivu::pt3, x) == 0 && offsetof(nivu::pt3, y) == 4, "Java lends them");
%}

%listener(kx::ComponentListener)
%listener(nivu::IRendererDelegate)
%listener(geometry::GeometryUserParamsListener)
%nullText(const kx::Archive &state, "Attempt to dereference null kx::Archive")
%address(float &)
%javamethodmodifiers valueRange "private";

// The native gives the proxy, and Java the object that the proxy holds.
%define %remembered(TYPE, NAME, FIELD)
%typemap(javaout) void set##NAME {
    $jnicall;
    given.FIELD = new java.lang.ref.WeakReference<>(listener);
  }
%typemap(javaout) TYPE *get##NAME {
    return $jnicall == 0 ? null : given.FIELD.get();
  }
%enddef
%remembered(kx::ComponentListener, ComponentListener, listener)
%remembered(nivu::IRendererDelegate, RendererDelegate, delegate)

%define %constraintNames(KIND, GETTER)
void enable##KIND(int names);
void disable##KIND(int names);
%extend { int GETTER() const { return $self->GETTER().word(); } }
%enddef

%enumeration(, NIVU_SELECTION_TOOL, None = 0, Tap = 1, Lasso = 2, Circles = 3, Rectangle = 4)
%enumeration(, NIVU_SELECTION_MODE, Default = 0, Erasing = 1)

namespace kx {

/// What is used on one page: it takes the pen's events, in pixels from the frame's top left corner.
class Component {
public:
    %afterConstruction(kx::Component, Component, shareWith(original))
    %proxycode %{
  /** What all copies have been given last. Weak: it is the library that holds them. */
  private static final class Given {
    volatile java.lang.ref.Reference<ComponentListener> listener =
        new java.lang.ref.WeakReference<>(null);
    volatile java.lang.ref.Reference<IRendererDelegate> delegate =
        new java.lang.ref.WeakReference<>(null);
  }

  private transient Given given = new Given();

  final void shareWith(Component other) {
    if (other != null) given = other.given;
  }
%}
    %extend {
        Component(const kx::Component &original) { return jni::copyComponent(original); }
        ~Component() { jni::deleteComponent($self); }

        void setComponentListener(jobject javaSelf, kx::ComponentListener *listener,
                                  jobject javaListener) {
            jni::setListener(*$self, javaSelf, listener, javaListener);
        }
        void setRendererDelegate(jobject javaSelf, nivu::IRendererDelegate *listener,
                                 jobject javaListener) {
            jni::setDelegate(*$self, javaSelf, listener, javaListener);
        }
    }
    kx::ComponentListener *getComponentListener() const;
    nivu::IRendererDelegate *getRendererDelegate() const;

    void penDown(float x, float y);
    void penMove(float x, float y);
    void penUp(float x, float y);
    void penAbort();

    bool failed() const;
    kx::InputMethod::Error errorCode() const;
    nivu::String errorString() const;
    static nivu::String errorCodeToString(kx::InputMethod::Error error);
};

}  // namespace kx

namespace geometry {

/// Makes rough sketches exact, on a page.
///
/// Give it a page, a frame, a listener and a GeometryRendererDelegate, and call initialize.
/// Configure it, and then restore the state of an earlier drawing: the drawing replaces all else on
/// the page. Then pass the pen's events on. A short, small stroke is a tap, and selects. One that
/// has a listener or a delegate is never collected: delete it. Where names are enabled or disabled,
/// give any of ConstraintName, added up.
///
/// These wait for the listener's update, so never call them while you hold a lock that it needs:
/// delete, setConfig, setPage, clearPage, setItemInfo, undo, redo, currentState and setState.
class GeometryComponent : public kx::Component {
public:
    %enumeration(geometry::GeometryComponent, GeometryItemType,
        LineItem = 0, ArcItem = 1, PointItem = 2, ConstraintItem = 3, StrokeItem = 4, GlyphItem = 5,
        NoItem = 6)
    %enumeration(geometry::GeometryComponent, ConstraintName,
        PointJunction = 0x1, Connection = 0x2, CenterJunction = 0x4, Horizontal = 0x8,
        Vertical = 0x10, AngleAttraction = 0x20, Parallelism = 0x40, Perpendicularity = 0x80,
        LengthEquality = 0x100, LengthValue = 0x200, RadiusEquality = 0x400, AngleEquality = 0x800,
        AngleValue = 0x1000, SubLengthEquality = 0x2000, NoConstraint = 0x4000)
    %enumeration(geometry::GeometryComponent, FloatParameter,
        SingleTapMaxDuration = 0, DotWidth = 1, AngleMarkRadius = 2, AngleMarkSpacing = 3,
        LengthMarkSize = 4, LengthMarkAngle = 5, PerpendicularMarkSize = 6, ParallelMarkSize = 7,
        JunctionMarkRadius = 8, MinStrokeSize = 9, EllipseRatio = 10, Spare11 = 11, Spare12 = 12,
        DrawingWidth = 13, DrawingHeight = 14)
    %enumeration(geometry::GeometryComponent, BooleanParameter,
        ShowAllAppliedConstraints = 0, DotRecognition = 1)
    %enumeration(geometry::GeometryComponent, BrushParameter,
        DefaultBrush = 0, ConstraintBrush = 1, PerpendicularBrush = 2, AngleBrush = 3,
        LengthBrush = 4, ParallelBrush = 5)

    %afterConstruction(geometry::GeometryComponent, Component, shareWith(original))
    GeometryComponent();
    %extend {
        GeometryComponent(const geometry::GeometryComponent &original) {
            return static_cast<geometry::GeometryComponent *>(jni::copyComponent(original));
        }
        ~GeometryComponent() { jni::deleteComponent($self); }

        void setConfig(const kx::InputMethodConfig &config) { jni::setConfig(*$self, config); }
        void penUpWithUserParams(int userParams, geometry::GeometryUserParamsListener *listener,
                                 jobject javaListener, float x, float y) {
            jni::penUp(*$self, userParams, listener, javaListener, x, y);
        }
    }

    // These wait for the worker, which waits for the end of a draw.
    %typemap(check) geometry::GeometryComponent *self %{
  if (jni::isInDelegate(*$1)) {
    throwJavaException(jenv, jni::RuntimeException, "A renderer delegate may only read");
    return $null;
  }
%}
    void setPage(nivu::Page *page);
    void clearPage();
    bool setItemInfo(long itemID, const ItemInfo &info);
    bool undo();
    bool redo();
    /// The drawing with its history; getBytes gives what to keep. Strokes that wait settle first,
    /// and the page follows.
    kx::Archive currentState();
    %extend {
        /// From an archive over the kept bytes. The page follows with an update. The listener
        /// rebuilds the application's objects on the ink; null stands for a plain one.
        void setState(const kx::Archive &state, kx::InkItemUserParamsListener *listener) {
            jni::setState(*$self, state, listener);
        }
    }
    %typemap(check) geometry::GeometryComponent *self;

    /// Starts drawing, through the delegate that is set now.
    void initialize();
    void drawFrame();
    kx::InputMethodConfig sketchConfig() const;
    bool isBusy() const;
    void penUp(float x, float y);

    void setBackgroundColor(const nivu::Color &color);
    void setBackgroundImage(int width, int height, void *pixels);
    bool saveCardToTemp();
    bool closePage();

    void setFrame(float x, float y, float width, float height);
    void setMMToPointValue(float value);
    float getMMToPointValue() const;
    void setFitToWidth();
    void setFitToHeight();
    void setBestFit();
    void zoomAt(float x, float y, float factor);
    float zoom() const;
    void setContentOffset(float x, float y);
    void zoomToRect(float x, float y, float width, float height);
    float getVisibleRectX() const;
    float getVisibleRectY() const;
    float getVisibleRectWidth() const;
    float getVisibleRectHeight() const;

    void setCurrentTool(nivu::NIVUTool tool);
    nivu::NIVUTool getCurrentTool() const;
    void setCurrentSelectionTool(NIVU_SELECTION_TOOL tool);
    void setCurrentSelectionMode(NIVU_SELECTION_MODE mode);
    void setBrushWidth(float width);
    void setBrushColor(const nivu::Color &color);
    void setBrushDashed(bool dashed);
    void setSmoothingType(nivu::ParameterizedBrush::Smoothing smoothing);
    void setCurrentBrush(int index);
    void setCurrentBrush(const nivu::Brush &brush);
    void addBrush(const nivu::Brush &brush);
    nivu::List<nivu::Brush> getBrushes() const;

    bool select(long itemID);
    void deselect();
    bool isSelected(long itemID);
    bool selectAll();
    /// True when the item has that measure now.
    bool setItemLength(long itemID, const ItemLength &length);
    ItemLength getItemLength(long itemID);
    ItemInfo getItemInfo(long itemID);
    nivu::Rect getRectForInfoDisplay(long itemID, float width, float height);

    bool canUndo() const;
    bool canRedo() const;
    void clearUndoRedo();
    void saveStrokeAsITF(const nivu::String &path) const;

    %constraintNames(ImplicitDetection, implicitDetected)
    %constraintNames(ExplicitDetection, explicitDetected)
    %constraintNames(ImplicitDisplay, implicitDisplayed)
    %constraintNames(ExplicitDisplay, explicitDisplayed)
    void setBooleanValue(BooleanParameter key, bool value);
    bool booleanValue(BooleanParameter key) const;
    bool setFloatValue(FloatParameter key, float value);
    float floatValue(FloatParameter key) const;
    void valueRange(FloatParameter key, float &min, float &max) const;
    %proxycode %{
  /** The least and the greatest value. */
  public float[] valueRange(int key) {
    pt3 cells = new pt3();
    try {
      valueRange(key, pt3.getCPtr(cells), pt3.getCPtr(cells) + 4);
      return new float[] {cells.getX(), cells.getY()};
    } finally {
      cells.delete();
    }
  }
%}
    void setBrushValue(BrushParameter key, const nivu::ParameterizedBrush &brush);
    nivu::ParameterizedBrush brushValue(BrushParameter key) const;
    void setConstraintColorList(const nivu::List<nivu::Color> &colors);
    nivu::List<nivu::Color> constraintColorList() const;
};

}  // namespace geometry
