#pragma once

#include <utility>

#include "core/sharedptr.h"

namespace nivu {

/// Makes the payload private to this owner before a change; copies it only when it is shared.
template <class T>
void detachPayload(SharedPtr<T>& payload) {
    if (!isOnlyOwner(payload))
        payload = std::make_shared<T>(*payload);
}

/// The payload that all default values of one type share. It is never changed and never freed:
/// threads that outlive the process's statics may still read it. Its owners are not counted.
template <class T>
const SharedPtr<T>& emptyPayload() {
    static const auto* empty = new SharedPtr<T>(SharedPtr<T>(), new T());
    return *empty;
}

/// Base of the ink model's value handles: copies share one payload until one of them changes.
///
/// Reading accessors of a derived handle read `data`; every modifying one calls `detach` first.
/// A moved-from handle may only be assigned to or destroyed.
template <class T>
class CopyOnWriteData {
public:
    CopyOnWriteData() : data(emptyData()) {}
    explicit CopyOnWriteData(SharedPtr<T> payload) : data(std::move(payload)) {}
    CopyOnWriteData(const CopyOnWriteData&) = default;
    CopyOnWriteData(CopyOnWriteData&&) noexcept = default;
    CopyOnWriteData& operator=(const CopyOnWriteData&) = default;
    CopyOnWriteData& operator=(CopyOnWriteData&&) noexcept = default;

    void detach() { detachPayload(data); }
    /// The shared block, for reading; what writes a handle as a whole builds a block of its own.
    const T& payload() const { return *data; }
    bool sharesDataWith(const CopyOnWriteData& other) const { return data == other.data; }

    static const SharedPtr<T>& emptyData() { return emptyPayload<T>(); }

protected:
    /// Not virtual: a page holds many thousands of handles, and none is owned as this base.
    ~CopyOnWriteData() = default;

    SharedPtr<T> data;
};

}  // namespace nivu
