#pragma once

#include "ink/beautification/calculationlayout.h"

// What measuring and typesetting a calculation have in common. Only these two include this.

namespace kx::calculation {

using Parts = nivu::List<Segment>;

/// The placement with which a node begins. Read once: its parts move the record on.
struct Level {
    explicit Level(const CalculationData& data)
        : unit(data.transform.getXScale()),
          pen(data.transform.getXTranslation()),
          baseline(data.transform.getYTranslation()),
          space(0.2f * unit) {}

    const float unit;
    const float pen;
    const float baseline;
    const float space;
};

/// Puts the next node at a pen position and baseline, in a unit size.
void place(CalculationData& data, float unit, float pen, float baseline);
/// Puts back a saved placement, but for the rectangles used since.
void restoreButIndex(CalculationData& data, const CalculationPlacement& saved);

/// Where the next node goes, without room.
nivu::Rect emptyBox(const CalculationData& data);

/// Measures one part; a missing one, or one that is no calculation, takes no room.
nivu::Rect measure(CalculationData& data, const Parts& parts, int index);
/// The same from a placement that the record does not keep. Its rectangles stay used.
nivu::Rect measureAt(CalculationData& data, const Parts& parts, int index, float unit, float pen,
                     float baseline);

nivu::String labelOf(const Parts& parts, int index);

/// The unit sizes of a part and of what stands under or over it.
struct LimitUnits {
    float base;
    float limit;
    float closingSpace;  ///< beyond the usual one
    bool isAccent;       ///< as wide as the base
};
LimitUnits underscriptUnits(const Parts& parts, const Level& level);
LimitUnits overscriptUnits(const Parts& parts, const Level& level);
/// Between a script before the base and the base.
float presuperscriptGap(const Parts& parts, const Level& level);

}  // namespace kx::calculation
