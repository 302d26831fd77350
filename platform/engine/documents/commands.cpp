#include "documents/commands.h"

#include <pthread.h>
#include <signal.h>

namespace kelantor {

namespace {

/// A file that grows beyond the limit of the process is then a failed write, not its end.
void ignoreFileSizeSignal() {
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGXFSZ);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
}

}  // namespace

CommandQueue::Ticket CommandQueue::post(std::function<void()> command) {
    const std::lock_guard lock(mutex);
    if (isFinishing)
        throw Failure{error::noSuchEngine};
    if (!worker.joinable()) {
        worker = std::thread([self = shared_from_this()] { self->serve(); });
        workerId = worker.get_id();
    }
    waiting.push_back({lastTicket + 1, std::move(command)});
    changed.notify_all();
    return ++lastTicket;
}

void CommandQueue::waitFor(Ticket ticket) {
    std::unique_lock lock(mutex);
    if (std::this_thread::get_id() == workerId) {
        while (isWaiting(ticket))
            runNext(lock);
        return;
    }
    awaited[std::this_thread::get_id()] = ticket;
    pageLocksChanged.notify_all();
    changed.wait(
        lock, [&] { return !isWaiting(ticket) && (running.empty() || running.front() > ticket); });
    awaited.erase(std::this_thread::get_id());
}

void CommandQueue::waitForAll() {
    std::unique_lock lock(mutex);
    const Ticket last = lastTicket;
    lock.unlock();
    waitFor(last);
}

void CommandQueue::finish() {
    std::unique_lock lock(mutex);
    isFinishing = true;
    std::thread ending = std::move(worker);
    changed.notify_all();
    lock.unlock();
    waitForAll();
    if (ending.get_id() == std::this_thread::get_id())
        ending.detach();
    else if (ending.joinable())
        ending.join();
}

void CommandQueue::serve() {
    ignoreFileSizeSignal();
    std::unique_lock lock(mutex);
    for (;;) {
        changed.wait(lock, [&] { return !waiting.empty() || isFinishing; });
        if (waiting.empty())
            return;
        runNext(lock);
    }
}

void CommandQueue::runNext(std::unique_lock<std::mutex>& lock) {
    Job job = std::move(waiting.front());
    waiting.pop_front();
    running.push_back(job.ticket);
    lock.unlock();
    {
        const Engine::Call scope(engine);
        try {
            job.command();
        } catch (...) {
            // From a caller's completion; the commands behind it still run.
        }
        job.command = nullptr;
    }
    lock.lock();
    running.pop_back();
    changed.notify_all();
}

bool CommandQueue::waitsForThisCommand(std::thread::id thread) const {
    const auto found = awaited.find(thread);
    return std::this_thread::get_id() == workerId && !running.empty() && found != awaited.end() &&
           found->second >= running.front();
}

}  // namespace kelantor
