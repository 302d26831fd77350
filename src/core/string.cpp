/*
 * UTF-8 text in a shared payload, with positions counted either in characters or in bytes.
 * Character positions are found by a Walk from the start of the text, so each such call takes time
 * in proportion to the text; byte positions serve searching and joining. Editing builds a new
 * std::string and assigns it, except that append may grow a payload that nobody else holds. The
 * arg overloads format their value and leave it to one function to find and fill the placeholders.
 */
#include "core/string.h"

#include <algorithm>
#include <array>
#include <cstdarg>
#include <cstdlib>
#include <sstream>
#include <string_view>
#include <utility>
#include <vector>

#include "core/hash.h"
#include "core/portable.h"

namespace nivu {
namespace {

/// Steps through the characters of a text, up to its first zero byte or invalid sequence.
class Walk {
public:
    // The walk points into the text without owning it: the text must outlive it and stay unchanged
    // meanwhile.
    explicit Walk(const char* text) : start(text), next(text) {}

    /// Moves to the next character; false when there is none.
    bool step() {
        start = next;
        codePoint = static_cast<unsigned char>(*next);
        if (codePoint > 0 && codePoint < 0x80) {
            ++next;
            return true;
        }
        // The zero byte at the end comes here as well; it reads nothing, so `next` stays on it and
        // the walk remains valid.
        return stepOverSequence();
    }

    /// Moves on by so many characters; false when there are fewer.
    bool skip(int count) {
        // A count of 0 or less moves nothing and succeeds, on which mid, at and replace rely.
        while (count > 0 && step())
            --count;
        return count <= 0;
    }

    Char character() const { return Char::fromUnicode(codePoint); }

    const char* start;  ///< of the character last stepped to
    const char* next;   ///< behind it
    bool valid = true;  ///< false once `step` met something that is not UTF-8

private:
    bool stepOverSequence() {
        // State 0 stands between characters and 1 for a sequence that can't be completed; other
        // values mean that more bytes are due. A text that ends within a character therefore
        // leaves the loop with a state other than 0 and is invalid too.
        std::uint32_t state = 0;
        while (*next != '\0') {
            decode(&state, &codePoint, static_cast<unsigned char>(*next++));
            if (state == 0)
                return true;
            if (state == 1)
                break;
        }
        valid = state == 0;
        return false;
    }

