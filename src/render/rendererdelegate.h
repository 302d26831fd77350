#pragma once

#include <glm/mat4x4.hpp>

namespace nivu {

class ArcPrimitive;
class Color;
class LinePattern;
class LinePrimitive;
class ParameterizedBrush;
class PointPrimitive;
class String;
class Stroke;

/// What an application implements to get a page drawn; the library draws no pixel itself. Override
/// what you draw. All calls come one at a time on the renderer's thread, and what is passed by
/// reference lives for the call only.
///
/// A full draw, under the page's lock from the first layer to the closing bracket:
///
///   beginModelDrawUpdate
///     beginLayerDraw, perhaps setBackgroundColor
///       setBrush, and for each thing in that brush: beginItemID, one draw call, endItemID
///     endLayerDraw
///   endModelDrawUpdate
///
/// Between `beginTemporaryDraw` and `endTemporaryDraw` comes either the stroke under the pen, in
/// the brush that was set last, or the selection with its brush and item brackets, or nothing.
///
/// Ink is in page units: the page's longer side measures 1024, and y grows downwards. A point lies
/// at zoom * fit * (x - 512, 512 - y), in pixels from the frame's centre with y upwards.
class IRendererDelegate {
public:
    virtual ~IRendererDelegate() = default;

    /// The first call. Its result is not used.
    virtual bool init() { return false; }
    /// The last call; the delegate may delete itself here, and must live until then.
    virtual void release() {}

    virtual void setBrush(const ParameterizedBrush& /*brush*/) {}
    virtual void setBackgroundColor(const Color& /*color*/) {}
    virtual void setLinePattern(const LinePattern& /*pattern*/) {}

    /// In millimetres; comes right before `setViewFit`.
    virtual void setPageDimensions(float /*width*/, float /*height*/) {}
    virtual void setFrame(float /*x*/, float /*y*/, float /*width*/, float /*height*/) {}
    virtual void setViewFit(glm::mat4 /*fit*/) {}
    virtual void setZoom(glm::mat4 /*zoom*/) {}

    virtual void beginModelDrawUpdate() {}
    virtual void endModelDrawUpdate() {}
    virtual void beginTemporaryDraw() {}
    virtual void endTemporaryDraw() {}
    virtual void beginLayerDraw(const String& /*name*/) {}
    virtual void endLayerDraw(const String& /*name*/) {}

    // The item id is -1 for what is temporary or selected, and for ink without one.

    /// Any stroke, stored or not. A post-storage `Pipeline` gives its widths.
    virtual void drawPendingStroke(const Stroke& /*stroke*/, long /*itemID*/) {}
    virtual void drawLine(const LinePrimitive& /*line*/, long /*itemID*/) {}
    virtual void drawArc(const ArcPrimitive& /*arc*/, long /*itemID*/) {}
    virtual void drawPoint(const PointPrimitive& /*point*/, long /*itemID*/) {}
    /// Follows `drawArc`: twice for the foci of an ellipse, once for the centre of a circle.
    virtual void drawCenter(const PointPrimitive& /*focus*/, long /*itemID*/) {}

    /// The metadata is the engine's JSON object of the item's "Constraint" tag, or null. It is
    /// good until `endItemID` returns.
    virtual void beginItemID(long /*itemID*/, void* /*metadata*/) {}
    virtual void endItemID(long /*itemID*/, void* /*metadata*/) {}
};

}  // namespace nivu
