/*
 * Keeps a running mean of line heights and answers two questions for a decision: which ink is too
 * old to matter, and which dry words the wet ink may affect.
 */
#include "im/edit/editcontext.h"

#include <algorithm>

namespace kx {

EditContext::EditContext(const InkField& field, InkLayout::Direction direction)
    : direction(direction), field(field), tagsField(field) {}

void EditContext::addMidlineShift(float shift) {
    if (shift == Segment::midlineShiftUndefined)
        return;
    midlineShiftSum += shift;
    ++midlineShiftCount;
}

float EditContext::getMeanMidlineShift() const {
    return midlineShiftCount < 1 ? -1 : midlineShiftSum / static_cast<float>(midlineShiftCount);
}

nivu::TimeStamp EditContext::getEditionTimeout(int milliseconds) const {
    const Segment& wet = wetFeatures->segment;
    // Widened to 64 bits before negating, so the sum cannot overflow an int. A duration of 300 and
    // a limit of 1000 shift the time stamp by -1300.
    return wet.timeStamp().shifted(-std::int64_t{wet.duration()} - milliseconds);
}

nivu::List<EditFeatures*> EditContext::getImpactedFeaturesList() const {
    nivu::List<EditFeatures*> impacted = overlappedWords;
    const auto add = [&impacted](EditFeatures* word) {
        if (word && std::find(impacted.begin(), impacted.end(), word) == impacted.end())
            impacted.append(word);
    };
    // At the end of a line the word just written is no target.
    if (direction != InkLayout::LtoR || nextWord)
        add(previousWord);
    if (direction != InkLayout::RtoL || previousWord)
        add(nextWord);
    // The closest word may be the wet ink's own features, which are no target.
    if (closestWord != wetFeatures.get())
        add(closestWord);
    return impacted;
}

}  // namespace kx