    std::uint32_t codePoint = 0;
};

std::string bytesOf(Char character) {
    std::string bytes;
    // The packed form holds the first byte of the character lowest, hence the shift to the right
    // after each byte.
    std::uint32_t word = character.packed();
    for (int i = character.byteCount(); i > 0; --i, word >>= 8)
        bytes.push_back(static_cast<char>(word & 0xFF));
    return bytes;
}

String mapped(const String& text, Char (Char::*change)() const) {
    std::string result;
    for (const Char& character : text.characters())
        result += bytesOf((character.*change)());
    return result;
}

/// A negative width aligns left; a negative precision means printf's own.
std::string formatDouble(double value, int width, int precision, char format) {
    // The letter goes into a printf format that reads a double, so one that would read another
    // type must not get through.
    if (std::string_view("aAeEfFgG").find(format) == std::string_view::npos)
        format = 'g';
    const char conversion[] = {'%', '*', '.', '*', format, '\0'};
    return String::sprintf(conversion, width, precision, value);
}

std::string widened(const std::string& text, int width) {
    // The width counts bytes. It is widened before abs because the lowest int has no positive
    // counterpart.
    const std::size_t wanted = static_cast<std::size_t>(std::abs(static_cast<long long>(width)));
    if (wanted <= text.size())
        return text;
    const std::string blanks(wanted - text.size(), ' ');
    return width < 0 ? text + blanks : blanks + text;
}

struct Placeholder {
    int position;            ///< in characters
    std::size_t begin, end;  ///< in bytes
    int number;
    // Null while the placeholder is open; otherwise a string owned by the caller of `filled`.
    const std::string* filling = nullptr;
};

std::vector<Placeholder> placeholders(const String& text) {
    constexpr int numbersEnd = 99;
    std::vector<Placeholder> found;
    Walk walk(text.c_str());
    const char* percent = nullptr;
    for (int position = 0; walk.step(); ++position) {
        const Char character = walk.character();
        if (percent) {
            // A single character makes the number, so %12 is number 1 followed by a plain 2.
            // Characters below '0' wrap round to high values and drop out: a blank gives 32 - 48 =
            // -16, which is 240 as a byte.
            const int number = static_cast<std::uint8_t>(character.unicode() - '0');
            if (number < numbersEnd)
                found.push_back({position - 1, static_cast<std::size_t>(percent - text.c_str()),
                                 static_cast<std::size_t>(walk.next - text.c_str()), number});
        }
        // After %% the second sign may open a placeholder itself.
        percent = character == '%' ? walk.start : nullptr;
    }
    return walk.valid ? found : std::vector<Placeholder>();
}

/// The first open placeholder of the lowest number, or null. The search ends at the first repeat
/// of the lowest number so far, which `repeated` reports: a lower one after it has to wait.
Placeholder* nextToFill(std::vector<Placeholder>& placeholders, bool& repeated) {
    repeated = false;
    Placeholder* lowest = nullptr;
    for (Placeholder& candidate : placeholders) {
        if (candidate.filling)
            continue;
        // In "%2 %1 %1 %0" the second %1 ends the search, and the first %1 is returned although 0
        // is lower.
        if (lowest && candidate.number == lowest->number) {
            repeated = true;
            break;
        }
        if (!lowest || candidate.number < lowest->number)
            lowest = &candidate;
    }
    return lowest;
}

/// Puts `first` in place of the placeholder that is next, and `again` in place of its repeats.
/// What is put in is not searched for placeholders.
String filled(const String& pattern, const std::string& first, const std::string& again) {
    std::vector<Placeholder> found = placeholders(pattern);
    bool repeated = false;
    Placeholder* next = nextToFill(found, repeated);
    if (!next)
        return pattern;
    next->filling = &first;
    // A repeat that was reported is itself still open, so the next search finds at least that one
    // and is not null. Each search sets `repeated` anew, which ends the loop.
    while (repeated)
        nextToFill(found, repeated)->filling = &again;

    std::string result;
    std::size_t done = 0;
    // The placeholders stand in text order, so one pass copies the text between them; those still
    // open are copied along with it and wait for a later arg.
    for (const Placeholder& placeholder : found) {
        if (!placeholder.filling)
            continue;
        result.append(pattern.string(), done, placeholder.begin - done);
        result.append(*placeholder.filling);
        done = placeholder.end;
    }
    return result.append(pattern.c_str() + done);
}

/// The null character when there is no circled form.
Char circledCharacter(std::string_view text) {
    const auto isDigit = [](char byte) { return byte >= '0' && byte <= '9'; };
    if (text.size() == 1) {
        const char only = text[0];
        if (only >= 'A' && only <= 'Z')
            return Char::fromUnicode(0x24B6u + only - 'A');
        if (only >= 'a' && only <= 'z')
            return Char::fromUnicode(0x24D0u + only - 'a');
        if (only == '0')
            return Char::fromUnicode(0x24EA);
        if (isDigit(only))
            return Char::fromUnicode(0x2460u + only - '1');
    }
    // The ten from "10" on follow directly after the nine single digits: "12" gives 0x2469 + 2 =
    // 0x246B. Zero stands apart from that run.
    if (text.size() == 2 && text[0] == '1' && isDigit(text[1]))
        return Char::fromUnicode(0x2469u + text[1] - '0');
    return text == "20" ? Char::fromUnicode(0x2473) : Char();
}

}  // namespace

String::String(const char* text) : String(std::string(text ? text : "")) {}

String::String(const char* bytes, int byteCount)
    : String(bytes && byteCount > 0 ? std::string(bytes, static_cast<std::size_t>(byteCount))
                                    : std::string()) {}

// Empty texts share one payload instead of allocating their own.
String::String(std::string text)
    : data(text.empty() ? emptyData() : std::make_shared<StringData>(StringData{std::move(text)})) {
}

String::String(const char& byte) : String(std::string(1, byte)) {}

String::String(Char character) : String(bytesOf(character)) {}

std::string String::sprintf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const std::string text = vformat(format, arguments);
    va_end(arguments);
    return text.c_str();  // a zero byte ends the text
}

