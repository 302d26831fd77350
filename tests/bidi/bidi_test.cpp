/*
 * Checks the levels and the visual order that the bidi functions give, first against the Unicode
 * conformance file and then with small cases whose results are written out. The helper layout
 * drives both steps: BidiParagraph settles the levels of one paragraph and returns its length, and
 * BidiLines then reorders that stretch. The base level goes by reference, so what the first call
 * settles holds for the later paragraphs. Other tests call the functions directly to see the
 * classes and levels they leave behind.
 */
#include "bidi/bidi.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <climits>
#include <fstream>
#include <map>
#include <numeric>
#include <sstream>
#include <string>
#include <vector>

#include "core/unicodedatabase.h"

using namespace bidi;
using Ints = std::vector<int>;

namespace {

constexpr int excludedPosition = -1;  // "x" in the conformance file

struct Layout {
    Ints levels, order;
};

/// Both steps over a text of one line, as a caller that keeps its original classes does it.
Layout layout(int baselevel, const Ints& classes) {
    const int count = static_cast<int>(classes.size());
    Ints resolved = classes;
    // BidiParagraph overwrites the classes it is given, so it gets this copy. BidiLines still
    // needs the original S and WS to put them back to the base level.
    for (int& type : resolved)
        if (type == S || type == WS)
            type = ON;
    Layout result{Ints(classes.size()), Ints(classes.size())};
    std::iota(result.order.begin(), result.order.end(), 0);
    // Each round takes one paragraph, its separator included. The order is numbered once for the
    // whole text, so its entries stay positions in the text and not in the paragraph.
    for (int done = 0; done < count;) {
        const int length =
            BidiParagraph(baselevel, &resolved[done], &result.levels[done], count - done);
        BidiLines(baselevel, &result.order[done], &classes[done], &result.levels[done], length,
                  nullptr);
        done += length;
    }
    return result;
}

/// The classes of a line of the conformance file, or none when it has codes that are not handled:
/// isolates, and nesting beyond the depth of 61.
Ints parseClasses(const std::string& line) {
    static const std::map<std::string, int> values = {
        {"ON", ON},   {"L", L},     {"R", R},     {"AN", AN},   {"EN", EN},
        {"AL", AL},   {"NSM", NSM}, {"CS", CS},   {"ES", ES},   {"ET", ET},
        {"BN", BN},   {"S", S},     {"WS", WS},   {"B", B},     {"RLO", RLO},
        {"RLE", RLE}, {"LRO", LRO}, {"LRE", LRE}, {"PDF", PDF},
    };
    Ints classes;
    std::istringstream words(line);
    for (std::string word; words >> word;) {
        // One unknown code gives up the whole line, since the expected levels belong to the full
        // sequence.
        const auto found = values.find(word);
        if (found == values.end())
            return {};
        classes.push_back(found->second);
    }
    // The test by range depends on the order of the enumerators. Eight such codes still pass, nine
    // make the line count as not handled.
    const auto codes = std::count_if(classes.begin(), classes.end(),
                                     [](int type) { return type >= RLO && type <= LRE; });
    return codes > 8 ? Ints() : classes;
}

// "x 0 2" becomes {-1, 0, 2}. Any other word that is no number makes std::stoi throw.
Ints parseNumbers(const std::string& text) {
    Ints numbers;
    std::istringstream words(text);
    for (std::string word; words >> word;)
        numbers.push_back(word == "x" ? excludedPosition : std::stoi(word));
    return numbers;
}

// The expected levels must be as long as the text, since positions index them unchecked. With
// levels x 1 1 and a resulting order 0 2 1, unit 0 is dropped and the order must be 2 1.
bool agrees(const Layout& result, const Ints& levels, const Ints& order) {
    Ints visible;
    for (int position : result.order)
        if (levels[position] != excludedPosition)
            visible.push_back(position);
    for (size_t i = 0; i < levels.size(); ++i)
        if (levels[i] != excludedPosition && levels[i] != result.levels[i])
            return false;
    return visible == order;
}

}  // namespace

TEST(Bidi, AgreesWithTheConformanceFile) {
    std::ifstream file("/usr/share/unicode/BidiTest.txt");
    ASSERT_TRUE(file) << "the package unicode-data is missing";
    Ints levels, order;
    int lines = 0, failures = 0;
    for (std::string line; std::getline(file, line);) {
        // Both headers hold for the data lines below them until the next header of their kind. 8
        // and 9 are the lengths of the prefixes.
        if (line.starts_with("@Levels:"))
            levels = parseNumbers(line.substr(8));
        if (line.starts_with("@Reorder:"))
            order = parseNumbers(line.substr(9));
        const size_t separator = line.find(';');
        if (line.starts_with("#") || line.starts_with("@") || separator == std::string::npos)
            continue;
        const Ints classes = parseClasses(line.substr(0, separator));
        if (classes.empty())
            continue;
        ++lines;
        const int directions = std::stoi(line.substr(separator + 1), nullptr, 16);
        for (int baselevel : {-1, 0, 1}) {
            // Bit 0 asks for base level -1, where the text decides, bit 1 for 0 and bit 2 for 1.
            // So the value 5 asks for -1 and 1.
            const bool asked = directions >> (baselevel + 1) & 1;
            // The increment runs just for a disagreement, so each one is counted while at most ten
            // are printed.
            if (asked && !agrees(layout(baselevel, classes), levels, order) && ++failures <= 10)
                ADD_FAILURE() << line << " at base level " << baselevel;
        }
    }
    EXPECT_EQ(failures, 0);
    // A file of which hardly a line could be parsed would otherwise pass without a failure.
    EXPECT_GT(lines, 200000);
}

