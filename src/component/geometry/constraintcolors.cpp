/*
 * Picks the brush of a constraint's mark by its type, and for lengths, directions and angles also
 * a colour by its measure. Each of these three kinds has its own list of measures with their
 * colours. A write of the page starts with beginWrite and then asks computeConstraintBrush for
 * each mark, which marks the entries it finds or adds as met. Those flags decide at the next
 * beginWrite which colours are freed.
 */
#include "component/geometry/constraintcolors.h"

#include <algorithm>
#include <cmath>

#include "component/geometry/geometrylog.h"
#include "core/plane.h"

namespace geometry {

namespace {

using kx::ConstraintData;
using nivu::geom::halfPI;

constexpr float lengthTolerance = 0.1f;
// In radians, so directions within about 5.7 degrees share a colour, while angles below must agree
// within about 0.57.
constexpr float slopeTolerance = 0.1f;
constexpr float angleTolerance = 0.01f;

bool isQuarterTurn(float angle) {
    return std::abs(angle - halfPI) < angleTolerance;
}

/// Directions just before the vertical count as those just beyond it.
float directionOf(float slope) {
    // If folding gives 1.567 for one line and -1.567 for a near parallel, the first becomes
    // -1.571, and the two then lie within the slope tolerance instead of half a turn apart.
    const float direction = nivu::foldHalfTurn(slope);
    return isQuarterTurn(direction) ? -halfPI : direction;
}

}  // namespace

void ConstraintColors::beginWrite() {
    for (Entries* entries : {&mLengthColors, &mSlopeColors, &mAngleColors})
        updateMap(*entries);
}

nivu::ParameterizedBrush ConstraintColors::computeConstraintBrush(
    const GeometryParameters& parameters, ConstraintData::TangibleType type, bool isExplicit,
    bool partial, float measure) {
    driverLog("computeConstraintBrush :");
    const auto colored = [&](GeometryKeys::BrushParameter key, Entries& entries, float value,
                             float tolerance) {
        nivu::ParameterizedBrush brush = parameters.value(key);
        brush.setBrushColor(getOrAddValue(entries, value, partial, tolerance, parameters));
        return brush;
    };
    // An angle of 1.565 or -1.565 is within 0.01 of a quarter turn, so it gets a perpendicular
    // mark and takes no angle colour. An AngleEquality keeps the angle brush even then.
    if (type == ConstraintData::AngleValue && isQuarterTurn(std::abs(measure)))
        type = ConstraintData::Perpendicularity;

    switch (type) {
        case ConstraintData::LengthEquality:
        case ConstraintData::LengthValue:
            return colored(GeometryKeys::LengthBrush, mLengthColors, measure, lengthTolerance);
        case ConstraintData::Parallelism:
            return colored(GeometryKeys::ParallelBrush, mSlopeColors, directionOf(measure),
                           slopeTolerance);
        case ConstraintData::AngleEquality:
        case ConstraintData::AngleValue:
            return colored(GeometryKeys::AngleBrush, mAngleColors, nivu::foldHalfTurn(measure),
                           angleTolerance);
        case ConstraintData::Perpendicularity:
            return parameters.value(isExplicit ? GeometryKeys::PerpendicularBrush
                                               : GeometryKeys::ConstraintBrush);
        default:
            return parameters.value(GeometryKeys::ConstraintBrush);
    }
}

void ConstraintColors::updateMap(Entries& entries) {
    // Erasing must come before the flags are reset, or every entry would go. An entry met in the
    // last write survives this call and is dropped by the next one, unless it is met again in
    // between.
    std::erase_if(entries, [](const Entry& entry) { return !entry.wasMet; });
    for (Entry& entry : entries)
        entry.wasMet = false;
}

nivu::Color ConstraintColors::getOrAddValue(Entries& entries, float measure, bool partial,
                                            float tolerance, const GeometryParameters& parameters) {
    for (Entry& entry : entries) {
        // The first match wins, not the nearest: with 5.00 and 5.15 stored, 5.08 gets the colour
        // of 5.00. The stored measure stays as it is, so an entry does not drift with the values
        // that match it.
        if (std::abs(entry.measure - measure) < tolerance) {
            // Also set for a partial constraint, which thus keeps an existing colour in use.
            entry.wasMet = true;
            return entry.color;
        }
    }
    const nivu::Color color = newColor(entries, parameters.constraintColorList());
    if (!partial)
        entries.push_back({measure, color, true});
    return color;
}

nivu::Color ConstraintColors::newColor(const Entries& entries,
                                       const nivu::List<nivu::Color>& colors) {
    for (const nivu::Color& color : colors) {
        // Looks at the list of one kind only, so a length and an angle may have the same colour.
        if (std::ranges::find(entries, color, &Entry::color) == entries.end())
            return color;
    }
    // The index is shared by the three kinds, and the colour list may have become shorter since it
    // was last used. With three colours it runs 0, 1, 2 and then 0 again.
    if (mNextColorIndex >= colors.size())
        mNextColorIndex = 0;
    return colors[mNextColorIndex++];
}

}  // namespace geometry
