// The first step of parsing: from symbols to tokens.
#pragma once

#include "solver/inputsymbol.h"
#include "solver/parser.h"
#include "solver/value.h"

namespace kx::solver {

enum ETokenKind : int {
    TokenUnknown = 0,
    TokenNumber,
    TokenMinus,
    TokenPlus,
    TokenOpeningFence,
    TokenClosingFence,
    TokenFractionSlash,
    TokenDivisionSign,
    TokenSlash,
    TokenAsterisk,
    TokenMultiplicationSign,
    TokenSuperscript = 13,
    TokenSubscript,
    TokenPreSuperscript,
    TokenPreSubscript,
    TokenSquareRoot,
    TokenEquality,
    TokenRelation,
    TokenFunction,
    TokenOverscript,
    TokenUnderscript,
    TokenFactorial,
    TokenPercent,
    TokenBar,
    TokenMessage,
    TokenEnd,
    TokenInvalid
};

/// Joins the symbols of a calculation into numbers, function names and script marks. It never
/// fails: a symbol that no rule accepts is a message.
class Tokenizer {
public:
    /// The sequence is not copied: it must outlive the tokenizer.
    Tokenizer(const InputSequence& sequence, nivu::Flags<Parser::Option> options)
        : sequence(sequence), options(options) {}

    /// Reads a token, which the fields below then describe.
    ETokenKind nextToken();

    nivu::String currentSymbol;  ///< the symbol's text, or the name of a function
    nivu::List<int> items;       ///< of all symbols of the token
    Value number;
    bool invalidNumber = false;  ///< such as "1.2.3"
    int separatorCount = 0;

private:
    /// Past the end, the symbol is a blank.
    void nextSymbol();
    void undoNextSymbol();
    /// Ends the token before that symbol, and gives it the items of all from `begin` on.
    void endTokenAt(int begin, int end);

    ETokenKind readConstant(double value);
    ETokenKind readNumber();
    void convertNumber(const std::string& written);
    ETokenKind readLetters();
    /// Whether the text is a function's name or the beginning of one.
    static bool isFunctionSequence(const nivu::String& text);
    ETokenKind readScriptMark(const char* mark, ETokenKind once, ETokenKind twice,
                              ETokenKind thrice);

    const InputSequence& sequence;
    nivu::Flags<Parser::Option> options;
    int position = 0;  ///< of the next symbol
};

}  // namespace kx::solver
