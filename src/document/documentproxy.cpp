/*
 * Keeps the engine documents that are open, one entry for each path, and loads or creates them on
 * demand. Handles count themselves as users of a path, which keeps its entry from being dropped to
 * make room. Each entry remembers a stamp of its file, by which `file` tells whether the file is
 * still the document's own, was replaced, or is gone or away for a while. Saves are registered
 * while they run, so that loading and checking wait for them or leave their files alone. One mutex
 * guards this state; it is given up before the engine or the file system is asked, and the state
 * is checked again afterwards.
 */
#include "document/documentproxy.h"

#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <list>
#include <set>
#include <sstream>
#include <unordered_map>

#include "document/listenerlist.h"
#include "hwr/documentengine.h"
#include "hwr/trvservice.h"

namespace nivu {

using namespace engineapi;

namespace {

namespace fs = std::filesystem;

constexpr const char* logPrefix = "DocumentProxy :";
// A soft limit. Before another entry joins six or more, the oldest unheld ones go until five are
// left; held ones stay, however many there are.
constexpr size_t keptEntries = 6;

// Gives an empty object on failure; the reason must then be asked from the engine before other
// calls replace it.
Object loadFile(Reference engine, const String& path) {
    const ListenerListBase::Waiting waiting;
    const _kxString name = argument(path);
    return {engine, kxLoadObjectFromFile(engine, nullptr, &name, nullptr)};
}

void ignoreCompletion(Reference, _kxDocumentAsyncCommand, bool, Reference, void*) {}

fs::path folderOf(const String& path) {
    const fs::path folder = fs::path(path.string()).parent_path();
    // A bare file name has an empty parent path, which stands for the current folder.
    return folder.empty() ? "." : folder;
}

bool isFolderMissing(const String& path) {
    std::error_code unknown;
    return !fs::exists(folderOf(path), unknown);
}

/// Whether the folder is where a card or share of that device was, and is no longer. Where systems
/// lie over each other, a folder and its files have different devices too, but it isn't empty.
bool isEmptyMountPoint(const fs::path& folder, uint64_t device) {
    // A file known on device 40 whose folder is now an empty one on device 1 was on something that
    // is no longer mounted.
    struct stat status;
    std::error_code unknown;
    return stat(folder.c_str(), &status) == 0 && status.st_dev != device &&
           fs::is_empty(folder, unknown) && !unknown;
}

/// As far as they can be read.
std::string bytesOf(const String& path) {
    // An empty file and one that can't be opened both give an empty string.
    std::ostringstream bytes;
    bytes << std::ifstream(path.string(), std::ios::binary).rdbuf();
    return bytes.str();
}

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

    // A thread that is loading the same path right now may have read the state that is being given
    // up, so its result is marked too and it will load again.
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
        // Walks over a copy, because `take` erases from the list itself. The size is looked at
        // anew for each entry, so dropping stops as soon as there is room.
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
        // Shared pointers keep the documents alive during the wait. The saves themselves can't be
        // used once the lock is given up, since the engine's thread may end and delete them.
        std::set<SharedPtr<DocumentProxy>> sources;
        for (const Save* save : saves)
            if (areMeant(*save))
                sources.insert(save->source);
        if (sources.empty())
            return;
        lock.unlock();
        // Waits one time for what was found above; saves that begin meanwhile are not covered.
        for (const auto& source : sources)
            waitForCommands(source->engine, source->document.get());
        // May let go of the last reference to a document, which must happen before the mutex is
        // taken again.
        sources.clear();
        lock.lock();
    }

    /// Of other documents, under whichever name of the file.
    void waitForSavesOver(const String& path) {
        std::unique_lock lock(mutex);
        // Copies of the names, because comparing files asks the file system and so has to be done
        // without the lock. The saves are then looked up again by the names that were left.
        std::set<std::string> targets;
        // The document's own saves don't count, as it may be used while they run.
        const auto isOfAnother = [&](const Save& save) { return save.source->path != path; };
        for (const Save* save : saves)
            if (isOfAnother(*save))
                targets.insert(save->target.string());
        if (targets.empty())
            return;
        lock.unlock();
        std::erase_if(targets, [&](const auto& target) { return !isSameFile(target, path); });
        lock.lock();
        waitForSaves(lock, [&](const Save& save) {
            return isOfAnother(save) && targets.contains(save.target.string());
        });
    }

