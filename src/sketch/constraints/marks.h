#pragma once

// What the kinds of constraint need to draw their marks on a solved sketch.

#include <optional>

#include "ink/constraintdata.h"
#include "sketch/items/sketchpoint.h"
#include "sketch/parameters/geometrykeys.h"

namespace geometry {
class GeometryParameters;
}

namespace kx {

/// The marks of one constraint. Each is a new ink item with the time stamp of the primitive that
/// it belongs to; one without a primitive, or with a coordinate that is not finite, is left out.
class Marks {
public:
    explicit Marks(const ConstraintData& constraint) : constraint(constraint) {}

    /// It carries a copy of the constraint's record.
    void add(const nivu::Path& path, const BridgePtr& bridge);
    /// Dash, gap, dash: each as long as the step, and beginning one step beyond the point.
    void addDashes(const nivu::Point& from, float direction, float step, const BridgePtr& bridge);
    /// The shorter way round from one direction to the other. It carries the record of the arc,
    /// and user parameters that tell it from a drawn one.
    void addArc(const nivu::Point& center, float radius, float from, float to,
                const BridgePtr& bridge);

    const InkRange& range() const { return marks; }

private:
    void append(const InkItem& mark);

    const ConstraintData& constraint;
    InkRange marks;
};

/// The setting, or `fallback` without parameters.
float markSize(const geometry::GeometryParameters* parameters,
               geometry::GeometryKeys::FloatParameter key, float fallback);
/// Of horizontals, verticals and attracted radii.
float dashStep(const geometry::GeometryParameters* parameters);

// Nothing for what is missing or has no output.

std::optional<float> solvedValue(const ItemPtr& item);
std::optional<nivu::Point> solvedPoint(const ItemPtr& item);
std::optional<float> solvedSlope(const BridgePtr& bridge);

struct SolvedLine {
    nivu::Point begin;
    nivu::Point end;

    nivu::Point middle() const { return nivu::Point::middle(begin, end); }
};
std::optional<SolvedLine> solvedLine(const BridgePtr& bridge);
/// Where the unbounded lines cross; nothing for lines that are parallel within the slope precision.
std::optional<nivu::Point> cornerOf(const SolvedLine& a, const SolvedLine& b);

}  // namespace kx
