#pragma once

#include "resource.h"
#include "strokes.h"

/// What a pen drew, as a line with corners.
namespace kelantor {

/// One stroke, or several that go on in each other.
struct Outline {
    Stroke points = {};   ///< evenly spaced
    Stroke corners = {};  ///< with both ends; a closed outline does not repeat the first
    bool isClosed = false;
    bool hasFirstArrowHead = false, hasLastArrowHead = false;

    float size() const { return boxOf(points).size(); }
};

/// A stroke that ends in an arrow head is its shaft.
Outline outlineOf(const Stroke& stroke, const ShapeKnowledge& knowledge);

Outline reversed(Outline outline);

/// All in one; each goes on where the one before it ends.
Outline joined(std::span<const Outline> parts, const ShapeKnowledge& knowledge);

/// Whether a line from `tip` to `end` can be half of the head of an arrow that comes from `from`:
/// -1 or 1 for its sides, 0 when not.
int barbSide(Point from, Point tip, Point end, const ShapeKnowledge& knowledge);

}  // namespace kelantor
