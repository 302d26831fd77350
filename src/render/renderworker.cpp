/*
 * Walks a page in the engine from layers to layout items to strokes and passes what it finds to a
 * delegate, which does the drawing. Page, layer, item and temporary draws are each bracketed by a
 * begin and an end call, and the page stays locked while its contents are read. Strokes are handed
 * over without a brush, so the delegate must have been given the right one before. Page and
 * selection drawing change `brush`, while `toolBrush` keeps the one from `configureForBrush`, to
 * which `tempRender` returns.
 */
#include "render/renderworker.h"

#include <cmath>

#include "document/inkqueries.h"
#include "document/page/pagemutex.h"
#include "document/page/pageprivate.h"
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"
#include "render/rendererdelegate.h"
#include "render/renderlog.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr PartLog log{Log::Drawing, "RenderWorker :"};
constexpr PartLog logDetail{Log::Tools, log.prefix};

struct ItemTags {
    long id = -1;
    Object metadata;
};

ItemTags tagsOf(Reference engine, Reference ink, Reference object) {
    const Object query = newInkQuery(engine, ink);
    if (!call<&InkQueryInterface::selectItem>(engine, query.get(), object, selecting::replace))
        return {};
    const TagCursor item = tagsOver(engine, ink, query.get(), "ItemID");
    if (!item.isValid())
        return {};
    ItemTags tags;
    tags.id = call<&InkTagIteratorInterface::id>(engine, item.get());
    // Looked for once an item id was found: an object without one gets no metadata either.
    if (const TagCursor mark = tagsOver(engine, ink, query.get(), "Constraint"); mark.isValid())
        tags.metadata = {engine, call<&InkTagIteratorInterface::metadata>(engine, mark.get())};
    return tags;
}

void drawArcWithFoci(IRendererDelegate& delegate, const ArcPrimitive& arc, long id) {
    delegate.drawArc(arc, id);
    const double major = arc.maxRadius(), minor = arc.minRadius();
    const double squared = major * major - minor * minor;
    // Distance of the foci from the centre: radii 5 and 3 give the root of 25 - 9, so 4. Where the
    // major radius isn't the greater one, the difference is zero or less, and 0 is taken instead
    // of a root that may not exist.
    const auto reach = static_cast<float>(squared > 0 ? std::sqrt(squared) : 0);
    const Point offset(reach * std::cos(arc.orientation()), reach * std::sin(arc.orientation()));
    const Point first = arc.center() + offset, second = arc.center() - offset;
    delegate.drawCenter(PointPrimitive(first.x(), first.y()), id);
    // For a circle both foci are the centre, which is then drawn once.
    if (second != first)
        delegate.drawCenter(PointPrimitive(second.x(), second.y()), id);
}

const char* orEmpty(const char* text) {
    return text ? text : "";
}

}  // namespace

RenderWorker::RenderWorker(HeldPage page, IRendererDelegate* delegate)
    : engine(EngineFactory::instance()->handle()), page(std::move(page)), delegate(delegate) {}

RenderWorker::~RenderWorker() {
    log("destructor : renderWorker released");
    if (delegate)
        delegate->release();
}

void RenderWorker::initialize() {
    if (delegate)
        delegate->init();
    prepareRendererForTemporaryWrite();
}

void RenderWorker::setRendererDelegate(IRendererDelegate* newDelegate) {
    if (delegate)
        std::exchange(delegate, newDelegate)->release();
}

void RenderWorker::setPage(const HeldPage& newPage) {
    if (newPage == page)
        return log("resetting same page. Nothing done.");
    page = newPage;
    drawPage();
}

void RenderWorker::drawPage() {
    log("drawPage()");
    if (!page)
        return log("No page to display !");
    if (!delegate)
        return;

    // Called before the page is locked, so its duration doesn't hold up others who want the page.
    // The end call comes while the lock is still held.
    delegate->beginModelDrawUpdate();
    const PageMutex lock(*page);
    const Object layout = page.layout(), ink = page.ink();
    {
        // The inner block gives up the cursor before the update ends. Layout and ink go later, but
        // still before the lock, being declared after it.
        Cursor<LayerIteratorInterface> layer(engine, PagePrivate::getLayers(engine, layout.get()));
        if (!layer.isValid())
            log("Page not drawn, no layers in layout.");
        for (; layer.isValid(); layer.advance())
            drawLayer(layer.get(), layout.get(), ink.get());
    }
    delegate->endModelDrawUpdate();
}

