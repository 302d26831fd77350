#pragma once

#include "documents/state.h"

namespace kelantor {

/// Whatever has items to count and to fetch.
class StrokeList : public Object {
public:
    using Object::Object;

    virtual int32_t count() const = 0;
    virtual Ref<Item> at(int32_t index) const = 0;
};

/// The items and tags of a page.
///
/// Listeners hear both callbacks of a pair once the change is made, so a failed one is not told.
class Ink : public StrokeList {
public:
    explicit Ink(PageView view) : StrokeList(type::ink), view(std::move(view)) {}

    int32_t count() const override;
    Ref<Item> at(int32_t index) const override;

    void addListener(Reference listener);
    void removeListener(Reference listener);

    void addItem(Reference item, const int64_t* tagIds, int32_t tagCount);
    void erase(Reference query);

    int64_t addTag(Reference charset, const _kxString* name, const void* zero, Reference metadata);
    void updateTag(int64_t id, Reference query, Reference metadata);
    int32_t hasTag(const int64_t* id) const;
    Ref<Object> tags(const _kxTagQuery* query) const;

    // For the other objects of the page, and without the document's lock.

    void announce(Effects effects);

    template <class Callback, class... Arguments>
    void tell(Callback callback, Arguments... arguments) {
        view.page->listeners.tell(callback, this, arguments...);
    }

    const PageView view;
};

}  // namespace kelantor
