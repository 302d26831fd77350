#pragma once

#include <vector>

#include "sketch/parameters/geometryparameters.h"

namespace geometry {

/// Chooses the brushes of marks. Those of one length, one direction or one angle share a colour,
/// which other measures do not get while colours last, and which stays from one write to the next.
class ConstraintColors {
public:
    /// Frees the colours of the measures that the last write did not meet.
    void beginWrite();
    /// The measure is the solved one: a length, or radians. A partial constraint shows the colour
    /// that a new measure would get, but does not take it.
    nivu::ParameterizedBrush computeConstraintBrush(const GeometryParameters& parameters,
                                                    kx::ConstraintData::TangibleType type,
                                                    bool isExplicit, bool partial, float measure);

private:
    struct Entry {
        float measure;
        nivu::Color color;
        bool wasMet;  ///< in this write
    };
    using Entries = std::vector<Entry>;

    static void updateMap(Entries& entries);
    nivu::Color getOrAddValue(Entries& entries, float measure, bool partial, float tolerance,
                              const GeometryParameters& parameters);
    nivu::Color newColor(const Entries& entries, const nivu::List<nivu::Color>& colors);

    Entries mLengthColors, mSlopeColors, mAngleColors;
    int mNextColorIndex = 0;  ///< once every colour is taken, they are handed out in turn
};

}  // namespace geometry
