/*
 * Ties the lifetime of an optional engine module to a C++ object: its init function runs on
 * construction and its finalize function on destruction, if given. The file system service also
 * keeps one shared engine object, made on first demand.
 */
#include "hwr/trvservice.h"

namespace nivu {

TRVService::TRVService(int interfaceId, bool (*init)(), void (*finalize)(), const char* name)
    : interfaceId(interfaceId), finalize(finalize), serviceName(name) {
    if (init)
        init();
}

TRVService::~TRVService() {
    if (finalize) {
        Log(Log::EngineLoading) << *this << "finalize";
        finalize();
    }
    Log(Log::EngineLoading) << *this << "~dtor";
}

bool TRVService::check(const TRVEngine& engine) const {
    Log(Log::EngineLoading) << *this << "check";
    return kxGetInterface(engine.handle(), interfaceId) != nullptr;
}

TRVFileSystemService::TRVFileSystemService() : TRVService(210, nullptr, nullptr, "FileSystem") {}

TRVFileSystemService& TRVFileSystemService::service() {
    static TRVFileSystemService service;
    return service;
}

_kxReference* TRVFileSystemService::acquireFileSystem(const TRVEngine& engine) {
    const std::lock_guard lock(fileSystemMutex);
    // Tested under the lock, so two threads can't both create the object. After a failed creation
    // the pointer stays null and the next call tries again.
    if (!fileSystem)
        fileSystem = kxCreateObject(engine.handle(), engineapi::type::fileSystem);
    return fileSystem ? kxAcquireObject(engine.handle(), fileSystem) : nullptr;
}

std::ostream& operator<<(std::ostream& stream, const TRVService& service) {
    return stream << "TRVService[" << service.name() << "]:";
}

}  // namespace nivu
