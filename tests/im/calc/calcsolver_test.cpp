/*
 * Tests the calculator's solver, from flattening a formula tree into symbols to the field that
 * comes back. `calculation` builds a field from a formula, `solved` runs the solver, and the tests
 * compare the text and the symbols under three tags: Transient for what the solver added, Active
 * for its answer and Error for what it objects to. Solving a solved field again has to start from
 * the written symbols, which several tests check. Random trees and rows use a fixed seed, so a
 * failure can be repeated.
 */
#include "im/calc/calcsolver.h"

#include <gtest/gtest.h>

#include <future>
#include <random>

#include "ink/beautification/formatter.h"
#include "ink/inkdump.h"
#include "support/calculation.h"
#include "support/inkbuilders.h"

namespace {

using kx::CalcInputMethod;
using kx::CalcSolver;
using kx::Candidate;
using kx::InkField;
using kx::InkTag;
using kx::Segment;
using support::calculation;
using support::mathNode;
using support::mathSymbol;
using support::mathTree;
using support::solved;
using support::symbolsUnder;
using support::textOf;

/// The solver's symbols; a star follows each one that was written.
std::string symbolsOf(const Segment& tree) {
    // The walk gets the items of the whole tree, and the callback appends to its sequence through
    // the pointer.
    CalcSolver::WalkData walk{{}, tree.items(), {}};
    CalcSolver::interpretedStringFunc(0, tree, &walk);
    std::string text;
    // A symbol without items has no ink behind it and is structure that the solver put in. In
    // "[√*[a*]]" the root sign and the a were written, the brackets were not.
    for (const auto& symbol : walk.sequence)
        text += symbol.text.string() + (symbol.items.isEmpty() ? "" : "*");
    return text;
}

// Only the width differs between dashes; it settles which of two is the fraction bar.
Segment dash(float width) {
    Segment symbol = mathSymbol("-");
    symbol.setInkRange(kx::InkItem::createCharBox({0, 0, width, 1}));
    return symbol;
}

TEST(CalcSolver, TurnsEveryShapeIntoSymbols) {
    const Segment a = mathSymbol("a"), b = mathSymbol("b"), c = mathSymbol("c");
    // Where a fraction has just two dashes, the wider one is the bar: widths 5 and 9 give a
    // numerator and a bar, "[[-*]⁄*]". With equal widths the first is the bar and the second the
    // denominator, "[⁄*[-*]]". A type that is no formula, such as Word, yields no symbols.
    const std::pair<Segment, const char*> cases[] = {
        {mathTree("a_{b}^{c}"), "a*_[b*]^[c*]"},
        {mathTree("\\sqrt{a}"), "[√*[a*]]"},
        {mathTree("\\sqrt[b]{a}"), "√*_[b*][a*]"},
        {mathTree("\\frac{-}{a}"), "[[-*]⁄*[a*]]"},
        {mathTree("\\frac{a}{}"), "[[a*]⁄*]"},
        {mathTree("\\frac{}{a}"), "[⁄*[a*]]"},
        {mathNode(Candidate::Fraction, {dash(5), dash(9)}), "[[-*]⁄*]"},
        {mathNode(Candidate::Fraction, {dash(9), dash(9)}), "[⁄*[-*]]"},
        {mathNode(Candidate::BarUnderscript, {dash(9), a}), "[[]⁄*[a*]]"},
        {mathNode(Candidate::BarOverscript, {a, dash(9)}), "[[a*]⁄*[]]"},
        {mathNode(Candidate::Underscript, {a, b}), "[a*]__[b*]"},
        {mathNode(Candidate::Overscript, {a, b}), "[a*]^^[b*]"},
        {mathNode(Candidate::UnderOverscript, {a, b, c}), "[a*]__[b*]^^[c*]"},
        {mathNode(Candidate::Presuperscript, {a, b}), "[[a*]^^^[b*]]"},
        {mathNode(Candidate::Word, {a}), ""},
    };
    for (const auto& [tree, symbols] : cases)
        EXPECT_EQ(symbolsOf(tree), symbols);
}

TEST(CalcSolver, ShowsAndTagsWhatNobodyWrote) {
    // In "2?=6" the solver adds "×" and 3, so both are transient, but only the 3 is the answer.
    // "3+4=8" is made true by a correction: 7 is 8-1. A number alone gets no result. A power on a
    // function name applies to its value: log to base 2 of 4 is 2, and 2^3 = 8. Stacked exponents
    // are worked out from the top, 2^(3^2) = 2^9 = 512.
    const struct {
        std::string formula;
        const char *text, *transient, *active, *error;
    } cases[] = {
        {"7", "7", "", "", ""},
        {".5+5,", "0.5+5,0=5.5", "0 0 = 5.5", "5.5", ""},
        {"2?=6", "2×3=6", "× 3", "3", ""},
        {"5-?=8", "5-(-3)=8", "(-3)", "(-3)", ""},
        {"3+4=8", "3+4=8-1", "- 1", "1", ""},
        {"1+2)×3", "(1+2)×3=9", "( = 9", "9", ""},
        {"∥1-3∥", "‖1-3‖=2", "= 2", "2", ""},
        {"6∕Π×Π≃", "6∕Π×Π=6", "6", "6", ""},
        {"3=3<4≡5", "3=3<4≡5", "", "", ""},
        {"2^{3}^{2}", "2^[3^[2]]=512", "= 512", "512", ""},
        {"log_{2}^{3}4", "log^[3]_[2]4=8", "= 8", "8", ""},
        {"sin^{2^{1}}30", "sin^[2^[1]]30=0.25", "= 0.25", "0.25", ""},
        {"ln\\frac{0}{2}", "ln([0/2]+?)", "( + ? )", "?", "?"},
        {"5÷0=", "5÷(0+?)=?", "( + ? ) ?", "?", "? ?"},
        {"1.2.3+1", "1.2.3?+1", "?", "", "1 . 2 . 3 ?"},
        {"10^{200}×10^{200}=5", "10^[200]×10^[200]=5", "", "", "1 0 2 0 0 × 1 0 2 0 0 = 5"},
        {"2x", "2x", "", "", ""},
        {"2___3", "23", "", "", ""},
    };
    for (const auto& c : cases) {
        const InkField result = solved(calculation(c.formula));
        EXPECT_EQ(textOf(result), c.text);
        EXPECT_EQ(symbolsUnder(InkTag::Transient, result), c.transient) << c.formula;
        EXPECT_EQ(symbolsUnder(InkTag::Active, result), c.active) << c.formula;
        EXPECT_EQ(symbolsUnder(InkTag::Error, result), c.error) << c.formula;
    }
}

TEST(CalcSolver, SaysWhatIsWrongInASecondReading) {
    const std::pair<std::string, const char*> cases[] = {
        {"5÷0=", "DivisionByZeroImpossible"},
        {"1+?", "IncompleteInput"},
        {"1.2.3+1", "InvalidInput"},
        {"1+" + std::string(400, '9'), "FailureToObtainAValidResult"},
    };
    for (const auto& [formula, reason] : cases) {
        const InkField written = calculation(formula), result = solved(written);
        // Whatever is wrong, the written ink has to stay in the result.
        EXPECT_TRUE(
            result.topLevelSegment().inkRange().contains(written.topLevelSegment().inkRange()));
        nivu::List<nivu::String> readings;
        // Looks for the first symbol under the Error tag with a second reading. In "1.2.3+1" the
        // written digits are tagged too but have one reading, so each is overwritten until the "?"
        // is reached. If none had two, the comparison below would fail.
        for (const Segment& symbol : result.segments(Candidate::Terminal))
            if (readings.size() < 2 && result.tagRange(InkTag::Error).contains(symbol.inkRange()))
                readings = support::readings(symbol);
        EXPECT_EQ(readings, (nivu::List<nivu::String>{"?", reason})) << formula;
    }
}

TEST(CalcSolver, BracketsAPowerOfTenWhereItWouldFallApart) {
    // Brackets are needed where a neighbour would take only part of the product: 1÷5×10^-3 reads
    // as 0.2×10^-3 instead of 200, and a square would reach only the power of ten. A value that
    // stands alone or fills a denominator needs none, as nothing can split it.
    const std::pair<const char*, const char*> cases[] = {
        {"?=15×10^{19}", "1.5×10^[20]=15×10^[19]"},
        {"?=10^{20}", "10^[20]=10^[20]"},
        {"?=-10^{20}", "-10^[20]=-10^[20]"},
        {"0-?=2×10^{20}", "0-(-2×10^[20])=2×10^[20]"},
        {"1÷?=200", "1÷(5×10^[-3])=200"},
        {"1÷-?=-200", "1÷-(5×10^[-3])=-200"},
        {"\\frac{1}{?}=200", "[1/[5×10^[-3]]]=200"},
        {"?^{2}=4×10^{20}", "(2×10^[10])^[2]=4×10^[20]"},
        {"1000×?%=0.05", "1000×(5×10^[-3])%=0.05"},
        {"log?=12", "log(10^[12])=12"},
        {"1÷?=4×10^{20}", "1÷(2.5×10^[-21])=4×10^[20]"},
    };
    for (const auto& [formula, text] : cases)
        EXPECT_EQ(textOf(solved(calculation(formula))), text);
}

/// The numbers of a formula in MathML.
std::string numbersIn(const std::string& mathML) {
    std::string numbers;
    // Starting behind "<mn>" keeps the leading blank as a separator, and the 5 takes off the tag's
    // four characters and the trailing blank. In "<mn> 1.6 </mn>" the end tag is at 9, so 9 - 0 -
    // 5 = 4 characters remain, " 1.6". The increment keeps the search from finding the same tag
    // again.
    for (std::size_t at = 0; (at = mathML.find("<mn>", at)) != std::string::npos; ++at)
        numbers += mathML.substr(at + 4, mathML.find("</mn>", at) - at - 5);
    return numbers;
}

TEST(CalcSolver, GivesASmallResultTheSameDigitsInEveryNotation) {
    using kx::Formatter;
    // The minus of an exponent and the "…" are not part of a number element, so 10^{-19} shows up
    // here as "10 19".
    const struct {
        const char *formula, *text, *latex, *numbers;
    } cases[] = {
        {"1.6×10^{-19}×2", "1.6×10^[-19]×2=3.2×10^[-19]",
         "1.6\\times 10^{-19}\\times 2=3.2\\times 10^{-19}", " 1.6 10 19 2 3.2 10 19"},
        {"6×10^{-23}÷7", "6×10^[-23]÷7=8.57…×10^[-24]",
         "6\\times 10^{-23}\\div 7=8.57\\ldots \\times 10^{-24}", " 6 10 23 7 8.57 10 24"}};
    for (const auto& c : cases) {
        const InkField first = solved(calculation(c.formula));
        // The result has to hold when the field is solved again, also after typesetting. Working
        // on from the shown 8.57 instead of the written formula could change the digits.
        for (const InkField& field : {first, solved(first), solved(support::typeset(first))}) {
            EXPECT_EQ(textOf(field), c.text);
            EXPECT_EQ(Formatter::formatCalcOutput(field, Formatter::LaTeX), c.latex);
            EXPECT_EQ(numbersIn(Formatter::formatCalcOutput(field, Formatter::MathML).string()),
                      c.numbers);
        }
    }
}

TEST(CalcSolver, DoesNotReadItsOwnResultAsWritten) {
    // Covers results, unknowns, corrections and added brackets. Were the "-1" added to "3+4=8"
    // taken for written, the second run would find a true equation and have nothing to add.
    for (const char* formula :
         {"1÷3",     "1-3=",        "25!",           "sin30",       "sin?=0.5",
          "3+4=8",   ".5(2",        "5÷0",           "2^{1+2}^{2}", "?-2=asin1",
          "2×?-1=5", "2?=6",        "2?^{2}=8",      "2^{?}=8",     "sin?^{2}+1=1.5",
          "|?|+1=3", "1÷?+1=201",   "?×10^{20}=2",   "10%=5",       "5.+?%=6",
          "?^{?}=1", "\\sqrt{?}=3", "\\frac{?}{2}=?"}) {
        InkField written = calculation(formula);
        Segment onLine = written.topLevelSegment();
        onLine.setBaseline(100);
        onLine.setMidlineShift(20);
        written.setTopLevelSegment(onLine);
        // Differs from the default run in digits, separator and angle unit, so anything kept from
        // the first result shows. For "1÷3" the digits have to be worked out anew from the
        // fraction.
        const support::SolveSettings other{CalcInputMethod::Rounded, 4, ',',
                                           CalcInputMethod::Radians};
        const InkField expected = solved(written, other);
        for (const InkField& first : {solved(written), support::typeset(solved(written))}) {
            const InkField second = solved(first, other);
            EXPECT_EQ(textOf(second), textOf(expected));
            // Equal text is not enough: an added symbol that lost its tag would look the same but
            // count as written next time.
            EXPECT_EQ(symbolsUnder(InkTag::Transient, second),
                      symbolsUnder(InkTag::Transient, expected));
        }
    }
}

TEST(CalcSolver, ReportsTheAngleUnitButNeverTakesItBack) {
    // The solver sets the flag but does not clear it, so the caller has to start with false. One
    // flag can then collect the answer over several formulas: sinh leaves it false, sin sets it,
    // and 1+1 does not reset it.
    bool usesUnit = false;
    solved(calculation("sinh1"), {.usesAngleUnit = &usesUnit});
    EXPECT_FALSE(usesUnit);
    EXPECT_EQ(textOf(solved(calculation("sin30"), {.usesAngleUnit = &usesUnit})), "sin30=0.5");
    solved(calculation("1+1"), {.usesAngleUnit = &usesUnit});
    EXPECT_TRUE(usesUnit);
}

TEST(CalcSolver, TakesAnySettings) {
    // Values out of range still give an answer. A precision of -1 acts like 0, 1000 adds no zeros
    // to 3.5, an unsuitable separator gives way to the point, and an unknown rounding mode cuts
    // 3.5 to "3…" instead of rounding it to 4.
    const std::pair<support::SolveSettings, const char*> cases[] = {
        {{.precision = -1}, "3…"},
        {{.precision = 1000}, "3.5"},
        {{.separator = nivu::Char()}, "3.5"},
        {{.separator = ';'}, "3.5"},
        {{.rounding = CalcInputMethod::RoundingMode(7), .precision = 0}, "3…"},
    };
    for (const auto& [settings, value] : cases)
        EXPECT_EQ(symbolsUnder(InkTag::Active, solved(calculation("7÷2"), settings)), value);
    // -1 is the cosine of π in radians; in degrees it would be about 0.998.
    EXPECT_EQ(textOf(solved(calculation("cosπ"), {.unit = CalcInputMethod::AngleUnit(-4)})),
              "cosπ=-1");
}

TEST(CalcSolverThreads, KeepsTheSettingsOfTwoCallersApart) {
    const InkField sine = calculation("sin30");
    // Many rounds make it likely that both callers are inside the solver at the same time. The
    // assertion leaves only this lambda.
    const auto solveOften = [&](const support::SolveSettings& settings, const char* text) {
        for (int i = 0; i < 300; ++i)
            ASSERT_EQ(textOf(solved(sine, settings)), text);
    };
    // The launch policy matters: a deferred task would not run, as nobody asks for its result. The
    // future is declared after the formula and the lambda, so its destructor waits for the thread
    // while both still exist.
    const auto other = std::async(std::launch::async, [&] {
        solveOften({.precision = 4, .unit = CalcInputMethod::Radians}, "sin30=-0.9880…");
    });
    solveOften({}, "sin30=0.5");
}

TEST(CalcSolver, AnswersWhatIsNoCalculation) {
    EXPECT_EQ(textOf(solved(InkField())), "?");
    EXPECT_EQ(textOf(solved(support::field("some text"))), "?");

    // So many open brackets are not solved. The field has to come back with the same shared data,
    // pending strokes included, not as an equal copy.
    InkField deep = calculation(std::string(600, '(') + "1");
    deep.setPendingStrokes({support::straightStroke(3)});
    EXPECT_TRUE(solved(deep).sharesDataWith(deep));
}

/// Any shape with any number of parts.
Segment wildTree(std::minstd_rand& random, int depth) {
    static const nivu::List<nivu::Char> signs = nivu::String("1120.+-×÷()[]|!%=<xe√").characters();
    // Depth 0 ends the recursion, and about a third of the other nodes become leaves early.
    if (depth == 0 || random() % 3 == 0)
        return mathSymbol(signs[static_cast<int>(random() % signs.size())]);
    // Half of the nodes are rows; the others take one of the twelve types from 7 to 18.
    const auto type = random() % 2 ? Candidate::HorizontalPair : Candidate::Type(7 + random() % 12);
    nivu::List<Segment> parts;
    // Rows and fences get up to five parts and the rest up to two. Zero is possible, so parts that
    // a shape needs are often missing.
    const unsigned long most =
        type == Candidate::HorizontalPair || type == Candidate::Fence ? 5 : 2;
    for (auto count = random() % (most + 1); count > 0; --count)
        parts.append(wildTree(random, depth - 1));
    return mathNode(type, parts);
}

TEST(CalcSolver, SurvivesTreesWithMissingPartsAndLeavesThemAsTheyAre) {
    // The standard fixes the sequence of this generator, so a seed gives the same numbers on every
    // platform.
    std::minstd_rand random(17);
    for (int i = 0; i < 1500; ++i) {
        const InkField field = InkField::fromSegment(wildTree(random, 3));
        // Fields can share their data, so a change made in place by the solver or formatter would
        // show up in this hash.
        const std::uint64_t before = field.topLevelSegment().hashCode();
        const InkField result = solved(solved(field));
        // The output is dropped; what counts is that no notation fails on such a tree, solved or
        // not.
        for (int format = 0; format < 4; ++format)
            for (const InkField& written : {field, result})
                kx::Formatter::formatCalcOutput(written, kx::Formatter::CalcOutputFormat(format));
        ASSERT_EQ(field.topLevelSegment().hashCode(), before);
    }
}

TEST(CalcSolver, KeepsEveryWrittenSymbolOfASenselessRow) {
    // Some pieces hold an unmatched bracket, alone, under a root or with an exponent, so that
    // bracket repair meets structure.
    const nivu::List<nivu::String> pieces = {"1",           "2",
                                             "0",           ".",
                                             "+",           "-",
                                             "×",           "÷",
                                             "(",           ")",
                                             "[",           "]",
                                             "|",           "!",
                                             "%",           "=",
                                             "<",           "x",
                                             "π",           "sin",
                                             "log",         "\\frac{1}{-}",
                                             "\\frac{}{2}", "3^{2}",
                                             ")^{-}",       "4_{1}",
                                             "\\sqrt{(}",   "\\sqrt[3]{8}"};
    std::minstd_rand random(17);
    for (int i = 0; i < 1500; ++i) {
        std::string formula;
        for (auto count = 1 + random() % 7; count > 0; --count)
            formula += pieces[static_cast<int>(random() % pieces.size())].string();
        const InkField field = calculation(formula), result = solved(field);
        // Taking the transient ink from the result must leave exactly the written ink. This fails
        // if a written symbol is lost or tagged as added, and also if an added one is left without
        // the tag.
        ASSERT_EQ(
            result.topLevelSegment().inkRange().substracted(result.tagRange(InkTag::Transient)),
            field.topLevelSegment().inkRange())
            << formula << " became " << textOf(result);
    }
}

}  // namespace
