/*
 * Builds and tears down the engine parts behind an ink search and passes tasks to its worker.
 * `configure` releases the old parts, joins the engine, fills an indexer with resources and makes
 * the worker last, so `run` can take a missing `thread` as a sign that nothing is ready. Callers
 * of `run` queue on `turnMutex`.
 */
#include "search/inksearchprivate.h"

#include "hwr/factory.h"

namespace kx {
namespace {

constexpr int analyzerResourceType = 5;

}  // namespace

void InkSearchPrivate::end() {
    // The workers of other ink searches leave the listener first: it may be calling this one.
    Indexer::removeCallbacks(&listener);
    releaseComponents();
    Indexer::removeCallbacks(&listener);  // a last callback may have set the listener again
}

// `configuring` stops a listener that calls this again from `configured`, which would release the
// parts being set up. The scope object clears the flag on every way out.
void InkSearchPrivate::setConfig(const InputMethodConfig& config) {
    if (isCalledFromARun() || configuring)
        return;
    struct Configuring {
        bool& flag;
        ~Configuring() { flag = false; }
    } scope{configuring = true};
    configure(config);
}

// The indexer is given the address of the holder, not of the new listener, so a later replacement
// reaches it too. Before a configuration only the holder changes.
void InkSearchPrivate::setListener(InkSearchListener* newListener) {
    listener.replace(newListener);
    if (!indexer)
        return;
    indexer->setIndexingProgressCallback(InkSearchThread::indexingProgressCallback, &listener);
    indexer->setSearchProgressCallback(InkSearchThread::searchProgressCallback, &listener);
    indexer->setCanceledCallback(InkSearchThread::canceledCallback, &listener);
}

bool InkSearchPrivate::run(const std::function<void(InkSearchThread&)>& post) {
    if (isCalledFromARun() || !thread)
        return true;
    thread->startThread();  // `configured` may be the caller
    bool isWhole = true;
    waitForWorker(thread->id(), [&] {
        // Held until the worker is idle, so that `isWhole` speaks of this caller's task and not of
        // another's.
        const std::lock_guard turn(turnMutex);
        post(*thread);
        isWhole = thread->waitIdle();
    });
    return isWhole;
}

// Does not take `turnMutex`, which a waiting `run` holds until its task is over.
void InkSearchPrivate::cancel() {
    if (thread)
        thread->cancel();
}

bool InkSearchPrivate::isCalledFromARun() const {
    return listener.isThisThreadInCall() || isCalledByItsWorker();
}

void InkSearchPrivate::configure(const InputMethodConfig& config) {
    releaseComponents();
    clearError();
    joinedEngine = engineFactory.createEngine();
    if (!joinedEngine)
        return notifyConfigured(Error::EngineNotInitialized);
    // This failure does not end the configuration: the worker may still be made, and the later
    // success goes unreported because an error is already set.
    if (const nivu::List<nivu::String> missing = config.missingResources(); !missing.isEmpty())
        notifyConfigured(Error::ResourceNotLoaded, missing[0]);

    indexer = engineFactory.engine()->createHandwritingIndexer();
    if (!indexer->init())
        notifyConfigured(Error::EngineNotInitialized);  // a stored index can still be searched
    nivu::String culprit;
    if (const Error failure = attachResources(config, culprit); failure != Error::None)
        return notifyConfigured(failure, culprit);

    thread = std::make_unique<InkSearchThread>(nivu::String(), indexer.get(), listener);
    notifyConfigured(Error::None);
    thread->startThread();
}

InputMethod::Error InkSearchPrivate::attachResources(const InputMethodConfig& config,
                                                     nivu::String& culprit) {
    Engine& engine = *engineFactory.engine();
    const std::lock_guard lock(engineFactory.resourcesMutex());
    // Kept until the loop ends, as the analyzer is only made when there is a resource for it; of
    // several, the last is used.
    nivu::TRVResource* forAnalyzer = nullptr;
    for (const nivu::String& path : config.resources()) {
        nivu::TRVResource* const resource = engine.loadResourceFromFile(path);
        if (!resource) {
            culprit = path;
            return Error::ResourceNotLoaded;
        }
        if (engine.getResourceType(*resource) == analyzerResourceType)
            forAnalyzer = resource;
        else
            indexer->attachResource(resource);
    }
    if (!forAnalyzer)
        return Error::None;

    analyzer = engine.createAnalyzer();
    analyzer->setCoordinateResolution(config.coordinateResolution());
    if (!analyzer->init())
        return Error::EngineNotInitialized;
    analyzer->attachResource(forAnalyzer);
    indexer->attachAnalyzer(analyzer.get());
    return Error::None;
}

// The worker goes before the indexer it uses, and the indexer before the analyzer whose raw
// pointer it holds. A second call finds nothing left, and the exchange releases the engine once
// for each successful join.
void InkSearchPrivate::releaseComponents() {
    if (thread)
        thread->endThread();  // its last callbacks may still ask for `thread`
    thread.reset();
    indexer.reset();
    analyzer.reset();
    if (std::exchange(joinedEngine, false))
        engineFactory.releaseEngine();
}

void InkSearchPrivate::notifyConfigured(Error outcome, const nivu::String& text) {
    if (error != Error::None)
        return;
    // Stored before the listener is called, so a further outcome after an error is dropped.
    setError(outcome, text);
    // Not as a shared call, in which the listener could not search.
    if (InkSearchListener* const current = getListener())
        current->configured(owner, outcome);
}

void InkSearchPrivate::setError(Error newError, const nivu::String& text) {
    error = newError;
    errorMessage = text;
}

void InkSearchPrivate::clearError() {
    setError(Error::None, {});
}

}  // namespace kx
