/*
 * Exercises the operations that build one segment tree out of another: promotion to a higher type,
 * splitting by ink, grafting two trees together, mapping, rebuilding and reordering. Trees come
 * from Pen or from typed labels, and the results are compared by part labels, readings, ink and
 * metrics. Split and graft are treated as counterparts, so a character cut in two must become
 * whole when its halves are joined again. Several tests also demand shared data where an operation
 * has nothing to change.
 */
#include <gtest/gtest.h>

#include "ink/shapedata.h"
#include "support/collectedlog.h"
#include "support/inkbuilders.h"

using kx::Candidate;
using kx::InkItem;
using kx::InkRange;
using kx::Segment;
using support::partLabels;
using support::Pen;
using support::readings;

namespace {

constexpr float undefined = Segment::baselineUndefined;

// Looks one level down the selected reading, so a sentence shows its words and a word its
// characters.
nivu::String selectedParts(const Segment& segment) {
    return partLabels(segment.selectedCandidate());
}

/// The first points of a segment's only stroke.
InkRange firstPoints(const Segment& segment, int count) {
    return InkRange(kx::ItemRange(segment.items().first(), kx::IntegerRange(0, count - 1)));
}

}  // namespace

TEST(SegmentTree, TypedTextGetsAHolderInPlaceOfInk) {
    // The holder has one point for each visible character, not for each byte: the two ideographs
    // give 2. Spaces, line breaks and direction marks give 0 but still get a holder.
    const struct {
        const char* label;
        int points;
    } cases[] = {{"abc", 3}, {"\u65e5\u672c", 2}, {" ", 0}, {"\n", 0}, {"\u200e", 0}};
    for (const auto& c : cases) {
        const Segment typed = Segment::fromLabel(c.label);
        EXPECT_EQ(typed.selectedCandidate().label(), c.label);
        EXPECT_EQ(typed.inkRange().length(), c.points) << c.label;
        EXPECT_TRUE(typed.is(InkItem::StringHolder));
        EXPECT_EQ(typed.baseline(), undefined);
    }
    // An empty label gets no holder at all and equals a default segment.
    EXPECT_EQ(Segment::fromLabel(""), Segment());
    // Both holders have one point, yet typed texts must not pass for the same ink.
    EXPECT_NE(Segment::fromLabel("a").inkRange(), Segment::fromLabel("b").inkRange());
}

TEST(SegmentTree, PromotionKeepsTheChoiceAmongAlternatives) {
    Segment character = support::withReadings(Pen().character("a"), {"o", "d"});
    character.select(1);
    const Segment word = character.promoted();
    // A character's readings each become a word reading of their own, so the three alternatives
    // and the choice of index 1 move up a level.
    EXPECT_EQ(word.candidates().size(), 3);
    EXPECT_EQ(word.selectedIndex(), 1);
    EXPECT_EQ(word.selectedCandidate().type(), Candidate::Word);
    EXPECT_EQ(word.candidates()[0].segments().first().selectedCandidate().label(), "a");
    EXPECT_EQ(word.inkRange(), character.inkRange());
    EXPECT_EQ(word.baseline(), character.baseline());

    const Segment sentence = word.promoted();
    // From word to sentence the alternatives stay inside: the sentence has a single reading, whose
    // one part is the word with its three readings.
    EXPECT_EQ(sentence.candidates().size(), 1);
    EXPECT_EQ(sentence.selectedCandidate().segments().first(), word);
    // A sentence is the top of this ladder, and an empty segment has nothing to promote; both come
    // back unchanged.
    EXPECT_TRUE(sentence.promoted().sharesDataWith(sentence));
    EXPECT_TRUE(Segment().promoted().sharesDataWith(Segment()));
}

TEST(SegmentTree, PromotedPrimitivesAreMixedShapes) {
    const Segment shape = Segment::fromLabel("line", Candidate::Line).promoted();
    EXPECT_EQ(shape.selectedCandidate().type(), Candidate::Shape);
    // The cast gives null if the parameters are of another type, and the assertion then stops the
    // test before they are used.
    const auto* data = dynamic_cast<kx::ShapeData*>(shape.selectedCandidate().typeParams().get());
    ASSERT_TRUE(data);
    EXPECT_EQ(data->getShape(), kx::ShapeData::Mixed);
    // Promoting the shape once more leads to a pair, not to a word or sentence.
    EXPECT_EQ(shape.promoted().selectedCandidate().type(), Candidate::HorizontalPair);
}

