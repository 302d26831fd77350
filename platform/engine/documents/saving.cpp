/*
 * Turns saving and closing into commands for the worker. The document's image is taken when a
 * command is posted, so encoding and writing need no lock. The lock is taken again only for short
 * updates of the document's state.
 */
#include "documents/saving.h"

#include <unistd.h>

#include "documents/documentfile.h"

namespace kelantor {

namespace {

using Command = _kxDocumentAsyncCommand;

/// The work fails by throwing.
template <class Work>
void post(DocumentState& document, Command command, Completion done, Work work) {
    // The closure owns the completion, and so keeps its object alive until the callback has run. A
    // throw from the work is reported as no success.
    document.lastCommand = Engine::current().commands().post(
        [command, done = std::move(done), work = std::move(work)] {
            done.report(command, call(&Engine::current(), false, [&] {
                            work();
                            return true;
                        }));
        });
}

/// The first of its commands writes; the others end as that one did.
void writeOnce(DocumentState& document, TempSave& save) {
    if (!save.succeeded.has_value()) {
        auto lock = document.lockToRead();
        // From here on a new request starts a `TempSave` of its own, so `image` and `path` can be
        // read without the lock.
        document.queuedTempSave.reset();
        lock.unlock();
        // Set before the write: if that throws, the commands sharing this save find false and fail
        // too, instead of trying again.
        save.succeeded = false;
        replaceFile(save.path, encodeDocument(save.image), NewFile::ownerOnly);
        save.succeeded = true;
    }
    if (!*save.succeeded)
        throw Failure{error::ioFailure};
}

}  // namespace

Completion::Completion(Object* object, kxCompletionCallback* callback, void* user)
    : object(object), callback(callback), user(user) {
    if (!callback)
        throw Failure{error::invalidCallback};
}

void postSave(const DocumentPointer& document, Command command, std::string path, Completion done) {
    if (path.empty())
        throw Failure{error::invalidArgument};
    // Before the image: taking an open change set out of that moves the revision on, and so the
    // document stays modified.
    const uint64_t revision = document->revision();
    post(*document, command, std::move(done),
         [document, revision, path = std::move(path), image = document->image()] {
             replaceFile(path, encodeDocument(image), NewFile::usual);
             const auto lock = document->lockToRead();
             // A copy written to another path leaves the document as modified as it was.
             if (path == document->path)
                 document->savedRevision = revision;
         });
}

void postSaveToTemp(const DocumentPointer& document, Completion done) {
    if (document->tempDirectory.empty())
        return post(*document, Command::saveToTemp, std::move(done),
                    [] { throw Failure{error::noSuchFile}; });
    auto save = document->queuedTempSave.lock();
    if (!save)
        document->queuedTempSave = save = std::make_shared<TempSave>();
    // Replaces the image of a save still waiting. Three requests before the worker gets there make
    // three commands and three callbacks, but one write, of the third image.
    save->image = document->image();
    save->path = tempCopyPath(document->tempDirectory, document->path);
    post(*document, Command::saveToTemp, std::move(done),
         [document, save] { writeOnce(*document, *save); });
}

void postClose(const DocumentPointer& document, Completion done) {
    // Directory and path are copied, so the command does not depend on the document. `isClosed` is
    // set at once, not when the command runs.
    post(*document, Command::close, std::move(done),
         [directory = document->tempDirectory, path = document->path] {
             if (!directory.empty())
                 unlink(tempCopyPath(directory, path).c_str());
         });
    document->isClosed = true;
}

}  // namespace kelantor
