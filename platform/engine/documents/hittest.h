#pragma once

#include "documents/items.h"

/// Which items a shape touches or holds. What is not finite takes no part.
namespace kelantor {

inline bool overlap(const Box& a, const Box& b) {
    return a.left <= b.right && b.left <= a.right && a.top <= b.bottom && b.top <= a.bottom;
}

/// Finds among many boxes those that overlap another. Quick where neighbours in the list lie near
/// each other, as the strokes of a page and the edges of a lasso do.
class BoxTree {
public:
    explicit BoxTree(std::vector<Box> boxes);

    /// Around all of them.
    Box bounds() const { return levels.back().empty() ? Box{} : levels.back().front(); }

    /// Calls `test` with their indexes, in ascending order, until it gives true.
    template <class Test>
    bool anyOverlapping(const Box& box, Test test) const {
        return !box.isEmpty() && anyBelow(levels.size() - 1, 0, box, test);
    }

private:
    static constexpr size_t branches = 8;

    template <class Test>
    bool anyBelow(size_t level, size_t first, const Box& box, Test& test) const {
        const std::vector<Box>& boxes = levels[level];
        for (size_t i = first; i < std::min(first + branches, boxes.size()); ++i)
            if (overlap(boxes[i], box) &&
                (level == 0 ? test(i) : anyBelow(level - 1, i * branches, box, test)))
                return true;
        return false;
    }

    std::vector<std::vector<Box>> levels;  ///< the boxes first, then those around each group
};

class HitShape {
public:
    virtual ~HitShape() = default;

    /// No item outside it is hit.
    virtual Box bounds() const = 0;
    virtual bool hits(const Item& item) const = 0;
};

class HitCircle : public HitShape {
public:
    explicit HitCircle(const _kxCircle& circle) : circle(circle) {}

    Box bounds() const override;
    bool hits(const Item& item) const override;

private:
    const _kxCircle circle;
};

class HitRectangle : public HitShape {
public:
    explicit HitRectangle(const _kxRectangle& rectangle);

    Box bounds() const override { return box; }
    bool hits(const Item& item) const override;

private:
    Box box;
};

/// Closed from its last corner to its first. It hits an item when it winds around a point of it,
/// however often.
class HitPolygon : public HitShape {
public:
    explicit HitPolygon(Stroke corners);

    Box bounds() const override { return edges.bounds(); }
    bool hits(const Item& item) const override;

private:
    Point endOf(size_t edge) const { return corners[(edge + 1) % corners.size()]; }
    bool holds(Point point) const;

    const Stroke corners;
    const BoxTree edges;
};

}  // namespace kelantor
