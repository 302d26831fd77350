/*
 * Checks that a word counts as spelled by its parts only while each part reads as exactly one
 * character and the word's own label agrees with them.
 */
#include "ink/tree/spelling.h"

#include <gtest/gtest.h>

#include "support/inkbuilders.h"

TEST(Spelling, NeedsOneCharacterInEachPartAndNoOtherLabel) {
    // "é" is one character although UTF-8 needs two bytes for it; "\xC3" is the start of such a
    // pair without its second byte, and does not count.
    const struct {
        const char* added;
        bool isSpelled;
    } cases[] = {{"c", true}, {"é", true}, {"ch", false}, {"", false}, {"\xC3", false}};
    for (const auto& c : cases) {
        kx::Candidate word = support::Pen().word("ab").selectedCandidate();
        EXPECT_TRUE(isSpelledByItsParts(word));
        word.append(kx::Segment::fromLabel(c.added));
        EXPECT_EQ(isSpelledByItsParts(word), c.isSpelled) << c.added;
        word.setLabel("xyz");
        EXPECT_FALSE(isSpelledByItsParts(word));
    }
}