    void waitForAllSaves() {
        std::unique_lock lock(mutex);
        waitForSaves(lock, [](const Save&) { return true; });
    }

    std::mutex mutex;  ///< no other is taken under it, and no engine or file is asked
    Entries entries;   ///< oldest first
    std::list<Opening> openings;
    // How many uses of a path are alive; a path with none has no element.
    std::unordered_map<std::string, int> users;
    std::set<const Save*> saves;  ///< that are under way
};

// Decides whether a new handle may share the open document. An entry that is closed, or whose file
// was replaced or is gone, is ended, so that the next getEntry loads afresh. Unsaved work saves an
// outdated entry from this only while someone holds it. The new use is counted last, or it would
// itself make the entry look held.
DocumentProxy::Use::Use(const String& path) : path(path) {
    Registry::instance().waitForSavesOver(path);
    const auto entry = findEntry(path);
    if (entry && (entry->isClosed() ||
                  (entry->isOutdated() && !(entry->isHeld() && entry->hasUnsavedWork()))))
        entry->end();
    hold();
}

// A copy only counts itself; it doesn't look at the file again.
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
    // The element must go at zero, because isHeld asks only whether it exists.
    if (--registry.users[path.string()] == 0)
        registry.users.erase(path.string());
}

DocumentProxy::Save::Save(SharedPtr<DocumentProxy> source, const String& target, Way way)
    : source(std::move(source)),
      target(target),
      way(way),
      isOverOwnFile(way == Way::rename || isSameFile(target, this->source->path)) {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    registry.saves.insert(this);
}

bool DocumentProxy::Save::end(bool isWritten) {
    // Ending a second time does nothing, as the first clears the source.
    if (!source)
        return false;
    const String& path = source->path;
    const bool isRenamed = isWritten && way == Way::rename && source->renameFile(target);
    const bool isThere = way == Way::rename ? isRenamed : isWritten;
    // A document that is open under the target's name no longer matches what lies there now, so
    // its entry is ended.
    if (isThere && target != path)
        removeEntryForFilePath(target);
    // A rename that failed counts as well: the engine has already written the document's own path,
    // and without a new stamp that file would look replaced.
    const bool isOwnFile =
        isWritten && !isRenamed && (way == Way::rename || isSameFile(target, path));
    const Stamp written = isOwnFile ? stampOf(path).value_or(Stamp()) : Stamp();

    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    // The new stamp and the removal of the save have to become visible together. Between them,
    // `file` would compare the file just written with the old stamp and take it for another one.
    if (isOwnFile) {
        if (written != Stamp())
            source->stamp = written;
        else
            source->stamp.size = Stamp::unknownSize;  // its card is gone again already
        // The file has been written, so the folder is there and the document has a file of its own
        // in it.
        source->beganWithoutFolder = false;
    }
    registry.saves.erase(this);
    lock.unlock();
    // Only after unlocking, as this may destroy the entry together with its engine document.
    source = nullptr;
    return isThere;
}

List<SharedPtr<DocumentProxy>> DocumentProxy::proxy() {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.entries;
}

/// A document may be used while it is being saved, but not while another is being saved over it.
SharedPtr<DocumentProxy> DocumentProxy::findEntry(const String& path) {
    // Gives null when the path isn't open; it loads nothing. Targets are compared by spelling
    // here, while waitForSavesOver also finds other names of the file.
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
        // Both are declared before the lock and so destroyed after it is released. Dropped entries
        // and a superseded `made` thus let go of their engine documents without the mutex.
        SharedPtr<DocumentProxy> made;
        Registry::Entries dropped;
        std::unique_lock lock(registry.mutex);
        if (auto entry = registry.find(path))
            return entry;
        // Announces the loading, so that closing, flushing or saving over the path can mark it
        // outdated. A list keeps the iterator valid while other threads add and remove theirs.
        const auto opening = registry.openings.insert(registry.openings.end(), {path});
        lock.unlock();
        made = open(path);
        lock.lock();
        const bool isOutdated = opening->isOutdated;
        registry.openings.erase(opening);
        // If another thread has registered the path first, the next round returns its entry, and
        // the document loaded here is dropped.
        if (isOutdated || registry.find(path))
            continue;
        dropped = registry.takeUnheld();
        // An entry without a document is kept too, so a file that can't be loaded isn't tried
        // again at every operation.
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
    // The engine delivers the metadata through a callback. If it hasn't come yet, waiting for the
    // commands gives it the chance; the result may still be null.
    waitForCommands(entry->engine, entry->document.get());
    return entry->acquireDeliveredMetadata();
}

