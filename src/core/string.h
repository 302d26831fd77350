#pragma once

#include <cstdint>
#include <string>

#include "core/char.h"
#include "core/copyonwrite.h"
#include "core/list.h"

// Text in UTF-8, counted in code points; copies share their bytes.

namespace nivu {

struct StringData {
    std::string text;  ///< UTF-8, not validated
};

/// Text, held as shared copy-on-write UTF-8 bytes.
///
/// Lengths and positions count characters (code points) up to the first zero byte; only the
/// operations that say "byte" count bytes. Text that is not valid UTF-8 has length 0. Positions
/// out of range are absorbed: empty results, unchanged strings, the null character.
/// A moved-from text may only be assigned to or destroyed.
class String {
public:
    String() : data(emptyData()) {}
    String(const char* text);  ///< empty for null
    String(const char* bytes, int byteCount);
    String(std::string text);
    String(const char& byte);
    String(Char character);

    static std::string sprintf(const char* format, ...) __attribute__((format(printf, 1, 2)));
    /// The value under printf's conversion `format`, one of aAeEfFgG.
    static String number(double value, char format = 'g', int precision = 6);

    const std::string& string() const { return data->text; }
    const char* c_str() const { return data->text.c_str(); }
    const char* bytes() const { return c_str(); }
    int byteCount() const { return static_cast<int>(data->text.size()); }
    bool isEmpty() const { return data->text.empty(); }

    int length() const;
    /// A negative position gives the first character, one past the end the null character.
    Char at(int position) const;
    Char firstChar() const { return at(0); }
    Char lastChar() const { return at(length() - 1); }
    /// Every character in one walk: what loops over a text go through, since `at` decodes from
    /// the start each time. Empty for invalid text, like `length`.
    List<Char> characters() const;

    /// The byte position of the needle from `fromByte` on, or -1.
    int findBytePos(const String& needle, int fromByte = 0) const;
    bool contains(const String& text) const { return findBytePos(text) >= 0; }
    bool contains(Char::Type type) const;
    bool containsOneCharOf(const String& characters) const;
    int count(const Char& character) const;
    /// Whether the text is just this one character.
    bool isUnicodeChar(unsigned int codePoint) const;
    int toInt() const;
    double toDouble() const;
    std::uint64_t hashCode() const;

    /// `count` characters from `position` on, all of them with a negative count.
    String mid(int position, int count = -1) const;
    String repeated(int times) const;
    String toLower() const;
    String toUpper() const;
    List<String> split(char delimiter) const;

    /// Fills every placeholder of the lowest number ("%1", "%2" ...) with the argument. Only the
    /// first of them is widened; a negative width aligns left. Text without one comes back as is.
    String arg(const String& argument, int width = 0) const;
    String arg(const char* argument, int width = 0) const;
    String arg(int argument, int width = 0, bool zeroFilled = false) const;
    String arg(float argument, int width = 0, char format = 'g', int precision = -1) const;
    String arg(bool argument) const;

    void clear() { data = emptyData(); }
    void detach() { detachPayload(data); }
    String& append(const String& text);
    String& operator+=(const String& text) { return append(text); }
    /// Drops the last `count` characters.
    void chop(int count);
    String& replace(int position, int count, const String& with);
    String& remove(int position, int count) { return replace(position, count, String()); }
    /// Replaces every occurrence; what was inserted is not searched again.
    String& replace(const String& before, const String& after);
    String& remove(const String& what) { return replace(what, String()); }
    /// Turns text between the two surrounding marks into a circled character, or into brackets
    /// where there is none.
    void remapCircledCharacters();

    friend String operator+(String a, const String& b) {
        a.append(b);
        return a;
    }
    friend bool operator==(const String& a, const String& b) {
        return a.data == b.data || a.data->text == b.data->text;
    }
    friend bool operator==(const String& a, const char* b) { return a.data->text == (b ? b : ""); }

    static const SharedPtr<StringData>& emptyData() { return emptyPayload<StringData>(); }

private:
    SharedPtr<StringData> data;
};

template <class T>
struct StringHash {
    std::uint64_t operator()(const T& text) const { return text.hashCode(); }
};

/// The position of the placeholder that the next `arg` fills, or the length when there is none;
/// `repeated` tells whether its number occurs again.
int KxStringMinArgPos(const String& text, bool& repeated);

}  // namespace nivu
