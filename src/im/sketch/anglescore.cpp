// A short arc or corner between two arms as an angle mark or a right angle.

#include <algorithm>
#include <optional>

#include "im/sketch/markscores.h"
#include "sketch/items/planegeometry.h"

namespace kx {
namespace {

using geometry::GeometryKeys;

constexpr float armStretch = 0.1f;  ///< arms that nearly meet make an angle too
/// The mark is lengthened step by step until it reaches both arms.
constexpr float markStretchStep = 0.1f;
constexpr int markStretches = 8;

/// The paths that may be arms of the angle. Each is simplified only when it is asked about.
class Arms {
public:
    explicit Arms(const nivu::List<nivu::Path>& paths)
        : paths(paths), outlines(paths.vector().size()) {}

    int count() const { return paths.size(); }
    const nivu::Path& operator[](int arm) const { return paths[arm]; }
    bool makeAnAngle(int a, int b) { return outline(a).intersections(outline(b)).size() == 1; }

private:
    const nivu::Path& outline(int arm) {
        std::optional<nivu::Path>& known = outlines[static_cast<size_t>(arm)];
        if (!known)
            known = fastPolyline(paths[arm]).stretch(armStretch);
        return *known;
    }

    const nivu::List<nivu::Path>& paths;
    std::vector<std::optional<nivu::Path>> outlines;
};

/// Where the mark crosses an arm that it crosses just once.
struct Hit {
    int arm;
    nivu::Point place;
};

struct MarkedAngle {
    int a, b;  ///< the arms, the later one first
    float score;
    float size;
};

/// In the order of the arms.
std::vector<Hit> hitsOf(const nivu::Path& mark, const Arms& arms) {
    std::vector<Hit> hits;
    for (int arm = 0; arm < arms.count(); ++arm) {
        if (const auto crossings = arms[arm].intersections(mark); crossings.size() == 1)
            hits.push_back({arm, crossings.first()});
    }
    return hits;
}

/// The stroke, and what may be a mark at most.
struct Mark {
    const nivu::Path& stroke;
    float length;
    float farthest;  ///< from the corner; beyond, it is an arc of the compass
    float longestRightAngle;

    /// Hasty right angles run far past their arms. So do graphs on their axes, but they are longer.
    float leastSpread() const { return length < longestRightAngle ? 0.2f : 0.35f; }
};

/// The mark must stay in the half of both arms that is nearer to their corner, and must not be far
/// longer than the angle is wide there.
std::optional<MarkedAngle> angleBetween(const Hit& a, const Hit& b, Arms& arms, const Mark& mark) {
    constexpr float bestReach = 0.445f, farthestReach = 0.5f;
    if (!arms.makeAnAngle(a.arm, b.arm))
        return {};
    const nivu::List<nivu::Point> corners =
        arms[a.arm].stretch(armStretch).intersections(arms[b.arm].stretch(armStretch));
    if (corners.isEmpty())
        return {};
    const float radius =
        std::max(pointDistance(corners.first(), a.place), pointDistance(corners.first(), b.place));
    const float reach = radius / std::min(arms[a.arm].length(), arms[b.arm].length());
    const float spread = std::max(radius, pointDistance(a.place, b.place));
    if (!(spread / mark.length > mark.leastSpread() && reach < farthestReach) ||
        radius > mark.farthest || isHeadAt(mark.stroke, corners.first()))
        return {};
    const float score = std::min(1.0f, 1 - (reach - bestReach) / (farthestReach - bestReach));
    return MarkedAngle{a.arm, b.arm, score, radius};
}

std::optional<MarkedAngle> firstAngleWithBothArmsHit(const std::vector<Hit>& hits, Arms& arms,
                                                     const Mark& mark) {
    for (size_t i = 1; i < hits.size(); ++i) {
        for (size_t j = 0; j < i; ++j) {
            if (const auto angle = angleBetween(hits[i], hits[j], arms, mark))
                return angle;
        }
    }
    return {};
}

/// A short mark that reaches one arm counts for a half, if no other angle could be meant.
std::optional<MarkedAngle> onlyAngleWithAnArmHit(const std::vector<Hit>& hits, Arms& arms,
                                                 float markLength) {
    constexpr float longestMark = 0.3f;  // of the arm
    std::vector<bool> isHit(static_cast<size_t>(arms.count()));
    for (const Hit& hit : hits)
        isHit[static_cast<size_t>(hit.arm)] = true;
    std::optional<MarkedAngle> only;
    for (const Hit& hit : hits) {
        for (int other = 0; other < arms.count(); ++other) {
            // An angle with both arms hit is met once, by its later arm.
            if (other >= hit.arm && isHit[static_cast<size_t>(other)])
                continue;
            const int a = std::max(hit.arm, other), b = std::min(hit.arm, other);
            if (!arms.makeAnAngle(a, b))
                continue;
            if (only)
                return {};
            const bool isShort = markLength / arms[hit.arm].length() < longestMark;
            only = MarkedAngle{a, b, isShort ? 0.5f : 0, (arms[a].length() + arms[b].length()) / 2};
        }
    }
    return only;
}

/// Whether the stroke comes back to where it began, as a check box or a "6" in a table does.
bool comesBack(const nivu::Path& stroke) {
    constexpr float farthestEnd = 0.35f;  // in lengths of the stroke; a right angle has 0.7
    return stroke.closingLength() < farthestEnd * stroke.length();
}

std::optional<MarkedAngle> markedAngle(const Mark& mark, Arms& arms) {
    const nivu::Path line = fastPolyline(mark.stroke);
    std::vector<Hit> hits;
    for (int step = 0; step < markStretches; ++step) {
        hits = hitsOf(line.stretch(static_cast<float>(step) * markStretchStep), arms);
        if (const auto angle = firstAngleWithBothArmsHit(hits, arms, mark))
            return angle;
    }
    return onlyAngleWithAnArmHit(hits, arms, mark.length);
}

}  // namespace

void computeApplyRelativeAngleScore(const MarkScene& scene) {
    if (!scene.isOneStroke || scene.openPaths.size() < 2 || comesBack(scene.stroke))
        return;
    const float radius = scene.params.value(GeometryKeys::AngleMarkRadius);
    const float size = scene.params.value(GeometryKeys::PerpendicularMarkSize);
    Arms arms(scene.openPaths);
    const std::optional<MarkedAngle> angle =
        markedAngle({scene.stroke, scene.stroke.length(), 3 * radius, 10 * size}, arms);
    if (!angle || angle->score == 0)
        return;
    const float rating = angle->score * sizeAttenuation(angle->size, 4 * size);
    const nivu::List<nivu::Path> chosen = {arms[angle->a], arms[angle->b]};
    scene.assign(&EditFeatures::angleRating, "Angle = ", rating, chosen);
    scene.assign(&EditFeatures::perpendicularRating, "Perpendicular = ", rating, chosen);
}

}  // namespace kx
