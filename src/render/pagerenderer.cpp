/*
 * Turns calls from the page, the tools, the zoom and the application into request objects and
 * queues them for the render thread. The methods here do no drawing themselves, so callers get
 * control back once a request is queued. The listener registration follows the held page: it is
 * added when a page is set and removed before that page is replaced or the renderer goes away.
 */
#include "render/pagerenderer.h"

#include "render/renderlog.h"

namespace nivu {

namespace {

constexpr PartLog log{Log::Drawing, "PageRenderer :"};

}  // namespace

PageRenderer::PageRenderer(Page* firstPage) : page(firstPage) {
    // The thread starts before the page can call back, so the first notification finds it running.
    renderThread.startThread();
    if (page)
        page->addListener(this);
}

PageRenderer::~PageRenderer() {
    log("destructor : pageRenderer released");
    // Listening ends first, so that the page does not go on reporting to a renderer whose thread
    // is ending.
    if (page)
        page->removeListener(this);
    endThread();
}

void PageRenderer::setPage(Page* newPage) {
    // This must happen while `page` still holds the old page; after the assignment it could no
    // longer be reached.
    if (page)
        page->removeListener(this);
    page = HeldPage(newPage);
    if (page)
        page->addListener(this);
    notifyPageChanged(newPage);
}

void PageRenderer::notifyCanInitalize() {
    // The request takes the delegate as it is now, so it has to be set before this call.
    renderThread.appendTask(std::make_unique<StartReq>(delegate, page));
}

void PageRenderer::notifyDrawRequest() {
    renderThread.appendTask(std::make_unique<DrawReq>());
}

void PageRenderer::notifyPageModified() {
    renderThread.appendTask(std::make_unique<PageModifiedReq>());
}

void PageRenderer::notifyPageChanged(Page* newPage) {
    // The request holds its own copy of the handle, because it may run after the caller has
    // dropped the page.
    renderThread.appendTask(std::make_unique<PageChangedReq>(HeldPage(newPage)));
}

void PageRenderer::endThread() {
    renderThread.endThread();
}

// The changed area and the ids are ignored; the request just says that the page was modified.
void PageRenderer::modified(Page*, float, float, float, float, const std::vector<long>&) {
    log("page listener callback, drawing page.");
    notifyPageModified();
}

void PageRenderer::saveToTempCallbackResult(Page*, bool success) {
    log("page listener, page saved to temp : ", success);
}

void PageRenderer::saveCallbackResult(Page*, bool success) {
    log("page listener, page saved : ", success);
}

void PageRenderer::saveAsCallbackResult(Page*, bool success) {
    log("page listener, page saved as a new notes file : ", success);
}

void PageRenderer::discardChangesCallbackResult(Page*, bool success) {
    log("page listener, discard changes : ", success);
}

void PageRenderer::notifyTempRendering(SharedPtr<Stroke> stroke) {
    renderThread.appendTask(std::make_unique<TempRenderingReq>(std::move(stroke)));
}

void PageRenderer::notifyBrushChanged(const ParameterizedBrush& brush) {
    renderThread.appendTask(std::make_unique<BrushChangedReq>(brush));
}

void PageRenderer::notifySelectionDraw(_kxReference* const& selection,
                                       const ParameterizedBrush& brush) {
    renderThread.appendTask(std::make_unique<SelectionDrawRequest>(selection, brush));
}

void PageRenderer::notifyFitChanged(glm::mat4 fit, float pageWidth, float pageHeight) {
    renderThread.appendTask(std::make_unique<FitChangedReq>(fit, pageWidth, pageHeight));
}

void PageRenderer::notifyZoomChanged(glm::mat4 zoom) {
    renderThread.appendTask(std::make_unique<ZoomChangedReq>(zoom));
}

void PageRenderer::notifyFrameChanged(float x, float y, float width, float height) {
    renderThread.appendTask(std::make_unique<FrameChangedReq>(x, y, width, height));
}

}  // namespace nivu
