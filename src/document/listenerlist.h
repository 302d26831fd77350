#pragma once

#include <functional>
#include <vector>

namespace nivu {

/// What `ListenerList` is for listeners of any type.
class ListenerListBase {
public:
    /// To be held while a thread waits for the engine. A listener that removes another does not
    /// wait for such a thread, which may be waiting for that very listener to return.
    class Waiting {
    public:
        Waiting();
        ~Waiting();
        Waiting(const Waiting&) = delete;
        Waiting& operator=(const Waiting&) = delete;

    private:
        bool wasWaiting;
    };

    /// A lock that listeners may take too. A thread that holds such locks and removes a listener
    /// that is waiting for one lets go of them until that listener has returned: else each would
    /// wait for the other.
    class Lock {
    public:
        Lock(const Lock&) = delete;
        Lock& operator=(const Lock&) = delete;

    protected:
        Lock() = default;
        ~Lock() = default;

        /// False when it is refused.
        bool take();
        /// On the thread that took it.
        void release();

    private:
        friend class ListenerListBase;

        virtual bool lock() = 0;
        virtual void unlock() = 0;

        Lock* older = nullptr;  ///< of those that the thread holds
    };

protected:
    enum class Order { ofArrival, ofAddress };

    void add(void* listener, Order order);
    bool remove(void* listener);
    void tell(const std::function<void(void*)>& call) const;

private:
    std::vector<void*> listeners;
};

/// Listeners that are told on any thread, with no lock held, while others come and go.
template <class Listener>
class ListenerList : private ListenerListBase {
public:
    using ListenerListBase::Order;

    explicit ListenerList(Order order) : order(order) {}

    /// Ignores null, and one that is there already.
    void add(Listener* listener) { ListenerListBase::add(listener, order); }
    /// False when it was not there. Afterwards it is not called, nor running on another thread.
    bool remove(Listener* listener) { return ListenerListBase::remove(listener); }

    template <class Call>
    void tell(Call call) const {
        ListenerListBase::tell([&](void* listener) { call(*static_cast<Listener*>(listener)); });
    }

private:
    const Order order;
};

}  // namespace nivu
