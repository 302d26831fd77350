#pragma once

#include "ink/inklocation.h"

namespace kx {

/// One ink item and the sorted intervals of its points that are selected.
///
/// Intervals from outside are stored as given; where points are read they are taken into the item.
class ItemRange {
public:
    ItemRange() = default;
    /// The whole item.
    ItemRange(const InkItem& item);
    ItemRange(const InkItem& item, const IntegerRange& range);
    ItemRange(const InkItem& item, const nivu::List<IntegerRange>& ranges);

    const InkItem& item() const { return inkItem; }
    const nivu::List<IntegerRange>& ranges() const {
        return isWhole() ? inkItem.allPointsAsList() : *intervals;
    }
    int rangeCount() const { return isWhole() ? 1 : intervals->size(); }
    const IntegerRange& rangeAt(int index) const { return ranges().at(index); }
    bool is(InkItem::Type type) const { return inkItem.is(type); }
    /// Without interval, or without points in the item; does not look at the intervals.
    bool isEmpty() const { return !isWhole() && (intervals->isEmpty() || inkItem.isEmpty()); }
    /// One interval, of all points of an item that has some. Nearly all ranges are such.
    bool isWhole() const { return !intervals; }
    int length() const;  ///< number of selected points

    void setItem(const InkItem& item) { *this = ItemRange(item, ranges()); }
    /// Ignores an index outside the list.
    void setRangeAt(int index, const IntegerRange& range);
    void append(const IntegerRange& range);
    void append(const nivu::List<IntegerRange>& ranges);

    /// The default item range when nothing remains.
    ItemRange substracted(const ItemRange& other) const;
    ItemRange united(const ItemRange& other) const;
    /// The default item range for different items; this item without interval when nothing is
    /// shared.
    ItemRange intersected(const ItemRange& other) const;
    /// Where the outside part goes on, it keeps the boundary point of the cut.
    void split(const ItemRange& by, ItemRange& inside, ItemRange& outside) const;
    /// Without a last single point that is not the item's last.
    ItemRange isolatedForwardLigatureRemoved() const;
    bool contains(const ItemRange& other) const;
    bool contains(const InkLocation& location) const;
    bool intersects(const ItemRange& other) const;

    ItemRange timeShifted(long long milliseconds) const;
    ItemRange timeStamp(const nivu::TimeStamp& timeStamp) const;
    /// The cache, empty at first, holds pairs of source and mapped item, so that one walk maps each
    /// item once.
    ItemRange mapped(const nivu::Transform& transform, nivu::List<InkItem>& cache) const;
    /// One item range per interval, each on an item of just these points. `items` holds pairs of
    /// source and new item, `offsets` where in the source each new item begins.
    nivu::List<ItemRange> simplified(nivu::List<InkItem>& items, nivu::List<int>& offsets) const;

    nivu::List<nivu::Path> extractPaths() const;
    nivu::Rect boundingRect() const;

    /// Equal, and seen to be so without a look at the item.
    bool sharesDataWith(const ItemRange& other) const {
        return inkItem.sharesDataWith(other.inkItem) && intervals == other.intervals;
    }
    std::uint64_t hashCode() const;
    friend bool operator==(const ItemRange& a, const ItemRange& b) {
        return a.inkItem == b.inkItem && a.isWhole() == b.isWhole() &&
               (a.isWhole() || *a.intervals == *b.intervals);
    }

private:
    void setRanges(nivu::List<IntegerRange> ranges);

    InkItem inkItem;
    /// Null when whole. Never changed, so that copies share it.
    nivu::SharedPtr<const nivu::List<IntegerRange>> intervals =
        nivu::emptyPayload<nivu::List<IntegerRange>>();
};

template <class T>
struct ItemRangeHash {
    std::uint64_t operator()(const T& range) const { return range.hashCode(); }
};

}  // namespace kx
