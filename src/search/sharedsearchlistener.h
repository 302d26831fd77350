// The two waits of ink search: for the calls of a listener that was replaced, and for a worker.
//
// A callback may use any ink search of the process, so such waits can form a circle. They are
// noted in one place, and a wait that would close a circle does not take place.
#pragma once

#include <functional>
#include <thread>

namespace kx {

class InkSearchListener;

/// The listener of one ink search, which can be replaced while workers call it.
class SharedSearchListener {
public:
    /// Waits until no other thread is in a listener of before, but for threads that wait for this
    /// one: their calls go on after this one's, like those further out on its own stack.
    void replace(InkSearchListener* listener);
    InkSearchListener* get() const;

    /// With the listener that is set now, if there is one. No lock is held meanwhile.
    void call(const std::function<void(InkSearchListener&)>& use);
    bool isThisThreadInCall() const;

private:
    InkSearchListener* current = nullptr;  ///< guarded by the lock of all waits
};

/// Calls `wait`, which waits for that worker, unless the worker itself waits for this thread.
void waitForWorker(std::thread::id worker, const std::function<void()>& wait);

}  // namespace kx
