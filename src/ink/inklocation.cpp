/*
 * Moves a location along its ink item and compares locations. The setters change place and
 * pointIndex together, and location() turns the index into coordinates.
 */
#include "ink/inklocation.h"

namespace kx {

namespace {

bool hasInsidePoints(const InkItem& item) {
    return item.is(InkItem::Stroke) || item.is(InkItem::StringHolder);
}

}  // namespace

void InkLocation::setAtBeginningOfStroke() {
    place = AtBeginning;
    pointIndex = 0;
}

void InkLocation::setAtEndOfStroke() {
    place = AtEnd;
    // An item without points gets index -1, which location() does not look up because it tests for
    // emptiness first.
    pointIndex = inkItem.length() - 1;
}

bool InkLocation::setInsideStrokeAtPoint(int point) {
    // With five points only 1 to 3 pass; 0 and 4 belong to the two setters above.
    if (point < 1 || point > inkItem.length() - 2 || !hasInsidePoints(inkItem))
        return false;
    place = InsideStroke;
    pointIndex = point;
    return true;
}

bool InkLocation::isAt(const InkItem& item, int point) const {
    return pointIndex == point && hasInsidePoints(item) && inkItem == item;
}

bool InkLocation::isBefore(const InkLocation& other) const {
    return pointIndex < other.pointIndex && inkItem == other.inkItem;
}

nivu::Point InkLocation::location() const {
    if (inkItem.is(InkItem::CharBox) || inkItem.is(InkItem::GuideBox))
        return inkItem.barycenter();
    return inkItem.isEmpty() ? nivu::Point() : inkItem.path().elementAt(pointIndex);
}

bool operator==(const InkLocation& a, const InkLocation& b) {
    return a.place == b.place && a.pointIndex == b.pointIndex && a.inkItem == b.inkItem;
}

}  // namespace kx
