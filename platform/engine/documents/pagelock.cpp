/*
 * Gives a page to one thread at a time, in order of arrival. `lock` queues the thread until it may
 * enter, and `unlock` takes off the innermost holder and wakes the waiters once the last has left.
 */
#include "documents/pagelock.h"

#include "documents/commands.h"

namespace kelantor {

void PageLock::lock() {
    CommandQueue& commands = Engine::current().commands();
    const std::thread::id self = std::this_thread::get_id();
    std::unique_lock guard(commands.mutex);
    queued.push_back(self);
    commands.pageLocksChanged.wait(guard, [&] {
        if (holders.empty())
            return queued.front() == self;
        // Those let in here pass the queue: waiting behind others would block them on a lock that
        // their own side holds.
        return holders.back() == self || commands.waitsForThisCommand(holders.back());
    });
    std::erase(queued, self);
    holders.push_back(self);
}

void PageLock::unlock() {
    CommandQueue& commands = Engine::current().commands();
    const std::lock_guard guard(commands.mutex);
    // Only the innermost holder may leave, so nested locks are released in reverse order.
    if (holders.empty() || holders.back() != std::this_thread::get_id())
        throw Failure{error::notAllowedFromThisThread};
    holders.pop_back();
    if (holders.empty() && !queued.empty())
        commands.pageLocksChanged.notify_all();
}

}  // namespace kelantor
