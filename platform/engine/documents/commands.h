#pragma once

#include <condition_variable>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <thread>
#include <vector>

#include "engine.h"

namespace kelantor {

/// Runs the commands of an engine's documents, one after the other, on a thread that it starts for
/// the first. A command that waits runs the ones it waits for itself.
class CommandQueue : public std::enable_shared_from_this<CommandQueue> {
public:
    /// Counts commands from 1.
    using Ticket = uint64_t;

    explicit CommandQueue(Engine& engine) : engine(engine) {}

    /// Fails once the engine is being destroyed.
    Ticket post(std::function<void()> command);
    /// Until that command and all before it have run, and have let go of what they held.
    void waitFor(Ticket ticket);
    void waitForAll();
    /// Runs what is left, and ends the thread.
    void finish();

private:
    friend class PageLock;

    struct Job {
        Ticket ticket;
        std::function<void()> command;
    };

    void serve();
    void runNext(std::unique_lock<std::mutex>& lock);
    bool isWaiting(Ticket ticket) const {
        return !waiting.empty() && waiting.front().ticket <= ticket;
    }
    /// Whether the caller is inside a command before whose end that thread can't go on.
    bool waitsForThisCommand(std::thread::id thread) const;

    Engine& engine;
    std::mutex mutex;  ///< guards all below, and the page locks; taken after a document's
    std::condition_variable changed;
    std::condition_variable pageLocksChanged;
    std::deque<Job> waiting;
    std::vector<Ticket> running;                ///< the outermost first
    std::map<std::thread::id, Ticket> awaited;  ///< by the threads that are in `waitFor`
    Ticket lastTicket = 0;
    bool isFinishing = false;
    std::thread worker;
    std::thread::id workerId;
};

}  // namespace kelantor
