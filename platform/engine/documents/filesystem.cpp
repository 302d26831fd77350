/*
 * Serves file operations to callers: finding documents in a directory, deleting a file, creating
 * directories, and remembering a temporary directory. Finding and deleting call waitForAll on the
 * engine's commands before they touch the disk. Error codes of the standard library become
 * Failures in check(), and the tables at the end tie the methods to the interface. The path of the
 * temporary directory is the state of the object, guarded by its mutex.
 */
#include <algorithm>
#include <filesystem>

#include "documents/commands.h"
#include "documents/documentfile.h"
#include "module.h"

namespace kelantor {

namespace {

namespace fs = std::filesystem;

void check(const std::error_code& fault) {
    if (fault)
        throw Failure{fault == std::errc::no_such_file_or_directory ? error::noSuchFile
                                                                    : error::ioFailure};
}

bool holdsDocument(const fs::path& path) {
    std::error_code unknown;
    // Temporary copies and leftovers of a save are ruled out by name, whatever they hold.
    if (isOwnScratchFile(path.filename().native()) || !fs::is_regular_file(path, unknown))
        return false;
    try {
        InputFile file(path);
        return isDocumentFile(file);
    } catch (const Failure&) {
        // A file that is empty or can't be opened or read is left out, and the search goes on.
        return false;
    }
}

class FileSystem : public Object {
public:
    FileSystem() : Object(type::fileSystem) {}

    /// By name, and not in the directories below. The options make no difference.
    void find(const _kxString* directory, Reference charset, const _kxFileSearchOptions*,
              kxFindCallback* found, void* user) const {
        if (!found)
            throw Failure{error::invalidCallback};
        Engine::current().commands().waitForAll();
        // Paths are gathered and sorted before the first callback. The order then doesn't depend
        // on the file system, and a callback may change the directory without disturbing the
        // iteration.
        std::vector<std::string> paths;
        std::error_code fault;
        for (fs::directory_iterator entry(pathOf(charset, directory), fault), end;
             !fault && entry != end; entry.increment(fault))
            if (holdsDocument(entry->path()))
                paths.push_back(entry->path());
        // A fault halfway through the directory fails here, before a single path has been
        // reported.
        check(fault);
        std::sort(paths.begin(), paths.end());
        // A callback that returns anything but 0 ends the search without an error.
        for (const std::string& path : paths)
            if (found(path.c_str(), user) != 0)
                break;
    }

    void deleteFile(const _kxString* path, Reference charset) const {
        Engine::current().commands().waitForAll();
        const fs::path file = pathOf(charset, path);
        std::error_code fault;
        const bool isRegular = fs::is_regular_file(file, fault);
        check(fault);
        // Without this test a directory could go too, since remove() also deletes empty ones.
        if (!isRegular)
            throw Failure{error::ioFailure};
        fs::remove(file, fault);
        check(fault);
    }

    void createDirectory(const _kxString* path, Reference charset, const void*) const {
        std::error_code fault;
        // Creates missing parents as well. A directory that exists already is no fault.
        fs::create_directories(pathOf(charset, path), fault);
        check(fault);
    }

    void setTempDirectory(const _kxString* path, Reference charset) {
        std::string directory = pathOf(charset, path);
        std::error_code unknown;
        if (!fs::is_directory(directory, unknown))
            throw Failure{error::noSuchFile};
        // Taken only after the path has passed the test, so a bad path leaves the earlier
        // directory in place.
        const std::lock_guard lock(tempMutex);
        temp = std::move(directory);
    }

    void tempDirectory(_kxString* path) const {
        // Held until the text has been handed over, as another thread could replace the string
        // meanwhile.
        const std::lock_guard lock(tempMutex);
        if (temp.empty())
            throw Failure{error::noSuchElement};
        giveText(nullptr, path, temp);
    }

private:
    mutable std::mutex tempMutex;
    std::string temp;
};

constexpr TypeEntry types[] = {{.number = type::fileSystem, .create = create<FileSystem>}};

constexpr engineapi::FileSystemInterface fileSystemInterface = {
    .find = operation<&FileSystem::find>,
    .deleteFile = operation<&FileSystem::deleteFile>,
    .createDirectory = operation<&FileSystem::createDirectory>,
    .setTempDirectory = operation<&FileSystem::setTempDirectory>,
    .tempDirectory = operation<&FileSystem::tempDirectory>,
};

constexpr InterfaceEntry interfaces[] = {interfaceOf<FileSystem>(fileSystemInterface)};

}  // namespace

extern const Module fileSystemModule;
const Module fileSystemModule = {types, interfaces};

}  // namespace kelantor
