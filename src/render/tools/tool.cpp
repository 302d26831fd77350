/*
 * Passes the calls of a public tool on to its private part, where virtual dispatch picks the
 * behaviour of the pen, the selector or another tool. The handle keeps no state but that shared
 * pointer, so a brush set through one copy holds for the others.
 */
#include "render/tools/tool.h"

#include "render/tools/toolprivate.h"

namespace nivu {

NIVUTool ToolHandle::type() const {
    return d->type();
}

void ToolHandle::setPage(Page* page) {
    d->setPage(page);
}

void ToolHandle::configureRenderer() {
    d->configureRenderer();
}

void ToolHandle::penDown(const pt3& point) {
    d->penDown(point);
}

void ToolHandle::penMove(const pt3& point) {
    d->penMove(point);
}

void ToolHandle::penUp(const pt3& point) {
    d->penUp(point);
}

void ToolHandle::penAbort() {
    d->penAbort();
}

void ToolHandle::setParameterizedBrush(const ParameterizedBrush& brush) {
    d->setParameterizedBrush(brush);
}

void ToolHandle::setWidth(float width) {
    d->setWidth(width);
}

void ToolHandle::setColor(const Color& color) {
    d->setColor(color);
}

void ToolHandle::setSmoothingType(ParameterizedBrush::Smoothing smoothing) {
    d->setSmoothingType(smoothing);
}

}  // namespace nivu
