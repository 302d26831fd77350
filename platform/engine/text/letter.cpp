/*
 * Makes candidates and blanks, and turns letters from their order on the line into reading order.
 * The direction of a letter goes by the first character of its selected label alone. Signs without
 * a direction are turned round with a run only when they stand inside it.
 */
#include "text/letter.h"

namespace kelantor {

namespace {

enum class Direction { none, leftToRight, rightToLeft };

bool isDigit(const Letter& letter) {
    const std::string& label = letter.selected().label;
    return !label.empty() && label.front() >= '0' && label.front() <= '9';
}

Direction directionOf(const Letter& letter) {
    const std::string& label = letter.selected().label;
    if (label.empty())
        return Direction::none;
    size_t position = 0;
    const char32_t first = nextCodePoint(label, position);
    const auto isIn = [&](char32_t begin, char32_t end) { return first >= begin && first < end; };
    // Has to come before the test for other letters, whose wide range from 0xC0 on takes these in
    // as well.
    if (isIn(0x590, 0x900) || isIn(0xFB1D, 0xFE00) || isIn(0xFE70, 0xFF00))
        return Direction::rightToLeft;
    const bool isLetter =
        isIn('A', 'Z' + 1) || isIn('a', 'z' + 1) || (isIn(0xC0, 0xF0000) && !isIn(0x2000, 0x2C00));
    return isLetter || isDigit(letter) ? Direction::leftToRight : Direction::none;
}

/// Whether what stands between two letters of one direction runs with them: anything between words,
/// but no more than a separator in a number.
bool runsOn(std::span<const Letter> letters, size_t before, size_t after) {
    if (!isDigit(letters[before]) && !isDigit(letters[after]))
        return true;
    constexpr std::string_view separators = ".,:/";
    // 12.5 is one run, while 12, 5 has two signs between its digits and stays two.
    return after == before + 1 ||
           (after == before + 2 &&
            separators.find(letters[before + 1].selected().label) != separators.npos);
}

}  // namespace

bool Letter::isBlank() const {
    const std::string& label = selected().label;
    // The search finds nothing in an empty label either, so that is ruled out first.
    return !label.empty() && label.find_first_not_of(" \n") == std::string::npos;
}

TextCandidate candidateOf(std::string label, float score) {
    score = std::clamp(score, 0.F, 1.F);
    return {std::move(label), score, score};
}

Letter blankOf(const char* label) {
    return {.segment = {.range = {}, .candidates = {candidateOf(label, 1)}}};
}

// A right-to-left line is reversed whole, which turns its numbers round too, and reversing each
// such run again restores them. With 12 written left of Hebrew letters, the letters come first,
// then 21, which becomes 12.
void putInReadingOrder(std::vector<Letter>& letters, bool rightToLeft) {
    if (rightToLeft)
        std::ranges::reverse(letters);
    const Direction own = rightToLeft ? Direction::rightToLeft : Direction::leftToRight;
    const Direction other = rightToLeft ? Direction::leftToRight : Direction::rightToLeft;
    // Numbers and foreign words were written the other way.
    for (size_t begin = 0; begin < letters.size(); ++begin) {
        if (directionOf(letters[begin]) != other)
            continue;
        // The last letter that surely belongs to the run, so that blanks and signs behind it stay
        // where they are.
        size_t last = begin;
        for (size_t i = begin + 1; i < letters.size() && directionOf(letters[i]) != own; ++i) {
            if (directionOf(letters[i]) != other)
                continue;
            if (!runsOn(letters, last, i))
                break;
            last = i;
        }
        std::reverse(letters.begin() + static_cast<ptrdiff_t>(begin),
                     letters.begin() + static_cast<ptrdiff_t>(last) + 1);
        begin = last;
    }
}

}  // namespace kelantor
