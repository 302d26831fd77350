/*
 * Checks what the symbol table knows about single characters and how whole labels turn into LaTeX,
 * MathML and layout guesses. Several tests run a table of inputs against fixed results, while one
 * walks the code points below 0x10000 and compares the lookups with each other. The MathML tests
 * hand a BeautifyData from call to call, because it carries the text so far, the nesting depth and
 * whether a number element is still open.
 */
#include "ink/beautification/quprautil.h"

#include <gtest/gtest.h>

#include <cstdlib>

using kx::BeautifyData;
using kx::QUPRAUtil;
using nivu::Char;
using nivu::String;

namespace {

// Works on its own copy of data and returns it, so the result for one label can be fed into the
// next call. Without a second argument the label starts on empty data.
BeautifyData markup(const String& label, BeautifyData data = {}) {
    QUPRAUtil::getHtmlFor(label, data);
    return data;
}

std::string textOf(const BeautifyData& data) {
    return data.text.string();
}

}  // namespace

TEST(QUPRAUtil, DescribesItsSymbols) {
    const struct {
        const char *symbol, *code, *latex;
        int type, alternateType, category;
    } cases[] = {
        {"!", "0021", "!", 1, -1, 6},
        {"Y", "0059", "Y", 1, 3, 1},
        {"j", "006A", "j", 6, -1, 1},
        {"{", "007B", "\\{ ", 9, -1, 7},
        {"µ", "00B5", "\\mu ", 2, -1, 3},
        {"α", "03B1", "\\alpha ", 0, -1, 3},
        {"λ", "03BB", "\\lambda ", 4, 8, 3},
        {"ϕ", "03D5", "\\phi ", 1, -1, 3},
        {"₩", "20A9", "\\textwon", 1, -1, 2},
        {"ℝ", "211D", "\\mathbb{R} ", 1, -1, 2},
        {"∄", "2204", "\\nexists ", 23, -1, 6},
        {"√", "221A", "\\sqrt ", 5, -1, 8},
        {"⊅", "2285", "\\not \\supset ", 0, -1, 6},
        {"⟩", "27E9", "\\rangle ", 9, -1, 7},
    };
    for (const auto& c : cases) {
        const QUPRAUtil::Character found = QUPRAUtil::getStaticInformationsFor(Char(c.symbol));
        EXPECT_EQ(found.symbol, String(c.symbol));
        EXPECT_EQ(found.code, String(c.code));
        EXPECT_EQ(found.latex, String(c.latex));
        EXPECT_EQ(found.type, c.type) << c.symbol;
        EXPECT_EQ(found.alternateType, c.alternateType) << c.symbol;
        EXPECT_EQ(found.category, c.category) << c.symbol;
    }
    // A character outside the table yields empty strings and an alternateType of 0, while listed
    // ones such as "!" carry -1. Code that tests for -1 alone would take the unknown record for
    // one with an alternate type.
    const QUPRAUtil::Character unknown = QUPRAUtil::getStaticInformationsFor(Char("²"));
    EXPECT_TRUE(unknown.symbol.isEmpty() && unknown.code.isEmpty() && unknown.latex.isEmpty());
    EXPECT_EQ(unknown.alternateType, 0);
}

TEST(QUPRAUtil, FindsEverySymbolByCharacterAndBack) {
    int count = 0, commented = 0;
    for (std::uint32_t codePoint = 1; codePoint < 0x10000; ++codePoint) {
        const Char character = Char::fromUnicode(codePoint);
        if (character.isNull() || !QUPRAUtil::hasInformationsFor(character))
            continue;
        ++count;
        const QUPRAUtil::Character found = QUPRAUtil::getStaticInformationsFor(character);
        EXPECT_EQ(found.symbol, String(character));
        // The code is the code point in hexadecimal: "00B5" parses to 181, the value of codePoint
        // at that step.
        EXPECT_EQ(std::strtoul(found.code.c_str(), nullptr, 16), codePoint);
        EXPECT_EQ(QUPRAUtil::getLatexFor(found.symbol), found.latex);
        // A positive shift shows that the character has a layout rule, as the unlisted "²" gets -1
        // in the baseline test.
        EXPECT_GT(QUPRAUtil::getInfoForCharacter(character, 0, 1, 1, 0).midlineShift, 0);
        commented += !QUPRAUtil::getCommentForCharacter(character).isEmpty();
    }
    // Both totals are exact, so adding or removing a symbol or its comment means changing them
    // too.
    EXPECT_EQ(count, 214);
    EXPECT_EQ(commented, 123);
}

TEST(QUPRAUtil, KnowsATextWhenItKnowsAllOfIt) {
    // An empty text contains no unknown character and therefore counts as known.
    EXPECT_TRUE(QUPRAUtil::hasInformationsFor(String()));
    EXPECT_TRUE(QUPRAUtil::hasInformationsFor(String("≤≥")));
    EXPECT_FALSE(QUPRAUtil::hasInformationsFor(String("x²")));
}

