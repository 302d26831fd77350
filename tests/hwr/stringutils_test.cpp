#include "hwr/stringutils.h"

#include <gtest/gtest.h>

using kx::StringUtils;

namespace {

using Texts = std::vector<std::string>;

Texts graphemes(const nivu::String& text) {
    Texts texts;
    for (const nivu::String& grapheme : StringUtils::graphemes(text))
        texts.push_back(grapheme.string());
    return texts;
}

}  // namespace

TEST(StringUtils, SplitsATextIntoWhatAReaderSees) {
    const Texts cases[] = {
        {},
        {"i", "n", "k"},
        {"\r\n", "\n", "\r", "\t", "\u0301"},
        {"e\u0301\u0323", "a"},
        {"\u1100\u1161\u11A8", "\uAC00\u11A8", "\uAC01\u11A8", "\u1161\u1161", "\u1100"},
        {"a", "\u200D", "b", "\u200C"},
        {"\u0628", "\u0651", "\u0628\u064E"},
        {"\u0644\u0627", "\u0644", "\u0628", "\u0644\u064E", "\u0627"},
        {"\u0915\u094D\u0915\u094D\u0930", "\u0930"},  // Devanagari
        {"\u0995\u09CD\u0995", "\u0C15\u0C4D\u0C15"},  // Bengali, Telugu
        {"\u0B95\u0BCD", "\u0B95"},                    // Tamil keeps the virama in sight
        {"\u0915\u094D", "\u0964"},
        {"\U0001F44D\U0001F3FD", "\U0001F44D"},
        {"\xFF", "\xC3", "a", "\xE2", "\x82"},
        {"a", std::string(1, '\0'), "b"},
    };
    for (const Texts& expected : cases) {
        std::string text;
        std::vector<int> positions;
        for (int position = 0; const std::string& grapheme : expected) {
            text += grapheme;
            positions.push_back(position);
            position += std::max(nivu::String(grapheme).length(), 1);
        }
        EXPECT_EQ(graphemes(text), expected);
        EXPECT_EQ(StringUtils::graphemesPositions(text).vector(), positions) << text;
    }
}

TEST(StringUtils, StopsWhereTheDecoderDoesNotGetOn) {
    constexpr engineapi::TextDecoder stuck = {
        .next = [](engineapi::Environment*, const engineapi::TextData*,
                   engineapi::TextPosition*) -> uint32_t { return 'a'; }};
    constexpr engineapi::TextData text = {"ab", 2};
    engineapi::ClusterIterator iterator = {};
    iterator.text = &text;
    iterator.decoder = &stuck;
    iterator.lookaheadBits = ~0u;
    EXPECT_EQ(kx::nextGraphemeLength(kx::JFUtils::env(), iterator), 0);
}
