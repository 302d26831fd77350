#pragma once

#include <atomic>
#include <memory>

namespace nivu {

/// Shared ownership with atomic counts; equality means the same object.
template <class T>
using SharedPtr = std::shared_ptr<T>;

/// Does not keep the object alive; `lock` gives an empty SharedPtr once the last owner is gone.
template <class T>
using WeakPtr = std::weak_ptr<T>;

/// Whether this owner may change the object in place: nobody else holds it, and what earlier
/// owners on other threads did with it has happened.
template <class T>
bool isOnlyOwner(const SharedPtr<T>& pointer) {
    if (pointer.use_count() != 1)
        return false;
#ifdef __SANITIZE_THREAD__
    SharedPtr<T> acquiring(pointer);  // the thread sanitizer knows no fences
#else
    std::atomic_thread_fence(std::memory_order_acquire);
#endif
    return true;
}

/// Base of the parameter records that ink items and candidates carry.
class Data {
public:
    virtual ~Data() = default;
};

}  // namespace nivu
