#pragma once

#include <condition_variable>
#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <thread>

#include "render/renderrequests.h"

namespace nivu {

class RenderWorker;

/// The queue of render requests, and the thread that serves it, attached to the Java VM.
///
/// Of each type only the newest request waits, but brush changes all do. A start request goes to
/// the front, and nothing else is handled before one. An end request drops all others.
class RenderThread {
public:
    /// When not threaded, `appendTask` handles requests itself, under the queue lock: the delegate
    /// must then cause no request.
    explicit RenderThread(bool threaded);
    /// Not on the render thread, and not under the page's lock.
    ~RenderThread();

    /// Does something once at most.
    void startThread();
    /// Waits for the request that is being handled and for the delegate's `release`; so not under
    /// the page's lock. On the render thread it only asks for the end.
    void endThread();

    /// From any thread; never waits for a draw.
    void appendTask(std::unique_ptr<RenderUpdate> request);

private:
    using Requests = std::list<std::unique_ptr<RenderUpdate>>;

    void enqueue(std::unique_ptr<RenderUpdate> request, Requests& dropped);
    bool isFront(RenderUpdate::Type type) const;
    std::unique_ptr<RenderUpdate> takeFront();
    void handleInline(RenderUpdate::Type appended);
    void eventLoop();
    /// False when the loop is to end.
    bool handleTask(std::unique_ptr<RenderUpdate> request);

    const bool threaded;

    /// Taken after the page's lock, and by the engine's callbacks: when threaded, nothing under it
    /// calls the engine or the delegate, or destroys a request.
    std::mutex queueMutex;
    std::condition_variable appended;
    Requests queue;
    std::map<RenderUpdate::Type, Requests::iterator> replaceable;
    bool started = false;

    std::unique_ptr<RenderWorker> worker;  ///< belongs to whoever handles the requests
    std::thread thread;
};

}  // namespace nivu
