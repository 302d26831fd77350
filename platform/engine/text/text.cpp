/*
 * Carries text between the callers' buffers and the engine, and converts between UTF-8 and code
 * points. Incoming strings are checked and viewed in place, while results go out through
 * giveCount, which also tells callers how much room they need. Malformed text doesn't fail but
 * turns into U+FFFD. UTF-8 is the one charset that can be created, so Charset has no fields of its
 * own.
 */
#include <algorithm>
#include <cstring>

#include "module.h"

namespace kelantor {

namespace {

class Charset : public Object {
public:
    explicit Charset(const _kxCharsetInitializer& initializer) : Object(type::charset) {
        // The name may fill its array without a closing zero, hence the bounded length. The
        // comparison is exact: "utf-8" is refused.
        if (std::string_view(initializer.name,
                             strnlen(initializer.name, sizeof initializer.name)) != "UTF-8")
            throw Failure{error::noSuchElement};
    }
};

void checkCharset(Reference charset) {
    if (charset)
        objectOf<Charset>(charset);
}

/// Sets the count; true when there is a buffer to fill.
template <class Count>
bool giveCount(bool hasBuffer, Count& count, size_t needed) {
    // Negative counts must be caught before the cast, which would turn them into huge sizes. For 6
    // bytes a buffer of 4 fails and its count stays; without a buffer the count becomes 6 and
    // nothing is copied.
    if (hasBuffer && (count < Count{0} || static_cast<size_t>(count) < needed))
        throw Failure{error::invalidUserBuffer};
    count = static_cast<Count>(needed);
    return hasBuffer;
}

constexpr char32_t replacementCharacter = 0xFFFD;

bool isCharacter(char32_t codePoint) {
    const bool isSurrogate = codePoint >= 0xD800 && codePoint < 0xE000;
    return codePoint <= 0x10FFFF && !isSurrogate;
}

}  // namespace

std::string_view textOf(Reference charset, const _kxString* text) {
    checkCharset(charset);
    // A null pointer passes only with a count of 0; a count of -1 means that the text ends at a
    // zero byte.
    if (!text || (!text->bytes && text->byteCount != 0) || text->byteCount < -1)
        throw Failure{error::invalidArgument};
    // The view points into the caller's memory and must not outlive it.
    return {text->bytes, text->byteCount == -1 ? strlen(text->bytes) : size_t(text->byteCount)};
}

void giveText(Reference charset, _kxString* target, std::string_view text) {
    checkCharset(charset);
    if (!target)
        throw Failure{error::invalidUserBuffer};
    if (giveCount(target->bytes, target->byteCount, text.size()))
        std::copy(text.begin(), text.end(), target->bytes);
}

void giveRange(_kxInputRange* target, std::span<const _kxRangeElement> range) {
    if (!target)
        throw Failure{error::invalidUserBuffer};
    if (giveCount(target->elements, target->count, range.size()))
        std::copy(range.begin(), range.end(), target->elements);
}

char32_t nextCodePoint(std::string_view text, size_t& position) {
    // The position must lie before the end. It moves on by at least one byte, so loops over a text
    // come to an end.
    const auto lead = static_cast<unsigned char>(text[position++]);
    if (lead < 0x80)
        return lead;
    const size_t following = lead < 0xC0   ? 0
                             : lead < 0xE0 ? 1
                             : lead < 0xF0 ? 2
                             : lead < 0xF8 ? 3
                                           : 0;
    // After a fault only the lead byte is used up, and the bytes behind it are read afresh.
    if (following == 0 || text.size() - position < following)
        return replacementCharacter;
    // Keeps the payload bits of the lead: E2 82 AC starts with 2 and grows to 0x82 and then
    // 0x20AC.
    char32_t character = lead & (0x3F >> following);
    for (const char byte : text.substr(position, following)) {
        if ((byte & 0xC0) != 0x80)
            return replacementCharacter;
        character = character << 6 | (byte & 0x3F);
    }
    // Refuses forms longer than needed: C0 80 would give 0, but two bytes must give at least 0x80.
    constexpr char32_t smallest[] = {0, 0x80, 0x800, 0x10000};
    if (character < smallest[following] || !isCharacter(character))
        return replacementCharacter;
    position += following;
    return character;
}

std::u32string codePointsOf(std::string_view text) {
    std::u32string codePoints;
    for (size_t position = 0; position < text.size();)
        codePoints += nextCodePoint(text, position);
    return codePoints;
}

std::string textOf(std::u32string_view codePoints) {
    std::string text;
    for (char32_t character : codePoints) {
        if (!isCharacter(character))
            character = replacementCharacter;
        if (character < 0x80) {
            text += static_cast<char>(character);
            continue;
        }
        const int following = character < 0x800 ? 1 : character < 0x10000 ? 2 : 3;
        // The cast keeps the low byte, with the length marks and the top bits: for 0x20AC, E0 and
        // 2 make E2.
        text += static_cast<char>(0xFF00 >> (following + 1) | character >> 6 * following);
        for (int k = following - 1; k >= 0; --k)
            text += static_cast<char>(0x80 | (character >> 6 * k & 0x3F));
    }
    return text;
}

constexpr TypeEntry types[] = {
    {.number = type::charset, .createFrom = createFrom<Charset, _kxCharsetInitializer>},
};

// A const at namespace level is local to its source file unless it is first declared extern.
extern const Module textModule;
const Module textModule = {types, {}};

}  // namespace kelantor
