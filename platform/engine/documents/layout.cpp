/*
 * Lets callers read and change the layout of a page: its extent, its layers with their items, and
 * its named pen and font styles. A Layout owns none of this; it reaches the page's content through
 * a PageView and takes the view's lock for reading or changing in each operation. Layers are
 * handed out as an iterator over layer indexes, which looks up the layer again on each call, and
 * the items of a layer as an iterator over a list gathered beforehand. Styles are returned as
 * StyleValue objects with copies of their own.
 */
#include "documents/layout.h"

#include <numeric>

#include "module.h"

namespace kelantor {

namespace {

/// A style, or that there is none.
class StyleValue : public Object {
public:
    using Style = std::variant<std::monostate, PenStyle, FontStyle>;

    explicit StyleValue(Style value) : Object(type::styleValue), value(std::move(value)) {}

    int32_t kind() const {
        // Counts on the order of the variant: no style is index 0, a pen style 1 and a font style
        // 2, added to the constant for no value. Reordering the alternatives would change the
        // kinds that callers see.
        return engineapi::ValueInterface::noValue + static_cast<int32_t>(value.index());
    }

    void penStyle(_kxPenStyle* style) const {
        const auto* pen = std::get_if<PenStyle>(&value);
        if (!pen)
            throw Failure{error::noSuchElement};
        // The text pointers lead into this object, so they hold only as long as it lives.
        required(style) = {pen->brush.c_str(), pen->smoothing.c_str(), pen->width, pen->color};
    }

private:
    const Style value;
};

class Layout : public Object {
public:
    explicit Layout(PageView view) : Object(type::layout), view(std::move(view)) {}

    void setExtent(float xMin, float yMin, float xMax, float yMax) {
        const auto lock = view.lockToChange();
        view.content().changeSettings().extent = {xMin, yMin, xMax, yMax};
    }

    int32_t layerCount() const {
        const auto lock = view.lockToRead();
        return static_cast<int32_t>(view.content().layers().size());
    }

    // The iterator starts at the named layer and goes on through those after it: the second of
    // three layers gives the indexes 1 and 2. An unknown name falls back to the number of layers,
    // which gives an iterator that is at its end from the start and not a failure.
    Ref<Object> layer(Reference charset, const _kxString* name) const {
        const auto lock = view.lockToRead();
        return layersFrom(view.content()
                              .layerNamed(storedText(charset, name))
                              .value_or(view.content().layers().size()));
    }

    Ref<Object> layers() const {
        const auto lock = view.lockToRead();
        return layersFrom(0);
    }

    void appendLayer(Reference charset, const _kxString* name) {
        const auto lock = view.lockToChange();
        view.content().appendLayer(storedText(charset, name));
    }

    Ref<Object> penStyle(Reference charset, const _kxString* key) const {
        return style(&LayoutSettings::penStyles, storedText(charset, key));
    }

    void addPenStyle(Reference charset, const _kxString* key, const _kxPenStyle* style) {
        // The strings of the record are copied here, before addStyle takes the lock.
        const _kxPenStyle& pen = required(style);
        addStyle(&LayoutSettings::penStyles, storedText(charset, key),
                 PenStyle{storedText(pen.brush), storedText(pen.smoothing), pen.width, pen.color});
    }

    Ref<Object> fontStyle(Reference charset, const _kxString* key) const {
        return style(&LayoutSettings::fontStyles, storedText(charset, key));
    }

    void addFontStyle(Reference charset, const _kxString* key, const _kxFontStyle* style) {
        const _kxFontStyle& font = required(style);
        addStyle(&LayoutSettings::fontStyles, storedText(charset, key),
                 FontStyle{storedText(font.family), font.weight, font.size, font.lineHeight,
                           storedText(font.style), storedText(font.variant)});
    }

private:
    // The caller must hold the lock, and first may be at most the number of layers, or the
    // unsigned subtraction would wrap round. Four layers and first 1 give the indexes 1, 2, 3.
    Ref<Object> layersFrom(size_t first) const {
        std::vector<size_t> indexes(view.content().layers().size() - first);
        std::iota(indexes.begin(), indexes.end(), first);
        return make<LayerIterator>(view, std::move(indexes));
    }

    // The member pointer picks the pen or the font styles, so both share one lookup. A missing key
    // is not a failure: the result is a StyleValue without a style, which callers tell by its
    // kind.
    template <class Styles>
    Ref<Object> style(Styles LayoutSettings::*kind, const std::string& key) const {
        const auto lock = view.lockToRead();
        const Styles& styles = view.content().settings().*kind;
        const auto found = styles.find(key);
        return make<StyleValue>(found == styles.end() ? StyleValue::Style() : found->second);
    }

    template <class Styles, class Style>
    void addStyle(Styles LayoutSettings::*kind, std::string key, Style style) {
        const auto lock = view.lockToChange();
        // A key that is taken is refused, so adding never replaces a style. The check reads
        // through settings, and changeSettings is called only once the style is sure to go in.
        if ((view.content().settings().*kind).contains(key))
            throw Failure{error::invalidOperation};
        (view.content().changeSettings().*kind).emplace(std::move(key), std::move(style));
    }

