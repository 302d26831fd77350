#pragma once

#include "document/document.h"

namespace nivu {

class KBVToolkitPrivate;

/// The application's folder of documents: lists, makes, saves, moves and deletes them by path.
/// Copies share everything, and are used by one thread at a time.
class KBVToolkit {
public:
    KBVToolkit();

    /// The folder that `getFilePaths` lists.
    String getOriginDirectory() const;
    void setOriginDirectory(const String& directory);

    /// One for the whole process, made when it is missing. A document takes it when it is opened.
    String getTempDirectory() const;
    bool setTempDirectory(const String& directory);

    /// The document files of the origin directory.
    List<String> getFilePaths();

    /// Opens the document when there is one.
    Document createDocumentWithPath(const String& path);
    bool deleteDocumentAtPath(const String& path);
    bool moveFileFromPathToPath(const String& from, const String& to);
    bool moveDocumentToPath(Document document, const String& path);
    bool saveDocument(Document document, bool asynchronous);
    bool saveDocumentAs(Document document, const String& path, bool asynchronous);

private:
    SharedPtr<KBVToolkitPrivate> d;
};

}  // namespace nivu
