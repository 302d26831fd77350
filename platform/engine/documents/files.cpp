/*
 * Reads regular files through descriptors and replaces files as a whole. New content goes to a
 * scratch file in the target's own directory, is synced, and is then renamed over the target, so
 * the old content stays in place until the new is complete; the directory is synced last. What
 * goes wrong is thrown as a Failure, and on the way out the destructors close the descriptor and
 * remove a scratch file that was not renamed.
 */
#include "documents/files.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <filesystem>

namespace kelantor {

namespace {

namespace fs = std::filesystem;

constexpr std::string_view scratchPrefix = ".kelantor-";
constexpr int maxLinks = 40;

[[noreturn]] void failToAccess() {
    throw Failure{error::ioFailure};
}

/// Also where the last link leads to nothing yet.
fs::path behindLinks(fs::path path) {
    // Links are followed by hand, since a rename would replace the link itself and not the file
    // behind it. A relative target counts from the link's directory, so /a/b leading to c gives
    // /a/c, while an absolute one replaces the whole path. A chain of 40 links or more fails, and
    // with it a loop.
    for (int links = 0; links < maxLinks; ++links) {
        std::error_code isNoLink;
        const fs::path target = fs::read_symlink(path, isNoLink);
        if (isNoLink)
            return path;
        path = path.parent_path() / target;
    }
    failToAccess();
}

/// A new file in a directory, which goes again unless it has become another.
class ScratchFile {
public:
    ScratchFile(const fs::path& directory, mode_t mode) : file(create(directory, mode)) {}
    ~ScratchFile() {
        if (!path.empty())
            unlink(path.c_str());
    }

    /// Some file systems know no permissions.
    void tryToSetMode(mode_t mode) { fchmod(file.get(), mode); }

    void write(std::string_view bytes) {
        while (!bytes.empty()) {
            // A short write goes on with the rest, and an interrupted one is tried again. A count
            // of zero fails, as the loop might otherwise never end.
            const ssize_t count = ::write(file.get(), bytes.data(), bytes.size());
            if (count > 0)
                bytes.remove_prefix(count);
            else if (count == 0 || errno != EINTR)
                failToAccess();
        }
    }

    void become(const fs::path& target) {
        // The sync has to come before the rename, or a crash could leave the target's name on
        // content that never reached the disk.
        if (fsync(file.get()) != 0 || !file.close() || rename(path.c_str(), target.c_str()) != 0)
            failToAccess();
        // An empty path tells the destructor that there is nothing left to unlink.
        path.clear();
    }

private:
    int create(const fs::path& directory, mode_t mode) {
        // Process id and counter keep running processes and threads apart. O_EXCL refuses a name
        // left by an earlier process with the same id, and the loop then tries the next number.
        static std::atomic<uint64_t> lastNumber = 0;
        for (;;) {
            path = directory / (std::string(scratchPrefix) + std::to_string(getpid()) + "-" +
                                std::to_string(++lastNumber) + ".part");
            const int number = open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, mode);
            if (number >= 0)
                return number;
            if (errno != EEXIST && errno != EINTR)
                failToAccess();
        }
    }

    // Must stay declared before the descriptor, because create() fills it while the descriptor is
    // being initialised.
    fs::path path;
    Descriptor file;
};

/// A directory that may not be read, or that its file system can't sync, is left to the system.
void syncDirectory(const fs::path& directory) {
    const Descriptor opened(open(directory.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (opened.get() >= 0 && fsync(opened.get()) != 0 && errno != EINVAL)
        failToAccess();
}

}  // namespace

std::string pathOf(Reference charset, const _kxString* path) {
    const std::string_view text = textOf(charset, path);
    if (text.find('\0') != text.npos)
        throw Failure{error::invalidArgument};
    return std::string(text);
}

bool Descriptor::close() {
    // The number is given up even when closing fails. A second close could hit a descriptor that
    // another thread has opened under the same number.
    return number < 0 || ::close(std::exchange(number, -1)) == 0;
}

// Without O_NONBLOCK, opening a pipe would wait for its writer.
InputFile::InputFile(const std::string& path)
    : file(open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC)) {
    if (file.get() < 0)
        throw Failure{errno == ENOENT ? error::noSuchFile : error::ioFailure};
    struct stat status;
    if (fstat(file.get(), &status) != 0 || !S_ISREG(status.st_mode))
        failToAccess();
    if (status.st_size == 0)
        throw Failure{error::noSuchFile};
    byteCount = status.st_size;
}

size_t InputFile::read(char* buffer, size_t size) {
    size_t done = 0;
    while (done < size) {
        // Reads at the object's own position and leaves the descriptor's offset alone, which is
        // why rewind() only has to reset a number.
        const ssize_t count = pread(file.get(), buffer + done, size - done, position + done);
        if (count == 0)
            break;
        if (count > 0)
            done += count;
        else if (errno != EINTR)
            failToAccess();
    }
    position += done;
    return done;
}

bool isMissingOrEmpty(const std::string& path) {
    struct stat status;
    // Only ENOENT counts as missing. A path that can't be looked at for another reason gives
    // false.
    if (stat(path.c_str(), &status) != 0)
        return errno == ENOENT;
    return S_ISREG(status.st_mode) && status.st_size == 0;
}

void replaceFile(const std::string& path, std::string_view bytes, NewFile kind) {
    const fs::path target = behindLinks(path);
    const fs::path directory = target.has_parent_path() ? target.parent_path() : ".";
    struct stat old;
    const bool exists = stat(target.c_str(), &old) == 0;
    if (exists && !S_ISREG(old.st_mode))
        failToAccess();

    // The replacement of an existing file starts with 0600, so that nobody else can open it before
    // the old permissions are set. A new file of the usual kind gets 0666 less the umask.
    ScratchFile scratch(directory, exists || kind == NewFile::ownerOnly ? 0600 : 0666);
    if (exists)
        scratch.tryToSetMode(old.st_mode & 0777);
    scratch.write(bytes);
    scratch.become(target);
    syncDirectory(directory);
}

std::string tempCopyPath(const std::string& directory, const std::string& documentPath) {
    // The name depends on the document's path alone, so within one run the same document gets the
    // same name.
    const size_t hash = std::hash<std::string>()(documentPath);
    return fs::path(directory) / (std::string(scratchPrefix) + std::to_string(hash) + ".copy");
}

bool isOwnScratchFile(std::string_view name) {
    return name.starts_with(scratchPrefix);
}

}  // namespace kelantor
