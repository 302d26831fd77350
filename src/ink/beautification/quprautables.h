/*
 * Holds the constant data by which characters are measured and written as LaTeX or markup. A
 * character leads by binary search to its row in `symbols`, and the type in that row is the index
 * of a row in `infos`, whose ratios turn the size of the ink into a baseline and a midline shift.
 * Names of functions have a table of their own, matched as whole words. Position carries meaning
 * here: `infos` must follow the numbering of the character types, and `symbols` must ascend by
 * code point.
 */
#pragma once

#include <cstdint>

#include "ink/beautification/quprautil.h"

/// The constant tables behind `QUPRAUtil`.
namespace kx::qupra {

using enum QUPRAUtil::QUPRACharacterType;
using enum QUPRAUtil::Category;

/// Measures of one character type. What a formula leaves out is 0 or unused.
struct Info {
    // As y grows downwards, types measured like Descender subtract this. A Descender 20 high with
    // its bottom at 100 has a shift of 20 / 2 = 10 and a baseline of 100 - 10 * 0.5 * 1 = 95.
    // Prime's negative value puts the baseline under the ink: 3 high gives a shift of 3 / 0.75 = 4
    // and a baseline of 103.
    float baselineOffset;  ///< from the ink's bottom to the baseline, in half midline shifts
    // Taller kinds of character need a larger ratio to arrive at the same shift: a FullHeight
    // letter 40 high gives 40 / 2 = 20, a LargeOperator 50 high gives 50 / 2.5 = 20. Dashes,
    // arrows and the equals sign take their shift from the width instead.
    float heightRatio;     ///< ink height to midline shift
    // A HorizontalArrow 50 wide gives a shift of 50 / 2 * 4 / 5 = 20, and an XHeight letter 30
    // high gives 30 / 1 / 1.5 = 20. Rows with 0 belong to types whose branch doesn't read this; a
    // branch that starts to divide by it needs another value there first, or the shift becomes
    // infinite.
    float widthRatio;      ///< divisor of the ink's width; of type 0, a second one of its height
};

/// By character type.
inline constexpr Info infos[] = {
    {0, 1, 1.5f},          //  0 XHeight
    {0, 2, 0},             //  1 FullHeight
    {1, 2, 1.25f},         //  2 Descender
    {1, 3, 0},             //  3 FullHeightDescender
    {0, 2, 1.25f},         //  4 DigitHeight
    {0, 2.5f, 0},          //  5 LargeOperator
    {1, 2.5f, 0},          //  6 LetterJ
    {0.5f, 2, 0},          //  7 NegatedRelation
    {0.5f, 2, 0},          //  8 Semicolon
    {0.5f, 2.5f, 0},       //  9 Fence
    {-1.5f, 0.75f, 0},     // 10 Prime
    {-0.25f, 0.5f, 1},     // 11 Dash
    {0.5f, 0.75f, 0},      // 12 Comma
    {0.25f, 0.5f, 0},      // 13
    {0, 0.25f, 0.25f},     // 14 FullStop
    {0, 0.75f, 1},         // 15
    {0, 0.75f, 2},         // 16 HorizontalArrow
    {0, 0.75f, 3},         // 17
    {0, 0.75f, 4},         // 18
    {0, 1, 1},             // 19
    {0, 2, 2},             // 20 DiagonalArrow
    {0.75f, 2.5f, 0},      // 21 Integral
    {0, 0.25f, 2},         // 22 Ellipsis
    {0.5f, 2.5f, 0},       // 23 NotExists
    {-0.125f, 0.75f, 1},   // 24 EqualsSign
    {0.25f, 0.5f, 0.25f},  // 25 MiddleDot
    {0.25f, 0.5f, 2},      // 26
    {0.25f, 0.5f, 1},      // 27 LowLine
};

// Pairs the choice of a numeric reference with the text of a comment. The two are independent:
// `&`, `<` and `>` ask for a reference with an empty comment, while 0x2215 and 0x2217 have a
// comment and no reference.
struct Markup {
    // True in rows made with `entity()`, false in `plain` and in the rows that spell the pair out
    // in braces.
    bool numericEntity;
    // No comment is an empty string, not null. Only the pointer is kept, so it must point at
    // something that lives as long as the tables, such as a literal.
    const char* comment;
};
// Has to be constexpr, because it is called inside the initialiser of a constexpr table; that also
// makes it inline, as a function defined in a header must be. Pass an empty literal when there is
// nothing to say.
constexpr Markup entity(const char* comment) {
    return {true, comment};
}
// The default markup of a row, yet some rows must write it out: values go by position, so the row
// of `G` reaches its alternate type only by filling the places before it with `itself` and
// `plain`.
inline constexpr Markup plain{false, ""};
// Marks a character that is its own LaTeX. Being null, it is told from a real text by the pointer
// alone: `latexOf` then builds the string from the code point. An empty string in its place would
// make the character vanish from the LaTeX.
inline constexpr const char* itself = nullptr;

// Rows are filled by position, so a new member belongs at the end, with a default; put in between,
// it would shift the later values of the existing rows. The defaults let the row of `!` stop after
// its category.
struct Symbol {
    // `find` searches by halves, so rows must ascend without repeats; one out of place can hide
    // itself and others. Gaps are fine: `^` would belong between `]` and `_`, so its search ends
    // at `_`, whose different code point makes the result null.
    std::uint32_t codePoint;
    // Picks both the row of `infos` and the branch of `getInfoForCharacter` that applies it, so
    // the two must fit each other. It tells how the ink stands on the line, not what the character
    // means: `/` shares Fence with the brackets, `t` shares DigitHeight with the digits.
    QUPRAUtil::QUPRACharacterType type;
    // Decides the MathML element. Neighbouring letters are collected into one mi and digits into
    // one mn, while an Identifier gets an mi of its own. Text becomes mtext, and the other
    // categories become mo, except for a point taken into a number.
    QUPRAUtil::Category category;
    // The space at the end of a command closes its name: \alpha followed by x gives \alpha x,
    // where without it the two would run together as \alphax. Braces need a command because bare
    // ones group in LaTeX.
    const char* latex = itself;
    Markup markup = plain;
    // A second character type, held as a plain number so that -1, which is no type, can mean none.
    // `f` is FullHeightDescender with FullHeight, number 1, as its alternate.
    // `getStaticInformationsFor` hands it on, while `getInfoForCharacter` measures by the main
    // type alone.
    std::int32_t alternateType = -1;
};

/// By code point.
inline constexpr Symbol symbols[] = {
    {'!', FullHeight, Operator},
    {'#', FullHeight, Text, "\\# "},
    {'$', FullHeight, Text, "\\$ "},
    {'%', FullHeight, Operator, "\\% "},
    {'&', FullHeight, Operator, "\\& ", entity("")},
    {'\'', Prime, Punctuation},
    {'(', Fence, Bracket},
    {')', Fence, Bracket},
    {'*', XHeight, Operator, "\\ast "},
    {'+', XHeight, Operator},
    {',', Comma, Punctuation},
    {'-', Dash, Operator},
    {'.', FullStop, Punctuation},
    {'/', Fence, Operator},
    {'0', DigitHeight, Number},
    {'1', DigitHeight, Number},
    {'2', DigitHeight, Number},
    {'3', DigitHeight, Number},
    {'4', DigitHeight, Number},
    {'5', DigitHeight, Number},
    {'6', DigitHeight, Number},
    {'7', DigitHeight, Number},
    {'8', DigitHeight, Number},
    {'9', DigitHeight, Number},
    {':', XHeight, Punctuation},
    {';', Semicolon, Punctuation},
    {'<', FullHeight, Operator, " < ", entity("")},
    {'=', EqualsSign, Operator},
    {'>', FullHeight, Operator, " > ", entity("")},
    {'?', FullHeight, Punctuation},
    {'@', FullHeight, Operator},
    {'A', FullHeight, Letter},
    {'B', FullHeight, Letter},
    {'C', FullHeight, Letter},
    {'D', FullHeight, Letter},
    {'E', FullHeight, Letter},
    {'F', FullHeight, Letter},
    {'G', FullHeight, Letter, itself, plain, FullHeightDescender},
    {'H', FullHeight, Letter},
    {'I', FullHeight, Letter},
    {'J', FullHeight, Letter, itself, plain, FullHeightDescender},
    {'K', FullHeight, Letter},
    {'L', FullHeight, Letter},
    {'M', FullHeight, Letter},
    {'N', FullHeight, Letter},
    {'O', FullHeight, Letter},
    {'P', FullHeight, Letter},
    {'Q', FullHeight, Letter},
    {'R', FullHeight, Letter},
    {'S', FullHeight, Letter},
    {'T', FullHeight, Letter},
    {'U', FullHeight, Letter},
    {'V', FullHeight, Letter},
    {'W', FullHeight, Letter},
    {'X', FullHeight, Letter},
    {'Y', FullHeight, Letter, itself, plain, FullHeightDescender},
    {'Z', FullHeight, Letter},
    {'[', Fence, Bracket},
    {'\\', FullHeight, Operator, "\\backslash "},
    {']', Fence, Bracket},
    {'_', LowLine, Operator, "\\_ "},
    {'a', XHeight, Letter},
    {'b', FullHeight, Letter},
    {'c', XHeight, Letter},
    {'d', FullHeight, Letter},
    {'e', XHeight, Letter},
    {'f', FullHeightDescender, Letter, itself, plain, FullHeight},
    {'g', Descender, Letter},
    {'h', FullHeight, Letter},
    {'i', DigitHeight, Letter},
    {'j', LetterJ, Letter},
    {'k', FullHeight, Letter},
    {'l', FullHeight, Letter},
    {'m', XHeight, Letter},
    {'n', XHeight, Letter},
    {'o', XHeight, Letter},
    {'p', Descender, Letter},
    {'q', Descender, Letter},
    {'r', XHeight, Letter},
    {'s', XHeight, Letter},
    {'t', DigitHeight, Letter},
    {'u', XHeight, Letter},
    {'v', XHeight, Letter},
    {'w', XHeight, Letter},
    {'x', XHeight, Letter},
    {'y', Descender, Letter},
    {'z', XHeight, Letter, itself, plain, Descender},
    {'{', Fence, Bracket, "\\{ "},
    {'|', Fence, Bracket, "\\vline "},
    {'}', Fence, Bracket, "\\} "},
    {0x00A2, XHeight, Text, "\\cent ", entity("cent sign")},
    {0x00A3, FullHeight, Text, "\\pounds ", entity("pound sign")},
    {0x00A5, FullHeight, Text, "\\yen ", entity("yen sign")},
    {0x00A9, FullHeight, Text, "\\copyright ", entity("copyright sign")},
    {0x00B1, XHeight, Operator, "\\pm ", entity("plus-minus sign")},
    {0x00B5, Descender, Identifier, "\\mu ", entity("micro sign")},
    {0x00B7, MiddleDot, Punctuation, "\\cdot ", entity("middle dot")},
    {0x00D7, XHeight, Operator, "\\times ", entity("multiplication sign")},
    {0x00F7, XHeight, Operator, "\\div ", entity("division sign")},
    {0x0393, FullHeight, Identifier, "\\Gamma ", entity("greek capital letter gamma")},
    {0x0394, FullHeight, Identifier, "\\Delta ", entity("greek capital letter delta")},
    {0x0398, FullHeight, Identifier, "\\Theta ", entity("greek capital letter theta")},
    {0x039B, FullHeight, Identifier, "\\Lambda ", entity("greek capital letter lambda")},
    {0x039E, FullHeight, Identifier, "\\Xi ", entity("greek capital letter xi")},
    {0x03A0, FullHeight, Identifier, "\\Pi ", entity("greek capital letter pi")},
    {0x03A3, FullHeight, Identifier, "\\Sigma ", entity("greek capital letter sigma")},
    {0x03A5, FullHeight, Identifier, "\\Upsilon ", entity("greek capital letter upsilon")},
    {0x03A6, FullHeight, Identifier, "\\Phi ", entity("greek capital letter phi")},
    {0x03A9, FullHeight, Identifier, "\\Omega ", entity("greek capital letter omega")},
    {0x03B1, XHeight, Identifier, "\\alpha ", entity("greek small letter alpha")},
    {0x03B2, Fence, Identifier, "\\beta ", entity("greek small letter beta"), FullHeight},
    {0x03B3, DigitHeight, Identifier, "\\gamma ", entity("greek small letter gamma"), FullHeight},
    {0x03B4, FullHeight, Identifier, "\\delta ", entity("greek small letter delta")},
    {0x03B5, XHeight, Identifier, "\\varepsilon ", entity("greek small letter epsilon")},
    {0x03B6, Fence, Identifier, "\\zeta ", entity("greek small letter zeta"), FullHeightDescender},
    {0x03B7, Descender, Identifier, "\\eta ", entity("greek small letter eta"), XHeight},
    {0x03B8, XHeight, Identifier, "\\theta ", entity("greek small letter theta")},
    {0x03B9, XHeight, Identifier, "\\iota ", entity("greek small letter iota")},
    {0x03BA, XHeight, Identifier, "\\kappa ", entity("greek small letter kappa")},
    {0x03BB, DigitHeight, Identifier, "\\lambda ", entity("greek small letter lambda"), Semicolon},
    {0x03BD, XHeight, Identifier, "\\nu ", entity("greek small letter nu")},
    {0x03BE, FullHeight, Identifier, "\\xi ", entity("greek small letter xi")},
    {0x03C0, DigitHeight, Identifier, "\\pi ", entity("greek small letter pi")},
    {0x03C1, Descender, Identifier, "\\rho ", entity("greek small letter rho")},
    {0x03C3, XHeight, Identifier, "\\sigma ", entity("greek small letter sigma")},
    {0x03C4, XHeight, Identifier, "\\tau ", entity("greek small letter tau")},
    {0x03C5, XHeight, Identifier, "\\upsilon ", entity("greek small letter upsilon")},
    {0x03C6, Descender, Identifier, "\\varphi ", entity("greek small letter phi")},
    {0x03C7, Descender, Identifier, "\\chi ", entity("greek small letter chi"), XHeight},
    {0x03C8, Descender, Identifier, "\\psi ", entity("greek small letter psi ")},
    {0x03C9, XHeight, Identifier, "\\omega ", entity("greek small letter omega")},
    {0x03D5, FullHeight, Identifier, "\\phi ", entity("greek phi symbol")},
    {0x2026, Ellipsis, Punctuation, "\\ldots ", entity("horizontal ellipsis")},
    {0x2030, FullHeight, Operator, itself, entity("per mille sign")},
    {0x2032, Prime, Punctuation, "\\prime "},
    {0x20A9, FullHeight, Text, "\\textwon", entity("won sign")},
    {0x20AC, FullHeight, Text, "\\euro ", entity("euro sign")},
    {0x2102, FullHeight, Text, "\\mathbb{C} ", entity("double-struck capital C")},
    {0x210F, FullHeight, Identifier, "\\hbar ", entity("planck constant over two pi")},
    {0x2115, FullHeight, Text, "\\mathbb{N} ", entity("double-struck capital N")},
    {0x211A, FullHeight, Text, "\\mathbb{Q} ", entity("double-struck capital Q")},
    {0x211D, FullHeight, Text, "\\mathbb{R} ", entity("double-struck capital R")},
    {0x2124, FullHeight, Text, "\\mathbb{Z} ", entity("double-struck capital Z")},
    {0x2190, HorizontalArrow, Operator, "\\leftarrow ", entity("leftwards arrow")},
    {0x2191, FullHeight, Bracket, "\\uparrow ", entity("upwards arrow")},
    {0x2192, HorizontalArrow, Operator, "\\rightarrow ", entity("rightwards arrow")},
    {0x2193, FullHeight, Bracket, "\\downarrow ", entity("downwards arrow")},
    {0x2194, HorizontalArrow, Operator, "\\leftrightarrow ", entity("left right arrow")},
    {0x2195, FullHeight, Bracket, "\\updownarrow ", entity("up down arrow")},
    {0x2196, DiagonalArrow, Operator, "\\nwarrow ", entity("north west arrow")},
    {0x2197, DiagonalArrow, Operator, "\\nearrow ", entity("north east arrow")},
    {0x2198, DiagonalArrow, Operator, "\\searrow ", entity("south east arrow")},
    {0x2199, DiagonalArrow, Operator, "\\swarrow ", entity("south west arrow")},
    {0x21D0, HorizontalArrow, Operator, "\\Leftarrow ", entity("leftwards double arrow")},
    {0x21D1, FullHeight, Bracket, "\\Uparrow ", entity("upwards double arrow")},
    {0x21D2, HorizontalArrow, Operator, "\\Rightarrow ", entity("rightwards double arrow")},
    {0x21D3, FullHeight, Bracket, "\\Downarrow ", entity("downwards double arrow")},
    {0x21D4, HorizontalArrow, Operator, "\\Leftrightarrow ", entity("left right double arrow")},
    {0x21D5, FullHeight, Bracket, "\\Updownarrow ", entity("up down double arrow")},
    {0x2200, FullHeight, Operator, "\\forall ", entity("for all")},
    {0x2202, FullHeight, Operator, "\\partial ", entity("partial differential")},
    {0x2203, FullHeight, Operator, "\\exists ", entity("there exists")},
    {0x2204, NotExists, Operator, "\\nexists ", entity("there does not exist")},
    {0x2205, FullHeight, Operator, "\\emptyset ", entity("empty set")},
    {0x2207, FullHeight, Operator, "\\nabla ", entity("nabla")},
    {0x2208, FullHeight, Operator, "\\in ", entity("element of")},
    {0x2209, NegatedRelation, Operator, "\\notin ", entity("not an element of")},
    {0x220B, XHeight, Operator, "\\ni ", entity("contains as member")},
    {0x220C, NegatedRelation, Operator, "\\not \\ni ", entity("does not contain as member")},
    {0x220F, LargeOperator, Operator, "\\prod ", entity("n-ary product")},
    {0x2211, LargeOperator, Operator, "\\sum ", entity("n-ary summation")},
    {0x2215, Fence, Operator, "/", {false, " latex: /"}},
    {0x2217, XHeight, Operator, "\\ast ", {false, " latex: \\ast "}},
    {0x2218, Dash, Punctuation, "\\circ ", entity("ring operator")},
    {0x221A, LargeOperator, Root, "\\sqrt ", entity("square root")},
    {0x221D, XHeight, Operator, "\\propto ", entity("proportional to")},
    {0x221E, XHeight, Identifier, "\\infty ", entity("infinity")},
    {0x2220, XHeight, Operator, "\\angle ", entity("angle")},
    {0x2225, Fence, Bracket, "\\parallel ", entity("parallel to")},
    {0x2227, XHeight, Operator, "\\wedge ", entity("logical and")},
    {0x2228, XHeight, Operator, "\\vee ", entity("logical or")},
    {0x2229, XHeight, Operator, "\\cap ", entity("intersection")},
    {0x222A, XHeight, Operator, "\\cup ", entity("union")},
    {0x222B, Integral, Operator, "\\int ", entity("integral")},
    {0x222C, Integral, Operator, "\\iint ", entity("double integral")},
    {0x222D, Integral, Operator, "\\iiint ", entity("triple integral")},
    {0x222E, Integral, Operator, "\\oint ", entity("contour integral")},
    {0x222F, Integral, Operator, "\\oiint ", entity("surface integral")},
    {0x2230, Integral, Operator, "\\oiiint ", entity("volume integral")},
    {0x223C, Dash, Operator, "\\sim ", entity("tilde operator")},
    {0x2243, XHeight, Operator, "\\simeq ", entity("asymptotically equal to")},
    {0x2252, DigitHeight, Operator, "\\fallingdotseq ",
     entity("approximately equal to or the image of")},
    {0x2260, XHeight, Operator, "\\neq ", entity("not equal to")},
    {0x2261, XHeight, Operator, "\\equiv ", entity("identical to")},
    {0x2262, XHeight, Operator, "\\not \\equiv ", entity("not identical to")},
    {0x2264, FullHeight, Operator, "\\leq ", entity("less-than or equal to")},
    {0x2265, FullHeight, Operator, "\\geq ", entity("greater-than or equal to")},
    {0x226A, XHeight, Operator, "\\ll ", entity("much less-than")},
    {0x226B, XHeight, Operator, "\\gg ", entity("much greater-than")},
    {0x2282, XHeight, Operator, "\\subset ", entity("subset of")},
    {0x2283, XHeight, Operator, "\\supset ", entity("superset of")},
    {0x2284, NegatedRelation, Operator, "\\not \\subset ", entity("not a subset of")},
    {0x2285, XHeight, Operator, "\\not \\supset ", entity("not a superset of")},
    {0x2286, XHeight, Operator, "\\subseteq ", entity("subset of or equal to")},
    {0x2287, XHeight, Operator, "\\supseteq ", entity("superset of or equal to")},
    {0x2288, NegatedRelation, Operator, "\\not \\subseteq ",
     entity("neither a subset of nor equal to")},
    {0x2289, XHeight, Operator, "\\not \\supseteq ", entity("neither a superset of nor equal to")},
    {0x2295, XHeight, Operator, "\\oplus ", entity("circled plus")},
    {0x2296, XHeight, Operator, "\\ominus ", entity("circled minus")},
    {0x2297, XHeight, Operator, "\\otimes ", entity("circled times")},
    {0x2299, XHeight, Operator, "\\odot ", entity("circled dot operator")},
    {0x22A5, FullHeight, Operator, "\\bot ", entity("up tack")},
    {0x27E8, Fence, Bracket, "\\langle ", entity("mathematical left angle bracket")},
    {0x27E9, Fence, Bracket, "\\rangle ", entity("mathematical right angle bracket")},
};

struct Function {
    // Compared as a whole and with case: `Pr` is found, `pr` is not, and `cosh` is never taken for
    // `cos`.
    const char* name;
    // Must differ from the name, because `getLatexFor` recognises a match by the text having
    // changed; the leading backslash sees to that. The closing space keeps sin and a following x
    // apart.
    const char* latex;
};

// Searched from the front for an equal name, so the order matters only if a name occurs twice,
// when the first wins. Names may share a command, as `acos` and `arccos` do. A name without a row
// comes back unchanged from `convertLatexFunction`.
inline constexpr Function functions[] = {
    {"acos", "\\arccos "},   {"asin", "\\arcsin "},   {"atan", "\\arctan "},
    {"arccos", "\\arccos "}, {"arcsin", "\\arcsin "}, {"arctan", "\\arctan "},
    {"arg", "\\arg "},       {"cosh", "\\cosh "},     {"cos", "\\cos "},
    {"coth", "\\coth "},     {"cot", "\\cot "},       {"csc", "\\csc "},
    {"deg", "\\deg "},       {"det", "\\det "},       {"dim", "\\dim "},
    {"exp", "\\exp "},       {"gcd", "\\gcd "},       {"hom", "\\hom "},
    {"inf", "\\inf "},       {"ker", "\\ker "},       {"lg", "\\lg "},
    {"liminf", "\\liminf "}, {"limsup", "\\limsup "}, {"lim", "\\lim "},
    {"ln", "\\ln "},         {"log", "\\log "},       {"max", "\\max "},
    {"min", "\\min "},       {"Pr", "\\Pr "},         {"sec", "\\sec "},
    {"sinh", "\\sinh "},     {"sin", "\\sin "},       {"sup", "\\sup "},
    {"tanh", "\\tanh "},     {"tan", "\\tan "},
};

}  // namespace kx::qupra
