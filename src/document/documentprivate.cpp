/*
 * Carries out the operations of one document path on the engine document that the registry keeps
 * for it. Each operation fetches that engine document anew, so it follows the path when another
 * thread closes or reloads the file. Saves and closes go through `run`, which hands the engine a
 * Command; the completion callback takes it back, finishes the registry's record of the save,
 * stores the outcome and tells the listeners. Page count and new state are remembered in atomics,
 * because listeners may read them on the engine's thread.
 */
#include "document/documentprivate.h"

#include <sys/stat.h>

#include <optional>

#include "core/log.h"
#include "core/portable.h"
#include "document/document.h"
#include "document/json.h"

namespace nivu {

using namespace engineapi;

namespace {

constexpr const char* logPrefix = "DocumentPrivate :";

/// Whether two names that don't look like one file may still be one: where case doesn't count, some
/// systems give each spelling a number of its own. Then only renaming is sure not to lose the file.
/// A link is not what it leads to.
bool mayBeOneFile(const String& path, const String& other) {
    // Errs on the side of true: two existing files on one device are enough, provided that the
    // first is a regular file and not a link. A wrong yes costs little, since moving by rename
    // also works for two separate files.
    struct stat file, otherFile;
    return lstat(path.c_str(), &file) == 0 && S_ISREG(file.st_mode) &&
           stat(other.c_str(), &otherFile) == 0 && file.st_dev == otherFile.st_dev;
}

/// Also when it is a link that leads nowhere.
bool isThere(const String& path) {
    struct stat file;
    return lstat(path.c_str(), &file) == 0;
}

}  // namespace

/// The user parameter of one command. It belongs to the completion, which may outlive the document.
struct DocumentPrivate::Command {
    // Weak, so that a command under way does not keep the document alive; the save is finished
    // even when nobody is left to be told.
    WeakPtr<DocumentPrivate> document;
    // Shared with `run`, which reads it after the callback has deleted the command.
    SharedPtr<std::atomic<bool>> succeeded;
    std::optional<DocumentProxy::Save> save = {};
};

// The member `use` is built before the body runs. It takes an outdated or closed entry out of the
// registry, so the first getEntry below loads the file as it is now.
DocumentPrivate::DocumentPrivate(const String& path)
    : SizeAndDates({"documentWidth", "documentHeight", "documentCreationDate",
                    "documentModificationDate", "documentReadDate"},
                   Getters::Remember),
      path(path),
      use(path) {
    // Holding the entry keeps its address from being used again, so the comparison at the end of
    // the loop can't mistake a later entry for this one. When they differ, what was read may come
    // from two documents, and is read again.
    SharedPtr<DocumentProxy> entry;
    do {
        entry = DocumentProxy::getEntry(path);
        if (DocumentProxy::documentIsNew(path))
            writeDefaults();
        updateInfos();
    } while (entry != DocumentProxy::getEntry(path));  // another thread closed it meanwhile
}

/// Only the first handle on a new document does it.
void DocumentPrivate::writeDefaults() {
    const Object metadata(engine, acquireEngineMetadata());
    static std::mutex firstHandleMutex;
    // Makes the check and the writing one step. Two threads that open the same new path would
    // otherwise both find no creation date and both write the defaults.
    const std::lock_guard lock(firstHandleMutex);
    const String key = keys[CreationDate];
    const _kxString name = argument(key);
    // The creation date serves as the mark that the defaults are there, whatever has become of the
    // other values.
    if (Object(engine, call<&JsonInterface::member>(engine, metadata.get(), nullptr, &name)))
        return;
    const double now = jf_time_get_wall_time();
    Json::appendNumber(engine, metadata.get(), keys[Width], Document::DefaultWidth);
    Json::appendNumber(engine, metadata.get(), keys[Height], Document::DefaultHeight);
    Json::appendNumber(engine, metadata.get(), keys[CreationDate], now);
    Json::appendNumber(engine, metadata.get(), keys[ModificationDate], now);
    Json::appendNumber(engine, metadata.get(), keys[ReadDate], 0);
}

Reference DocumentPrivate::acquireEngineDocument() const {
    return DocumentProxy::acquireEngineDocument(path);
}

Reference DocumentPrivate::acquireEngineMetadata() const {
    return DocumentProxy::acquireEngineMetadata(path);
}

void DocumentPrivate::addListener(DocumentListener* listener) {
    listeners.add(listener);
}

void DocumentPrivate::removeListener(DocumentListener* listener) {
    if (!listeners.remove(listener))
        Log(Log::Setup)
            << *this
            << "Could not unregister the specified listener object as it is not registered.";
}

// Size and dates

void DocumentPrivate::updateInfos() const {
    infos.isNew = DocumentProxy::documentIsNew(path);
    countPages();
    // Without metadata the remembered size and dates stay as they are.
    if (!hasMetadata())
        return;
    read(Width, Document::DefaultWidth);
    read(Height, Document::DefaultHeight);
    for (const Number date : {CreationDate, ModificationDate, ReadDate})
        read(date);
}

bool DocumentPrivate::hasMetadata() const {
    return static_cast<bool>(Object(engine, acquireEngineMetadata()));
}

// Pages

int DocumentPrivate::countPages() const {
    return countPages(engineDocument().get());
}

// A closed document answers with a negative number, which is remembered and returned as 0.
int DocumentPrivate::countPages(Reference document) const {
    return infos.pageCount = std::max(0, call<&DocumentInterface::pageCount>(engine, document));
}

bool DocumentPrivate::addPageAt(int index) {
    return insertPage(index, [&](Reference document) {
        return call<&DocumentInterface::appendPage>(engine, document);
    });
}

bool DocumentPrivate::addPageWithInkAt(Reference ink, int index) {
    return insertPage(index, [&](Reference document) {
        return call<&DocumentInterface::appendPageWithInk>(engine, document, ink);
    });
}

// The engine appends pages at the end, so inserting is appending and then moving. With 3 pages and
// index 1, the new page becomes number 3 and is moved to 1. An index equal to the count is allowed
// and leaves the page last.
bool DocumentPrivate::insertPage(int index, const std::function<Reference(Reference)>& append) {
    const Object document = engineDocument();
    const int count = countPages(document.get());
    if (index < 0 || index > count) {
        sendMessageStatusPageNumberChanged(false);
        return false;
    }
    const Object page(engine, append(document.get()));
    return page && moveLastPageTo(document.get(), index);
}

bool DocumentPrivate::moveLastPageTo(Reference document, int index) {
    // Counting here also refreshes the remembered count, which the message below passes to the
    // listeners.
    const bool moved =
        call<&DocumentInterface::movePage>(engine, document, countPages(document) - 1, index);
    sendMessageStatusPageNumberChanged(moved);
    return moved;
}

bool DocumentPrivate::removePageAt(int index) {
    const Object document = engineDocument();
    const bool removed = call<&DocumentInterface::removePage>(engine, document.get(), index);
    // Must come before the message, which gives the listeners the remembered count. They are told
    // of a failed removal too.
    countPages(document.get());
    sendMessageStatusPageNumberChanged(removed);
    return removed;
}

// Saving

bool DocumentPrivate::isModified() const {
    return call<&DocumentInterface::isModified>(engine, engineDocument().get()) == 1;
}

bool DocumentPrivate::save(bool asynchronous) {
    // `run` calls this after it has registered the save, so the date is set on the document that
    // is about to be written.
    const auto start = [&](Reference document, void* user) {
        setModificationDate(jf_time_get_wall_time());
        return call<&DocumentInterface::save>(engine, document, documentCompletionCallback, user);
    };
    // A refused save stops before `run`, so it neither changes the modification date nor reaches
    // the listeners.
    const bool result = DocumentProxy::maySave(path) && run(start, asynchronous, path);
    Log(Log::Setup) << *this << "save trigger " << path << " : " << result;
    return result;
}

// An unchanged document keeps its date: the new one would count as unsaved work, and outrank a
// newer file.
bool DocumentPrivate::saveAs(const String& newPath, bool asynchronous) {
    if (isModified())
        setModificationDate(jf_time_get_wall_time());
    return saveAs(newPath, asynchronous, Way::write);
}

bool DocumentPrivate::saveAs(const String& newPath, bool asynchronous, Way way) {
    const auto start = [&](Reference document, void* user) {
        // When renaming, the engine writes to the document's own path, and the end of the save
        // then gives that file its new name. Moving "/card/Note" to "/card/note" thus writes
        // "Note" and renames it, which holds good even if both names are one file.
        const _kxString name = argument(way == Way::rename ? path : newPath);
        return call<&DocumentInterface::saveAs>(engine, document, nullptr, &name,
                                                documentCompletionCallback, user);
    };
    const bool result = run(start, asynchronous, newPath, way);
    Log(Log::Setup) << *this << "save as trigger " << newPath << " : " << result;
    return result;
}

bool DocumentPrivate::saveToTemp(bool asynchronous) {
    const auto start = [&](Reference document, void* user) {
        return call<&DocumentInterface::saveToTemp>(engine, document, documentCompletionCallback,
                                                    user);
    };
    // Without a target no save is registered, so the known state of the document's file stays
    // untouched.
    return run(start, asynchronous);
}

bool DocumentPrivate::move(const String& newPath) {
    waitForCommands(engine, engineDocument().get());  // a first save may be under way
    // Remembered to notice a file that turns up at the old path during the save. The move is then
    // done once more, this time with a file to leave behind.
    const bool hadFile = isThere(path);
    // Asked before the date: of a changed document nobody knows whether its file was only touched.
    const bool hasOwnFile = DocumentProxy::getEntry(path)->file() == DocumentProxy::File::Same;
    const bool stays = isSameFile(path, newPath);
    // Writing the new file and deleting the old would lose everything if both names were one file
    // that isSameFile didn't recognise. Renaming avoids the deletion, but is chosen only while the
    // file still is the document's own.
    const Way way = hasOwnFile && !stays && mayBeOneFile(path, newPath) ? Way::rename : Way::write;
    setModificationDate(jf_time_get_wall_time());
    bool moved = saveAs(newPath, false, way);
    waitForCommands(engine, engineDocument().get());
    // The new file may have both names, or another thread has saved the document meanwhile.
    if (moved && !stays && !hadFile && isThere(path))
        return move(newPath);
    // After a rename nothing is left at the old path, so closing is enough. Otherwise the old file
    // goes only when the new one is found to have content. Where both paths lead to one file,
    // neither branch runs and the document stays open.
    if (moved && way == Way::rename)
        closeEngineDocument();
    else if (moved && !stays)
        moved = hasOwnFile && DocumentProxy::hasFile(newPath) && leaveFile();
    sendMessageStatusPathChanged(moved);
    return moved;
}

/// Another file that has taken the place of the document's own stays.
bool DocumentPrivate::leaveFile() {
    // The file is deleted before the document is closed, so a failed deletion leaves the document
    // usable.
    if (DocumentProxy::getEntry(path)->file() == DocumentProxy::File::Replaced || !deleteFile())
        return false;
    closeEngineDocument();
    return true;
}

void DocumentPrivate::closeDocument() {
    // Taken before the entry is removed, because afterwards the path would lead to a freshly
    // loaded document. The wait then covers the closing of the old one.
    const Object document = engineDocument();
    DocumentProxy::removeEntryForFilePath(path);
    waitForCommands(engine, document.get());
}

bool DocumentPrivate::remove() {
    // The document is closed first, and so stays closed even when the file can't be deleted.
    closeEngineDocument();
    return deleteFile();
}

/// Whether the command was accepted or, after a wait, whether it succeeded. The target is that of a
/// save, but for those to the temporary copy.
bool DocumentPrivate::run(const Start& start, bool asynchronous, const String& target, Way way) {
    // The entry is fetched once, so that the command and the save record belong to the same
    // document even if the path is closed meanwhile.
    const auto entry = DocumentProxy::getEntry(path);
    const Object document(engine, entry->acquireDocument());
    const auto succeeded = std::make_shared<std::atomic<bool>>(false);
    std::unique_ptr<Command> command(new Command{weak_from_this(), succeeded});
    // Built in place, since the registry keeps the address of the save while it is under way.
    if (!target.isEmpty())
        command->save.emplace(entry, target, way);
    // An accepted command belongs to the callback, which may have deleted it before `start`
    // returns, so nothing may read it afterwards. A refused one is deleted here.
    const bool isAccepted = start(document.get(), command.get());
    if (isAccepted)
        command.release();
    if (asynchronous)
        return isAccepted;
    waitForCommands(engine, document.get());
    return *succeeded;
}

// The closed entry stays in the registry, so that handles of the path go on failing. A new handle,
// closeDocument or flushProxy takes it out.
void DocumentPrivate::closeEngineDocument() {
    const auto start = [&](Reference document, void* user) {
        return call<&DocumentInterface::close>(engine, document, documentCompletionCallback, user);
    };
    run(start, false);
}

bool DocumentPrivate::deleteFile() {
    const ListenerListBase::Waiting waiting;
    const _kxString name = argument(path);
    return call<&FileSystemInterface::deleteFile>(engine, acquireFileSystem().get(), &name,
                                                  nullptr);
}

void DocumentPrivate::documentCompletionCallback(Reference, _kxDocumentAsyncCommand kind,
                                                 bool success, _kxDocumentAsyncCommandResult,
                                                 void* user) {
    Log(Log::Setup) << logPrefix << "> documentCompletionCallback()";
    const std::unique_ptr<Command> command(static_cast<Command*>(user));
    if (command) {
        // Ends the save before anyone hears of it, so a listener that uses the document at once
        // doesn't find it still under way. For a rename the success is that of the renaming, not
        // merely of the writing.
        if (command->save)
            success = command->save->end(success);
        *command->succeeded = success;
        // The lock keeps the document alive while its listeners run, even if one of them drops the
        // last handle.
        if (const auto document = command->document.lock())
            document->report(kind, success);
    }
    Log(Log::Setup) << logPrefix << "< documentCompletionCallback()";
}

void DocumentPrivate::report(_kxDocumentAsyncCommand kind, bool success) {
    switch (kind) {
        case _kxDocumentAsyncCommand::save:
            Log(Log::Setup) << *this << "save callback";
            return sendMessageStatusSave(success);
        case _kxDocumentAsyncCommand::saveAs:
            Log(Log::Setup) << *this << "save as callback";
            return sendMessageStatusSaveAs(success);
        case _kxDocumentAsyncCommand::saveToTemp:
            Log(Log::Setup) << *this << "save to temp callback";
            return sendMessageStatusSaveToTemp(success);
        // Closing ends up here: listeners hear of a move from `move` itself, with the outcome of
        // all its steps.
        default:
            Log(Log::Setup) << *this << "default callback";
    }
}

// Listeners

void DocumentPrivate::sendMessageStatusPageNumberChanged(bool success) {
    listeners.tell([&](DocumentListener& listener) {
        listener.documentPageNumberChanged(numberOfPages(), success);
    });
}

void DocumentPrivate::sendMessageStatusSave(bool success) {
    Log(Log::Setup) << *this << "sendMessageStatusSave() :" << success;
    listeners.tell([&](DocumentListener& listener) { listener.documentSavedWithSuccess(success); });
}

void DocumentPrivate::sendMessageStatusSaveAs(bool success) {
    Log(Log::Setup) << *this << "sendMessageStatusSaveAs() :" << success;
    listeners.tell(
        [&](DocumentListener& listener) { listener.documentSavedAsWithSuccess(path, success); });
}

void DocumentPrivate::sendMessageStatusSaveToTemp(bool success) {
    listeners.tell(
        [&](DocumentListener& listener) { listener.documentSavedToTempWithSuccess(success); });
}

void DocumentPrivate::sendMessageStatusPathChanged(bool success) {
    listeners.tell(
        [&](DocumentListener& listener) { listener.documentPathChanged(path, success); });
}

std::ostream& operator<<(std::ostream& stream, const DocumentPrivate&) {
    return stream << logPrefix;
}

}  // namespace nivu
