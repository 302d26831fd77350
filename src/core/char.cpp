/*
 * Decodes UTF-8 with a table-driven state machine and sorts characters into classes by code point.
 * Both the constructor from text and the readers of a packed word feed bytes to `decode` until its
 * state is complete or rejected. The class tests, the spacing and glyph form rules and the change
 * of width first unpack the word to a code point, then compare it with ranges or look it up in the
 * bidi database. An invalid word unpacks to code point 0, which lies in none of the ranges listed
 * here. The case and bracket conversions skip decoding and compare the packed word itself.
 */
#include "core/char.h"

#include <array>
#include <initializer_list>
#include <string_view>

namespace nivu {
namespace {

struct Range {
    std::uint32_t first, last;
};

// Both ends of a range belong to it, so a single character is written as a range with equal ends.
constexpr bool isWithin(std::uint32_t codePoint, std::initializer_list<Range> ranges) {
    for (const Range& range : ranges)
        if (codePoint >= range.first && codePoint <= range.last)
            return true;
    return false;
}

// The decoder's states are named after what must follow.
enum DecoderState : std::uint8_t {
    // Complete must stay 0 and Rejected 1, as the header promises callers. The decoding loops also
    // rely on every state above Rejected meaning that more bytes are needed.
    Complete,
    Rejected,
    OneMore,
    TwoMore,
    TwoMoreAfterE0,
    TwoMoreAfterED,
    ThreeMoreAfterF0,
    ThreeMore,
    ThreeMoreAfterF4
};
// The width of one row of next states. Classes run from 0 to 11, and 256 byte classes plus 9
// states of 16 entries make the 400 entries of the table.
constexpr std::size_t byteClassesCount = 16;

/// The class of each byte, then a row of next states for each state. A lead byte's class also
/// says how many of its high bits are no part of the code point.
constexpr std::array<std::uint8_t, 400> makeDecoderTable() {
    std::array<std::uint8_t, 400> table{};
    // Continuation bytes are split into three classes, 0x80-0x8F, 0x90-0x9F and 0xA0-0xBF, because
    // some lead bytes accept only part of them. Class 8 holds bytes that can't occur in valid
    // UTF-8; no move mentions it, so it leads to rejection from every state.
    const struct {
        std::size_t first, last;
        std::uint8_t byteClass;
    } classes[] = {{0x00, 0x7F, 0}, {0x80, 0x8F, 1}, {0x90, 0x9F, 9},  {0xA0, 0xBF, 7},
                   {0xC0, 0xC1, 8}, {0xC2, 0xDF, 2}, {0xE0, 0xE0, 10}, {0xE1, 0xEC, 3},
                   {0xED, 0xED, 4}, {0xEE, 0xEF, 3}, {0xF0, 0xF0, 11}, {0xF1, 0xF3, 6},
                   {0xF4, 0xF4, 5}, {0xF5, 0xFF, 8}};
    for (const auto& range : classes)
        for (std::size_t byte = range.first; byte <= range.last; ++byte)
            table[byte] = range.byteClass;

    // The special states narrow the second byte. After E0 it must be at least 0xA0 and after F0 at
    // least 0x90, which shuts out overlong forms; after ED it is at most 0x9F, which shuts out
    // surrogates; after F4 it is at most 0x8F, which keeps the result within U+10FFFF.
    const struct {
        DecoderState from;
        std::uint8_t byteClass;
        DecoderState to;
    } moves[] = {{Complete, 0, Complete},         {Complete, 2, OneMore},
                 {Complete, 3, TwoMore},          {Complete, 4, TwoMoreAfterED},
                 {Complete, 5, ThreeMoreAfterF4}, {Complete, 6, ThreeMore},
                 {Complete, 10, TwoMoreAfterE0},  {Complete, 11, ThreeMoreAfterF0},
                 {OneMore, 1, Complete},          {OneMore, 7, Complete},
                 {OneMore, 9, Complete},          {TwoMore, 1, OneMore},
                 {TwoMore, 7, OneMore},           {TwoMore, 9, OneMore},
                 {TwoMoreAfterE0, 7, OneMore},    {TwoMoreAfterED, 1, OneMore},
                 {TwoMoreAfterED, 9, OneMore},    {ThreeMoreAfterF0, 7, TwoMore},
                 {ThreeMoreAfterF0, 9, TwoMore},  {ThreeMore, 1, TwoMore},
                 {ThreeMore, 7, TwoMore},         {ThreeMore, 9, TwoMore},
                 {ThreeMoreAfterF4, 1, TwoMore}};
    // Must come before the moves are written: an entry left at zero would mean Complete, so a
    // broken sequence would be accepted. Rejected has no moves of its own, which makes it final.
    for (std::size_t i = 256; i < table.size(); ++i)
        table[i] = Rejected;
    for (const auto& move : moves)
        table[256 + move.from * byteClassesCount + move.byteClass] = move.to;
    return table;
}

constexpr std::array<std::uint8_t, 400> decoderTable = makeDecoderTable();

// The defaults stand for an invalid sequence. The null character also has code point 0 but a byte
// count of 1, so only the count tells the two apart.
struct Sequence {
    std::uint32_t codePoint = 0;
    int byteCount = 0;
};

/// The sequence that begins the word; no bytes when it is not valid.
Sequence firstSequence(std::uint32_t word) {
    std::uint32_t state = Complete;
    Sequence sequence;
    // Ends after four bytes at the latest. A sequence cut short meets the zero bytes shifted in
    // from above and is rejected. For the word 0xA9C3, byte C3 gives 3 and asks for one more, then
    // A9 gives 3 << 6 | 0x29 = 0xE9 with a count of 2.
    do {
        decode(&state, &sequence.codePoint, word & 0xFF);
        word >>= 8;
        ++sequence.byteCount;
    } while (state > Rejected);
    return state == Complete ? sequence : Sequence();
}

// The distance from an ASCII character to its full-width form: U+FF01 less U+0021.
constexpr std::uint32_t fullWidthShift = 0xFEE0;

}  // namespace

std::uint32_t decode(std::uint32_t* state, std::uint32_t* codePoint, std::uint32_t byte) {
    // The code point is worked out before the state moves on, since the old state tells a lead
    // byte from a continuation byte. A lead byte is masked by its class: E4 has class 3, so 0xFF
    // >> 3 leaves 4. The code point means something only once the state is Complete.
    const std::uint32_t byteClass = decoderTable[byte & 0xFF];
    *codePoint = *state == Complete ? (0xFFu >> byteClass) & byte : (byte & 0x3F) | *codePoint << 6;
    *state = decoderTable[256 + *state * byteClassesCount + byteClass];
    return *state;
}

Char::Char(const char* utf8) {
    if (!utf8)
        return;
    std::uint32_t state = Complete;
    std::uint32_t codePoint = 0;
    // Never reads past the terminator: a zero byte completes at the start and is rejected inside a
    // sequence.
    do
        decode(&state, &codePoint, static_cast<unsigned char>(*utf8++));
    while (state > Rejected);
    if (state == Complete)
        *this = fromUnicode(codePoint);
}

std::uint32_t Char::unicode() const {
    return firstSequence(word).codePoint;
}

int Char::byteCount() const {
    return firstSequence(word).byteCount;
}

bidi::BidiClass Char::bidiClass() const {
    // The index is used as it comes, with no test for a negative one as for brackets. An invalid
    // word is looked up as code point 0.
    const int index = bidi::UnicodeDatabase::bidiClassIndex(unicode());
    return static_cast<bidi::BidiClass>(bidi::UnicodeDatabase::bidiClassesDb[index].bidiClass);
}

// Classes overlap, so one character can answer true to several types: U+3001 is both a full-size
// character and CJK punctuation.
bool Char::is(Type type) const {
    const std::uint32_t code = unicode();
    const auto bracketKind = [code] {
        const int index = bidi::UnicodeDatabase::bracketIndex(code);
        return index < 0 ? '\0' : bidi::UnicodeDatabase::bracketsDb[index].kind;
    };
    switch (type) {
        case Digit:
            return isWithin(code, {{'0', '9'}});
        case CJKFullSizeCharacter:
            return isWithin(code, {{0xFF00, 0xFF60},
                                   {0x4E00, 0x9FFF},
                                   {0x3000, 0x318F},
                                   {0x3400, 0x4DBF},
                                   {0x31A0, 0x31BF},
                                   {0x1100, 0x11FF},
                                   {0xAC00, 0xD7AF},
                                   {0x31F0, 0x31FF}});
        case CJKPunctuation:
            return isWithin(code, {{0x3000, 0x303F},
                                   {0xFF01, 0xFF0F},
                                   {0xFF1A, 0xFF20},
                                   {0xFF3B, 0xFF40},
                                   {0xFF5B, 0xFF65}});
        case CJCharacter:
            // The full-size ranges without the Hangul blocks; the Chinese ones below leave out
            // kana as well.
            return isWithin(code, {{0xFF00, 0xFF60},
                                   {0x4E00, 0x9FFF},
                                   {0x3000, 0x312F},
                                   {0x3400, 0x4DBF},
                                   {0x31A0, 0x31BF},
                                   {0x31F0, 0x31FF}});
        case ChineseCharacter:
            return isWithin(code, {{0xFF00, 0xFF60},
                                   {0x4E00, 0x9FFF},
                                   {0x3000, 0x303F},
                                   {0x3400, 0x4DBF},
                                   {0x3100, 0x312F},
                                   {0x31A0, 0x31BF}});
        case ArabicLetter:
            // The first block also holds the Arabic digits and punctuation, so code that wants
            // letters alone must test for those first, as `has` does.
            return isWithin(
                code, {{0x0600, 0x06FF}, {0x0750, 0x077F}, {0xFB50, 0xFDFF}, {0xFE70, 0xFEFC}});
        case ArabicDigit:
            return isWithin(code, {{0x0660, 0x0669}, {0x06F0, 0x06F9}});
        case ArabicPunctuation:
            return isWithin(code, {{0x0608, 0x060F},
                                   {0x061B, 0x061B},
                                   {0x061E, 0x061F},
                                   {0x066A, 0x066D},
                                   {0x06D4, 0x06D4}});
        case LatinLetter:
            // The gaps at U+00D7 and U+00F7 are the multiplication and division signs, which count
            // as punctuation.
            return isWithin(code, {{'A', 'Z'},
                                   {'a', 'z'},
                                   {0x00C0, 0x00D6},
                                   {0x00D8, 0x00F6},
                                   {0x00F8, 0x02AF},
                                   {0x1E00, 0x1EFF}});
        case LatinPunctuation:
            return isWithin(code, {{0x21, 0x2F},
                                   {0x3A, 0x40},
                                   {0x5B, 0x60},
                                   {0x7B, 0x7E},
                                   {0xA1, 0xBF},
                                   {0xD7, 0xD7},
                                   {0xF7, 0xF7}});
        case CyrillicLetter:
            return isWithin(code, {{0x0400, 0x0525}});
        case GreekLetter:
            return isWithin(code, {{0x0370, 0x03FF}});
        case HebrewLetter:
            return isWithin(code, {{0x0591, 0x05F4}});
        case ThaiLetter:
            return isWithin(code, {{0x0E00, 0x0E7F}});
        case ThaiPunctuation:
            return isWithin(
                code, {{0x0E2F, 0x0E2F}, {0x0E46, 0x0E46}, {0x0E4F, 0x0E4F}, {0x0E5A, 0x0E5B}});
        case ThaiDigit:
            return isWithin(code, {{0x0E50, 0x0E59}});
        case StretchableHalfSizePunctuation:
            return isWithin(code, {{0x21, 0x2F}, {0x3A, 0x3F}, {0x5B, 0x60}, {0x7B, 0x7E}});
        case StretchableHalfSizeSymbol:
            // Printable ASCII without the space and the @ sign. `toAlternateSized` converts
            // exactly these.
            return isWithin(code, {{0x21, 0x3F}, {0x41, 0x7E}});
        case Spacing:
            return code == 0x20 || code == 0x3000;
        case CircledCharacter:
            return isWithin(code, {{0x2460, 0x24FF}});
        case MirroredSymbol:
            return bidi::UnicodeDatabase::mirroredIndex(code) >= 0;
        case UnsortedSymbol:
            return isWithin(code, {{0xFF5B, 0xFF65}, {0x2001, 0x22FE}});
        case EnglishCharacter:
            return isWithin(code, {{'A', 'Z'}, {'a', 'z'}, {'*', '9'}, {'?', '?'}, {'!', '!'}});
        case RightToLeftCharacter:
            switch (bidiClass()) {
                case bidi::R:
                case bidi::AL:
                case bidi::RLO:
                case bidi::RLE:
                    return true;
                default:
                    return false;
            }
        case LeftToRightCharacter:
            switch (bidiClass()) {
                case bidi::L:
                case bidi::LRO:
                case bidi::LRE:
                    return true;
                default:
                    return false;
            }
        case NeutralCharacter:
            // Whatever has no listed direction, so European digits are neutral here too.
            return !is(RightToLeftCharacter) && !is(LeftToRightCharacter);
        case BidiMarker:
            return isWithin(code, {{LRE_unicode, RLO_unicode},
                                   {LRM_unicode, RLM_unicode},
                                   {LRI_unicode, RLI_unicode}});
        case OpeningBracketSymbol:
            return bracketKind() == 'o';
        case ClosingBracketSymbol:
            return bracketKind() == 'c';
        case PairedBracketSymbol:
            return bracketKind() != '\0';
    }
    // Reached only with a value that is no enumerator.
    return false;
}

// Exactly one form is true for each character. U+0627 has two forms and U+0628 all; characters
// outside Arabic also end up with all forms, so callers should know that they hold an Arabic
// letter.
bool Char::has(GlyphForm form) const {
    const std::uint32_t code = unicode();
    if (is(ArabicDigit) || is(ArabicPunctuation) || code == 0x0621 || code == 0x0629)
        return form == OnlyOneForm;
    const bool joinsOnlyToTheRight = isWithin(code, {{0x0622, 0x0625},
                                                     {0x0627, 0x0627},
                                                     {0x062F, 0x0632},
                                                     {0x0648, 0x0648},
                                                     {0x0671, 0x0677},
                                                     {0x0688, 0x0699},
                                                     {0x06C4, 0x06CB},
                                                     {0x06CF, 0x06CF},
                                                     {0x06EE, 0x06EF}});
    return form == (joinsOnlyToTheRight ? TwoForms : AllForms);
}

bool Char::prefers(SpacingPref preference, bool spacedSentenceEnds) const {
    constexpr std::u32string_view noSpaceAround = U"\n-_";
    constexpr std::u32string_view opening =
        U"(<[{\u00A1\u00AB\u00BF\u201E\u2264\u3008\u300A\u300C\u3010\u3014\u3016";
    constexpr std::u32string_view closing =
        U"!\"'),.:;>?]}\u00BB\u037E\u060C\u061B\u061E\u061F\u066B\u201D\u203B\u2265"
        U"\u3001\u3002\u3009\u300B\u300D\u3011\u3015\u3017\u30FB";
    constexpr std::u32string_view sentenceEnds = U"!?:;";
    constexpr std::uint32_t tamilVirama = 0x0BCD;

    const char32_t code = unicode();
    // These characters want no space on either side, so the preference isn't looked at.
    if (isWithin(code, {{0xFF00, 0xFF65}, {0x4E00, 0x9FFF}, {0x3400, 0x4DBF}}) ||
        noSpaceAround.find(code) != noSpaceAround.npos)
        return true;
    if (preference == NoSpaceAfter)
        return opening.find(code) != opening.npos;
    // Must precede the search in `closing`, which holds the same four marks. The flag has no
    // effect on NoSpaceAfter.
    if (spacedSentenceEnds && sentenceEnds.find(code) != sentenceEnds.npos)
        return false;
    return code == tamilVirama || closing.find(code) != closing.npos;
}

Char Char::toLower() const {
    // An ASCII character's packed word equals its code point, and longer sequences give words far
    // above this range.
    return isWithin(word, {{'A', 'Z'}}) ? Char(word + 'a' - 'A') : *this;
}

Char Char::toUpper() const {
    return isWithin(word, {{'a', 'z'}}) ? Char(word + 'A' - 'a') : *this;
}

Char Char::toMirrored() const {
    constexpr std::u32string_view pairs = U"()[]{}<>";
    const std::size_t place = pairs.find(word);
    // Partners sit side by side from an even place, so flipping the lowest bit swaps them: [ at 2
    // gives ] at 3, and back.
    return place == pairs.npos ? *this : Char(static_cast<std::uint32_t>(pairs[place ^ 1]));
}

Char Char::toAlternateSized() const {
    const std::uint32_t code = unicode();
    if (code >= fullWidthShift) {
        // U+FF21 becomes 0x41, the letter A. A difference that is no such symbol leaves the
        // character unchanged, as with U+FF20, the full-width @ sign.
        const Char halfSize = fromUnicode(code - fullWidthShift);
        return halfSize.is(StretchableHalfSizeSymbol) ? halfSize : *this;
    }
    return is(StretchableHalfSizeSymbol) ? fromUnicode(code + fullWidthShift) : *this;
}

}  // namespace nivu
