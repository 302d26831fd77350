// Selections of ink: within one item, and across items.

%{
#include "ink/inkrange.h"
%}

%valuesSpelledKx

namespace kx {

/// A selection of the points of one ink item.
class ItemRange {
public:
    ItemRange();
    ItemRange(const ItemRange &other);
    ItemRange(const kx::InkItem &item);
    ItemRange(const kx::InkItem &item, const kx::IntegerRange &range);
    ItemRange(const kx::InkItem &item, const nivu::List<kx::IntegerRange> &ranges);

    kx::InkItem item() const;
    void setItem(const kx::InkItem &item);
    const nivu::List<kx::IntegerRange> &ranges() const;
    int rangeCount() const;
    %extend {
        const kx::IntegerRange &rangeAt(int index) const {
            jni::checkIndex(index, $self->rangeCount());
            return $self->rangeAt(index);
        }
    }
    void setRangeAt(int index, const kx::IntegerRange &range);
    void append(const kx::IntegerRange &range);
    void append(const nivu::List<kx::IntegerRange> &ranges);

    bool isEmpty() const;
    bool is(kx::InkItem::Type type) const;
    int length() const;
    nivu::Rect boundingRect() const;
    nivu::List<nivu::Path> extractPaths() const;

    bool contains(const kx::InkLocation &location) const;
    bool contains(const ItemRange &other) const;
    bool intersects(const ItemRange &other) const;
    ItemRange united(const ItemRange &other) const;
    ItemRange substracted(const ItemRange &other) const;
    ItemRange intersected(const ItemRange &other) const;
    void split(const ItemRange &by, ItemRange &inside, ItemRange &outside) const;

    ItemRange isolatedForwardLigatureRemoved() const;
    ItemRange timeShifted(long long milliseconds) const;
    ItemRange timeStamp(const nivu::TimeStamp &timeStamp) const;
    ItemRange mapped(const nivu::Transform &transform, nivu::List<kx::InkItem> &cache) const;
    nivu::List<kx::ItemRange> simplified(nivu::List<kx::InkItem> &items,
                                         nivu::List<int> &offsets) const;

    int hashCode() const;
    %equality(kx::ItemRange)
};

%usualNullText(const nivu::Transform &)

/// A selection of ink: whole items, or some of their points.
class InkRange {
public:
    InkRange();
    InkRange(const InkRange &other);
    InkRange(const kx::InkItem &item);
    InkRange(const ItemRange &range);
    InkRange(const nivu::List<kx::ItemRange> &ranges);

    const nivu::List<kx::ItemRange> &ranges() const;
    int rangeCount() const;
    %extend {
        const kx::ItemRange &rangeAt(int index) const {
            jni::checkIndex(index, $self->rangeCount());
            return $self->rangeAt(index);
        }
    }
    void setRanges(const nivu::List<kx::ItemRange> &ranges);
    void replaceRangeAt(int index, const ItemRange &range);
    int append(const ItemRange &range, int hint = preset);
    void append(const InkRange &other);

    bool sanityCheck() const;
    bool isEmpty() const;
    bool is(kx::InkItem::Type type) const;
    bool has(kx::InkItem::Type type) const;
    int length() const;
    float samplingStep() const;
    nivu::Point barycenter() const;
    nivu::Rect boundingRect() const;
    InkRange timeStamp(const nivu::TimeStamp &timeStamp) const;
    nivu::TimeStamp timeStamp() const;
    int duration() const;
    kx::InkLocation begin() const;
    kx::InkLocation end() const;
    nivu::List<kx::InkLocation> limits() const;
    nivu::List<nivu::Path> extractPaths() const;
    nivu::List<nivu::Path> extractPathsInside(const nivu::Rect &rect) const;
    nivu::List<nivu::Path> extractFullPathsInside(const nivu::Rect &rect) const;

    bool contains(const kx::InkLocation &location) const;
    bool contains(const InkRange &other) const;
    bool intersects(const InkRange &other) const;
    InkRange united(const InkRange &other) const;
    InkRange substracted(const InkRange &other) const;
    InkRange intersected(const InkRange &other) const;
    void split(const InkRange &by, InkRange &inside, InkRange &outside) const;

    InkRange isolatedForwardLigatureRemoved() const;
    InkRange timeShifted(long long milliseconds) const;
    InkRange filtered(kx::InkItem::Type type) const;
    InkRange mapped(const nivu::Transform &transform, nivu::List<kx::InkItem> &cache) const;
    InkRange simplified(nivu::List<kx::InkItem> &items, nivu::List<int> &offsets) const;
    static InkRange getRealInkRange(InkRange range);
    static nivu::Rect getRealInkRangeBoundingRect(InkRange range);

    int hashCode() const;
    %equality(kx::InkRange)
};

}  // namespace kx

%valuesSpelledNivu
