// Characters and strings. An argument or result of the type nivu::String is a Java String; the
// class KxString is for who wants the library's own operations on text.

%{
#include "core/string.h"
#include "hwr/stringutils.h"
%}

%rename(KxString) nivu::String;

namespace nivu {

class Char {
public:
    %enumeration(nivu::Char, Type,
        Digit = 0, CJKFullSizeCharacter = 1, CJKPunctuation = 2, CJCharacter = 3,
        ChineseCharacter = 4, ArabicLetter = 5, ArabicDigit = 6, ArabicPunctuation = 7,
        LatinLetter = 8, LatinPunctuation = 9, CyrillicLetter = 10, GreekLetter = 11,
        HebrewLetter = 12, ThaiLetter = 13, ThaiPunctuation = 14, ThaiDigit = 15,
        StretchableHalfSizePunctuation = 16, StretchableHalfSizeSymbol = 17, Spacing = 18,
        CircledCharacter = 19, MirroredSymbol = 20, UnsortedSymbol = 21, EnglishCharacter = 22,
        RightToLeftCharacter = 23, LeftToRightCharacter = 24, NeutralCharacter = 25,
        BidiMarker = 26, OpeningBracketSymbol = 27, ClosingBracketSymbol = 28,
        PairedBracketSymbol = 29)
    %enumeration(nivu::Char, GlyphForm, OnlyOneForm = 0, TwoForms = 1, AllForms = 2)
    %enumeration(nivu::Char, SpacingPref, NoSpaceAfter = 0, NoSpaceBefore = 1)

    Char();
    Char(const char *text);
    Char(char oneByte);
    Char(unsigned char oneByte);
    Char(int packed);
    Char(unsigned int packed);
    Char(const Char &other);
    static Char fromUnicode(unsigned int codePoint);

    unsigned int unicode() const;
    int byteCount() const;
    bool isNull() const;

    bool is(Type type) const;
    bool isDigit() const;
    bool isCJKFullSizeCharacter() const;
    bool isCJKPunctuation() const;
    bool isCJCharacter() const;
    bool isChineseCharacter() const;
    bool isArabicLetter() const;
    bool isArabicDigit() const;
    bool isArabicPunctuation() const;
    bool isLatinLetter() const;
    bool isLatinPunctuation() const;
    bool isCyrillicLetter() const;
    bool isGreekLetter() const;
    bool isHebrewLetter() const;
    bool isThaiLetter() const;
    bool isThaiPunctuation() const;
    bool isThaiDigit() const;
    bool isStretchableHalfSizePunctuation() const;
    bool isStretchableHalfSizeSymbol() const;
    bool isSpacing() const;
    bool isCircledCharacter() const;
    bool isOpeningBracketSymbol() const;
    bool isClosingBracketSymbol() const;
    bool isPairedBracketSymbol() const;
    bool isMirroredSymbol() const;
    bool isUnsortedSymbol() const;
    bool isRightToLeftCharacter() const;
    bool isEnglishCharacter() const;
    bool has(GlyphForm form) const;
    bool hasOnlyOneForm() const;
    bool hasAllForms() const;
    bool prefers(SpacingPref preference, bool spacedSentenceEnds) const;

    Char toLower() const;
    Char toUpper() const;
    Char toMirrored() const;
    Char toAlternateSized() const;

    %equality(nivu::Char)
    %extend {
        bool nativeEquals(char oneByte) const { return *$self == nivu::Char(oneByte); }
        bool notEquals(char oneByte) const { return *$self != nivu::Char(oneByte); }
    }
    %javaHashCode((int) unicode())

