/*
 * Takes pen input in view coordinates, has the zoom convert it to page coordinates, and passes it
 * to the current tool. The zoom and the tools live here and share one renderer, and `currentTool`
 * points at one of them.
 */
#include "render/tools/pageinputdispatcher.h"

#include "render/pagerenderer.h"
#include "render/renderlog.h"

namespace nivu {

namespace {

constexpr PartLog log{Log::Setup, "PageInputDispatcher :"};
constexpr float unitsOfLongerSide = 1024;

Page* unlessEmpty(Page* page) {
    return HeldPage(page) ? page : nullptr;
}

}  // namespace

// Takes over the renderer; the zoom and the tools get the plain pointer to the same one.
PageInputDispatcher::PageInputDispatcher(Page* page, PageRenderer* renderer)
    : givenPage(unlessEmpty(page)),
      ownRenderer(renderer),
      ownZoom(page, unitsOfLongerSide, renderer),
      ownPen(page, renderer),
      ownSelector(page, renderer),
      ownEraser(page, renderer),
      ownHand(page) {
    log("constructor :", this);
}

PageInputDispatcher::~PageInputDispatcher() {
    log("destructor :", this);
    // The thread ends first: a delegate may be looking at the zoom, a tool or the renderer.
    if (ownRenderer)
        ownRenderer->endThread();
    // Released here, so that the renderer goes before the zoom and the tools do.
    ownRenderer.reset();
}

void PageInputDispatcher::setPage(Page* page) {
    log(" setPage(", page, ")");
    if (ownRenderer)
        ownRenderer->setPage(page);
    // Only this pointer is filtered; the tools and the zoom get the page as given. The hand is
    // left out, as it keeps no page.
    givenPage = unlessEmpty(page);
    ownPen.setPage(page);
    ownSelector.setPage(page);
    ownEraser.setPage(page);
    ownZoom.setPage(page);
}

void PageInputDispatcher::setCurrentTool(NIVUTool type) {
    switch (type) {
        case NIVUTool::Pen:
        case NIVUTool::OtherPen:
            currentTool = &ownPen;
            break;
        case NIVUTool::Selector:
            currentTool = &ownSelector;
            break;
        case NIVUTool::Eraser:
            currentTool = &ownEraser;
            break;
        case NIVUTool::Hand:
            // The tool in use until now decides what the hand drags, so it is asked before
            // `currentTool` changes.
            if (currentTool->type() == NIVUTool::Selector) {
                ownHand.setHandMode(NIVU_HAND_MODE::MoveSelection);
                ownHand.setHandle(&ownSelector);
            } else {
                ownHand.setHandMode(NIVU_HAND_MODE::MoveView);
                ownHand.setHandle(&ownZoom);
            }
            currentTool = &ownHand;
            break;
    }
    // A type without a case keeps the current tool, which is then configured again.
    currentTool->configureRenderer();
}

void PageInputDispatcher::penDown(float x, float y) {
    // The input has no pressure, so 1 is passed in its place.
    currentTool->penDown(ownZoom.normalizeInput({x, y, 1}));
}

void PageInputDispatcher::penUp(float x, float y) {
    currentTool->penUp(ownZoom.normalizeInput({x, y, 1}));
}

void PageInputDispatcher::penMove(float x, float y) {
    currentTool->penMove(ownZoom.normalizeInput({x, y, 1}));
}

void PageInputDispatcher::clearPage(bool notify) {
    // Erasing works on the selection, so everything is selected first.
    ownSelector.selectAll();
    ownSelector.eraseSelection(notify);
}

}  // namespace nivu
