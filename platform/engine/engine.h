#pragma once

#include <atomic>
#include <memory>
#include <new>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>
#include <typeinfo>
#include <utility>

#include "hwr/engineapi.h"

/// What every reference of a caller points to. Callers look for the record in the second word.
struct _kxReference {
    virtual ~_kxReference() = default;
    const engineapi::EngineRecord* record = nullptr;
};

namespace kelantor {

using engineapi::Reference;

namespace error = engineapi::error;
namespace property = engineapi::property;

namespace type {
using namespace engineapi::type;
/// Objects that callers get as results and never name by type.
enum : int32_t {
    textResult = 9001,
    candidateIterator,
    segmentIterator,
    textTagList,
    textTagIterator,
    index,
    searchResult,
    occurrenceIterator,
    string,
    shapeSegment,
    page,
    layout,
    layerIterator,
    layoutItemIterator,
    pageContent,
    ink,
    historyManager,
    strokeList,
    inkTagIterator,
    styleValue,
    builderInitializer,
    jsonValue,
    jsonMemberIterator,
};
}  // namespace type

/// Thrown by whatever a call runs: the call gives nothing and leaves this code.
struct Failure {
    int32_t code;
};

class CommandQueue;
class Object;

/// Its memory goes with its last object, however long after kxDestroyEngine that is.
class Engine final : public _kxReference {
public:
    Engine();

    /// The engine of the call that runs on this thread.
    static Engine& current();

    /// Finishes the commands that are under way first.
    void destroy();
    bool isDestroyed() const { return destroyed; }

    /// One code for each engine and thread.
    int32_t error() const;
    void setError(int32_t code);

    int32_t objectCount() const { return objects; }

    CommandQueue& commands() const { return *commandQueue; }

    /// Makes an engine the current one as long as a call runs.
    class Call {
    public:
        explicit Call(Engine& engine);
        ~Call();

    private:
        Engine& engine;
        Engine* const outer;
    };

private:
    friend class Object;
    void acquire() { ++references; }
    void release();

    const uint64_t id;
    const std::shared_ptr<CommandQueue> commandQueue;
    std::atomic<int32_t> references = 1;
    std::atomic<int32_t> objects = 0;
    std::atomic<bool> destroyed = false;
};

/// Belongs to the engine of the call that made it; lives as long as there are references to it.
class Object : public _kxReference {
public:
    explicit Object(int32_t type);
    ~Object() override;
    Object(const Object&) = delete;
    Object& operator=(const Object&) = delete;

    int32_t type() const { return typeNumber; }
    const Engine& engine() const { return owner; }

    void acquire() { ++references; }
    void release();

    virtual void getProperty(int32_t property, void* out, size_t size) const;
    virtual void setProperty(int32_t property, const void* value, size_t size);

    /// The records that its type's `load` reads back.
    virtual std::string stored() const { throw Failure{error::unsupportedSerialization}; }
    /// What the first line of a stored object calls it.
    virtual std::string storedName() const { return "-"; }

protected:
    /// Runs when the last reference goes, while the object is still whole.
    virtual void lastReferenceGoes() {}

private:
    Engine& owner;
    const int32_t typeNumber;
    std::atomic<int32_t> references = 0;
};

/// Holds one reference to an object.
template <class T>
class Ref {
public:
    Ref() = default;
    Ref(std::nullptr_t) {}
    explicit Ref(T* object) : object(object) {
        if (object)
            object->acquire();
    }
    Ref(const Ref& other) : Ref(other.object) {}
    Ref(Ref&& other) noexcept : object(std::exchange(other.object, nullptr)) {}
    template <class Derived>
    requires std::is_convertible_v<Derived*, T*> Ref(Ref<Derived> other) : object(other.give()) {}
    ~Ref() {
        if (object)
            object->release();
    }
    Ref& operator=(Ref other) noexcept {
        std::swap(object, other.object);
        return *this;
    }

    T* get() const { return object; }
    T* operator->() const { return object; }
    T& operator*() const { return *object; }
    explicit operator bool() const { return object; }

