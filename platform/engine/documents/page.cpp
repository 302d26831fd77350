/*
 * Offers a page and its undo history to callers through interface tables. Saves are queued for the
 * worker under the document's lock, while ink, metadata, layout and content are made on the spot
 * and handed to the callback. Undo, redo and change sets work on the history behind the view: they
 * collect effects under the lock, release it, and only then tell the listeners.
 */
#include "documents/page.h"

#include "documents/ink.h"
#include "documents/layout.h"
#include "documents/saving.h"
#include "module.h"

namespace kelantor {

namespace {

using Command = _kxDocumentAsyncCommand;

class HistoryManager : public Object {
public:
    explicit HistoryManager(const PageView& view)
        : Object(type::historyManager), ink(make<Ink>(view)) {}

    int32_t canUndo() const {
        const auto lock = ink->view.lockToChange();
        return history().canUndo();
    }

    int32_t canRedo() const {
        const auto lock = ink->view.lockToChange();
        return history().canRedo();
    }

    void undo() { travel(&History::undo); }
    void redo() { travel(&History::redo); }

    // Change sets nest, and listeners hear of the outermost one alone. They are told after the
    // unlock, so none of them runs while this lock is held.
    void startChangeSet() {
        auto lock = ink->view.lockToChange();
        const bool isOutermost = history().startChangeSet();
        lock.unlock();
        if (isOutermost)
            ink->tell(&InkListeners::Table::onStartChangeSet);
    }

    /// Also when the page was removed meanwhile.
    void endChangeSet() {
        Effects effects;
        auto lock = ink->view.lockToRead();
        const bool isOutermost = history().endChangeSet(effects);
        lock.unlock();
        // Goes before `onEndChangeSet`, so listeners get the effects while the set is still open
        // to them.
        ink->announce(std::move(effects));
        if (isOutermost)
            ink->tell(&InkListeners::Table::onEndChangeSet, true);
    }

private:
    History& history() const { return ink->view.history(); }

    // Runs `undo` or `redo`, given as a member pointer. The effects are a local value, so they
    // outlast the lock.
    void travel(Effects (History::*step)()) {
        auto lock = ink->view.lockToChange();
        Effects effects = (history().*step)();
        lock.unlock();
        ink->announce(std::move(effects));
    }

    const Ref<Ink> ink;
};

}  // namespace

// The path is read and the command queued under one lock. A null callback throws while the
// completion is built, before anything is queued.
void Page::save(kxCompletionCallback* done, void* user) {
    const auto lock = view.lockToChange();
    postSave(view.document, Command::save, view.document->path, {this, done, user});
}

void Page::saveToTemp(kxCompletionCallback* done, void* user) {
    const auto lock = view.lockToChange();
    postSaveToTemp(view.document, {this, done, user});
}

// The new object is held only until this statement ends, so a callback that keeps it needs a
// reference of its own.
void Page::requestInk(kxCompletionCallback* done, void* user) {
    Completion(this, done, user).report(Command::ink, true, make<Ink>(view).get());
}

void Page::requestMetadata(kxCompletionCallback* done, void* user) {
    Completion(this, done, user).report(Command::metadata, true, metadataOf(view).get());
}

void Page::requestLayout(kxCompletionCallback* done, void* user) {
    Completion(this, done, user).report(Command::layout, true, layoutOf(view).get());
}

void Page::requestContent(kxCompletionCallback* done, void* user) {
    Completion(this, done, user)
        .report(Command::content, true, make<Object>(type::pageContent).get());
}

void Page::erase(Reference selection) {
    make<Ink>(view)->erase(selection);
}

// Each call makes a new manager, but the history is reached through the view, so all managers of a
// page undo the same steps.
Ref<Object> Page::historyManager() const {
    return make<HistoryManager>(view);
}

namespace {

constexpr engineapi::PageInterface pageInterface = {
    .save = operation<&Page::save>,
    .saveToTemp = operation<&Page::saveToTemp>,
    .requestInk = operation<&Page::requestInk>,
    .requestMetadata = operation<&Page::requestMetadata>,
    .requestLayout = operation<&Page::requestLayout>,
    .requestContent = operation<&Page::requestContent>,
    .erase = operation<&Page::erase>,
    .load = operation<&Page::load>,
};

constexpr engineapi::PageAccessInterface accessInterface = {
    .historyManager = operation<&Page::historyManager>,
    .lock = operation<&Page::lock>,
    .unlock = operation<&Page::unlock>,
};

constexpr engineapi::HistoryInterface historyInterface = {
    .canUndo = operation<&HistoryManager::canUndo, -1>,
    .undo = operation<&HistoryManager::undo>,
    .canRedo = operation<&HistoryManager::canRedo, -1>,
    .redo = operation<&HistoryManager::redo>,
    .startChangeSet = operation<&HistoryManager::startChangeSet>,
    .endChangeSet = operation<&HistoryManager::endChangeSet>,
};

constexpr InterfaceEntry interfaces[] = {interfaceOf<Page>(pageInterface),
                                         interfaceOf<Page>(accessInterface),
                                         interfaceOf<HistoryManager>(historyInterface)};

}  // namespace

// A namespace constant has internal linkage by default; declaring it `extern` first lets other
// sources link to it.
extern const Module pageModule;
const Module pageModule = {{}, interfaces};

}  // namespace kelantor