String String::number(double value, char format, int precision) {
    return formatDouble(value, 0, precision, format);
}

int String::length() const {
    Walk walk(c_str());
    int count = 0;
    // Text that is not valid UTF-8 throughout has length 0 though it has bytes, so this differs
    // from isEmpty.
    while (walk.step())
        ++count;
    return walk.valid ? count : 0;
}

Char String::at(int position) const {
    Walk walk(c_str());
    return walk.skip(position) ? Char(walk.next) : Char();
}

List<Char> String::characters() const {
    List<Char> characters;
    // No character takes less than a byte, so this is enough room for all.
    characters.reserve(byteCount());
    Walk walk(c_str());
    while (walk.step())
        characters.append(walk.character());
    return walk.valid ? characters : List<Char>();
}

int String::findBytePos(const String& needle, int fromByte) const {
    fromByte = std::max(fromByte, 0);
    if (fromByte >= byteCount())
        return -1;
    if (needle.isEmpty())
        return fromByte;
    // A needle that doesn't begin with a character can't match at a character's start.
    if (needle.firstChar().isNull())
        return -1;
    // Only starts of characters are compared, so a match can't begin inside one. For that
    // `fromByte` has to be such a start itself.
    Walk walk(c_str() + fromByte);
    while (walk.step()) {
        const std::size_t place = static_cast<std::size_t>(walk.start - c_str());
        if (string().compare(place, needle.string().size(), needle.string()) == 0)
            return static_cast<int>(place);
    }
    return -1;
}

bool String::contains(Char::Type type) const {
    std::array<bool, 128>
        asked{};  // a page has thousands of ASCII characters, and few different ones
    Walk walk(c_str());
    while (walk.step()) {
        // The first byte identifies an ASCII character completely, so its answer can be
        // remembered; a higher byte begins many different characters, which are asked each time.
        const auto first = static_cast<unsigned char>(*walk.start);
        if (first < asked.size()) {
            if (asked[first])
                continue;
            asked[first] = true;
        }
        if (walk.character().is(type))
            return length() > 0;  // else it is no UTF-8 further on
    }
    return false;
}

bool String::containsOneCharOf(const String& characters) const {
    const List<Char> wanted = characters.characters();
    Walk walk(c_str());
    // The first hit decides, without a look at whether the rest of the text is valid.
    while (walk.step())
        if (std::find(wanted.begin(), wanted.end(), walk.character()) != wanted.end())
            return true;
    return false;
}

int String::count(const Char& character) const {
    const List<Char> all = characters();
    return static_cast<int>(std::count(all.begin(), all.end(), character));
}

bool String::isUnicodeChar(unsigned int codePoint) const {
    return length() == 1 && firstChar().unicode() == codePoint;
}

int String::toInt() const {
    return std::atoi(c_str());
}

double String::toDouble() const {
    return std::atof(c_str());
}

std::uint64_t String::hashCode() const {
    return bytesHash(bytes(), string().size());
}

String String::mid(int position, int count) const {
    Walk walk(c_str());
    // The step takes the first wanted character, which is why count - 1 remain to be skipped:
    // mid(1, 2) of "abcd" steps to b, skips c and ends before d.
    if (position < 0 || count == 0 || !walk.skip(position) || !walk.step())
        return String();
    const char* begin = walk.start;
    // A negative count, or one beyond the end, takes everything from here on.
    if (count < 0 || !walk.skip(count - 1))
        return begin;
    return std::string(begin, walk.next);
}

String String::repeated(int times) const {
    std::string result;
    if (times > 0)
        result.reserve(string().size() * static_cast<std::size_t>(times));
    for (int i = 0; i < times; ++i)
        result += string();
    return result;
}

String String::toLower() const {
    return mapped(*this, &Char::toLower);
}

String String::toUpper() const {
    return mapped(*this, &Char::toUpper);
}

List<String> String::split(char delimiter) const {
    List<String> pieces;
    std::istringstream stream(string());
    // An empty piece between two delimiters is kept, but none follows a delimiter at the end:
    // "a,,b," gives "a", "" and "b". An empty text gives no pieces.
    for (std::string piece; std::getline(stream, piece, delimiter);)
        pieces.append(piece);
    return pieces;
}

