/*
 * Forwards to `InkSearchPrivate`. Indexing and searching go to its `run` as lambdas that give the
 * worker one task; `run` returns after the worker is done, so the arguments they capture by
 * reference stay alive throughout.
 */
#include "search/inksearch.h"

#include "search/inksearchprivate.h"

namespace kx {

InkSearch::InkSearch() : d(std::make_unique<InkSearchPrivate>(this)) {}

InkSearch::~InkSearch() {
    d->end();  // while the worker's last callbacks can still call this
}

void InkSearch::setConfig(InputMethodConfig config) {
    d->setConfig(config);
}

void InkSearch::setListener(InkSearchListener* listener) {
    d->setListener(listener);
}

InkSearchListener* InkSearch::getListener() const {
    return d->getListener();
}

void InkSearch::buildIndex(const InkField& field, const nivu::String& path) {
    d->run([&](InkSearchThread& thread) { thread.index(field, path); });
}

void InkSearch::buildIndex(const InkField& field, Indexer::WriteCallback write, void* user,
                           short flags) {
    d->run([&](InkSearchThread& thread) {
        thread.index(field, write, user, static_cast<unsigned int>(flags));
    });
}

// True also when `run` posts nothing, as before a configuration or in a callback, so it does not
// prove that a search took place.
bool InkSearch::search(const InkField& field, const nivu::String& query) {
    return d->run([&](InkSearchThread& thread) { thread.search(field, query); });
}

bool InkSearch::search(const InkField& field, const nivu::String& query, Indexer::ReadCallback read,
                       void* user) {
    return d->run([&](InkSearchThread& thread) { thread.search(field, query, read, user); });
}

void InkSearch::cancel() {
    d->cancel();
}

bool InkSearch::isCalledByItsWorker() const {
    return d->isCalledByItsWorker();
}

}  // namespace kx
