#pragma once

#include <memory>

#include "hwr/indexer.h"
#include "im/inputmethodconfig.h"
#include "search/inksearchlistener.h"

namespace kx {

class InkSearchPrivate;

/// Indexes the handwriting of a field and finds words in it, on a worker thread of its own.
///
///   1. Give it a listener and configure it with an alphabet; with an analyzer's resource beside
///      that, drawings are left out of the index.
///   2. To hear of progress and to stop runs, set the listener once more.
///   3. Build the index of a field, and search it: now, or later with the same field.
///
/// Indexing and searching return when they are done, and callers on several threads take turns.
/// They do nothing without a configuration that worked, in this ink search's own callbacks on a
/// worker, and in a callback of another one for whose run this one's worker is waiting.
/// `setConfig` and the destructor must not overlap other calls; no callback may destroy it.
class InkSearch {
public:
    InkSearch();
    ~InkSearch();
    InkSearch(const InkSearch&) = delete;
    InkSearch& operator=(const InkSearch&) = delete;

    /// The listener hears the outcome before this returns. Does nothing in a callback.
    void setConfig(InputMethodConfig config);
    /// Not owned; may be null. When this returns, no other thread is in a listener of before,
    /// but for one whose callback is itself waiting for the callback that calls this.
    /// The ink search whose listener was set last hears the progress of all in the process.
    void setListener(InkSearchListener* listener);
    InkSearchListener* getListener() const;

    /// Neither pending strokes nor typed text are indexed. After any change of the field the index
    /// must be built again. A write that fails shows only in the log.
    void buildIndex(const InkField& field, const nivu::String& path);
    /// `write` is called on the worker, as `read` below. The flags have no effect.
    void buildIndex(const InkField& field, Indexer::WriteCallback write, void* user, short flags);

    /// In the index last built or read. The hits go to the listener's `searchCallBack`. False when
    /// the index was broken or cut short: the listener then hears nothing, not even of no hits.
    bool search(const InkField& field, const nivu::String& query);
    bool search(const InkField& field, const nivu::String& query, Indexer::ReadCallback read,
                void* user);

    /// Drops a run that has not begun, and returns at once; the listener hears `searchCanceled`
    /// later. A run that has begun is stopped only by an answer to its progress.
    void cancel();

    /// For a caller that must not destroy it there: the listener of another ink search may be told
    /// of progress on this one's worker.
    bool isCalledByItsWorker() const;

private:
    const std::unique_ptr<InkSearchPrivate> d;
};

}  // namespace kx
