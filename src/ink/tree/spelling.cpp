/*
 * Checks part by part whether a reading's label can stand for its parts, and caches the answer in
 * the reading.
 */
#include "ink/tree/spelling.h"

#include <algorithm>

#include "ink/tree/treedata.h"

namespace kx {
namespace {

bool isOneCharacter(const Segment& part) {
    const nivu::String& label = part.selectedCandidate().label();
    return label.length() == 1 && label.firstChar().byteCount() == label.byteCount();
}

}  // namespace

bool isSpelledByItsParts(const Candidate& reading) {
    const CandidateData& data = reading.payload();
    // An explicit label is ruled out before the cache is asked; no parts count as spelled.
    return data.label.isEmpty() && data.hasOneCharacterPerPart.get([&data] {
        return std::ranges::all_of(data.segments, isOneCharacter);
    });
}

}  // namespace kx