// The first call gets the text beyond the separator too. In {ET, B, R} the R of the second
// paragraph gives the first one level 1, and in {R, B, L, ON} the L stands at 2 because the base
// stays 1. Without a strong unit it is 0.
TEST(Bidi, TheFirstStrongUnitOfTheWholeTextGivesTheBaseLevelOfEveryParagraph) {
    const struct {
        Ints classes, levels;
    } cases[] = {
        {{ON, EN, AL}, {1, 2, 1}},
        {{ET, B, R}, {1, 1, 1}},
        {{R, B, L, ON}, {1, 1, 2, 1}},
        {{ON, ET}, {0, 0}},
    };
    for (const auto& c : cases)
        EXPECT_EQ(layout(-1, c.classes).levels, c.levels);
}

TEST(Bidi, ParagraphEndsBehindItsSeparator) {
    // The 7 marks levels that nobody has written; the one behind the separator must keep it.
    Ints classes = {L, B, R}, levels(3, 7);
    int baselevel = 0;
    EXPECT_EQ(BidiParagraph(baselevel, classes.data(), levels.data(), 3), 2);
    EXPECT_EQ(classes, (Ints{L, BN, R}));
    EXPECT_EQ(levels, (Ints{0, 0, 7}));
}

TEST(Bidi, EmptyTextSettlesTheBaseLevel) {
    int baselevel = -1;
    EXPECT_EQ(BidiParagraph(baselevel, nullptr, nullptr, 0), 0);
    EXPECT_EQ(baselevel, 0);
    BidiLines(baselevel, nullptr, nullptr, nullptr, 0, nullptr);
}

// Thirty embeddings lead from level 0 to 60, and the next would need 62, beyond 61. The first PDF
// ends just that surplus one, so the L behind it stays at 60; the second ends a real one and the
// last L falls to 58.
TEST(Bidi, EmbeddingsBeyondTheDeepestLevelOnlyPairWithTheirEnds) {
    Ints classes(31, LRE);
    classes.insert(classes.end(), {L, PDF, L, PDF, L});
    Ints levels(classes.size());
    const int count = static_cast<int>(classes.size());
    EXPECT_EQ(resolveExplicit(0, 0, classes.data(), levels.data(), count, 0), count);
    for (int i = 0; i < 30; ++i)
        EXPECT_EQ(levels[i], 2 * (i + 1));
    EXPECT_EQ(Ints(levels.begin() + 30, levels.end()), (Ints{60, 60, 60, 60, 60, 58}));
}

// The break behind unit 1 puts the WS before it back to level 0, as S is wherever it stands. Units
// 2 and 3 are then the one run of level 1 longer than a unit, and they swap.
TEST(Bidi, LinesEndAtTheirBreaksAndReorderAlone) {
    const Ints classes = {R, WS, R, R, S, R};
    const bool breaks[] = {false, true, false, false, false, false};
    Ints levels(6, 1), text = {0, 1, 2, 3, 4, 5};
    BidiLines(0, text.data(), classes.data(), levels.data(), 6, breaks);
    EXPECT_EQ(levels, (Ints{1, 0, 1, 1, 0, 1}));
    EXPECT_EQ(text, (Ints{0, 1, 3, 2, 4, 5}));
}

// Between two R the foreign class takes their level 1, and at the end behind L the base level 0.
TEST(Bidi, ForeignClassesCountAsNeutral) {
    for (int foreign : {INT_MIN, -1, static_cast<int>(S), static_cast<int>(WS), 19, INT_MAX}) {
        Ints classes = {R, foreign, R, L, foreign}, levels(5);
        int baselevel = 0;
        EXPECT_EQ(BidiParagraph(baselevel, classes.data(), levels.data(), 5), 5);
        EXPECT_EQ(levels, (Ints{1, 1, 1, 0, 0})) << foreign;
    }
    Ints levels = {3};
    resolveImplicit(Ints{ON}.data(), levels.data(), 1);
    EXPECT_EQ(levels, Ints{3});
}

TEST(Bidi, LevelsOutOfRangeLoseNoUnit) {
    for (int baselevel : {INT_MIN, 0, 1, 61, 62, INT_MAX}) {
        Ints classes = {L, RLE, R, PDF, EN, ON}, text = {0, 1, 2, 3, 4, 5};
        Ints levels(6);
        // The call settles the base level in place, so it gets a copy and reorder still sees the
        // value out of range.
        int resolvedBase = baselevel;
        EXPECT_EQ(BidiParagraph(resolvedBase, classes.data(), levels.data(), 6), 6);
        levels = {INT_MAX, 0, INT_MIN, 62, 63, -1};
        reorder(baselevel, text.data(), levels.data(), 6);
        EXPECT_TRUE(std::is_permutation(text.begin(), text.end(), Ints{0, 1, 2, 3, 4, 5}.begin()));
    }
}

TEST(Bidi, LongTextsTakeLinearTime) {
    // Quadratic work on a million units would outlast any patience.
    const int count = 1000000;
    // The patterns pile up embeddings without ends, ends without embeddings, and empty pairs
    // between blanks. Time is not measured: slowness shows in how long the test runs.
    for (const Ints& pattern : {Ints{RLE, L, ET}, Ints{PDF, ET, NSM}, Ints{LRE, PDF, WS}}) {
        Ints classes(count);
        for (int i = 0; i < count; ++i)
            classes[i] = pattern[i % pattern.size()];
        EXPECT_EQ(layout(-1, classes).order.size(), classes.size());
    }
}
