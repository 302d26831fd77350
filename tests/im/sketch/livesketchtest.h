#pragma once

#include <gtest/gtest.h>

#include <sstream>

#include "sketch/items/planegeometry.h"
#include "support/inkbuilders.h"
#include "support/recognizertest.h"
#include "support/sketch/livesketch.h"
#include "support/sketch/sketchfield.h"
#include "support/sketch/sketchjudge.h"

namespace support::sketch {

/// The field's primitives, as "3 lines, 1 arcs, 0 dots". What is not beautified is said too.
inline std::string figuresOf(const kx::InkField& field) {
    std::ostringstream text;
    text << linesOf(field).size() << " lines, " << arcsOf(field).size() << " arcs, "
         << field.segments(kx::Candidate::Dot).size() << " dots";
    if (!field.pendingStrokes().isEmpty() ||
        field.topLevelSegment().inkRange().has(kx::InkItem::Stroke))
        text << ", and strokes";
    return text.str();
}

/// The line that passes nearest.
inline kx::LineData lineAt(const kx::InkField& field, Point place) {
    const auto line = std::dynamic_pointer_cast<kx::LineData>(
        primitiveAt(field, place).selectedCandidate().typeParams());
    return line ? *line : kx::LineData();
}

/// Across the middle of the line that passes nearest, wherever that is by now.
inline void tickLineAt(LiveSketch& sketch, Point place) {
    const kx::LineData line = lineAt(sketch.field(), place);
    sketch.put(sketch.pen.tick(Point::middle(line.p1(), line.p2()), line.p2()));
}

/// The corners of a triangle that has nothing special about it.
inline constexpr Point a(100, 400), b(450, 400), c(200, 150);

}  // namespace support::sketch
