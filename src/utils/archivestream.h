#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string>

#include "core/file.h"

namespace kx {

/// The bytes behind an archive and its copies: in memory or in a file, written or read.
///
/// The first failure stays; from then on nothing is moved.
class ArchiveStream {
public:
    /// Writes into memory.
    ArchiveStream() = default;
    /// Reads these bytes.
    explicit ArchiveStream(std::string bytes);
    /// A file that is to be written is created or emptied at once.
    ArchiveStream(bool reads, const nivu::String& path);

    bool isReading() const { return reads; }
    bool failed() const { return hasFailed; }
    /// Logs the reason of the first failure.
    void fail(const char* reason);

    /// Writes the bytes, or reads into them; what can't be read is zeros.
    void transfer(void* data, std::size_t count);
    /// Reading: fails unless that many bytes are left.
    bool require(std::size_t count);
    /// Reading: the next bytes, which stay unread. Never fails the stream.
    bool peek(void* data, std::size_t count);
    /// Hands what was written to a file over to the system.
    void flush();
    /// Of a file; memory stays open. Any thread may: that of a garbage collector ends copies.
    void close();

    /// Null unless the stream writes into memory.
    const std::string* written() const { return reads || isFile ? nullptr : &bytes; }

private:
    /// Locks nothing for memory.
    std::unique_lock<std::mutex> lockFile();
    // Under that lock
    bool isUsable();
    void write(const void* data, std::size_t count);
    /// Whether that many bytes are at hand, once the file has been asked for those that are not.
    bool fetch(std::size_t count);

    bool reads = false;
    bool isFile = false;
    std::atomic<bool> hasFailed = false;
    std::mutex fileMutex;
    nivu::File file;                         ///< null once it is closed
    std::optional<std::uintmax_t> fileSize;  ///< unknown for pipes and devices
    std::string bytes;                       ///< all that was written to memory, or fetched
    std::size_t position = 0;                ///< of the next byte to read
};

}  // namespace kx