    /// Hands the reference over to the caller.
    T* give() { return std::exchange(object, nullptr); }

private:
    T* object = nullptr;
};

template <class T, class... Arguments>
Ref<T> make(Arguments&&... arguments) {
    return Ref<T>(new T(std::forward<Arguments>(arguments)...));
}

/// A `dynamic_cast` that is quick for the very class, which is what nearly every call has.
template <class T>
T* castOf(Reference reference) {
    if (reference && &typeid(*reference) == &typeid(T))
        return static_cast<T*>(reference);
    return dynamic_cast<T*>(reference);
}

/// The object behind an argument; fails on null, another type and another engine's object.
template <class T>
T& objectOf(Reference reference) {
    if (!reference)
        throw Failure{error::noSuchObject};
    T* object = castOf<T>(reference);
    if (!object || &object->engine() != &Engine::current())
        throw Failure{error::invalidObject};
    return *object;
}

// Arguments and results that are more than a number.

/// The text of an argument, valid as long as the argument; fails on null and on an object that is
/// no charset.
std::string_view textOf(Reference charset, const _kxString* text);
void giveText(Reference charset, _kxString* target, std::string_view text);
void giveRange(_kxInputRange* target, std::span<const _kxRangeElement> range);

/// The character at a position before the end, which moves past it. A byte that is no UTF-8 counts
/// as the replacement character, here and below.
char32_t nextCodePoint(std::string_view text, size_t& position);
std::u32string codePointsOf(std::string_view text);
std::string textOf(std::u32string_view codePoints);

/// A property's value or an initialiser; fails when the size is not that of T.
template <class T>
const T& valueOf(const void* value, size_t size) {
    if (!value)
        throw Failure{error::invalidArgument};
    if (size != sizeof(T))
        throw Failure{error::invalidSize};
    return *static_cast<const T*>(value);
}

template <class T>
void giveValue(void* out, size_t size, const T& value) {
    const_cast<T&>(valueOf<T>(out, size)) = value;
}

// Calls

/// Runs the body of a call that came from outside: sets the engine's error and lets no exception
/// out. `failed` is the result when something goes wrong.
template <class Result, class Body>
Result call(Reference reference, Result failed, Body body) noexcept {
    auto* engine = castOf<Engine>(reference);
    if (!engine)
        return failed;
    const Engine::Call scope(*engine);
    int32_t code = error::internalError;
    try {
        if (engine->isDestroyed())
            throw Failure{error::noSuchEngine};
        const Result result = body();
        engine->setError(error::none);
        return result;
    } catch (const Failure& failure) {
        code = failure.code;
    } catch (const std::bad_alloc&) {
        code = error::outOfMemory;
    } catch (...) {
    }
    engine->setError(code);
    return failed;
}

/// How a method's result leaves the library: nothing becomes true, a Ref the caller's reference.
template <class Result>
struct Crossing {
    using Type = Result;
    template <class Body>
    static Type run(Body body) {
        return body();
    }
};
template <>
struct Crossing<void> {
    using Type = bool;
    template <class Body>
    static Type run(Body body) {
        body();
        return true;
    }
};
template <class T>
struct Crossing<Ref<T>> {
    using Type = Reference;
    template <class Body>
    static Type run(Body body) {
        return body().give();
    }
};

template <class Method>
struct Operation;
template <class Result, class T, class... Arguments>
struct Operation<Result (T::*)(Arguments...)> {
    using Crossed = Crossing<Result>;
    template <auto method, auto failed>
    static typename Crossed::Type run(Reference engine, Reference object, Arguments... arguments) {
        return call(engine, static_cast<typename Crossed::Type>(failed), [&] {
            return Crossed::run(
                [&]() -> Result { return (objectOf<T>(object).*method)(arguments...); });
        });
    }
};
template <class Result, class T, class... Arguments>
struct Operation<Result (T::*)(Arguments...) const> : Operation<Result (T::*)(Arguments...)> {};

/// False, 0 or null, whatever the call gives.
struct Nothing {
    template <class T>
    constexpr operator T() const {
        return T{};
    }
};

/// A method as an operation of an interface table: `.clear = operation<&ShapeDocument::clear>`.
/// The method takes the arguments after the object. It fails by throwing; the call then gives
/// `failed`.
template <auto method, auto failed = Nothing{}>
constexpr auto operation = &Operation<decltype(method)>::template run<method, failed>;

}  // namespace kelantor
