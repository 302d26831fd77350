/*
 * Queues render requests under a mutex and has them carried out one at a time by a worker that
 * turns them into drawing. `appendTask` puts a request in its place in the queue; then either
 * `eventLoop`, on a thread of its own, or `handleInline`, in the caller's, takes it from the front
 * for `handleTask`. A start request makes that create the worker, and until then drawing requests
 * wait. An end request makes it return false, on which the loop destroys the worker.
 */
#include "render/renderthread.h"

#include "core/threads/workerscope.h"
#include "render/renderlog.h"
#include "render/renderworker.h"

namespace nivu {

namespace {

using Type = RenderUpdate::Type;

constexpr PartLog log{Log::Tools, "RenderThread(GLThread) :"};

bool replacesOlder(Type type) {
    // Rests on the numbers of the enum: 2 to 10 are replaceable, while `End` (1) and
    // `BrushChanged` (12) fall outside. A new type numbered within that range becomes replaceable
    // too.
    return type >= Type::Start && type <= Type::SelectionDraw;
}

/// False for a request that is no work for the worker.
bool carryOut(const RenderUpdate& request, RenderWorker& worker) {
    switch (request.type) {
        case Type::PageModified:
            log("drawing Page");
            worker.drawPage();
            return true;
        case Type::PageChanged:
            log("changing worker's page");
            worker.setPage(static_cast<const PageChangedReq&>(request).page);
            return true;
        case Type::TempRendering:
            log("temp rendering");
            worker.tempRender(static_cast<const TempRenderingReq&>(request).stroke);
            return true;
        case Type::FitChanged: {
            log("changing worker's fit");
            const auto& change = static_cast<const FitChangedReq&>(request);
            worker.setViewFit(change.fit, change.pageWidth, change.pageHeight);
            return true;
        }
        case Type::ZoomChanged:
            log("changing worker's zoom");
            worker.setZoom(static_cast<const ZoomChangedReq&>(request).zoom);
            return true;
        case Type::FrameChanged: {
            log("changing worker's frame");
            const auto& frame = static_cast<const FrameChangedReq&>(request);
            worker.setFrame(frame.x, frame.y, frame.width, frame.height);
            return true;
        }
        case Type::Draw:
            log("draw update");
            worker.drawPage();
            return true;
        case Type::SelectionDraw: {
            log("drawing Selection");
            const auto& draw = static_cast<const SelectionDrawRequest&>(request);
            worker.drawSelection(draw.selection.get(), draw.brush);
            return true;
        }
        case Type::BrushChanged:
            log("changing worker's brush ");
            worker.configureForBrush(static_cast<const BrushChangedReq&>(request).brush);
            return true;
        default:
            return false;
    }
}

}  // namespace

RenderThread::RenderThread(bool threaded) : threaded(threaded) {}

RenderThread::~RenderThread() {
    // The loop must be over before queue and worker go, as it uses both. When not threaded, the
    // worker is destroyed here, and with it the delegate released.
    endThread();
    queue.clear();
    worker.reset();
}

void RenderThread::startThread() {
    {
        const std::lock_guard lock(queueMutex);
        if (!threaded || started || isFront(Type::End))
            return;
        started = true;
    }
    log("thread starting");
    thread = std::thread(&RenderThread::eventLoop, this);
    std::this_thread::yield();
}

void RenderThread::endThread() {
    // A thread can't join itself, so here the loop is left to find the request once the present
    // one is done.
    if (WorkerScope::worksFor(this))
        return appendTask(std::make_unique<EndReq>());
    if (!thread.joinable())
        return;
    appendTask(std::make_unique<EndReq>());
    log("thread stopping");
    thread.join();
    log("thread stopped");
}

void RenderThread::appendTask(std::unique_ptr<RenderUpdate> request) {
    if (!request)
        return;
    const Type type = request->type;
    Requests dropped;  // outlives the lock
    const std::lock_guard lock(queueMutex);
    if (type == Type::WakeUp || isFront(Type::End)) {
        dropped.push_back(std::move(request));
    } else {
        enqueue(std::move(request), dropped);
        if (!threaded)
            handleInline(type);
    }
    appended.notify_one();
}

void RenderThread::enqueue(std::unique_ptr<RenderUpdate> request, Requests& dropped) {
    const Type type = request->type;
    if (type == Type::End) {
        // The iterators in `replaceable` follow their nodes into `dropped`, so they must go too.
        dropped.swap(queue);
        replaceable.clear();
    } else if (const auto older = replaceable.find(type); older != replaceable.end()) {
        // `splice` moves the node without destroying the request, which thus happens after the
        // lock. The newer one goes to the end, not to the old place: fit, draw, fit becomes draw,
        // fit.
        dropped.splice(dropped.end(), queue, older->second);
    }
    const auto place =
        queue.insert(type == Type::Start ? queue.begin() : queue.end(), std::move(request));
    if (replacesOlder(type))
        replaceable[type] = place;
}

bool RenderThread::isFront(Type type) const {
    return !queue.empty() && queue.front()->type == type;
}

std::unique_ptr<RenderUpdate> RenderThread::takeFront() {
    std::unique_ptr<RenderUpdate> request = std::move(queue.front());
    queue.pop_front();
    // Without this, the next request of the type would splice by an iterator to a node that is
    // gone. Needs the lock and a queue that isn't empty.
    replaceable.erase(request->type);
    return request;
}

void RenderThread::handleInline(Type appendedType) {
    log("Non threaded treatment, has Worker=", worker != nullptr, " and front task type ",
        static_cast<int>(queue.front()->type));
    // Without a worker, just a start request gets through. With one, requests are handled in
    // order, up to the first of the type just appended.
    while (worker ? !queue.empty() : isFront(Type::Start)) {
        const bool isLast = isFront(appendedType);
        if (!handleTask(takeFront()) || isLast)
            return;
    }
}

void RenderThread::eventLoop() {
    const WorkerScope scope(this, Log::Tools);
    const auto nextRequest = [this] {
        std::unique_lock lock(queueMutex);
        appended.wait(lock, [this] {
            // Before there is a worker the loop sleeps on even if draws are queued. An end must
            // still wake it, or `endThread` would wait forever in `join`.
            return worker ? !queue.empty() : isFront(Type::Start) || isFront(Type::End);
        });
        return takeFront();
    };
    while (handleTask(nextRequest())) {
    }
    log("thread stopping : end of loop...");
    // Destroyed here, so that the delegate is released on the thread that called its `init`.
    worker.reset();
}

bool RenderThread::handleTask(std::unique_ptr<RenderUpdate> request) {
    if (request->type != Type::Start) {
        if (worker && carryOut(*request, *worker))
            return true;
        log("Ending tread (", static_cast<int>(request->type), ")");
        return false;
    }
    if (worker) {
        log("New start request with already a render worker ! Nothing done.");
        return true;
    }
    log("creating render worker");
    const auto& start = static_cast<const StartReq&>(*request);
    worker = std::make_unique<RenderWorker>(start.page, start.delegate);
    worker->initialize();
    return true;
}

}  // namespace nivu
