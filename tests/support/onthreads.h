#pragma once

#include <functional>
#include <latch>
#include <thread>
#include <vector>

namespace support {

/// Runs the work on four threads that start together, and waits for them.
inline void onThreads(const std::function<void(int thread)>& work) {
    constexpr int count = 4;
    std::latch start(count);
    std::vector<std::thread> threads;
    for (int i = 0; i < count; ++i)
        threads.emplace_back([&, i] {
            start.arrive_and_wait();
            work(i);
        });
    for (std::thread& thread : threads)
        thread.join();
}

}  // namespace support
