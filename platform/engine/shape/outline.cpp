/*
 * Reduces strokes to outlines: evenly spaced points, the corners between them, and whether the
 * line is closed or has arrow heads. outlineOf makes one from a stroke, and joined makes one from
 * several that go on in each other, after reversed has turned those drawn the other way. Both end
 * in finish, which settles closure and the final corners. Tolerances come from the knowledge and
 * are mostly relative to size.
 */
#include "shape/outline.h"

#include <numbers>

namespace kelantor {

namespace {

/// Enough to find the corners, and not too many to look for them.
Stroke evenlySpaced(std::span<const Point> points) {
    return resampled(points, std::clamp<size_t>(points.size(), 256, 2048));
}

Point middleOf(Point a, Point b) {
    return {(a.x + b.x) / 2, (a.y + b.y) / 2};
}

/// Where a line through as few points as possible bends, so that none strays from it by more than
/// the tolerance.
std::vector<size_t> cornersOf(std::span<const Point> points, float tolerance) {
    std::vector<size_t> corners = {0, points.size() - 1};
    // Splits the piece before corner i at its farthest point and looks at the first half again,
    // moving on only when no point strays too far. Inserting in place keeps the indices ascending.
    for (size_t i = 1; i < corners.size();) {
        const size_t first = corners[i - 1], last = corners[i];
        size_t farthest = first;
        float largest = tolerance;
        for (size_t k = first + 1; k < last; ++k) {
            const float strayed = distance(points[k], points[first], points[last]);
            if (strayed > largest) {
                largest = strayed;
                farthest = k;
            }
        }
        if (farthest == first)
            ++i;
        else
            corners.insert(corners.begin() + i, farthest);
    }
    return corners;
}

/// Closes the outline where its ends meet, and drops the corners that are none: where a closed
/// stroke began, and where one stroke goes straight on in another.
void finish(Outline& outline, const ShapeKnowledge& knowledge) {
    Stroke& corners = outline.corners;
    // An arrow whose tip comes close to its tail remains open.
    const bool hasHead = outline.hasFirstArrowHead || outline.hasLastArrowHead;
    if (!hasHead && corners.size() > 2 &&
        distance(corners.front(), corners.back()) <= knowledge["closure"] * outline.size()) {
        outline.isClosed = true;
        corners.front() = middleOf(corners.front(), corners.back());
        corners.pop_back();
    }
    // An open line keeps its two ends; in a closed one every corner is examined, with neighbours
    // found around the end of the list.
    const size_t ends = outline.isClosed ? 0 : 1;
    for (size_t i = ends; corners.size() > 2 && i + ends < corners.size();) {
        const Point before = corners[(i + corners.size() - 1) % corners.size()];
        const Point after = corners[(i + 1) % corners.size()];
        // After a corner is dropped, i stays, because the next one has moved into its place.
        if (distance(corners[i], before, after) >
            knowledge["straightness"] * distance(before, after))
            ++i;
        else
            corners.erase(corners.begin() + i);
    }
}

}  // namespace

Outline outlineOf(const Stroke& stroke, const ShapeKnowledge& knowledge) {
    Outline outline = {.points = evenlySpaced(stroke)};
    std::vector<size_t> corners =
        cornersOf(outline.points, knowledge["straightness"] * outline.size());
    if (const size_t count = corners.size(); count >= 5) {
        // From the tip over one barb and back to the tip, then over the other barb
        const auto at = [&](size_t fromBehind) {
            return outline.points[corners[count - fromBehind]];
        };
        // Counted from behind, 5 is where the shaft's last piece begins, 4 the tip, 3 the first
        // barb's end, 2 the return to the tip and 1 the other barb's end.
        const int side = barbSide(at(5), at(4), at(3), knowledge);
        if (side != 0 && side == -barbSide(at(5), at(4), at(1), knowledge) &&
            distance(at(4), at(2)) <= knowledge["barb-gap"] * distance(at(4), at(3))) {
            outline.hasLastArrowHead = true;
            // Makes the tip the last corner: of 5 corners the first 2 remain. The points are cut
            // there too, so that the barbs do not count as part of the line.
            corners.resize(count - 3);
            outline.points.resize(corners.back() + 1);
        }
    }
    for (const size_t corner : corners)
        outline.corners.push_back(outline.points[corner]);
    finish(outline, knowledge);
    return outline;
}

Outline reversed(Outline outline) {
    std::reverse(outline.points.begin(), outline.points.end());
    std::reverse(outline.corners.begin(), outline.corners.end());
    // What was the first end is now the last, so its head goes with it.
    std::swap(outline.hasFirstArrowHead, outline.hasLastArrowHead);
    return outline;
}

// There must be at least one part, and each must end where the next begins.
Outline joined(std::span<const Outline> parts, const ShapeKnowledge& knowledge) {
    Outline whole = parts.front();
    for (const Outline& part : parts.subspan(1)) {
        whole.points.insert(whole.points.end(), part.points.begin(), part.points.end());
        // The two ends at a joint become one corner halfway between them, so parts with 2 and 3
        // corners give 4. finish drops it again if the line goes straight on there.
        whole.corners.back() = middleOf(whole.corners.back(), part.corners.front());
        whole.corners.insert(whole.corners.end(), part.corners.begin() + 1, part.corners.end());
        whole.hasLastArrowHead = part.hasLastArrowHead;
    }
    whole.points = evenlySpaced(whole.points);
    finish(whole, knowledge);
    return whole;
}

// Tells on which side of the shaft a barb lies, as -1 or 1, or 0 if it is none. The angle is taken
// at the tip, between the ways back to `from` and out to `end`: with the shaft from (0, 0) to (10,
// 0), an end at (8, 2) gives -45 degrees and one at (8, -2) gives 45.
int barbSide(Point from, Point tip, Point end, const ShapeKnowledge& knowledge) {
    constexpr float smallestAngle = 10;
    const float shaft = distance(from, tip), barb = distance(tip, end);
    // A barb without length has no direction to measure.
    if (barb == 0 || barb > knowledge["barb-length"] * shaft)
        return 0;
    const float x = from.x - tip.x, y = from.y - tip.y;
    const float angle = std::atan2(x * (end.y - tip.y) - y * (end.x - tip.x),
                                   x * (end.x - tip.x) + y * (end.y - tip.y)) *
                        180 / std::numbers::pi_v<float>;
    // A line that runs almost back along the shaft is no barb.
    if (std::abs(angle) < smallestAngle || std::abs(angle) > knowledge["barb-angle"])
        return 0;
    return angle < 0 ? -1 : 1;
}

}  // namespace kelantor
