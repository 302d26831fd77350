/*
 * Offers directory, search and document operations, and logs most of them. The toolkit forwards
 * temp directory and search calls to its private part, which holds the engine handle and a file
 * system object for as long as it lives. Document operations go to `Document` instead, and their
 * results are passed back unchanged. The origin directory is the state that links two calls:
 * setOriginDirectory stores it, and getFilePaths searches it.
 */
#include "document/toolkit.h"

#include "document/documentproxy.h"
#include "document/listenerlist.h"
#include "hwr/documentengine.h"

namespace nivu {

using namespace engineapi;

namespace {

// Starts an entry with the common prefix; the caller streams the rest into the log that is
// returned.
Log logLine() {
    Log log(Log::Setup);
    log << "KBVToolkitPrivate :";
    return log;
}

}  // namespace

/// As a listener it only logs; it registers itself nowhere.
class KBVToolkitPrivate : private DocumentListener {
public:
    KBVToolkitPrivate()
        : engine(EngineFactory::instance()->handle()), fileSystem(acquireFileSystem()) {
        // Without an engine only this message is left out; the object is built all the same.
        if (engine)
            logLine() << "constructor : successfully created";
    }

    ~KBVToolkitPrivate() override { logLine() << "destructor : released"; }

    String getTempDirectory() const {
        logLine() << "getTempDirectory()";
        const String directory = tempDirectoryOf(engine, fileSystem.get());
        logLine() << "....." << directory;
        return directory;
    }

    bool setTempDirectory(const String& directory) {
        logLine() << "setTempDirectory() :" << directory;
        const _kxString name = argument(directory);
        // The directory is created before it is named as the temp directory. The second call is
        // made even when the first fails, and the result is true only if both succeed.
        const bool exists = call<&FileSystemInterface::createDirectory>(engine, fileSystem.get(),
                                                                        &name, nullptr, nullptr);
        const bool isSet =
            call<&FileSystemInterface::setTempDirectory>(engine, fileSystem.get(), &name, nullptr);
        // Called for its log lines, which show the directory that is now in force; the value is
        // dropped.
        getTempDirectory();
        return exists && isSet;
    }

    /// The list is the call's own: a listener may ask for one while this call waits for the saves.
    List<String> getFilePaths() const {
        List<String> foundPaths;
        logLine() << "getFilePaths()";
        constexpr _kxFileSearchOptions options = {{1, 100, 1}, {1, 0, 1, 1}};
        const _kxString name = argument(originDirectory);
        // Lives until the return, so it spans the whole search and the logging after it.
        const ListenerListBase::Waiting waiting;
        // `foundPaths` travels as the user parameter and comes back in findCallback. It is a local
        // that is read right after the call, so the callbacks have to be over when `find` returns.
        call<&FileSystemInterface::find>(engine, fileSystem.get(), &name, nullptr, &options,
                                         findCallback, &foundPaths);
        for (const String& path : foundPaths)
            logLine() << "....." << path;
        return foundPaths;
    }

    // Read and written directly by KBVToolkit. A search uses the value that stands here when it
    // begins.
    String originDirectory;

private:
    // Static, so that it can be passed as a plain function pointer. `user` must be the list that
    // getFilePaths handed in, and `path` is read as zero-terminated text.
    static int32_t findCallback(const void* path, void* user) {
        static_cast<List<String>*>(user)->append(static_cast<const char*>(path));
        return 0;
    }

    void documentSavedToTempWithSuccess(bool success) override {
        logLine() << "documentSavedToTempWithSuccess :" << success;
    }
    void documentSavedWithSuccess(bool success) override {
        logLine() << "documentSavedWithSuccess :" << success;
    }
    void documentSavedAsWithSuccess(const String& path, bool success) override {
        logLine() << "documentSavedAsWithSuccess :" << path << success;
    }
    void documentPageNumberChanged(int pageCount, bool success) override {
        logLine() << "documentPageNumberChanged :" << pageCount << success;
    }
    void documentPathChanged(const String& path, bool success) override {
        logLine() << "documentPathChanged :" << path << success;
    }

    const Reference engine;
    const Object fileSystem;
};

KBVToolkit::KBVToolkit() : d(std::make_shared<KBVToolkitPrivate>()) {}

String KBVToolkit::getOriginDirectory() const {
    return d->originDirectory;
}

// Only stores the name: unlike setTempDirectory, it neither creates the directory nor tells the
// engine.
void KBVToolkit::setOriginDirectory(const String& directory) {
    logLine() << "setOriginDirectory() :" << directory;
    d->originDirectory = directory;
}

String KBVToolkit::getTempDirectory() const {
    return d->getTempDirectory();
}

bool KBVToolkit::setTempDirectory(const String& directory) {
    return d->setTempDirectory(directory);
}

List<String> KBVToolkit::getFilePaths() {
    return d->getFilePaths();
}

Document KBVToolkit::createDocumentWithPath(const String& path) {
    logLine() << "createDocumentWithPath() :" << path;
    return Document(path);
}

// Works through a temporary Document, and the result is that of its `remove`.
bool KBVToolkit::deleteDocumentAtPath(const String& path) {
    return Document(path).remove();
}

// The file test comes first and short-circuits: when it fails, no Document is made for `from` and
// the result is false. Otherwise the move takes the same route as that of a document already at
// hand.
bool KBVToolkit::moveFileFromPathToPath(const String& from, const String& to) {
    return DocumentProxy::hasFile(from) && moveDocumentToPath(Document(from), to);
}

bool KBVToolkit::moveDocumentToPath(Document document, const String& path) {
    return document.move(path);
}

bool KBVToolkit::saveDocument(Document document, bool asynchronous) {
    logLine() << "saveDocument() :" << document.filePath();
    return document.save(asynchronous);
}

// Both paths are logged before the save starts, so the entry names the source whatever the save
// does to the document's path.
bool KBVToolkit::saveDocumentAs(Document document, const String& path, bool asynchronous) {
    logLine() << "saveDocumentAs(...)";
    logLine() << "..... document filepath :" << document.filePath();
    logLine() << "..... save as :" << path;
    return document.saveAs(path, asynchronous);
}

}  // namespace nivu
