#pragma once

#include <mutex>

#include "hwr/trvengine.h"

namespace nivu {

/// One optional module of the engine, told by an interface that only it has.
class TRVService {
public:
    TRVService(int interfaceId, bool (*init)(), void (*finalize)(), const char* name);
    virtual ~TRVService();
    TRVService(const TRVService&) = delete;
    TRVService& operator=(const TRVService&) = delete;

    bool check(const TRVEngine& engine) const;
    const char* name() const { return serviceName; }

private:
    int interfaceId;
    void (*finalize)();
    const char* serviceName;
};

class TRVFileSystemService : public TRVService {
public:
    TRVFileSystemService();
    /// The process's one service.
    static TRVFileSystemService& service();

    /// The engine's FileSystem object with one reference more, which the caller gives back.
    _kxReference* acquireFileSystem(const TRVEngine& engine);

private:
    std::mutex fileSystemMutex;  ///< guards the making of the object
    _kxReference* fileSystem = nullptr;
};

std::ostream& operator<<(std::ostream& stream, const TRVService& service);

}  // namespace nivu
