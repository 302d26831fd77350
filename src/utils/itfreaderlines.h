#pragma once

// The lowest step of reading an ink test file: its lines, their values, and the error met.

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "core/file.h"
#include "utils/itfnames.h"
#include "utils/itfreader.h"

namespace kx {

struct ItfReadError {
    int line = 0;
    ItfReader::Error code = ItfReader::NoError;
    nivu::String message;
};

/// The lines of an ink test file, and the values on the current one from left to right.
///
/// A value that is missing or does not convert reads as 0 or as the empty text and sets the error,
/// in place of an earlier one. Bytes of a text that are no UTF-8 become U+FFFD.
class ItfLines {
public:
    explicit ItfLines(nivu::File file) : file(std::move(file)) {}

    /// False at the end of the file, and from an error on.
    bool readLine();
    /// With its line end, up to a zero byte.
    std::string_view line() const { return buffer; }
    /// The two numbers with which the line begins, if it does.
    std::optional<nivu::Point> point() const;

    /// Empty when there is none.
    std::string_view nextToken();
    bool remainingOfLineIsEmpty() { return nextToken().empty(); }
    /// The rest of the line without blanks at its end.
    nivu::String parseString(bool required = true);
    nivu::String parseWord();
    std::int32_t parseInt();
    std::uint32_t parseUInt();
    std::int64_t parseMilliseconds();
    float parseFloat(bool required = true);
    /// A token that is no number goes into `word`.
    float parseFloatOrWord(nivu::String& word);

    const ItfReadError& error() const { return lastError; }
    bool failed() const { return lastError.code != ItfReader::NoError; }
    void setError(ItfReader::Error code, const nivu::String& message = nivu::String());
    void clearError() { lastError = ItfReadError(); }

private:
    std::int64_t parseInteger(std::int64_t least, std::int64_t most);

    nivu::File file;
    int lineNumber = 0;
    char buffer[itf::maxLineBytes + 1] = {};
    std::string_view rest;  ///< of the buffer, behind the last token and its separator
    ItfReadError lastError;
};

}  // namespace kx
