#pragma once

#include <cstdint>
#include <mutex>
#include <unordered_map>

#include "core/sharedptr.h"

namespace nivu {

/// Stands for an object as the user parameter of engine callbacks that may come after its end. The
/// parameter is a number that is never given twice, and no address.
template <class T>
class Receiver {
public:
    Receiver() = default;
    Receiver(const Receiver&) = delete;
    Receiver& operator=(const Receiver&) = delete;

    ~Receiver() {
        const std::lock_guard lock(table().mutex);
        table().objects.erase(number);
    }

    /// Once, before the parameter is handed out.
    void standFor(const SharedPtr<T>& object) {
        const std::lock_guard lock(table().mutex);
        number = ++table().lastNumber;
        table().objects[number] = object;
    }

    void* userParameter() const { return reinterpret_cast<void*>(number); }

    /// Null when the object is gone.
    static SharedPtr<T> find(void* userParameter) {
        const std::lock_guard lock(table().mutex);
        const auto found = table().objects.find(reinterpret_cast<std::uintptr_t>(userParameter));
        return found == table().objects.end() ? nullptr : found->second.lock();
    }

private:
    struct Table {
        std::mutex mutex;
        std::unordered_map<std::uintptr_t, WeakPtr<T>> objects;
        std::uintptr_t lastNumber = 0;
    };

    /// Never destroyed: callbacks still come while the process exits.
    static Table& table() {
        static Table& table = *new Table;
        return table;
    }

    std::uintptr_t number = 0;
};

}  // namespace nivu
