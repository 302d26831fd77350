/*
 * Locates an engine library next to the loaded binary, resolves its entry points into a
 * process-wide table, and wraps one engine together with the objects loaded or built through it.
 * `loadLibrary` fills the table under a mutex and then sets a flag; `load` creates the engine from
 * that table, so it has to succeed before the engine is used. Loading a file, building a lexicon
 * and building a subset all end in `keep`, which gives the object to the holder's list. Callers
 * get plain pointers, valid until `releaseResources` drops the record or the holder is destroyed.
 */
#include "hwr/trvengine.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <filesystem>
#include <fstream>
#include <mutex>

namespace {

// The state of the library. Constant from the start and never destroyed: engines are still called
// when function-local statics go at exit.
constinit std::mutex libraryMutex;  // guards opening it
constinit engineapi::EntryPoints resolved;
constinit std::atomic<bool> libraryLoaded = false;  // set once `resolved` is complete

/// The file that this library was loaded from, without symbolic links; empty when it cannot be
/// told.
std::string ownFile() {
    // An address inside this library's own code: the mapping that contains it names the file.
    const auto address = reinterpret_cast<uintptr_t>(&ownFile);
    constexpr int passes = 5;  // the mappings may change while they are read
    for (int pass = 0; pass < passes; ++pass) {
        std::ifstream mappings("/proc/self/maps");
        for (std::string line; std::getline(mappings, line);) {
            uintptr_t begin = 0;
            uintptr_t end = 0;
            int path = 0;
            // `path` becomes the offset of the file name in the line and stays 0 when a field
            // before it is missing. In "1000-2000 r-xp 00000000 08:01 42 /lib/a.so" it is 33,
            // where the slash stands.
            std::sscanf(line.c_str(), "%lx-%lx %*s %*s %*s %*s %n", &begin, &end, &path);
            if (path == 0 || address < begin || address >= end)
                continue;
            // With an error code `canonical` doesn't throw; a name that cannot be resolved just
            // lets the search go on, in the end with another pass.
            std::error_code error;
            const std::filesystem::path file = std::filesystem::canonical(&line[path], error);
            if (!error)
                return file;
        }
    }
    return {};
}

/// The engine library's file, beside this one; empty when there is none.
std::string engineFile() {
    constexpr const char* name = "libKelantorEngine.so";
    // A library mapped straight out of a package has the package as its file: "/a/base.apk" gives
    // "/a/base.apk!/lib/arm64-v8a/libKelantorEngine.so". Otherwise the file name is replaced, so
    // that "/a/libx.so" gives "/a/libKelantorEngine.so".
    const std::filesystem::path own = ownFile();
    // The platform's loader knows by this form what lies inside an application package.
    if (own.extension() == ".apk")
        return own.string() + "!/lib/arm64-v8a/" + name;
    // A missing file makes `canonical` return an empty path, which `openLibrary` takes as failure.
    // The form for packages is not checked here; there `dlopen` finds out.
    std::error_code error;
    return std::filesystem::canonical(std::filesystem::path(own).replace_filename(name), error);
}

// The caller holds `libraryMutex`, since this writes to `resolved`. After success the handle is
// not stored and the library stays open, which keeps the pointers in the table valid until the
// process ends.
bool openLibrary() {
    const std::string file = engineFile();
    // `RTLD_NOW` binds all symbols at once, so a dependency that cannot be met fails here and not
    // in the middle of a later call.
    void* library = file.empty() ? nullptr : dlopen(file.c_str(), RTLD_NOW);
    if (!library)
        return false;
    bool complete = true;
// The name serves three times: as member of the table, as symbol to look up, and with `_t` as the
// function's type. A new entry point therefore needs the same spelling in all three places.
#define RESOLVE(name)                                                   \
    resolved.name = reinterpret_cast<name##_t*>(dlsym(library, #name)); \
    complete = complete && resolved.name;
    // The lookups go on after a missing symbol, but a single one is enough to make `complete`
    // false and the library be closed again.
    KX_ENTRY_POINTS(RESOLVE)
#undef RESOLVE
    if (!complete)
        dlclose(library);
    return complete;
}

/// A file descriptor that closes itself.
class File {
public:
    // `O_CLOEXEC` keeps the descriptor out of programs started meanwhile. The mode counts only
    // when `O_CREAT` makes a new file, and the process's umask reduces it.
    File(const nivu::String& path, int flags)
        : descriptor(open(path.c_str(), flags | O_CLOEXEC, 0666)) {}
    // The result is lost here, so whoever writes has to call `close` and look at its answer.
    ~File() { close(); }
    // A copy would close the same descriptor a second time, when the number may already belong to
    // another file.
    File(const File&) = delete;
    File& operator=(const File&) = delete;

