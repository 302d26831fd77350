#pragma once

#include "hwr/analyzer.h"
#include "hwr/searchresult.h"
#include "hwr/trvse/sharedcallback.h"

namespace kx {

/// Makes an index of a field's ink and searches text in it.
class Indexer {
public:
    /// Returns false to stop the run.
    using ProgressCallback = bool (*)(int done, int total, void* user);
    using CanceledCallback = void (*)(void* user);
    /// These two return the number of bytes moved.
    using WriteCallback = size_t (*)(const void* bytes, size_t size, void* user);
    using ReadCallback = size_t (*)(void* buffer, size_t size, void* user);

    virtual ~Indexer() = default;

    virtual bool init() = 0;
    virtual void attachAnalyzer(Analyzer* analyzer) = 0;
    virtual bool attachResource(nivu::TRVResource* resource) = 0;
    virtual void detachResources() = 0;
    virtual void index(const InkField& field) = 0;
    /// Also stores the index, here in a file, below through a callback.
    virtual void index(const InkField& field, const nivu::String& path) = 0;
    virtual void index(const InkField& field, WriteCallback write, void* user, short option) = 0;
    /// In the index held; the other two load one first.
    virtual nivu::List<SearchResult> search(const InkField& field, const nivu::String& query) = 0;
    virtual nivu::List<SearchResult> search(const InkField& field, const nivu::String& query,
                                            const nivu::String& path) = 0;
    virtual nivu::List<SearchResult> search(const InkField& field, const nivu::String& query,
                                            ReadCallback read, void* user) = 0;
    /// Whether the last search has had no index, since what it read was broken or cut short.
    virtual bool isIndexBroken() const = 0;
    // These three are one set for all indexers of the process: the last that is set gets the
    // reports of all of them, on the threads of their runs.
    virtual void setIndexingProgressCallback(ProgressCallback callback, void* user) = 0;
    virtual void setSearchProgressCallback(ProgressCallback callback, void* user) = 0;
    virtual void setCanceledCallback(CanceledCallback callback, void* user) = 0;
    /// Ends what was set with this user data, unless another took its place. Afterwards no run
    /// calls anything with it any more: it waits for calls on other threads, so none of them may
    /// wait for this one.
    static void removeCallbacks(void* user);
    /// Ends the run that is going on; with `notify` it calls the callback for that.
    virtual void cancel(bool notify) = 0;
    virtual bool canceled() const = 0;
    /// The name in log lines.
    virtual void setId(const nivu::String& id) { this->id = id; }

protected:
    static SharedCallback<ProgressCallback>& indexingProgressCallback;
    static SharedCallback<ProgressCallback>& searchProgressCallback;
    static SharedCallback<CanceledCallback>& canceledCallback;

    nivu::String id;
};

/// What the engine's factories hand out.
class HandwritingIndexer : public virtual Indexer {};

}  // namespace kx
