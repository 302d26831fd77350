// The archive itself, and the records of plain values. A record is described once for both
// directions: its parts are copied out, transferred, and put together again when they were read.

#include "utils/archive.h"

#include <algorithm>
#include <bit>
#include <cstdint>

#include "utils/archivestream.h"
#include "utils/archivetrace.h"

namespace kx {

// Moves values through a shared ArchiveStream, with one code path for writing and reading. An
// operator copies the parts of its value into locals, transfers them in a fixed order and puts the
// value together again, which replaces the target only when reading; the order of the parts is
// therefore the format. Records that go through `deliver` keep their target once the stream has
// failed, while strings, points, rectangles, transforms, times and flags are assigned regardless.
// `versionMonitoringInfo` settles the version that later records consult.
static_assert(std::endian::native == std::endian::little, "scalars are stored as they are held");
static_assert(sizeof(nivu::Point) == 2 * sizeof(float) && std::is_trivially_copyable_v<nivu::Point>,
              "so are the points of a path");

namespace {

// A null pointer, or a count of zero or less, gives an empty string, so the range constructor is
// never handed a bad range.
std::string copyOf(const unsigned char* bytes, int count) {
    return bytes && count > 0 ? std::string(bytes, bytes + count) : std::string();
}

InkDebug log() {
    return InkDebug(nivu::Log::Archives);
}

// A request may lie below the current version but not above it: with current version 1, a request
// for 3 is written as 1, while 0 stays 0 and leaves out the type parameters.
unsigned int versionToWrite(unsigned int requested) {
    if (requested > Archive::currentVersion)
        log() << "Requested serialization with unsupported version number. Will serialize with "
                 "the current version number"
              << Archive::currentVersion;
    if (requested < Archive::currentVersion)
        log() << "Requested serialization with older version number. Check that it is what you "
                 "want... Requested version"
              << requested << "Current version" << Archive::currentVersion;
    return std::min(requested, Archive::currentVersion);
}

// A newer archive is read as if it had the current layout, so a stored 3 is read as 1; a stored 0
// stays 0.
unsigned int versionToRead(unsigned int stored) {
    if (stored > Archive::currentVersion)
        log() << "De-serialization of an unsupported versioned archive. Will try to de-serialize "
                 "with the current version number"
              << Archive::currentVersion << "Read version" << stored;
    if (stored < Archive::currentVersion)
        log() << "De-serialization of an older versioned archive. Check that it is what you "
                 "want... Current version"
              << Archive::currentVersion << "Read version" << stored;
    return std::min(stored, Archive::currentVersion);
}

}  // namespace

// `std::min` takes this constant by reference, so it needs a definition with storage besides the
// value in the class.
const unsigned int Archive::currentVersion;

Archive::Archive(unsigned int version)
    : stream(std::make_shared<ArchiveStream>()), version(version) {}

Archive::Archive(const unsigned char* bytes, int count, unsigned int version)
    : stream(std::make_shared<ArchiveStream>(copyOf(bytes, count))), version(version) {
    log() << "Creating Input Archive with" << count << "bytes";
}

// A file to be read ignores the version that was passed and starts at the current one, until the
// stored header replaces it.
Archive::Archive(bool read, const nivu::String& path, unsigned int version)
    : stream(std::make_shared<ArchiveStream>(read, path)),
      version(read ? currentVersion : version) {}

Archive::~Archive() {
    closeStream();
}

Archive& Archive::operator&(IntegerRange& range) {
    const TracedRecord traced(8, "IntegerRange");
    int first = range.begin(), last = range.end();
    transfer(first, last);
    deliver(range, IntegerRange(first, last));
    return *this;
}

Archive& Archive::operator&(InkLayout& layout) {
    const TracedRecord traced(2, "InkLayout");
    int count = layout.guidelineCount();
    float position = layout.guidelinePos(), gap = layout.guidelineGap();
    float midline = layout.midlineShift(), ascender = layout.ascenderShift(),
          descender = layout.descenderShift();
    InkLayout::Direction direction = layout.defaultDirection();
    std::uint32_t modifiers = layout.modifiers().word();
    // The direction goes through the scalar template and takes as many bytes as its enum type, so
    // changing the underlying type would change the format.
    transfer(count, position, gap, midline, ascender, descender, direction, modifiers);

    // Built in both directions, but `deliver` drops it when writing or after a failure, so a
    // half-read layout never reaches the target.
    InkLayout read;
    read.setGuidelines(position, gap, count);
    read.setMidlineShift(midline);
    read.setAscenderShift(ascender);
    read.setDescenderShift(descender);
    read.setDefaultDirection(direction);
    read.setModifiers(modifiers);
    deliver(layout, read);
    return *this;
}

Archive& Archive::operator&(nivu::Path& path) {
    const TracedRecord traced(10, "Path");
    std::vector<nivu::Point> points = path.points();
    // When writing, the count comes back unchanged and the size stays the same. When reading, this
    // makes room for the points: a count of 3 needs 24 more bytes in the stream, and if they are
    // refused the vector becomes empty.
    points.resize(
        static_cast<std::size_t>(transferCount(path.elementCount(), sizeof(nivu::Point))));
    transferBytes(points.data(), points.size() * sizeof(nivu::Point));
    if (!points.empty())
        deliver(path, nivu::Path(std::move(points)));
    return *this;
}

Archive& Archive::operator&(nivu::String& text) {
    std::string bytes = text.string();
    transferCountedBytes(bytes);
    // There is no check for failure: a refused count leaves the bytes empty, and the target
    // becomes empty too.
    if (isReading())
        text = std::move(bytes);
    return *this;
}

Archive& Archive::operator&(nivu::Point& point) {
    float x = point.x(), y = point.y();
    transfer(x, y);
    if (isReading())
        point = nivu::Point(x, y);
    return *this;
}

Archive& Archive::operator&(nivu::Rect& rect) {
    float x = rect.getX(), y = rect.getY(), width = rect.getWidth(), height = rect.getHeight();
    transfer(x, y, width, height);
    if (isReading())
        rect = nivu::Rect(x, y, width, height);
    return *this;
}

Archive& Archive::operator&(nivu::Transform& transform) {
    const TracedRecord traced(2, "Transform");
    float sx = transform.getXScale(), sy = transform.getYScale();
    float tx = transform.getXTranslation(), ty = transform.getYTranslation();
    float shx = transform.getXShearing(), shy = transform.getYShearing();
    transfer(sx, sy, tx, ty, shx, shy);
    if (isReading())
        transform = nivu::Transform(sx, sy, tx, ty, shx, shy);
    return *this;
}

Archive& Archive::operator&(nivu::TimeStamp& stamp) {
    const TracedRecord traced(10, "TimeStamp");
    std::int64_t milliseconds = stamp.milliseconds();
    transfer(milliseconds);
    if (isReading())
        stamp = nivu::TimeStamp(milliseconds);
    return *this;
}

Archive& Archive::operator&(bool& flag) {
    // The flag is looked at only when writing, since the target of a read may not hold a valid
    // bool yet. The stream fills the byte and not the bool, because any byte other than 0 or 1 in
    // a bool would be undefined behaviour.
    std::uint8_t byte = !isReading() && flag;
    transfer(byte);
    if (isReading())
        flag = byte != 0;
    return *this;
}

// Writing limits `version` before storing it, so the header and the records behind it agree.
// Reading lets the stored number win over the requested one, and keeps the old version if the
// header can't be read.
void Archive::versionMonitoringInfo() {
    if (!isReading()) {
        version = versionToWrite(version);
        transfer(version);
        return;
    }
    if (version != currentVersion)
        log() << "Requested de-serialization with inconsistant version number. Check that it is "
                 "what you want... Requested version"
              << version << "Current version" << currentVersion;
    unsigned int stored = 0;
    transfer(stored);
    if (!failed())
        version = versionToRead(stored);
}

void Archive::closeStream() {
    stream->close();
}

void Archive::flushStream() {
    stream->flush();
}

bool Archive::isReading() const {
    return stream->isReading();
}

bool Archive::failed() const {
    return stream->failed();
}

// The stored number is returned without the limit of `versionToRead`: a stored 3 gives 3 here,
// though its records would be read as version 1.
unsigned int Archive::getVersion() const {
    unsigned int stored = 0;
    return isReading() && stream->peek(&stored, sizeof stored) ? stored : version;
}

unsigned char* Archive::getBytes() {
    if (!stream->written())
        return nullptr;
    // The pointer leads into a member of this object, so later writes to the stream don't show in
    // it, and it ends with this archive even if copies live on.
    snapshot = *stream->written();
    return reinterpret_cast<unsigned char*>(snapshot.data());
}

int Archive::getByteCount() const {
    return stream->written() ? static_cast<int>(stream->written()->size()) : 0;
}

bool Archive::operator==(const Archive& other) const {
    return stream == other.stream && version == other.getVersion() &&
           userParamsListener == other.userParamsListener;
}

void Archive::transferBytes(void* data, std::size_t count) {
    stream->transfer(data, count);
}

int Archive::transferCount(int count, std::size_t leastBytes) {
    transfer(count);
    if (count <= 0 || failed())
        return 0;
    // Checked before the caller sizes anything by the count: 1000 points ask for 8000 bytes. The
    // cast comes before the multiplication so that the product isn't computed as an int.
    if (isReading() && !stream->require(static_cast<std::size_t>(count) * leastBytes))
        return 0;
    return count;
}

// A nonzero word counts as true. After a failure the answer is false even when writing, so the
// caller skips what the flag announces.
bool Archive::transferFlag(bool flag) {
    std::uint32_t word = flag;
    transfer(word);
    return word != 0 && !failed();
}

}  // namespace kx
