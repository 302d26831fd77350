#pragma once

#include "engine.h"
#include "strokes.h"

/// Stored objects: text that a person can read and write.
///
/// The first line is `KELRES 1 <object type> <name>`; then comes one record a line, its fields set
/// apart by blanks: a word that says what it is, then texts and numbers. Blank lines and lines that
/// begin with "#" are skipped. The last line is `END`, in what the engine wrote itself with the
/// checksum of all before it. In texts `\u{20}` is the character with that hexadecimal number, `\\`
/// a backslash and `\e` an empty text.
namespace kelantor {

/// Reads to the end of the stream. Fails with prematureEndOfData on anything that is no whole,
/// sound object.
Ref<Object> loadObject(kxReadCallback* read, void* user);
void storeObject(const Object& object, kxWriteCallback* write, void* user);

/// Goes through records. Whatever is missing, too much or no number is a Failure.
class RecordReader {
public:
    explicit RecordReader(std::string_view records) : rest(records) {}

    /// Steps to the next record, false behind the last; the one before must be read to its end.
    bool next();

    /// The word that the record begins with.
    std::string_view kind() const { return word; }
    bool hasMore() const { return !fields.empty(); }

    std::string text();
    float number();
    int32_t integer();

    [[noreturn]] static void refuse();

private:
    std::string_view field();

    std::string_view rest;
    std::string_view word;
    std::string_view fields;
};

/// `RecordWriter().record("W", label, score).record(...)`; numbers come back exactly.
class RecordWriter {
public:
    template <class... Fields>
    RecordWriter& record(std::string_view kind, const Fields&... fields) {
        records += kind;
        (add(fields), ...);
        records += '\n';
        return *this;
    }

    const std::string& text() const { return records; }

private:
    void add(std::string_view text);
    void add(float number);
    void add(int32_t number);
    void add(std::span<const Point> points);

    std::string records;
};

}  // namespace kelantor