TEST(QUPRAUtil, WritesLabelsInLatex) {
    // A function name has to be the whole label and in lower case: "acos" becomes the arccos
    // command, but "Sin" and "sin2" come out unchanged.
    const struct {
        const char *label, *latex;
    } cases[] = {
        {"acos", "\\arccos "},
        {"limsup", "\\limsup "},
        {"Sin", "Sin"},
        {"sin2", "sin2"},
        {"α+β", "\\alpha +\\beta "},
        {"<", " < "},
        {"∕", "/"},
        {"ä", "ä"},
        {"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(QUPRAUtil::getLatexFor(c.label), String(c.latex)) << c.label;
}

TEST(QUPRAUtil, GuessesBaselineAndMidlineFromTheInk) {
    constexpr float bottom = 100, width = 40;
    // With one character the height counts: for "g" 88.75 is 100 less a quarter of 45, and 22.5 is
    // half of 45. With two, the numbers fit the width per character, 40 / 2 = 20: "12" gets half
    // of it and "an" two thirds. The 95 of "gh" lies midway between the 90 of "gy" and the 100 of
    // "12".
    const struct {
        const char* label;
        float height, baseline, midlineShift;
        int layoutCode;  // of the first character
    } cases[] = {
        {"a", 30, 100, 20, 9}, {"f", 30, 100, 10, 9},  {"g", 45, 88.75f, 22.5f, 9},
        {"π", 30, 100, 20, 9}, {"1", 30, 100, 15, 9},  {"'", 3, 103, 4, 9},
        {",", 3, 99, 4, 8},    {"-", 2, 96, 32, 16},   {"=", 10, 105, 32, 18},
        {".", 4, 92, 16, 8},   {"→", 10, 108, 16, 16}, {"…", 4, 108, 16, 8},
        {"²", 10, -1, -1, -1}, {"12", 30, 100, 10, 9}, {"an", 30, 100, 40 / 3.0f, 9},
        {"gh", 40, 95, 10, 9}, {"gy", 30, 90, 10, 9},
    };
    for (const auto& c : cases) {
        const auto label = QUPRAUtil::getInfoFor(c.label, bottom, width, c.height, 9);
        EXPECT_FLOAT_EQ(label.baseline, c.baseline) << c.label;
        EXPECT_FLOAT_EQ(label.midlineShift, c.midlineShift) << c.label;
        // A baseline of -1 marks the label that could not be judged, and factor1 has to be -1
        // along with it.
        EXPECT_EQ(label.factor1, c.baseline == -1 ? -1 : 1) << c.label;
        // The layout code belongs to single characters; for a label it stays -1, even if the label
        // is one character long.
        EXPECT_EQ(label.layoutCode, -1) << c.label;
        const auto first = QUPRAUtil::getInfoForCharacter(c.label, bottom, width, c.height, 9);
        EXPECT_EQ(first.layoutCode, c.layoutCode) << c.label;
    }
}

TEST(QUPRAUtil, WritesLabelsInMathML) {
    // A number at the end keeps its mn element open, because the next label may continue it. In
    // "1.2.3" the second point cannot belong to the number, so it closes 1.2, becomes an operator,
    // and 3 opens a new number.
    const struct {
        const char *label, *expected;
    } cases[] = {
        {"12.5", "<mn> 12.5"},
        {"1.2.3", "<mn> 1.2 </mn>\n<mo> . </mo>\n<mn> 3"},
        {"acos", "<mi> acos </mi>\n"},
        {"2x", "<mn> 2 </mn>\n<mi> x </mi>\n"},
        {"x2", "<mi> x </mi>\n<mn> 2"},
        {"aä&b", "<mi> aä </mi>\n<mo> &amp; </mo>\n<mi> b </mi>\n"},
        {"<+", "<mo> &lt; </mo>\n<mo> + </mo>\n"},
        {">", "<mo> &gt; </mo>\n"},
        {"α", "<mi> &#x03B1; <!-- greek small letter alpha --> </mi>\n"},
        {"ℝ", "<mtext> &#x211D; <!-- double-struck capital R --> </mtext>\n"},
        {"∗", "<mo> ∗ <!--  latex: \\ast  --> </mo>\n"},
        {"′", "<mo> ′ </mo>\n"},
        {"", ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(textOf(markup(c.label)), c.expected);
}

TEST(QUPRAUtil, IndentsLinesByDepth) {
    BeautifyData data;
    data.depth = 2;
    // Two spaces per depth make four before "b". The indentation follows a line break, so "a" gets
    // none, and the empty line stays empty.
    QUPRAUtil::append("a\n\nb", data);
    EXPECT_EQ(textOf(data), "a\n\n    b");
}

TEST(QUPRAUtil, NumbersStayOpenFromLabelToLabel) {
    BeautifyData data;
    QUPRAUtil::startElement("<mrow>\n", data);
    // The inner call runs first and opens the number with "1"; ".5" then continues the same
    // element.
    data = markup(".5", markup("1", data));
    EXPECT_TRUE(data.numberOpen && data.numberHasPoint);
    // One level comes from the mrow and one from the open number.
    EXPECT_EQ(data.depth, 2);
    // Adding an element first closes the open number, which is why 1.5 gets its end tag ahead of
    // the mspace.
    QUPRAUtil::addElement("<mspace/>\n", data);
    QUPRAUtil::endElement("</mrow>\n", data);
    EXPECT_EQ(textOf(data), "<mrow>\n  <mn> 1.5 </mn>\n  <mspace/>\n</mrow>\n");
    EXPECT_FALSE(data.numberOpen || data.numberHasPoint);
    EXPECT_EQ(data.depth, 0);
}
