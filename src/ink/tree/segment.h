#pragma once

#include <limits>

#include "ink/field/inklayout.h"
#include "ink/tree/candidate.h"

namespace kx {

struct SegmentData;

/// A piece of ink with its alternative readings, the selected one, and the metrics of its line.
class Segment : public nivu::CopyOnWriteData<SegmentData> {
public:
    /// What an undefined metric holds; compared exactly.
    static constexpr float baselineUndefined = std::numeric_limits<float>::max();
    static constexpr float baselineSkewUndefined = std::numeric_limits<float>::max();
    static constexpr float midlineShiftUndefined = std::numeric_limits<float>::max();

    Segment();
    using CopyOnWriteData::CopyOnWriteData;
    static Segment fromCandidate(const Candidate& candidate);
    static Segment fromLabel(const nivu::String& label, Candidate::Type type = Candidate::Char,
                             Candidate::Flags flags = Candidate::NoFlags);

    // References hold until this segment changes; a temporary one gives values.
    const InkRange& inkRange() const&;
    InkRange inkRange() const&& { return inkRange(); }
    const nivu::List<Candidate>& candidates() const;
    int selectedIndex() const;  ///< -1 for none
    /// The empty candidate when none is selected.
    const Candidate& selectedCandidate() const&;
    Candidate selectedCandidate() const&& { return selectedCandidate(); }
    float baseline() const;
    float baselineSkew() const;
    float midlineShift() const;  ///< a length, from the baseline

    bool contains(const InkLocation& location) const;
    bool isEmpty() const;  ///< covers no ink
    bool isBlank() const;  ///< without ink, or whitespace
    // Those of the selected reading. Found out once: walks over a page ask them of every word.
    bool isWhitespace() const;
    bool isLineBreak() const;
    bool is(InkItem::Type type) const;
    nivu::TimeStamp timeStamp() const;
    int duration() const;
    InkLocation begin() const;
    InkLocation end() const;
    int strokeCount() const;
    nivu::List<InkItem> items() const;
    bool isMirrored() const;
    /// The segments whose selected candidate has one of the types, along the selected branch.
    nivu::List<Segment> segmentsOfType(Candidate::Type type) const;
    nivu::List<Segment> segmentsOfType(Candidate::Type type, Candidate::Type type2) const;
    nivu::List<Segment> segmentsOfType(Candidate::Type type, Candidate::Type type2,
                                       Candidate::Type type3) const;

    /// Comes before every change: also forgets what was found out about the segment.
    void detach();
    // No edit of the list moves the selection.
    void append(const Candidate& candidate);
    /// The position is taken into 0 .. count.
    void appendAt(int position, const Candidate& candidate);
    /// Ignores a position outside the list.
    void replaceAt(int position, const Candidate& candidate);
    /// These two return whether a candidate is selected now; a position outside selects none.
    bool select(int position);
    bool selectLastCandidate();
    void keepOnlySelectedCandidate();
    void append(const InkRange& range);
    void append(const ItemRange& range);
    void setInkRange(const InkRange& range);
    void setBaseline(float baseline);
    void setBaselineSkew(float skew);
    void setMidlineShift(float shift);

    /// The same ink and metrics, nothing read into them.
    Segment withoutCandidates() const;
    /// Wrapped one level up: a character becomes a word that holds it.
    Segment promoted() const;
    void split(const InkRange& range, Segment& inside, Segment& outside) const;
    Segment grafted(const Segment& other, int depth) const;
    /// The same in place: joining many one after the other copies none of them again.
    void graft(const Segment& other, int depth);
    Segment mapped(const nivu::Transform& transform, nivu::List<InkItem>& cache) const;
    Segment simplified(nivu::List<InkItem>& items, nivu::List<int>& offsets) const;
    Segment timeShifted(long long milliseconds) const;
    Segment mirrored() const;
    Segment beautified(const InkRange& ink) const;
    /// Calls the callback on this segment and puts back the alternatives that it left out.
    Segment beautified(int position, BeautifyFunc callback, void* context) const;
    Segment normalized(const InkRange& ink = InkRange(), bool assignDiacritics = false) const;

    /// Moved onto new items, one for each of `items`; the default segment when they do not fit.
    Segment rebased(const nivu::List<InkItem>& newItems) const;
    Segment fontified(const nivu::List<nivu::Rect>& rects, float baseline,
                      float midlineShift) const;
    /// Puts a word's characters in left-to-right order, in place, and returns a copy.
    Segment reorder(InkLayout::Order order);

    static bool timeStampOrder(const Segment& a, const Segment& b);
    static bool leftToRightBarycenterOrder(const Segment& a, const Segment& b);
    static bool rightToLeftBarycenterOrder(const Segment& a, const Segment& b);

    std::uint64_t hashCode() const;
    friend bool operator==(const Segment& a, const Segment& b);
    friend bool operator<(const Segment& a, const Segment& b) {
        return leftToRightBarycenterOrder(a, b);
    }
};

template <class T>
struct SegmentHash {
    std::uint64_t operator()(const T& segment) const { return segment.hashCode(); }
};

}  // namespace kx
