#include "hwr/indexer.h"

namespace kx {

// Never destroyed: runs may go on while the process exits.
SharedCallback<Indexer::ProgressCallback>& Indexer::indexingProgressCallback =
    *new SharedCallback<ProgressCallback>;
SharedCallback<Indexer::ProgressCallback>& Indexer::searchProgressCallback =
    *new SharedCallback<ProgressCallback>;
SharedCallback<Indexer::CanceledCallback>& Indexer::canceledCallback =
    *new SharedCallback<CanceledCallback>;

void Indexer::removeCallbacks(void* user) {
    indexingProgressCallback.remove(user);
    searchProgressCallback.remove(user);
    canceledCallback.remove(user);
}

}  // namespace kx
