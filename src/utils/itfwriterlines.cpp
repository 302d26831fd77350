/*
 * Joins numbers, points and rectangles into lines with fixed decimals and writes them out, keeping
 * any failure as a line number.
 */
#include "utils/itfwriterlines.h"

#include <algorithm>
#include <charconv>
#include <iterator>

#include "utils/itfnames.h"

namespace kx {

namespace {

constexpr int coordinateDecimals = 1;

}  // namespace

bool ItfLine::fits() const {
    return joined.size() <= itf::maxLineBytes;
}

void ItfLine::add(std::string_view token) {
    if (!joined.empty())
        joined += ' ';
    joined += token;
}

void ItfLine::add(const Fixed& number) {
    char digits[64];  // the largest float has 39 before the point
    // A sign, 39 digits, the point and up to 23 decimals fit, so the error code of the result
    // isn't looked at.
    const std::to_chars_result end = std::to_chars(digits, std::end(digits), double{number.value},
                                                   std::chars_format::fixed, number.decimals);
    add(std::string_view(digits, static_cast<std::size_t>(end.ptr - digits)));
}

void ItfLine::add(const nivu::Point& point) {
    add(Fixed{point.x(), coordinateDecimals});
    add(Fixed{point.y(), coordinateDecimals});
}

void ItfLine::add(const nivu::Rect& rect) {
    // Left, top, width and height, not two corners.
    add(rect.topLeft());
    add(nivu::Point(rect.getWidth(), rect.getHeight()));
}

void ItfOutput::writeLine(std::string_view text) {
    text = text.substr(0, std::min(text.find('\0'), itf::maxLineBytes));
    ++lineCount;
    const bool isTextWritten = std::fwrite(text.data(), 1, text.size(), file.get()) == text.size();
    // The line end is written even when the text failed, so the next line still starts afresh.
    if (std::fputc('\n', file.get()) == EOF || !isTextWritten)
        lastFailedLine = lineCount;
}

void ItfOutput::close() {
    // Buffered bytes may fail only now, and the last line takes the blame.
    if (!nivu::closeFile(file))
        lastFailedLine = lineCount;
}

}  // namespace kx
