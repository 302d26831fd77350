#pragma once

#include <algorithm>
#include <cstddef>
#include <string_view>

#include "core/string.h"
#include "ink/inkitem.h"

/// What the reader and the writer of ink test files agree on.
///
/// A file is lines of text: fields, each from its "StartField" on, and strokes that belong to the
/// fields in whose active boxes they lie.
///
///     # a comment on the file
///     StartField name
///     AddResource en_US-ak-cur.res
///     AddActiveBox 0 0 400 200
///     # timestamps 0 40
///     AddStroke
///     10.0 20.0
///     12.5 24.0
namespace kx::itf {

/// The writer cuts a longer line; the reader takes it in pieces, each a line of its own.
inline constexpr std::size_t maxLineBytes = 199;
inline constexpr std::string_view separators = " \t\r\n";
inline constexpr std::string_view blanks = " \t";
inline constexpr std::string_view lineEnds = "\r\n";

inline constexpr char startPage[] = "StartPage";  ///< means nothing to the reader
inline constexpr char startField[] = "StartField";
inline constexpr char startInputUnit[] = "StartInputUnit";
inline constexpr char setGuideBox[] = "SetGuideBox";
inline constexpr char addCharacter[] = "AddCharacter";
inline constexpr char addString[] = "AddString";
inline constexpr char addStroke[] = "AddStroke";
inline constexpr char setGuideLines[] = "SetGuideLines";
inline constexpr char addActiveBox[] = "AddActiveBox";
inline constexpr char addResource[] = "AddResource";
inline constexpr char addResDir[] = "AddResDir";
inline constexpr char addWordToLexicon[] = "AddWordToLexicon";
inline constexpr char setSpeedQualityCompromise[] = "SetSpeedQualityCompromise";
inline constexpr char setCharListSize[] = "SetCharListSize";
inline constexpr char setWordListSize[] = "SetWordListSize";
inline constexpr char setTextListSize[] = "SetTextListSize";
inline constexpr char setFont[] = "SetFont";

// Kinds of input units
inline constexpr char charUnit[] = "CHAR";
inline constexpr char wordUnit[] = "WORD";
inline constexpr char singleLineUnit[] = "SINGLE_LINE_TEXT";
inline constexpr char multiLineUnit[] = "MULTI_LINE_TEXT";

// Comment lines that describe the next stroke
inline constexpr char timeStamps[] = "timestamps";
inline constexpr char timeStamp[] = "timestamp";
inline constexpr char color[] = "color";
inline constexpr char width[] = "width";

/// A character that can't stand in a line as it is.
struct NamedCharacter {
    std::string_view name;
    std::string_view text;
};
inline constexpr NamedCharacter space = {"SPACE", " "};
inline constexpr NamedCharacter lineBreak = {"CR", "\n"};
inline constexpr NamedCharacter replacement = {"REPLACEMENT_CHARACTER", "\uFFFD"};
inline constexpr NamedCharacter namedCharacters[] = {space, lineBreak, replacement};

/// The duration counts with its sign: a stroke may end before it starts.
inline nivu::TimeStamp startTimeOf(const InkItem& item) {
    return item.timeStamp().shifted(-std::int64_t{static_cast<std::int32_t>(item.duration())});
}

/// There must be an item.
inline nivu::TimeStamp earliestStart(const nivu::List<InkItem>& items) {
    return startTimeOf(*std::ranges::min_element(items, {}, startTimeOf));
}

/// "line 12: text (message)", without the line 0 and without an empty message.
inline nivu::String describeError(int line, const nivu::String& text, const nivu::String& message) {
    const nivu::String place = line > 0 ? nivu::String::sprintf("line %d: ", line) : "";
    return message.isEmpty() ? place + text : place + text + " (" + message + ")";
}

}  // namespace kx::itf
