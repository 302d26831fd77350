#pragma once

#include "documents/commands.h"
#include "documents/history.h"
#include "documents/inklisteners.h"
#include "documents/pagelock.h"

/// What an open document is. The objects that callers get (document, page, ink, layout, selection)
/// are views of it, made when they are asked for; it lives as long as any of them.
namespace kelantor {

struct PageState {
    // Guarded by the document's mutex.
    JsonValue metadata = JsonValue::ofKind(engineapi::json::object);
    PageContent content;
    History history{content};
    bool isRemoved = false;

    InkListeners listeners;
    PageLock lock;
};

/// Application objects by key.
using StoredObjects = std::map<std::string, std::shared_ptr<const std::string>>;

/// A document at one moment, for any thread to read.
struct DocumentImage {
    struct Page {
        JsonValue metadata;
        std::shared_ptr<const PageImage> content;
    };

    JsonValue metadata;
    StoredObjects objects;
    std::vector<Page> pages;
};

/// One write of a temporary copy, for all the commands that came before the worker got to it.
struct TempSave {
    std::string path;
    DocumentImage image;
    std::optional<bool> succeeded;  ///< none until it was tried
};

struct DocumentState {
    using Lock = std::unique_lock<std::mutex>;

    explicit DocumentState(std::string path) : path(std::move(path)) {}

    Lock lockToRead() { return Lock(mutex); }
    /// Fails once it is closed.
    Lock lockToChange();

    /// Grows with every change of the document and of its pages.
    uint64_t revision() const;
    DocumentImage image();

    const std::string path;
    std::mutex mutex;  ///< guards all below and the pages; held across no callback
    std::string tempDirectory;
    JsonValue metadata = JsonValue::ofKind(engineapi::json::object);
    StoredObjects objects;
    std::vector<std::shared_ptr<PageState>> pages;
    uint64_t changes = 0;  ///< those that the content of no page counts
    uint64_t savedRevision = 0;
    CommandQueue::Ticket lastCommand = 0;
    std::weak_ptr<TempSave> queuedTempSave;  ///< until its write begins
    bool isClosed = false;
};

/// One page with its document.
struct PageView {
    DocumentState::Lock lockToRead() const { return document->lockToRead(); }
    /// Fails once the page is removed or the document closed.
    DocumentState::Lock lockToChange() const;

    PageContent& content() const { return page->content; }
    History& history() const { return page->history; }

    /// Fails on an object of another page.
    void expectSame(const PageView& other) const;

    std::shared_ptr<DocumentState> document;
    std::shared_ptr<PageState> page;
};

/// The live metadata of the page or, where that is null, of the document.
Ref<Object> metadataOf(PageView owner);

}  // namespace kelantor