bool DocumentProxy::documentIsNew(const String& path) {
    // Tells how the entry began; the end of a save doesn't reset it.
    return getEntry(path)->isNew;
}

bool DocumentProxy::hasFile(const String& path) {
    Registry::instance().waitForAllSaves();
    // An empty file, or one whose state can't be found out, counts as none. `move` relies on this
    // before it deletes the old file.
    return stampOf(path).value_or(Stamp()) != Stamp();
}

bool DocumentProxy::maySave(const String& path) {
    Registry& registry = Registry::instance();
    registry.waitForSavesOver(path);
    const auto entry = findEntry(path);
    // A path that isn't open has nothing that speaks against saving.
    const File file = entry ? entry->file() : File::Same;
    if (file != File::Replaced)
        return file != File::Away;  // what is written now would be hidden by what comes back
    // Asked before locking, because it takes the same mutex itself.
    const bool hasUnsavedWork = entry->hasUnsavedWork();
    const std::lock_guard lock(registry.mutex);
    // If a card was missing when the document began, a file that comes back with it is older work
    // that the document has never seen, so it isn't overwritten.
    return hasUnsavedWork && !entry->beganWithoutFolder;
}

void DocumentProxy::removeEntryForFilePath(const String& path) {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    // Needed even when no entry exists yet: another thread may be halfway through loading the
    // file.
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
    // Works on a snapshot, as `end` changes the list. Unlike a new handle, it ends a held entry
    // with unsaved work too once the file was replaced or is gone.
    for (const auto& entry : proxy())
        if (!entry->isHeld() || entry->isClosed() || entry->isOutdated())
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
    // Gives nothing when the entry has gone; otherwise the shared pointer keeps it alive to the
    // end of the callback.
    const auto entry = Receiver<DocumentProxy>::find(userParam);
    if (!entry)
        return;
    if (command != _kxDocumentAsyncCommand::metadata) {
        Log(Log::Setup) << *entry << "default callback";
        return;
    }
    Log(Log::Setup) << *entry << "get metadata callback";
    // The result is acquired, so that it outlasts the callback. Declared before the lock, this
    // object takes over the old metadata in the swap and releases it after the mutex is free.
    Object delivered(entry->engine, kxAcquireObject(entry->engine, result));
    const std::lock_guard lock(entry->metadataMutex);
    std::swap(entry->metadata, delivered);
}

DocumentProxy::DocumentProxy(const String& path)
    : engine(EngineFactory::instance()->handle()), path(path) {}

DocumentProxy::~DocumentProxy() {
    // The metadata is released before the document that it was delivered for.
    metadata.reset();
    document.reset();
    Log(Log::Setup) << *this << "destructor : released";
}

SharedPtr<DocumentProxy> DocumentProxy::open(const String& path) {
    const SharedPtr<DocumentProxy> entry(new DocumentProxy(path));
    // As loading does, which would else read another file than the one that is looked at here.
    Registry::instance().waitForAllSaves();
    // Taken before loading. If the file is replaced in between, the stamp is the older one and the
    // next check notices a difference; taken afterwards, it would hide the change.
    entry->stamp = stampOf(path).value_or(Stamp());
    // The entry is returned without a document, and operations on it fail.
    if (!entry->engine || !entry->loadOrCreate())
        return entry;
    // Has to come before the callback is set, which finds the entry through this receiver.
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
    // A file that loads but holds some other kind of object is treated as invalid, just like one
    // that doesn't load.
    const int32_t loadError = loaded ? int32_t{error::invalidObject} : kxGetError(engine);
    if (loaded && kxGetType(engine, loaded.get()) == type::document) {
        document = std::move(loaded);
        if (!directory.isEmpty())
            call<&DocumentInterface::setTempDirectory>(engine, document.get(), nullptr,
                                                       &tempDirectory);
        Log(Log::Setup) << *this << "constructor : existing file" << path << "successfuly loaded";
        return true;
    }
    // A new document begins only when there is no file. After another error the file exists or may
    // exist, and a new document could later be saved over it.
    if (loadError != error::noSuchFile) {
        Log(Log::Setup) << *this << "constructor : existing file" << path << "not loaded"
                        << " (" << strKelantorError(loadError) << ")";
        return false;
    }

    isNew = true;
    // Remembered for maySave, and cleared by the first save that writes the file.
    beganWithoutFolder = isFolderMissing(path);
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
    // Tells "there is no file", an empty stamp, from "nobody can say", no stamp at all. A file of
    // 0 bytes gives the empty stamp too.
    if (stat(path.c_str(), &status) != 0)
        return errno == ENOENT ? std::optional(Stamp()) : std::nullopt;
    if (status.st_size == 0)
        return Stamp();
    return Stamp{status.st_size, status.st_mtim.tv_sec, status.st_mtim.tv_nsec, status.st_dev};
}