    bool isOpen() const { return descriptor >= 0; }
    // The number itself travels as the pointer, not its address; `moveBytes` turns it back.
    // Nothing may dereference it.
    void* user() const { return reinterpret_cast<void*>(static_cast<intptr_t>(descriptor)); }
    /// Whether everything written arrived.
    bool close() { return isOpen() && ::close(std::exchange(descriptor, -1)) == 0; }

private:
    // Negative when `open` failed or after `close`.
    int descriptor;
};

/// Moves the bytes, however many calls of `move` that takes, and returns how many went before the
/// file ended. A failure gives a number that is always wrong.
template <class Move, class Byte>
size_t moveBytes(Move move, void* user, Byte* bytes, size_t size) {
    const int descriptor = static_cast<int>(reinterpret_cast<intptr_t>(user));
    size_t done = 0;
    // One call may move less than asked. For 10 bytes moved as 4, 4 and 2, `done` goes 4, 8, 10
    // and the loop ends; a size of 0 makes no call at all.
    while (done < size) {
        const ssize_t count = move(descriptor, bytes + done, size - done);
        // For `read` this is the end of the file, and the caller gets the short count.
        if (count == 0)
            break;
        // `errno` has a meaning only after a negative count. An interrupted call has moved nothing
        // and is repeated from the same position.
        if (count > 0)
            done += static_cast<size_t>(count);
        else if (errno != EINTR)
            return SIZE_MAX;
    }
    return done;
}

}  // namespace

// Reads the flag without the mutex. Its store comes after the writes to `resolved`, so whoever
// sees true sees all the pointers too. The flag has to decide, not the table: a failed opening can
// leave pointers there into a library that was closed again.
const engineapi::EntryPoints* engineapi::entryPoints() {
    return libraryLoaded ? &resolved : nullptr;
}

