#pragma once

#include <variant>

#include "shape/outline.h"

/// Telling what shape an outline is.
namespace kelantor {

using ShapePrimitive = std::variant<_kxDecoratedShapeLine, _kxDecoratedShapeArc>;

struct ShapeReading {
    enum Kind { Straight, Cornered, Round, Junk };

    Kind kind;
    std::string label;
    float score;                             ///< 0 to 1: neatly drawn
    std::vector<ShapePrimitive> primitives;  ///< in drawing order; at least one
};

ShapeReading readShape(const Outline& outline, const ShapeKnowledge& knowledge);

}  // namespace kelantor