// The device is left out on purpose: a card that is mounted again may get another number.
bool DocumentProxy::Stamp::operator==(const Stamp& other) const {
    return size == other.size && seconds == other.seconds && nanoseconds == other.nanoseconds;
}

bool DocumentProxy::Stamp::isRoundingOf(const Stamp& exact) const {
    // FAT keeps modification times in steps of two seconds, so a time read later may be coarser
    // than the one noted. A noted time of 1001 s and 500 ns matches 1000 s and 0 ns, if the size
    // is equal; 1002 s doesn't match.
    return size == exact.size && seconds == exact.seconds - exact.seconds % 2 && nanoseconds == 0;
}

DocumentProxy::File DocumentProxy::file() {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    const Stamp known = stamp;
    lock.unlock();
    // When the state can't be found out, the file counts as unchanged.
    const Stamp found = stampOf(path).value_or(known);
    lock.lock();
    // While the file was looked at, a save may have begun or ended; the comparison would then be
    // with a stamp that no longer holds.
    if (wasSavedSince(known))
        return File::Same;
    // A new document that has no file yet has an empty stamp on both sides, and so counts as the
    // same.
    bool isSame = found == known || found.isRoundingOf(known);
    if (!isSame) {
        lock.unlock();
        if (found == Stamp()) {
            // Away means that the file may come back with its card or share, so the document is
            // kept. In a folder that is still in use, the file is really gone.
            if (isFolderMissing(path) || isEmptyMountPoint(folderOf(path), known.device))
                return File::Away;
            // It may have come back since it was missed.
            return stampOf(path) == Stamp() ? File::Gone : file();
        }
        // A different size settles the matter without writing a copy. After a save whose file
        // vanished at once, the size is unknown and the contents have to be compared.
        const bool mayBeSame = known.size == Stamp::unknownSize || found.size == known.size;
        isSame = mayBeSame && isOnlyTouched();
        lock.lock();
        if (wasSavedSince(known))
            return File::Same;
    }
    // Takes over the new time, so that the next check needs no copy. For a replaced file the old
    // stamp stays, and later checks find it replaced again.
    if (isSame)
        stamp = found;
    return isSame ? File::Same : File::Replaced;
}

/// Or is being saved. With the registry's mutex held.
bool DocumentProxy::wasSavedSince(const Stamp& known) const {
    return stamp != known || std::ranges::any_of(Registry::instance().saves, [&](const Save* save) {
               // Another document's save to this path doesn't count: that file is not this
               // document's own.
               return save->source.get() == this && save->isOverOwnFile;
           });
}

/// Whether the file holds what the document would save. Of a changed one nobody knows what it
/// saved.
bool DocumentProxy::isOnlyTouched() const {
    if (isModified())
        return false;
    std::error_code unknown;
    const String directory = tempDirectoryOf(engine, acquireFileSystem().get());
    std::string scratch =
        directory.isEmpty() ? fs::temp_directory_path(unknown).string() : directory.string();
    // mkdtemp puts the name it has chosen into this string, so `scratch` afterwards is the folder
    // that was made.
    scratch += "/quenta-XXXXXX";
    if (!mkdtemp(scratch.data()))
        return false;
    const String copy(scratch + "/copy");
    // Saves the unchanged document to a scratch file and compares byte by byte. If the copy can't
    // be saved, the file counts as another one.
    const bool isSame = saveCopy(copy) && bytesOf(copy) == bytesOf(path);
    fs::remove_all(scratch, unknown);
    return isSame;
}

