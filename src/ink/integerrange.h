#pragma once

#include <algorithm>
#include <cstdint>

#include "core/list.h"

namespace kx {

/// An inclusive interval of point indexes within one ink item; empty when end < begin.
///
/// A sorted list of such intervals says which points of an item are selected. The list
/// operations take this interval into, out of or against such a list; touching intervals fuse.
class IntegerRange {
public:
    constexpr IntegerRange() = default;
    constexpr IntegerRange(int begin, int end) : first(begin), last(end) {}

    constexpr int begin() const { return first; }
    constexpr int end() const { return last; }
    constexpr bool isEmpty() const { return last < first; }
    /// Not clamped: [5,3] has length -1.
    int length() const;
    constexpr bool contains(int index) const { return first <= index && index <= last; }
    bool contains(const IntegerRange& other) const;
    bool intersects(const IntegerRange& other) const;
    constexpr IntegerRange intersected(const IntegerRange& other) const {
        return IntegerRange(std::max(first, other.first), std::min(last, other.last));
    }

    nivu::List<IntegerRange> unitedTo(const nivu::List<IntegerRange>& list) const;
    nivu::List<IntegerRange> substractedFrom(const nivu::List<IntegerRange>& list) const;
    nivu::List<IntegerRange> intersectedWith(const nivu::List<IntegerRange>& list) const;

    std::uint64_t hashCode() const;
    friend constexpr bool operator==(const IntegerRange& a, const IntegerRange& b) = default;

private:
    int first = 0;
    int last = -1;
};

template <class T>
struct IntegerRangeHash {
    std::uint64_t operator()(const T& range) const { return range.hashCode(); }
};

}  // namespace kx
