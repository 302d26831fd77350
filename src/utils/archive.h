#pragma once

#include <cstddef>
#include <map>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

#include "ink/field/inkfield.h"

namespace kx {

class ArchiveStream;

/// The binary form of ink fields and their parts, in memory or in a file.
///
///   1. Make it for writing or for reading; it keeps its direction.
///   2. Hand it the values with `&`, in the same order on both sides: `archive & count & field`.
///   3. Ask `failed`. Damaged bytes are refused where that can be seen; there is no checksum.
///
/// An item is stored once, however often it occurs, and all its uses share it after reading.
/// Numbers are little-endian; nothing stands between the records. Copies share the stream, its
/// position and its failure, and are for one thread at a time.
class Archive {
public:
    /// The highest version. Version 0 has no records of shapes and constraints.
    static const unsigned int currentVersion = 1;
    /// What goes beyond these is neither written nor read.
    static constexpr int maxNestedSegments = 1024;
    static constexpr int maxIntervals = 4096;  ///< of one item range

    /// Writes into memory.
    explicit Archive(unsigned int version);
    /// Reads a copy of the bytes.
    Archive(const unsigned char* bytes, int count, unsigned int version);
    /// Reads the file, or empties it and writes it in this version. A file takes one field: that
    /// closes it, as does the end of any copy of the archive.
    Archive(bool read, const nivu::String& path, unsigned int version = currentVersion);
    Archive(const Archive& other) = default;
    Archive& operator=(const Archive& other) = default;
    ~Archive();

    /// Rebuilds the host's data on the items that are read; without one it is dropped. Not owned.
    /// Writing asks each item's own listener.
    InkItemUserParamsListener* userParamsListener = nullptr;

    // What is read replaces its target; when reading fails, the target stays as it was.
    Archive& operator&(InkField& field);
    Archive& operator&(Segment& segment);
    Archive& operator&(Candidate& candidate);
    Archive& operator&(InkTag& tag);
    Archive& operator&(InkRange& range);
    Archive& operator&(ItemRange& range);
    Archive& operator&(InkItem& item);
    Archive& operator&(IntegerRange& range);
    Archive& operator&(InkLayout& layout);
    /// The record of a shape, primitive or constraint, by its class.
    Archive& operator&(nivu::Data& record);
    /// Nothing for an empty pointer.
    Archive& operator&(const nivu::SharedPtr<nivu::Data>& record);
    /// An empty path that is read leaves the target as it was.
    Archive& operator&(nivu::Path& path);
    /// What is read goes behind the elements that are there.
    template <class T>
    Archive& operator&(nivu::List<T>& list);

    // These read as zeros once the archive has failed.
    Archive& operator&(nivu::String& text);
    Archive& operator&(nivu::Point& point);
    Archive& operator&(nivu::Rect& rect);
    Archive& operator&(nivu::Transform& transform);
    Archive& operator&(nivu::TimeStamp& stamp);
    Archive& operator&(bool& flag);
    template <class T>
    requires std::is_arithmetic_v<T> || std::is_enum_v<T> Archive& operator&(T& scalar) {
        transferBytes(&scalar, sizeof scalar);
        return *this;
    }

    /// The same as a chain of `&`.
    template <class... Values>
    void transfer(Values&... values) {
        (operator&(values), ...);
    }

    /// The version header with which each field begins; it holds for all records after it.
    void versionMonitoringInfo();
    /// Of a file: whether all of it was written shows only now.
    void closeStream();
    /// Shows the same for what was written so far, and leaves the file open.
    void flushStream();

    bool isReading() const;
    /// For good: the file could not be opened, read, written or closed, the data ended, or it was
    /// refused. The reason is in the log.
    bool failed() const;
    /// Reading: the four bytes that come next, where a field begins with its version.
    unsigned int getVersion() const;
    void setVersion(unsigned int version) { this->version = version; }
    /// A copy of all that was written into memory, valid until the next call; null for any other
    /// archive.
    unsigned char* getBytes();
    int getByteCount() const;

    /// Same stream and listener, and this one's version is what the other's `getVersion` gives.
    bool operator==(const Archive& other) const;

private:
    void transferBytes(void* data, std::size_t count);
    /// The count of what follows, each at least `leastBytes` long; 0 when they can't be there.
    int transferCount(int count, std::size_t leastBytes);
    template <class Bytes>
    void transferCountedBytes(Bytes& bytes);
    template <class T>
    void transferElements(nivu::List<T>& list, int count);
    /// A flag of four bytes.
    bool transferFlag(bool flag);
    /// Hands over what was read, if it is whole.
    template <class T>
    void deliver(T& target, T value) const {
        if (isReading() && !failed())
            target = std::move(value);
    }

    int transferItemIndex(const InkItem& item);
    void transferNewItem(InkItem& item);
    void transferUserParams(InkItem& item);
    bool transferTypeParamsFlag(bool isSet);
    void transferTypeParams(nivu::SharedPtr<nivu::Data>& params, InkItem::Type owner);
    void transferTypeParams(nivu::SharedPtr<nivu::Data>& params, Candidate::Type owner);

    std::shared_ptr<ArchiveStream> stream;
    unsigned int version;
    // The item table, each direction in the form in which it looks items up.
    std::map<InkItem, int> writtenItems;
    std::vector<InkItem> readItems;
    std::string snapshot;
    int nestedSegments = 0;
};

template <class T>
Archive& Archive::operator&(nivu::List<T>& list) {
    transferElements(list, transferCount(list.size(), 1));
    return *this;
}

template <class Bytes>
void Archive::transferCountedBytes(Bytes& bytes) {
    bytes.resize(static_cast<std::size_t>(transferCount(static_cast<int>(bytes.size()), 1)));
    transferBytes(bytes.data(), bytes.size());
}

template <class T>
void Archive::transferElements(nivu::List<T>& list, int count) {
    // Nothing is reserved: nested lists could each claim all the bytes that are left.
    nivu::List<T> read;
    const bool reads = isReading();
    for (int i = 0; i < count && !failed(); ++i) {
        T element = reads ? T() : list.at(i);
        transfer(element);
        if (reads)
            read.append(std::move(element));
    }
    if (!reads || failed())
        return;
    if (list.isEmpty())
        list = std::move(read);
    else
        list.extend(read);
}

}  // namespace kx