TEST(SegmentTree, SplitCutsAroundWords) {
    const Segment sentence = Pen().sentence("ab cd ef");
    // The parts are "ab", a space, "cd", a space and "ef", so index 2 is the middle word.
    const Segment word = sentence.selectedCandidate().segments()[2];
    Segment inside, outside;
    sentence.split(word.inkRange(), inside, outside);
    EXPECT_EQ(selectedParts(inside), "cd");
    // Both spaces stay outside, since they hold none of the ink that was asked for.
    EXPECT_EQ(selectedParts(outside), "ab| | |ef");
    EXPECT_EQ(inside.inkRange(), word.inkRange());
    EXPECT_EQ(outside.inkRange(), sentence.inkRange().substracted(word.inkRange()));
    EXPECT_EQ(inside.baseline(), sentence.baseline());

    // This stroke is not part of the sentence, so nothing falls inside and the outside can share
    // the whole tree.
    sentence.split(InkRange(Pen{.time = 7}.stroke()), inside, outside);
    EXPECT_EQ(inside, Segment());
    EXPECT_TRUE(outside.sharesDataWith(sentence));
}

TEST(SegmentTree, SplitSharesAWordThatItWouldOnlyBuildAgain) {
    const Segment word = Pen().word("ab");
    // Changes the word's only reading, then splits with the word's entire ink, so whatever differs
    // in the result comes from the split having rebuilt the reading.
    const auto inside = [&](const auto& change) {
        Candidate reading = word.selectedCandidate();
        change(reading);
        Segment changed = word, in, out;
        changed.replaceAt(0, reading);
        changed.split(word.inkRange(), in, out);
        return in;
    };
    Segment in, out;
    word.split(word.inkRange(), in, out);
    // The split would build exactly this word, so it hands back the word itself.
    EXPECT_TRUE(in.sharesDataWith(word));
    EXPECT_EQ(out, Segment());

    // A rebuilt reading takes its label from the parts, becomes a plain word again and loses the
    // part without ink. Each of these three changes therefore vanishes, and sharing the changed
    // word would be wrong.
    EXPECT_EQ(inside([](Candidate& c) { c.setLabel("own"); }), word);
    EXPECT_EQ(inside([](Candidate& c) { c.setType(Candidate::Fraction); }), word);
    EXPECT_EQ(inside([](Candidate& c) { c.append(Segment::fromLabel(" ")); }), word);
    const auto withParams = [](Candidate& c) { c.setTypeParams(kx::ShapeData().shared()); };
    EXPECT_FALSE(inside(withParams).selectedCandidate().typeParams());
}

TEST(SegmentTree, SplitCharacterKeepsItsLabelOnTheLargerSide) {
    Segment character = support::withReadings(Pen().character("a"), {"o"});
    character.select(1);
    Segment inside, outside;
    // The cut point belongs to both sides: of 5 points, 2 or 3 of the first leave 4 or 3 behind.
    character.split(firstPoints(character, 4), inside, outside);
    // Points 0 to 3 are inside, and point 3 is shared with the outside, which gets 3 and 4. With 4
    // points against 2 the inside takes both readings and the selection.
    EXPECT_EQ(inside.selectedCandidate().label(), "o");
    EXPECT_EQ(inside.candidates().size(), 2);
    EXPECT_TRUE(outside.candidates().isEmpty());
    EXPECT_EQ(outside.inkRange().length(), 2);

    Segment rest = character;  // one of the parts may take the place of the whole
    rest.split(firstPoints(character, 3), inside, rest);
    // Points 0 to 2 against 2 to 4 is a tie at 3 points each, and there the outside keeps the
    // readings.
    EXPECT_TRUE(inside.candidates().isEmpty());
    EXPECT_EQ(inside.inkRange().length(), 3);
    EXPECT_EQ(rest.selectedCandidate().label(), "o");
}

