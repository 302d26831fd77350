// What the solver's tests share: settings that are put back, and calculations given as text.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "solver/nodes.h"
#include "solver/parser.h"

namespace kx::solver {

inline constexpr int calculatorOptions = Parser::AppendConditionalEquality | Parser::LenientNumbers;

/// Changes the process-wide settings for as long as it lives.
struct Settings {
    explicit Settings(int decimals, bool rounded = false, int unit = Value::Radians) {
        Parser::precisionValue = decimals;
        Parser::isRounded = rounded;
        Parser::currentUnit = unit;
    }
    ~Settings() {
        Parser::precisionValue = 10;
        Parser::isRounded = false;
        Parser::currentUnit = Value::Radians;
    }
};

/// One symbol for each character, written with one stroke; nobody wrote "[" and "]".
inline InputSequence symbols(const std::string& text) {
    InputSequence sequence;
    for (const nivu::Char c : nivu::String(text).characters())
        sequence.append(
            {c, c == '[' || c == ']' ? nivu::List<int>() : nivu::List<int>{sequence.size()}});
    return sequence;
}

inline NodePtr solved(const std::string& text) {
    NodePtr root = Parser::parseExpression(symbols(text), calculatorOptions);
    if (root)
        root->solveExpression();
    return root;
}

inline std::string textOf(const Node& node, WriteMode mode = WriteModeText) {
    nivu::String text;
    node.writeWholeTextRepr(text, mode);
    return text.string();
}

inline std::string answer(const std::string& text, WriteMode mode = WriteModeText) {
    return Parser::solverParsing(text, calculatorOptions, mode).string();
}

inline std::string repeated(const char* text, int times) {
    return nivu::String(text).repeated(times).string();
}

}  // namespace kx::solver
