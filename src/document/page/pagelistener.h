#pragma once

#include <vector>

namespace nivu {

class Page;

/// Hears what becomes of a page: of changes on the thread that made them, of saves on a thread of
/// the engine. The handle that it gets lives for the call.
///
/// A listener may remove itself, drop the last handle, or save and wait. While it hears of a save
/// the next ones wait, and so does whoever opens, lists or deletes documents.
class IPageListener {
public:
    virtual ~IPageListener() = default;

    /// Ink was deleted or brought back, or the background changed. Added ink is not reported, nor
    /// is anything inside a change set.
    virtual void modified(Page* page, float xMin, float yMin, float xMax, float yMax,
                          const std::vector<long>& ids) = 0;
    virtual void saveToTempCallbackResult(Page* page, bool success) = 0;
    virtual void saveCallbackResult(Page* page, bool success) = 0;
    virtual void saveAsCallbackResult(Page* page, bool success) = 0;
    virtual void discardChangesCallbackResult(Page* page, bool success) = 0;
};

}  // namespace nivu
