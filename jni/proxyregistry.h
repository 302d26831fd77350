#pragma once

// How natives find a proxy again. A proxy belongs either to an owner, such as an input method,
// whose listener may change, or to one Java listener that many items share.

#include <memory>
#include <mutex>
#include <new>
#include <type_traits>
#include <vector>

#include "jni/javacall.h"
#include "jni/javaexception.h"

namespace jni {

/// The proxies of one class in the process, each under the address of its owner or listener.
/// It owns none of them. Any thread may call it; nothing else runs under its mutex.
template <class Proxy, class Key>
class ProxyRegistry {
public:
    /// Does not look for another record of the key.
    static void addProxy(Proxy* proxy, const Key* key) {
        const std::lock_guard lock(table().mutex);
        table().elements.push_back({proxy, key});
    }
    static void removeProxy(const Proxy* proxy) {
        const std::lock_guard lock(table().mutex);
        std::erase_if(table().elements, [&](const Element& each) { return each.proxy == proxy; });
    }
    /// Null when there is none.
    static Proxy* find(const Key* key) {
        const std::lock_guard lock(table().mutex);
        return findLocked(key);
    }
    /// The proxies stay where they are installed, and go on working.
    static void clear() {
        const std::lock_guard lock(table().mutex);
        table().elements.clear();
    }

    /// Of threads that come at once, all get the same proxy.
    template <class... Argument>
    static Proxy* getOrCreate(const Key* key, Argument... arguments) {
        if (Proxy* const known = find(key))
            return known;
        auto made = std::make_unique<Proxy>(arguments...);  // calls Java; it ends after the lock
        const std::lock_guard lock(table().mutex);
        if (Proxy* const known = findLocked(key))
            return known;
        table().elements.push_back({made.get(), key});
        return made.release();
    }

    /// For an owner that is gone.
    static void destroy(const Key* key) {
        const std::unique_ptr<Proxy> proxy(find(key));
        removeProxy(proxy.get());
    }
    /// For a listener that is gone. Nobody knows which items still point to its proxy, so that
    /// stays for ever, without its Java object.
    static void retire(const Key* key) {
        Proxy* const proxy = find(key);
        if (!proxy)
            return;
        removeProxy(proxy);
        proxy->release();
        const std::lock_guard lock(table().mutex);
        table().retired.push_back(proxy);
    }

private:
    struct Element {
        Proxy* proxy;
        const Key* key;
    };
    struct Table {
        std::mutex mutex;
        std::vector<Element> elements;
        std::vector<Proxy*> retired;
    };

    static Table& table() {
        static auto* shared = new Table;  // the finaliser may still come at exit
        return *shared;
    }
    static Proxy* findLocked(const Key* key) {
        for (const Element& each : table().elements)
            if (each.key == key)
                return each.proxy;
        return nullptr;
    }
};

/// What a set native does. An owner keeps one proxy for life, since its worker may have read the
/// pointer already; only the Java objects in it change. `install` is the owner's setter.
///
/// The proxy is made empty, and has `hold(owner, listener)` and `releasePeers()`.
template <class Proxy, class Owner, class Install>
void setProxy(Owner* owner, jobject javaOwner, bool hasListener, jobject javaListener,
              Install install) {
    using Registry = ProxyRegistry<Proxy, Owner>;
    if (hasListener) {
        Proxy* const proxy = Registry::getOrCreate(owner);
        proxy->hold(javaOwner, javaListener);
        install(proxy);
        return;
    }
    install(nullptr);
    if (Proxy* const proxy = Registry::find(owner))
        proxy->releasePeers();
}

/// What an owner's delete native does after `NativeCall::acceptDelete`, with the registries that
/// may know the owner.
///
/// The proxies go after the destructor, which waits for the last callback, and before the memory,
/// whose address another owner may get at once.
template <class... Registry, class Owner>
void deleteOwner(Owner* owner) {
    void* memory = owner;
    if constexpr (std::is_polymorphic_v<Owner>)
        memory = dynamic_cast<void*>(owner);
    owner->~Owner();
    (Registry::destroy(owner), ...);
    ::operator delete(memory);
}

}  // namespace jni
