#include "engine.h"

#include <cstring>

#include "documents/commands.h"
#include "environment.h"

namespace kelantor {

namespace {

thread_local Engine* currentEngine = nullptr;

/// The errors of the engines that this thread called last. Plain data: engines are still called
/// while the process exits, after the thread's objects are gone.
struct LastError {
    uint64_t engine;
    int32_t code;
};
constexpr size_t lastErrorCount = 64;
thread_local LastError lastErrors[lastErrorCount];

uint64_t nextEngineId() {
    static std::atomic<uint64_t> last = 0;
    return ++last;
}

}  // namespace

Engine::Engine() : id(nextEngineId()), commandQueue(std::make_shared<CommandQueue>(*this)) {
    record = &environmentRecord();
}

Engine& Engine::current() {
    return *currentEngine;
}

void Engine::destroy() {
    commandQueue->finish();
    if (!destroyed.exchange(true))
        release();
}

int32_t Engine::error() const {
    const LastError& last = lastErrors[id % lastErrorCount];
    return last.engine == id ? last.code : int32_t{error::none};
}

void Engine::setError(int32_t code) {
    lastErrors[id % lastErrorCount] = {id, code};
}

Engine::Call::Call(Engine& engine) : engine(engine), outer(currentEngine) {
    engine.acquire();
    currentEngine = &engine;
}

Engine::Call::~Call() {
    currentEngine = outer;
    engine.release();
}

void Engine::release() {
    if (--references == 0)
        delete this;
}

Object::Object(int32_t type) : owner(Engine::current()), typeNumber(type) {
    owner.acquire();
    ++owner.objects;
}

Object::~Object() {
    --owner.objects;
    owner.release();
}

void Object::release() {
    if (--references > 0)
        return;
    references = 1;  // so that the caller's code may take and give references once more
    lastReferenceGoes();
    if (--references == 0)
        delete this;
}

void Object::getProperty(int32_t, void*, size_t) const {
    throw Failure{error::noSuchProperty};
}

void Object::setProperty(int32_t, const void*, size_t) {
    throw Failure{error::noSuchProperty};
}

}  // namespace kelantor