String String::arg(const String& argument, int width) const {
    // Only the first place is padded, its repeats get the bare argument: "%1/%1" with "7" and
    // width 3 becomes "  7/7".
    return filled(*this, widened(argument.string(), width), argument.string());
}

// Without this overload a literal would go to the one for bool, since C++ prefers the built-in
// conversion of a pointer to the one that makes a String.
String String::arg(const char* argument, int width) const {
    return arg(String(argument), width);
}

String String::arg(int argument, int width, bool zeroFilled) const {
    return filled(*this, sprintf(zeroFilled ? "%0*d" : "%*d", width, argument),
                  std::to_string(argument));
}

String String::arg(float argument, int width, char format, int precision) const {
    // The precision counts only together with a width; repeats are written in the g format with
    // printf's own precision.
    return filled(*this, formatDouble(argument, width, width == 0 ? -1 : precision, format),
                  formatDouble(argument, 0, -1, 'g'));
}

String String::arg(bool argument) const {
    return arg(argument ? "true" : "false");
}

String& String::append(const String& text) {
    if (text.isEmpty())
        return *this;
    if (isEmpty())
        return *this = text;
    // Growing in place is allowed only while no other String holds the payload, as its text would
    // change too. Appending a String to itself also works here.
    if (isOnlyOwner(data)) {
        data->text += text.string();
        return *this;
    }
    std::string joined;
    joined.reserve(string().size() + text.string().size());
    return *this = joined.append(string()).append(text.string());
}

void String::chop(int count) {
    // A count beyond the length leaves the empty text.
    if (count > 0)
        *this = mid(0, std::max(length() - count, 0));
}

String& String::replace(int position, int count, const String& with) {
    position = std::max(position, 0);
    // A position right at the end is allowed and appends.
    if (position > length())
        return *this;
    Walk walk(c_str());
    walk.skip(position);
    std::string result(c_str(), walk.next);
    // The extra step puts `start` on the first character that stays: for "abcd" with position 1
    // and count 2 it is d. If fewer than `count` characters are left, all of them go.
    const bool hasRest = walk.skip(count) && walk.step();
    // The walk still points into the old payload, so the result has to be complete before it is
    // assigned.
    return *this = result.append(with.string()).append(hasRest ? walk.start : "");
}

String& String::replace(const String& before, const String& after) {
    if (before.isEmpty())
        return *this;
    std::string result;
    int done = 0;
    // The search goes on behind the match in the old text, so what was put in is not searched and
    // matches don't overlap: "aaa" with "aa" replaced by "b" becomes "ba".
    for (int found; (found = findBytePos(before, done)) >= 0; done = found + before.byteCount())
        result.append(string(), done, found - done).append(after.string());
    if (done == 0)
        return *this;
    return *this = result.append(string(), done);
}

// Marks around a text with a circled form become that one character, around another text
// parentheses: "12" between marks turns into 0x246B, "ab" into "(ab)".
void String::remapCircledCharacters() {
    const String openMark = Char::openSurrounding;
    const String closeMark = Char::closeSurrounding;
    std::string result;
    int done = 0;
    for (;;) {
        const int open = findBytePos(openMark, done);
        const int begin = open + openMark.byteCount();
        // `begin` means something only when an opening mark was found, hence the test before it is
        // used. The offsets hold through the loop because the text itself is assigned only
        // afterwards.
        const int end = open < 0 ? -1 : findBytePos(closeMark, begin);
        if (end < 0)
            break;
        const std::string surrounded = string().substr(begin, end - begin);
        const Char circled = circledCharacter(surrounded);
        result.append(string(), done, open - done);
        result += circled.isNull() ? "(" + surrounded + ")" : bytesOf(circled);
        done = end + closeMark.byteCount();
    }
    if (done > 0)
        *this = result.append(string(), done);
    // Marks without a partner, and opening marks inside a pair, are still there and become plain
    // parentheses.
    replace(openMark, "(");
    replace(closeMark, ")");
}

// The position, in characters, of the placeholder that the next arg would fill first; the length
// of the text when there is none.
int KxStringMinArgPos(const String& text, bool& repeated) {
    std::vector<Placeholder> found = placeholders(text);
    const Placeholder* next = nextToFill(found, repeated);
    return next ? next->position : text.length();
}

}  // namespace nivu
