#pragma once

#include "core/sharedptr.h"
#include "document/documentlistener.h"
#include "document/metadata.h"
#include "document/page/page.h"

namespace nivu {

class DocumentPrivate;

/// A document of pages, named by its file. Copies share everything; handles that were made apart
/// for one path share the document, but each has its own listeners and remembers size, dates and
/// page count for itself.
///
///   1. Make it with a path: the file is loaded, or a new document begins when there is none. On a
///      file that is no sound document every operation fails, and the file stays as it is.
///   2. Add pages and write on them.
///   3. Save it. Nothing else does: what is not saved may go with the last handle and page.
///
/// A file that was replaced from outside is what the next handle shows, unless one that lives has
/// unsaved work: call `flushProxy` after replacing files.
class Document {
public:
    /// The size of new documents and pages, in millimetres.
    static float DefaultWidth;
    static float DefaultHeight;

    /// The document of the empty path, which only `saveAs` can give a file.
    Document();
    explicit Document(const String& path);
    Document(const Document&) = default;
    Document& operator=(const Document&) = default;
    ~Document();

    void addListener(DocumentListener* listener);
    /// Afterwards the listener is not called, nor running on another thread.
    void removeListener(DocumentListener* listener);

    /// Stays the same after `saveAs` and `move`.
    String filePath() const;

    bool setWidth(float width);
    float width() const;
    bool setHeight(float height);
    float height() const;

    // Dates are seconds since 1970; a read date of 0 means never.
    bool setCreationDate(double date);
    double creationDate() const;
    bool setModificationDate(double date);
    double modificationDate() const;
    bool setReadDate(double date);
    double readDate() const;

    bool setMetadataValueForKey(const Metadata& value, const String& key);
    /// The caller deletes the values that are nested in `out`.
    bool getMetadataForKey(Metadata& out, const String& key) const;
    /// The caller deletes the values, and those nested in them.
    bool getAllMetadata(Map<String, Metadata*>& out) const;

    int numberOfPages() const;
    /// With an index that names no page, a page on which every operation fails.
    Page page(int index) const;
    bool addPageAt(int index);
    bool addPage();
    bool removePageAt(int index);
    bool removeFirstPage();
    bool removeLastPage();
    /// The default size, a white background, and now as all three dates.
    void setDefaultPageSettings(Page& page);

    /// Whether it differs from its own file; a save under another path does not change that.
    bool isModified() const;
    /// Saves the document as it is at the call. Asynchronous, the result says only that the save
    /// has begun; otherwise it says that the file is written, and the listeners have heard so.
    ///
    /// Another file that has taken the place of the document's own is overwritten only by unsaved
    /// work; without any, `save` does nothing and gives false. So it does while the file's card or
    /// share is away; the pages stay open.
    bool save(bool asynchronous = true);
    bool saveAs(const String& path, bool asynchronous = true);
    bool saveToTemp(bool asynchronous = true);
    /// Saves the document and moves its file to the new path, over whatever is there; a failure
    /// leaves the old file. Handles and pages of the old path fail from then on, as after `remove`:
    /// open the new one. Where both paths lead to one file, that is only saved. A document that had
    /// no file yet is written to the new path, but the result is false.
    bool move(const String& path);
    /// Drops what is not saved; the next operation loads the file again.
    void closeDocument();
    /// Deletes the file. Handles of the path fail from then on, until a new one is made or the path
    /// is closed or flushed; pages that were taken before fail for good.
    bool remove();
    /// Forgets, with what is not saved, the documents that no handle or page holds and those whose
    /// file was replaced from outside.
    static void flushProxy();

private:
    friend class DocumentPrivateAccessor;

    SharedPtr<DocumentPrivate> d;
};

/// Base of the classes that work on the private part of a document.
class DocumentPrivateAccessor {
protected:
    static const SharedPtr<DocumentPrivate>& documentPrivate(const Document& document) {
        return document.d;
    }
};

}  // namespace nivu
