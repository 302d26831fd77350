#pragma once

#include <memory>
#include <vector>

#include "core/list.h"
#include "core/log.h"
#include "core/string.h"
#include "hwr/enginecalls.h"

namespace nivu {

/// An engine resource that an engine holder keeps for all that attach it.
struct TRVResource {
    _kxReference* object = nullptr;  ///< the cache owns this reference
    String path;                     ///< the file, or the name under which it was built
    int users = 0;                   ///< engine objects it is attached to
};

/// Finds the engine library beside this library, opens it once per process, and owns one engine
/// with the resources loaded through it.
///
/// Nothing here throws: without library or engine every operation answers null or false. The
/// cache is not locked; `kx::EngineFactory::resourcesMutex` guards that of the shared engine.
class TRVEngine {
public:
    TRVEngine();
    virtual ~TRVEngine();
    TRVEngine(const TRVEngine&) = delete;
    TRVEngine& operator=(const TRVEngine&) = delete;

    bool loadLibrary();
    /// Loads the library and makes this holder's engine, unless it has one.
    bool load();
    bool isLoaded() const;
    /// The engine, null until `load` succeeded.
    _kxReference* handle() const { return engine; }
    /// The name of the engine's last error, empty when there was none.
    const char* errorString() const;

    /// Null when the file cannot be loaded. The cache owns the record, here and below.
    virtual TRVResource* loadResourceFromFile(const String& path);
    /// Which recogniser mode (0 to 6) the resource is for.
    virtual int getResourceType(const TRVResource& resource) const;
    /// Drops what is attached nowhere; true when nothing is left.
    virtual bool releaseResources();
    virtual TRVResource* buildLexiconResource(const List<String>& words);
    /// Knowledge that disables the characters.
    virtual TRVResource* buildSubsetKnowledgeResource(const String& name, const String& characters);
    bool storeResourceToFile(const TRVResource& resource, const String& path) const;

    // Stream callbacks on a file descriptor, which is the user data itself.
    static kxReadCallback callbackRead;
    static kxWriteCallback callbackWrite;

private:
    TRVResource* keep(_kxReference* object, const String& path);

    _kxReference* engine = nullptr;
    std::vector<std::unique_ptr<TRVResource>> resources;  ///< oldest first
};

/// The name of an engine error code.
const char* strKelantorError(int code);

std::ostream& operator<<(std::ostream& stream, const TRVEngine& engine);

}  // namespace nivu
