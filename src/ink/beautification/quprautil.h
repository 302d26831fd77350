#pragma once

#include <cstdint>
#include <string_view>

#include "core/string.h"
#include "ink/beautification/markupdata.h"

namespace kx {

/// What is known of the symbols in calculations and equations: how they sit on their line, and
/// how LaTeX and MathML write them.
class QUPRAUtil {
public:
    /// How a symbol's ink lies about its baseline and midline. No symbol has the values left out.
    enum QUPRACharacterType : std::int32_t {
        XHeight = 0,
        FullHeight = 1,
        Descender = 2,
        FullHeightDescender = 3,
        DigitHeight = 4,
        LargeOperator = 5,
        LetterJ = 6,
        NegatedRelation = 7,
        Semicolon = 8,
        Fence = 9,
        Prime = 10,
        Dash = 11,
        Comma = 12,
        FullStop = 14,
        HorizontalArrow = 16,
        DiagonalArrow = 20,
        Integral = 21,
        Ellipsis = 22,
        NotExists = 23,
        EqualsSign = 24,
        MiddleDot = 25,
        LowLine = 27
    };
    enum Category : std::int32_t {
        Number = 0,
        Letter = 1,  ///< joins its neighbours to one identifier
        Text = 2,
        Identifier = 3,  ///< on its own
        Operator = 6,
        Bracket = 7,
        Root = 8,
        Punctuation = 11
    };

    struct Character {
        nivu::String symbol;
        nivu::String code;  ///< the code point in hexadecimal, such as "03B1"
        nivu::String latex;
        QUPRACharacterType type = XHeight;
        std::int32_t alternateType = 0;  ///< of another common form of the symbol; -1 for none
        Category category = Number;
    };

    /// Measures of one character type. What a formula leaves out is 0 or unused.
    struct Info {
        QUPRACharacterType type;
        float baselineOffset;  ///< from the ink's bottom to the baseline, in half midline shifts
        float heightRatio;     ///< ink height to midline shift
        float widthRatio;    ///< divisor of the ink's width; of type 0, a second one of its height
        std::int32_t group;  ///< 0 tall, 1 wide, 2 about square; no formula reads it
    };

    struct Function {
        const char* name;
        const char* latex;
    };

    /// How MathML writes a symbol.
    struct Description {
        std::string_view code;  ///< as that of a `Character`
        bool numericEntity;     ///< written by its code, with its name in a comment
        std::string_view name;  ///< may be empty
    };

    /// -1 stands for unknown.
    struct LayoutInfo {
        float baseline = -1;
        float midlineShift = -1;  ///< a length, from the baseline
        float factor1 = -1;
        float factor2 = -1;
        std::int32_t layoutCode = -1;  ///< the equation parser's code for the kind of node
    };

    QUPRAUtil() = delete;

    static bool hasInformationsFor(nivu::Char character);
    /// Whether every character of the text is known.
    static bool hasInformationsFor(const nivu::String& text);
    /// An empty record when the character is unknown.
    static Character getStaticInformationsFor(nivu::Char character);
    /// Whether the label is one of the integral signs, and nothing else.
    static bool isIntegral(const nivu::String& label);

    /// The command of a function name such as "cos"; any other text comes back unchanged.
    static nivu::String convertLatexFunction(const nivu::String& name);
    static nivu::String getLatexFor(const nivu::String& label);

    // Metrics guessed from the ink's box, whose bottom is a y coordinate that grows downwards.

    static LayoutInfo getInfoForCharacter(nivu::Char character, float bottom, float width,
                                          float height, int layoutCode);
    /// Takes the box of a label of several characters to that of one of them.
    static void getAdjustedHeightFor(const nivu::String& label, float width, float* height,
                                     float* bottom);
    /// Of the whole label, whose layout code stays unknown.
    static LayoutInfo getInfoFor(const nivu::String& label, float bottom, float width, float height,
                                 int layoutCode);

    // MathML. Element texts are given whole, with their blanks and line feeds; what is written
    // between them is indented by depth.

    static void append(const nivu::String& text, BeautifyData& data);
    // These three first close a number that is still open.
    static void startElement(const nivu::String& text, BeautifyData& data);
    static void endElement(const nivu::String& text, BeautifyData& data);
    static void addElement(const nivu::String& text, BeautifyData& data);
    /// Writes the elements of one label. A number at its end stays open for further digits.
    static void toMathML(const nivu::String& label, BeautifyData& data);
    static void getHtmlFor(const nivu::String& label, BeautifyData& data) { toMathML(label, data); }
    static nivu::String getHtmlForCharacter(nivu::Char character);
    /// A comment that names the character, or nothing.
    static nivu::String getCommentForCharacter(nivu::Char character);
};

}  // namespace kx
