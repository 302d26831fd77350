#include "utils/archivestream.h"

#include <sys/stat.h>

#include <cstring>
#include <limits>
#include <utility>

#include "ink/inkdebug.h"

namespace kx {

namespace {

constexpr std::size_t fetchedAtOnce = 16384;
/// Byte counts are given as int.
constexpr std::size_t maxBytesInMemory = std::numeric_limits<int>::max();

}  // namespace

ArchiveStream::ArchiveStream(std::string bytes) : reads(true), bytes(std::move(bytes)) {}

ArchiveStream::ArchiveStream(bool reads, const nivu::String& path)
    : reads(reads), isFile(true), file(nivu::openFile(path, reads ? "rb" : "wb")) {
    struct stat status {};
    if (!file || fstat(fileno(file.get()), &status) != 0 || S_ISDIR(status.st_mode))
        fail("cannot open the file");
    else if (S_ISREG(status.st_mode))
        fileSize = status.st_size;
}

void ArchiveStream::fail(const char* reason) {
    if (!hasFailed.exchange(true))
        InkDebug(nivu::Log::Archives) << "Archive failed:" << reason;
}

void ArchiveStream::transfer(void* data, std::size_t count) {
    if (count == 0)
        return;
    if (!reads) {
        const auto lock = lockFile();
        write(data, count);
    } else if (require(count)) {
        std::memcpy(data, bytes.data() + position, count);
        position += count;
    } else {
        std::memset(data, 0, count);
    }
}

bool ArchiveStream::require(std::size_t count) {
    const auto lock = lockFile();
    if (isUsable() && !fetch(count))
        fail(file && std::ferror(file.get()) ? "cannot read the file" : "the data ends too soon");
    return !hasFailed;
}

bool ArchiveStream::peek(void* data, std::size_t count) {
    const auto lock = lockFile();
    if (hasFailed || (isFile && !file) || !fetch(count))
        return false;
    std::memcpy(data, bytes.data() + position, count);
    return true;
}

void ArchiveStream::flush() {
    const auto lock = lockFile();
    if (file && !reads && std::fflush(file.get()) != 0)
        fail("cannot write the file");
}

void ArchiveStream::close() {
    const auto lock = lockFile();
    if (file && !nivu::closeFile(file))
        fail("cannot close the file");
}

std::unique_lock<std::mutex> ArchiveStream::lockFile() {
    return isFile ? std::unique_lock(fileMutex) : std::unique_lock<std::mutex>();
}

bool ArchiveStream::isUsable() {
    if (isFile && !file)
        fail("the file is closed");
    return !hasFailed;
}

void ArchiveStream::write(const void* data, std::size_t count) {
    if (!isUsable())
        return;
    if (isFile) {
        if (std::fwrite(data, 1, count, file.get()) != count)
            fail("cannot write the file");
    } else if (count > maxBytesInMemory - bytes.size()) {
        fail("too many bytes");
    } else {
        bytes.append(static_cast<const char*>(data), count);
    }
}

bool ArchiveStream::fetch(std::size_t count) {
    while (bytes.size() - position < count) {
        if (!file || (fileSize && position + count > *fileSize))
            return false;
        const std::size_t held = bytes.size();
        bytes.resize(held + fetchedAtOnce);
        bytes.resize(held + std::fread(bytes.data() + held, 1, fetchedAtOnce, file.get()));
        if (bytes.size() == held)
            return false;
    }
    return true;
}

}  // namespace kx
