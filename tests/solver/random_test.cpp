/*
 * Tests the solver with generated input in two ways. The first builds calculations along with
 * their expected value, solves them, then hides one number and has it found again from an
 * equation. The second strings arbitrary symbols together and requires only that a complete tree
 * results, which can be solved and written in every mode. Both use fixed seeds, so a failure comes
 * back on the next run.
 */
#include <cmath>
#include <random>

#include "solver/calculations.h"

namespace kx::solver {
namespace {

/// Makes calculations together with their value, all of whose steps can be undone.
class Grammar {
public:
    // The value is computed in double alongside the text, independently of the solver.
    struct Calculation {
        std::string text;  ///< each number stands between "<" and ">"
        double value;
    };

    // Gives 0 to bound - 1, so the bound must be at least 1.
    int below(int bound) { return static_cast<int>(random() % bound); }

    Calculation calculation(int depth) {
        for (;;) {
            const Calculation made = depth == 0 ? number() : operation(depth);
            // NaN fails both comparisons, so the root or logarithm of a negative number is simply
            // drawn again. Numbers of depth 0 always pass.
            if (std::abs(made.value) > 0.01 && std::abs(made.value) < 1000)
                return made;
        }
    }

private:
    Calculation number() {
        // Ranges from 1.1 to 9.0; 37 becomes "<3.7>". The value 1 cannot occur, which would make
        // the logarithm of a base zero.
        const int tenths = 11 + below(80);
        return {nivu::String::sprintf("<%d.%d>", tenths / 10, tenths % 10), tenths / 10.0};
    }

    Calculation operation(int depth) {
        // The first operand takes the full remaining depth, the second a random smaller one. Both
        // get less than this call, so the recursion ends.
        const auto [a, x] = calculation(depth - 1);
        const auto [b, y] = calculation(below(depth));
        const auto [c, z] = number();
        switch (below(11)) {
            case 0:
                return {"(" + a + "+" + b + "×" + c + ")", x + y * z};
            case 1:
                return {"(" + a + "-" + b + "-" + c + ")", x - y - z};
            case 2:
                return {"(" + a + "÷" + b + "×" + c + ")", x / y * z};
            case 3:
                return {"[[" + a + "]⁄[" + b + "]]", x / y};
            case 4:
                // The minus applies to the whole power, so the result is negative whatever the
                // exponent.
                return {"(-" + c + "^[" + a + "])", -std::pow(z, x)};
            case 5:
                return {"[√[" + a + "]]", std::sqrt(x)};
            case 6:
                return {"(log_[" + c + "]" + a + ")", std::log(x) / std::log(z)};
            case 7:
                // The percentage is taken of the left operand: 50-10% is 45.
                return {"(" + a + "-" + c + "%)", x * (1 - z / 100)};
            case 8:
                // The bars lose the sign, so a negative number could not be found again. NAN makes
                // calculation() try once more.
                return {"(|" + a + "|)", x > 0 ? x : NAN};
            case 9:
                return {"(asinh" + a + ")", std::asinh(x)};
            default:
                // No operator is written, so this also covers the implied multiplication.
                return {"(" + c + "(" + a + "))", z * x};
        }
    }

    std::mt19937 random{2024};
};

std::string plain(std::string text) {
    std::erase_if(text, [](char c) { return c == '<' || c == '>'; });
    return text;
}

TEST(RandomCalculations, HaveTheirValueAndGiveBackAHiddenNumber) {
    Grammar grammar;
    for (int round = 0; round < 1000; ++round) {
        const auto [text, value] = grammar.calculation(1 + round % 4);
        const NodePtr root = solved(plain(text));
        ASSERT_EQ(root->error, NoError) << plain(text);
        // Dividing makes the tolerance relative. The value cannot be zero, as calculation()
        // rejects anything so small.
        ASSERT_NEAR(root->toDouble() / value, 1, 1e-9) << plain(text);

        // The search starts no later than the last "<", so it always finds a number.
        const auto begin = text.find('<', grammar.below(static_cast<int>(text.rfind('<')) + 1));
        // Replaces from "<" up to but not including ">", which plain() removes afterwards. Hiding
        // the first number of "(<2.5>+<3.0>×<4.1>)" gives "(?+3.0×4.1)=(2.5+3.0×4.1)".
        const std::string equation = plain(
            std::string(text).replace(begin, text.find('>', begin) - begin, "?") + "=" + text);
        // What is written back is computed afresh.
        const Settings settings(5, true);
        const NodePtr found = solved(equation);
        ASSERT_EQ(found->error, NoError) << equation;
        ASSERT_NEAR(found->child(0).toDouble() / value, 1, 1e-8) << equation;
        // Solves the written left side again, which shows that the found number survives being
        // turned into text.
        ASSERT_NEAR(solved(textOf(found->child(0)))->toDouble() / value, 1, 1e-8) << equation;
    }
}

TEST(RandomCalculations, SenselessSymbolsAreSolvedAndWritten) {
    // Some pieces open a group without closing it or close one that was never opened. Repeated
    // entries are drawn more often.
    const char* pieces[] = {"0", "1", "2",   "171", ".",     "'", "?", "?",  "+",   "-",
                            "-", "×", "÷",   "⁄",   "*",     "(", ")", "[",  "]",   "{",
                            "}", "|", "∥",   "^",   "^",     "_", "√", "!",  "%",   "=",
                            "=", "<", "sin", "log", "acosh", "x", "e", "^[", "√_[", "]!"};
    std::mt19937 random(7);
    for (int round = 0; round < 4000; ++round) {
        // Decimals run from -3 to 36, so negative settings are covered too.
        const Settings settings(static_cast<int>(random() % 40) - 3, round % 3 == 0, round % 2);
        std::string text;
        for (auto length = 1 + random() % 16; length > 0; --length)
            text += pieces[random() % std::size(pieces)];
        const int options = static_cast<int>(random() % 16);
        // Every fifth round passes the text directly instead of a sequence of symbols, to cover
        // both overloads.
        const NodePtr root = round % 5 ? Parser::parseExpression(symbols(text), options)
                                       : Parser::parseExpression(text, options);
        ASSERT_TRUE(root && root->isSubTreeComplete()) << text;
        root->solveExpression();
        // Unsolved trees are written as well, though nothing is required of their text.
        for (int mode = 0; mode <= 5; ++mode) {
            const std::string written = textOf(*root, WriteMode(mode));
            if (root->isSolved()) {
                // Looks for any one of the three characters. No piece contains a capital letter,
                // so an "I" or "D" could come only from the writer.
                ASSERT_EQ(written.find_first_of("?ID"), std::string::npos) << text;
            }
        }
    }
}

}  // namespace
}  // namespace kx::solver
