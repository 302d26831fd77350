/*
 * Rewrites recognition trees node by node, through callbacks that take a segment and return its
 * replacement. The callbacks that put boxes in place of ink follow the selected branch down to the
 * characters, while those that change labels, baselines or items go through the alternatives and
 * give each node its ink back. The untyped context is handed down the recursion unchanged, so a
 * caller must pass exactly the type that its callback casts to. The two `Segment` methods at the
 * end build that context themselves.
 */
#include "ink/beautification/beautification.h"

#include <algorithm>

#include "core/portable.h"

namespace kx {
namespace {

/// The character as selected, over other ink and without its alternatives: `beautified` puts
/// these back, moved onto the new ink.
Segment characterOver(const Segment& character, const InkRange& ink) {
    Segment result = character;
    result.keepOnlySelectedCandidate();
    result.setInkRange(ink);
    return result;
}

/// A char box as old as the character's ink; one without ink gets a time of its own, so that it
/// is not taken for another one's.
InkItem boxFor(const Segment& character, const nivu::Rect& rect) {
    return character.isEmpty() ? InkItem::createCharBox(rect)
                               : InkItem::createCharBox(rect, character.timeStamp());
}

void setFlatBaseline(Segment& segment, float baseline) {
    segment.setBaseline(baseline);
    segment.setBaselineSkew(0);
}

/// Every alternative rewritten below the segment, which keeps all its own ink.
Segment rewrittenBelow(const Segment& segment, BeautifyFunc callback, void* context) {
    Segment result = recurseOnTree(segment, callback, context);
    // Puts back ink that belongs to the segment but to none of its sub-segments.
    result.append(segment.inkRange());
    return result;
}

/// A word that reads as one character between the surrounding marks becomes a word of that
/// circled character, over the ink of the whole word.
Candidate withCircledCharacter(const Segment& word, const Candidate& reading) {
    nivu::String label = reading.label();
    // Both marks must be at the very ends: a circled character inside a longer word leaves the
    // reading as it is.
    if (label.firstChar() != nivu::Char::openSurrounding ||
        label.lastChar() != nivu::Char::closeSurrounding)
        return reading;
    label.remapCircledCharacters();
    // One character left means that the marks and their content have merged into a circled
    // character. If no such character exists, the label is still longer and the old reading is
    // kept.
    if (label.length() != 1)
        return reading;
    Candidate circled;
    circled.setLabel(label);
    // The scores are carried over, so the new reading is rated like the one it replaces.
    circled.setResemblanceScore(reading.resemblanceScore());
    circled.setNormalizedRecognitionScore(reading.normalizedRecognitionScore());
    // A segment with the word's ink and this one candidate is wrapped by `promoted`, and the word
    // candidate that results is taken out of it.
    Segment character = word.withoutCandidates();
    character.append(circled);
    character.selectLastCandidate();
    return character.promoted().selectedCandidate();
}

// The unnamed segment is there to match the signature that `withAlternatives` calls.
Candidate withBracketForMark(const Segment&, const Candidate& reading) {
    const nivu::String label = reading.label();
    const char* bracket = label == nivu::Char::openSurrounding    ? "("
                          : label == nivu::Char::closeSurrounding ? ")"
                                                                  : nullptr;
    Candidate result = reading;
    if (bracket)
        result.setLabel(bracket);
    return result;
}

// Replaces candidates one for one, so each keeps its index.
Segment withAlternatives(const Segment& segment,
                         Candidate (*remapped)(const Segment&, const Candidate&)) {
    Segment result = segment;
    for (int i = 0; i < segment.candidates().size(); ++i)
        result.replaceAt(i, remapped(segment, segment.candidates()[i]));
    return result;
}

/// The place of the item in the list, which is in item order when it comes from a tree; -1 when
/// it is missing.
int positionOf(const InkItem& item, const nivu::List<InkItem>& items) {
    auto place = std::lower_bound(items.begin(), items.end(), item);
    // The binary search can miss an item in a list that is not in item order, so a miss is checked
    // by a full scan before -1 is returned.
    if (place == items.end() || *place != item)
        place = std::find(items.begin(), items.end(), item);
    return place == items.end() ? -1 : static_cast<int>(place - items.begin());
}

}  // namespace

// Stops at the first character or terminal on the selected branch and covers the bounding
// rectangle of its ink with a single box.
Segment boxifyFunc(int, const Segment& segment, void* context) {
    const Candidate::Type type = segment.selectedCandidate().type();
    if (type != Candidate::Char && type != Candidate::Terminal)
        return recurseOnSelectedBranch(segment, boxifyFunc, context);
    return characterOver(segment, boxFor(segment, segment.inkRange().boundingRect()));
}

Segment fontifyFunc(int position, const Segment& segment, void* context) {
    const auto& data = *static_cast<const FontifyData*>(context);
    const Candidate selected = segment.selectedCandidate();
    if (selected.type() != Candidate::Char) {
        // A word whose length differs from the list is reported and still processed; the range
        // check below deals with characters that have no rectangle.
        if (selected.type() == Candidate::Word && selected.segments().size() != data.rects.size())
            nivu::reportAssertion("src/ink/beautification", 93);
        return recurseOnSelectedBranch(segment, fontifyFunc, context);
    }
    // With 3 rectangles and a word of 4 characters, the last one comes back with its own ink.
    if (position < 0 || position >= data.rects.size())
        return segment;
    Segment result = characterOver(segment, boxFor(segment, data.rects[position]));
    setFlatBaseline(result, data.baseline);
    result.setMidlineShift(data.midlineShift);
    // The new box has replaced all the ink of the character, so its guide boxes are added again.
    for (const InkItem& item : segment.items()) {
        if (item.is(InkItem::GuideBox))
            result.append(InkRange(item));
    }
    return result;
}

// A character whose position lies in neither list ends up without ink, unlike in `fontifyFunc`,
// which leaves such a character alone.
Segment aileronTypesetFunc(int position, const Segment& segment, void* context) {
    if (segment.selectedCandidate().type() != Candidate::Char)
        return recurseOnSelectedBranch(segment, aileronTypesetFunc, context);
    const auto& data = *static_cast<const AileronTypesetData*>(context);
    InkRange boxes;
    if (position >= 0 && position < data.charRects.size())
        boxes.append(
            InkRange(InkItem::createCharBox(data.charRects[position], data.charTimeStamp)));
    if (position >= 0 && position < data.guideRects.size())
        boxes.append(
            InkRange(InkItem::createGuideBox(data.guideRects[position], data.guideTimeStamp)));
    return characterOver(segment, boxes);
}

Segment remapCircledCharactersFunc(int, const Segment& segment, void* context) {
    switch (segment.selectedCandidate().type()) {
        case Candidate::Sentence:
            return rewrittenBelow(segment, remapCircledCharactersFunc, context);
        case Candidate::Word:
            // Whole words come before their characters. Further down, the marks left over turn
            // into plain brackets, and a word could then no longer be recognised as circled.
            return rewrittenBelow(withAlternatives(segment, withCircledCharacter),
                                  remapCircledCharactersFunc, context);
        case Candidate::Char:
            return withAlternatives(segment, withBracketForMark);
        default:
            return segment;
    }
}

Segment updateBaselineFunc(int, const Segment& segment, void* context) {
    const Candidate selected = segment.selectedCandidate();
    // One baseline cannot fit several lines, so a sentence with a line break is left alone, along
    // with everything below it.
    if (selected.type() == Candidate::Sentence && selected.label().contains("\n"))
        return segment;
    Segment result = segment;
    setFlatBaseline(result, *static_cast<const float*>(context));
    if (selected.type() == Candidate::Char)
        return result;
    return rewrittenBelow(result, updateBaselineFunc, context);
}

// Acts on words and what lies below them; a sentence is returned as it is, without a walk down to
// its words.
Segment updateTypesetWordBaselineFunc(int, const Segment& segment, void* context) {
    const Candidate::Type type = segment.selectedCandidate().type();
    Segment result = segment;
    if (type == Candidate::Word) {
        setFlatBaseline(result, *static_cast<const float*>(context));
        return rewrittenBelow(result, updateTypesetWordBaselineFunc, context);
    }
    if (type == Candidate::Char) {
        const nivu::List<InkItem> items = segment.items();
        // Only a character typeset as a box takes the new baseline; one in handwriting keeps its
        // own.
        if (!items.isEmpty() && items.first().is(InkItem::CharBox))
            setFlatBaseline(result, *static_cast<const float*>(context));
    }
    return result;
}

// Swaps each item for the one at the same position in the new list and keeps the part of it that
// the segment uses. Items without a counterpart stay.
Segment rebasedFunc(int, const Segment& segment, void* context) {
    const auto& data = *static_cast<const RebaseData*>(context);
    InkRange moved;
    for (const ItemRange& range : segment.inkRange().ranges()) {
        const int position = positionOf(range.item(), data.oldItems);
        const bool isKnown = position >= 0 && position < data.newItems.size();
        moved.append(isKnown ? ItemRange(data.newItems[position], range.ranges()) : range);
    }
    Segment result = segment;
    if (segment.selectedCandidate().segments().isEmpty()) {
        result.setInkRange(moved);
    } else {
        result = recurseOnTree(segment, rebasedFunc, context);
        result.append(moved);  // also what none of the sub-segments covers
    }
    return result;
}

// Needs as many new items as old ones, with the same types in the same order; otherwise the result
// is an empty segment.
Segment Segment::rebased(const nivu::List<InkItem>& newItems) const {
    RebaseData data{items(), newItems};
    const bool fits =
        std::ranges::equal(data.oldItems, data.newItems, {}, &InkItem::type, &InkItem::type);
    return fits ? beautified(0, rebasedFunc, &data) : Segment();
}

Segment Segment::fontified(const nivu::List<nivu::Rect>& rects, float baseline,
                           float midlineShift) const {
    FontifyData data{rects, baseline, midlineShift};
    Segment result = beautified(0, fontifyFunc, &data);
    // `fontifyFunc` sets these on characters only, so the outermost segment gets them here.
    result.setBaseline(baseline);
    result.setMidlineShift(midlineShift);
    return result;
}

}  // namespace kx
