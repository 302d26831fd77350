#pragma once

#include <memory>

#include "render/tools/eraser.h"
#include "render/tools/hand.h"
#include "render/tools/pen.h"
#include "render/tools/selector.h"
#include "render/zoom.h"

namespace nivu {

class PageRenderer;

/// Where pen input on a page comes in. Owns the zoom, the four tools and the renderer, and gives
/// each pen event, mapped from pixels to page units, to the current tool.
///
///   1. Make it with a page and a new renderer of that page, and give its zoom the frame.
///   2. Pass the pen's events on. `penUp` never stores: for that, call the pen's own `penUp` with
///      the point from `zoom()->normalizeInput`, and then ask the renderer for a draw.
///   3. Hold the `PageMutex` around a pen up that stores, selects or erases, and `clearPage`.
///   4. Destroy it while not holding that lock: it waits for the draw that is running.
///
/// It is used by one thread at a time.
class PageInputDispatcher {
public:
    /// Both may be null. It deletes the renderer.
    PageInputDispatcher(Page* page, PageRenderer* renderer);
    virtual ~PageInputDispatcher();
    PageInputDispatcher(const PageInputDispatcher&) = delete;
    PageInputDispatcher& operator=(const PageInputDispatcher&) = delete;

    /// Renderer, zoom and tools keep copies of the handle. An empty handle is no page.
    virtual void setPage(Page* page);

    /// The pen at first. An unknown type leaves the tool as it is.
    void setCurrentTool(NIVUTool type);
    NIVUTool getCurrentTool() const { return currentTool->type(); }

    virtual void penDown(float x, float y);
    virtual void penUp(float x, float y);
    virtual void penMove(float x, float y);
    void abortStroke() { currentTool->penAbort(); }

    /// Deletes all that is on the page, in any layer. `notify` as in `Selector::eraseSelection`.
    void clearPage(bool notify);

    /// The pointer that it was given, or null for no page.
    Page* page() const { return givenPage; }
    PageRenderer* renderer() const { return ownRenderer.get(); }
    Zoom* zoom() { return &ownZoom; }
    Pen* pen() { return &ownPen; }
    Selector* selector() { return &ownSelector; }
    Eraser* eraser() { return &ownEraser; }
    Hand* hand() { return &ownHand; }

private:
    Page* givenPage;
    std::unique_ptr<PageRenderer> ownRenderer;
    Zoom ownZoom;
    Pen ownPen;
    Selector ownSelector;
    Eraser ownEraser;
    Hand ownHand;
    Tool* currentTool = &ownPen;
};

}  // namespace nivu
