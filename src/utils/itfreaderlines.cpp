/*
 * Reads a text file line by line into one fixed buffer and turns the current line into numbers and
 * text. `readLine` fills the buffer and points `rest` at it; the parse functions then take their
 * values from the front of `rest`, so they must be called in the order in which the values stand
 * on the line. Failures are kept in `lastError`, and `readLine` refuses to go on until that is
 * cleared.
 */
#include "utils/itfreaderlines.h"

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <limits>

namespace kx {

namespace {

template <class T>
using Limits = std::numeric_limits<T>;

/// The number with which the text begins; moves the text behind it.
std::optional<float> takeFloat(const char*& text) {
    // strtof skips leading white space, so a second call reads the next number: "12.5 7" gives
    // 12.5, then 7. When nothing converts, `end` stays at `text`, which tells a missing number
    // from a 0.
    char* end = nullptr;
    const float value = std::strtof(text, &end);
    if (end == text)
        return std::nullopt;
    text = end;
    return value;
}

std::optional<float> toFloat(std::string_view token) {
    // strtof needs a zero byte at the end, which a view into the middle of the line doesn't have.
    const std::string terminated(token);
    const char* text = terminated.c_str();
    return takeFloat(text);
}

/// How many bytes the first character has; 0 when they are no UTF-8.
std::size_t firstCharacterSize(std::string_view text) {
    constexpr std::uint32_t complete = 0, rejected = 1;
    std::uint32_t state = complete, codePoint = 0;
    // The decoder carries its state from byte to byte. A sequence cut off by the end of the text
    // never completes and also gives 0.
    for (std::size_t i = 0; i < text.size() && state != rejected; ++i) {
        if (nivu::decode(&state, &codePoint, static_cast<unsigned char>(text[i])) == complete)
            return i + 1;
    }
    return 0;
}

/// One stray byte would give the whole label of a field the length 0.
nivu::String validText(std::string_view bytes) {
    std::string text;
    while (!bytes.empty()) {
        const std::size_t size = firstCharacterSize(bytes);
        text += size == 0 ? itf::replacement.text : bytes.substr(0, size);
        // A rejected byte is dropped alone, so decoding resumes right behind it; at least one byte
        // goes in each round, or the loop would not end.
        bytes.remove_prefix(std::max<std::size_t>(size, 1));
    }
    return text;
}

}  // namespace

bool ItfLines::readLine() {
    if (failed())
        return false;
    if (lineNumber < Limits<int>::max())
        ++lineNumber;
    // Takes at most `maxLineBytes` bytes; a longer line comes in pieces, each counted as a line.
    if (!std::fgets(buffer, sizeof buffer, file.get())) {
        if (!std::feof(file.get()))
            setError(ItfReader::CannotReadFile);
        return false;
    }
    rest = line();
    return true;
}

std::optional<nivu::Point> ItfLines::point() const {
    // Starts at the buffer, not at `rest`, so the tokens of the line can still be read afterwards.
    const char* text = buffer;
    const std::optional<float> x = takeFloat(text);
    const std::optional<float> y = takeFloat(text);
    return x && y ? std::optional(nivu::Point(*x, *y)) : std::nullopt;
}

std::string_view ItfLines::nextToken() {
    rest.remove_prefix(std::min(rest.find_first_not_of(itf::separators), rest.size()));
    const std::string_view token = rest.substr(0, rest.find_first_of(itf::separators));
    // Drops the separator too: "12 34" gives "12" and leaves "34". The minimum covers a token that
    // ends the line.
    rest.remove_prefix(std::min(token.size() + 1, rest.size()));
    return token;
}

nivu::String ItfLines::parseString(bool required) {
    std::string_view text = rest.substr(0, rest.find_first_of(itf::lineEnds));
    // For a text of blanks alone the search gives npos, and npos + 1 wraps to 0, which leaves the
    // empty text.
    text = text.substr(0, text.find_last_not_of(itf::blanks) + 1);
    rest = std::string_view();
    if (text.empty() && required)
        setError(ItfReader::MissingStringValue);
    return validText(text);
}

nivu::String ItfLines::parseWord() {
    const std::string_view token = nextToken();
    if (token.empty())
        setError(ItfReader::MissingWordValue);
    return validText(token);
}

std::int32_t ItfLines::parseInt() {
    return static_cast<std::int32_t>(
        parseInteger(Limits<std::int32_t>::min(), Limits<std::int32_t>::max()));
}

std::uint32_t ItfLines::parseUInt() {
    // Also with a sign, as Java prints a colour: -1 has all bits set.
    return static_cast<std::uint32_t>(
        parseInteger(Limits<std::int32_t>::min(), Limits<std::uint32_t>::max()));
}

std::int64_t ItfLines::parseMilliseconds() {
    return parseInteger(Limits<std::int64_t>::min(), Limits<std::int64_t>::max());
}

float ItfLines::parseFloat(bool required) {
    const std::string_view token = nextToken();
    const std::optional<float> value = toFloat(token);
    if (token.empty() && required)
        setError(ItfReader::MissingFloatValue);
    if (!token.empty() && !value)
        setError(ItfReader::InvalidFloatValue, std::string(token));
    return value.value_or(0);
}

float ItfLines::parseFloatOrWord(nivu::String& word) {
    const std::string_view token = nextToken();
    const std::optional<float> value = toFloat(token);
    if (token.empty())
        setError(ItfReader::MissingFloatValue);
    else if (!value)
        word = validText(token);
    return value.value_or(0);
}

void ItfLines::setError(ItfReader::Error code, const nivu::String& message) {
    lastError = {lineNumber, code, message};
}

std::int64_t ItfLines::parseInteger(std::int64_t least, std::int64_t most) {
    const std::string token(nextToken());
    if (token.empty()) {
        setError(ItfReader::MissingIntegerValue);
        return 0;
    }
    char* end = nullptr;
    // strtoll sets errno on overflow but doesn't reset it on success. For milliseconds this is the
    // only range check that can act, as `least` and `most` span the whole type; for `parseInt`,
    // 3000000000 fails against `most`.
    errno = 0;
    const long long value = std::strtoll(token.c_str(), &end, 10);
    if (end == token.c_str() || errno == ERANGE || value < least || value > most) {
        setError(ItfReader::InvalidIntegerValue, token);
        return 0;
    }
    return value;
}

}  // namespace kx
