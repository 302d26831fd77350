/*
 * Builds an InkField from ink items and a label, or joins fields that already exist. Items are
 * gathered into one ink per character; without given positions, inks are then halved until there
 * are enough for the label, which is dealt out over them. An ink and its share of the label make a
 * segment, and the segments are joined into words, directly for the type Char and by grafting
 * halves for other types. The labels depend on the final number of inks, so the halving must be
 * done before them.
 */
#include <algorithm>
#include <optional>
#include <queue>
#include <span>
#include <tuple>

#include "core/portable.h"
#include "ink/field/inkfield.h"

namespace kx {

namespace {

struct Metrics {
    float baseline;
    float baselineSkew;
    float midlineShift;
};

/// Gathers items into the ink of single characters.
class CharacterInks {
public:
    // The last ink is still open when the items run out. close() appends even an empty ink, so
    // `closed` has at least one entry, and front() in spreadOver() relies on that.
    explicit CharacterInks(const nivu::List<InkItem>& items) {
        for (const InkItem& item : items)
            add(item);
        close();
    }

    const nivu::List<InkRange>& inks() const { return closed; }
    /// Halves the ink with the most items until there is one for each character, or nothing to
    /// halve.
    void spreadOver(int characterCount);

private:
    void add(const InkItem& item);
    void addStringHolder(const InkItem& item);
    void close();

    nivu::List<InkRange> closed;
    InkRange current;
    bool hasGuideBox = false;              ///< in `current`
    std::optional<InkItem::Type> drawnAs;  ///< the last stroke, char box or string holder
};

// Decides whether an item begins a new character. Successive strokes share an ink; a char box or
// string holder begins a new one once something is drawn, and so does a second guide box. Lines
// and arcs join the open ink, and other types are left out.
void CharacterInks::add(const InkItem& item) {
    switch (item.type()) {
        case InkItem::GuideBox:
            if (hasGuideBox) {
                close();
                // Nothing is drawn in the new box yet. With the old value kept, a char box after
                // this guide box would close the ink again and part the two.
                drawnAs.reset();
            }
            hasGuideBox = true;
            break;
        case InkItem::Stroke:
            if (drawnAs && drawnAs != InkItem::Stroke)
                close();
            drawnAs = InkItem::Stroke;
            break;
        case InkItem::CharBox:
            if (drawnAs)
                close();
            drawnAs = InkItem::CharBox;
            break;
        case InkItem::StringHolder:
            addStringHolder(item);
            return;
        case InkItem::Line:
        case InkItem::Arc:
            break;
        default:
            return;
    }
    current.append(ItemRange(item));
}

/// A string holder has one point for each of its characters.
void CharacterInks::addStringHolder(const InkItem& item) {
    if (drawnAs)
        close();
    drawnAs = InkItem::StringHolder;
    // A holder of 3 points closes points 0 and 1 as inks of their own and leaves point 2 open, so
    // that lines, arcs or a guide box after it can still join.
    const int last = std::max(item.length() - 1, 0);
    for (int i = 0; i < last; ++i)
        closed.append(ItemRange(item, IntegerRange(i, i)));
    current.append(ItemRange(item, IntegerRange(last, last)));
}

void CharacterInks::close() {
    closed.append(current);
    current = InkRange();
    hasGuideBox = false;
}

void CharacterInks::spreadOver(int characterCount) {
    /// `count` items of an ink, from `first` on.
    struct Piece {
        int ink, first, count;
        // The largest piece comes to the front of the heap. For equal counts, ink and position are
        // compared the other way round, so the earliest piece is halved first.
        bool operator<(const Piece& other) const {
            return std::tie(count, other.ink, other.first) < std::tie(other.count, ink, first);
        }
    };
    std::vector<Piece> largestFirst;
    for (int i = 0; i < closed.size(); ++i)
        largestFirst.push_back({i, 0, closed[i].rangeCount()});
    std::make_heap(largestFirst.begin(), largestFirst.end());
    // One ink of 5 items for 3 characters: 5 becomes 2 and 3, then 3 becomes 1 and 2, which leaves
    // 2, 1 and 2. Surplus inks are not merged.
    while (static_cast<int>(largestFirst.size()) < characterCount &&
           largestFirst.front().count >= 2) {
        std::pop_heap(largestFirst.begin(), largestFirst.end());
        Piece& half = largestFirst.back();
        // Made before `half` shrinks, since it derives from the old count. `half` refers into the
        // vector and must not be used after the push_back below.
        const Piece other{half.ink, half.first + half.count / 2, half.count - half.count / 2};
        half.count /= 2;
        std::push_heap(largestFirst.begin(), largestFirst.end());
        largestFirst.push_back(other);
        std::push_heap(largestFirst.begin(), largestFirst.end());
    }
    // Labels are dealt by index, so the pieces have to return from heap order to item order.
    std::sort(largestFirst.begin(), largestFirst.end(), [](const Piece& a, const Piece& b) {
        return std::tie(a.ink, a.first) < std::tie(b.ink, b.first);
    });
    nivu::List<InkRange> spread;
    for (const Piece& piece : largestFirst)
        spread.append(closed[piece.ink].ranges().mid(piece.first, piece.count));
    closed = spread;
}

/// Deals a label out to the inks of its characters.
class CharacterLabels {
public:
    /// Without positions, one character each, and the rest to the last ink.
    CharacterLabels(const nivu::String& label, const nivu::List<int>& positions, int inkCount)
        : characters(label.characters()), positions(positions), inkCount(inkCount) {}

