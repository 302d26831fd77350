#pragma once

#include "hwr/searchresult.h"
#include "im/inputmethod.h"

namespace kx {

class InkSearch;

/// Hears what an ink search does. Derive from it, or give it plain functions to call.
///
/// `configured` comes on the thread that configures, all else on the ink search's worker. There
/// is no lock: set the functions while no ink search has the listener.
class InkSearchListener {
public:
    using SearchCallback = void (*)(nivu::List<SearchResult>& results, void* user);
    using ConfiguredCallback = void (*)(InkSearch* search, InputMethod::Error error, void* user);
    using ProgressCallback = bool (*)(int done, int total, void* user);
    using CanceledCallback = void (*)(void* user);

    virtual ~InkSearchListener() = default;

    /// Once for each configuration, with its first error.
    virtual void configured(InkSearch* search, InputMethod::Error error);
    /// False stops the run, here and in `searchProgress`.
    virtual bool indexingProgress(int done, int total);
    /// No ink search calls this: an index run that is stopped reports `searchCanceled` too.
    virtual void indexingCanceled();
    virtual bool searchProgress(int done, int total);
    /// The hits of one search, also when there are none. The list lives for the call. What searches
    /// in a broken index says so itself.
    virtual void searchCallBack(nivu::List<SearchResult>& results);
    virtual void searchCanceled();

    // What the operations above call unless they are overridden. The user data is not owned.
    void setSearchCallback(SearchCallback callback, void* user) { onSearch = {callback, user}; }
    void setConfiguredCallback(ConfiguredCallback callback, void* user) {
        onConfigured = {callback, user};
    }
    void setIndexingProgressCallback(ProgressCallback callback, void* user) {
        onIndexingProgress = {callback, user};
    }
    void setSearchProgressCallback(ProgressCallback callback, void* user) {
        onSearchProgress = {callback, user};
    }
    void setCanceledCallback(CanceledCallback callback, void* user) {
        onCanceled = {callback, user};
    }

    /// That of the search callback.
    void* getUserParam() const { return onSearch.user; }
    void* getConfiguredUserParam() const { return onConfigured.user; }
    void* getIndexingProgressUserParam() const { return onIndexingProgress.user; }
    void* getSearchProgressUserParam() const { return onSearchProgress.user; }
    void* getCancelParam() const { return onCanceled.user; }

private:
    template <class Function>
    struct Callback {
        Function function = nullptr;
        void* user = nullptr;
    };

    Callback<SearchCallback> onSearch;
    Callback<ConfiguredCallback> onConfigured;
    Callback<ProgressCallback> onIndexingProgress;
    Callback<ProgressCallback> onSearchProgress;
    Callback<CanceledCallback> onCanceled;
};

}  // namespace kx
