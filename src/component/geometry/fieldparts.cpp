#include "component/geometry/fieldparts.h"

#include "sketch/items/planegeometry.h"

namespace geometry {

using kx::InkItem;
using nivu::Point;
using nivu::pointDistance;

/// Arrow heads are part of a line's path, so its ends are read from its record.
std::array<Point, 2> endsOf(const InkItem& line) {
    if (const auto* record = dynamic_cast<const kx::LineData*>(line.typeParams().get()))
        return {record->p1(), record->p2()};
    return {line.path().elementAt(0), line.path().lastElement()};
}

std::array<InkItem, 2> armsOf(const InkItem& arc, const Point& vertex,
                              const nivu::List<InkItem>& lines) {
    constexpr float sidewaysWeight = 100;  // an arm may be too short, but not point elsewhere
    const auto armTowards = [&](const Point& end) {
        return *std::ranges::min_element(lines, {}, [&](const InkItem& line) {
            const auto [a, b] = endsOf(line);
            const float sideways = pointDistance(end, nivu::nearestPointOfLine(end, a, b)) +
                                   pointDistance(vertex, nivu::nearestPointOfLine(vertex, a, b));
            return sidewaysWeight * sideways +
                   pointDistance(end, nivu::nearestPointOfSegment(end, a, b));
        });
    };
    return {armTowards(arc.path().elementAt(0)), armTowards(arc.path().lastElement())};
}

}  // namespace geometry
