#pragma once

#include <mutex>

#include "core/list.h"
#include "core/sharedptr.h"
#include "core/string.h"
#include "document/receiver.h"
#include "hwr/enginecalls.h"

namespace nivu {

/// The registry of open documents, and one entry of it: the engine document that all handles of a
/// path share. Paths are compared byte for byte.
///
/// Asking anything about a path loads its file, or makes a new document when there is no file or an
/// empty one. The entry of a file that can't be loaded holds nothing. Beyond six entries, those
/// that nobody uses are dropped, oldest first and unsaved. Any thread may call it.
class DocumentProxy {
public:
    /// Keeps the entry of a path from being dropped for room.
    class Use {
    public:
        explicit Use(const String& path);
        ~Use();
        Use(const Use&) = delete;
        Use& operator=(const Use&) = delete;

    private:
        const String path;
    };

    /// The entries as they are now, oldest first.
    static List<SharedPtr<DocumentProxy>> proxy();
    /// Never null.
    static SharedPtr<DocumentProxy> getEntry(const String& path);

    /// References that the caller releases, or null.
    static _kxReference* acquireEngineDocument(const String& path);
    static _kxReference* acquireEngineMetadata(const String& path);
    static bool documentIsNew(const String& path);
    /// Whether there is a file with anything in it, once the saves under way are done. Makes no
    /// entry.
    static bool hasFile(const String& path);

    /// Neither saves nor closes.
    static void removeEntryForFilePath(const String& path);
    /// Drops an entry that holds nothing, so that its file is tried again.
    static void forgetFailure(const String& path);
    /// Drops the entry unless a handle or page of the path lives.
    static void forgetIfUnused(const String& path);
    /// For a file that another document was saved over: drops the entry and closes its document,
    /// whose pages could still save it.
    static void retireEntry(const String& path);
    static void flush();

    static kxCompletionCallback documentCompletionCallback;

    ~DocumentProxy();

    const String& filePath() const { return path; }

private:
    explicit DocumentProxy(const String& path);
    static SharedPtr<DocumentProxy> open(const String& path);
    bool loadOrCreate();
    _kxReference* acquireDeliveredMetadata();

    _kxReference* const engine;
    engineapi::Object document;
    std::mutex metadataMutex;
    engineapi::Object metadata;  ///< null until the engine delivers it
    const String path;
    bool isNew = false;
    Receiver<DocumentProxy> receiver;
};

/// Until the commands of an engine document and of its pages have completed.
void waitForCommands(_kxReference* engine, _kxReference* document);

/// The engine's one file system object; null without an engine.
engineapi::Object acquireFileSystem();
/// Empty when none was set.
String tempDirectoryOf(_kxReference* engine, _kxReference* fileSystem);

std::ostream& operator<<(std::ostream& stream, const DocumentProxy& entry);

}  // namespace nivu
