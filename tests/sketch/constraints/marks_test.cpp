// The marks that show a constraint on the solved drawing.

#include <typeinfo>

#include "constrainttest.h"
#include "sketch/parameters/geometryparameters.h"
#include "sketch/parameters/geometryuserparams.h"
#include "support/collectedlog.h"

namespace constrainttest {
namespace {

using geometry::GeometryKeys;
using geometry::GeometryParameters;
using geometry::GeometryUserParams;
using Shapes = std::vector<std::vector<Point>>;

/// On drawings that are exact already, and are solved as drawn.
class ConstraintMarks : public testing::Test {
protected:
    // The outputs are copied from the inputs before the marks are built, so no solve loop runs and
    // the expected shapes can be read off the drawn coordinates.
    std::vector<InkItem> marksOf(const Constraint& constraint, const GeometryParameters* settings) {
        d.addInternalConstraints();
        for (const BridgePtr& bridge : d.bridges)
            bridge->setOutFromIn();
        const InkRange range = constraint->buildConstraintRepresentation(d.constraints, settings);
        std::vector<InkItem> marks;
        for (const ItemRange& mark : range.ranges()) {
            EXPECT_EQ(mark.item().type(), InkItem::Constraint);
            marks.push_back(mark.item());
        }
        return marks;
    }

    /// In any order; each with a record of its own that is no part of the solver.
    void expectShapes(const Constraint& constraint, const GeometryParameters* settings,
                      const Shapes& shapes) {
        SCOPED_TRACE(constraint->name());
        const std::vector<InkItem> marks = marksOf(constraint, settings);
        // The lookup below does not use up a mark once it has matched. The equal count therefore
        // rules out extra marks and the lookup missing ones, as long as the expected shapes differ
        // from each other.
        EXPECT_EQ(marks.size(), shapes.size());
        for (const auto& shape : shapes) {
            const auto hasShape = [&shape](const InkItem& mark) {
                const Path path = mark.path();
                return std::ranges::equal(path.points(), shape,
                                          [](Point a, Point b) { return bool(isNear(a, b)); });
            };
            EXPECT_TRUE(std::ranges::any_of(marks, hasShape)) << shape[0];
        }
        for (const InkItem& mark : marks) {
            const nivu::Data& record = *mark.typeParams();
            ASSERT_EQ(typeid(record), typeid(ConstraintData));
            EXPECT_EQ(static_cast<const ConstraintData&>(record).id, constraint->id);
        }
    }

    // Start and sweep are in degrees, and the sign of the sweep tells the sense. The path has to
    // begin at the start angle, so an arc drawn from its other end fails although it looks the
    // same. A record of another type throws std::bad_cast.
    static void expectArc(const InkItem& mark, Point center, float radius, float start,
                          float sweep) {
        const auto& arc = dynamic_cast<const ArcData&>(*mark.typeParams());
        EXPECT_TRUE(isNear(arc.center(), center));
        EXPECT_FLOAT_EQ(arc.maxRadius(), radius);
        EXPECT_TRUE(isNear(mark.path().elementAt(0), movedAlong(center, radius, radians(start))));
        EXPECT_NEAR(toDegrees(arc.sweepAngle()), sweep, 0.01);
        EXPECT_EQ(dynamic_cast<GeometryUserParams&>(*mark.userParams()).type(),
                  GeometryUserParams::ConstraintItem);
    }

    // Changes the one parameters object of the fixture, so a value set earlier in a test stays set
    // for later calls that do not pass nullptr.
    const GeometryParameters* with(GeometryKeys::FloatParameter key, float value) {
        parameters.setValue(key, value);
        return &parameters;
    }

    Constraint between(Type::TangibleType type, const BridgePtr& first, const BridgePtr& second) {
        return Constraint::create(type, first, second, 5, nullptr).first();
    }