TEST(SegmentTree, GraftPairsAlternativesThatBelongTogether) {
    Pen pen;
    const Segment a = support::withReadings(pen.character("a"), {"o"});
    Segment b = support::withReadings(pen.character("b"), {"6"});
    using Labels = nivu::List<nivu::String>;
    // Both sides have their first reading selected, so the alternatives are joined position by
    // position: first with first, second with second.
    EXPECT_EQ(readings(a.grafted(b, 0)), Labels({"ab", "o6"}));

    // With another selection they don't: the later ink keeps its alternatives.
    b.select(1);
    // Here "a" is selected on one side and "6" on the other. The selected "a" goes with both
    // readings of the later ink, and the selection follows "6" to index 1.
    EXPECT_EQ(readings(a.grafted(b, 0)), Labels({"ab", "a6"}));
    EXPECT_EQ(a.grafted(b, 0).selectedIndex(), 1);
    // The later ink is now on the left, and its alternatives are still the ones that are kept.
    EXPECT_EQ(readings(b.grafted(a, 0)), Labels({"ba", "6a"}));
    // Against a single reading the other side always does.
    EXPECT_EQ(readings(a.grafted(pen.character("c"), 0)), Labels({"ac", "oc"}));
    // An empty side adds nothing and leaves the other side's readings as they are.
    EXPECT_EQ(readings(Segment().grafted(b, 0)), Labels({"b", "6"}));
    EXPECT_EQ(readings(a.grafted(Segment(), 0)), Labels({"a", "o"}));
}

TEST(SegmentTree, GraftTakesTheMeanOfDefinedMetrics) {
    Segment a, b;
    a.setBaseline(10);
    b.setBaseline(20);
    b.setMidlineShift(4);
    // The baseline is the mean of 10 and 20. The midline shift is defined on one side and taken
    // from there, not averaged with the undefined marker; the skew is defined on neither and stays
    // undefined.
    const Segment joined = a.grafted(b, 0);
    EXPECT_EQ(joined.baseline(), 15);
    EXPECT_EQ(joined.midlineShift(), 4);
    EXPECT_EQ(joined.baselineSkew(), undefined);
}

TEST(SegmentTree, GraftLosesNoTextWhereOnlyOneSideHasParts) {
    Pen pen;
    const auto sentenceOf = [](const Segment& word) { return word.promoted(); };
    const Segment typed = Segment::fromLabel("abc", Candidate::Word);
    const Segment written = pen.word("de");
    // Joining at level 1 would fuse the two words, but the typed one has no character parts to
    // fuse with. They stay neighbours, so neither text is lost.
    EXPECT_EQ(selectedParts(sentenceOf(typed).grafted(sentenceOf(written), 1)), "abc|de");
    EXPECT_EQ(selectedParts(sentenceOf(written).grafted(sentenceOf(typed), 1)), "de|abc");

    const Segment typedSentence = Segment::fromLabel("abc", Candidate::Sentence);
    const Segment joined = typedSentence.grafted(sentenceOf(written), 0);
    EXPECT_EQ(selectedParts(joined), "abc|de");
    // The typed sentence has no word inside it, so its text becomes a word of the joined sentence
    // and keeps the typed ink.
    EXPECT_EQ(joined.segmentsOfType(Candidate::Word).first().inkRange(), typedSentence.inkRange());
}

TEST(SegmentTree, SplitAndGraftedCharacterIsWholeAgain) {
    const Segment sentence = Pen().sentence("ab");
    const Segment b = sentence.segmentsOfType(Candidate::Char).last();
    Segment inside, outside;
    // Cuts inside the last character: 4 of its points go inside along with the label, while the
    // outside keeps "a" and an unlabelled remainder of "b".
    sentence.split(firstPoints(b, 4), inside, outside);
    EXPECT_EQ(selectedParts(inside), "b");
    EXPECT_EQ(inside.grafted(outside, 0).inkRange(), sentence.inkRange());
    // Level 2 reaches from the sentence through the word to the character, where the two pieces of
    // "b" are fused. The join at level 0 above promises the same ink and no more.
    const Segment whole = outside.grafted(inside, 2);
    EXPECT_EQ(whole.segmentsOfType(Candidate::Char), sentence.segmentsOfType(Candidate::Char));
}

