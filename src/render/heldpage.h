#pragma once

#include <optional>

#include "document/page/page.h"
#include "hwr/enginecalls.h"

namespace nivu {

/// A page, or none, for those who are handed a pointer and go on using the page: it keeps a copy
/// of the handle, so the caller may drop or reassign its own.
class HeldPage : private PagePrivateAccessor {
public:
    HeldPage() = default;
    /// A null pointer and an empty handle are no page.
    explicit HeldPage(const Page* page);

    explicit operator bool() const { return page.has_value(); }
    Page& operator*() { return *page; }
    Page* operator->() { return &*page; }
    /// Whether the handles are copies of each other, or both are none.
    bool operator==(const HeldPage& other) const;

    // New references to the page's engine objects; null without a page.

    engineapi::Object enginePage() const;
    engineapi::Object ink() const;
    engineapi::Object layout() const;
    engineapi::Object historyManager() const;

private:
    PagePrivate* privatePart() const;

    std::optional<Page> page;
};

}  // namespace nivu
