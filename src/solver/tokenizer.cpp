/*
 * Cuts the symbols into tokens: `nextToken` takes one symbol, and its first character decides
 * whether a number, a constant, a function name, a script mark or a single sign is read. Numbers
 * and names are read ahead until a symbol no longer fits; `endTokenAt` then returns to the token's
 * last symbol and gathers the items. Between the steps `position` stays one past the current
 * symbol. The public fields are overwritten by later calls, so a caller has to use them before it
 * asks for the next token.
 */
#include "solver/tokenizer.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <cstdlib>
#include <numbers>

#include "solver/valuefunctions.h"

namespace kx::solver {

namespace {

// A symbol may have several characters. The first one chooses the rule, and `convertNumber` marks
// a number whose symbol goes on with something else.
char32_t firstOf(const nivu::String& symbol) {
    return symbol.firstChar().unicode();
}

bool isDigit(char32_t c) {
    return c >= '0' && c <= '9';
}

// Point and comma mean the same, so "1,5" is 1.5 and "1,000.5" has two separators.
bool isSeparator(char32_t c) {
    return c == '.' || c == ',';
}

bool isLetter(char32_t c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

/// The kind of a token that is one symbol.
ETokenKind kindOfSign(char32_t sign) {
    // No sign stands in two rows, so the order of the rows doesn't matter.
    static constexpr struct {
        std::u32string_view signs;
        ETokenKind kind;
    } kinds[] = {{U"+", TokenPlus},
                 {U"-", TokenMinus},
                 {U"([{", TokenOpeningFence},
                 {U")]}", TokenClosingFence},
                 {U"×", TokenMultiplicationSign},
                 {U"*", TokenAsterisk},
                 {U"⁄", TokenFractionSlash},
                 {U"÷", TokenDivisionSign},
                 {U"/∕", TokenSlash},
                 {U"?", TokenUnknown},
                 {U"√", TokenSquareRoot},
                 {U"=≈≃", TokenEquality},
                 {U"!", TokenFactorial},
                 {U"%", TokenPercent},
                 {U"|∥", TokenBar},
                 {U"<>≠≡≢≤≥≪≫⇐⇒⇔", TokenRelation}};
    for (const auto& entry : kinds)
        if (entry.signs.find(sign) != std::u32string_view::npos)
            return entry.kind;
    return TokenMessage;
}

}  // namespace

ETokenKind Tokenizer::nextToken() {
    // `convertNumber` only ever sets this flag, so it has to be cleared for each token.
    invalidNumber = false;
    if (position >= sequence.size())
        return TokenEnd;
    nextSymbol();
    const char32_t first = firstOf(currentSymbol);
    if (isDigit(first) || isSeparator(first))
        return readNumber();
    // This comes before the letters, since "e" is one of them. An "e" further on in a name is
    // still read by `readLetters`.
    if (currentSymbol == "e")
        return readConstant(std::numbers::e);
    if (isLetter(first))
        return readLetters();
    if (first == '^')
        return readScriptMark("^", TokenSuperscript, TokenOverscript, TokenPreSuperscript);
    if (first == '_')
        return readScriptMark("_", TokenSubscript, TokenUnderscript, TokenPreSubscript);
    if (first == U'π' || first == U'Π')
        return readConstant(std::numbers::pi);
    if (first == U'φ' || first == U'ϕ')
        return readConstant(goldenRatio);
    return kindOfSign(first);
}

// The position also advances past the end, so that `undoNextSymbol` works there as well. The blank
// fits no number or name and thus ends their loops.
void Tokenizer::nextSymbol() {
    if (position < sequence.size()) {
        currentSymbol = sequence[position].text;
        items = sequence[position].items;
    } else {
        currentSymbol = " ";
        items.clear();
    }
    ++position;
}

// Needs a symbol before the current one: from position 5 it goes back to 3, reads symbol 3 and
// leaves the position at 4.
void Tokenizer::undoNextSymbol() {
    position -= 2;
    nextSymbol();
}

// `end` is exclusive. For begin 2 and end 4 the position becomes 4, the current symbol is number
// 3, and the items are those of 2 and 3.
void Tokenizer::endTokenAt(int begin, int end) {
    position = end + 1;
    undoNextSymbol();
    items.clear();
    for (int i = begin; i < end; ++i)
        items.extend(sequence[i].items);
}

ETokenKind Tokenizer::readConstant(double value) {
    number = Value(value, NoError);
    // The count of an earlier number would otherwise make `numberNode` take the constant for a
    // decimal.
    separatorCount = 0;
    return TokenNumber;
}

ETokenKind Tokenizer::readNumber() {
    const bool lenient = options.has(Parser::LenientNumbers);
    if (!lenient && isSeparator(firstOf(currentSymbol)))
        return TokenMessage;

    const int begin = position - 1;
    int integerEnd = begin;
    int separators = 0;
    bool endsWell = true;
    for (;; nextSymbol()) {
        const char32_t first = firstOf(currentSymbol);
        if (!isDigit(first) && !isSeparator(first) && first != '\'')
            break;
        // Set before the strict test below, so a second separator counts as a bad ending too:
        // "1.2.3" is then read as 1, a message and 2.3.
        endsWell = isDigit(first);
        if (!lenient && (first == '\'' || (isSeparator(first) && separators > 0)))
            break;
        separators += isSeparator(first);
        if (separators == 0)
            integerEnd = position;
    }
    // A strict "5." falls back to the integer part, and the point is read again as the next token.
    const bool keepsTail = lenient || endsWell;
    endTokenAt(begin, keepsTail ? position - 1 : integerEnd);

    std::string written;
    for (int i = begin; i < position; ++i)
        written += sequence[i].text.string();
    if (written == "." || written == ",")
        return TokenMessage;
    convertNumber(written);
    return TokenNumber;
}

void Tokenizer::convertNumber(const std::string& written) {
    std::string digits;
    int decimals = 0;
    separatorCount = 0;
    for (const char c : written) {
        if (isDigit(c)) {
            digits += c;
            decimals += separatorCount > 0;
        } else if (isSeparator(c)) {
            ++separatorCount;
        } else if (c != '\'') {
            invalidNumber = true;  // a symbol that only begins with a digit
        }
    }
    invalidNumber |= separatorCount > 1 || digits.empty();

    // "3.25" gives the digits 325 and the scale 100, and so the fraction 325/100, whose parts are
    // exact. The power is read from text to get the double nearest to it.
    const double scale = decimals == 0 ? 1 : std::atof(("1E" + std::to_string(decimals)).c_str());
    number = Value(std::atof(digits.c_str()), scale, NoError);
    if (number.numerator < DBL_MAX && scale < DBL_MAX && !(number.toDouble() <= DBL_MIN))
        return;
    // Zero, or too many digits for a fraction.
    number.setValue(std::atof((digits + "E-" + std::to_string(decimals)).c_str()), 1);
    // "0.00" is a true zero, but a 1 after 400 decimal zeros has become 0 only because a double
    // can't hold it.
    if (number.numerator == 0 && digits.find_first_not_of('0') != std::string::npos)
        number.error = Underflow;
}

ETokenKind Tokenizer::readLetters() {
    const int begin = position - 1;
    // Without any name the token is just the first letter, and the letters after it are read anew.
    int end = position;
    nivu::String run;
    nivu::String longestName;
    for (; isLetter(firstOf(currentSymbol)); nextSymbol()) {
        run += currentSymbol.toLower();
        if (!isFunctionSequence(run))
            break;
        // Reading goes on after a match, as a longer name may follow. Where "sin" and "sinh" are
        // names, "sinx" fails at the x and ends after "sin".
        if (functionNamed(run) != Function::None) {
            longestName = run;
            end = position;
        }
    }
    endTokenAt(begin, end);
    if (longestName.isEmpty())
        return TokenMessage;
    // Has to follow `endTokenAt`, which leaves the last letter in this field.
    currentSymbol = longestName;
    return TokenFunction;
}

bool Tokenizer::isFunctionSequence(const nivu::String& text) {
    return !text.isEmpty() && std::ranges::any_of(functionNames(), [&](const FunctionName& entry) {
        return entry.name.starts_with(text.string());
    });
}

ETokenKind Tokenizer::readScriptMark(const char* mark, ETokenKind once, ETokenKind twice,
                                     ETokenKind thrice) {
    const int begin = position - 1;
    int count = 1;
    // Three marks are the most that one token takes, so "^^^^" gives a triple mark and then a
    // single one.
    while (count < 3 && begin + count < sequence.size() && sequence[begin + count].text == mark)
        ++count;
    endTokenAt(begin, begin + count);
    return count == 1 ? once : count == 2 ? twice : thrice;
}

}  // namespace kx::solver
