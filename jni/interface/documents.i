// Documents, their pages, and the folder that they lie in.

%{
#include "document/toolkit.h"
%}

// A document that is made only to be assigned to would open that of the empty path.
%feature("valuewrapper") nivu::Document;
%nullText(const nivu::Document &given, "Attempt to dereference null Document")
%keepsOwner(nivu::Page page, Page, true)

namespace nivu {

/// Java can't make one.
class DocumentListener {
public:
    void documentSavedToTempWithSuccess(bool success);
    void documentSavedWithSuccess(bool success);
    void documentSavedAsWithSuccess(const nivu::String &path, bool success);
    void documentPageNumberChanged(int pageCount, bool success);
    void documentPathChanged(const nivu::String &path, bool success);
};

%define %sizeAndDates
void setWidth(float width);
float width() const;
void setHeight(float height);
float height() const;
void setCreationDate(double date);
double creationDate() const;
void setModificationDate(double date);
double modificationDate() const;
void setReadDate(double date);
double readDate() const;
%enddef

class Page;

/// A document of pages, named by its file. Only the operations that say so save it.
///
/// Without a path all are one document, which has no file until saveAs. Sizes are in millimetres,
/// and dates in seconds since 1970; so with pages.
class Document {
public:
    static float DefaultWidth, DefaultHeight;

    Document(const nivu::String &path);
    Document();
    Document(const Document &other);

    %extend {
        void addListener(nivu::DocumentListener *listener) {
            if (listener) $self->addListener(listener);
        }
    }
    void removeListener(nivu::DocumentListener *listener);
    nivu::String filePath() const;
    %sizeAndDates

    int numberOfPages() const;
    nivu::Page page(int index) const;
    bool addPage();
    bool addPageAt(int index);
    bool removeFirstPage();
    bool removePageAt(int index);
    bool removeLastPage();

    bool isModified() const;
    /// Asynchronous, unless it is told otherwise: then true says only that the save has begun.
    bool save(bool asynchronous = preset);
    bool saveToTemp(bool asynchronous = preset);
    bool saveAs(const nivu::String &path, bool asynchronous = preset);
    bool move(const nivu::String &path);
    /// Drops what is not saved.
    void closeDocument();
    bool remove();
    /// For after files were replaced from outside. What is not saved may be lost.
    static void flushProxy();
};

/// One page of a document. On a page that isn't there every operation gives false, 0 or nothing.
class Page {
public:
    %keepsOrigin(nivu::Page, Page)
    Page(const Document &original, int index);
    Page();
    Page(const Page &original);

    %sizeAndDates
    bool setBackgroundColor(const nivu::Color &color);
    /// Keeps only the size.
    bool setBackgroundImage(int width, int height, void *pixels);
    /// Stores a text in the document. Gives its key, or nothing when that fails.
    nivu::String addObject(const nivu::String &name, const nivu::String &text);
    int strokeCount() const;

    /// True when the save has begun.
    bool save();
    bool saveToTemp();
    bool canUndo() const;
    bool undo();
    bool canRedo() const;
    bool redo();
    bool close();
};

/// The application's folder of documents.
class KBVToolkit {
public:
    KBVToolkit();
    KBVToolkit(const KBVToolkit &other);

    nivu::String getOriginDirectory() const;
    void setOriginDirectory(const nivu::String &directory);
    nivu::String getTempDirectory() const;
    bool setTempDirectory(const nivu::String &directory);
    nivu::List<nivu::String> getFilePaths();

    Document createDocumentWithPath(const nivu::String &path);
    bool deleteDocumentAtPath(const nivu::String &path);
    bool moveFileFromPathToPath(const nivu::String &source, const nivu::String &target);
    bool moveDocumentToPath(const Document &given, const nivu::String &path);
    bool saveDocument(const Document &given, bool asynchronous);
    bool saveDocumentAs(const Document &given, const nivu::String &path, bool asynchronous);
};

}  // namespace nivu
