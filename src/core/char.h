#pragma once

#include <cstdint>

#include "core/unicodedatabase.h"

// One Unicode character, the classes that it belongs to, and its decoding from UTF-8.

namespace nivu {

/// One step of the UTF-8 decoder: takes the next byte into state and code point and returns the
/// new state. State 0 is "complete" and the start, 1 is "rejected" and final.
std::uint32_t decode(std::uint32_t* state, std::uint32_t* codePoint, std::uint32_t byte);

/// One Unicode character, held as its UTF-8 bytes in a word (first byte lowest).
class Char {
public:
    enum Type : unsigned int {
        Digit = 0,
        CJKFullSizeCharacter,
        CJKPunctuation,
        CJCharacter,
        ChineseCharacter,
        ArabicLetter,
        ArabicDigit,
        ArabicPunctuation,
        LatinLetter,
        LatinPunctuation,
        CyrillicLetter,
        GreekLetter,
        HebrewLetter,
        ThaiLetter,
        ThaiPunctuation,
        ThaiDigit,
        StretchableHalfSizePunctuation,
        StretchableHalfSizeSymbol,
        Spacing,
        CircledCharacter,
        MirroredSymbol,
        UnsortedSymbol,
        EnglishCharacter,
        RightToLeftCharacter,
        LeftToRightCharacter,
        NeutralCharacter,
        BidiMarker,
        OpeningBracketSymbol,
        ClosingBracketSymbol,
        PairedBracketSymbol
    };
    enum GlyphForm : int { OnlyOneForm = 0, TwoForms, AllForms };
    enum SpacingPref : int { NoSpaceAfter = 0, NoSpaceBefore };

    constexpr Char() = default;
    /// The first character of the text; the null character for null, empty or invalid text.
    Char(const char* utf8);
    constexpr Char(char byte) : word(static_cast<unsigned char>(byte)) {}
    constexpr Char(unsigned char byte) : word(byte) {}
    /// The packed UTF-8 word itself; for code points use `fromUnicode`.
    constexpr Char(int packed) : word(static_cast<std::uint32_t>(packed)) {}
    constexpr Char(unsigned int packed) : word(packed) {}

    /// The null character for surrogates and values above U+10FFFF.
    static constexpr Char fromUnicode(std::uint32_t codePoint) {
        if (codePoint < 0x80)
            return Char(codePoint);
        if (codePoint < 0x800)
            return Char(0xC0u | codePoint >> 6 | (0x80u | (codePoint & 0x3F)) << 8);
        if (codePoint > 0x10FFFF || (codePoint >= 0xD800 && codePoint <= 0xDFFF))
            return Char();
        if (codePoint < 0x10000)
            return Char(0xE0u | codePoint >> 12 | (0x80u | (codePoint >> 6 & 0x3F)) << 8 |
                        (0x80u | (codePoint & 0x3F)) << 16);
        return Char(0xF0u | codePoint >> 18 | (0x80u | (codePoint >> 12 & 0x3F)) << 8 |
                    (0x80u | (codePoint >> 6 & 0x3F)) << 16 | (0x80u | (codePoint & 0x3F)) << 24);
    }

    /// 0 for the null character and for a word that begins with no valid sequence.
    std::uint32_t unicode() const;
    /// 1 for the null character, 0 for a word that begins with no valid sequence.
    int byteCount() const;
    /// The packed UTF-8 word.
    constexpr std::uint32_t packed() const { return word; }
    constexpr bool isNull() const { return word == 0; }

    bidi::BidiClass bidiClass() const;
    bool is(Type type) const;
    bool isDigit() const { return is(Digit); }
    bool isCJKFullSizeCharacter() const { return is(CJKFullSizeCharacter); }
    bool isCJKPunctuation() const { return is(CJKPunctuation); }
    bool isCJCharacter() const { return is(CJCharacter); }
    bool isChineseCharacter() const { return is(ChineseCharacter); }
    bool isArabicLetter() const { return is(ArabicLetter); }
    bool isArabicDigit() const { return is(ArabicDigit); }
    bool isArabicPunctuation() const { return is(ArabicPunctuation); }
    bool isLatinLetter() const { return is(LatinLetter); }
    bool isLatinPunctuation() const { return is(LatinPunctuation); }
    bool isCyrillicLetter() const { return is(CyrillicLetter); }
    bool isGreekLetter() const { return is(GreekLetter); }
    bool isHebrewLetter() const { return is(HebrewLetter); }
    bool isThaiLetter() const { return is(ThaiLetter); }
    bool isThaiPunctuation() const { return is(ThaiPunctuation); }
    bool isThaiDigit() const { return is(ThaiDigit); }
    bool isStretchableHalfSizePunctuation() const { return is(StretchableHalfSizePunctuation); }
    bool isStretchableHalfSizeSymbol() const { return is(StretchableHalfSizeSymbol); }
    bool isSpacing() const { return is(Spacing); }
    bool isCircledCharacter() const { return is(CircledCharacter); }
    bool isMirroredSymbol() const { return is(MirroredSymbol); }
    bool isUnsortedSymbol() const { return is(UnsortedSymbol); }
    bool isEnglishCharacter() const { return is(EnglishCharacter); }
    bool isRightToLeftCharacter() const { return is(RightToLeftCharacter); }
    bool isOpeningBracketSymbol() const { return is(OpeningBracketSymbol); }
    bool isClosingBracketSymbol() const { return is(ClosingBracketSymbol); }
    bool isPairedBracketSymbol() const { return is(PairedBracketSymbol); }

    /// How many Arabic glyph forms the character has.
    bool has(GlyphForm form) const;
    bool hasOnlyOneForm() const { return has(OnlyOneForm); }
    bool hasAllForms() const { return has(AllForms); }

