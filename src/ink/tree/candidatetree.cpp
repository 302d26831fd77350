/*
 * Derives new candidates from a reading by walking its tree of sub-segments: cutting it by ink,
 * joining two together, or rebuilding the parts with other ink. The rebuilding methods share one
 * helper, which runs the Segment method of the same name on each part, so the walk alternates
 * between the two classes. A part that comes back sharing its data counts as unchanged, and a
 * candidate with nothing to change goes on sharing its own data too. Most of them drop the type
 * parameters first. graft() works in place, and grafted() is a copy followed by graft().
 */
#include <algorithm>
#include <string>
#include <vector>

#include "ink/tree/treedata.h"

namespace kx {
namespace {

/// Each sub-segment replaced by what `rebuild` makes of it and its position.
template <class Rebuild>
Candidate withRebuiltParts(Candidate candidate, Rebuild rebuild) {
    const nivu::List<Segment>& parts = candidate.segments();
    // Looks at the stored label, since label() would join the parts. With a label of its own the
    // list starts out full, which forces setSegments() below: that drops the label even when no
    // part changed, and the text is then read from the parts.
    const bool hasOwnLabel = !parts.isEmpty() && !candidate.payload().label.isEmpty();
    nivu::List<Segment> rebuilt = hasOwnLabel ? parts : nivu::List<Segment>();
    for (int i = 0; i < parts.size(); ++i) {
        Segment part = rebuild(parts[i], i);
        // Skipping unchanged parts leaves `rebuilt` empty until something differs.
        // Segment::normalized() relies on this when it takes shared data as the sign that nothing
        // changed.
        if (part.sharesDataWith(parts[i]))
            continue;
        // The list is taken over at the first change: if only the part at index 2 differs, those
        // at 0 and 1 come with the copy.
        if (rebuilt.isEmpty())
            rebuilt = parts;
        rebuilt[i] = std::move(part);
    }
    // Has to follow the loop, because `parts` refers into the data that is replaced here.
    if (!rebuilt.isEmpty())
        candidate.setSegments(std::move(rebuilt));
    return candidate;
}

/// The type parameters describe the ink as it was.
Candidate withoutTypeParams(Candidate candidate) {
    // Tested first, so that a candidate without parameters is left alone and goes on sharing its
    // data.
    if (candidate.typeParams())
        candidate.setTypeParams(nullptr);
    return candidate;
}

/// Whether two segments side by side may become one without losing the text of either: a text
/// with parts takes in another one with parts, or none at all.
bool canCloseSeam(const Candidate& left, const Candidate& right) {
    const bool sameDepth = left.segments().isEmpty() == right.segments().isEmpty();
    return (sameDepth || left.isEmpty() || right.isEmpty()) && left.seamlesslyGraftsTo(right);
}

/// Deals the item ranges of replacement ink out to the sub-segments, one for each character of
/// their labels; the last sub-segment takes the rest, and nobody goes without.
nivu::List<InkRange> inkPerPart(const nivu::List<Segment>& parts, const InkRange& ink) {
    const nivu::List<ItemRange>& available = ink.ranges();
    nivu::List<InkRange> dealt;
    int position = 0;
    for (int i = 0; i < parts.size(); ++i) {
        const int characters = parts[i].selectedCandidate().label().length();
        const bool isLast = i == parts.size() - 1;
        nivu::List<ItemRange> taken = available.mid(position, isLast ? -1 : characters);
        // With labels "ab", "c" and "d" and two ranges, the first part takes both; "c" and "d"
        // find nothing left and each get the second range again. A part with an empty label also
        // ends up here.
        if (taken.isEmpty() && !available.isEmpty())
            taken.append(available.last());
        dealt.append(InkRange(taken));
        position += characters;
    }
    return dealt;
}

}  // namespace

void Candidate::split(const InkRange& by, Candidate& inside, Candidate& outside,
                      bool leafInside) const {
    const Candidate whole = *this;  // the caller may want one of the parts in its place
    if (whole.segments().isEmpty()) {
        // A leaf has no parts to cut, so it goes whole to the side that the caller chose, and the
        // other side becomes an empty candidate.
        inside = leafInside ? whole : Candidate();
        outside = leafInside ? Candidate() : whole;
        return;
    }
    inside = withoutTypeParams(whole);
    // Resolved from its first part, a sentence that begins with a word without characters would
    // become a word.
    inside.setType(whole.type() == Sentence ? Sentence : Undefined);
    inside.setSegments(nivu::List<Segment>());
    // Copied once the type is set and the list emptied, so both sides start with the same scores,
    // flags and type.
    outside = inside;
    const auto appendUnlessVoid = [](Candidate& side, const Segment& piece) {
        // A piece without ink is kept as long as its reading is not empty, as with a space that
        // covers no ink.
        if (!piece.isEmpty() || !piece.selectedCandidate().isEmpty())
            side.append(piece);
    };
    for (const Segment& segment : whole.segments()) {
        Segment segmentInside, segmentOutside;
        segment.split(by, segmentInside, segmentOutside);
        appendUnlessVoid(inside, segmentInside);
        appendUnlessVoid(outside, segmentOutside);
    }
}

Candidate Candidate::grafted(const Candidate& next, int depth) const {
    Candidate result = *this;
    result.graft(next, depth);
    return result;
}

void Candidate::graft(const Candidate& next, int depth) {
    const Candidate added = next;  // may be this one
    // Both types are read from the data, because type() would resolve an undefined one and fix it.
    // An undefined type taken over here stays open until the first reading.
    if (isEmpty() && data->type == Undefined)
        setType(added.data->type);
    setTypeParams(nullptr);
    // A flag survives only where both sides carry it: NoSeamlessGraft on one side alone is gone
    // after the join.
    setFlags(flags() & added.flags());
    // The mean is taken pair by pair, so the last one joined weighs half: 0.8, 0.4 and 0.2 give
    // 0.6 and then 0.4. The order of joining matters.
    setResemblanceScore((resemblanceScore() + added.resemblanceScore()) * 0.5f);
    setNormalizedRecognitionScore(
        (normalizedRecognitionScore() + added.normalizedRecognitionScore()) * 0.5f);

    const nivu::List<Segment>& addedParts = added.segments();
    if (segments().isEmpty() && addedParts.isEmpty()) {
        setLabel(label() + added.label());
        return;
    }
    nivu::List<Segment>& parts = changingSegments();
    // Parts [a, b] and [c, d] become [a, b+c, d] when the seam closes, and [a, b, c, d] when it
    // does not or when the depth is 0.
    const bool closesSeam =
        depth > 0 && !parts.isEmpty() && !addedParts.isEmpty() &&
        canCloseSeam(parts.last().selectedCandidate(), addedParts.first().selectedCandidate());
    // Done before the list is extended, while last() is still the part at the seam. Each level
    // down uses up one of the depth.
    if (closesSeam)
        parts.last().graft(addedParts.first(), depth - 1);
    parts.extend(addedParts.mid(closesSeam ? 1 : 0));
}

Candidate Candidate::mapped(const nivu::Transform& transform, nivu::List<InkItem>& created) const {
    return withRebuiltParts(withoutTypeParams(*this), [&](const Segment& part, int) {
        return part.mapped(transform, created);
    });
}

Candidate Candidate::simplified(nivu::List<InkItem>& items, nivu::List<int>& offsets) const {
    return withRebuiltParts(withoutTypeParams(*this), [&](const Segment& part, int) {
        return part.simplified(items, offsets);
    });
}

Candidate Candidate::normalized(const InkRange& range, const nivu::List<int>& owners,
                                bool assignDiacritics) const {
    const InkRange nothing;
    // Owners {0, 2, 0} for three ranges hand the first and third to part 0 and the second to part
    // 2, while part 1 gets an empty range. An owner outside the list is passed over together with
    // its range. Without owners, every part gets `nothing`.
    std::vector<InkRange> handedDown(owners.isEmpty() ? 0 : segments().vector().size());
    for (int i = 0; i < std::min(owners.size(), range.rangeCount()); ++i) {
        if (owners[i] >= 0 && owners[i] < segments().size())
            handedDown[static_cast<size_t>(owners[i])].append(range.rangeAt(i));
    }
    return withRebuiltParts(withoutTypeParams(*this), [&](const Segment& part, int position) {
        return part.normalized(
            handedDown.empty() ? nothing : handedDown[static_cast<size_t>(position)],
            assignDiacritics);
    });
}

Candidate Candidate::beautified(BeautifyFunc callback, void* context) const {
    // The type parameters stay here, unlike in the other rebuilding methods.
    return withRebuiltParts(*this, [&](const Segment& part, int position) {
        return part.beautified(position, callback, context);
    });
}

Candidate Candidate::beautified(const InkRange& ink) const {
    // Holds one entry for each sub-segment in the same order, so `position` is a valid index
    // below.
    const nivu::List<InkRange> dealt = inkPerPart(segments(), ink);
    return withRebuiltParts(withoutTypeParams(*this), [&](const Segment& part, int position) {
        return part.beautified(dealt[position]);
    });
}

Candidate Candidate::timeShifted(long long milliseconds) const {
    return withRebuiltParts(withoutTypeParams(*this), [&](const Segment& part, int) {
        return part.timeShifted(milliseconds);
    });
}

Candidate Candidate::mirrored() const {
    Candidate result = withRebuiltParts(withoutTypeParams(*this),
                                        [](const Segment& part, int) { return part.mirrored(); });
    // The parts have mirrored their own labels by now; setting one here would put a label over
    // them.
    if (!segments().isEmpty())
        return result;
    std::string text = label().string();
    // Characters are swapped where they stand and keep their order: "(a" becomes ")a".
    for (char& byte : text)  // only ASCII characters change
        byte = static_cast<char>(nivu::Char(byte).toMirrored().packed());
    result.setLabel(text);
    return result;
}

}  // namespace kx
