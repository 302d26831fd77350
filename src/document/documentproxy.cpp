#include "document/documentproxy.h"

#include <sys/stat.h>

#include <filesystem>
#include <list>
#include <set>
#include <unordered_map>

#include "document/listenerlist.h"
#include "hwr/documentengine.h"
#include "hwr/trvservice.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr const char* logPrefix = "DocumentProxy :";
constexpr size_t keptEntries = 6;

Object loadFile(Reference engine, const String& path) {
    const ListenerListBase::Waiting waiting;
    const _kxString name = argument(path);
    return {engine, kxLoadObjectFromFile(engine, nullptr, &name, nullptr)};
}

void ignoreCompletion(Reference, _kxDocumentAsyncCommand, bool, Reference, void*) {}

}  // namespace

/// Every operation but `instance` and `waitForAllSaves` needs the mutex. Entries that are taken out
/// are handed to the caller, who lets go of them without it.
struct DocumentProxy::Registry {
    using Entries = std::vector<SharedPtr<DocumentProxy>>;

    /// A file that some thread is loading.
    struct Opening {
        String path;
        bool isOutdated = false;  ///< what is loaded may be another file by now
    };

    /// Never destroyed: handles may outlive the engine when the process exits.
    static Registry& instance() {
        static Registry& registry = *new Registry;
        return registry;
    }

    SharedPtr<DocumentProxy> find(const String& path) const {
        for (const auto& entry : entries)
            if (entry->path == path)
                return entry;
        return nullptr;
    }

    bool isHeld(const String& path) const { return users.contains(path.string()); }

    void take(const SharedPtr<DocumentProxy>& entry) {
        outdateOpenings(entry->path);
        std::erase(entries, entry);
    }

    void outdateOpenings(const String& path) {
        for (Opening& opening : openings)
            opening.isOutdated |= opening.path == path;
    }

    /// Makes room for one more, as far as entries are not held.
    Entries takeUnheld() {
        Entries unheld;
        for (const auto& entry : Entries(entries))
            if (entries.size() >= keptEntries && !isHeld(entry->path)) {
                take(entry);
                unheld.push_back(entry);
            }
        return unheld;
    }

    /// Waits for the documents whose saves are meant, and gives up the lock for it.
    template <class Predicate>
    void waitForSaves(std::unique_lock<std::mutex>& lock, Predicate areMeant) {
        std::set<SharedPtr<DocumentProxy>> sources;
        for (const Save* save : saves)
            if (areMeant(*save))
                sources.insert(save->source);
        if (sources.empty())
            return;
        lock.unlock();
        for (const auto& source : sources)
            waitForCommands(source->engine, source->document.get());
        sources.clear();
        lock.lock();
    }

    void waitForAllSaves() {
        std::unique_lock lock(mutex);
        waitForSaves(lock, [](const Save&) { return true; });
    }

    std::mutex mutex;  ///< no other is taken under it, and no engine or file is asked
    Entries entries;   ///< oldest first
    std::list<Opening> openings;
    std::unordered_map<std::string, int> users;
    std::set<const Save*> saves;  ///< that are under way
};

DocumentProxy::Use::Use(const String& path) : path(path) {
    const auto entry = findEntry(path);
    if (entry && (entry->isClosed() ||
                  (entry->file() != File::Same && !(entry->isHeld() && entry->hasUnsavedWork()))))
        entry->end();
    hold();
}

DocumentProxy::Use::Use(const Use& handle) : path(handle.path) {
    hold();
}