    const PageView view;
};

/// The data of an image is not kept: nothing says how long it is.
LayoutItem layoutItemOf(const _kxLayoutItemData& record) {
    LayoutItem item;
    item.type = record.type;
    // The type decides which part of the record is read: ink items use ink, while images and line
    // patterns share image. Any other type drops out of the switch and fails.
    switch (record.type) {
        case _kxLayoutItemData::inkItem:
            item.tagId = record.ink.tagId;
            item.penStyle = storedText(record.ink.penStyle);
            item.fontStyle = storedText(record.ink.fontStyle);
            return item;
        case _kxLayoutItemData::imageItem:
        case _kxLayoutItemData::linePatternItem:
            item.name = storedText(record.image.name);
            item.box = record.image.box;
            // A missing MIME type stays unset, so that LayoutItemIterator::item can give it back
            // as null and not as an empty text.
            if (record.image.mimeType)
                item.mimeType = storedText(record.image.mimeType);
            return item;
    }
    throw Failure{error::invalidOption};
}

}  // namespace

Ref<Object> layoutOf(PageView view) {
    return make<Layout>(std::move(view));
}

// Reads the layer by its index at the time of the call, so the name is the present one and not
// that from when the iterator was made.
void LayerIterator::name(Reference charset, _kxString* name) const {
    const auto lock = view.lockToRead();
    giveText(charset, name, view.content().layers()[current()].name);
}

void LayerIterator::backgroundColor(uint32_t* color) const {
    const auto lock = view.lockToRead();
    required(color) = view.content().layers()[current()].color;
}

void LayerIterator::setBackgroundColor(uint32_t color) {
    const auto lock = view.lockToChange();
    view.content().setLayerColor(current(), color);
}

Ref<Object> LayerIterator::items() const {
    const auto lock = view.lockToRead();
    std::vector<PlacedLayoutItem> items;
    // Past the last layer the result is an empty list, so the items of a layer looked up by an
    // unknown name can be asked for without a failure.
    if (!isAtEnd())
        for (const auto& [place, item] : view.content().layers()[current()].items)
            items.push_back({current(), place, item});
    return make<LayoutItemIterator>(view, std::move(items));
}

void LayerIterator::appendItem(const _kxLayoutItemData* item) {
    const auto lock = view.lockToChange();
    // The new item is performed as a step of the page's history and not written into the layer
    // directly. The step is built under the same lock, so the layer cannot change between the two.
    view.history().perform({view.content().addition(current(), layoutItemOf(required(item)))});
}

void LayoutItemIterator::item(_kxLayoutItemData* item) const {
    // Takes no lock, as it uses the entry that LayerIterator::items gathered. The pointers given
    // out lead into the strings of the stored item and are no copies.
    const LayoutItem& stored = *current().item;
    // Clears the whole record first, so that nothing the caller had in it remains in fields that
    // are not set below.
    required(item) = {};
    item->type = stored.type;
    if (stored.isOfInk())
        item->ink = {stored.tagId, stored.penStyle.c_str(), stored.fontStyle.c_str()};
    else
        item->image = {stored.name.c_str(), stored.box, nullptr,
                       stored.mimeType ? stored.mimeType->c_str() : nullptr};
}

namespace {

constexpr engineapi::LayoutInterface layoutInterface = {
    .setExtent = operation<&Layout::setExtent>,
    .layerCount = operation<&Layout::layerCount, -1>,
    .layer = operation<&Layout::layer>,
    .layers = operation<&Layout::layers>,
    .appendLayer = operation<&Layout::appendLayer>,
    .penStyle = operation<&Layout::penStyle>,
    .addPenStyle = operation<&Layout::addPenStyle>,
    .fontStyle = operation<&Layout::fontStyle>,
    .addFontStyle = operation<&Layout::addFontStyle>,
};

constexpr engineapi::LayerIteratorInterface layerIteratorInterface = {
    .isAtEnd = operation<&LayerIterator::isAtEnd, true>,
    .next = operation<&LayerIterator::next>,
    .name = operation<&LayerIterator::name>,
    .backgroundColor = operation<&LayerIterator::backgroundColor>,
    .setBackgroundColor = operation<&LayerIterator::setBackgroundColor>,
    .items = operation<&LayerIterator::items>,
    .appendItem = operation<&LayerIterator::appendItem>,
};

constexpr engineapi::LayoutItemIteratorInterface itemIteratorInterface = {
    .isAtEnd = operation<&LayoutItemIterator::isAtEnd, true>,
    .next = operation<&LayoutItemIterator::next>,
    .item = operation<&LayoutItemIterator::item>,
};

constexpr engineapi::ValueInterface valueInterface = {.kind = operation<&StyleValue::kind, -1>};
constexpr engineapi::PenStyleInterface penStyleInterface = {.style =
                                                                operation<&StyleValue::penStyle>};

// StyleValue is listed twice, as one object answers both for its kind and for its pen style.
constexpr InterfaceEntry interfaces[] = {
    interfaceOf<Layout>(layoutInterface),
    interfaceOf<LayerIterator>(layerIteratorInterface),
    interfaceOf<LayoutItemIterator>(itemIteratorInterface),
    interfaceOf<StyleValue>(valueInterface),
    interfaceOf<StyleValue>(penStyleInterface),
};

}  // namespace

extern const Module layoutModule;
// No type can be created by number here: a Layout comes from layoutOf, and the iterators and style
// values come from its methods.
const Module layoutModule = {{}, interfaces};

}  // namespace kelantor
