/*
 * Looks characters up in the constant tables and derives layout measures, LaTeX and MathML from
 * their rows. For layout, `getInfoFor` corrects the height of a whole label, measures each
 * character and merges the results. For MathML, `toMathML` writes elements through `append` and
 * keeps its state in `BeautifyData`. A number element can stay open there even after `toMathML`
 * returns; the next element started, ended or added closes it, so a number at the very end needs
 * one more such call.
 */
#include "ink/beautification/quprautil.h"

#include <algorithm>
#include <iterator>
#include <string>

#include "ink/beautification/quprautables.h"

namespace kx {

using namespace qupra;
using nivu::Char;
using nivu::List;
using nivu::String;

namespace {

/// Null for an unknown character.
const Symbol* find(Char character) {
    const std::uint32_t codePoint = character.unicode();
    const Symbol* found = std::ranges::lower_bound(symbols, codePoint, {}, &Symbol::codePoint);
    return found != std::end(symbols) && found->codePoint == codePoint ? found : nullptr;
}

std::string codeOf(const Symbol& symbol) {
    return String::sprintf("%04X", symbol.codePoint);
}

/// Null for a symbol without one.
const QUPRAUtil::Description* descriptionOf(const Symbol& symbol) {
    const std::string code = codeOf(symbol);
    // Codes are compared as text, so `descriptions` must be sorted that way. This agrees with
    // numeric order because `codeOf` pads to four digits: 00B1 comes before 2200.
    const auto* found = std::ranges::lower_bound(descriptions, std::string_view(code), {},
                                                 &QUPRAUtil::Description::code);
    return found != std::end(descriptions) && found->code == code ? found : nullptr;
}

String latexOf(const Symbol& symbol) {
    return symbol.latex ? String(symbol.latex) : String(Char::fromUnicode(symbol.codePoint));
}

// A kept value of -1 means nothing kept yet, so the first value replaces it whatever its size.
void keepSmaller(float& kept, float value) {
    if (kept == -1 || value < kept)
        kept = value;
}

void keepLarger(float& kept, float value) {
    if (kept == -1 || value > kept)
        kept = value;
}

void closeNumber(BeautifyData& data) {
    if (!data.numberOpen)
        return;
    data.numberOpen = false;
    data.numberHasPoint = false;
    QUPRAUtil::append(" </mn>\n", data);
    --data.depth;
}

void addToken(const std::string& name, const String& content, BeautifyData& data) {
    QUPRAUtil::startElement("<" + name + "> ", data);
    QUPRAUtil::append(content, data);
    QUPRAUtil::endElement(" </" + name + ">\n", data);
}

String escaped(Char character) {
    if (character == '&')
        return "&amp;";
    if (character == '<')
        return "&lt;";
    if (character == '>')
        return "&gt;";
    return QUPRAUtil::getHtmlForCharacter(character);
}

void addDigit(Char digit, BeautifyData& data) {
    if (!data.numberOpen) {
        QUPRAUtil::startElement("<mn> ", data);
        // Set only after `startElement`, which begins with `closeNumber` and would otherwise close
        // a number that isn't written yet.
        data.numberOpen = true;
    }
    QUPRAUtil::append(digit, data);
}

const char* elementOf(QUPRAUtil::Category category) {
    return category == Text ? "mtext" : category == Identifier ? "mi" : "mo";
}

}  // namespace

bool QUPRAUtil::hasInformationsFor(Char character) {
    return find(character);
}

bool QUPRAUtil::hasInformationsFor(const String& text) {
    return std::ranges::all_of(text.characters(), find);
}

QUPRAUtil::Character QUPRAUtil::getStaticInformationsFor(Char character) {
    const Symbol* symbol = find(character);
    if (!symbol)
        return {};
    return {character,    codeOf(*symbol),       latexOf(*symbol),
            symbol->type, symbol->alternateType, symbol->category};
}

bool QUPRAUtil::isIntegral(const String& label) {
    const Symbol* symbol = label.length() == 1 ? find(label.firstChar()) : nullptr;
    return symbol && symbol->type == Integral;
}

String QUPRAUtil::convertLatexFunction(const String& name) {
    const auto* found = std::ranges::find(functions, name.string(), &Function::name);
    return found == std::end(functions) ? name : String(found->latex);
}

String QUPRAUtil::getLatexFor(const String& label) {
    const String function = convertLatexFunction(label);
    // A changed text means that the whole label was a function name; otherwise each character is
    // translated by itself.
    if (function != label)
        return function;
    String latex;
    for (Char character : label.characters()) {
        const Symbol* symbol = find(character);
        latex += symbol ? latexOf(*symbol) : String(character);
    }
    return latex;
}

QUPRAUtil::LayoutInfo QUPRAUtil::getInfoForCharacter(Char character, float bottom, float width,
                                                     float height, int layoutCode) {
    const Symbol* symbol = find(character);
    if (!symbol)
        return {};
    const Info& info = infos[symbol->type];
    LayoutInfo result{bottom, height, 1, 1, layoutCode};
    float& shift = result.midlineShift;
    switch (symbol->type) {
        case XHeight:
            shift = height / info.heightRatio / info.widthRatio;
            break;
        case FullHeight:
        case FullHeightDescender:
        case LargeOperator:
        case NegatedRelation:
            shift = height / info.heightRatio;
            break;
        case DigitHeight:
            // Pi shares its type with the digits but is divided by less: 30 high, it gives 30 /
            // 1.5 = 20, where a digit gives 30 / 2 = 15.
            shift = height / (character == Char::pi ? 1.5f : info.heightRatio);
            break;
        case Comma:
            // A comma differs from the types below only in its layout code. With a height of 6 and
            // its bottom at 100, it gets a shift of 6 / 0.75 = 8 and a baseline of 100 - 8 * 0.5 *
            // 0.5 = 98.
            result.layoutCode = 8;
            [[fallthrough]];
        case Descender:
        case LetterJ:
        case Semicolon:
        case Fence:
        case Prime:
        case Integral:
        case NotExists:
            shift = height / info.heightRatio;
            result.baseline = bottom - shift * 0.5f * info.baselineOffset;
            break;
        case Dash:
        case LowLine:
            shift = width / info.widthRatio * 0.8f;
            result.baseline = bottom + shift * 0.5f * info.baselineOffset;
            result.layoutCode = 16;
            break;
        case FullStop:
        case MiddleDot:
            shift = height * 4;
            result.baseline = bottom - shift * 0.5f;
            result.layoutCode = 8;
            break;
        case HorizontalArrow:
        case DiagonalArrow:
        case Ellipsis:
            shift = width / info.widthRatio * 4 / 5;
            result.baseline = bottom + shift * 0.5f;
            result.layoutCode = symbol->type == Ellipsis ? 8 : 16;
            break;
        case EqualsSign:
            shift = width / info.widthRatio * 4 / 5;
            result.baseline = bottom + height * 0.5f;
            result.layoutCode = 18;
            break;
    }
    return result;
}

// Reduces the height of a label by the kinds of character in it: 30 becomes 15 for `hg`, where
// tall and descending meet, and 20 for `xa`, `hx` or `pq`. A single character is left alone, and
// characters without a row don't count.
void QUPRAUtil::getAdjustedHeightFor(const String& label, float width, float* height,
                                     float* bottom) {
    const List<Char> characters = label.characters();
    if (characters.size() < 2)
        return;
    bool low = false, tall = false;
    Char firstDescending;
    for (Char character : characters) {
        const Symbol* symbol = find(character);
        if (!symbol)
            continue;
        low = low || symbol->type == XHeight;
        tall = tall || symbol->type == FullHeight || symbol->type == DigitHeight;
        if (firstDescending.isNull() && (symbol->type == Descender || symbol->type == LetterJ))
            firstDescending = character;
    }
    const bool descending = !firstDescending.isNull();
    if (tall && descending)
        *height *= 0.5f;
    else if (tall || low || descending)
        *height /= 1.5f;
    // Relies on the height already reduced above: `pq`, 30 high with its bottom at 100, arrives
    // with 20, so the shift is 10 and the bottom moves to 95.
    if (descending && !tall && !low)
        *bottom = getInfoForCharacter(firstDescending, *bottom, width, *height, 0).baseline;
}

QUPRAUtil::LayoutInfo QUPRAUtil::getInfoFor(const String& label, float bottom, float width,
                                            float height, int layoutCode) {
    // Changes only this function's own copies, and before the loop, so that every character is
    // measured against the same values.
    getAdjustedHeightFor(label, width, &height, &bottom);
    LayoutInfo result;
    for (Char character : label.characters()) {
        const LayoutInfo info = getInfoForCharacter(character, bottom, width, height, layoutCode);
        keepSmaller(result.baseline, info.baseline);
        keepSmaller(result.midlineShift, info.midlineShift);
        keepLarger(result.factor1, info.factor1);
        keepLarger(result.factor2, info.factor2);
    }
    return result;
}

void QUPRAUtil::append(const String& text, BeautifyData& data) {
    std::string written;
    for (char byte : text.string()) {
        if (byte == '\n') {
            // The indentation waits for the next character, because `endElement` may lower the
            // depth before that is written.
            data.atLineStart = true;
        } else if (data.atLineStart) {
            // Depth 2 gives 4 spaces. A negative depth is held at 0, since as a size_t it would
            // become a huge count.
            written.append(2 * static_cast<size_t>(std::max(data.depth, 0)), ' ');
            data.atLineStart = false;
        }
        written += byte;
    }
    data.text += written;
}

void QUPRAUtil::startElement(const String& text, BeautifyData& data) {
    closeNumber(data);
    append(text, data);
    // Raised after the tag is written, so the tag is indented like its siblings and only its
    // content goes deeper.
    ++data.depth;
}

void QUPRAUtil::endElement(const String& text, BeautifyData& data) {
    closeNumber(data);
    // Lowered before the tag is written, so an end tag on a line of its own stands under its start
    // tag. The open number goes first, being one level deeper.
    --data.depth;
    append(text, data);
}

void QUPRAUtil::addElement(const String& text, BeautifyData& data) {
    closeNumber(data);
    append(text, data);
}

// In `2x+1`, 2 opens a number and x is collected; + writes x as an mi, whose start closes the
// number, and then itself as an mo. The final 1 leaves a number open, so a following label `5`
// continues it to 15.
void QUPRAUtil::toMathML(const String& label, BeautifyData& data) {
    String identifier;
    const auto endIdentifier = [&] {
        if (!identifier.isEmpty())
            addToken("mi", identifier, data);
        identifier.clear();
    };
    for (Char character : label.characters()) {
        const Symbol* symbol = find(character);
        if (!symbol || symbol->category == Letter) {
            identifier += escaped(character);
            continue;
        }
        // Collected letters go out first, or they would land behind the character that follows
        // them.
        endIdentifier();
        if (symbol->category == Number) {
            addDigit(character, data);
        } else if (character == '.' && data.numberOpen && !data.numberHasPoint) {
            // Only the first point joins a number: in `1.2.3` the second becomes an mo, which
            // closes 1.2, and 3 starts a new number.
            append(character, data);
            data.numberHasPoint = true;
        } else {
            addToken(elementOf(symbol->category),
                     escaped(character) + getCommentForCharacter(character), data);
        }
    }
    endIdentifier();
}

String QUPRAUtil::getHtmlForCharacter(Char character) {
    const Symbol* symbol = find(character);
    const Description* description = symbol ? descriptionOf(*symbol) : nullptr;
    if (!description || !description->numericEntity)
        return character;
    return "&#x" + codeOf(*symbol) + ";";
}

String QUPRAUtil::getCommentForCharacter(Char character) {
    const Symbol* symbol = find(character);
    if (!symbol)
        return String();
    std::string comment;
    // A description decides alone: its name if it asks for a numeric reference, otherwise nothing.
    // Without one, characters above `~` show their LaTeX, and ASCII gets no comment.
    if (const Description* description = descriptionOf(*symbol))
        comment = description->numericEntity ? description->name : "";
    else if (symbol->codePoint > '~')
        comment = " latex: " + latexOf(*symbol).string();
    return comment.empty() ? String() : String(" <!-- " + comment + " -->");
}

}  // namespace kx