namespace nivu {

TRVEngine::TRVEngine() {
    Log(Log::EngineLoading) << *this << "ctor";
}

TRVEngine::~TRVEngine() {
    Log(Log::EngineLoading) << *this << "~dtor";
    // Newest first, and all of them before the engine goes, because each release needs its handle.
    // `users` is not asked: records handed out earlier end here even if still attached.
    for (; !resources.empty(); resources.pop_back())
        kxReleaseObject(engine, resources.back()->object);
    if (!engine)
        return;
    Log(Log::EngineLoading) << *this << "destroy engine";
    engineapi::callEntryPoint<&engineapi::EntryPoints::kxDestroyEngine>(engine);
}

bool TRVEngine::loadLibrary() {
    Log(Log::EngineLoading) << *this << "load";
    {
        // Held while the library is being opened, so that threads arriving meanwhile wait for the
        // outcome instead of opening it again. After a failure the flag stays false and the next
        // call makes a new attempt.
        const std::lock_guard lock(libraryMutex);
        if (!libraryLoaded) {
            Log(Log::EngineLoading) << *this << "load KelantorEngine";
            libraryLoaded = openLibrary();
        }
        if (libraryLoaded)
            return true;
    }
    // Without the library there is no engine either, so `errorString` answers "NO_SUCH_ENGINE"
    // without calling into the library.
    Log(Log::EngineLoading) << " !! " << *this << "Error while loading KelantorEngine"
                            << " (" << errorString() << ") !! ";
    return false;
}

bool TRVEngine::load() {
    // A repeated call keeps the engine and everything loaded through it.
    if (engine)
        return true;
    if (!loadLibrary())
        return false;
    Log(Log::Setup) << "Creating kxEngine";
    // The table may be used directly, since `loadLibrary` has just returned true. The engine can
    // still be refused, hence the test of the pointer afterwards.
    engine = resolved.kxCreateEngine(engineapi::interfaceVersion, nullptr);
    Log(Log::Setup) << "Engine status: " << isLoaded();
    return isLoaded();
}

bool TRVEngine::isLoaded() const {
    return engine != nullptr;
}

// Without an engine there is nothing to ask, so a fixed code stands in. No error gives an empty
// string, not the table's "NO_ERROR". The texts are literals, which callers must not free.
const char* TRVEngine::errorString() const {
    if (!isLoaded())
        return strKelantorError(engineapi::error::noSuchEngine);
    const int32_t code = kxGetError(engine);
    return code == engineapi::error::none ? "" : strKelantorError(code);
}

TRVResource* TRVEngine::loadResourceFromFile(const String& path) {
    // The path is compared as it is written, so two spellings of one file make two records. Built
    // resources are in the same list and are found by their names. A hit leaves `users` alone:
    // attaching counts, not loading.
    for (const auto& resource : resources) {
        if (resource->path == path) {
            Log(Log::EngineLoading) << *this << "Resource" << path << "fetched from cache";
            return resource.get();
        }
    }
    // Stays open until this method returns, as the engine reads through `callbackRead` during
    // `kxLoadObject`.
    const File file(path, O_RDONLY);
    _kxReference* object =
        file.isOpen() ? kxLoadObject(engine, callbackRead, file.user()) : nullptr;
    // A failure leaves no record, so the next call for this path tries the file again.
    if (!object) {
        Log(Log::EngineLoading) << " !! " << *this << "Resource" << path << "not loaded"
                                << " (" << errorString() << ") !! ";
        return nullptr;
    }
    Log(Log::EngineLoading) << *this << "Resource" << path << "loaded from file";
    return keep(object, path);
}

int TRVEngine::getResourceType(const TRVResource& resource) const {
    namespace type = engineapi::type;
    // The position is the answer, so the order must not change: `analyzerKnowledge` gives 5. For a
    // type outside the list `find` returns the end, which gives 6.
    constexpr int32_t types[] = {
        type::alphabetKnowledge,         type::cursiveAlphabetKnowledge,
        type::cursiveAlphabetKnowledge2, type::isolatedAlphabetKnowledge,
        type::mathAlphabetKnowledge,     type::analyzerKnowledge,
    };
    return static_cast<int>(std::ranges::find(types, kxGetType(engine, resource.object)) - types);
}

bool TRVEngine::releaseResources() {
    // The predicate also releases the object, which works because it is applied exactly once to
    // each element. Pointers to the dropped records are invalid afterwards.
    std::erase_if(resources, [this](const auto& resource) {
        if (resource->users != 0)
            return false;
        Log(Log::EngineLoading) << *this << "Releasing unused resource" << resource->path;
        kxReleaseObject(engine, resource->object);
        return true;
    });
    return resources.empty();
}

TRVResource* TRVEngine::buildLexiconResource(const List<String>& words) {
    if (words.isEmpty())
        return nullptr;
    _kxReference* lexicon = kxCreateObject(engine, engineapi::type::lexicon);
    if (!lexicon)
        return nullptr;
    for (const String& word : words) {
        const _kxString text = engineapi::argument(word);
        engineapi::call<&engineapi::LexiconInterface::addWord>(engine, lexicon, nullptr, &text);
    }
    // Follows the last word, so that the compilation covers the whole list.
    engineapi::call<&engineapi::CompilationInterface::compile>(engine, lexicon, nullptr, nullptr);
    // Each call adds a new record under this same name; an earlier lexicon is not reused.
    return keep(lexicon, "Custom Lexicon");
}

TRVResource* TRVEngine::buildSubsetKnowledgeResource(const String& name, const String& characters) {
    using Subset = engineapi::SubsetKnowledgeInterface;
    _kxReference* subset = kxCreateObject(engine, engineapi::type::subsetKnowledge);
    if (!subset) {
        Log(Log::EngineLoading) << *this << "kxCreateSubsetKnowledge failed";
        return nullptr;
    }
    // Everything is allowed first, and the loop below takes single characters away. Until `keep`
    // the object is in no list, so a failure here has to release it by hand.
    if (!engineapi::call<&Subset::enableAllCharacters>(engine, subset)) {
        Log(Log::EngineLoading) << *this << "enableAllCharacters failed";
        kxReleaseObject(engine, subset);
        return nullptr;
    }
    // A character that cannot be disabled costs only a warning; the resource is built and kept all
    // the same.
    for (const String character : characters.characters()) {
        const _kxString text = engineapi::argument(character);
        if (!engineapi::call<&Subset::disableCharacter>(engine, subset, nullptr, &text))
            Log(Log::EngineLoading) << *this << "WARNING disableCharacter failed. Building " << name
                                    << " resource with not wanted gesture characters";
    }
    return keep(subset, name);
}

bool TRVEngine::storeResourceToFile(const TRVResource& resource, const String& path) const {
    // `O_TRUNC` empties an existing file at once, so its old content is gone even if storing
    // fails.
    File file(path, O_WRONLY | O_CREAT | O_TRUNC);
    const bool stored =
        file.isOpen() && kxStoreObject(engine, resource.object, callbackWrite, file.user());
    // `close` stands first so that it runs also after a failed store. A write error may show only
    // there, hence both have to succeed.
    return file.close() && stored;
}

// A result below `size` means that the file ended, `SIZE_MAX` that reading failed.
size_t TRVEngine::callbackRead(void* buffer, size_t size, void* user) {
    return moveBytes(read, user, static_cast<char*>(buffer), size);
}

size_t TRVEngine::callbackWrite(const void* data, size_t size, void* user) {
    return moveBytes(write, user, static_cast<const char*>(data), size);
}

// Takes over the caller's reference. Each record is allocated by itself, so its address stays the
// same when the vector grows or other records are erased.
TRVResource* TRVEngine::keep(_kxReference* object, const String& path) {
    return resources.emplace_back(std::make_unique<TRVResource>(TRVResource{object, path})).get();
}

const char* strKelantorError(int code) {
    namespace error = engineapi::error;
    static constexpr struct {
        int code;
        const char* name;
    } names[] = {
        {error::none, "NO_ERROR"},
        {error::invalidArgument, "INVALID_ARGUMENT"},
        {error::noSuchReference, "NO_SUCH_REFERENCE"},
        {error::noSuchEngine, "NO_SUCH_ENGINE"},
        {error::noSuchObject, "NO_SUCH_OBJECT"},
        {error::invalidVersion, "INVALID_VERSION"},
        {error::indexOutOfBounds, "INDEX_OUT_OF_BOUNDS"},
        {error::invalidObject, "INVALID_OBJECT"},
        {error::invalidOption, "INVALID_OPTION"},
        {error::invalidSize, "INVALID_SIZE"},
        {error::noSuchElement, "NO_SUCH_ELEMENT"},
        {error::invalidUserBuffer, "INVALID_USER_BUFFER"},
        {error::invalidCallback, "INVALID_CALLBACK"},
        {error::noSuchType, "NO_SUCH_TYPE"},
        {error::typeNotConcrete, "TYPE_NOT_CONCRETE"},
        {error::noSuchConstructor, "NO_SUCH_CONSTRUCTOR"},
        {error::noSuchInterface, "NO_SUCH_INTERFACE"},
        {error::noSuchProperty, "NO_SUCH_PROPERTY"},
        {error::readOnlyProperty, "READ_ONLY_PROPERTY"},
        {error::unsupportedSerialization, "UNSUPPORTED_SERIALIZATION"},
        {error::regexSubexpressionImbalance, "REGEX_SUBEXP_IMBALANCE"},
        {error::regexUnmatchedOpenSet, "REGEX_UNMATCHED_OPEN_SET"},
        {error::regexUnmatchedOpenReference, "REGEX_UNMATCHED_OPEN_REF"},
        {error::regexTrailingEscape, "REGEX_TRAILING_ESCAPE"},
        {error::regexInvalidCharacter, "REGEX_INVALID_CHARACTER"},
        {error::regexInvalidReference, "REGEX_INVALID_REFERENCE"},
        {error::regexUnmatchedCloseSet, "REGEX_UNMATCHED_CLOSE_SET"},
        {error::regexUnmatchedCloseReference, "REGEX_UNMATCHED_CLOSE_REF"},
        {error::regexUnescapedOperator, "REGEX_UNESCAPED_OPERATOR"},
        {error::inputLimitExceeded, "INPUT_LIMIT_EXCEEDED"},
        {error::invalidOperation, "INVALID_OPERATION"},
        {error::invalidState, "INVALID_STATE"},
        {error::limitExceeded, "LIMIT_EXCEEDED"},
        {error::notCompiled, "NOT_COMPILED"},
        {error::modificationAccessDenied, "MODIFICATION_ACCESS_DENIED"},
        {error::unmatchedInputUnit, "UNMATCHED_INPUT_UNIT"},
        {error::missingAlphabetKnowledge, "MISSING_ALPHABET_KNOWLEDGE"},
        {error::missingSource, "MISSING_SOURCE"},
        {error::characterStrokeLimitExceeded, "CHAR_STROKE_LIMIT_EXCEEDED"},
        {error::missingIndex, "MISSING_INDEX"},
        {error::missingQuery, "MISSING_QUERY"},
        {error::missingShapeKnowledge, "MISSING_SHAPE_KNOWLEDGE"},
        {error::unmatchedShapeSegment, "UNMATCHED_SHAPE_SEGMENT"},
        {error::missingMathAlphabetKnowledge, "MISSING_MATH_ALPHABET_KNOWLEDGE"},
        {error::missingMathGrammar, "MISSING_MATH_GRAMMAR"},
        {error::missingAnalyzerKnowledge, "MISSING_ANALYZER_KNOWLEDGE"},
        {error::missingMusicAlphabetKnowledge, "MISSING_MUSIC_ALPHABET_KNOWLEDGE"},
        {error::missingMusicGrammar, "MISSING_MUSIC_GRAMMAR"},
        {error::missingMusicStaff, "MISSING_MUSIC_STAFF"},
        {error::notAllowedFromThisThread, "NOT_ALLOWED_FROM_THIS_THREAD"},
        {error::runtimeError, "RUNTIME_ERROR"},
        {error::outOfMemory, "OUT_OF_MEMORY"},
        {error::ioFailure, "IO_FAILURE"},
        {error::prematureEndOfData, "PREMATURE_END_OF_DATA"},
        {error::internalError, "INTERNAL_ERROR"},
        {error::canceled, "CANCELED"},
        {error::noSuchFile, "NO_SUCH_FILE"},
    };
    // A linear search, so the entries need no order; a code that is not listed gives
    // "<<UNKNOWN>>".
    const auto* known =
        std::ranges::find(names, code, [](const auto& entry) { return entry.code; });
    return known == std::end(names) ? "<<UNKNOWN>>" : known->name;
}

// Prints a fixed prefix and doesn't look at the engine, so the constructor and destructor can log
// with it too.
std::ostream& operator<<(std::ostream& stream, const TRVEngine&) {
    return stream << "TRVEngine:";
}

}  // namespace nivu
