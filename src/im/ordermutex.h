#pragma once

#include <atomic>
#include <mutex>
#include <thread>

namespace kx {

/// A mutex that its holder may let go of before the scope that locked it ends: unlocking does
/// nothing on a thread that does not hold it.
class OrderMutex {
public:
    void lock() {
        mutex.lock();
        holder = std::this_thread::get_id();
    }
    void unlock() {
        if (holder != std::this_thread::get_id())
            return;
        holder = std::thread::id();
        mutex.unlock();
    }

private:
    std::mutex mutex;
    std::atomic<std::thread::id> holder;
};

}  // namespace kx
