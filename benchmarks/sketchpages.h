/*
 * Lays triangles in rows of seven and beautifies their sides into the drawing that gestures are
 * timed on.
 */
#pragma once

#include "support/sketch/sketchfield.h"

namespace support::sketch {

/// 33, no two alike; the first has its corners at (20, 130), (130, 135) and (50, 30).
inline Drawing pageOfTriangles() {
    Figures sides;
    for (int n = 0; n < 33; ++n) {
        const Point origin(static_cast<float>(n % 7 * 145), static_cast<float>(n / 7 * 150));
        // Number 10 starts from (435, 150); its right corner has 10 less in y, its apex 20 more in
        // x.
        const auto slip = static_cast<float>(n);
        for (const Figure& side : polygon({origin + Point(20, 130), origin + Point(130, 135 - slip),
                                           origin + Point(50 + 2 * slip, 30)}))
            sides.push_back(side);
    }
    return Drawing(sides).beautify();
}

}  // namespace support::sketch
