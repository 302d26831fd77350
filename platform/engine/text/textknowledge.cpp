/*
 * Judges labels by the alphabet and all attached subsets, and turns the components read so far
 * into a percentage that is told when it grows.
 */
#include "text/textknowledge.h"

namespace kelantor {

TextKnowledge::TextKnowledge(const AttachmentTarget& target)
    : alphabet(target.needed<Alphabet>(error::missingAlphabetKnowledge)),
      lexicons(target.attached<Lexicon>()),
      subsets(target.attached<SubsetKnowledge>()) {}

bool TextKnowledge::allows(const std::string& label) const {
    return alphabet.canWrite(label) &&
           std::ranges::all_of(subsets, [&](auto* subset) { return subset->allows(label); });
}

void Steps::next() {
    constexpr size_t first = 10, last = 95;  // percent
    done = std::min(done + 1, total);
    // Whole-number division: with 4 steps the first gives 10 + 85 / 4 = 31.
    const auto percent = static_cast<uint32_t>(first + (last - first) * done / total);
    if (percent > reported)
        progress.report(reported = percent);
}

}  // namespace kelantor
