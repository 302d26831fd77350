/*
 * Divides, joins, lifts and rewrites recognition trees, in which a segment holds alternative
 * candidates and a candidate may be made of further segments. A segment treats its own ink,
 * metrics and selection here and passes each candidate to the method of the same name on
 * Candidate, so control alternates between the two classes on the way down. Rewrites start from a
 * copy without candidates, append the new ones in the old order and then restore the selected
 * index. Code that writes through `data` detaches first, because copies of a segment share that
 * block.
 */
#include <algorithm>
#include <vector>

#include "ink/inkdebug.h"
#include "ink/inkdump.h"
#include "ink/shapedata.h"
#include "ink/tree/treedata.h"

namespace kx {
namespace {

constexpr float undefined = Segment::baselineUndefined;  // the same for all three metrics

/// The segment over other ink, every candidate replaced by what `rebuild` makes of it.
template <class Rebuild>
Segment rebuilt(const Segment& segment, const InkRange& ink, Rebuild rebuild) {
    // Baseline, skew and midline shift come along unchanged, so a caller that moves the ink must
    // set them afterwards, as `mapped` does.
    Segment result = segment.withoutCandidates();
    result.setInkRange(ink);
    for (const Candidate& candidate : segment.candidates())
        result.append(rebuild(candidate));
    // The old index still fits because one candidate was appended for each old one, in the same
    // order.
    result.select(segment.selectedIndex());
    return result;
}

/// A candidate one level up that holds the segment and counts as much as the given reading.
Candidate wrapped(const Segment& segment, const Candidate& reading, Candidate::Type type) {
    Candidate result = reading;
    result.setType(type);
    // The parameters belong to the type of the reading below, so the new level starts without
    // them; `promoted` sets its own for shapes.
    result.setTypeParams(nullptr);
    result.setSegments({segment});
    return result;
}

/// Whether the intervals are in normal form, and none is a ligature's lone point.
bool isTidy(const ItemRange& range) {
    // A range whose intervals are out of normal form fails to contain itself. The last comparison
    // finds lone ligature points, as removing them would change the range.
    return range.isWhole() || (!range.isEmpty() && range.contains(range) &&
                               range.isolatedForwardLigatureRemoved() == range);
}

/// Whether a split by a range that holds all of the segment would only build it again. A split
/// also drops what a reading has beside its parts, and leaves parts without ink outside.
bool passesSplitUnchanged(const Segment& segment) {
    // The caller has compared its range with the topmost ink only. Requiring each part's ink to
    // lie within its parent's carries that result down to the leaves.
    const auto partPasses = [&](const Segment& part) {
        return segment.inkRange().contains(part.inkRange()) && passesSplitUnchanged(part);
    };
    const auto readingPasses = [&](const Candidate& reading) {
        const nivu::List<Segment>& parts = reading.segments();
        if (parts.isEmpty())
            return true;
        // A Word over undivided characters passes, but one whose first part selects a reading with
        // parts does not. With parts, any type besides Sentence and Word goes through the real
        // split.
        const bool keepsType = reading.type() == Candidate::Sentence ||
                               (reading.type() == Candidate::Word &&
                                parts.first().selectedCandidate().segments().isEmpty());
        return keepsType && !reading.typeParams() && reading.payload().label.isEmpty() &&
               std::ranges::all_of(parts, partPasses);
    };
    const int selected = segment.selectedIndex();
    // `split` selects a piece when it meets the selected index, so an index past the end would not
    // come out as it went in. With three candidates, -1 to 2 are accepted, -1 being no selection.
    return !segment.isEmpty() && selected >= -1 && selected < segment.candidates().size() &&
           std::ranges::all_of(segment.candidates(), readingPasses) &&
           std::ranges::all_of(segment.inkRange().ranges(), isTidy);
}

// Takes the mean of two known metrics, or the known one if the other is undefined; two undefined
// ones stay undefined. Joining step by step gives later segments more weight: 10, 20 and 30 become
// 15 and then 22.5, not 20.
float joinedMetric(float left, float right) {
    if (right == undefined)
        return left;
    return left == undefined ? right : (left + right) * 0.5f;
}

/// The type of the parts that a text is made of.
Candidate::Type typeBelow(Candidate::Type type) {
    return type == Candidate::Sentence ? Candidate::Word
           : type == Candidate::Word   ? Candidate::Char
                                       : type;
}

/// One of the segment's readings, to be joined to the other one. Beside a reading with parts only
/// parts count, so a text without any becomes a part itself.
Candidate joinable(const Segment& segment, const Candidate& reading, const Candidate& other) {
    // For example, a Sentence without parts that meets a Sentence with parts becomes a Word inside
    // a new Sentence, and the two lists of parts can then be joined. The new part keeps the ink
    // and metrics of its segment.
    if (reading.isEmpty() || !reading.segments().isEmpty() || other.segments().isEmpty())
        return reading;
    Candidate text = reading;
    text.setType(typeBelow(reading.type()));
    Segment part = segment.withoutCandidates();
    part.append(text);
    part.selectLastCandidate();
    return wrapped(part, reading, other.type());
}

// Requires the same selected index, the same number of candidates and exactly equal scores pair by
// pair. Scores 1 and 0.5 match 1 and 0.5, but not 1 and 0.4, nor 1 alone.
bool haveMatchingAlternatives(const Segment& left, const Segment& right) {
    return left.selectedIndex() == right.selectedIndex() &&
           std::ranges::equal(left.candidates(), right.candidates(), {},
                              &Candidate::resemblanceScore, &Candidate::resemblanceScore);
}

float mappedBaseline(float baseline, const nivu::Transform& transform) {
    // The undefined value has to be passed through by hand, since mapping would turn it into an
    // ordinary coordinate. The height is taken at x = 0, which matters if the transform rotates.
    return baseline == undefined ? undefined : transform.map(nivu::Point(0, baseline)).y();
}

float mappedSkew(float skew, const nivu::Transform& transform) {
    if (nivu::floatEquals(transform.getYScale(), 0))
        return 1;
    return skew == undefined ? undefined : skew * transform.getScaleRatio();
}

float mappedShift(float shift, const nivu::Transform& transform) {
    if (shift == undefined)
        return undefined;
    // A shift is a distance, so the mapped origin is subtracted to cancel the translation. With a
    // vertical scale of 2 and an offset of 10, a shift of 5 gives 20 - 10 = 10.
    return transform.map(nivu::Point(0, shift)).y() - transform.map(nivu::Point()).y();
}

}  // namespace

Segment Segment::fromCandidate(const Candidate& candidate) {
    Segment result;
    if (candidate.isEmpty())
        return result;
    const nivu::List<Segment>& parts = candidate.segments();
    if (!parts.isEmpty()) {
        // The last part lends its baseline, skew and midline shift; its ink is replaced by that of
        // the whole candidate.
        result = parts.last().withoutCandidates();
        result.setInkRange(candidate.inkRange());
    } else if (!candidate.isWhitespace() && !candidate.isBidiMarker()) {
        // Text without parts gets placeholder ink as long as its label, so a label of length 5
        // asks for a holder of 5. Whitespace and bidi markers stay without ink.
        const int characters = candidate.label().length();
        result.setInkRange(InkItem::createStringHolder(static_cast<unsigned int>(characters)));
    }
    result.append(candidate);
    result.selectLastCandidate();
    return result;
}

Segment Segment::fromLabel(const nivu::String& label, Candidate::Type type,
                           Candidate::Flags flags) {
    if (label.isEmpty())
        return Segment();
    Candidate candidate;
    candidate.setLabel(label);
    candidate.setType(type);
    candidate.setFlags(flags);
    return fromCandidate(candidate);
}

Segment Segment::withoutCandidates() const {
    Segment result = *this;
    // Without this, clearing the list would also empty the segment that was copied.
    result.detach();
    result.data->candidates.clear();
    result.data->selectedIndex = -1;
    return result;
}

// Lifts the segment by one level, judged by the type of the selected candidate alone. Characters
// become Words and primitives become Shapes, one for each alternative; a Word or a type from
// Terminal to Constraint is wrapped once, as a whole. Other types come back unchanged.
Segment Segment::promoted() const {
    const Candidate selected = selectedCandidate();
    const Candidate::Type type = selected.type();
    const bool isCharacter = type == Candidate::Char;
    // This range and the one from Terminal to Constraint depend on the order in which the enum
    // declares its values.
    const bool isPrimitive = type >= Candidate::Dot && type <= Candidate::Arc;
    Segment result = withoutCandidates();
    if (isCharacter || isPrimitive) {
        const auto mixed =
            isPrimitive ? ShapeData(ShapeData::Mixed).shared() : nivu::SharedPtr<nivu::Data>();
        for (int i = 0; i < candidates().size(); ++i) {
            Segment alternative = *this;
            // Upper alternative i must lead to lower alternative i. Three characters with the
            // second selected give three Words, again with the second selected, and each Word
            // still holds all three characters.
            alternative.select(i);
            Candidate candidate = wrapped(alternative, candidates()[i],
                                          isCharacter ? Candidate::Word : Candidate::Shape);
            candidate.setTypeParams(mixed);
            result.append(candidate);
        }
        result.select(selectedIndex());
    } else if (type == Candidate::Word ||
               (type >= Candidate::Terminal && type <= Candidate::Constraint)) {
        // The alternatives stay inside the wrapped segment here, so the upper level has a single
        // candidate whatever the old index was.
        result.append(
            wrapped(*this, selected,
                    type == Candidate::Word ? Candidate::Sentence : Candidate::HorizontalPair));
        result.selectLastCandidate();
    } else {
        return *this;
    }
    return result;
}

void Segment::split(const InkRange& range, Segment& inside, Segment& outside) const {
    const Segment whole = *this;  // the caller may want one of the parts in its place
    inside = outside = Segment();
    // This also spares ink the range does not touch from being rebuilt.
    if (!range.intersects(whole.inkRange())) {
        outside = whole;
        return;
    }
    if (range.contains(whole.inkRange()) && passesSplitUnchanged(whole)) {
        inside = whole;
        return;
    }
    InkRange inkInside, inkOutside;
    whole.inkRange().split(range, inkInside, inkOutside);
    // Lone ligature points are dropped from both sides, so the two parts together can hold less
    // ink than the whole.
    inkInside = inkInside.isolatedForwardLigatureRemoved();
    inkOutside = inkOutside.isolatedForwardLigatureRemoved();
    const Segment bare = whole.withoutCandidates();
    // A side without ink keeps the metrics of an empty segment instead of taking over those of the
    // whole.
    if (!inkOutside.isEmpty()) {
        outside = bare;
        outside.setInkRange(inkOutside);
    }
    if (!inkInside.isEmpty()) {
        inside = bare;
        inside.setInkRange(inkInside);
    }

    // What cannot be divided stays with the larger part.
    const bool insideIsLarger = inkInside.length() > inkOutside.length();
    for (int i = 0; i < whole.candidates().size(); ++i) {
        const Candidate& candidate = whole.candidates()[i];
        const auto appendTo = [&](Segment& side, const Candidate& piece, bool isLarger) {
            // An empty piece is left out, unless the candidate was empty before the split; then
            // the larger side keeps it. At equal length, outside counts as the larger.
            if (piece.isEmpty() && !(candidate.isEmpty() && isLarger))
                return;
            side.append(piece);
            // Selecting has to follow the append directly, since left-out pieces move later ones
            // forward. If candidate 2 is selected and candidate 1 has no piece inside, the
            // selected piece gets index 1 there.
            if (i == whole.selectedIndex())
                side.selectLastCandidate();
        };
        Candidate pieceInside, pieceOutside;
        candidate.split(range, pieceInside, pieceOutside, insideIsLarger);
        appendTo(outside, pieceOutside, !insideIsLarger);
        appendTo(inside, pieceInside, insideIsLarger);
    }
}

Segment Segment::grafted(const Segment& other, int depth) const {
    Segment result = *this;
    result.graft(other, depth);
    return result;
}

void Segment::graft(const Segment& other, int depth) {
    const Segment added = other;  // may be this one
    // Where the alternatives of the two do not belong together, those of one side stay, each
    // joined to what the other side selects.
    const bool matching = haveMatchingAlternatives(*this, added);
    // Without a match, this side's alternatives stay if the other has fewer than two or is older.
    // Otherwise the other side's stay, also at equal times or when this side has none.
    const bool theseStay =
        matching || (!candidates().isEmpty() &&
                     (added.candidates().size() < 2 || added.timeStamp() < timeStamp()));
    const bool othersStay = matching || !theseStay;
    detach();
    // One copy of the selected reading is made for each added alternative, so that the loop can
    // extend them in pairs. Three added alternatives turn the selected "a" into three readings
    // that begin with "a".
    if (!theseStay)
        data->candidates =
            std::vector<Candidate>(added.candidates().vector().size(), selectedCandidate());
    for (int i = 0; i < candidates().size(); ++i) {
        Candidate& reading = data->candidates[i];
        const Candidate next = othersStay ? added.candidates()[i] : added.selectedCandidate();
        // This must come before `reading` is overwritten, as both calls have to see the other
        // reading in its original form.
        const Candidate joined = joinable(added, next, reading);
        reading = joinable(*this, reading, next);
        reading.graft(joined, depth);
    }
    select(theseStay ? selectedIndex() : added.selectedIndex());

    data->inkRange.append(added.inkRange());
    data->baseline = joinedMetric(baseline(), added.baseline());
    data->baselineSkew = joinedMetric(baselineSkew(), added.baselineSkew());
    data->midlineShift = joinedMetric(midlineShift(), added.midlineShift());
}

Segment Segment::mapped(const nivu::Transform& transform, nivu::List<InkItem>& cache) const {
    Segment result =
        rebuilt(*this, inkRange().mapped(transform, cache),
                [&](const Candidate& candidate) { return candidate.mapped(transform, cache); });
    // The rebuilt copy still has the old metrics. They are mapped separately because a baseline is
    // a position, a skew a ratio and a shift a distance.
    result.setBaseline(mappedBaseline(baseline(), transform));
    result.setBaselineSkew(mappedSkew(baselineSkew(), transform));
    result.setMidlineShift(mappedShift(midlineShift(), transform));
    return result;
}

// The same two lists go through this segment's ink first and then through its candidates in order,
// so what one call leaves in them is there for the next.
Segment Segment::simplified(nivu::List<InkItem>& items, nivu::List<int>& offsets) const {
    return rebuilt(*this, inkRange().simplified(items, offsets), [&](const Candidate& candidate) {
        return candidate.simplified(items, offsets);
    });
}

Segment Segment::timeShifted(long long milliseconds) const {
    return rebuilt(*this, inkRange().timeShifted(milliseconds),
                   [&](const Candidate& candidate) { return candidate.timeShifted(milliseconds); });
}

Segment Segment::mirrored() const {
    // Ink and metrics stay as they are; the mirroring happens in the candidates.
    return rebuilt(*this, inkRange(),
                   [](const Candidate& candidate) { return candidate.mirrored(); });
}

Segment Segment::beautified(const InkRange& ink) const {
    InkRange used;
    Segment result = rebuilt(*this, InkRange(), [&](const Candidate& candidate) {
        const Candidate rebased = candidate.beautified(ink);
        // Collects the ink the candidates really took while they are rebuilt, so `used` may be
        // read only after `rebuilt` has returned.
        used.append(rebased.inkRange());
        return rebased;
    });
    // If no candidate took any ink, the segment gets the whole of the given ink.
    result.setInkRange(used.isEmpty() ? ink : used);
    return result;
}

Segment Segment::reorder(InkLayout::Order order) {
    const Candidate selected = selectedCandidate();
    if (selected.type() != Candidate::Word || selected.segments().isEmpty())
        return *this;
    // The check above guarantees at least one part, which `first` needs. The leftmost character
    // alone then decides whether the word is treated as Arabic.
    const nivu::List<Segment> characters = selected.segments().sort(leftToRightBarycenterOrder);
    if (!characters.first().selectedCandidate().label().firstChar().isArabicLetter())
        return *this;

    // Label and scores are not copied from the old reading, so the label follows from the
    // characters in their new order.
    Candidate reordered;
    reordered.setSegments(characters);
    reordered.setType(Candidate::Word);
    InkDebug(nivu::Log::InkFields)
        << "Word \"" << selected.label()
        << (order == InkLayout::LeftToRight ? "\" is now in the following visual order: "
                                            : "\" is now in the following BIDI order: ")
        << reordered.label();
    // This changes the segment itself; the return value is a copy of the result.
    replaceAt(selectedIndex(), reordered);
    return *this;
}

}  // namespace kx
