/*
 * Checks how characters are decoded from UTF-8, classified and converted, and whether the Unicode
 * tables behind them can be searched. The decoder is fed byte by byte and compared after every
 * byte with judge(), which works out the verdict independently from the range of code points still
 * possible. The other tests run through tables of samples, many of them taken from just inside and
 * just outside a limit. Characters are mostly built with Char::fromUnicode, which has a test of
 * its own over the whole range of code points.
 */
#include "core/char.h"

#include <gtest/gtest.h>

#include <bit>
#include <random>
#include <string>
#include <vector>

#include "core/log.h"

using bidi::UnicodeDatabase;
using nivu::Char;

namespace {

// The numbers match the decoder's state: 0 after a complete character, 1 after a rejection. Any
// higher state means that more bytes are needed and is cut down to 2 before comparing.
enum Verdict { Complete = 0, Rejected = 1, Unfinished = 2 };

/// What the definition of UTF-8 says of the bytes since the last complete character: how long the
/// sequence is, which code points it can still stand for, and that it must be the shortest form.
Verdict judge(const std::vector<std::uint8_t>& bytes, std::uint32_t& codePoint) {
    // The leading ones of the first byte give the length: none for ASCII, two to four for longer
    // sequences. Exactly one marks a continuation byte, which cannot begin a character. There must
    // be at least one byte, and no more than the sequence needs, or the subtraction for the
    // missing bits would wrap around; the caller ensures this by starting anew after a complete
    // character and stopping at a rejection.
    const int leadingOnes = std::countl_one(bytes[0]);
    if (leadingOnes == 1 || leadingOnes > 4)
        return Rejected;
    const std::size_t length = leadingOnes == 0 ? 1 : static_cast<std::size_t>(leadingOnes);
    // Keeps the payload bits of the first byte. For 0xE2, with three leading ones, the mask is
    // 0x1F and 2 remains; for ASCII the mask is 0x7F.
    codePoint = bytes[0] & (0xFFu >> (leadingOnes + (leadingOnes == 0 ? 1 : 0)));
    for (std::size_t i = 1; i < bytes.size(); ++i) {
        if ((bytes[i] & 0xC0) != 0x80)
            return Rejected;
        codePoint = codePoint << 6 | (bytes[i] & 0x3F);
    }
    // Each byte still to come will add six bits. Filling them with zeros gives the lowest code
    // point that can result, filling them with ones the highest.
    const std::size_t missingBits = 6 * (length - bytes.size());
    // Indexed by length: the smallest code point that needs that many bytes. Anything below it
    // would be an overlong form.
    const std::uint32_t smallest[] = {0, 0, 0x80, 0x800, 0x10000};
    // After E0 80 the low end is raised to 0x800 while the high end is 0x3F, so the range is empty
    // and the sequence is rejected before its third byte. After F4 90 the low end is 0x110000,
    // above the cap of 0x10FFFF.
    const std::uint32_t low = std::max(codePoint << missingBits, smallest[length]);
    const std::uint32_t high = std::min(((codePoint + 1) << missingBits) - 1, 0x10FFFFu);
    // A range wholly within the surrogates is rejected as well: ED A0 leaves 0xD800 to 0xD83F. ED
    // alone still allows 0xD000 to 0xDFFF and so stays unfinished.
    if (low > high || (low >= 0xD800 && high <= 0xDFFF))
        return Rejected;
    return bytes.size() == length ? Complete : Unfinished;
}

// Surrogates have no UTF-8 form; they become the null character, which counts as one byte. The
// first number beyond Unicode becomes null too.
TEST(Utf8Decoder, EveryCodePoint) {
    for (std::uint32_t expected = 0; expected < 0x110000; ++expected) {
        const bool isSurrogate = expected >= 0xD800 && expected <= 0xDFFF;
        const Char character = Char::fromUnicode(expected);
        ASSERT_EQ(character.unicode(), isSurrogate ? 0 : expected);
        ASSERT_EQ(character.byteCount(), isSurrogate || expected < 0x80 ? 1
                                         : expected < 0x800             ? 2
                                         : expected < 0x10000           ? 3
                                                                        : 4);
    }
    EXPECT_TRUE(Char::fromUnicode(0x110000).isNull());
}

TEST(Utf8Decoder, RandomSequencesFollowTheDefinition) {
    // Mostly bytes beside the limits of what may follow what.
    const std::uint8_t telling[] = {0x00, 0x7F, 0x80, 0x8F, 0x90, 0x9F, 0xA0, 0xBF, 0xC0,
                                    0xC1, 0xC2, 0xDF, 0xE0, 0xE1, 0xEC, 0xED, 0xEE, 0xEF,
                                    0xF0, 0xF1, 0xF3, 0xF4, 0xF5, 0xF7, 0xF8, 0xFF};
    std::mt19937 random(7);
    for (int round = 0; round < 400000; ++round) {
        std::uint32_t state = 0;
        std::uint32_t decoded = 0;
        std::vector<std::uint8_t> sequence;
        // Six bytes are more than the longest character needs, so a round can run on into the next
        // character with the decoder's state carried over.
        for (int i = 0; i < 6; ++i) {
            // The two lowest bits decide between any byte, one time in four, and one from the
            // list; the bits from the eighth on supply the byte or the index.
            const std::uint32_t draw = random();
            const auto byte = static_cast<std::uint8_t>(
                draw % 4 == 0 ? draw >> 8 : telling[(draw >> 8) % std::size(telling)]);
            sequence.push_back(byte);
            std::uint32_t expected = 0;
            const Verdict verdict = judge(sequence, expected);
            nivu::decode(&state, &decoded, byte);
            // Comparing after every byte also proves that an error is noticed at the earliest byte
            // that makes the sequence impossible.
            ASSERT_EQ(std::min<std::uint32_t>(state, Unfinished), verdict)
                << testing::PrintToString(sequence);
            if (verdict == Complete) {
                ASSERT_EQ(decoded, expected) << testing::PrintToString(sequence);
                sequence.clear();
            } else if (verdict == Rejected) {
                // Even a plain ASCII letter does not bring the decoder out of the rejected state;
                // a caller has to reset the state itself.
                ASSERT_EQ(nivu::decode(&state, &decoded, 'a'), 1u) << "rejection is final";
                break;
            }
        }
    }
}

// Text that is empty, null, malformed or cut short reads as code point 0 with a byte count of 1.
TEST(Char, ReadsTheFirstCharacterOfAText) {
    const struct {
        const char* text;
        std::uint32_t codePoint;
        int byteCount;
    } cases[] = {{"éa", 0xE9, 2}, {"😀", 0x1F600, 4},  {"", 0, 1},
                 {"\x80", 0, 1},  {"\xE2\x82", 0, 1}, {nullptr, 0, 1}};
    for (const auto& c : cases) {
        EXPECT_EQ(Char(c.text).unicode(), c.codePoint);
        EXPECT_EQ(Char(c.text).byteCount(), c.byteCount);
    }
}

// The first byte of the sequence sits in the lowest byte of the number: é is C3 A9 in UTF-8 and
// therefore 0xA9C3. Its code point 0xE9, taken as packed bytes, is the start of an unfinished
// three-byte sequence, which gives code point 0 and, unlike broken text, a byte count of 0.
TEST(Char, NumbersArePackedBytesNotCodePoints) {
    EXPECT_EQ(Char(0x41), 'A');
    EXPECT_EQ(Char(0xA9C3u), Char("é"));
    EXPECT_EQ(Char(0xE9u).unicode(), 0u);
    EXPECT_EQ(Char(0xE9u).byteCount(), 0);
    EXPECT_EQ(Char(0x4241u).unicode(), 0x41u) << "what follows the first sequence is ignored";
}

TEST(Char, BelongsToClasses) {
    const struct {
        Char::Type type;
        // The others are near misses where possible: '/' and ':' stand directly beside '0' and
        // '9', and an Arabic zero is a digit of another class.
        std::u32string members, others;
    } cases[] = {
        {Char::Digit, U"09", U"/:٠"},
        {Char::CJKFullSizeCharacter, U"！一　ᄀ가ㇰㆎ", U"a｡㈀"},
        {Char::CJKPunctuation, U"　。！？［･", U"０Ａ一"},
        {Char::CJCharacter, U"一あア", U"가ㄱ"},
        {Char::ChineseCharacter, U"一。ㄅ", U"あ가"},
        {Char::ArabicLetter, U"اݐﭐﻼ", U"א\uFEFF"},
        {Char::ArabicDigit, U"٠٩۰۹", U"0٪"},
        {Char::ArabicPunctuation, U"،؛؟٪٭۔", U"؜ا"},
        {Char::LatinLetter, U"AzÀöøʯẀỿ", U"×÷ʰα"},
        {Char::LatinPunctuation, U"!/:@[`{~¡¿×÷", U"0A \u00A0"},
        {Char::CyrillicLetter, U"Ѐяԥ", U"Ԧσ"},
        {Char::GreekLetter, U"Ͱω", U"Ѐ"},
        {Char::HebrewLetter, U"\u0591א״", U"\u0590\u05F5"},
        {Char::ThaiLetter, U"ก๛", U"ກ"},
        {Char::ThaiPunctuation, U"ฯๆ๏๚๛", U"ก๐"},
        {Char::ThaiDigit, U"๐๙", U"๏๚"},
        {Char::StretchableHalfSizePunctuation, U"!/:?[`{~", U"@0A "},
        {Char::StretchableHalfSizeSymbol, U"!?Az~", U"@ \u007F"},
        {Char::Spacing, U" \u3000", U"\t\u00A0"},
        {Char::CircledCharacter, U"①⓿", U"⑊─"},
        {Char::MirroredSymbol, U"(<«≤", U"a|"},
        {Char::UnsortedSymbol, U"｛･\u2001⋾", U"\u2000⋿"},
        {Char::EnglishCharacter, U"Az09?!+,-./*", U"':@é"},
        {Char::RightToLeftCharacter, U"אا\u202E\u202B", U"a1٠"},
        {Char::LeftToRightCharacter, U"a一\u202D\u202A", U"א1"},
        {Char::NeutralCharacter, U"1 (٠\u202C", U"aא\u202A"},
        {Char::BidiMarker, U"\u202A\u202B\u202C\u202D\u202E\u200E\u200F\u2066\u2067",
         U"\u061C\u2068\u2069a"},
        {Char::OpeningBracketSymbol, U"([{<｢", U")>«"},
        {Char::ClosingBracketSymbol, U")]}>｣", U"(<»"},
        {Char::PairedBracketSymbol, U"(>｣", U"«a"},
    };
    for (const auto& c : cases) {
        for (const char32_t member : c.members)
            EXPECT_TRUE(Char::fromUnicode(member).is(c.type))
                << c.type << Char::fromUnicode(member);
        for (const char32_t other : c.others)
            EXPECT_FALSE(Char::fromUnicode(other).is(c.type)) << c.type << Char::fromUnicode(other);
    }
    // Type numbers as far out as 1000 must simply answer false.
    EXPECT_FALSE(Char('a').is(static_cast<Char::Type>(30)));
    EXPECT_FALSE(Char('a').is(static_cast<Char::Type>(1000)));
}

// Exactly one of the three forms may hold for a character. A letter without joining forms, such as
// 'a', reports AllForms.
TEST(Char, HasOneNumberOfGlyphForms) {
    const struct {
        const char* character;
        Char::GlyphForm form;
    } cases[] = {{"١", Char::OnlyOneForm}, {"؟", Char::OnlyOneForm}, {"ء", Char::OnlyOneForm},
                 {"ة", Char::OnlyOneForm}, {"ا", Char::TwoForms},    {"و", Char::TwoForms},
                 {"ۯ", Char::TwoForms},    {"ب", Char::AllForms},    {"a", Char::AllForms}};
    for (const auto& c : cases)
        for (const auto form : {Char::OnlyOneForm, Char::TwoForms, Char::AllForms})
            EXPECT_EQ(Char(c.character).has(form), form == c.form) << c.character;
}

TEST(Char, PrefersNoSpaceOnASide) {
    const struct {
        std::u32string characters;
        // The last column is the answer to NoSpaceBefore when the second argument of prefers() is
        // true. It differs from the column before it for "!?:;" alone, which then accept a space
        // in front.
        bool noneAfter, noneBefore, noneBeforeWhenSpaced;
    } cases[] = {
        {U"\n-_一！㐀･", true, true, true},
        {U"(<[{¡«¿„≤〈《「【〔〖", true, false, false},
        {U"\"'),.>]}»،؛؞؟٫”※≥、。〉》」】〕〗・\u0BCD", false, true, true},
        {U"!?:;", false, true, false},
        {U"a0 ｦ", false, false, false},
    };
    for (const auto& c : cases)
        for (const char32_t code : c.characters) {
            const Char character = Char::fromUnicode(code);
            EXPECT_EQ(character.prefers(Char::NoSpaceAfter, false), c.noneAfter) << character;
            EXPECT_EQ(character.prefers(Char::NoSpaceBefore, false), c.noneBefore) << character;
            EXPECT_EQ(character.prefers(Char::NoSpaceBefore, true), c.noneBeforeWhenSpaced)
                << character;
        }
}

TEST(Char, TurnsIntoItsCounterparts) {
    const struct {
        // A pointer to the conversion under test, so that one loop serves them all. The texts are
        // matched character by character and must have equal lengths.
        Char (Char::*change)() const;
        // Case changes only for ASCII letters: É and é stay as they are, and so do the neighbours
        // of the alphabet such as '@' and '['.
        std::u32string from, to;
    } cases[] = {
        {&Char::toLower, U"AZaÉ@[", U"azaÉ@["},
        {&Char::toUpper, U"azAé`{", U"AZAé`{"},
        {&Char::toMirrored, U"()[]{}<>a«", U")(][}{><a«"},
        {&Char::toAlternateSized, U"!~Ａ！@＠ 　é｡", U"！～A!@＠ 　é｡"},
    };
    for (const auto& c : cases)
        for (std::size_t i = 0; i < c.from.size(); ++i)
            EXPECT_EQ((Char::fromUnicode(c.from[i]).*c.change)(), Char::fromUnicode(c.to[i]));
}

// A row of the class table covers the code points from its first up to the next row's first.
// Looking up each first and the number before it therefore checks both the order of the rows and
// the search at every border.
TEST(UnicodeDatabase, TablesAreSortedAndFindTheirEntries) {
    EXPECT_EQ(UnicodeDatabase::bidiClassIndex(0), 0);
    for (int i = 1; i < UnicodeDatabase::bidiClassesCount; ++i) {
        const std::uint32_t first = UnicodeDatabase::bidiClassesDb[i].first;
        EXPECT_EQ(UnicodeDatabase::bidiClassIndex(first - 1), i - 1);
        EXPECT_EQ(UnicodeDatabase::bidiClassIndex(first), i);
    }
    for (int i = 0; i < UnicodeDatabase::mirroredCount; ++i)
        EXPECT_EQ(UnicodeDatabase::mirroredIndex(UnicodeDatabase::mirroredDb[i].codePoint), i);
    for (int i = 0; i < UnicodeDatabase::bracketsCount; ++i)
        EXPECT_EQ(UnicodeDatabase::bracketIndex(UnicodeDatabase::bracketsDb[i].codePoint), i);
    // One number below the first entry, the one right before '(', and the highest code point: a
    // search must end with -1 at either end of the table.
    for (const std::uint32_t absent : {0u, 0x27u, 0x10FFFFu}) {
        EXPECT_EQ(UnicodeDatabase::mirroredIndex(absent), -1);
        EXPECT_EQ(UnicodeDatabase::bracketIndex(absent), -1);
    }
}

// The isolate marks 0x2066 and 0x2069 are expected as BN, not as classes of their own, so code
// using this table cannot tell them from other ignored characters.
TEST(UnicodeDatabase, BidiClasses) {
    const struct {
        std::uint32_t codePoint;
        const char* expected;
    } cases[] = {
        {0, "BN"},        {'a', "L"},      {'1', "EN"},     {0x05D0, "R"},   {0x0627, "AL"},
        {0x0660, "AN"},   {0x0300, "NSM"}, {',', "CS"},     {'+', "ES"},     {'$', "ET"},
        {'\t', "S"},      {' ', "WS"},     {'\n', "B"},     {'!', "ON"},     {0x202A, "LRE"},
        {0x202B, "RLE"},  {0x202C, "PDF"}, {0x202D, "LRO"}, {0x202E, "RLO"}, {0x2066, "BN"},
        {0x2069, "BN"},   {0x05FF, "R"},   {0x08FF, "NSM"}, {0x20CF, "ET"},  {0xFFFFE, "BN"},
        {0x10FFFF, "BN"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(UnicodeDatabase::bidiClassToString(Char::fromUnicode(c.codePoint).bidiClass()),
                  c.expected)
            << c.codePoint;
    // A number without a class gives an empty name.
    EXPECT_EQ(UnicodeDatabase::bidiClassToString(static_cast<bidi::BidiClass>(19)), "");
}

TEST(UnicodeDatabase, FirstAndLastRows) {
    const auto& firstClass = UnicodeDatabase::bidiClassesDb[0];
    const auto& lastClass = UnicodeDatabase::bidiClassesDb[UnicodeDatabase::bidiClassesCount - 1];
    EXPECT_EQ(firstClass.first, 0u);
    // The last row has no successor, so it covers everything from here up to 0x10FFFF.
    EXPECT_EQ(lastClass.first, 0xFFFFEu);
    const auto mirrored = [](int row) { return UnicodeDatabase::mirroredDb[row]; };
    EXPECT_EQ(mirrored(0).mirrored, 0x29u);
    EXPECT_EQ(mirrored(2).codePoint, 0x3Cu);
    EXPECT_EQ(mirrored(UnicodeDatabase::mirroredCount - 1).mirrored, 0xFF62u);
    const auto bracket = [](int row) { return UnicodeDatabase::bracketsDb[row]; };
    EXPECT_EQ(bracket(2).codePoint, 0x3Cu);
    // The kind is 'o' for an opening bracket and 'c' for a closing one.
    EXPECT_EQ(bracket(2).kind, 'o');
    EXPECT_EQ(bracket(UnicodeDatabase::bracketsCount - 1).codePoint, 0xFF63u);
    EXPECT_EQ(bracket(UnicodeDatabase::bracketsCount - 1).kind, 'c');
}

}  // namespace
