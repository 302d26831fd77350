#pragma once

#include <atomic>

#include "jni/proxyregistry.h"

namespace jni {

/// Java's copies of an object that can't be copied: each is the same address, and the last delete
/// destroys it. Give `Table` to `deleteOwner`.
template <class Owner>
class CountedCopies {
public:
    using Table = ProxyRegistry<CountedCopies, Owner>;

    static Owner* copy(const Owner& original) {
        std::atomic<int>& count = Table::getOrCreate(&original)->count;
        int before = count;
        do {
            if (before == 0)  // a last callback asks
                throw JavaError{RuntimeException, "An object that is being deleted has no copy"};
        } while (!count.compare_exchange_weak(before, before + 1));
        return const_cast<Owner*>(&original);
    }

    /// True when this was the last. With a `refusal` the last one stays, and that is thrown.
    static bool drop(const Owner& owner, const char* refusal) {
        std::atomic<int>& count = Table::getOrCreate(&owner)->count;
        int before = count;
        do {
            if (before == 1 && refusal)
                throw JavaError{RuntimeException, refusal};
        } while (!count.compare_exchange_weak(before, before - 1));
        return before == 1;
    }

private:
    std::atomic<int> count = 1;
};

}  // namespace jni
