#pragma once

#include "ink/inkitem.h"

namespace kx {

/// A position in the ink: at the beginning of an item, inside a stroke, or at the end of an item.
class InkLocation {
public:
    enum Position { AtBeginning = 0, InsideStroke, AtEnd };

    InkLocation() = default;
    explicit InkLocation(const InkItem& item) : inkItem(item) {}

    const InkItem& item() const { return inkItem; }
    int point() const { return pointIndex; }
    Position position() const { return place; }
    bool isAtBeginningOfItem() const { return place == AtBeginning; }
    bool isInsideStroke() const { return place == InsideStroke; }
    bool isAtEndOfItem() const { return place == AtEnd; }

    void setAtBeginningOfStroke();
    void setAtEndOfStroke();
    /// False, and nothing changes, for the end points and for items that are neither a stroke nor
    /// a string holder.
    bool setInsideStrokeAtPoint(int point);

    /// These two look at item and point index only.
    bool isAt(const InkItem& item, int point) const;
    bool isBefore(const InkLocation& other) const;
    /// The coordinates: the centre of a box, else the point; (0, 0) for an item without points.
    nivu::Point location() const;

    friend bool operator==(const InkLocation& a, const InkLocation& b);

private:
    InkItem inkItem;
    Position place = AtBeginning;
    int pointIndex = 0;
};

}  // namespace kx
