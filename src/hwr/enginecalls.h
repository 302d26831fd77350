#pragma once

#include <algorithm>
#include <string>
#include <utility>
#include <vector>

#include "core/string.h"
#include "hwr/engineapi.h"

/// Calls into the engine library, the one way to it for the whole system.
///
/// Each entry point has its own name here. Without the library, without an engine or where the
/// engine lacks a module, a call does nothing and gives null, false or 0.

namespace engineapi {

struct EntryPoints {
#define KX_DECLARE(name) name##_t* name = nullptr;
    KX_ENTRY_POINTS(KX_DECLARE)
#undef KX_DECLARE
};

/// All set, or null until the library is loaded. It is never unloaded.
const EntryPoints* entryPoints();

template <auto Entry, class... Arguments>
auto callEntryPoint(Reference engine, Arguments... arguments) {
    using Result = decltype((std::declval<EntryPoints>().*Entry)(engine, arguments...));
    const EntryPoints* loaded = engine ? entryPoints() : nullptr;
    return loaded ? (loaded->*Entry)(engine, arguments...) : Result();
}

template <class Operation>
struct InterfaceOf;
template <class Interface, class Member>
struct InterfaceOf<Member Interface::*> {
    using type = Interface;
};

/// Calls one operation of a numbered interface:
/// `call<&TextInputInterface::addString>(engine, input, charset, text)`.
template <auto Operation, class... Arguments>
auto call(Reference engine, Arguments... arguments) {
    using Interface = typename InterfaceOf<decltype(Operation)>::type;
    using Result = decltype((std::declval<Interface>().*Operation)(engine, arguments...));
    const auto* table = static_cast<const Interface*>(
        callEntryPoint<&EntryPoints::kxGetInterface>(engine, Interface::number));
    return table && table->*Operation ? (table->*Operation)(engine, arguments...) : Result();
}

/// Whether the engine has the module of an interface.
template <class Interface>
bool has(Reference engine) {
    return callEntryPoint<&EntryPoints::kxGetInterface>(engine, Interface::number) != nullptr;
}

}  // namespace engineapi

inline int32_t kxGetError(_kxReference* engine) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxGetError>(engine);
}
inline void kxSetError(_kxReference* engine, int32_t code) {
    engineapi::callEntryPoint<&engineapi::EntryPoints::kxSetError>(engine, code);
}
inline const void* kxGetInterface(_kxReference* engine, int32_t number) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxGetInterface>(engine, number);
}
inline int32_t kxIsCompatible(_kxReference* engine, int32_t module, int32_t version) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxIsCompatible>(engine, module,
                                                                              version);
}
inline bool kxGetTypeProperty(_kxReference* engine, int32_t type, int32_t property, void* out,
                              size_t size) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxGetTypeProperty>(
        engine, type, property, out, size);
}
inline _kxReference* kxCreateObject(_kxReference* engine, int32_t type) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxCreateObject>(engine, type);
}
inline _kxReference* kxCreateObjectEx(_kxReference* engine, int32_t type, const void* initializer,
                                      size_t size) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxCreateObjectEx>(engine, type,
                                                                                initializer, size);
}
inline _kxReference* kxLoadObject(_kxReference* engine, kxReadCallback* read, void* user) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxLoadObject>(engine, read, user);
}
inline bool kxStoreObject(_kxReference* engine, _kxReference* object, kxWriteCallback* write,
                          void* user) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxStoreObject>(engine, object, write,
                                                                             user);
}
inline _kxReference* kxAcquireObject(_kxReference* engine, _kxReference* object) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxAcquireObject>(engine, object);
}
inline void kxReleaseObject(_kxReference* engine, _kxReference* object) {
    if (object)
        engineapi::callEntryPoint<&engineapi::EntryPoints::kxReleaseObject>(engine, object);
}
inline int32_t kxGetType(_kxReference* engine, _kxReference* object) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxGetType>(engine, object);
}
inline bool kxGetProperty(_kxReference* engine, _kxReference* object, int32_t property, void* out,
                          size_t size) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxGetProperty>(engine, object,
                                                                             property, out, size);
}
inline bool kxSetProperty(_kxReference* engine, _kxReference* object, int32_t property,
                          const void* value, size_t size) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxSetProperty>(engine, object,
                                                                             property, value, size);
}
inline _kxReference* kxLoadObjectFromFile(_kxReference* engine, _kxReference* charset,
                                          const _kxString* path, const void* zero) {
    return engineapi::callEntryPoint<&engineapi::EntryPoints::kxLoadObjectFromFile>(engine, charset,
                                                                                    path, zero);
}

namespace engineapi {

/// A text as an argument of a call, good while the text lives.
inline _kxString argument(const nivu::String& text) {
    return {const_cast<char*>(text.bytes()), text.byteCount()};
}

/// The most that is read into one buffer: no engine has a reason to give more.
constexpr int64_t maxAnswerSize = 1 << 24;

/// The text that a call gives; `read` makes the call with the target it gets, twice. Empty when
/// one of them fails. Some calls want another count than 0 at first.
template <class Read>
nivu::String readText(Read read, int64_t firstCount = 0) {
    _kxString target = {nullptr, firstCount};
    if (!read(&target) || target.byteCount <= 0 || target.byteCount > maxAnswerSize)
        return {};
    std::string text(static_cast<size_t>(target.byteCount), '\0');
    target.bytes = text.data();
    if (!read(&target) || target.byteCount < 0)
        return {};
    text.resize(std::min(text.size(), static_cast<size_t>(target.byteCount)));
    return text;
}

/// The same for a piece of an input.
template <class Read>
std::vector<_kxRangeElement> readRange(Read read) {
    _kxInputRange target = {nullptr, 0};
    if (!read(&target) || target.count > maxAnswerSize / sizeof(_kxRangeElement))
        return {};
    std::vector<_kxRangeElement> elements(target.count);
    target.elements = elements.data();
    if (elements.empty() || !read(&target))
        return {};
    elements.resize(std::min<size_t>(elements.size(), target.count));
    return elements;
}

/// One reference to an engine object, given back at the end of its scope. The engine's last error
/// stays what it was.
class Object {
public:
    Object() = default;
    Object(Reference engine, Reference object) : engine(engine), object(object) {}
    Object(Object&& other) noexcept
        : engine(other.engine), object(std::exchange(other.object, nullptr)) {}
    Object& operator=(Object&& other) noexcept {
        std::swap(engine, other.engine);
        std::swap(object, other.object);
        return *this;
    }
    ~Object() { reset(); }

    Reference get() const { return object; }
    explicit operator bool() const { return object != nullptr; }
    void reset() {
        if (!object)
            return;
        const int32_t error = kxGetError(engine);
        kxReleaseObject(engine, std::exchange(object, nullptr));
        kxSetError(engine, error);
    }

private:
    Reference engine = nullptr;
    Reference object = nullptr;
};

/// Walks along an iterator of the engine:
/// `for (Cursor<CandidateIteratorInterface> c(engine, iterator); c.isValid(); c.advance())`.
/// Over a missing iterator, or one that does not move on, the walk ends.
template <class Interface>
class Cursor {
public:
    Cursor(Reference engine, Reference iterator) : engine(engine), iterator(engine, iterator) {}

    bool isValid() const { return iterator && !call<&Interface::isAtEnd>(engine, iterator.get()); }
    void advance() {
        if (!call<&Interface::next>(engine, iterator.get()))
            iterator.reset();
    }
    Reference get() const { return iterator.get(); }

private:
    Reference engine;
    Object iterator;
};

}  // namespace engineapi
