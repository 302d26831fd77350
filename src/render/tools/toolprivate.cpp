/*
 * Does the groundwork that the tools build on: pen events become points in the pipeline, and the
 * listener is shown the stroke after a pen down or move. A pen down starts afresh by setting the
 * brush, and a pen up adds its point without showing it. Ink and layout are fetched from the page
 * at first need and kept until `setPage`.
 */
#include "render/tools/toolprivate.h"

#include <cmath>

#include "render/renderlog.h"

namespace nivu {

namespace {

constexpr PartLog log{Log::Tools, "ToolPrivate :"};
constexpr float fullPressure = 1;

bool isFinite(const pt3& point) {
    return std::isfinite(point.x) && std::isfinite(point.y);
}

}  // namespace

ToolPrivate::ToolPrivate(Page* page, IToolListener* listener, Pipeline::Type chain)
    : engine(EngineFactory::instance()->handle()),
      page(page),
      pipeline(chain, brush),
      listener(listener) {}

void ToolPrivate::setPage(Page* newPage) {
    // These came from the old page; without the reset, `loadInk` and `loadLayout` would go on
    // using them.
    ink.reset();
    layout.reset();
    page = HeldPage(newPage);
}

void ToolPrivate::configureRenderer() {
    pipeline.setBrush(brush);
    if (listener)
        listener->notifyBrushChanged(brush);
}

void ToolPrivate::penDown(const pt3& point) {
    log("penDown x=", point.x, " y=", point.y);
    configureRenderer();  // empties the pipeline
    addPoint(point);
    updateTempRendering();
}

void ToolPrivate::penMove(const pt3& point) {
    log("penMove x=", point.x, " y=", point.y);
    addPoint(point);
    updateTempRendering();
}

void ToolPrivate::penUp(const pt3& point) {
    log("penUp x=", point.x, " y=", point.y);
    addPoint(point);
}

void ToolPrivate::penAbort() {
    log("penAbort");
}

void ToolPrivate::setParameterizedBrush(const ParameterizedBrush& newBrush) {
    // Only the stored brush changes here, not the pipeline; `brushWasSet` lets a subclass react,
    // as the pen does by giving up its tag.
    brush = newBrush;
    brushWasSet();
}

void ToolPrivate::setWidth(float width) {
    brush.setWidth(width);
    brushWasSet();
}

void ToolPrivate::setColor(const Color& color) {
    brush.setBrushColor(color);
    brushWasSet();
}

void ToolPrivate::setSmoothingType(ParameterizedBrush::Smoothing smoothing) {
    brush.setSmoothingType(smoothing);
    brushWasSet();
}

bool ToolPrivate::loadInk() {
    log("loadInk()");
    if (ink) {
        log("  Ink was already loaded.");
        return true;
    }
    log("  mPage :", " priv :", page ? "ok" : "NULL");
    // When this gives null, nothing is kept, and the next call asks the page again.
    ink = page.ink();
    if (ink)
        log("  Ink successfully loaded.");
    return static_cast<bool>(ink);
}

bool ToolPrivate::loadLayout() {
    log("loadLayout()");
    if (layout) {
        log("  Layout was already loaded.");
        return true;
    }
    log("  mPage :", " priv :", page ? "ok" : "NULL");
    layout = page.layout();
    return static_cast<bool>(layout);
}

void ToolPrivate::addPoint(const pt3& point) {
    if (isFinite(point))
        pipeline.lineTo(point.x, point.y, fullPressure);
}

void ToolPrivate::updateTempRendering() {
    if (!listener)
        return;
    // Runs the whole stroke again on each event, which is spared above when nobody listens.
    pipeline.replay();
    listener->notifyTempRendering(pipeline.takePreStorageResult());
}

}  // namespace nivu
