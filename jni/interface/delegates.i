// The bases of the application's renderer delegates.

%{
#include "component/geometry/geometryrendererdelegate.h"
%}

%typemap(check) nivu::TimeStamp *mTimestamp %{
  if (arg1 && !$1) {
    throwJavaException(jenv, jni::NullPointerException, "nivu::TimeStamp const & reference is null");
    return $null;
  }
%}
%lends(nivu::TimeStamp *mTimestamp, KxTimeStamp)

// A call that the render thread makes in Java, where it draws nothing until it is overridden.
%define %drawing(CLASS, NAME, PARAMETERS...)
%doesNothing(void nivu::CLASS::NAME)
void NAME(PARAMETERS);
%enddef

%define %delegate(CLASS)
CLASS();
CLASS(const CLASS &other);

bool init();
void release();
void setBackgroundColor(const Color &color);
void setPageDimensions(float width, float height);
void setFrame(float x, float y, float width, float height);

%drawing(CLASS, setBrush, const ParameterizedBrush &brush)
%drawing(CLASS, beginModelDrawUpdate, void)
%drawing(CLASS, endModelDrawUpdate, void)
%drawing(CLASS, beginTemporaryDraw, void)
%drawing(CLASS, endTemporaryDraw, void)
%drawing(CLASS, beginLayerDraw, const nivu::String &name)
%drawing(CLASS, endLayerDraw, const nivu::String &name)
%drawing(CLASS, drawPendingStroke, const Stroke &stroke, long itemID)
%drawing(CLASS, drawLine, const LinePrimitive &line, long itemID)
%drawing(CLASS, drawArc, const ArcPrimitive &arc, long itemID)
%drawing(CLASS, drawPoint, const PointPrimitive &point, long itemID)
%drawing(CLASS, drawCenter, const PointPrimitive &focus, long itemID)
%enddef

namespace nivu {

struct ConstraintInfo {
    ConstraintInfo();
    ConstraintInfo(const ConstraintInfo &other);

    int mType;
    bool mNew, mExplicit, mPartial;
    int mID;
    bool mApplied;
    TimeStamp mTimestamp;
};

%nullText(const nivu::LinePrimitive &, "LinePrimitive const & reference is null")
%nullText(const nivu::ArcPrimitive &, "ArcPrimitive const & reference is null")
%nullText(const nivu::PointPrimitive &, "PointPrimitive const & reference is null")

/// Draws what the library tells it, on a thread of the library. It may only read.
///
/// Override what you draw. A page is drawn between beginModelDrawUpdate and endModelDrawUpdate, and
/// the stroke under the pen between the two of a temporary draw. The page is locked meanwhile: wait
/// for no other thread, nor for a lock that one holds while it uses the component.
class IRendererDelegate {
public:
    %delegate(IRendererDelegate)
    void beginItemID(long itemID, void *metadata);
    void endItemID(long itemID, void *metadata);
};

%usualNullText(const nivu::LinePrimitive &)
%usualNullText(const nivu::ArcPrimitive &)
%usualNullText(const nivu::PointPrimitive &)

class ComponentRendererDelegate : public IRendererDelegate {
public:
    ComponentRendererDelegate();
    ComponentRendererDelegate(const ComponentRendererDelegate &other);
};

/// The delegate for a GeometryComponent: it tells which strokes are marks of what holds.
class GeometryRendererDelegate : public ComponentRendererDelegate {
public:
    %delegate(GeometryRendererDelegate)
    %drawing(GeometryRendererDelegate, beginConstraintDraw, ConstraintInfo constraint)
    %drawing(GeometryRendererDelegate, endConstraintDraw, void)
};

}  // namespace nivu
