/*
 * Default reactions to an ink search's events: they call the plain function set for the event, if
 * there is one, with its user data.
 */
#include "search/inksearchlistener.h"

namespace kx {

void InkSearchListener::configured(InkSearch* search, InputMethod::Error error) {
    if (onConfigured.function)
        onConfigured.function(search, error, onConfigured.user);
}

// Without a function the answer is true, since false would stop the run.
bool InkSearchListener::indexingProgress(int done, int total) {
    return !onIndexingProgress.function ||
           onIndexingProgress.function(done, total, onIndexingProgress.user);
}

// The qualified name bypasses an override of `searchCanceled`, so only the plain function hears of
// it.
void InkSearchListener::indexingCanceled() {
    InkSearchListener::searchCanceled();
}

bool InkSearchListener::searchProgress(int done, int total) {
    return !onSearchProgress.function ||
           onSearchProgress.function(done, total, onSearchProgress.user);
}

void InkSearchListener::searchCallBack(nivu::List<SearchResult>& results) {
    if (onSearch.function)
        onSearch.function(results, onSearch.user);
}

void InkSearchListener::searchCanceled() {
    if (onCanceled.function)
        onCanceled.function(onCanceled.user);
}

}  // namespace kx
