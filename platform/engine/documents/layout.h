#pragma once

#include "documents/arguments.h"
#include "documents/state.h"

/// The layers of a page, their items, and the styles that its ink is drawn with.
namespace kelantor {

Ref<Object> layoutOf(PageView view);

/// Over the indexes of layers, which never change.
class LayerIterator : public SnapshotIterator<size_t> {
public:
    LayerIterator(PageView view, std::vector<size_t> layers)
        : SnapshotIterator(type::layerIterator, std::move(layers)), view(std::move(view)) {}

    void name(Reference charset, _kxString* name) const;
    void backgroundColor(uint32_t* color) const;
    void setBackgroundColor(uint32_t color);
    Ref<Object> items() const;
    void appendItem(const _kxLayoutItemData* item);

    const PageView view;
};

class LayoutItemIterator : public SnapshotIterator<PlacedLayoutItem> {
public:
    LayoutItemIterator(PageView view, std::vector<PlacedLayoutItem> items)
        : SnapshotIterator(type::layoutItemIterator, std::move(items)), view(std::move(view)) {}

    void item(_kxLayoutItemData* item) const;

    const PageView view;
};

}  // namespace kelantor
