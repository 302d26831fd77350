/*
 * Checks String, a UTF-8 text that counts in characters but stores bytes. Tables cover reading,
 * cutting, replacing and searching, with broken UTF-8 and extreme positions among the cases;
 * further tests cover filling placeholders, formatting numbers and circled characters. The last
 * two tests look at the address of the bytes to see when copies share their text and when
 * appending has to move it.
 */
#include "core/string.h"

#include <gtest/gtest.h>

#include <climits>
#include <set>
#include <string>

#include "core/log.h"

using nivu::Char;
using nivu::List;
using nivu::String;

namespace {

// \xC3 begins a character of two bytes, but the second is missing. In the next text, \x80 can only
// continue a character and stands where one should begin.
const char truncatedTail[] = "ab\xC3";
const char invalidTail[] = "ab\x80yz";

TEST(String, CountsCharactersNotBytes) {
    // One broken byte makes the whole text count 0 characters while its bytes remain. Counting
    // also stops at a null byte: "ab\0c" has 2 characters in 4 bytes. A negative size gives an
    // empty text.
    const struct {
        String text;
        int length, byteCount;
    } cases[] = {
        {"", 0, 0},
        {"é", 1, 2},
        {"a€😀", 3, 8},
        {truncatedTail, 0, 3},
        {invalidTail, 0, 5},
        {'\0', 0, 1},
        {Char(), 0, 1},
        {{"ab\0c", 4}, 2, 4},
        {static_cast<const char*>(nullptr), 0, 0},
        {{"abc", -1}, 0, 0},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(c.text.length(), c.length) << c.text;
        EXPECT_EQ(c.text.characters().size(), c.length) << c.text;
        EXPECT_EQ(c.text.byteCount(), c.byteCount) << c.text;
    }
}

TEST(String, CharacterAtAPosition) {
    // A negative position means the first character, one past the end gives the null character.
    // Characters before a broken byte can still be read, those from it on cannot.
    const struct {
        String text;
        int position;
        Char expected;
    } cases[] = {
        {"aéb", -1, 'a'},         {"aéb", 1, "é"},          {"aéb", 2, 'b'},
        {"aéb", 3, Char()},       {"aéb", 9, Char()},       {invalidTail, 1, 'b'},
        {invalidTail, 2, Char()}, {invalidTail, 3, Char()},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.text.at(c.position), c.expected) << c.text << " at " << c.position;
    EXPECT_EQ(String("aé").lastChar(), Char("é"));
    EXPECT_TRUE(String().lastChar().isNull());
}

TEST(String, Mid) {
    // Unlike at(), a negative position gives nothing, while a count of -1 takes the rest. If a
    // broken byte hides where the piece ends, the rest is taken too. With INT_MAX twice, position
    // plus count would overflow, so they may not simply be added.
    const struct {
        String text;
        int position, count;
        String expected;
    } cases[] = {
        {"abcd", 2, -1, "cd"},
        {"abcd", 1, 10, "bcd"},
        {"aébc", 1, 2, "éb"},
        {"abcd", 4, 1, ""},
        {"abcd", -1, 2, ""},
        {"abcd", 0, 0, ""},
        {invalidTail, 1, 1, "b"},
        {invalidTail, 1, 2, "b\x80yz"},
        {invalidTail, 2, 1, ""},
        {"abcd", 1, INT_MAX, "bcd"},
        {"abcd", INT_MAX, INT_MAX, ""},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.text.mid(c.position, c.count), c.expected)
            << c.text << " from " << c.position << ", " << c.count;
}

TEST(String, ChopDropsTheLastCharacters) {
    const struct {
        int count;
        // A count of 0 or less changes nothing, and one beyond the length empties the text.
        String expected;
    } cases[] = {{1, "aé"}, {2, "a"}, {3, ""}, {10, ""}, {0, "aéc"}, {-1, "aéc"}};
    for (const auto& c : cases) {
        String text = "aéc";
        text.chop(c.count);
        EXPECT_EQ(text, c.expected) << c.count;
    }
}

TEST(String, ReplacesAtAPosition) {
    // A position right at the end appends, one further on changes nothing, and a negative one
    // counts as 0. A negative count removes nothing, so the new text is only inserted.
    const struct {
        int position, count;
        String with, expected;
    } cases[] = {
        {1, 1, "XY", "aXYc"}, {3, 1, "X", "aécX"},  {4, 1, "X", "aéc"}, {0, 2, "", "c"},
        {-5, 1, "X", "Xéc"},  {1, -1, "X", "aXéc"}, {1, 9, "X", "aX"},  {1, INT_MAX, "X", "aX"},
    };
    for (const auto& c : cases) {
        String text = "aéc";
        EXPECT_EQ(&text.replace(c.position, c.count, c.with), &text);
        EXPECT_EQ(text, c.expected) << c.position << ", " << c.count;
    }
}

TEST(String, ReplacesEveryOccurrence) {
    // The search runs from left to right without overlap, so "aaa" holds "aa" once. Inserted text
    // is not searched again, otherwise replacing "a" by "aa" would not end. Searching for nothing
    // changes nothing.
    const struct {
        String text, before, after, expected;
    } cases[] = {
        {"aaa", "a", "aa", "aaaaaa"}, {"aaa", "aa", "b", "ba"},    {"xéyé", "é", "", "xy"},
        {"abc", "", "x", "abc"},      {"abc", "abcd", "x", "abc"}, {"", "a", "x", ""},
    };
    for (const auto& c : cases) {
        String text = c.text;
        EXPECT_EQ(text.replace(c.before, c.after), c.expected) << c.text << " " << c.before;
    }
    String text = "ab";
    // The replacement is the very text being changed, so it must keep its old value "ab" until the
    // work is done.
    EXPECT_EQ(text.replace("a", text), "abb");
}

TEST(String, FindsTheBytePositionOfWholeCharacters) {
    // The result counts bytes: in "aéb" the b follows 1 + 2 bytes, so it is at 3. The byte \xC3 is
    // part of é there, but no character of its own and so not found; nor is anything behind a
    // broken byte.
    const struct {
        String text, needle;
        int from, expected;
    } cases[] = {
        {"aéb", "b", 0, 3},        {"abab", "ab", 1, 2}, {"aéb", "", 1, 1},
        {"aéb", "b", 4, -1},       {"aéb", "", 4, -1},   {"aéb", "a", -7, 0},
        {"aéb", "\xC3", 0, -1},    {"aéb", "bc", 0, -1}, {invalidTail, "b", 0, 1},
        {invalidTail, "y", 0, -1},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.text.findBytePos(c.needle, c.from), c.expected) << c.text << c.needle << c.from;
}

TEST(String, QuestionsAboutItsCharacters) {
    const String text = "Été 2";
    EXPECT_TRUE(text.contains(Char::Digit));
    EXPECT_FALSE(text.contains(Char::GreekLetter));
    EXPECT_TRUE(text.containsOneCharOf("xyté"));
    EXPECT_FALSE(text.containsOneCharOf("xyz"));
    EXPECT_EQ(text.count("é"), 1);
    EXPECT_TRUE(String("é").isUnicodeChar(0xE9));
    EXPECT_FALSE(String("éé").isUnicodeChar(0xE9));
    // Only the letters of ASCII change their case; É and é stay as they are.
    EXPECT_EQ(text.toUpper(), "ÉTé 2");
    EXPECT_EQ(text.toLower(), "Été 2");
    // Numbers are read up to the first character that does not fit, and a text without one gives
    // 0.
    EXPECT_EQ(String("-12 pages").toInt(), -12);
    EXPECT_EQ(String("2.5e1x").toDouble(), 25);
    EXPECT_EQ(String("x").toDouble(), 0);
}

TEST(String, EqualTextsHashAlike) {
    EXPECT_EQ(String("a") + "b", String("ab"));
    // A null byte at the end counts as content, so these two differ.
    EXPECT_NE(String("ab"), String("ab\0", 3));
    EXPECT_EQ(String().hashCode(), 0xCBF29CE484222325u);
    EXPECT_EQ(String("a").hashCode(), 0xAF63DC4C8601EC8Cu);
    EXPECT_EQ(nivu::StringHash<String>()(String("a")), String("a").hashCode());
}

TEST(String, RepeatsAndSplits) {
    EXPECT_EQ(String("ab").repeated(3), "ababab");
    EXPECT_EQ(String("ab").repeated(-1), "");
    // Empty pieces at the start and in the middle are kept, but the one after a last separator is
    // not.
    EXPECT_EQ(String("a,,b,").split(','), (List<String>{"a", "", "b"}));
    EXPECT_EQ(String(",a").split(','), (List<String>{"", "a"}));
    EXPECT_TRUE(String().split(',').isEmpty());
}

TEST(String, FillsThePlaceholdersOfTheLowestNumber) {
    // Just one character after the percent sign is read: "%%11" holds "%1" between a percent sign
    // and a 1. Letters serve as well, with a before b. Filled-in text is not searched for places
    // again, and a text with broken UTF-8 is left as it is.
    const struct {
        String pattern, argument, expected;
    } cases[] = {
        {"%2 then %1", "x", "%2 then x"},
        {"%1 and %1", "é", "é and é"},
        {"%2 %2 %1", "x", "x %2 x"},
        {"é%1é", "x", "éxé"},
        {"%b%a", "x", "%bx"},
        {"no place", "x", "no place"},
        {"100%", "x", "100%"},
        {"%%", "x", "%%"},
        {"%1 and %1", "%1", "%1 and %1"},
        {"%%11", "1", "%11"},
        {"%1\x80", "x", "%1\x80"},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.pattern.arg(c.argument), c.expected) << c.pattern;
}

TEST(String, PositionOfThePlaceholderToFill) {
    // Positions count characters: in "é%2%1" the %1 is at 3. Without a placeholder the length is
    // returned, as for "é%". In "%2 %2 %1" the repeat of %2 comes before %1 and settles the choice
    // at 0.
    const struct {
        String text;
        int position;
        bool repeated;
    } cases[] = {
        {"é%2%1", 3, false}, {"%2 %2 %1", 0, true}, {"%2 %1 %1", 3, true}, {"é%", 2, false}};
    for (const auto& c : cases) {
        // Starts with the wrong value, so the test fails if the function does not set it.
        bool repeated = !c.repeated;
        EXPECT_EQ(nivu::KxStringMinArgPos(c.text, repeated), c.position) << c.text;
        EXPECT_EQ(repeated, c.repeated) << c.text;
    }
}

TEST(String, FormatsArguments) {
    const String longText = String("x").repeated(300);
    // A positive width pads on the left, a negative one on the right, and only in the first place
    // filled. Width counts bytes: é has two, so a width of 3 adds one space. Zeros are used only
    // on the left. For the format letters 'n' and 's' the number comes out in its short form.
    const struct {
        String made, expected;
    } cases[] = {
        {String("%1|%1").arg("ab", 4), "  ab|ab"},
        {String("%1|").arg("ab", -4), "ab  |"},
        {String("%1").arg("é", 3), " é"},
        {String("%1").arg(longText, 400).mid(100), longText},
        {String("%1.input").arg(7, 3, true), "007.input"},
        {String("%1-%1").arg(5, 3, true), "005-5"},
        {String("%1|").arg(5, -3, true), "5  |"},
        {String("%1").arg(INT_MIN), "-2147483648"},
        {String("%1|%1").arg(2.456f, 6, 'f', 2), "  2.46|2.456"},
        {String("%1").arg(1e20f, 3, 'f', 2), "100000002004087734272.00"},
        {String("%1").arg(2.5f, 3, 'n', 2), "2.5"},
        {String("%1 %1").arg(true), "true true"},
        {String("%1").arg(static_cast<const char*>(nullptr)), ""},
        {String::number(2.5, 'f', 2), "2.50"},
        {String::number(0.1), "0.1"},
        {String::number(1e300, 'f', 0).mid(0, 3), "100"},
        {String::number(2.5, 's'), "2.5"},
        {String::sprintf("%d %s", 3, longText.c_str()), "3 " + longText},
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.made, c.expected);
}

TEST(String, CirclesWhatWasSurrounded) {
    // Single ASCII letters and the numbers 0 to 20 have circled forms; anything else gets
    // parentheses, as does a mark without its partner.
    const struct {
        String marked, expected;
    } cases[] = {
        {"<A><Z><a><z>", "ⒶⓏⓐⓩ"},
        {"<0><1><9><10><12><19><20>", "⓪①⑨⑩⑫⑲⑳"},
        {"<21> <1a> <é> <>", "(21) (1a) (é) ()"},
        {"é<x", "é(x"},
        {">", ")"},
        {"a><b<c>d<e", "a)(b(c)d(e"},
        {"plain", "plain"},
    };
    for (const auto& c : cases) {
        String text = c.marked;
        // The table writes < and > in place of the two marking characters, which would be hard to
        // read in it.
        text.replace("<", Char::openSurrounding).replace(">", Char::closeSurrounding);
        text.remapCircledCharacters();
        EXPECT_EQ(text, c.expected) << c.marked;
    }
}

TEST(String, CopiesShareTheirTextUntilOneChanges) {
    // The text is too long to be stored inside a string object, so equal addresses mean that the
    // text is really shared.
    String text = "a text that no small string buffer holds";
    const String copy = text;
    EXPECT_EQ(copy.bytes(), text.bytes());
    text += "!";
    EXPECT_EQ(copy, "a text that no small string buffer holds");
    EXPECT_EQ(text, copy + "!");

    String emptied = copy;
    emptied.clear();
    EXPECT_EQ(emptied.bytes(), String().bytes());
    // The cleared string shares the bytes of all empty ones and must detach before it grows, or
    // every empty string would hold an x.
    emptied += "x";
    EXPECT_TRUE(String().isEmpty());
}

TEST(String, AppendingToATextOwnedAloneDoesNotCopyIt) {
    String text;
    std::set<const char*> places;
    for (int i = 0; i < 10000; ++i) {
        text += "x";
        places.insert(text.bytes());
    }
    EXPECT_EQ(text.length(), 10000);
    // A copy for each append would keep bringing new addresses. Storage that grows by a factor
    // moves only a few times in 10000 appends.
    EXPECT_LT(places.size(), 30u);
    // Source and target are the same text, so the bytes to append must stay readable when the
    // storage moves.
    text += text;
    EXPECT_EQ(text.length(), 20000);
}

}  // namespace