/// Nobody hears of it.
bool DocumentProxy::saveCopy(const String& target) const {
    using Outcome = SharedPtr<std::atomic<bool>>;
    // Captures nothing, so that it can serve as a plain function pointer; the flag travels through
    // the user parameter instead.
    const auto note = [](Reference, _kxDocumentAsyncCommand, bool success, Reference, void* user) {
        const std::unique_ptr<Outcome> outcome(static_cast<Outcome*>(user));
        **outcome = success;
    };
    const auto isSaved = std::make_shared<std::atomic<bool>>(false);
    // As with a command, an accepted one is deleted by the callback and a refused one here. The
    // flag itself is shared and survives both.
    std::unique_ptr<Outcome> outcome(new Outcome(isSaved));
    const _kxString name = argument(target);
    if (call<&DocumentInterface::saveAs>(engine, document.get(), nullptr, &name, note,
                                         outcome.get()))
        outcome.release();
    waitForCommands(engine, document.get());
    return *isSaved;
}

/// After a save. A name on another mount can't be had by renaming, and is surely another file's.
bool DocumentProxy::renameFile(const String& target) const {
    if (std::rename(path.c_str(), target.c_str()) == 0)
        return true;
    // EXDEV means that the two names are on different mounts. The document is then saved again
    // under the new name, and the old file is deleted only after that has succeeded.
    return errno == EXDEV && saveCopy(target) && unlink(path.c_str()) == 0;
}

bool DocumentProxy::isHeld() const {
    Registry& registry = Registry::instance();
    const std::lock_guard lock(registry.mutex);
    return registry.isHeld(path);
}

/// Or holds nothing.
bool DocumentProxy::isClosed() const {
    // The engine answers with a negative page count for a closed document; 0 is an open one
    // without pages.
    return !document || call<&DocumentInterface::pageCount>(engine, document.get()) < 0;
}

/// The default size and dates of a new document are nobody's work.
bool DocumentProxy::hasUnsavedWork() const {
    Registry& registry = Registry::instance();
    std::unique_lock lock(registry.mutex);
    // With a file, each modification counts as work. Without one there must also be a page: a new
    // document with just its defaults has 0 pages and no unsaved work, and with one page it has
    // some.
    const bool hasFile = stamp != Stamp();
    lock.unlock();
    return isModified() &&
           (hasFile || call<&DocumentInterface::pageCount>(engine, document.get()) > 0);
}

bool DocumentProxy::isModified() const {
    return call<&DocumentInterface::isModified>(engine, document.get()) == 1;
}

bool DocumentProxy::isOutdated() {
    const File now = file();
    // A file that is merely away doesn't make the document outdated, so its pages stay open until
    // the card is back.
    return now == File::Replaced || now == File::Gone;
}

/// Unless it has ended already.
void DocumentProxy::end() {
    Registry& registry = Registry::instance();
    // Declared before the lock, so that a last reference is dropped after the mutex is released.
    SharedPtr<DocumentProxy> current;
    std::unique_lock lock(registry.mutex);
    current = registry.find(path);
    // The path may by now belong to a newer entry, which must not be taken out in this one's
    // place.
    if (current.get() != this)
        return;
    registry.take(current);
    const bool isInUse = registry.isHeld(path);
    lock.unlock();
    // Users of the path may still have references to the engine document, so it is closed
    // expressly and their operations fail. With no user left, letting go of it is enough.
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
    // For files that can't be compared because they don't exist yet: resolves the part of the path
    // that exists and tidies the rest. "notes/a" and "notes/./a" so come out as the same place.
    const auto placeOf = [](const String& path) {
        std::error_code unknown;
        return fs::weakly_canonical(fs::absolute(path.string(), unknown), unknown);
    };
    std::error_code areMissing;
    return a == b || fs::equivalent(a.string(), b.string(), areMissing) ||
           (areMissing && placeOf(a) == placeOf(b));
}

Object acquireFileSystem() {
    const EngineFactory& factory = *EngineFactory::instance();
    // Without an engine the result is empty.
    if (!factory.handle())
        return {};
    return {factory.handle(), TRVFileSystemService::service().acquireFileSystem(factory)};
}

String tempDirectoryOf(Reference engine, Reference fileSystem) {
    // Callers have to expect an empty text, and then use the system's folder or set none.
    return readText([&](_kxString* text) {
        return call<&FileSystemInterface::tempDirectory>(engine, fileSystem, text);
    });
}

std::ostream& operator<<(std::ostream& stream, const DocumentProxy&) {
    return stream << logPrefix;
}

}  // namespace nivu
