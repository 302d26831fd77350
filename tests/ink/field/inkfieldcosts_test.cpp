/*
 * Guards against operations whose memory grows with the square of the text. Each one runs on a
 * text of 100 words and on one of 400, and the ratio of the bytes allocated is held against a
 * limit between linear and quadratic growth. The helpers shape their input so that the number of
 * cuts, pieces or tags grows with the text too.
 */
#include <functional>

#include <gtest/gtest.h>

#include "support/allocations.h"
#include "support/inkbuilders.h"

using kx::Candidate;
using kx::InkField;
using kx::Segment;

namespace {

InkField longText(int words) {
    std::string text;
    for (int i = 0; i < words; ++i)
        text += i % 10 == 9 ? "ab\n" : "ab ";
    InkField field = support::field(text);
    kx::InkLayout layout;
    // Ten words make a line, so 100 words get 10 guidelines.
    layout.setGuidelines(100, 50, words / 10);
    field.setInkLayout(layout);
    return field;
}

void cutOutEveryOtherWord(const InkField& field) {
    kx::InkRange ink;
    const nivu::List<Segment> words = field.segments();
    // Spaces and breaks are words too, so a step of 4 leads from one written word to the next but
    // one.
    for (int i = 0; i < words.size(); i += 4)
        ink.append(words[i].inkRange());
    field.cutAround(ink);
}

// By value, since it gives its copy a new tree.
void renewLines(InkField field) {
    nivu::List<Segment> words = field.segments();
    words[0].setBaseline(Segment::baselineUndefined);
    field.setTopLevelSegment(InkField::fromWordSegmentList(words).topLevelSegment());
    field.lineBreaksNormalized();
}

void splitOneLongWord(const InkField& field) {
    Candidate reading;
    // All characters, spaces included, go into one word as ideographs that refuse to join, so
    // normalizing has to split it at each of them.
    for (const Segment& letter : field.segments(Candidate::Char)) {
        Candidate ideograph;
        ideograph.setLabel("日");
        ideograph.setFlags(Candidate::NoSeamlessGraft);
        Segment character = letter.withoutCandidates();
        character.append(ideograph);
        character.selectLastCandidate();
        reading.append(character);
    }
    InkField::fromWordSegmentList({Segment::fromCandidate(reading)})
        .formatted(InkField::CJKNormalize);
}

void joinWords(const InkField& field) {
    nivu::List<InkField> words;
    for (const Segment& word : field.segments())
        words.append(InkField::fromSegment(word).taggedWith(
            kx::InkTag(kx::InkTag::Frozen, word.inkRange())));
    InkField::grafted(words, Candidate::Word);
}

}  // namespace

TEST(InkFieldCosts, GrowWithTheTextAndNotWithItsSquare) {
    const struct {
        const char* name;
        std::function<void(const InkField&)> run;
    } operations[] = {
        {"format", [](const InkField& f) { f.formatted(InkField::StringHolderWhitespaceForm); }},
        {"cut", cutOutEveryOtherWord},
        {"lines", renewLines},
        {"split a word", splitOneLongWord},
        {"join", joinWords},
        {"build", [](const InkField& f) { InkField::fromItemList(f.items(), f.selectedLabel()); }},
    };
    // Built before anything is measured, so that their own cost stays out of the ratio.
    const InkField shortField = longText(100), longField = longText(400);
    for (const auto& operation : operations) {
        const auto bytesFor = [&](const InkField& field) {
            const std::size_t before = support::allocatedBytes();
            operation.run(field);
            return static_cast<double>(support::allocatedBytes() - before);
        };
        // Four times the text: four times the memory, and sixteen times for a square.
        EXPECT_LT(bytesFor(longField) / bytesFor(shortField), 8) << operation.name;
    }
}
