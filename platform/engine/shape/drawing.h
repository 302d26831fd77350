#pragma once

#include "recognizer.h"
#include "shape/shapereading.h"

/// Finding which strokes are one shape.
namespace kelantor {

struct DrawnShape {
    std::vector<int32_t> strokes;
    ShapeReading reading;
};

/// Each stroke, none of which is empty, is part of one shape. Fails with canceled.
std::vector<DrawnShape> findShapes(std::span<const Stroke> strokes, const ShapeKnowledge& knowledge,
                                   Progress& progress);

}  // namespace kelantor
