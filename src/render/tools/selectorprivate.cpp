/*
 * Turns a finished stroke into a selection of the page's ink. At pen up the pipeline is replayed,
 * `candidateItems` gathers what the layer allows, `applyGesture` applies the trail either to these
 * candidates or to the new selection, and `combineWith` brings the two together under the current
 * mode; then the listener is shown the result. `selection` outlives the gesture, so that
 * `selectedTags` and `eraseSelection` can use it until the next selection or page.
 */
#include "render/tools/selectorprivate.h"

#include <algorithm>
#include <cmath>

#include "document/inkqueries.h"
#include "document/page/pageprivate.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr float tapRadius = 15;
constexpr float trailWidthsPerRadius = 10;

// Coordinates lie flat as x, y, x, y, so the last x is second from the end. Ends at (40, 10) and
// (10, 50) give x 10, y 10, width 30 and height 40, whichever way the stroke was drawn. The trail
// must hold a point.
_kxRectangle spannedByEnds(const GraphicPath& trail) {
    const float x0 = trail.xy[0], y0 = trail.xy[1];
    const float x1 = trail.xy[trail.xy.size() - 2], y1 = trail.xy.back();
    return {std::min(x0, x1), std::min(y0, y1), std::abs(x0 - x1), std::abs(y0 - y1)};
}

/// Stops at the first circle that the engine refuses.
void selectAlong(Reference engine, Reference selection, const GraphicPath& trail) {
    for (std::size_t i = 0; i < trail.widths.size(); ++i) {
        // Point 3 has its x at index 6 and its y at 7; a trail width of 30 there gives a radius of
        // 3.
        const _kxCircle circle = {trail.xy[2 * i], trail.xy[2 * i + 1],
                                  trail.widths[i] / trailWidthsPerRadius};
        if (!call<&SelectionInterface::selectCircle>(engine, selection, &circle, selecting::add))
            return;
    }
}

}  // namespace

SelectorPrivate::SelectorPrivate(Page* page, ISelectorListener* listener)
    : ToolPrivate(page, listener, Pipeline::Type::Full), selectorListener(listener) {
    brush.configureBrush(Brush::BrushType::DrawingPencil, brush.width());
    brush.setBrushColor(Color::Blue);
    pipeline.setBrush(brush);
}

void SelectorPrivate::setPage(Page* newPage) {
    // The selection belongs to the old page, so it goes before the page is replaced.
    selection.reset();
    ToolPrivate::setPage(newPage);
}

void SelectorPrivate::penUp(const pt3& point) {
    selectByStroke(point);
    show(selection.get());
}

bool SelectorPrivate::selectNone() {
    return beginSelection() && call<&SelectionInterface::clear>(engine, selection.get());
}

bool SelectorPrivate::selectAll() {
    return beginSelection() && call<&SelectionInterface::selectAll>(engine, selection.get());
}

void SelectorPrivate::selectTag(long tagID) {
    if (beginSelection()) {
        const Object tagged = newInkQuery(engine, ink.get());
        if (call<&InkQueryInterface::selectTag>(engine, tagged.get(), tagID, selecting::replace))
            combineWith(tagged.get());
    }
    show(selection.get());
}

std::vector<long> SelectorPrivate::selectedTags(const String& tagName) const {
    if (!selection)
        return {};
    // `ink` is set here: a selection exists only after `beginSelection` has loaded the ink, and
    // `setPage` drops both.
    const Object selected = inkQueryOf(selection);
    std::vector<long> ids;
    for (TagCursor tag = tagsOver(engine, ink.get(), selected.get(), tagName.c_str());
         tag.isValid(); tag.advance())
        ids.push_back(call<&InkTagIteratorInterface::id>(engine, tag.get()));
    return ids;
}

void SelectorPrivate::eraseSelection(bool notify) {
    if (!selection)
        return;
    call<&PageInterface::erase>(engine, page.enginePage().get(), selection.get());
    if (notify)
        show(nullptr);
}

void SelectorPrivate::selectByStroke(const pt3& lastPoint) {
    // Named with its class, since a plain call would come back to this class's `penUp` and never
    // end.
    ToolPrivate::penUp(lastPoint);
    if (!beginSelection())
        return;
    pipeline.replay();
    // A selection that nothing has touched would take all candidates: so it is combined with them
    // only when every step before has worked.
    const Object candidates = candidateItems();
    if (candidates && applyGesture(*pipeline.result(), candidates.get()))
        combineWith(candidates.get());
}

Object SelectorPrivate::inkQueryOf(const Object& someSelection) const {
    return {engine, call<&PageSelectionInterface::inkQuery>(engine, someSelection.get())};
}

void SelectorPrivate::show(Reference shown) const {
    if (selectorListener)
        selectorListener->notifySelectionDraw(shown, brush);
}

/// A new object each time: the renderer may still be drawing the last one.
bool SelectorPrivate::beginSelection() {
    selection.reset();
    if (loadInk())
        selection = newSelection(engine, page.enginePage().get());
    return static_cast<bool>(selection);
}

/// An ink query of what a gesture may select; null when that is nothing.
Object SelectorPrivate::candidateItems() {
    const Object candidates = newSelection(engine, page.enginePage().get());
    bool filled = false;
    if (layer.isEmpty()) {
        filled = call<&SelectionInterface::selectAll>(engine, candidates.get());
    } else if (loadLayout()) {
        const Cursor<LayerIteratorInterface> found(
            engine, PagePrivate::getLayer(engine, layout.get(), layer.c_str()));
        filled = found.isValid() && call<&PageSelectionInterface::restrictToLayer>(
                                        engine, candidates.get(), found.get(), selecting::replace);
    }
    return filled ? inkQueryOf(candidates) : Object();
}

/// A tap narrows the candidates down; the other gestures fill the selection.
bool SelectorPrivate::applyGesture(const GraphicPath& trail, Reference candidates) {
    // Guards the reads of the first and the last point below.
    if (trail.widths.empty())
        return false;
    switch (gesture) {
        case NIVU_SELECTION_TOOL::Tap: {
            // The selection stays untouched, so that combining takes over the candidates left in
            // the circle. Only the first point of the stroke counts.
            const _kxCircle circle = {trail.xy[0], trail.xy[1], tapRadius};
            return call<&InkQueryInterface::restrictToCircle>(engine, candidates, &circle,
                                                              selecting::add);
        }
        case NIVU_SELECTION_TOOL::Lasso:
            // The count is of points, not of floats: 8 coordinates are passed as 4 corners.
            return call<&SelectionInterface::selectPolygon>(
                engine, selection.get(), trail.xy.data(), static_cast<int32_t>(trail.widths.size()),
                selecting::add);
        case NIVU_SELECTION_TOOL::Circles:
            // Clearing counts as touching the selection, so when no circle adds anything,
            // combining does not take all candidates. It also replaces the object, so
            // `selection.get()` must be read afterwards.
            if (!selectNone())
                return false;
            selectAlong(engine, selection.get(), trail);
            return true;
        case NIVU_SELECTION_TOOL::Rectangle: {
            const _kxRectangle rectangle = spannedByEnds(trail);
            return call<&SelectionInterface::selectRectangle>(engine, selection.get(), &rectangle,
                                                              selecting::add);
        }
        default:
            return false;
    }
}

void SelectorPrivate::combineWith(Reference query) {
    // The query acts on the selection itself, so nothing is assigned back. The temporary lives
    // until the call returns.
    call<&SelectionInterface::combine>(engine, inkQueryOf(selection).get(), query,
                                       static_cast<int32_t>(mode));
}

}  // namespace nivu
