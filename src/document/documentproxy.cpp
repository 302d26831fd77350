#include "document/documentproxy.h"

#include <list>
#include <unordered_map>

#include "document/listenerlist.h"
#include "hwr/documentengine.h"
#include "hwr/trvservice.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr const char* logPrefix = "DocumentProxy :";
constexpr size_t keptEntries = 6;

using Entries = std::vector<SharedPtr<DocumentProxy>>;

/// A file that some thread is loading.
struct Opening {
    String path;
    bool isOutdated = false;  ///< the path's entry was dropped meanwhile: the file may be another
};

/// Every operation but the first needs the mutex. Entries that are taken out are handed to the
/// caller, who lets go of them without it.
struct Registry {
    /// Never destroyed: handles may outlive the engine when the process exits.
    static Registry& instance() {
        static Registry& registry = *new Registry;
        return registry;
    }

    SharedPtr<DocumentProxy> find(const String& path) const {
        for (const auto& entry : entries)
            if (entry->filePath() == path)
                return entry;
        return nullptr;
    }

    SharedPtr<DocumentProxy> take(const String& path) {
        for (Opening& opening : openings)
            opening.isOutdated |= opening.path == path;
        auto entry = find(path);
        std::erase(entries, entry);
        return entry;
    }

    /// Makes room for one more, as far as entries are unused.
    Entries takeUnused() {
        Entries unused;
        for (size_t i = 0; i < entries.size() && entries.size() >= keptEntries;) {
            if (users.contains(entries[i]->filePath().string()))
                ++i;
            else
                unused.push_back(take(entries[i]->filePath()));
        }
        return unused;
    }

    std::mutex mutex;  ///< held across no call of the engine
    Entries entries;   ///< oldest first
    std::list<Opening> openings;
    std::unordered_map<std::string, int> users;
};

SharedPtr<DocumentProxy> takeEntry(const String& path) {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.take(path);
}

Object loadFile(Reference engine, const String& path) {
    const ListenerListBase::Waiting waiting;
    const _kxString name = argument(path);
    return {engine, kxLoadObjectFromFile(engine, nullptr, &name, nullptr)};
}

void ignoreCompletion(Reference, _kxDocumentAsyncCommand, bool, Reference, void*) {}

}  // namespace

DocumentProxy::Use::Use(const String& path) : path(path) {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    ++registry.users[path.string()];
}

DocumentProxy::Use::~Use() {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    if (--registry.users[path.string()] == 0)
        registry.users.erase(path.string());
}

List<SharedPtr<DocumentProxy>> DocumentProxy::proxy() {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.entries;
}

SharedPtr<DocumentProxy> DocumentProxy::getEntry(const String& path) {
    Registry& registry = Registry::instance();
    for (;;) {
        SharedPtr<DocumentProxy> made;
        Entries dropped;
        std::unique_lock lock(registry.mutex);
        if (auto entry = registry.find(path))
            return entry;
        const auto opening = registry.openings.insert(registry.openings.end(), {path});
        lock.unlock();
        made = open(path);
        lock.lock();
        const bool isOutdated = opening->isOutdated;
        registry.openings.erase(opening);
        if (isOutdated || registry.find(path))
            continue;
        dropped = registry.takeUnused();
        registry.entries.push_back(made);
        return made;
    }
}

Reference DocumentProxy::acquireEngineDocument(const String& path) {
    const auto entry = getEntry(path);
    return entry->document ? kxAcquireObject(entry->engine, entry->document.get()) : nullptr;
}

Reference DocumentProxy::acquireEngineMetadata(const String& path) {
    const auto entry = getEntry(path);
    if (const Reference delivered = entry->acquireDeliveredMetadata())
        return delivered;
    waitForCommands(entry->engine, entry->document.get());
    return entry->acquireDeliveredMetadata();
}

bool DocumentProxy::documentIsNew(const String& path) {
    return getEntry(path)->isNew;
}

bool DocumentProxy::hasFile(const String& path) {
    const Reference engine = EngineFactory::instance()->handle();
    return engine && (loadFile(engine, path) || kxGetError(engine) != error::noSuchFile);
}

void DocumentProxy::removeEntryForFilePath(const String& path) {
    takeEntry(path);
}

void DocumentProxy::forgetFailure(const String& path) {
    Registry& registry = Registry::instance();
    SharedPtr<DocumentProxy> entry;
    const std::lock_guard lock(registry.mutex);
    entry = registry.find(path);
    if (entry && !entry->document)
        std::erase(registry.entries, entry);
}

void DocumentProxy::forgetIfUnused(const String& path) {
    Registry& registry = Registry::instance();
    SharedPtr<DocumentProxy> entry;
    const std::lock_guard lock(registry.mutex);
    if (!registry.users.contains(path.string()))
        entry = registry.take(path);
}

