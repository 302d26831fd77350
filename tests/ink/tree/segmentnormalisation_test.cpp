/*
 * Checks what normalisation does to a segment tree whose labels, ink and readings disagree. Each
 * test damages a consistent tree built by Pen, calls normalized with optional extra ink and a flag
 * for assigning diacritics, and examines the resulting tree. Where warnings matter, a CollectedLog
 * is created before the call so that it catches them. A tree that needs no change is expected to
 * come back sharing its data, which is stricter than being equal.
 */
#include <gtest/gtest.h>

#include <limits>

#include "support/collectedlog.h"
#include "support/inkbuilders.h"

using kx::Candidate;
using kx::InkItem;
using kx::InkRange;
using kx::Segment;
using support::CollectedLog;
using support::Pen;

namespace {

/// How often the text stands in the log.
int count(const CollectedLog& log, const std::string& text) {
    const std::string all = log.text();
    int found = 0;
    // The search resumes one place after the last hit, so overlapping hits count too: "aa" stands
    // twice in "aaa".
    for (size_t at = all.find(text); at != std::string::npos; at = all.find(text, at + 1))
        ++found;
    return found;
}

InkRange dotAt(float x) {
    return InkRange(support::stroke({{x, 80}}, 9000));
}

const char* const unassigned = "Unassigned diacritic detected";

}  // namespace

TEST(SegmentNormalisation, ConsistentTreeIsShared) {
    const Segment sentence = Pen().sentence("ab c\nde");
    CollectedLog log(nivu::Log::StrokeLoss);
    for (const Segment& segment : {sentence, Segment()})
        for (const bool assignDiacritics : {false, true})
            EXPECT_TRUE(segment.normalized(InkRange(), assignDiacritics).sharesDataWith(segment));
    EXPECT_EQ(log.text(), "");
}

TEST(SegmentNormalisation, TextReadsAsItsParts) {
    Segment word = Pen().word("ab");
    Candidate reading = word.selectedCandidate();
    // The parts still read "a" and "b", so the label contradicts them and has to give way.
    reading.setLabel("other");
    word.replaceAt(0, reading);
    EXPECT_EQ(word.normalized().selectedCandidate().label(), "ab");
}

TEST(SegmentNormalisation, DotsGoToTheNearestCharacter) {
    // At 19 the dot is 5 away from both 14 and 24, and the earlier character wins the tie. At
    // infinity no distance is smaller than another, and the last character takes the dot.
    const struct {
        const char* name;
        float x;
        int owner;
    } cases[] = {
        {"left of all", -30, 0},  // the characters' centres are at 4, 14 and 24
        {"over the second", 13, 1}, {"half way", 19, 1},
        {"right of all", 99, 2},    {"nowhere", std::numeric_limits<float>::infinity(), 2},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Segment word = Pen().word("aie");
        const InkRange dot = dotAt(c.x);
        // The dot is added to the word alone, so at first no character holds it.
        word.append(dot);
        CollectedLog log(nivu::Log::StrokeLoss);
        const Segment normalized = word.normalized(InkRange(), true);
        // Assigning the dot moves it down into a character without adding or losing ink in the
        // word as a whole.
        EXPECT_EQ(normalized.inkRange(), word.inkRange());
        const auto& characters = normalized.selectedCandidate().segments();
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(characters[i].inkRange().contains(dot), i == c.owner) << i;
        EXPECT_EQ(count(log, unassigned), 1);
        // A second pass finds the dot already assigned and must leave the result as it is.
        EXPECT_EQ(normalized.normalized(InkRange(), true), normalized);
    }
}

TEST(SegmentNormalisation, WithoutTheFlagNoInkMovesAndNothingIsLogged) {
    Segment word = Pen().word("ai");
    word.append(dotAt(13));
    CollectedLog log(nivu::Log::StrokeLoss);
    EXPECT_EQ(word.normalized(), word);
    EXPECT_EQ(log.text(), "");
}