void RenderWorker::drawSelection(Reference selection, const ParameterizedBrush& selectionBrush) {
    if (!delegate)
        return;
    delegate->beginTemporaryDraw();
    // Begin and end stay paired without a page, and likewise without a selection: the delegate
    // then gets an empty temporary draw.
    if (!page)
        return delegate->endTemporaryDraw();

    const PageMutex lock(*page);
    if (selection) {
        // Replaces `brush` but not `toolBrush`, so the next `tempRender` with a stroke can find
        // them different and return to the tool's.
        brush = selectionBrush;
        prepareRendererForTemporaryWrite();
        const int32_t count = call<&StrokeListInterface::count>(engine, selection);
        log("  Item has", count, "strokes.");
        for (int32_t i = 0; i < count; ++i) {
            logDetail("    Drawing stroke", i, "of selection.");
            // A stroke that can't be had is skipped here, and the others are still drawn;
            // `drawStrokeLayoutItem` gives up the rest of its item instead.
            if (const Object object{engine, call<&StrokeListInterface::at>(engine, selection, i)})
                drawStroke(object.get(), nullptr);
            else
                log.failure("  Failed to get stroke of the item");
        }
    }
    delegate->endTemporaryDraw();
}

void RenderWorker::tempRender(const SharedPtr<Stroke>& stroke) {
    if (!delegate)
        return;
    // The comparison spares the delegate a `setBrush` for each update of a stroke; the two can
    // differ after a page pen or a selection brush. Before the first `configureForBrush` there is
    // nothing to return to.
    if (stroke && toolBrush && brush != *toolBrush)
        configureForBrush(*toolBrush);
    delegate->beginTemporaryDraw();
    if (stroke)
        delegate->drawPendingStroke(*stroke, -1);
    delegate->endTemporaryDraw();
}

void RenderWorker::setZoom(const glm::mat4& zoom) {
    if (delegate)
        delegate->setZoom(zoom);
}

void RenderWorker::setViewFit(const glm::mat4& fit, float pageWidth, float pageHeight) {
    if (!delegate)
        return;
    delegate->setPageDimensions(pageWidth, pageHeight);
    delegate->setViewFit(fit);
}

void RenderWorker::setFrame(float x, float y, float width, float height) {
    if (delegate)
        delegate->setFrame(x, y, width, height);
}

void RenderWorker::configureForBrush(const ParameterizedBrush& newBrush) {
    // `brush` is assigned first, then `toolBrush` from it. This works too when `newBrush` refers
    // to the value in `toolBrush` itself, as it does from `tempRender`.
    toolBrush = brush = newBrush;
    prepareRendererForTemporaryWrite();
}

void RenderWorker::prepareRendererForTemporaryWrite() {
    if (delegate)
        delegate->setBrush(brush);
}

// `layer` is the iterator at its present position, not an object of its own, so it mustn't advance
// while this runs. Needs a delegate, which `drawPage` has checked.
void RenderWorker::drawLayer(Reference layer, Reference layout, Reference ink) {
    const String name = PagePrivate::getLayerName(engine, layer);
    delegate->beginLayerDraw(name);
    log("  drawing ", name, " layer's background ");
    drawLayerBackground(layer);

    log("  drawing ", name, " layer's layout items. ");
    for (Cursor<LayoutItemIteratorInterface> items(
             engine, call<&LayerIteratorInterface::items>(engine, layer));
         items.isValid(); items.advance()) {
        _kxLayoutItemData item = {};
        if (!call<&LayoutItemIteratorInterface::item>(engine, items.get(), &item))
            continue;
        // Images are not drawn, and of a line pattern nothing is read.
        if (item.type == _kxLayoutItemData::inkItem)
            drawStrokeLayoutItem(item, layout, ink);
        else if (item.type == _kxLayoutItemData::linePatternItem)
            delegate->setLinePattern(LinePattern(LinePattern::None));
    }
    delegate->endLayerDraw(name);
}

