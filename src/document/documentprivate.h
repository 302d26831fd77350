#pragma once

#include <atomic>
#include <functional>

#include "document/documentlistener.h"
#include "document/documentproxy.h"
#include "document/listenerlist.h"
#include "document/sizeanddates.h"

namespace nivu {

/// What the copies of a `Document` share. It holds no engine object: each operation asks the
/// registry for the document of its path. Always owned by a shared pointer.
class DocumentPrivate : public SizeAndDates, public std::enable_shared_from_this<DocumentPrivate> {
public:
    explicit DocumentPrivate(const String& path);

    /// References that the caller releases, or null.
    _kxReference* acquireEngineDocument() const;
    _kxReference* acquireEngineMetadata() const override;

    void addListener(DocumentListener* listener);
    void removeListener(DocumentListener* listener);

    const String& filePath() const { return path; }
    const DocumentProxy::Use& documentUse() const { return use; }
    bool isNew() const { return infos.isNew; }
    /// Reads what the getters give from the engine again.
    void updateInfos() const;
    bool hasMetadata() const;

    int numberOfPages() const { return infos.pageCount; }
    /// Asks the engine, and remembers its answer.
    int countPages() const;
    bool addPageAt(int index);
    bool addPageWithInkAt(_kxReference* ink, int index);
    bool moveLastPageTo(_kxReference* document, int index);
    bool removePageAt(int index);

    bool isModified() const;
    bool save(bool asynchronous);
    bool saveAs(const String& newPath, bool asynchronous);
    bool saveToTemp(bool asynchronous);
    bool move(const String& newPath);
    void closeDocument();
    bool remove();

    void sendMessageStatusPageNumberChanged(bool success);
    void sendMessageStatusSave(bool success);
    void sendMessageStatusSaveAs(bool success);
    void sendMessageStatusSaveToTemp(bool success);
    void sendMessageStatusPathChanged(bool success);

private:
    struct Command;
    /// Gives the command to the engine document, with the user parameter; true when it is accepted.
    using Start = std::function<bool(_kxReference* document, void* user)>;
    using Way = DocumentProxy::Save::Way;

    static kxCompletionCallback documentCompletionCallback;

    engineapi::Object engineDocument() const { return {engine, acquireEngineDocument()}; }
    void writeDefaults();
    int countPages(_kxReference* document) const;
    bool insertPage(int index, const std::function<_kxReference*(_kxReference* document)>& append);
    bool saveAs(const String& newPath, bool asynchronous, Way way);
    bool run(const Start& start, bool asynchronous, const String& target = {},
             Way way = Way::write);
    void report(_kxDocumentAsyncCommand kind, bool success);
    bool leaveFile();
    void closeEngineDocument();
    bool deleteFile();

    /// A listener may use the document on the engine's thread.
    struct Infos {
        std::atomic<bool> isNew = false;
        std::atomic<int> pageCount = 0;
    };

    const String path;
    const DocumentProxy::Use use;
    mutable Infos infos;
    ListenerList<DocumentListener> listeners{ListenerList<DocumentListener>::Order::ofArrival};
};

std::ostream& operator<<(std::ostream& stream, const DocumentPrivate& document);

}  // namespace nivu