TEST(SegmentTree, MappedMetricsFollowTheInk) {
    using nivu::Transform;
    // The word starts with baseline 100, skew 0.5 and midline shift 10. Scaling by 4 and 2 with an
    // offset of 1 gives 100 * 2 + 1 = 201, 0.5 * 4 / 2 = 1 and 10 * 2 = 20. A vertical scale of 0
    // leaves no such quotient, and the skew is then 1.
    const struct {
        const char* name;
        Transform transform;
        float baseline, skew, shift;
    } cases[] = {
        {"moved", Transform(1, 1, 5, 7), 107, 0.5f, 10},
        {"scaled", Transform(4, 2, 0, 1), 201, 1, 20},
        {"mirror image", Transform(-1, 1, 0, 0), 100, -0.5f, 10},
        {"flat", Transform(1, 0, 0, 3), 3, 1, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Segment segment = Pen().word("ab");
        segment.setBaselineSkew(0.5f);
        nivu::List<InkItem> cache;
        const Segment mapped = segment.mapped(c.transform, cache);
        EXPECT_EQ(mapped.baseline(), c.baseline);
        EXPECT_EQ(mapped.baselineSkew(), c.skew);
        EXPECT_EQ(mapped.midlineShift(), c.shift);
        EXPECT_EQ(mapped.selectedCandidate().inkRange(), mapped.inkRange());
        EXPECT_EQ(cache.size(), 4);

        const Segment unmeasured = Segment().mapped(c.transform, cache);
        EXPECT_EQ(unmeasured.baseline(), undefined);
        EXPECT_EQ(unmeasured.midlineShift(), undefined);
        // Undefined metrics must not be scaled like numbers. The flat transform is the exception
        // for the skew, which becomes 1 even where it was undefined.
        EXPECT_EQ(unmeasured.baselineSkew(), c.transform.getYScale() == 0 ? 1 : undefined);
    }
}

TEST(SegmentTree, RebuiltTreesKeepSelectionAndAgreeWithTheirInk) {
    Segment word = support::withReadings(Pen().word("ab"), {"ob"});
    word.select(1);
    nivu::List<InkItem> items;
    nivu::List<int> offsets;
    const Segment results[] = {word.timeShifted(-1000), word.simplified(items, offsets),
                               word.mirrored()};
    for (const Segment& result : results) {
        EXPECT_EQ(result.selectedIndex(), 1);
        EXPECT_EQ(readings(result), readings(word));
        EXPECT_EQ(result.baseline(), word.baseline());
        // The first reading is not the selected one, so this catches a rebuild that gives new ink
        // to the selected branch and leaves the alternatives on the old.
        EXPECT_EQ(result.candidates()[0].inkRange(), result.inkRange());
    }
    EXPECT_EQ(results[0].timeStamp(), word.timeStamp().shifted(-1000));
}

TEST(SegmentTree, RebasedLeafTakesTheReplacementInk) {
    const InkRange ink(support::stroke({{0, 0}, {1, 1}}));
    EXPECT_EQ(Pen().character("a").beautified(ink).inkRange(), ink);
    const Segment word = Pen().word("ab").beautified(ink);
    // The replacement is one stroke for a word of two characters; the word takes it as its ink and
    // still keeps both parts.
    EXPECT_EQ(word.inkRange(), ink);
    EXPECT_EQ(selectedParts(word), "a|b");
}

TEST(SegmentTree, ArabicWordIsPutInPageOrder) {
    const char *const beh = "\u0628", *const jeem = "\u062c";
    Pen pen;
    // The comma moves the pen before the character is written, so the first letter stands at 20
    // and the second at 0, as in writing from right to left.
    const Segment right = (pen.x = 20, pen.character(beh));
    const Segment left = (pen.x = 0, pen.character(jeem));
    Candidate reading;
    reading.append(right);
    reading.append(left);
    Segment word;
    word.append(reading);  // an equal alternative in front of the selected one
    word.append(reading);
    word.select(1);

    support::CollectedLog log(nivu::Log::InkFields);
    const Segment ordered = word.reorder(kx::InkLayout::LeftToRight);
    EXPECT_EQ(ordered, word);
    // Left to right the letter at 0 comes before the one at 20, which reverses the order of
    // writing.
    EXPECT_EQ(selectedParts(ordered), nivu::String(jeem) + "|" + beh);
    // The equal alternative in front keeps the order of writing, so the reading to reorder has to
    // be found by its index and not by comparison.
    EXPECT_EQ(partLabels(ordered.candidates()[0]), nivu::String(beh) + "|" + jeem);
    EXPECT_NE(log.text().find("visual order"), std::string::npos);

    // Latin text, a lone Arabic character and an empty segment give nothing to reorder. The copy
    // is taken before the call so that the result is compared with the earlier state.
    for (Segment other : {Pen().word("ab"), Pen().sentence("a b"), right, Segment()}) {
        const Segment before = other;
        EXPECT_TRUE(other.reorder(kx::InkLayout::ByTime).sharesDataWith(before));
    }
}