void DocumentProxy::Use::hold() {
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

DocumentProxy::Save::Save(SharedPtr<DocumentProxy> source, const String& target)
    : source(std::move(source)),
      target(target),
      isOverOwnFile(isSameFile(target, this->source->path)) {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    registry.saves.insert(this);
}

void DocumentProxy::Save::end(bool isWritten) {
    if (!source)
        return;
    if (isWritten && target != source->path)
        removeEntryForFilePath(target);
    std::optional<Stamp> written;
    if (isWritten && isSameFile(target, source->path))
        written = stampOf(source->path);
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    if (written)
        source->stamp = *written;
    registry.saves.erase(this);
    lock.unlock();
    source = nullptr;
}

List<SharedPtr<DocumentProxy>> DocumentProxy::proxy() {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.entries;
}

/// A document may be used while it is being saved, but not while another is being saved over it.
SharedPtr<DocumentProxy> DocumentProxy::findEntry(const String& path) {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    registry.waitForSaves(
        lock, [&](const Save& save) { return save.target == path && save.source->path != path; });
    return registry.find(path);
}

SharedPtr<DocumentProxy> DocumentProxy::getEntry(const String& path) {
    if (auto entry = findEntry(path))
        return entry;
    Registry& registry = Registry::instance();
    for (;;) {
        SharedPtr<DocumentProxy> made;
        Registry::Entries dropped;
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
        dropped = registry.takeUnheld();
        registry.entries.push_back(made);
        return made;
    }
}

Reference DocumentProxy::acquireEngineDocument(const String& path) {
    return getEntry(path)->acquireDocument();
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
    Registry::instance().waitForAllSaves();
    return stampOf(path).value_or(Stamp()) != Stamp();
}

bool DocumentProxy::maySave(const String& path) {
    const auto entry = findEntry(path);
    return !entry || entry->file() != File::Replaced || entry->hasUnsavedWork();
}

void DocumentProxy::removeEntryForFilePath(const String& path) {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    registry.outdateOpenings(path);
    const auto entry = registry.find(path);
    lock.unlock();
    if (entry)
        entry->end();
}

void DocumentProxy::flush() {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    for (Registry::Opening& opening : registry.openings)
        opening.isOutdated = true;
    lock.unlock();
    for (const auto& entry : proxy())
        if (!entry->isHeld() || entry->isClosed() || entry->file() != File::Same)
            entry->end();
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
    // As loading does, which would else read another file than the one that is looked at here.
    Registry::instance().waitForAllSaves();
    entry->stamp = stampOf(path).value_or(Stamp());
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

Reference DocumentProxy::acquireDocument() const {
    return document ? kxAcquireObject(engine, document.get()) : nullptr;
}

std::optional<DocumentProxy::Stamp> DocumentProxy::stampOf(const String& path) {
    struct stat status;
    if (stat(path.c_str(), &status) != 0)
        return errno == ENOENT ? std::optional(Stamp()) : std::nullopt;
    if (status.st_size == 0)
        return Stamp();
    return Stamp{status.st_ino, status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec};
}

DocumentProxy::File DocumentProxy::file() const {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    const Stamp known = stamp;
    lock.unlock();
    const Stamp found = stampOf(path).value_or(known);
    lock.lock();
    const bool isSaved =
        stamp != known || std::ranges::any_of(registry.saves, [&](const Save* save) {
            return save->source.get() == this && save->isOverOwnFile;
        });
    if (found == known || isSaved)
        return File::Same;
    return found == Stamp() ? File::Gone : File::Replaced;
}

bool DocumentProxy::isHeld() const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.isHeld(path);
}

/// Or holds nothing.
bool DocumentProxy::isClosed() const {
    return !document || call<&DocumentInterface::pageCount>(engine, document.get()) < 0;
}

/// The default size and dates of a new document are nobody's work.
bool DocumentProxy::hasUnsavedWork() const {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    const bool hasFile = stamp != Stamp();
    lock.unlock();
    return call<&DocumentInterface::isModified>(engine, document.get()) == 1 &&
           (hasFile || call<&DocumentInterface::pageCount>(engine, document.get()) > 0);
}

/// Unless it has ended already.
void DocumentProxy::end() {
    Registry& registry = Registry::instance();
    SharedPtr<DocumentProxy> current;
    std::unique_lock lock(registry.mutex);
    current = registry.find(path);
    if (current.get() != this)
        return;
    registry.take(current);
    const bool isInUse = registry.isHeld(path);
    lock.unlock();
    if (isInUse)
        call<&DocumentInterface::close>(engine, document.get(), ignoreCompletion, nullptr);
}

void waitForCommands(Reference engine, Reference document) {
    if (!document)
        return;
    const ListenerListBase::Waiting waiting;
    call<&DocumentInterface::wait>(engine, document);
}

bool isSameFile(const String& a, const String& b) {
    std::error_code unknown;
    return a == b || std::filesystem::equivalent(a.string(), b.string(), unknown);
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
