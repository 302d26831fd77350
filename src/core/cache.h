#pragma once

#include <atomic>
#include <mutex>
#include <utility>

// Values that are computed on first reading and shared between threads.

namespace nivu {

/// One of a fixed set of mutexes, chosen by address. Held only to publish a cached value; no
/// other lock is taken under it.
std::mutex& cachePublishMutex(const void* address);

/// A value computed on first reading, inside a payload that several threads may read at once.
///
/// Two first readers may both compute; one result is kept, and no reader sees a half-written one.
/// `set` and `clear` belong to the only owner of the payload.
template <class T>
class Cache {
public:
    Cache() = default;
    Cache(const Cache& other) { copyFrom(other); }
    Cache& operator=(const Cache& other) {
        if (this != &other) {
            clear();
            copyFrom(other);
        }
        return *this;
    }

    template <class Compute>
    const T& get(Compute compute) const {
        if (!filled.load(std::memory_order_acquire))
            return fill(compute);
        return value;
    }

    /// The value, or null before the first reading.
    const T* peek() const { return filled.load(std::memory_order_acquire) ? &value : nullptr; }

    void set(T known) {
        value = std::move(known);
        filled.store(true, std::memory_order_release);
    }
    void clear() {
        filled.store(false, std::memory_order_relaxed);
        value = T();
    }

private:
    /// Apart, so that reading a known value is a few instructions.
    template <class Compute>
    [[gnu::noinline]] const T& fill(Compute compute) const {
        T fresh = compute();
        std::lock_guard<std::mutex> publishing(cachePublishMutex(this));
        if (!filled.load(std::memory_order_relaxed)) {
            value = std::move(fresh);
            filled.store(true, std::memory_order_release);
        }
        return value;
    }

    void copyFrom(const Cache& other) {
        if (const T* known = other.peek())
            set(*known);
    }

    mutable T value{};
    mutable std::atomic<bool> filled{false};
};

}  // namespace nivu
