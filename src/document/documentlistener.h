#pragma once

#include "core/string.h"

namespace nivu {

/// Hears what becomes of a document. The outcome of a save comes on a thread of the engine, the
/// rest on the caller's. A path is always the one that the document was opened with.
///
/// A listener may remove itself, drop the last handle, or save and wait.
class DocumentListener {
public:
    virtual ~DocumentListener() = default;

    virtual void documentSavedToTempWithSuccess(bool success) = 0;
    virtual void documentSavedWithSuccess(bool success) = 0;
    virtual void documentSavedAsWithSuccess(const String& path, bool success) = 0;
    virtual void documentPageNumberChanged(int pageCount, bool success) = 0;
    virtual void documentPathChanged(const String& path, bool success) = 0;
};

}  // namespace nivu
