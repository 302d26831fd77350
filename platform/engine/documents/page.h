#pragma once

#include "documents/state.h"

namespace kelantor {

/// A page as callers hold it. What they request of it is delivered before the request returns.
class Page : public Object {
public:
    explicit Page(PageView view) : Object(type::page), view(std::move(view)) {}

    /// Both save the whole document.
    void save(kxCompletionCallback* done, void* user);
    void saveToTemp(kxCompletionCallback* done, void* user);

    void requestInk(kxCompletionCallback* done, void* user);
    void requestMetadata(kxCompletionCallback* done, void* user);
    void requestLayout(kxCompletionCallback* done, void* user);
    void requestContent(kxCompletionCallback* done, void* user);
    void load() const {}

    void erase(Reference selection);

    Ref<Object> historyManager() const;
    void lock() { view.page->lock.lock(); }
    void unlock() { view.page->lock.unlock(); }

    const PageView view;
};

}  // namespace kelantor