void RenderWorker::drawLayerBackground(Reference layer) {
    uint32_t color = 0;
    if (call<&LayerIteratorInterface::backgroundColor>(engine, layer, &color) &&
        Color(color) != Color::TransparentBlack)
        delegate->setBackgroundColor(Color(color));
}

void RenderWorker::drawStrokeLayoutItem(const _kxLayoutItemData& item, Reference layout,
                                        Reference ink) {
    const char* styleName = orEmpty(item.ink.penStyle);
    logDetail("  ... ink style id", styleName);
    logDetail("  ... ink tag id", item.ink.tagId);
    // The layout item holds no strokes, just a tag id; the tag in the ink leads to them.
    const TagCursor tag = tagWithId(engine, ink, item.ink.tagId);
    if (!tag.isValid())
        return log.failure("  Empty tag correspondence");
    const Object objects(engine, call<&InkTagIteratorInterface::items>(engine, tag.get()));
    if (!objects)
        return log.failure("  Failed to get Segment of the item");

    // Set after the objects were found, so an item that fails before this leaves the brush alone.
    // It then serves for the strokes of the whole item.
    configureRendererForPen(styleName, layout);
    const int32_t count = call<&StrokeListInterface::count>(engine, objects.get());
    log("  Item has", count, "strokes.");
    for (int32_t i = 0; i < count; ++i) {
        logDetail("    Drawing stroke", i, "of current item.");
        const Object object(engine, call<&StrokeListInterface::at>(engine, objects.get(), i));
        if (!object)
            return log.failure("  Failed to get stroke of the item");
        drawStroke(object.get(), ink);
    }
}

void RenderWorker::configureRendererForPen(const char* styleName, Reference layout) {
    const _kxString key = terminatedText(styleName);
    const Object value(engine, call<&LayoutInterface::penStyle>(engine, layout, nullptr, &key));
    _kxPenStyle style = {};
    // On failure `brush` stays as it was, and the caller goes on to draw with it.
    if (!call<&PenStyleInterface::style>(engine, value.get(), &style))
        return log.failure("  Failed to get pen(", styleName, ")");
    brush.configureBrush(style.brush, style.width);
    brush.setWidth(style.width);
    brush.setBrushColor(Color(style.color));
    prepareRendererForTemporaryWrite();
}

void RenderWorker::drawStroke(Reference object, Reference ink) {
    const int32_t pointCount = call<&StrokeInterface::pointCount>(engine, object);
    logDetail("    Stroke has", pointCount, "points.");
    // Must come before `beginItemID`, or that call would lack its end. A count of 0 goes on.
    if (pointCount == -1)
        return log.failure(" Invalid stroke");

    const ItemTags tags = ink ? tagsOf(engine, ink, object) : ItemTags();
    delegate->beginItemID(tags.id, tags.metadata.get());
    switch (kxGetType(engine, object)) {
        case type::stroke:
            delegate->drawPendingStroke(Stroke(new StrokePrivate(engine, object)), tags.id);
            break;
        case type::arcPrimitive:
            drawArcWithFoci(*delegate, ArcPrimitive(new ArcPrimitivePrivate(engine, ink, object)),
                            tags.id);
            break;
        case type::linePrimitive:
            delegate->drawLine(LinePrimitive(new LinePrimitivePrivate(engine, object)), tags.id);
            break;
        case type::pointPrimitive:
            delegate->drawPoint(PointPrimitive(new PointPrimitivePrivate(engine, object)), tags.id);
            break;
        // An unknown type is logged but still runs into `endItemID`, so the pair is kept.
        default:
            log.failure("Unhandled stroke type");
    }
    delegate->endItemID(tags.id, tags.metadata.get());
}

}  // namespace nivu