TEST(SegmentNormalisation, AlternativesMustReadTheSameInk) {
    Pen pen;
    Segment word = pen.word("cl");
    const Segment character = Segment::fromLabel("d");
    // The ink is set on the single part and reaches the reading through it, so the caller decides
    // exactly which ink the reading covers.
    const auto readingOver = [](const char* label, const InkRange& ink) {
        Segment part = Segment::fromLabel(label);
        part.setInkRange(ink);
        Candidate reading;
        reading.setType(Candidate::Word);
        reading.append(part);
        return reading;
    };
    const Segment firstCharacter = word.selectedCandidate().segments().first();
    Candidate duplicate = word.selectedCandidate();
    duplicate.setResemblanceScore(0.1f);
    word.append(readingOver("d", word.inkRange()));
    // This reading covers the first character's ink and not that of the whole word, so it is the
    // one of the four that gets dropped.
    word.append(readingOver("c", firstCharacter.inkRange()));
    word.append(duplicate);

    const Segment normalized = word.normalized();
    ASSERT_EQ(normalized.candidates().size(), 3);
    EXPECT_EQ(normalized.candidates()[1].label(), "d");
    // The duplicate differs from the first reading in its score; the selection ends on it, at
    // index 2 once "c" is gone.
    EXPECT_EQ(normalized.selectedIndex(), 2);
    EXPECT_EQ(normalized.selectedCandidate().resemblanceScore(), 0.1f);

    // Without a selection no reading of the word survives. The ink does, joined with the extra ink
    // passed to the call.
    word.select(-1);
    const Segment unselected = word.normalized(dotAt(0));
    EXPECT_TRUE(unselected.candidates().isEmpty());
    EXPECT_EQ(unselected.inkRange(), word.inkRange().united(dotAt(0)));
}

TEST(SegmentNormalisation, TextWithoutPartsKeepsAllReadings) {
    Segment character = support::withReadings(Pen().character("a"), {"o", "d"});
    character.select(1);
    EXPECT_EQ(character.normalized(InkRange(), true), character);
    // Unlike the word above, a character has no parts to check against its ink, so its readings
    // stay even with nothing selected and an empty reading among them.
    character.select(-1);
    character.append(Candidate());
    EXPECT_EQ(character.normalized(InkRange(), true), character);
}

TEST(SegmentNormalisation, InkThatNobodyShouldHoldIsReported) {
    const InkRange stray = dotAt(50);
    const InkRange typed(InkItem::createStringHolder(1));
    InkRange boxed = stray;
    boxed.append(InkRange(InkItem::createGuideBox(nivu::Rect(50, 0, 9, 9))));
    // A stroke in a part without visible text earns a warning. Typed text is exempt, and so is a
    // stroke that shares its part with a guide box.
    const struct {
        const char* label;
        InkRange ink;
        const char* warning;
    } cases[] = {
        {" ", stray, "whitespace segment with non empty range"},
        {"\u200e", stray, "bidi marker segment with non empty range"},
        {"", stray, "unlabelled segment with non empty range"},
        {" ", typed, nullptr},
        {" ", boxed, nullptr},
        {"", InkRange(), nullptr},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.label);
        Segment odd = Segment::fromLabel(c.label);
        odd.setInkRange(c.ink);
        Candidate reading;
        reading.append(Pen().word("ab"));
        reading.append(odd);
        CollectedLog log(nivu::Log::StrokeLoss);
        const Segment sentence = Segment::fromCandidate(reading).normalized(InkRange(), true);
        EXPECT_EQ(count(log, "WARNING"), c.warning ? 1 : 0);
        // For the cases without a warning this looks for an empty text, which is found in any log;
        // there the count above does the checking.
        EXPECT_NE(log.text().find(c.warning ? c.warning : ""), std::string::npos);
        // Reported ink is kept in the sentence, not thrown away.
        EXPECT_TRUE(sentence.inkRange().contains(c.ink));
    }
}

TEST(SegmentNormalisation, LooksAgainAtAWordThatHasChanged) {
    Segment word = Pen().word("ab");
    // This first call gives the word a chance to remember that it is consistent. The later calls
    // show that extra ink, an appended dot and a changed flag each make it look again.
    ASSERT_TRUE(word.normalized(InkRange(), true).sharesDataWith(word));
    const InkRange dot = dotAt(12);
    EXPECT_TRUE(word.normalized(dot, true).inkRange().contains(dot));
    word.append(dot);
    // Asking without the flag in between makes sure that its answer is not reused for the call
    // with the flag.
    EXPECT_TRUE(word.normalized(InkRange(), false).sharesDataWith(word));
    EXPECT_TRUE(word.normalized(InkRange(), true).selectedCandidate().inkRange().contains(dot));
}
