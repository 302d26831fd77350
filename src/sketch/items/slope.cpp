/*
 * Keeps directions comparable although they jump from PI to -PI. Values are wrapped before they
 * are stored or compared, and bounds are read as an arc that runs upwards from lower to upper, so
 * a lower bound above the upper one means an arc through PI.
 */
#include "sketch/items/slope.h"

#include <algorithm>
#include <cmath>

#include "core/portable.h"
#include "sketch/items/planegeometry.h"

namespace kx {

using nivu::normalizedAngle;
using nivu::String;
using nivu::geom::twoPI;

bool Slope::fitsInBounds(float value) const {
    if (!bounded)
        return true;
    const float angle = normalizedAngle(value);
    const auto [lower, upper] = bounds();
    // Both ends are excluded. Bounds 3 and -3 admit 3.1 and -3.1 but not 0.
    return upper > lower ? lower < angle && angle < upper : lower < angle || angle < upper;
}

String Slope::name(bool padded) const {
    return paddedName("Slope item", padded);
}

String Slope::drawId(bool padded) const {
    return "s" + shortDrawId() + (padded ? "  " : "");
}

std::optional<float> Slope::storable(float proposal) const {
    if (!std::isfinite(proposal))
        return std::nullopt;
    return normalizedAngle(proposal);
}

bool Slope::isSameValue(float stored, float proposal) const {
    const auto compared = [](float angle) { return wrappedTowardsPi(angle, SlopePrecision); };
    // Catches values on both sides of the jump, where the plain difference is nearly a whole turn.
    return std::abs(stored - normalizedAngle(proposal)) < SlopePrecision ||
           std::abs(compared(stored) - compared(proposal)) < SlopePrecision;
}

std::optional<FloatItem::Bounds> Slope::narrowed(float min, float max) const {
    const Bounds proposed{normalizedAngle(min), normalizedAngle(max)};
    const Bounds present = bounded ? bounds() : proposed;
    const auto unwrappedEnd = [](const Bounds& range) {
        return range.upper < range.lower ? range.upper + twoPI : range.upper;
    };
    // Ranges that meet beyond PI do so only when one of them is taken a whole turn further.
    for (const float shift : {0.0f, proposed.lower < present.lower ? twoPI : -twoPI}) {
        const float start = proposed.lower + shift;
        const float end = unwrappedEnd(proposed) + shift;
        // Present 2 to -2 and proposed -3 to -1 miss each other at first; a turn further the
        // proposal is 3.283 to 5.283 against an end of 4.283, which gives -3 to -2. The result
        // uses the unshifted ends, so it stays wrapped. Arcs that merely touch are refused.
        if (std::max(start, present.lower) < std::min(end, unwrappedEnd(present)))
            return Bounds{start < present.lower ? present.lower : proposed.lower,
                          end > unwrappedEnd(present) ? present.upper : proposed.upper};
    }
    return std::nullopt;
}

float Slope::shown(float value) const {
    return toDegrees(value);
}

void Slope::reportMissingOutput() const {
    nivu::reportBug("no float output", "jni/../../../src/im/sketch/slope", 62);
}

InkDebug operator<<(InkDebug debug, const Slope& slope) {
    return debug << static_cast<const FloatItem&>(slope);
}

}  // namespace kx
