/*
 * Tests how formula trees are written as text, LaTeX, MathML and spreadsheet formulas. Trees are
 * put together by hand or parsed from a LaTeX-like notation and then formatted without solving,
 * except for the spreadsheet test, which solves each formula first. MathML is compared mostly
 * through `markupOf`, which drops blanks and the root element, while one test checks the exact
 * layout. The last test covers notations and fields for which nothing is to be written.
 */
#include <gtest/gtest.h>

#include "ink/beautification/formatter.h"
#include "support/calculation.h"
#include "support/inkbuilders.h"

namespace {

using kx::Candidate;
using kx::Formatter;
using kx::InkField;
using kx::Segment;
using support::calculation;
using support::mathNode;
using support::mathSymbol;
using support::mathTree;

std::string written(const Segment& tree, Formatter::CalcOutputFormat format) {
    return Formatter::formatCalcOutput(InkField::fromSegment(tree), format).string();
}

/// What stands inside the root element, without blanks and line feeds.
std::string markupOf(const Segment& tree) {
    // Blanks vanish inside tags and comments too, which is why expectations contain
    // "<mfencedopen=" and "baseexpression".
    const std::string all = nivu::String(written(tree, Formatter::MathML))
                                .remove(" ")
                                .remove("\n")
                                .remove("\t")
                                .string();
    // Cuts from behind the first '>' to the last '<'. In a text without tags npos + 1 wraps to 0
    // and the text comes back whole, so empty output stays empty instead of throwing.
    const size_t begin = all.find('>') + 1;
    return all.substr(begin, all.rfind('<') - begin);
}

// The order of the parts matters: opening sign, content, closing sign.
Segment fence(const char* opening, const char* closing) {
    return mathNode(Candidate::Fence, {mathSymbol(opening), mathSymbol("a"), mathSymbol(closing)});
}

TEST(CalcOutput, WritesEveryShapeAsTextAndLatex) {
    const Segment a = mathSymbol("a"), b = mathSymbol("b"), c = mathSymbol("c");
    // In the text form square brackets show structure, and a fraction puts them only around a part
    // of several symbols: 12 over 3 gives "[[12]/3]". Written square brackets are escaped as "\\["
    // to tell them apart. In TeX ^^5c means a backslash, so that label copied as it is would
    // become a command; each caret is written as an accent instead.
    const struct {
        Segment tree;
        const char *text, *latex;
    } cases[] = {
        {mathTree("\\frac{12}{3}"), "[[12]/3]", "\\dfrac {12}{3}"},
        {mathTree("\\frac{}{a}"), "[/a]", "\\dfrac {}{a}"},
        {mathTree("\\frac{a}{}"), "[a/]", "\\dfrac {a}{}"},
        {mathTree("\\frac{-}{-}"), "[-/-]", "\\dfrac {-}{-}"},
        {mathTree("a_{b}^{c}"), "a^[c]_[b]", "a^{c}_{b}"},
        {mathTree("\\sqrt[\\sqrt[b]{c}]{a}"), "√_[√_[b][c]][a]", "\\sqrt [{\\sqrt [b] {c}}] {a}"},
        {mathNode(Candidate::Underscript, {a, b}), "[a]__[b]", "a_{b}"},
        {mathNode(Candidate::Overscript, {a, b}), "[a]^^[b]", "a^{b}"},
        {mathNode(Candidate::Overscript, {a, mathSymbol("→")}), "[a]^^[→]", "\\overrightarrow {a}"},
        {mathNode(Candidate::UnderOverscript, {a, b, c}), "[a]^^[c]__[b]", "a^{c}_{b}"},
        {mathNode(Candidate::Presuperscript, {a, b}), "^[b][a]", "^{b}{a}"},
        {fence("[", "]"), "\\[a\\]", "\\left[ a\\right] "},
        {fence("{", "}"), "{a}", "\\left\\{ a\\right\\} "},
        {fence("|", "∥"), "|a‖", "\\left| a\\right\\| "},
        {mathNode(Candidate::Fence, {mathSymbol("("), a}), "(a", "\\left( "},
        {mathSymbol("acos"), "acos", "\\arccos "},
        // No label spells a command.
        {mathSymbol("^^5cinput"), "^^5cinput", "\\hat{} \\hat{} 5cinput"},
        {fence("arrow", "\\end"), "arrowa\\end", "\\left arrow a\\right\\backslash end "},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(written(c.tree, Formatter::Text), c.text);
        EXPECT_EQ(written(c.tree, Formatter::LaTeX), c.latex);
    }
}

// A spreadsheet has its own precedence, so brackets are added where the plain signs would give
// another value, and the formula ends before the relation sign.
TEST(CalcOutput, WritesFormulasThatASpreadsheetReadsAsTheyWereMeant) {
    // Many spreadsheets read -2^2 as (-2)^2 = 4, hence "-(2^2)", whereas the minus in 5-2^2
    // subtracts and needs no brackets. Powers are often taken from the left, where 2^3^2 would be
    // 64 instead of 2^9 = 512. On a calculator 200+10% means 220, which is 200*(1+10%); added
    // plainly it would be 200.1. The log with both a base and a power yields no formula at all.
    const std::pair<const char*, const char*> cases[] = {
        {"2π÷3=", "2*PI()/3"},
        {"2^{1+2}", "2^(1+2)"},
        {"2^{10}+2^{(1)}+2^{\\sqrt{4}}", "2^10+2^(1)+2^SQRT(4)"},
        {"2^{3^{2}}", "2^(3^2)"},
        {"\\frac{1}{2}^{2}", "(1/2)^2"},
        {"\\sqrt[3]{8}^{2}", "((8)^(1/(3)))^2"},
        {"\\sqrt[3]{8}+1", "(8)^(1/(3))+1"},
        {"1÷\\frac{1}{2}", "1/(1/2)"},
        {"1/-\\frac{1}{2}", "1/(-1/2)"},
        {"\\frac{1}{\\frac{1}{2}}", "1/(1/2)"},
        {"-2^{2}", "-(2^2)"},
        {"5-2^{2}", "5-2^2"},
        {"-\\frac{2^{2}}{3}", "-(2^2/3)"},
        {"-\\sqrt[4]{16}", "-((16)^(1/(4)))"},
        {"200+10%", "200*(1+10%)"},
        {"200-10%-10%", "200*(1-10%)*(1-10%)"},
        {"200×\\frac{1}{2}%", "200*(1/2)%"},
        {"sin30+ln(2)+log100", "sin(30)+ln(2)+log(100)"},
        {"sin?=-0.5", "sin(-30)"},
        {"\\frac{(\\sqrt{4}+1)}{3}", "(SQRT(4)+1)/3"},
        {"\\frac{((1)+2)+4}{3}", "(((1)+2)+4)/3"},
        {"\\frac{1}{\\sqrt{4}+1}", "1/(SQRT(4)+1)"},
        {"1÷3", "1/3"},  // is followed by "≃"
        {"1+x≈2", "1+x"},
        {"1+log_{2}^{3}4", ""},
    };
    for (const auto& [formula, expected] : cases) {
        // Solving comes first because the formula needs a value for each "?": "sin?=-0.5" becomes
        // "sin(-30)".
        const InkField result =
            support::solved(calculation(formula), {.rounding = kx::CalcInputMethod::Rounded});
        EXPECT_EQ(Formatter::formatCalcOutput(result, Formatter::Spreadsheet), expected) << formula;
    }
}

// Compares the raw output, since `markupOf` would remove the very line feeds and indents in
// question. The digits and the point of 0.25 have to share one mn element, or they would read as
// separate numbers.
TEST(CalcOutput, IndentsMathMLAndKeepsANumberTogether) {
    EXPECT_EQ(
        written(mathNode(Candidate::HorizontalPair, {mathSymbol("asin"), mathTree("\\sqrt{0.25}")}),
                Formatter::MathML),
        "<math xmlns='http://www.w3.org/1998/Math/MathML'>\n"
        "  <mi> arcsin </mi>\n"
        "  <msqrt>\n"
        "    <mn> 0.25 </mn>\n"
        "  </msqrt>\n"
        "</math>\n");
}

TEST(CalcOutput, WritesEveryShapeAsWellFormedMathML) {
    const Segment a = mathSymbol("a"), b = mathSymbol("b"), c = mathSymbol("c");
    // Scripts and fractions put a row around each part, even an empty one, because MathML tells
    // the parts of these elements apart by position alone.
    const std::string rowA = "<mrow><mi>a</mi></mrow>", rowB = "<mrow><mi>b</mi></mrow>",
                      rowC = "<mrow><mi>c</mi></mrow>";
    // XML 1.0 allows neither U+0001 nor U+FFFF, even escaped, so both become U+FFFD. The byte \xff
    // is not valid UTF-8 and leaves an empty attribute. A minus above a symbol turns into an
    // overline, and the sign "∧" into a circumflex.
    const std::pair<Segment, std::string> cases[] = {
        {mathTree("a_{b}^{c}"), "<msubsup>" + rowA + rowB + rowC + "</msubsup>"},
        {mathTree("\\frac{}{a}"), "<mfrac><mrow></mrow>" + rowA + "</mfrac>"},
        {mathNode(Candidate::UnderOverscript, {a, b, c}),
         "<munderover>" + rowA + rowB + rowC + "</munderover>"},
        {mathNode(Candidate::Overscript, {a, mathSymbol("-")}),
         "<mover>" + rowA + "<mrow><mo>&#x203E;<!--overline--></mo></mrow></mover>"},
        {mathNode(Candidate::Overscript, {a, mathSymbol("∧")}),
         "<mover>" + rowA + "<mrow><mo>&#x005E;<!--circumflexaccent--></mo></mrow></mover>"},
        {mathNode(Candidate::Presuperscript, {a, b}),
         "<mmultiscripts><mi>a</mi><!--baseexpression--><mprescripts></mprescripts><none>"
         "<!--presubscript--></none><mi>b</mi></mmultiscripts>"},
        {fence("(", "]"), "<mfenced>" + rowA + "</mfenced>"},
        {fence("∥", "|"), "<mfencedopen=\"‖\"close=\"|\">" + rowA + "</mfenced>"},
        {mathNode(Candidate::Fence, {mathSymbol("["), a}),
         "<mfencedopen=\"[\"><mrow></mrow></mfenced>"},
        {fence("\"><&", "\xff"),
         "<mfencedopen=\"&quot;&gt;&lt;&amp;\"close=\"\">" + rowA + "</mfenced>"},
        {mathSymbol("<\x01\uffff"), "<mo>&lt;</mo><mi>\ufffd\ufffd</mi>"},
    };
    for (const auto& [tree, markup] : cases)
        EXPECT_EQ(markupOf(tree), markup);
}

TEST(CalcOutput, WritesNothingOfOtherFieldsOrInOtherNotations) {
    // -1 and 4 lie just outside the four notations; the cast brings them in as a caller with a
    // stray number would.
    for (const int format : {-1, 4, 1000})
        EXPECT_EQ(written(mathTree("1+2"), Formatter::CalcOutputFormat(format)), "");
    for (const InkField& field : {InkField(), support::field("text")}) {
        for (const auto format : {Formatter::Text, Formatter::Spreadsheet, Formatter::LaTeX})
            EXPECT_EQ(Formatter::formatCalcOutput(field, format), "");
        // MathML is checked apart from the others, since `markupOf` accepts a root element with
        // nothing in it as well as no output.
        EXPECT_EQ(markupOf(field.topLevelSegment()), "");
    }
}

}  // namespace
