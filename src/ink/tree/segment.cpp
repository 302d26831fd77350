/*
 * Answers questions about a segment from its ink range and its selected candidate, and makes the
 * basic edits to both. Copies share their data, so each edit goes through detach() first, which
 * also clears the remembered answers about whitespace and normalisation. An index that points at
 * no candidate reads as one shared empty candidate, so callers need no check of their own.
 * Searches by type follow the selected candidates only and leave the alternatives out. Equality
 * and hash use the same fields and have to change together.
 */
#include "ink/tree/segment.h"

#include <algorithm>
#include <initializer_list>

#include "ink/tree/treedata.h"

namespace kx {
namespace {

using Types = std::initializer_list<Candidate::Type>;

/// Words of a sentence and characters of a word are wanted as they stand there, whatever type
/// they have themselves.
bool isLevelBelow(Types wanted, Candidate::Type type) {
    // Applies to a search for a single type only. A sentence asked for words thus also yields its
    // spaces, and a word asked for characters yields parts of any type.
    return wanted.size() == 1 &&
           ((type == Candidate::Sentence && *wanted.begin() == Candidate::Word) ||
            (type == Candidate::Word && *wanted.begin() == Candidate::Char));
}

void collectSegments(const Segment& segment, Types wanted, nivu::List<Segment>& found) {
    if (segment.candidates().isEmpty())
        return;
    const Candidate& selected = segment.selectedCandidate();
    const Candidate::Type type = selected.type();
    // Comes before the comparison of types and ends the descent: the sub-segments are taken
    // unchecked, and nothing below them is searched.
    if (isLevelBelow(wanted, type)) {
        found.extend(selected.segments());
        return;
    }
    // A match does not end the walk, so a fraction inside another is found too, the outer one
    // first.
    if (std::ranges::find(wanted, type) != wanted.end())
        found.append(segment);
    for (const Segment& part : selected.segments())
        collectSegments(part, wanted, found);
}

nivu::List<Segment> segmentsOfTypes(const Segment& segment, Types wanted) {
    nivu::List<Segment> found;
    collectSegments(segment, wanted, found);
    return found;
}

using Spacing = SegmentData::Spacing;

Spacing spacingOf(const Segment& segment) {
    // Worked out at the first question and kept until detach() clears it. A change to the
    // candidates or the selection that went round detach() would leave an old answer here.
    return segment.payload().spacing.get([&segment] {
        const Candidate& reading = segment.selectedCandidate();
        // Whitespace is the first condition, so isLineBreak() on a segment implies isWhitespace().
        if (!reading.isWhitespace())
            return Spacing::None;
        return reading.isLineBreak() ? Spacing::LineBreak : Spacing::Blank;
    });
}

/// Apart, since walks ask for the selected candidate at every step.
[[gnu::noinline]] const Candidate& noCandidate() {
    static const auto* const none = new Candidate;  // never destroyed: workers may run at exit
    return *none;
}

}  // namespace

Segment::Segment() = default;

const InkRange& Segment::inkRange() const& {
    return data->inkRange;
}
const nivu::List<Candidate>& Segment::candidates() const {
    return data->candidates;
}
int Segment::selectedIndex() const {
    return data->selectedIndex;
}

const Candidate& Segment::selectedCandidate() const& {
    const int index = data->selectedIndex;
    // Covers -1 as well as an index beyond the list. The reference then points to the shared empty
    // candidate and not into this segment's data.
    return index >= 0 && index < data->candidates.size() ? data->candidates[index] : noCandidate();
}

float Segment::baseline() const {
    return data->baseline;
}
float Segment::baselineSkew() const {
    return data->baselineSkew;
}
float Segment::midlineShift() const {
    return data->midlineShift;
}

bool Segment::contains(const InkLocation& location) const {
    return data->inkRange.contains(location);
}

bool Segment::isEmpty() const {
    return data->inkRange.isEmpty();
}
bool Segment::is(InkItem::Type type) const {
    return data->inkRange.is(type);
}
nivu::TimeStamp Segment::timeStamp() const {
    return data->inkRange.timeStamp();
}
int Segment::duration() const {
    return data->inkRange.duration();
}
InkLocation Segment::begin() const {
    return data->inkRange.begin();
}
InkLocation Segment::end() const {
    return data->inkRange.end();
}

bool Segment::isBlank() const {
    // A segment without ink is blank whatever its label says, and its reading is not even looked
    // at.
    return isEmpty() || isWhitespace();
}

bool Segment::isWhitespace() const {
    return spacingOf(*this) != Spacing::None;
}

bool Segment::isLineBreak() const {
    return spacingOf(*this) == Spacing::LineBreak;
}

int Segment::strokeCount() const {
    // Counts ranges, not distinct items: two non-empty ranges of one stroke would count as two.
    return static_cast<int>(std::ranges::count_if(
        data->inkRange.ranges(),
        [](const ItemRange& range) { return !range.isEmpty() && range.is(InkItem::Stroke); }));
}

nivu::List<InkItem> Segment::items() const {
    nivu::List<InkItem> items;
    items.reserve(data->inkRange.rangeCount());
    // Follows the order of the ranges and skips empty ones; an item that occurs in two ranges is
    // listed twice.
    for (const ItemRange& range : data->inkRange.ranges()) {
        if (!range.isEmpty())
            items.append(range.item());
    }
    return items;
}

bool Segment::isMirrored() const {
    const Candidate selected = selectedCandidate();
    // Only a character looks at its own label, and only at the first character of it. Other types
    // pass the question down to their first sub-segment, and without one the answer is false.
    if (selected.type() == Candidate::Char)
        return selected.label().firstChar().isMirroredSymbol();
    return !selected.segments().isEmpty() && selected.segments().first().isMirrored();
}

nivu::List<Segment> Segment::segmentsOfType(Candidate::Type type) const {
    return segmentsOfTypes(*this, {type});
}

nivu::List<Segment> Segment::segmentsOfType(Candidate::Type type, Candidate::Type type2) const {
    // With several types each segment is judged by its own type: asked for Word and Char, the
    // search returns a word and also the characters inside it.
    return segmentsOfTypes(*this, {type, type2});
}

nivu::List<Segment> Segment::segmentsOfType(Candidate::Type type, Candidate::Type type2,
                                            Candidate::Type type3) const {
    return segmentsOfTypes(*this, {type, type2, type3});
}

void Segment::detach() {
    // Has to come first: clearing before it would wipe the answers of other segments that still
    // share the data.
    CopyOnWriteData::detach();
    data->spacing.clear();
    data->isNormalized.clear();
}

void Segment::append(const Candidate& candidate) {
    detach();
    data->candidates.append(candidate);
}

void Segment::appendAt(int position, const Candidate& candidate) {
    detach();
    // The index stays while the list shifts: with [a, b] and 1 selected, inserting x at 0 gives
    // [x, a, b] and now selects a. Call select() afterwards to keep b.
    data->candidates.insert(position, candidate);
}

void Segment::replaceAt(int position, const Candidate& candidate) {
    // Checked before detach(), so an ignored call neither copies the data nor clears what is
    // remembered.
    if (position < 0 || position >= data->candidates.size())
        return;
    detach();
    data->candidates[position] = candidate;
}

bool Segment::select(int position) {
    detach();
    const bool exists = position >= 0 && position < data->candidates.size();
    // A position outside the list does not keep the former selection but clears it.
    data->selectedIndex = exists ? position : -1;
    return exists;
}

bool Segment::selectLastCandidate() {
    // An empty list asks for position -1, which selects none and returns false.
    return select(data->candidates.size() - 1);
}

void Segment::keepOnlySelectedCandidate() {
    // Copied before the list that holds it is replaced. When nothing was selected, the segment
    // ends up with one empty candidate, selected at index 0.
    const Candidate selected = selectedCandidate();
    detach();
    data->candidates = {selected};
    data->selectedIndex = 0;
}

void Segment::append(const InkRange& range) {
    detach();
    data->inkRange.append(range);
}

void Segment::append(const ItemRange& range) {
    detach();
    data->inkRange.append(range);
}

void Segment::setInkRange(const InkRange& range) {
    detach();
    // The candidates keep the ink of their own parts, which may now differ from this; normalized()
    // later unites this range with the ink of the selected one.
    data->inkRange = range;
}

void Segment::setBaseline(float baseline) {
    detach();
    data->baseline = baseline;
}

void Segment::setBaselineSkew(float skew) {
    detach();
    data->baselineSkew = skew;
}

void Segment::setMidlineShift(float shift) {
    detach();
    data->midlineShift = shift;
}

bool Segment::timeStampOrder(const Segment& a, const Segment& b) {
    return a.timeStamp() < b.timeStamp();
}

bool Segment::leftToRightBarycenterOrder(const Segment& a, const Segment& b) {
    return a.inkRange().barycenter().x() < b.inkRange().barycenter().x();
}

bool Segment::rightToLeftBarycenterOrder(const Segment& a, const Segment& b) {
    // Swapping the arguments keeps the order strict. Negating the result would put equal
    // barycenters before each other, which std::sort does not allow.
    return leftToRightBarycenterOrder(b, a);
}

std::uint64_t Segment::hashCode() const {
    nivu::HashFold fold;
    // Takes in the fields that operator== compares, so that equal segments hash alike. The
    // candidates are added in list order, and the baseline skew is left out of both.
    fold.add(data->selectedIndex).add(data->inkRange.hashCode());
    for (const Candidate& candidate : data->candidates)
        fold.add(candidate.hashCode());
    return fold.add(nivu::floatHash(data->baseline))
        .add(nivu::floatHash(data->midlineShift))
        .value();
}

bool operator==(const Segment& a, const Segment& b) {
    // Shared data settles it at once; otherwise the cheap index is compared before the candidates,
    // whose comparison can go down the tree. Metrics are compared exactly, so two undefined ones
    // are equal, and segments that differ only in skew are equal too.
    return a.sharesDataWith(b) ||
           (a.selectedIndex() == b.selectedIndex() && a.inkRange() == b.inkRange() &&
            a.candidates() == b.candidates() && a.baseline() == b.baseline() &&
            a.midlineShift() == b.midlineShift());
}

}  // namespace kx
