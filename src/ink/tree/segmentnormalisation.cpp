#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <utility>

#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/tree/treedata.h"

namespace kx {
namespace {

bool holds(const InkRange& ink, const ItemRange& range) {
    const int index = ink.computeInsertIndex(range, 0);
    return index < ink.rangeCount() && ink.rangeAt(index) == range;
}

/// What is wrong with the ink of a sub-segment, or null: a space or a mark may only hold what
/// stands for typed text, and what has no label nothing at all.
const char* strayInkWarning(const Segment& part) {
    if (part.isEmpty())
        return nullptr;
    const Candidate& reading = part.selectedCandidate();
    if (reading.isEmpty())
        return "WARNING, unlabelled segment with non empty range !";
    if (part.is(InkItem::StringHolder) || part.is(InkItem::CharBox))
        return nullptr;
    if (reading.isWhitespace())
        return "WARNING, whitespace segment with non empty range !";
    return reading.isBidiMarker() ? "WARNING, bidi marker segment with non empty range !" : nullptr;
}

/// The ink that the labelled sub-segments account for.
InkRange labelledInk(const Candidate& candidate) {
    if (std::ranges::none_of(candidate.segments(), strayInkWarning))
        return candidate.inkRange();
    nivu::List<InkRange> labelled;
    for (const Segment& part : candidate.segments()) {
        const char* const warning = strayInkWarning(part);
        if (!warning)
            labelled.append(part.inkRange());
        else if (!part.inkRange().has(InkItem::GuideBox))
            InkDebug(nivu::Log::StrokeLoss) << warning << part;
    }
    return InkRange::unionOf(labelled);
}

/// The ink of the segment that a candidate gives to none of its labelled sub-segments: the dots
/// and accents that the recogniser left over.
InkRange unassignedInk(const Segment& segment, const Candidate& candidate) {
    InkRange unassigned;
    const InkRange labelled = labelledInk(candidate);
    if (labelled.isEmpty() || labelled == segment.inkRange())
        return unassigned;
    for (const ItemRange& range : segment.inkRange().ranges()) {
        if (holds(labelled, range))
            continue;
        unassigned.append(range);
        if (!range.is(InkItem::GuideBox))
            InkDebug(nivu::Log::StrokeLoss) << "Ink : Unassigned diacritic detected" << range;
    }
    return unassigned;
}

/// For each item range the sub-segment that lies nearest along x, the first of several.
nivu::List<int> nearestParts(const InkRange& ink, const nivu::List<Segment>& parts) {
    nivu::List<int> owners;
    if (ink.rangeCount() == 0)
        return owners;
    constexpr float farAway = std::numeric_limits<float>::max();
    std::map<float, int> firstPartAt;
    for (int i = 0; i < parts.size(); ++i) {
        const float x = parts[i].inkRange().barycenter().x();
        const bool takesPart = parts[i].is(InkItem::Stroke) && std::isfinite(x);
        firstPartAt.emplace(takesPart ? x : farAway, i);
    }
    for (const ItemRange& range : ink.ranges()) {
        const float x = range.item().barycenter().x();
        auto nearest = firstPartAt.lower_bound(x);
        if (nearest != firstPartAt.begin()) {
            const auto left = std::prev(nearest);
            if (nearest == firstPartAt.end() || std::pair(x - left->first, left->second) <
                                                    std::pair(nearest->first - x, nearest->second))
                nearest = left;
        }
        owners.append(nearest->second);
    }
    return owners;
}

/// Whether there is nothing to put in order: only labels, and the selected one the last of its
/// kind.
bool isPlainCharacter(const Segment& segment) {
    const nivu::List<Candidate>& readings = segment.candidates();
    const int selected = segment.selectedIndex();
    if (selected < 0 || selected >= readings.size())
        return false;
    const auto isPlain = [](const Candidate& reading) {
        return reading.segments().isEmpty() && !reading.typeParams();
    };
    return std::all_of(readings.begin(), readings.end(), isPlain) &&
           std::find(readings.begin() + selected + 1, readings.end(), readings[selected]) ==
               readings.end();
}

}  // namespace

Segment Segment::normalized(const InkRange& ink, bool assignDiacritics) const {
    // Most words of a page are those of the last time. The log is told of their stray ink anew.
    const bool isRemembered = assignDiacritics && ink.rangeCount() == 0;
    if (isRemembered && data->isNormalized.peek() && !nivu::Log::isActive(nivu::Log::StrokeLoss))
        return *this;
    if (ink.isEmpty() && isPlainCharacter(*this))
        return *this;
    nivu::List<Candidate> rebuilt;
    rebuilt.reserve(candidates().size());
    bool isChanged = false;
    for (const Candidate& candidate : candidates()) {
        const InkRange unassigned = assignDiacritics ? unassignedInk(*this, candidate) : InkRange();
        rebuilt.append(candidate.normalized(
            unassigned, nearestParts(unassigned, candidate.segments()), assignDiacritics));
        isChanged = isChanged || !rebuilt.last().sharesDataWith(candidate);
    }

    // Alternatives stay only where they read the same ink as the selected one.
    const bool hasSelection = selectedIndex() >= 0 && selectedIndex() < rebuilt.size();
    const Candidate reference = hasSelection ? rebuilt[selectedIndex()] : Candidate();
    const InkRange readInk = reference.inkRange();
    nivu::List<Candidate> kept;
    kept.reserve(rebuilt.size());
    int selected = -1;
    for (const Candidate& candidate : rebuilt) {
        const bool isSelected = hasSelection && candidate == reference;
        if (isSelected)
            selected = kept.size();
        if (isSelected || candidate.inkRange() == readInk)
            kept.append(candidate);
    }

    const InkRange allInk = readInk == inkRange() ? readInk : readInk.united(inkRange());
    isChanged = isChanged || kept.size() != candidates().size() || selected != selectedIndex();
    if (!isChanged && inkRange().contains(ink) && allInk == inkRange()) {
        if (isRemembered)
            data->isNormalized.get([] { return true; });
        return *this;
    }
    Segment result = withoutCandidates();
    result.setInkRange(allInk.united(ink));
    for (const Candidate& candidate : kept)
        result.append(candidate);
    result.select(selected);
    return result;
}

}  // namespace kx
