#pragma once

// Fields of dots, lines and arcs as a perfect recogniser gives them, and a host that beautifies.

#include <vector>

#include "ink/shapedata.h"
#include "sketch/beautifier/sketchformatter.h"

namespace support::sketch {

using nivu::Point;
using Figure = nivu::SharedPtr<nivu::PrimitiveData>;
using Figures = std::vector<Figure>;

// Angles are in degrees and grow from x to y.
Figure dot(Point place);
Figure line(Point from, Point to);
Figure circle(Point center, float radius);
Figure arc(Point center, float radius, float start, float sweep);
Figure ellipse(Point center, float radiusX, float radiusY, float turned = 0, float start = 0,
               float sweep = 360);
/// The sides from each corner to the next, and back to the first.
Figures polygon(const std::vector<Point>& corners);

/// A recognised primitive with this ink.
kx::Segment primitiveSegment(const Figure& figure, const kx::InkRange& ink);
/// The field with one more segment below its top.
kx::InkField withSegment(const kx::InkField& field, const kx::Segment& segment);
/// With figures that were just drawn, one stroke each, after all that is in the field.
kx::InkField withFresh(const kx::InkField& field, const Figures& figures);
/// With figures as an earlier run would have written them.
kx::InkField withSettled(const kx::InkField& field, const Figures& figures);
/// With a constraint that the host has made for this ink.
kx::InkField withRecord(const kx::InkField& field, const kx::ConstraintData& record,
                        const kx::InkRange& ink);

nivu::List<kx::Segment> primitivesOf(const kx::InkField& field);
/// The one whose ink passes nearest; the default segment when there is none.
kx::Segment primitiveAt(const kx::InkField& field, Point place);

/// A field that is beautified after every step, as a host does it.
class Drawing {
public:
    Drawing() = default;
    explicit Drawing(const Figures& settled) : field(withSettled({}, settled)) {}

    Drawing& draw(const Figures& figures);
    /// A plain run.
    Drawing& beautify();
    /// Takes out the primitive that passes nearest.
    Drawing& erase(Point place);

    // Marks. Each is about the primitives that pass nearest to its places.
    Drawing& loop(Point center, float radius);
    Drawing& tick(Point place);
    Drawing& chevron(Point place);
    /// The arms lead from the vertex towards the two places.
    Drawing& rightAngle(Point vertex, Point towards1, Point towards2);
    Drawing& angleMark(Point vertex, Point towards1, Point towards2);

    Drawing& setLength(Point place, float length);
    Drawing& setAngle(Point vertex, Point towards1, Point towards2, float degrees);

    kx::InkField field;
    geometry::GeometryParameters params;

private:
    Drawing& mark(kx::ConstraintData::TangibleType type, const nivu::Path& path,
                  const kx::InkRange& touched);
    Drawing& markAngle(kx::ConstraintData::TangibleType type, Point vertex, Point towards1,
                       Point towards2);
};

}  // namespace support::sketch
