// The layers and the background of a page.

#include <cstring>

#include "document/inkqueries.h"
#include "document/page/pageprivate.h"
#include "hwr/documentengine.h"

namespace nivu {

using namespace engineapi;

namespace {

// Layers are found again by these names, so a changed name would leave the layers of existing
// pages unfound.
constexpr const char* defaultLayer = "Default";
constexpr const char* backgroundLayer = "Background";
// This type is the mark of the line pattern item; a background image is appended without one, so
// removeLinePattern() passes over it.
constexpr const char* linePatternMimeType = "application/json";

bool appendBackgroundItem(Reference engine, Reference layer, float width, float height,
                          const char* mimeType) {
    _kxLayoutItemData item = {};
    item.type = _kxLayoutItemData::imageItem;
    item.image = {"seyes", {0, 0, width, height}, nullptr, mimeType};
    return call<&LayerIteratorInterface::appendItem>(engine, layer, &item);
}

bool standsOnLinePattern(Reference engine, Reference items) {
    _kxLayoutItemData item = {};
    // The null test guards strcmp(), as setBackgroundImage() appends items that have no MIME type.
    return call<&LayoutItemIteratorInterface::item>(engine, items, &item) &&
           item.type == _kxLayoutItemData::imageItem && item.image.mimeType &&
           std::strcmp(item.image.mimeType, linePatternMimeType) == 0;
}

}  // namespace

Reference PagePrivate::getLayer(Reference engine, Reference layout, const char* name) {
    const _kxString text = terminatedText(name);
    return call<&LayoutInterface::layer>(engine, layout, nullptr, &text);
}

Reference PagePrivate::getLayers(Reference engine, Reference layout) {
    return call<&LayoutInterface::layers>(engine, layout);
}

String PagePrivate::getLayerName(Reference engine, Reference layer) {
    return readText([&](_kxString* text) {
        return call<&LayerIteratorInterface::name>(engine, layer, nullptr, text);
    });
}

bool PagePrivate::appendLayerWithName(Reference engine, Reference layout, const char* name) {
    const _kxString text = terminatedText(name);
    if (call<&LayoutInterface::appendLayer>(engine, layout, nullptr, &text))
        return true;
    Log(Log::StrokeLoss) << "Failed to add layer " << name << " ( "
                         << EngineFactory::instance()->errorString() << " ) ";
    return false;
}

Reference PagePrivate::getOrCreateLayer(Reference engine, Reference layout, const char* name) {
    // The cursor gives up its reference when this method returns, so the caller gets one of its
    // own. After an append the layer is looked up afresh, since the first iterator found nothing;
    // if the append failed, the caller gets an iterator at its end.
    const Cursor<LayerIteratorInterface> found(engine, getLayer(engine, layout, name));
    if (found.isValid())
        return kxAcquireObject(engine, found.get());
    if (appendLayerWithName(engine, layout, name))
        setLayerBackgroundColor(engine, layout, name, Color::TransparentBlack);
    return getLayer(engine, layout, name);
}

bool PagePrivate::setLayerBackgroundColor(Reference engine, Reference layout, const char* name,
                                          const Color& color) {
    const Object layer(engine, getLayer(engine, layout, name));
    return call<&LayerIteratorInterface::setBackgroundColor>(engine, layer.get(), color.packed());
}

bool PagePrivate::setBackgroundColor(const Color& color) {
    const Object layers(engine, acquireDelivered(layout));
    if (!setLayerBackgroundColor(engine, layers.get(), defaultLayer, color))
        return false;
    tellAllModified();
    return true;
}

bool PagePrivate::setBackgroundImage(int width, int height, void*) {
    const Object layers(engine, acquireDelivered(layout));
    const Object layer(engine, getOrCreateLayer(engine, layers.get(), backgroundLayer));
    return appendBackgroundItem(engine, layer.get(), static_cast<float>(width),
                                static_cast<float>(height), nullptr);
}

bool PagePrivate::setLinePattern(float width, float height, LinePattern) {
    const Object layers(engine, acquireDelivered(layout));
    const Object layer(engine, getOrCreateLayer(engine, layers.get(), backgroundLayer));
    // The old item goes first: were the new one already there, removeLinePattern() could not tell
    // the two apart. When the removal fails nothing is appended, so a second pattern item does not
    // join the first.
    return removeLinePattern(layer.get()) &&
           appendBackgroundItem(engine, layer.get(), width, height, linePatternMimeType);
}

/// True too when there was none.
bool PagePrivate::removeLinePattern(Reference layer) {
    Cursor<LayoutItemIteratorInterface> item(engine,
                                             call<&LayerIteratorInterface::items>(engine, layer));
    while (item.isValid() && !standsOnLinePattern(engine, item.get()))
        item.advance();
    // An iterator still in hand has passed all items, so there is nothing to erase. A null one
    // means that the search did not finish, or never began, and an old pattern may remain; false
    // then keeps setLinePattern() from adding another.
    if (!item.isValid())
        return item.get() != nullptr;  // a cursor lets go of an iterator that is stuck
    // The engine erases what a selection holds; this one is new and takes the single item, so the
    // other items of the layer stay.
    const Object selection = newSelection(engine, page.get());
    return call<&PageSelectionInterface::selectLayoutItem>(engine, selection.get(), item.get(),
                                                           selecting::replace) &&
           call<&PageInterface::erase>(engine, page.get(), selection.get());
}

void PagePrivate::initializeLayout(float width, float height, LinePattern,
                                   const Color& background) {
    Log(Log::Setup) << "PagePrivate :"
                    << "Initialize page layout";
    const Object layers(engine, acquireDelivered(layout));
    if (!layers)
        return;
    call<&LayoutInterface::setExtent>(engine, layers.get(), 0.0f, 0.0f, width, height);
    // A page that has layers gets the new extent alone; its colour and pattern stay. For an empty
    // one the order counts: setBackgroundColor() finds the default layer by name, so it must be
    // there first. Its own report goes out before the pattern is in place; the one at the end
    // covers that.
    if (call<&LayoutInterface::layerCount>(engine, layers.get()) == 0) {
        appendLayerWithName(engine, layers.get(), defaultLayer);
        setBackgroundColor(background);
        setLinePattern(width, height, LinePattern(LinePattern::SmallSquares));
    }
    tellAllModified();
}

String PagePrivate::addObject(const String& name, const String& text) {
    // The name follows the prefix directly: "/7" gives objects/7, while "7" gives objects7. The
    // same name leads to the same key each time.
    const String key = String("objects") + name;
    const _kxString keyText = argument(key), valueText = argument(text);
    const bool isStored = call<&DocumentInterface::putObject>(
        engine, document.get(), nullptr, &keyText, &valueText, nullptr, nullptr);
    return isStored ? key : String();
}

}  // namespace nivu