    BridgedDrawing d;
    GeometryParameters parameters;
};

TEST_F(ConstraintMarks, JunctionsAreCircledAndConnectionsMoreTightly) {
    const BridgePtr line = d.line({0, 0}, {100, 0});
    const Constraint junction = between(Type::PointJunction, line, d.line({100, 0}, {100, 90}));
    const Constraint connection = between(Type::Connection, line, d.line({40, 0}, {40, 90}));
    // A polygon of 64 steps of 5.625 degrees that begins at angle 0 and repeats its first point.
    // Points are compared in order, so start and sense count too.
    const auto circle = [](Point center, float radius) {
        Shapes shapes(1);
        for (int i = 0; i <= 64; ++i)
            shapes[0].push_back(movedAlong(center, radius, radians(i * 360.0f / 64)));
        return shapes;
    };
    // A connection gets 5/7 of the junction's radius: 10 for the default 14, and 5 for a setting
    // of 7.
    expectShapes(junction, nullptr, circle({100, 0}, 14));
    expectShapes(connection, nullptr, circle({40, 0}, 10));
    expectShapes(connection, with(GeometryKeys::JunctionMarkRadius, 7), circle({40, 0}, 5));
    EXPECT_EQ(marksOf(connection, nullptr)[0].timeStamp(), d.bridges[2]->inkRange.timeStamp());
}

// Two dashes follow each end, with gaps as long as the dashes: the end at y = 200 gets 190 to 180
// and 170 to 160.
TEST_F(ConstraintMarks, DashesGoOnBeyondHorizontalsVerticalsAndAttractedRadii) {
    expectShapes(Constraint::create(Type::Vertical, d.line({100, 300}, {100, 200}), 5)[0], nullptr,
                 {{{100, 190}, {100, 180}},
                  {{100, 170}, {100, 160}},
                  {{100, 310}, {100, 320}},
                  {{100, 330}, {100, 340}}});
    expectShapes(
        Constraint::create(Type::Horizontal, d.line({300, 9}, {200, 9}), 5)[0],
        with(GeometryKeys::ParallelMarkSize, 3),
        {{{198, 9}, {196, 9}}, {{194, 9}, {192, 9}}, {{302, 9}, {304, 9}}, {{306, 9}, {308, 9}}});

    const ConstraintList attraction =
        Constraint::create(Type::AngleAttraction, d.circle({0, 0}, 100, 90, 20), 5);
    // Only the attraction whose third item is solved here is expected to give marks. The arc
    // begins at (0, 100), and the dashes run outward from there, none toward the center.
    held(attraction[1]->items()[2]);
    expectShapes(attraction[0], nullptr, {});
    expectShapes(attraction[1], nullptr, {{{0, 110}, {0, 120}}, {{0, 130}, {0, 140}}});
}

// Each head is a closed outline with its tip on the middle of its line. Both point to larger x
// although the first line was drawn toward smaller x. A size of 10 puts the back corners 16 behind
// the tip and 7 to each side, and the notch 11 behind; the default gives 24, 10.5 and 16.5.
TEST_F(ConstraintMarks, ParallelsGetArrowHeadsThatPointOneWay) {
    expectShapes(between(Type::Parallelism, d.line({200, 0}, {0, 0}), d.line({0, 50}, {100, 50})),
                 nullptr,
                 {{{76, -10.5}, {100, 0}, {76, 10.5}, {83.5, 0}, {76, -10.5}},
                  {{26, 39.5}, {50, 50}, {26, 60.5}, {33.5, 50}, {26, 39.5}}});
    const BridgePtr vertical = d.line({0, 0}, {0, 200});
    expectShapes(between(Type::Parallelism, vertical, vertical),
                 with(GeometryKeys::ParallelMarkSize, 10),
                 {{{-7, 116}, {0, 100}, {7, 116}, {0, 111}, {-7, 116}}});
}

// The lines reach 200 one way from their crossing and 50 the other, so the corner goes to (16,
// 16), between the long parts. A marked corner outweighs this: the path through (-20, -20) pulls
// the mark there. With equal halves the corner lies toward the points where the two lines begin.
TEST_F(ConstraintMarks, ARightAngleIsDrawnWhereItWasMarkedOrElseTowardsMostOfItsLines) {
    const BridgePtr level = d.line({-50, 0}, {200, 0}), upright = d.line({0, 200}, {0, -50});
    expectShapes(between(Type::Perpendicularity, level, upright), nullptr,
                 {{{16, 0}, {16, 16}, {0, 16}}});
    const Constraint marked = d.ask(Constraint::createTangibleAngleValueOrPerpendicularity(
        level, upright, {}, Path({{-20, 0}, {-20, -20}, {0, -20}}), nivu::geom::halfPI, 360))[0];
    expectShapes(marked, with(GeometryKeys::PerpendicularMarkSize, 5),
                 {{{0, -5}, {-5, -5}, {-5, 0}}});
    // Lines that cross in their middles.
    expectShapes(
        between(Type::Perpendicularity, d.line({-50, 0}, {50, 0}), d.line({0, 50}, {0, -50})),
        nullptr, {{{-16, 0}, {-16, 16}, {0, 16}}});
}

TEST_F(ConstraintMarks, LengthsAndRadiiGetTicks) {
    const BridgePtr level = d.line({0, 0}, {100, 0}), upright = d.line({0, 50}, {0, 150});
    // Half a tick is 12 long with a parameters object and 18 without one, so default parameters
    // and nullptr are different cases. At 45 degrees this makes offsets of about 8.49 and 12.73 on
    // each axis.
    const float t = 12 / std::sqrt(2.0f), u = 18 / std::sqrt(2.0f);
    expectShapes(between(Type::LengthEquality, level, upright), &parameters,
                 {{{50 - t, -t}, {50 + t, t}}, {{t, 100 - t}, {-t, 100 + t}}});
    expectShapes(Constraint::create(Type::LengthValue, level, 100)[0], nullptr,
                 {{{50 - u, -u}, {50 + u, u}}});
    expectShapes(between(Type::RadiusEquality, d.circle({100, 100}, 50), d.circle({300, 100}, 50)),
                 with(GeometryKeys::LengthMarkAngle, 90),
                 {{{100, 38}, {100, 62}}, {{300, 62}, {300, 38}}});

    const Constraint first = between(Type::LengthEquality, level, level);
    // A partial equality shows one tick, at the gesture point instead of the middle of the line.
    // The stroke only chooses which way it leans: from (15, 8) to (25, -8) is about 58 degrees
    // steep, but the tick keeps to 45.
    first->partial = true;
    first->gesturePoint = {20, 0};
    first.setGesturePath(Path({{15, 8}, {25, -8}}));
    expectShapes(first, nullptr, {{{20 - u, u}, {20 + u, -u}}});
    first.setGesturePath(Path({{25, 8}, {15, -8}}));
    expectShapes(first, nullptr, {{{20 - u, -u}, {20 + u, u}}});

    const CollectedLog log(nivu::Log::Setup);
    // Without the list of constraints the ends of the line cannot be found; the answer is an empty
    // range and one logged error.
    EXPECT_TRUE(first->buildConstraintRepresentation({}, nullptr).isEmpty());
    EXPECT_EQ(log.text(), "Error looking for extremities in length ratio constraint \n");
}

TEST_F(ConstraintMarks, AnglesGetArcsThatStayApartOnASharedArm) {
    const Point vertex(300, 300);
    const BridgePtr first = d.lineAt(vertex, 0), shared = d.lineAt(vertex, 50),
                    last = d.lineAt(vertex, 100);
    const auto markFrom = [&](const BridgePtr& arm) {
        return angleMark(endOf(arm)->pointIn(), vertex, endOf(shared)->pointIn());
    };

    const Constraint value = Constraint::createTangibleAngleValueOrPerpendicularity(
        first, shared, {}, markFrom(first), radians(50), 5)[0];
    expectArc(marksOf(value, nullptr).at(0), vertex, 42, 50, -50);

    const Constraint equality = Constraint::createTangibleAngleEqualityConstraint(
        first, shared, shared, last, markFrom(first), markFrom(last), 5, true)[0];
    const struct {
        const GeometryParameters* settings;
        float inner, outer;
    } cases[] = {{nullptr, 42, 44.8f}, {with(GeometryKeys::AngleMarkRadius, 20), 20, 28}};
    for (const auto& c : cases) {
        std::vector<InkItem> arcs = marksOf(equality, c.settings);
        ASSERT_EQ(arcs.size(), 2u);
        // The arcs come in no agreed order. Both sweep 50 degrees, so sorting by length sorts by
        // radius. With equal radii they would join at the shared arm and read as one arc of 100
        // degrees.
        std::ranges::sort(arcs, {}, [](const InkItem& arc) { return arc.path().length(); });
        expectArc(arcs[0], vertex, c.inner, 50, -50);
        expectArc(arcs[1], vertex, c.outer, 100, -50);
    }
    equality->partial = true;
    EXPECT_EQ(marksOf(equality, nullptr).size(), 1u);
}

TEST_F(ConstraintMarks, ThereIsNoneWithoutACornerAnOutputOrAFiniteSize) {
    const Path across({{120, 60}, {120, 240}});
    const BridgePtr line = d.lineAt({100, 100}, 17);
    for (const float angle : {90.0f, 180.0f}) {
        const ConstraintList parallel = Constraint::createTangibleAngleValueOrPerpendicularity(
            line, d.lineAt({100, 200}, 17.001f), {}, across, radians(angle), 360);
        EXPECT_TRUE(marksOf(parallel.first(), nullptr).empty());
    }
    const Constraint junction = between(Type::PointJunction, line, d.lineAt({100, 100}, 80));
    EXPECT_TRUE(marksOf(junction, with(GeometryKeys::JunctionMarkRadius, farAway)).empty());

    BridgedDrawing unsolved;
    unsolved.line({0, 0}, {100, 0});
    unsolved.line({100, 0}, {100, 100});
    unsolved.line({0, 50}, {100, 50});
    unsolved.circle({300, 300}, 50);
    unsolved.circle({300, 300}, 52);
    unsolved.circle({500, 300}, 50, 0, 90);
    unsolved.detectAll();
    unsolved.addInternalConstraints();
    const CollectedLog log;
    const auto expectNoMarks = [&unsolved] {
        for (const Constraint& constraint : unsolved.constraints)
            EXPECT_TRUE(
                constraint->buildConstraintRepresentation(unsolved.constraints, nullptr).isEmpty())
                << constraint->name();
    };
    expectNoMarks();
    // The exchange empties the drawing's list, and the temporary one ends with this loop. The
    // constraints are then asked again after outputs have been set, but with bridges that the
    // drawing no longer holds.
    for (const BridgePtr& bridge : std::exchange(unsolved.bridges, {}))
        bridge->setOutFromIn();
    expectNoMarks();
    EXPECT_EQ(log.text(), "");
}

}  // namespace
}  // namespace constrainttest
