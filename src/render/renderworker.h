#pragma once

#include <glm/mat4x4.hpp>
#include <optional>

#include "brush/parameterizedbrush.h"
#include "core/sharedptr.h"
#include "render/heldpage.h"

namespace nivu {

class IRendererDelegate;
class Stroke;

/// Turns render requests into calls of the delegate: walks the page's layers and ink in the engine
/// and hands over each thing with its brush and item id. Lives on the render thread. What the
/// engine fails to give is logged and left out.
class RenderWorker {
public:
    /// Without a delegate nothing is drawn.
    RenderWorker(HeldPage page, IRendererDelegate* delegate);
    /// Releases the delegate.
    ~RenderWorker();
    RenderWorker(const RenderWorker&) = delete;
    RenderWorker& operator=(const RenderWorker&) = delete;

    void initialize();
    /// Releases the delegate for another; does nothing when there is none.
    void setRendererDelegate(IRendererDelegate* newDelegate);
    /// Draws the page, unless it is the one it has.
    void setPage(const HeldPage& newPage);

    void drawPage();
    void drawSelection(_kxReference* selection, const ParameterizedBrush& selectionBrush);
    /// With the brush last given to `configureForBrush`, whatever was drawn since.
    void tempRender(const SharedPtr<Stroke>& stroke);

    void setZoom(const glm::mat4& zoom);
    void setViewFit(const glm::mat4& fit, float pageWidth, float pageHeight);
    void setFrame(float x, float y, float width, float height);
    void configureForBrush(const ParameterizedBrush& newBrush);

private:
    using Reference = _kxReference*;

    void prepareRendererForTemporaryWrite();
    void drawLayer(Reference layer, Reference layout, Reference ink);
    void drawLayerBackground(Reference layer);
    void drawStrokeLayoutItem(const _kxLayoutItemData& item, Reference layout, Reference ink);
    void configureRendererForPen(const char* styleName, Reference layout);
    /// Without the ink, the object has no id and no metadata.
    void drawStroke(Reference object, Reference ink);

    const Reference engine;
    HeldPage page;
    ParameterizedBrush brush;  ///< the one that the delegate got last
    std::optional<ParameterizedBrush> toolBrush;
    IRendererDelegate* delegate;
};

}  // namespace nivu
