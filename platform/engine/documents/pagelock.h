#pragma once

#include <deque>
#include <thread>
#include <vector>

namespace kelantor {

/// The lock that callers take on a page. The store itself never does. First come, first served, and
/// the holder may come in again.
///
/// So may a completion for which the holder is waiting, as if it ran on the holder's thread: each
/// would else wait for the other. That is why the mutex of the engine's `CommandQueue` guards it.
class PageLock {
public:
    void lock();
    void unlock();

private:
    std::deque<std::thread::id> queued;
    std::vector<std::thread::id> holders;  ///< one for each `lock`, the innermost last
};

}  // namespace kelantor
