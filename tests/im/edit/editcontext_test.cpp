/*
 * Checks what an EditContext derives from the wet ink and the words gathered around it: a mean
 * midline shift, a timeout and the list of impacted words. The tests fill the public members by
 * hand, then compare one getter with the expected value. The word lists hold pointers into
 * dryWords, so that container is filled first and not resized afterwards.
 */
#include "im/edit/editcontext.h"

#include <gtest/gtest.h>

#include "support/inkbuilders.h"

using namespace kx;

namespace {

using Words = nivu::List<EditFeatures*>;

EditFeatures anyWord() {
    return EditFeatures(support::Pen().character("a"));
}

}  // namespace

TEST(EditContext, MeanMidlineShiftLeavesUndefinedOnesOut) {
    EditContext context{InkField(), InkLayout::LtoR};
    context.addMidlineShift(Segment::midlineShiftUndefined);
    EXPECT_EQ(context.getMeanMidlineShift(), -1);
    context.addMidlineShift(10);
    context.addMidlineShift(Segment::midlineShiftUndefined);
    context.addMidlineShift(20);
    // Only 10 and 20 count, so 30 / 2 = 15; the undefined shifts change neither the sum nor the
    // divisor.
    EXPECT_EQ(context.getMeanMidlineShift(), 15);
}

TEST(EditContext, EditionTimeoutCountsFromTheStartOfTheWetInk) {
    EditContext context{InkField(), InkLayout::LtoR};
    support::Pen pen;
    pen.time = 5000;
    Segment wet = pen.character("a");
    wet.append(InkRange(pen.stroke()));
    context.wetFeatures = std::make_unique<EditFeatures>(wet);
    // 5000, where the first stroke starts, less 300; the stroke appended to it does not move the
    // result.
    EXPECT_EQ(context.getEditionTimeout(300), nivu::TimeStamp(4700));
}

TEST(EditContext, WordsBesideTheWetInkCountOnlyInsideALine) {
    // In left-to-right text the previous word counts only if there is a next one, while the next
    // word counts by itself; right-to-left swaps the two roles.
    const struct {
        InkLayout::Direction direction;
        bool hasPrevious, hasNext;
        bool previousCounts, nextCounts;
    } cases[] = {
        {InkLayout::LtoR, true, true, true, true},   {InkLayout::LtoR, true, false, false, false},
        {InkLayout::LtoR, false, true, false, true}, {InkLayout::RtoL, true, true, true, true},
        {InkLayout::RtoL, true, false, true, false}, {InkLayout::RtoL, false, true, false, false},
    };
    for (const auto& c : cases) {
        EditContext context{InkField(), c.direction};
        context.wetFeatures = std::make_unique<EditFeatures>(anyWord());
        context.dryWords.assign(3, anyWord());
        context.overlappedWords = {&context.dryWords[0]};
        context.otherWords = {&context.dryWords[1], &context.dryWords[2]};
        // The wet ink stands in as the closest word here, and must not turn up in the list.
        context.closestWord = context.wetFeatures.get();
        Words expected = context.overlappedWords;
        if (c.hasPrevious)
            context.previousWord = context.otherWords[0];
        if (c.hasNext)
            context.nextWord = context.otherWords[1];
        if (c.previousCounts)
            expected.append(context.previousWord);
        if (c.nextCounts)
            expected.append(context.nextWord);
        EXPECT_EQ(context.getImpactedFeaturesList(), expected);
    }
}

TEST(EditContext, ImpactedWordsStandOnce) {
    EditContext context{InkField(), InkLayout::LtoR};
    context.dryWords.assign(2, anyWord());
    context.overlappedWords = {&context.dryWords[0], &context.dryWords[1]};
    context.previousWord = context.overlappedWords[0];
    context.nextWord = context.closestWord = context.overlappedWords[1];
    EXPECT_EQ(context.getImpactedFeaturesList(), context.overlappedWords);
}
