#pragma once

#include "document/listenerlist.h"
#include "document/page/page.h"
#include "hwr/enginecalls.h"

namespace nivu {

/// Holds the lock of a page for a scope. There is one lock for all handles of the page; it lets its
/// holder in again, and the listener of a save for which the holder is waiting. Saving does not
/// need it.
///
/// A holder who removes a listener that is waiting for a page, itself or through another listener,
/// gives the lock up until that listener has returned.
///
/// Two circles remain, and hang. A listener of a save removes another listener, which waits for a
/// page whose holder waits for the save. And the holder of a page removes a listener that waits for
/// the page through a thread that is no listener, such as the one that draws.
class PageMutex final : private PagePrivateAccessor, private ListenerListBase::Lock {
public:
    explicit PageMutex(const Page& page);
    ~PageMutex();

    /// False for a handle that is bound to no page.
    bool locked() const { return isLocked; }

private:
    bool lock() override;
    void unlock() override;

    _kxReference* const engine;
    const engineapi::Object enginePage;
    bool isLocked = false;
};

}  // namespace nivu
