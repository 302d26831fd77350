/*
 * Sets gesture ratings back to zero when the words concerned are too fresh for a gesture to be
 * meant. Gestures over words are decided one kind at a time across the overlapped words, those
 * between words by the age of the neighbours. The context is const, but the features it points to
 * are changed in place.
 */
#include "im/text/activewords.h"

#include <algorithm>

#include "core/log.h"

namespace kx {

namespace {

using Rating = float EditFeatures::*;

constexpr struct {
    Rating rating;
    const char* name;
} gesturesOverWords[] = {
    {&EditFeatures::strikeThroughRating, "StrikeThrough"},
    {&EditFeatures::scratchOutRating, "ScratchOut"},
    {&EditFeatures::selectionRating, "Selection"},
    {&EditFeatures::underlineRating, "Underline"},
    {&EditFeatures::overwriteRating, "Overwrite"},
};

}  // namespace

void dropGesturesOverActiveWords(const EditContext& context, float threshold,
                                 const StandsBy& standsBy) {
    const nivu::List<EditFeatures*>& overlapped = context.overlappedWords;
    // With a threshold of 0.5 and words rated 0.8 and 0.6, the gesture stays on both as soon as
    // standsBy accepts one of them; a word at 0.5 is not even asked about.
    const auto keepsRatings = [&](Rating rating) {
        return std::any_of(overlapped.begin(), overlapped.end(), [&](const EditFeatures* word) {
            return word->*rating > threshold && standsBy(*word, rating);
        });
    };
    // Decided for every gesture before the first rating is zeroed, so that standsBy sees the
    // ratings as they came.
    std::array<bool, std::size(gesturesOverWords)> kept;
    std::transform(std::begin(gesturesOverWords), std::end(gesturesOverWords), kept.begin(),
                   [&](const auto& gesture) { return keepsRatings(gesture.rating); });
    for (EditFeatures* word : overlapped) {
        for (size_t i = 0; i < kept.size(); ++i) {
            const auto& [rating, name] = gesturesOverWords[i];
            if (kept[i] || word->*rating <= threshold)
                continue;
            word->*rating = 0;
            nivu::logFmt(nivu::Log::InputMethods,
                         "Feat '%s': Ignored %s done on active character\n", labelOf(word).c_str(),
                         name);
        }
    }
}

void dropGesturesOnActiveWords(const EditContext& context, float threshold,
                               const nivu::TimeStamp& limit, const StandsBy& standsBy) {
    dropGesturesOverActiveWords(context, threshold, standsBy);
    EditFeatures* const beside[] = {context.previousWord, context.nextWord, context.closestWord};
    // One neighbour written at the limit or later is enough to clear the ratings of all three.
    // Missing neighbours count as old, so without any nothing is cleared.
    if (std::none_of(std::begin(beside), std::end(beside), [&](const EditFeatures* word) {
            return word && word->wordSegment.timeStamp() >= limit;
        }))
        return;
    for (EditFeatures* word : beside)
        if (word)
            word->verticalCutRating = word->joinLinkRating = word->pigTailRating = 0;
    nivu::logFmt(nivu::Log::InputMethods,
                 "Feat '%s'<->'%s': Ignored VerticalCut, JoinLink or PigTail done on active "
                 "characters\n",
                 labelOf(context.previousWord).c_str(), labelOf(context.nextWord).c_str());
}

}  // namespace kx