    // A position is the index of an ink's first character: {0, 1, 3} deals abcd as a, bc and d. An
    // ink beyond the positions or beyond the label gets an empty string.
    nivu::String at(int ink) const {
        if (positions.isEmpty())
            return between(ink, ink == inkCount - 1 ? characters.size() : ink + 1);
        if (ink >= positions.size())
            return nivu::String();
        const bool isLast = ink == positions.size() - 1;
        return between(positions[ink], isLast ? characters.size() : positions[ink + 1]);
    }

private:
    nivu::String between(int begin, int end) const {
        nivu::String text;
        end = std::min(end, characters.size());
        for (int i = std::max(begin, 0); i < end; ++i)
            text += characters[i];
        return text;
    }

    const nivu::List<nivu::Char> characters;
    // Held by reference, so the caller's list must outlive this object.
    const nivu::List<int>& positions;
    const int inkCount;
};

Segment segmentOf(const InkRange& ink, const Candidate& reading, const Metrics& metrics) {
    Segment segment;
    segment.append(ink);
    segment.append(reading);
    segment.selectLastCandidate();
    segment.setBaseline(metrics.baseline);
    segment.setBaselineSkew(metrics.baselineSkew);
    segment.setMidlineShift(metrics.midlineShift);
    return segment;
}

/// The word of these characters, or the sentence of these words.
Segment wholeOf(const nivu::List<Segment>& parts, Candidate::Type type, const Metrics& metrics) {
    // Starts with every bit set, so a flag stays on the whole only where all parts carry it.
    int flags = ~0;
    for (const Segment& part : parts)
        flags &= part.selectedCandidate().flags();
    Candidate whole;
    whole.setType(type);
    whole.setFlags(flags);
    whole.setSegments(parts);
    return segmentOf(parts.size() == 1 ? parts.first().inkRange() : whole.inkRange(), whole,
                     metrics);
}

/// A character without a label is a word of its own.
bool areInOneWord(const Candidate& left, const Candidate& right) {
    return !left.isEmpty() && !right.isEmpty() && left.seamlesslyGraftsTo(right);
}

/// What grafting the characters one by one gives, without reading each word again and again.
InkField fieldOfCharacters(const nivu::List<Segment>& characters, const Metrics& metrics) {
    nivu::List<Segment> words;
    // `end` runs on to the first character that does not join its left neighbour. If only the
    // first two of three characters join, the words are [0, 2) and [2, 3).
    for (int begin = 0, end = 1; begin < characters.size(); begin = end++) {
        while (end < characters.size() && areInOneWord(characters[end - 1].selectedCandidate(),
                                                       characters[end].selectedCandidate()))
            ++end;
        words.append(wholeOf(characters.mid(begin, end - begin), Candidate::Word, metrics));
    }
    return InkField::fromSegment(wholeOf(words, Candidate::Sentence, metrics));
}

bool hasLabel(const Segment& segment) {
    return !segment.selectedCandidate().isEmpty();
}

/// The same as grafting them one by one.
InkField graftedByHalves(std::span<const Segment> segments) {
    // The span must not be empty. Both halves below hold at least one segment, so the recursion
    // ends here.
    if (segments.size() == 1)
        return InkField::fromSegment(segments.front());
    // A segment without a label joins what is on its left, before it meets a label on its right.
    const auto middle = segments.begin() + std::ssize(segments) / 2;
    // Of 6 segments with labels on 0, 1, 2 and 5, the middle is 3 and the next label is at 5, so
    // five go left and one goes right.
    const auto labelled = std::find_if(middle, segments.end(), hasLabel);
    const auto leftCount = static_cast<std::size_t>(
        (labelled == segments.end() ? middle : labelled) - segments.begin());
    InkField result = graftedByHalves(segments.first(leftCount));
    result.graft(graftedByHalves(segments.subspan(leftCount)), Candidate::Word);
    return result;
}

}  // namespace

InkField InkField::fromItemList(const nivu::List<InkItem>& items, const nivu::String& label,
                                float baseline, Candidate::Type type, Candidate::Flags flags,
                                float baselineSkew, float midlineShift,
                                const nivu::List<int>& positions) {
    if (items.isEmpty())
        return InkField();
    CharacterInks characters(items);
    // Positions refer to the inks as gathered, so halving is only right without them. It must come
    // before `labels`, which stores the number of inks.
    if (positions.isEmpty())
        characters.spreadOver(label.length());

    const nivu::List<InkRange>& inks = characters.inks();
    const CharacterLabels labels(label, positions, inks.size());
    const Metrics metrics{baseline, baselineSkew, midlineShift};
    nivu::List<Segment> segments;
    for (int i = 0; i < inks.size(); ++i) {
        Candidate reading;
        reading.setLabel(labels.at(i));
        reading.setType(type);
        // The caller's flags reach only readings that begin with a Chinese character; others keep
        // those of a new candidate.
        if (reading.label().firstChar().isChineseCharacter())
            reading.setFlags(flags);
        segments.append(segmentOf(inks[i], reading, metrics));
    }
    if (type == Candidate::Char)
        return fieldOfCharacters(segments, metrics);
    return graftedByHalves(segments.vector());
}

InkField InkField::fromItemList(const nivu::List<InkItem>& items, const nivu::String& label,
                                const nivu::String& locale, float baseline, float baselineSkew,
                                float midlineShift, const nivu::List<int>& positions) {
    // The match is exact. Under other locales ideographs get NoSeamlessGraft, the flag by which
    // formatting finds words to take apart.
    const bool joinsIdeographs = locale == "ko_KR" || locale == "ja_JP";
    return fromItemList(items, label, baseline, Candidate::Char,
                        joinsIdeographs ? Candidate::NoFlags : Candidate::NoSeamlessGraft,
                        baselineSkew, midlineShift, positions);
}

InkField InkField::fromItem(const InkItem& item, const nivu::String& label, float baseline,
                            Candidate::Type type, Candidate::Flags flags, float baselineSkew,
                            float midlineShift) {
    if (label.isEmpty() && item.isEmpty())
        return InkField();
    // Only a holder of one point with a one-character label can stay a single segment. Three
    // points with the label abc take the list route and give three inks with one letter each.
    if (item.is(InkItem::StringHolder) && (item.length() > 1 || item.length() != label.length()))
        return fromItemList({item}, label);
    Candidate reading;
    reading.setLabel(label);
    reading.setType(type);
    reading.setFlags(flags);
    return fromSegment(segmentOf(item, reading, {baseline, baselineSkew, midlineShift}));
}

// The replacements are one flat list, used up in the order of the parts: parts with 2, 0 and 3
// guide boxes take entries 0 to 1, none, and 2 to 4.
InkField InkField::fromParts(const nivu::List<InkField>& parts,
                             const nivu::List<InkItem>& guideBoxReplacements) {
    nivu::List<InkField> fields;
    int replaced = 0;
    for (InkField part : parts) {
        const int guideBoxCount = part.getGuideBoxes().size();
        if (guideBoxCount != 0) {
            if (guideBoxReplacements.size() < replaced + guideBoxCount)
                nivu::reportAssertion("src/ink/inkfield", 2969);
            ReplaceGuideBoxesContext context{guideBoxReplacements.mid(replaced, guideBoxCount)};
            part.setTopLevelSegment(
                part.topLevelSegment().beautified(0, replaceGuideBoxesFunc, &context));
        }
        fields.append(part);
        replaced += guideBoxCount;
    }
    return grafted(fields, Candidate::Word);
}

}  // namespace kx
