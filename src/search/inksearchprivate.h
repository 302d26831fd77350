#pragma once

#include <functional>
#include <memory>
#include <mutex>

#include "im/inputmethodconfig.h"
#include "search/inksearchthread.h"

namespace kx {

/// What an ink search owns: indexer, analyzer and worker, made anew by each configuration.
class InkSearchPrivate {
public:
    explicit InkSearchPrivate(InkSearch* owner) : owner(owner) {}
    /// Before the destruction. Afterwards no thread is in the listener, or will enter it.
    void end();

    void setConfig(const InputMethodConfig& config);
    void setListener(InkSearchListener* newListener);
    InkSearchListener* getListener() const { return listener.get(); }

    /// Waits for its turn, lets `post` give the worker a task, and waits until that is done. False
    /// when that was a search in a broken index.
    bool run(const std::function<void(InkSearchThread&)>& post);
    void cancel();
    bool isCalledByItsWorker() const { return thread && thread->isCurrentThread(); }

private:
    using Error = InputMethod::Error;

    /// In a callback on its own worker, or in its listener on the worker of another ink search,
    /// which its own may be waiting for.
    bool isCalledFromARun() const;
    void configure(const InputMethodConfig& config);
    /// Gives the resources to the indexer, and to an analyzer that it makes for its own.
    Error attachResources(const InputMethodConfig& config, nivu::String& culprit);
    void releaseComponents();

    /// Only the first error of a configuration is kept and reported; success only without one.
    void notifyConfigured(Error outcome, const nivu::String& text = {});
    void setError(Error newError, const nivu::String& text);
    void clearError();

    InkSearch* const owner;
    SharedSearchListener listener;
    bool joinedEngine = false;
    std::unique_ptr<HandwritingIndexer> indexer;
    std::unique_ptr<Analyzer> analyzer;
    std::unique_ptr<InkSearchThread> thread;
    /// Held from a post to the end of its wait. Taken before the worker's locks.
    std::mutex turnMutex;
    bool configuring = false;
    Error error = Error::None;
    nivu::String errorMessage;
};

}  // namespace kx