    static const Char
        degreeSign, multiplicationSign, divisionSlash, divisionSign, PI, pi, varphi, phi,
        squareRoot, horizontalEllipsis, fractionSlash, hanFirst, replacementChar, integralSign,
        surfIntegralSign, dblIntegralSign, dblSurfIntegralSign, tplIntegralSign,
        tplSurfIntegralSign, vectorSign, absoluteValue, almostEqualTo, asymptoticallyEqualTo,
        notEqualTo, identicalTo, notIdenticalTo, lessThanOrEqualTo, greaterThanOrEqualTo,
        muchLessThan, muchGreaterThan, leftwardsDoubleArrow, rightwardsDoubleArrow,
        leftRightDoubleArrow, parallelTo, LRE, RLE, PDF, LRO, RLO, LRM, RLM, ALM, LRI, RLI, FSI,
        PDI;
    static const int
        degreeSign_unicode, multiplicationSign_unicode, divisionSlash_unicode,
        divisionSign_unicode, PI_unicode, pi_unicode, varphi_unicode, phi_unicode,
        squareRoot_unicode, horizontalEllipsis_unicode, fractionSlash_unicode, hanOne_unicode,
        replacementChar_unicode, integralSign_unicode, surfIntegralSign_unicode,
        dblIntegralSign_unicode, dblSurfIntegralSign_unicode, tplIntegralSign_unicode,
        tplSurfIntegralSign_unicode, vectorSign_unicode, absoluteSign_unicode,
        almostEqualTo_unicode, asymptoticallyEqualTo_unicode, notEqualTo_unicode,
        identicalTo_unicode, notIdenticalTo_unicode, lessThanOrEqualTo_unicode,
        greaterThanOrEqualTo_unicode, muchLessThan_unicode, muchGreaterThan_unicode,
        leftwardsDoubleArrow_unicode, rightwardsDoubleArrow_unicode, leftRightDoubleArrow_unicode,
        parallelTo_unicode, LRE_unicode, RLE_unicode, PDF_unicode, LRO_unicode, RLO_unicode,
        LRM_unicode, RLM_unicode, ALM_unicode, LRI_unicode, RLI_unicode, FSI_unicode, PDI_unicode;
};

class String {
public:
    String();
    String(char oneByte);
    String(const nivu::Char character);
    String(const nivu::String &text);
    static nivu::String number(double value, char format = preset, int precision = preset);

    nivu::Char at(int position) const;
    nivu::Char firstChar() const;
    nivu::Char lastChar() const;
    bool isEmpty() const;
    int length() const;
    int byteCount() const;
    double toDouble() const;
    int toInt() const;

    bool contains(const nivu::String &text) const;
    bool contains(nivu::Char::Type type) const;
    bool containsOneCharOf(const nivu::String &characters) const;
    bool isUnicodeChar(unsigned int codePoint) const;
    int count(const nivu::Char &character) const;
    int findBytePos(const nivu::String &needle, int fromByte = preset) const;

    void clear();
    nivu::String &append(const nivu::String &text);
    %extend { nivu::String &addAffect(const nivu::String &text) { return *$self += text; } }
    nivu::String &replace(const nivu::String &before, const nivu::String &after);
    nivu::String &replace(int position, int count, const nivu::String &with);
    nivu::String &remove(const nivu::String &what);
    nivu::String &remove(int position, int count);
    void chop(int count);
    void remapCircledCharacters();

    %extend { nivu::String add(const nivu::String &text) const { return *$self + text; } }
    nivu::String mid(int position, int count = preset) const;
    nivu::String repeated(int times) const;
    nivu::String toLower() const;
    nivu::String toUpper() const;
    nivu::List<nivu::String> split(char delimiter) const;

    int hashCode() const;
    %comparison(nivu::String, nativeEquals, ==)
    %comparison(nivu::String, notEquals, !=)
    %proxycode %{
  @Override
  public boolean equals(Object other) {
    return other instanceof KxString
        && quentacoreJNI.KxString_nativeEquals(swigCPtr, this, ((KxString) other).bytes());
  }

  @Override
  public String toString() {
    return Utf8.text(bytes());
  }

  private byte[] bytes() {
    return quentacoreJNI.KxString_add(swigCPtr, this, new byte[0]);
  }
%}
};

}  // namespace nivu

namespace kx {

class StringUtils {
public:
    StringUtils();
    StringUtils(const StringUtils &other);
    static nivu::List<nivu::String> graphemes(const nivu::String &text);
    static nivu::List<int> graphemesPositions(const nivu::String &text);
};

}  // namespace kx
