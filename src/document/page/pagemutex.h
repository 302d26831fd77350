#pragma once

#include "document/page/page.h"
#include "hwr/enginecalls.h"

namespace nivu {

/// Holds the lock of a page for a scope. There is one lock for all handles of the page; it lets its
/// holder in again, and the listener of a save for which the holder is waiting. Saving does not
/// need it. Its holder must not remove a listener that takes it: the removal waits for the call.
class PageMutex : private PagePrivateAccessor {
public:
    explicit PageMutex(const Page& page);
    ~PageMutex();
    PageMutex(const PageMutex&) = delete;
    PageMutex& operator=(const PageMutex&) = delete;

    /// False for a handle that is bound to no page.
    bool locked() const { return isLocked; }

private:
    _kxReference* const engine;
    const engineapi::Object enginePage;
    const bool isLocked;
};

}  // namespace nivu
