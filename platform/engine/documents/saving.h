#pragma once

#include "documents/state.h"

/// The commands that run on the engine's worker. Each is given under the document's lock, so they
/// run in the order in which they saw the document.
namespace kelantor {

/// Whom to tell how a command ended.
struct Completion {
    /// Fails without a callback.
    Completion(Object* object, kxCompletionCallback* callback, void* user);

    void report(_kxDocumentAsyncCommand command, bool success, Reference result = nullptr) const {
        callback(object.get(), command, success, result, user);
    }

    Ref<Object> object;
    kxCompletionCallback* callback;
    void* user;
};

using DocumentPointer = std::shared_ptr<DocumentState>;

/// A save, or a save as; fails on the empty path.
void postSave(const DocumentPointer& document, _kxDocumentAsyncCommand command, std::string path,
              Completion done);
/// Without a temporary directory it is accepted, and does not succeed. Those that pile up, as
/// under a run of undos, share one write, of the document as the last of them saw it.
void postSaveToTemp(const DocumentPointer& document, Completion done);
/// The temporary copy goes too.
void postClose(const DocumentPointer& document, Completion done);

}  // namespace kelantor