    /// Whether the character wants no space on that side. With `spacedSentenceEnds` the marks
    /// ! ? : ; accept a space before them.
    bool prefers(SpacingPref preference, bool spacedSentenceEnds) const;

    /// ASCII letters only.
    Char toLower() const;
    Char toUpper() const;
    /// ASCII brackets only; the full table is `bidi::UnicodeDatabase::mirroredDb`.
    Char toMirrored() const;
    /// From an ASCII character to its full-width form and back.
    Char toAlternateSized() const;

    friend constexpr bool operator==(Char a, Char b) { return a.word == b.word; }

    // Named characters, each with its code point beside it.
    static const Char openSurrounding, closeSurrounding;
    static const Char gestureLeft, gestureRight, gestureDownThenLeft, gestureDownThenRight;
#define NIVU_NAMED_CHARS(X)                                         \
    X(degreeSign, degreeSign_unicode, 0x00B0)                       \
    X(multiplicationSign, multiplicationSign_unicode, 0x00D7)       \
    X(divisionSign, divisionSign_unicode, 0x00F7)                   \
    X(divisionSlash, divisionSlash_unicode, 0x2215)                 \
    X(fractionSlash, fractionSlash_unicode, 0x2044)                 \
    X(PI, PI_unicode, 0x03A0)                                       \
    X(pi, pi_unicode, 0x03C0)                                       \
    X(varphi, varphi_unicode, 0x03C6)                               \
    X(phi, phi_unicode, 0x03D5)                                     \
    X(squareRoot, squareRoot_unicode, 0x221A)                       \
    X(horizontalEllipsis, horizontalEllipsis_unicode, 0x2026)       \
    X(hanFirst, hanOne_unicode, 0x4E00)                             \
    X(replacementChar, replacementChar_unicode, 0xFFFD)             \
    X(integralSign, integralSign_unicode, 0x222B)                   \
    X(dblIntegralSign, dblIntegralSign_unicode, 0x222C)             \
    X(tplIntegralSign, tplIntegralSign_unicode, 0x222D)             \
    X(surfIntegralSign, surfIntegralSign_unicode, 0x222E)           \
    X(dblSurfIntegralSign, dblSurfIntegralSign_unicode, 0x222F)     \
    X(tplSurfIntegralSign, tplSurfIntegralSign_unicode, 0x2230)     \
    X(vectorSign, vectorSign_unicode, 0x2192)                       \
    X(absoluteValue, absoluteSign_unicode, 0x007C)                  \
    X(parallelTo, parallelTo_unicode, 0x2225)                       \
    X(almostEqualTo, almostEqualTo_unicode, 0x2248)                 \
    X(asymptoticallyEqualTo, asymptoticallyEqualTo_unicode, 0x2243) \
    X(notEqualTo, notEqualTo_unicode, 0x2260)                       \
    X(identicalTo, identicalTo_unicode, 0x2261)                     \
    X(notIdenticalTo, notIdenticalTo_unicode, 0x2262)               \
    X(lessThanOrEqualTo, lessThanOrEqualTo_unicode, 0x2264)         \
    X(greaterThanOrEqualTo, greaterThanOrEqualTo_unicode, 0x2265)   \
    X(muchLessThan, muchLessThan_unicode, 0x226A)                   \
    X(muchGreaterThan, muchGreaterThan_unicode, 0x226B)             \
    X(leftwardsDoubleArrow, leftwardsDoubleArrow_unicode, 0x21D0)   \
    X(rightwardsDoubleArrow, rightwardsDoubleArrow_unicode, 0x21D2) \
    X(leftRightDoubleArrow, leftRightDoubleArrow_unicode, 0x21D4)   \
    X(LRE, LRE_unicode, 0x202A)                                     \
    X(RLE, RLE_unicode, 0x202B)                                     \
    X(PDF, PDF_unicode, 0x202C)                                     \
    X(LRO, LRO_unicode, 0x202D)                                     \
    X(RLO, RLO_unicode, 0x202E)                                     \
    X(LRM, LRM_unicode, 0x200E)                                     \
    X(RLM, RLM_unicode, 0x200F)                                     \
    X(ALM, ALM_unicode, 0x061C)                                     \
    X(LRI, LRI_unicode, 0x2066)                                     \
    X(RLI, RLI_unicode, 0x2067)                                     \
    X(FSI, FSI_unicode, 0x2068)                                     \
    X(PDI, PDI_unicode, 0x2069)
#define NIVU_DECLARE_CHAR(name, codePointName, codePoint)    \
    static constexpr unsigned int codePointName = codePoint; \
    static const Char name;
    NIVU_NAMED_CHARS(NIVU_DECLARE_CHAR)
#undef NIVU_DECLARE_CHAR

private:
    std::uint32_t word = 0;
};

inline constexpr Char Char::openSurrounding = Char::fromUnicode(0xF0000);
inline constexpr Char Char::closeSurrounding = Char::fromUnicode(0xF0001);
inline constexpr Char Char::gestureLeft = Char::fromUnicode(0xF0002);
inline constexpr Char Char::gestureRight = Char::fromUnicode(0xF0003);
inline constexpr Char Char::gestureDownThenLeft = Char::fromUnicode(0xF0004);
inline constexpr Char Char::gestureDownThenRight = Char::fromUnicode(0xF0008);
#define NIVU_DEFINE_CHAR(name, codePointName, codePoint) \
    inline constexpr Char Char::name = Char::fromUnicode(codePoint);
NIVU_NAMED_CHARS(NIVU_DEFINE_CHAR)
#undef NIVU_DEFINE_CHAR
#undef NIVU_NAMED_CHARS

}  // namespace nivu
