#pragma once

#include <vector>

#include "render/heldpage.h"
#include "render/renderthread.h"
#include "render/tools/tool.h"
#include "render/zoom.h"

namespace nivu {

class IRendererDelegate;

/// Draws a page through the application's delegate, on a thread of its own. It listens to the page,
/// the zoom and the tools; requests that pile up are merged, and none waits for a draw.
///
///   1. Give it a delegate and call `notifyCanInitalize`. Until then all requests wait.
///   2. Ask for a draw at the start, and after storing ink. It draws unasked only on another page,
///      and when ink was deleted, or a deletion undone, outside a commit.
///   3. Destroy it on another thread than its own, and not while holding the page's lock: it waits
///      for the draw that is running. Draws that have not begun are dropped.
///
/// Notifications may come from any thread; page, delegate, start and end are one thread's matter.
class PageRenderer : public IPageListener, public IZoomListener, public ISelectorListener {
public:
    /// It keeps a copy of the handle. A null pointer and an empty handle are no page.
    explicit PageRenderer(Page* page);
    ~PageRenderer() override;

    virtual void setPage(Page* newPage);
    /// Not owned. Only the one that is set at the start is ever called.
    void setRendererDelegate(IRendererDelegate* newDelegate) { delegate = newDelegate; }
    IRendererDelegate* getRendererDelegate() const { return delegate; }

    void notifyCanInitalize();
    void notifyDrawRequest();
    void notifyPageModified();
    void notifyPageChanged(Page* newPage);
    /// Ends the thread for good, as the destructor would and under its conditions. Afterwards the
    /// delegate is released, and is never called again.
    void endThread();

    // What the page tells it

    void modified(Page*, float, float, float, float, const std::vector<long>&) override;
    void saveToTempCallbackResult(Page*, bool success) override;
    void saveCallbackResult(Page*, bool success) override;
    void saveAsCallbackResult(Page*, bool success) override;
    void discardChangesCallbackResult(Page*, bool success) override;

    // What the tools and the zoom tell it

    void notifyTempRendering(SharedPtr<Stroke> stroke) override;
    void notifyBrushChanged(const ParameterizedBrush& brush) override;
    void notifySelectionDraw(_kxReference* const& selection,
                             const ParameterizedBrush& brush) override;
    void notifyFitChanged(glm::mat4 fit, float pageWidth, float pageHeight) override;
    void notifyZoomChanged(glm::mat4 zoom) override;
    void notifyFrameChanged(float x, float y, float width, float height) override;

private:
    HeldPage page;
    RenderThread renderThread{true};
    IRendererDelegate* delegate = nullptr;
};

}  // namespace nivu
