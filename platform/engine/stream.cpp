/*
 * Loads and stores engine objects as text, with one record per line and spaces between its words.
 * Loading reads everything, checks the last line and the header, and gives the lines between them
 * to the load function of the type; storing builds the same layout and writes it in one call. The
 * reader refuses malformed input by throwing, and the writer escapes text so that it stays one
 * word. A record must be opened with next() and its fields read to the end before the following
 * one.
 */
#include "stream.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

#include "checksum.h"
#include "module.h"

namespace kelantor {

namespace {

constexpr std::string_view mark = "KELRES";
constexpr int32_t formatVersion = 1;
constexpr std::string_view endMark = "END";
constexpr size_t largestObject = 64 << 20;  // bytes
// Enough for 10ffff, the highest Unicode code point.
constexpr size_t longestCharacter = 6;      // hexadecimal digits

// Calls back until it gets 0, which means the end.
std::string readAll(kxReadCallback* read, void* user) {
    if (!read)
        throw Failure{error::invalidCallback};
    std::string all;
    std::array<char, 1 << 14> buffer;
    while (const size_t count = read(buffer.data(), buffer.size(), user)) {
        // A count above the buffer size cannot be true, and appending it would read past the
        // buffer.
        if (count > buffer.size())
            throw Failure{error::ioFailure};
        // Tested before appending, so the text never grows past the limit; exactly the limit is
        // still accepted.
        if (all.size() + count > largestObject)
            throw Failure{error::limitExceeded};
        all.append(buffer.data(), count);
    }
    return all;
}

// Lower-case digits without leading zeros: ab12 rather than 0000ab12. Checksums are compared as
// text, so the form matters.
std::string checksumOf(std::string_view data) {
    std::array<char, 8> digits;
    const auto end =
        std::to_chars(digits.data(), digits.data() + digits.size(), crc32Of(data), 16).ptr;
    return {digits.data(), end};
}

/// What stands before the last line, once that line is found sound.
std::string_view withoutEnd(std::string_view all) {
    if (!all.ends_with('\n'))
        RecordReader::refuse();
    // The search skips the final line break: in "a\nEND\n" it finds the one at 1, and the last
    // line starts at 2. With no earlier break, npos + 1 wraps to 0 and the content is empty.
    const size_t lastLine = all.rfind('\n', all.size() - 2) + 1;
    const std::string_view content = all.substr(0, lastLine);
    RecordReader end(all.substr(lastLine));
    // The checksum may be left out, but one that is there must match all that stands before this
    // line.
    if (!end.next() || end.kind() != endMark ||
        (end.hasMore() && end.text() != checksumOf(content)))
        RecordReader::refuse();
    return content;
}

// The whole field must be a number that fits: 12x stops early and is refused, as is an overflow.
// The optional format is the base.
template <class Number>
Number parsed(std::string_view field, auto... format) {
    Number number{};
    const char* end = field.data() + field.size();
    const auto [stop, fault] = std::from_chars(field.data(), end, number, format...);
    if (fault != std::errc() || stop != end)
        RecordReader::refuse();
    return number;
}

}  // namespace

Ref<Object> loadObject(kxReadCallback* read, void* user) {
    const std::string all = readAll(read, user);
    // Text that changes when it is decoded and encoded again is refused before any of it is
    // parsed.
    if (textOf(codePointsOf(all)) != all)
        RecordReader::refuse();
    const std::string_view content = withoutEnd(all);
    const size_t firstLine = std::min(content.find('\n'), content.size());
    RecordReader header(content.substr(0, firstLine));
    if (!header.next() || header.kind() != mark || header.integer() != formatVersion)
        RecordReader::refuse();
    const int32_t type = header.integer();
    std::string name = header.text();
    // The header has exactly four words: mark, version, type and name.
    if (header.hasMore())
        RecordReader::refuse();
    const TypeEntry& entry = typeEntry(type);
    if (!entry.load)
        throw Failure{error::unsupportedSerialization};
    // The loader gets a view into a local string, so it must copy whatever it keeps.
    return entry.load(type, std::move(name),
                      content.substr(std::min(firstLine + 1, content.size())));
}

void storeObject(const Object& object, kxWriteCallback* write, void* user) {
    if (!write)
        throw Failure{error::invalidCallback};
    // The checksum covers header and body, just what withoutEnd cuts off before the last line. A
    // body must end with a line break, or the end mark would not get a line of its own.
    std::string all =
        RecordWriter().record(mark, formatVersion, object.type(), object.storedName()).text() +
        object.stored();
    all += RecordWriter().record(endMark, checksumOf(all)).text();
    if (write(all.data(), all.size(), user) != all.size())
        throw Failure{error::ioFailure};
}

bool RecordReader::next() {
    // Fields left over from the record before are an error, so surplus words do not go unnoticed.
    if (hasMore())
        refuse();
    while (!rest.empty()) {
        const size_t end = std::min(rest.find('\n'), rest.size());
        fields = rest.substr(0, end);
        rest.remove_prefix(std::min(end + 1, rest.size()));
        // Only a # in the first column makes a comment, as leading spaces are removed afterwards.
        // Comments and blank lines are passed over.
        if (fields.starts_with('#'))
            fields = {};
        fields.remove_prefix(std::min(fields.find_first_not_of(' '), fields.size()));
        if (hasMore()) {
            word = field();
            return true;
        }
    }
    return false;
}

// Undoes the escapes of RecordWriter::add.
std::string RecordReader::text() {
    std::string_view left = field();
    std::string text;
    while (!left.empty()) {
        const size_t escape = std::min(left.find('\\'), left.size());
        text.append(left.substr(0, escape));
        left.remove_prefix(escape);
        if (left.starts_with("\\\\")) {
            text += '\\';
            left.remove_prefix(2);
        } else if (left.starts_with("\\e")) {
            // Stands for an empty text, which would otherwise leave no word to read.
            left.remove_prefix(2);
        } else if (left.starts_with("\\u{")) {
            const size_t end = left.find('}');
            if (end == left.npos || end - 3 > longestCharacter)
                refuse();
            const auto character = parsed<uint32_t>(left.substr(3, end - 3), 16);
            text += textOf(std::u32string(1, character));
            left.remove_prefix(end + 1);
        } else if (!left.empty()) {
            // An unknown escape must end here: nothing would be removed from the text and the loop
            // would not finish.
            refuse();
        }
    }
    return text;
}

float RecordReader::number() {
    const auto number = parsed<float>(field());
    // Parsing also accepts inf and nan, which are not wanted here.
    if (!std::isfinite(number))
        refuse();
    return number;
}

int32_t RecordReader::integer() {
    return parsed<int32_t>(field());
}

void RecordReader::refuse() {
    throw Failure{error::prematureEndOfData};
}

std::string_view RecordReader::field() {
    if (!hasMore())
        refuse();
    const std::string_view field = fields.substr(0, fields.find(' '));
    fields.remove_prefix(field.size());
    // Several spaces part words like one, and those after the last word do not count as a further
    // field.
    fields.remove_prefix(std::min(fields.find_first_not_of(' '), fields.size()));
    return field;
}

void RecordWriter::add(std::string_view text) {
    records += text.empty() ? " \\e" : " ";
    for (const char byte : text) {
        if (byte == '\\')
            records += "\\\\";
        else if (static_cast<unsigned char>(byte) <= ' ')
            records += "\\u{" + std::string(1, "0123456789abcdef"[byte / 16]) +
                       "0123456789abcdef"[byte % 16] + "}";
        else
            records += byte;
    }
}

void RecordWriter::add(float number) {
    std::array<char, 32> digits;
    // Without a precision this gives the shortest digits that read back as the same float,
    // whatever the locale.
    const auto end = std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr;
    records.append(" ").append(digits.data(), end);
}

void RecordWriter::add(int32_t number) {
    records += " " + std::to_string(number);
}

// Written as x y x y, without a count.
void RecordWriter::add(std::span<const Point> points) {
    for (const Point point : points) {
        add(point.x);
        add(point.y);
    }
}

}  // namespace kelantor
