#pragma once

#include "ink/itemrange.h"

// Selections of ink, and their set algebra.

namespace kx {

struct InkRangeData {
    nivu::List<ItemRange> ranges;  ///< one per item, in the order of the items
    nivu::Cache<nivu::Point> barycenterCache;
    nivu::Cache<nivu::Rect> boundingRectCache;
    nivu::Cache<std::uint32_t> typesCache;  ///< a bit for each type of item
};

/// A selection of ink across items: one item range per item, in item order.
///
/// `append` and all set operations keep that order; the list constructor, `setRanges` and
/// `replaceRangeAt` store what they are given, which must keep it.
class InkRange : public nivu::CopyOnWriteData<InkRangeData> {
public:
    InkRange() = default;
    using CopyOnWriteData::CopyOnWriteData;
    InkRange(const ItemRange& range);
    /// The whole item.
    InkRange(const InkItem& item);
    InkRange(nivu::List<ItemRange> ranges);

    const nivu::List<ItemRange>& ranges() const { return data->ranges; }
    int rangeCount() const { return ranges().size(); }
    const ItemRange& rangeAt(int index) const { return ranges().at(index); }
    bool sanityCheck() const { return true; }
    bool isEmpty() const;
    /// Whether all items are of the type; true for a range without items.
    bool is(InkItem::Type type) const;
    /// Whether one item is of the type.
    bool has(InkItem::Type type) const;
    int length() const;  ///< number of selected points

    /// Where the item range's item stands or belongs. Every item before `hint` precedes it.
    int computeInsertIndex(const ItemRange& range, int hint) const;
    /// Inserts or merges; returns where the item now stands.
    int append(const ItemRange& range, int hint = 0);
    InkRange& append(const InkRange& other);
    void setRanges(const nivu::List<ItemRange>& ranges);
    /// Ignores an index outside the list.
    void replaceRangeAt(int index, const ItemRange& range);

    InkRange united(const InkRange& other) const;
    /// In one go: joining many ranges one after the other copies again and again.
    static InkRange unionOf(const nivu::List<InkRange>& parts);
    /// The same for pieces in any order.
    static InkRange fromPieces(nivu::List<ItemRange> pieces);
    InkRange intersected(const InkRange& other) const;
    InkRange substracted(const InkRange& other) const;
    /// Where the outside part goes on, it keeps the boundary points of the cut.
    void split(const InkRange& by, InkRange& inside, InkRange& outside) const;
    bool contains(const InkRange& other) const;
    bool contains(const InkLocation& location) const;
    bool intersects(const InkRange& other) const;
    InkRange filtered(InkItem::Type type) const;
    InkRange isolatedForwardLigatureRemoved() const;

    InkLocation begin() const;
    InkLocation end() const;
    /// Of the last selected point; now for an empty range.
    nivu::TimeStamp timeStamp() const;
    int duration() const;  ///< milliseconds from the first selected point to the last

    // The lists are shared by one walk over several ranges, see `ItemRange`.
    InkRange mapped(const nivu::Transform& transform, nivu::List<InkItem>& cache) const;
    InkRange simplified(nivu::List<InkItem>& items, nivu::List<int>& offsets) const;
    InkRange timeShifted(long long milliseconds) const;
    InkRange timeStamp(const nivu::TimeStamp& timeStamp) const;

    nivu::Rect boundingRect() const;
    nivu::Point barycenter() const;
    void computeBarycenter() const;
    /// A start and an end location for every interval.
    nivu::List<InkLocation> limits() const;
    nivu::List<nivu::Path> extractPaths() const;
    nivu::List<nivu::Path> extractPathsInside(const nivu::Rect& rect) const;
    /// The selected stretches that touch the rectangle, whole.
    nivu::List<nivu::Path> extractFullPathsInside(const nivu::Rect& rect) const;
    /// The mean spacing of the points of the selected items.
    float samplingStep() const;
    /// Without guide boxes and string holders.
    static InkRange getRealInkRange(const InkRange& range);
    static nivu::Rect getRealInkRangeBoundingRect(const InkRange& range);

    std::uint64_t hashCode() const;
    friend bool operator==(const InkRange& a, const InkRange& b);

private:
    std::uint32_t types() const;
    /// The list, detached and with nothing measured.
    nivu::List<ItemRange>& changingRanges();
};

template <class T>
struct InkRangeHash {
    std::uint64_t operator()(const T& range) const { return range.hashCode(); }
};

}  // namespace kx
