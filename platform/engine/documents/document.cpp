#include "documents/document.h"

#include "documents/arguments.h"
#include "documents/documentfile.h"
#include "documents/ink.h"
#include "documents/page.h"
#include "documents/saving.h"
#include "module.h"

namespace kelantor {

namespace {

using Command = _kxDocumentAsyncCommand;

class Document : public Object {
public:
    explicit Document(DocumentPointer state) : Object(type::document), state(std::move(state)) {}
    explicit Document(const _kxDocumentInitializer& initializer)
        : Document(
              std::make_shared<DocumentState>(pathOf(initializer.charset, &initializer.path))) {
        if (!isMissingOrEmpty(state->path))
            throw Failure{error::invalidOperation};  // its first save would destroy the file
        setTempDirectory(initializer.charset, &initializer.tempDirectory);
    }

    void setTempDirectory(Reference charset, const _kxString* path) {
        const auto lock = state->lockToChange();
        state->tempDirectory = pathOf(charset, path);
    }

    int32_t isModified() const {
        const auto lock = state->lockToChange();
        return state->revision() != state->savedRevision;
    }

    void save(kxCompletionCallback* done, void* user) {
        const auto lock = state->lockToChange();
        postSave(state, Command::save, state->path, {this, done, user});
    }

    void saveAs(Reference charset, const _kxString* path, kxCompletionCallback* done, void* user) {
        const auto lock = state->lockToChange();
        postSave(state, Command::saveAs, pathOf(charset, path), {this, done, user});
    }

    void saveToTemp(kxCompletionCallback* done, void* user) {
        const auto lock = state->lockToChange();
        postSaveToTemp(state, {this, done, user});
    }

    void close(kxCompletionCallback* done, void* user) {
        const auto lock = state->lockToChange();
        postClose(state, {this, done, user});
    }

    /// The metadata is all that it ever hears of.
    void setCallback(kxCompletionCallback* callback, void* user) {
        Completion(this, callback, user)
            .report(Command::metadata, true, metadataOf({state, nullptr}).get());
    }

    void wait() const {
        auto lock = state->lockToRead();
        const CommandQueue::Ticket last = state->lastCommand;
        lock.unlock();
        Engine::current().commands().waitFor(last);
    }

    // Pages. A closed document has none to count or to give.

    int32_t pageCount() const {
        const auto lock = state->lockToChange();
        return static_cast<int32_t>(state->pages.size());
    }

    Ref<Object> page(int32_t index) {
        const auto lock = state->lockToChange();
        return objectFor(*pageAt(index));
    }

    Ref<Object> appendPage() { return append(std::make_shared<PageState>()); }

    Ref<Object> appendPageWithInk(Reference ink) {
        const PageView& source = objectOf<Ink>(ink).view;
        auto lock = source.lockToRead();
        const auto image = source.history().settledImage();
        lock.unlock();
        const auto added = std::make_shared<PageState>();
        added->content.copyInk(*image);
        return append(added);
    }

    void removePage(int32_t index) {
        std::shared_ptr<PageState> removed;  // its listeners go without the lock
        const auto lock = state->lockToChange();
        removed = *pageAt(index);
        removed->isRemoved = true;
        state->changes += removed->content.revision() + 1;
        state->pages.erase(pageAt(index));
        pageObjects.erase(removed.get());
    }

    void movePage(int32_t from, int32_t to) {
        const auto lock = state->lockToChange();
        const auto source = pageAt(from), target = pageAt(to);
        if (from < to)
            std::rotate(source, source + 1, target + 1);
        else
            std::rotate(target, source, source + 1);
        state->changes += from != to;
    }

    void putObject(Reference charset, const _kxString* key, const _kxString* text, const void*,
                   const void*) {
        auto stored = std::make_shared<const std::string>(storedText(charset, text));
        const auto lock = state->lockToChange();
        state->objects[storedText(charset, key)] = std::move(stored);
        ++state->changes;
    }

private:
    std::vector<std::shared_ptr<PageState>>::iterator pageAt(int32_t index) const {
        return state->pages.begin() + checkedIndex(index, state->pages.size());
    }

    Ref<Object> append(const std::shared_ptr<PageState>& added) {
        const auto lock = state->lockToChange();
        state->pages.push_back(added);
        ++state->changes;
        return objectFor(added);
    }

    Ref<Page> objectFor(const std::shared_ptr<PageState>& page) {
        Ref<Page>& object = pageObjects[page.get()];
        if (!object)
            object = make<Page>(PageView{state, page});
        return object;
    }

    const DocumentPointer state;
    std::map<const PageState*, Ref<Page>> pageObjects;  ///< guarded by the document's mutex
};

constexpr TypeEntry types[] = {
    {.number = type::document, .createFrom = createFrom<Document, _kxDocumentInitializer>},
};

constexpr engineapi::DocumentInterface documentInterface = {
    .setTempDirectory = operation<&Document::setTempDirectory>,
    .isModified = operation<&Document::isModified, -1>,
    .save = operation<&Document::save>,
    .saveAs = operation<&Document::saveAs>,
    .saveToTemp = operation<&Document::saveToTemp>,
    .close = operation<&Document::close>,
    .setCallback = operation<&Document::setCallback>,
    .pageCount = operation<&Document::pageCount, -1>,
    .page = operation<&Document::page>,
    .appendPage = operation<&Document::appendPage>,
    .appendPageWithInk = operation<&Document::appendPageWithInk>,
    .removePage = operation<&Document::removePage>,
    .movePage = operation<&Document::movePage>,
    .putObject = operation<&Document::putObject>,
    .wait = operation<&Document::wait>,
};

constexpr InterfaceEntry interfaces[] = {interfaceOf<Document>(documentInterface)};

}  // namespace

Ref<Object> loadDocument(InputFile& file, std::string path) {
    auto state = std::make_shared<DocumentState>(std::move(path));
    decodeDocument(file, *state);
    state->savedRevision = state->revision();
    return make<Document>(std::move(state));
}

extern const Module documentModule;
const Module documentModule = {types, interfaces};

}  // namespace kelantor
