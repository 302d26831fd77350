#pragma once

#include <mutex>
#include <optional>

#include "core/list.h"
#include "core/sharedptr.h"
#include "core/string.h"
#include "document/receiver.h"
#include "hwr/enginecalls.h"

namespace nivu {

/// The registry of open documents, and one entry of it: the engine document that all handles of a
/// path share.
///
/// An entry stands for one file, as it last loaded or saved it. It ends when the document is
/// closed, removed, moved away or saved over, and when a new handle or a flush finds that the file
/// has become another. Whatever ends an entry that is in use closes it, so that its pages refuse
/// ink and its saves say false. Being held, by a handle or page of the path, protects an entry from
/// eviction, and from a flush while its file is unchanged. Only unsaved work in a held document
/// outranks a changed file, and not at a flush.
///
/// A file has become another when its size or time has changed, and its bytes are not those that
/// the unchanged document would save. Inode numbers say nothing: memory cards and shares give a
/// file new ones. While its folder is away, as on an unplugged card, nothing has become of it.
///
/// The entry of a document that was removed or moved away stays, closed, until a new handle or a
/// flush, so that no old handle brings the file back.
///
/// Asking anything about a path that has no entry loads its file, or makes a new document when
/// there is no file or an empty one. While another document is being saved over the path, it waits
/// for that save first, but not for the listeners; new handles and saves also wait for one over the
/// same file under another name. The entry of a file that can't be loaded holds nothing. Beyond six
/// entries, those that nobody holds are dropped, oldest first and unsaved. Paths are compared byte
/// for byte. Any thread may call it.
class DocumentProxy {
public:
    /// Holds the entry of a path.
    class Use {
    public:
        /// For a new handle: ends an entry that no longer stands for its file.
        explicit Use(const String& path);
        /// For a page.
        Use(const Use& handle);
        ~Use();
        Use& operator=(const Use&) = delete;

        const String path;

    private:
        void hold();
    };

    /// A save of an entry's document, from before the engine is asked until it has reported.
    class Save {
    public:
        /// `rename` writes the document's own file, which then gets the target's name.
        enum class Way { write, rename };

        Save(SharedPtr<DocumentProxy> source, const String& target, Way way = Way::write);
        ~Save() { end(false); }
        Save(const Save&) = delete;
        Save& operator=(const Save&) = delete;

        /// Before anybody hears of it: a listener may open the target. Gives whether that is there.
        bool end(bool isWritten);

    private:
        friend class DocumentProxy;

        SharedPtr<DocumentProxy> source;  ///< null once it has ended
        const String target;
        const Way way;
        const bool isOverOwnFile;  ///< under whichever name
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
    /// Whether the path's document may be saved to its own file: not when another file has taken
    /// the place of that, and the document has no unsaved work or began while the folder was away.
    static bool maySave(const String& path);

    /// Whoever asks about the path next loads the file.
    static void removeEntryForFilePath(const String& path);
    static void flush();

    static kxCompletionCallback documentCompletionCallback;

    ~DocumentProxy();

    const String& filePath() const { return path; }
    _kxReference* acquireDocument() const;

    enum class File { Same, Replaced, Gone, Away };
    /// What has become of the file that the entry stands for.
    File file();

private:
    struct Registry;

    /// Tells a file from one that takes its place. All 0 for one that is missing or empty.
    ///
    /// The time at which the inode changed is left out: new permissions or a further hard link make
    /// no other file.
    struct Stamp {
        /// Of a file that was saved, but could not be asked afterwards.
        static constexpr int64_t unknownSize = -1;

        int64_t size = 0, seconds = 0, nanoseconds = 0;
        uint64_t device = 0;  ///< not compared: it changes when a card is put in again

        bool operator==(const Stamp& other) const;
        /// Memory cards keep even seconds. The rest of a time goes when the system reads it anew.
        bool isRoundingOf(const Stamp& exact) const;
    };

    explicit DocumentProxy(const String& path);
    static SharedPtr<DocumentProxy> open(const String& path);
    static SharedPtr<DocumentProxy> findEntry(const String& path);
    /// None when the file can't be asked.
    static std::optional<Stamp> stampOf(const String& path);
    bool wasSavedSince(const Stamp& known) const;
    bool isOnlyTouched() const;
    bool saveCopy(const String& target) const;
    bool renameFile(const String& target) const;
    bool loadOrCreate();
    _kxReference* acquireDeliveredMetadata();
    bool isHeld() const;
    bool isClosed() const;
    bool isModified() const;
    bool hasUnsavedWork() const;
    /// For a new handle or a flush.
    bool isOutdated();
    void end();

    _kxReference* const engine;
    engineapi::Object document;
    std::mutex metadataMutex;
    engineapi::Object metadata;  ///< null until the engine delivers it
    const String path;
    bool isNew = false;
    // Guarded by the registry's mutex.
    Stamp stamp;                      ///< of the file as it was last loaded or saved
    bool beganWithoutFolder = false;  ///< until it is saved
    Receiver<DocumentProxy> receiver;
};

/// Until the commands of an engine document and of its pages have completed.
void waitForCommands(_kxReference* engine, _kxReference* document);

/// However their paths are spelt.
bool isSameFile(const String& a, const String& b);

/// The engine's one file system object; null without an engine.
engineapi::Object acquireFileSystem();
/// Empty when none was set.
String tempDirectoryOf(_kxReference* engine, _kxReference* fileSystem);

std::ostream& operator<<(std::ostream& stream, const DocumentProxy& entry);

}  // namespace nivu
