#include "core/threads/workerscope.h"

#include "core/jnienv.h"
#include "core/portable.h"

namespace nivu {

namespace {

/// Stays until the thread ends: what the thread lets go of after its loop may still call back.
constinit thread_local const void* ownerOfThisThread = nullptr;

}  // namespace

WorkerScope::WorkerScope(const void* owner, Log::Type timeLog)
    : timeLog(timeLog),
      startMicroseconds(threadCpuMicroseconds()),
      attached(attachCurrentThread() != nullptr) {
    ownerOfThisThread = owner;
}

WorkerScope::~WorkerScope() {
    if (attached)
        detachCurrentThread();
    logFmt(timeLog, "event loop time spent;;;;;%lld;us",
           static_cast<long long>(threadCpuMicroseconds() - startMicroseconds));
}

bool WorkerScope::worksFor(const void* owner) {
    return owner && owner == ownerOfThisThread;
}

}  // namespace nivu