void DocumentProxy::retireEntry(const String& path) {
    if (const auto entry = takeEntry(path))
        call<&DocumentInterface::close>(entry->engine, entry->document.get(), ignoreCompletion,
                                        nullptr);
}

void DocumentProxy::flush() {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    Entries dropped = std::exchange(registry.entries, {});
    for (Opening& opening : registry.openings)
        opening.isOutdated |= std::any_of(dropped.begin(), dropped.end(), [&](const auto& entry) {
            return entry->path == opening.path;
        });
    lock.unlock();
    for (auto& entry : dropped)
        entry.reset();
}

void DocumentProxy::documentCompletionCallback(Reference, _kxDocumentAsyncCommand command,
                                               bool success, _kxDocumentAsyncCommandResult result,
                                               void* userParam) {
    Log(Log::Setup) << logPrefix << "documentCompletionCallback (" << success << ")";
    if (!userParam) {
        Log(Log::Setup) << logPrefix << "callback with null user param";
        return;
    }
    const auto entry = Receiver<DocumentProxy>::find(userParam);
    if (!entry)
        return;
    if (command != _kxDocumentAsyncCommand::metadata) {
        Log(Log::Setup) << *entry << "default callback";
        return;
    }
    Log(Log::Setup) << *entry << "get metadata callback";
    Object delivered(entry->engine, kxAcquireObject(entry->engine, result));
    const std::lock_guard lock(entry->metadataMutex);
    std::swap(entry->metadata, delivered);
}

DocumentProxy::DocumentProxy(const String& path)
    : engine(EngineFactory::instance()->handle()), path(path) {}

DocumentProxy::~DocumentProxy() {
    metadata.reset();
    document.reset();
    Log(Log::Setup) << *this << "destructor : released";
}

SharedPtr<DocumentProxy> DocumentProxy::open(const String& path) {
    const SharedPtr<DocumentProxy> entry(new DocumentProxy(path));
    if (!entry->engine || !entry->loadOrCreate())
        return entry;
    entry->receiver.standFor(entry);
    call<&DocumentInterface::setCallback>(entry->engine, entry->document.get(),
                                          documentCompletionCallback,
                                          entry->receiver.userParameter());
    Log(Log::Setup) << *entry << "constructor : successfully created";
    return entry;
}

bool DocumentProxy::loadOrCreate() {
    const String directory = tempDirectoryOf(engine, acquireFileSystem().get());
    const _kxString tempDirectory = directory.isEmpty() ? _kxString{} : argument(directory);

    Object loaded = loadFile(engine, path);
    const int32_t loadError = loaded ? int32_t{error::invalidObject} : kxGetError(engine);
    if (loaded && kxGetType(engine, loaded.get()) == type::document) {
        document = std::move(loaded);
        if (!directory.isEmpty())
            call<&DocumentInterface::setTempDirectory>(engine, document.get(), nullptr,
                                                       &tempDirectory);
        Log(Log::Setup) << *this << "constructor : existing file" << path << "successfuly loaded";
        return true;
    }
    if (loadError != error::noSuchFile) {
        Log(Log::Setup) << *this << "constructor : existing file" << path << "not loaded"
                        << " (" << strKelantorError(loadError) << ")";
        return false;
    }

    isNew = true;
    const _kxDocumentInitializer initializer = {nullptr, argument(path), tempDirectory, {0, 0}};
    document =
        Object(engine, kxCreateObjectEx(engine, type::document, &initializer, sizeof initializer));
    if (kxGetError(engine) != error::none)
        return false;
    Log(Log::Setup) << *this << "constructor : new file" << path << "successfuly created";
    return true;
}

Reference DocumentProxy::acquireDeliveredMetadata() {
    const std::lock_guard lock(metadataMutex);
    return metadata ? kxAcquireObject(engine, metadata.get()) : nullptr;
}

void waitForCommands(Reference engine, Reference document) {
    if (!document)
        return;
    const ListenerListBase::Waiting waiting;
    call<&DocumentInterface::wait>(engine, document);
}

Object acquireFileSystem() {
    const EngineFactory& factory = *EngineFactory::instance();
    if (!factory.handle())
        return {};
    return {factory.handle(), TRVFileSystemService::service().acquireFileSystem(factory)};
}

String tempDirectoryOf(Reference engine, Reference fileSystem) {
    return readText([&](_kxString* text) {
        return call<&FileSystemInterface::tempDirectory>(engine, fileSystem, text);
    });
}

std::ostream& operator<<(std::ostream& stream, const DocumentProxy&) {
    return stream << logPrefix;
}

}  // namespace nivu
